import { currentSession } from '@/core/auth/session';
import { randomUUID } from '@/platform/crypto/random';
import { forAccount } from '../accountFiles';
import { mediaCache } from '../mediaCache';

export interface VoiceRecording {
  /** The file is the receiver's to move or delete. */
  uri: string;
  mimeType: string;
  durationMs: number;
  waveform: number[];
  /** 0 when it is not known. */
  size: number;
}

/** Moves it to where it outlives the app, until it is a message, thrown away, or the account signs out. */
export const keepRecording = (
  conversationId: string,
  recording: VoiceRecording,
): Promise<VoiceRecording> =>
  forAccount(async ({ userId }) => {
    const file = mediaCache.recordingsOf(userId, conversationId).file(nameOf(recording));
    await file.moveFrom(recording.uri);
    return { ...recording, uri: file.uri };
  });

export function keptRecordings(conversationId: string): VoiceRecording[] {
  const session = currentSession();
  if (!session) return [];
  const { files } = mediaCache.recordingsOf(session.userId, conversationId).list();
  return files.map(({ name, uri, size }) => ({ ...describedBy(name), uri, size }));
}

/** All that the message has to say stands in the name, so a recording is there as a whole or not at all. */
function nameOf({ durationMs, waveform, mimeType }: VoiceRecording): string {
  const bars = waveform.map((bar) => bar.toString(16).padStart(2, '0')).join('');
  return [randomUUID(), durationMs, bars, mimeType.replace('audio/', '')].join('.');
}

function describedBy(name: string) {
  const [, durationMs, bars = '', type] = name.split('.');
  const waveform = (bars.match(/../g) ?? []).map((bar) => Number.parseInt(bar, 16));
  return { durationMs: Number(durationMs), waveform, mimeType: `audio/${type}` };
}
