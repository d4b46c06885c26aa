import { concat, readU32 } from '@/core/crypto/bytes';

/**
 * Removes what cameras and editors store in a photo, such as the place, the time and the owner's
 * name. Returns null if the file is damaged or has another format. GIFs stay as they are, because
 * no camera makes them.
 */
export function withoutMetadata(file: Uint8Array): Uint8Array | null {
  const start = textAt(file, 0, 12);
  if (start.startsWith('\xff\xd8')) return cleanJpeg(file);
  if (start.startsWith('\x89PNG')) return cleanPng(file);
  if (start.startsWith('RIFF') && start.endsWith('WEBP')) return cleanWebp(file);
  return start.startsWith('GIF8') ? file : null;
}

const EXIF = 0xe1;
const START_OF_SCAN = 0xda;
const END_OF_IMAGE = 0xd9;
/** Application segments that change how the photo looks. */
const VISIBLE_SEGMENTS = new Map([
  [0xe0, 'JFIF'],
  [0xe2, 'ICC_PROFILE'],
  [0xee, 'Adobe'],
]);

function cleanJpeg(file: Uint8Array): Uint8Array | null {
  const kept = [file.subarray(0, 2)];
  for (let at = 2; file[at] === 0xff; ) {
    const marker = file[at + 1] ?? 0;
    if (marker === 0xff) {
      at++; // Padding.
      continue;
    }
    // A second photo or a video can follow, with its own metadata.
    if (marker === END_OF_IMAGE) return concat(...kept, file.subarray(at, at + 2));
    let end = at + 2 + readU16(file, at + 2);
    if (marker === START_OF_SCAN) end = endOfScan(file, end);
    const content = textAt(file, at + 4, 11);
    const visible = marker < 0xe0 ? '' : VISIBLE_SEGMENTS.get(marker);
    if (visible !== undefined && content.startsWith(visible)) kept.push(file.subarray(at, end));
    if (marker === EXIF && content.startsWith('Exif'))
      kept.push(rotationOnly(file.subarray(at + 10, end)));
    at = end;
  }
  return null;
}

/** In the data of a scan, 0 or a restart marker follows each 255. */
function endOfScan(file: Uint8Array, start: number): number {
  for (let at = file.indexOf(0xff, start); at >= 0; at = file.indexOf(0xff, at + 1)) {
    const next = file[at + 1] ?? 0;
    if (next !== 0 && (next < 0xd0 || next > 0xd7)) return at;
  }
  return file.length;
}

const ROTATION = 0x112;

/**
 * An Exif segment that contains only the rotation of the camera. Without it, the photo would be
 * shown on its side.
 */
function rotationOnly(exif: Uint8Array): Uint8Array {
  const isLittleEndian = exif[0] === 0x49;
  const view = new DataView(exif.buffer, exif.byteOffset, exif.length);
  let rotation = 1;
  try {
    const directory = view.getUint32(4, isLittleEndian);
    const count = view.getUint16(directory, isLittleEndian);
    for (let entry = directory + 2; entry < directory + 2 + 12 * count; entry += 12)
      if (view.getUint16(entry, isLittleEndian) === ROTATION)
        rotation = view.getUint16(entry + 8, isLittleEndian);
  } catch {
    // Damaged Exif data has no rotation.
  }
  const header = [0xff, EXIF, 0, 34, ...bytesOf('Exif\0\0MM\0*'), 0, 0, 0, 8];
  return Uint8Array.of(...header, 0, 1, 1, 0x12, 0, 3, 0, 0, 0, 1, 0, rotation, 0, 0, 0, 0, 0, 0);
}

const VISIBLE_PNG_CHUNKS =
  /^(IHDR|PLTE|IDAT|IEND|tRNS|bKGD|pHYs|gAMA|cHRM|sRGB|iCCP|cICP|sBIT|acTL|fcTL|fdAT)$/;

function cleanPng(file: Uint8Array): Uint8Array | null {
  const kept = [file.subarray(0, 8)];
  for (let at = 8; at + 12 <= file.length; ) {
    const type = textAt(file, at + 4, 4);
    const end = at + 12 + readU32(file, at);
    if (VISIBLE_PNG_CHUNKS.test(type)) kept.push(file.subarray(at, end));
    if (type === 'IEND') return concat(...kept);
    at = end;
  }
  return null;
}

const VISIBLE_WEBP_CHUNKS = /^(VP8[ LX]|ALPH|ANIM|ANMF|ICCP)$/;
const HAS_METADATA = 0b1100;

function cleanWebp(file: Uint8Array): Uint8Array | null {
  const view = new DataView(file.buffer, file.byteOffset, file.length);
  const kept = [file.subarray(0, 12)];
  let at = 12;
  while (at + 8 <= file.length) {
    const size = view.getUint32(at + 4, true);
    const end = at + 8 + size + (size % 2);
    if (VISIBLE_WEBP_CHUNKS.test(textAt(file, at, 4))) kept.push(file.subarray(at, end));
    at = end;
  }
  if (at !== file.length) return null;
  const clean = concat(...kept);
  new DataView(clean.buffer).setUint32(4, clean.length - 8, true);
  if (textAt(clean, 12, 4) === 'VP8X') clean[20] = (clean[20] ?? 0) & ~HAS_METADATA;
  return clean;
}

const readU16 = (bytes: Uint8Array, at: number) => ((bytes[at] ?? 0) << 8) | (bytes[at + 1] ?? 0);
const textAt = (bytes: Uint8Array, at: number, length: number) =>
  String.fromCharCode(...bytes.subarray(at, at + length));
const bytesOf = (text: string) => Array.from(text, (letter) => letter.charCodeAt(0));
