// Records the ringtone for calls that arrive while Halu is closed. Run it after changing the tone:
// npm install --no-save wasm-media-encoders@0.7.0 && node scripts/recordRingtone.ts
import { writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import path from 'node:path';
import { RINGTONE, ROUND_SECONDS, roundOf } from '../src/platform/calls/tones.ts';

const { createOggEncoder } = createRequire(import.meta.url)('wasm-media-encoders');
/** Android plays the file once, so it lasts as long as a call rings. */
const SECONDS = 45;
const SAMPLE_RATE = 16_000;
const LOUDNESS = 0.45;

const encoder = await createOggEncoder();
encoder.configure({ sampleRate: SAMPLE_RATE, channels: 1, vbrQuality: 2 });
const round = roundOf(RINGTONE, SAMPLE_RATE, LOUDNESS);
const parts: Buffer[] = [];
for (let second = 0; second < SECONDS; second += ROUND_SECONDS)
  parts.push(Buffer.from(encoder.encode([round])));
parts.push(Buffer.from(encoder.finalize()));
writeFileSync(path.join(import.meta.dirname, '../assets/sfx/ringtone.ogg'), Buffer.concat(parts));
