/*
 * Checks the correction of track lengths on hand-made bytes that hold just the fields it reads.
 */
import { expect, test } from 'vitest';
import { withTrackLengths } from './trackLengths';

/** The part of an MP4 file that contains a length, as Chromium writes it. */
function lengthBox(name: string, unitsPerSecond: number, length: number) {
  // Offsets count from the name: version at 4, units at 24, length at 28. Version 1 makes the
  // length 64 bits wide.
  const box = Buffer.alloc(36);
  box.write(name);
  box.writeUInt8(1, 4);
  box.writeUInt32BE(unitsPerSecond, 24);
  box.writeBigUInt64BE(BigInt(length), 28);
  return box;
}

test("a recording from Chromium gets the length of each track in the track's own unit", async () => {
  const movie = lengthBox('mvhd', 1000, 4984);
  // These names come after `moof`, so they must stay unchanged.
  const content = Buffer.concat([Buffer.from('moof'), Buffer.alloc(9000, 'mdhd')]);
  const recorded = [lengthBox('mdhd', 20_000, 4984), lengthBox('mdhd', 48_000, 4984)];
  // The movie lasts 4984 / 1000 = 4.984 seconds, and 4.984 * 20,000 = 99,680.
  const correct = [lengthBox('mdhd', 20_000, 99_680), lengthBox('mdhd', 48_000, 239_232)];

  const type = 'video/mp4';
  const fixed = await withTrackLengths(new Blob([movie, ...recorded, content], { type }));
  expect(fixed.type).toBe(type);
  expect(Buffer.from(await fixed.arrayBuffer())).toEqual(
    Buffer.concat([movie, ...correct, content]),
  );

  const other = new Blob(['OggS mdhd'], { type: 'audio/ogg' });
  expect(await withTrackLengths(other)).toBe(other);
});
