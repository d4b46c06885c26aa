/** The header of a recording is at its start, and has about 1 kB. */
const HEADER_BYTES = 4096;

/**
 * Corrects the length of each track in an MP4 file that Chromium has recorded, and returns other
 * files unchanged. Chromium writes these lengths in milliseconds instead of the track's own unit.
 * Firefox would show a length of 0:00, and stop playing when the person jumps to another position.
 */
export async function withTrackLengths(recording: Blob): Promise<Blob> {
  const bytes = await recording.slice(0, HEADER_BYTES).arrayBuffer();
  const [header = ''] = new TextDecoder('latin1').decode(bytes).split('moof');
  const view = new DataView(bytes);
  // After the name of a box: its version, two dates, the units per second, and the length.
  const unitsPerSecond = (box: number) => view.getUint32(box + 24);
  const movie = header.indexOf('mvhd');
  if (movie < 0 || view.getUint8(movie + 4) !== 1) return recording;
  const seconds = Number(view.getBigUint64(movie + 28)) / unitsPerSecond(movie);
  for (const { index } of header.matchAll(/mdhd/g))
    view.setBigUint64(index + 28, BigInt(Math.round(seconds * unitsPerSecond(index))));
  return new Blob([bytes, recording.slice(HEADER_BYTES)], { type: recording.type });
}
