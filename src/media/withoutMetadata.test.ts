/*
 * Builds tiny JPEG, PNG and WebP files and compares what withoutMetadata returns with a second
 * file built from only the parts that should stay. The helpers write the lengths by which the
 * parser steps from one part to the next, so a wrong length would make it lose its place. Each
 * length is written into a single byte, so the contents must stay short.
 */
import { expect, test } from 'vitest';
import { withoutMetadata } from './withoutMetadata';

const bytes = (...parts: (string | number[])[]) =>
  Buffer.concat(parts.map((part) => Buffer.from(part as string, 'latin1')));

const segment = (marker: number, content: string) =>
  bytes([0xff, marker, 0, content.length + 2], content);
/**
 * The last four characters fill the place of the checksum, which cleanPng steps over without
 * checking.
 */
const pngChunk = (type: string, content: string) =>
  bytes([0, 0, 0, content.length], type, content, 'CRC.');
/**
 * Odd content gets a padding byte that its length leaves out: 3 bytes take 8 + 3 + 1 = 12.
 */
const webpChunk = (type: string, content: string) =>
  bytes(type, [content.length, 0, 0, 0], content, content.length % 2 ? '\0' : '');

const joined = (...parts: (Buffer | string)[]) =>
  bytes(...parts.map((part) => (typeof part === 'string' ? part : [...part])));
const webp = (...chunks: Buffer[]) => {
  const content = joined('WEBP', ...chunks);
  return joined('RIFF', bytes([content.length, 0, 0, 0]), content);
};

const PNG = '\x89PNG\r\n\x1a\n';
/**
 * Neither 255 before 0 nor 255 before 0xd3 ends the scan, so endOfScan has to pass both.
 */
const SCAN = joined(segment(0xda, 'scan'), 'a\xff\0b\xff\xd3c');
/** The rotation of the camera in Exif, in little endian and in big endian. */
const TURNED = 'Exif\0\0II*\0\x08\0\0\0\x01\0\x12\x01\x03\0\x01\0\0\0\x06\0\0\0\0\0\0\0';
/**
 * Big endian is expected even for little endian input, because rotationOnly writes one fixed
 * layout and takes over just the value, here 6.
 */
const ONLY_TURNED = 'Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0';

test.each([
  [
    'JPEG',
    joined(
      '\xff\xd8',
      segment(0xe0, 'JFIF\0'),
      segment(0xe1, `${TURNED}GPS`),
      segment(0xe1, 'http://ns.adobe.com/xap/1.0/\0GPS'),
      segment(0xe2, 'ICC_PROFILE\0'),
      segment(0xe2, 'MPF\0GPS'),
      segment(0xed, 'Photoshop 3.0\0GPS'),
      segment(0xfe, 'GPS'),
      '\xff',
      SCAN,
      segment(0xc4, 'table'),
      SCAN,
      '\xff\xd9\xff\xd8 a second picture with its own GPS',
    ),
    joined(
      '\xff\xd8',
      segment(0xe0, 'JFIF\0'),
      segment(0xe1, ONLY_TURNED),
      segment(0xe2, 'ICC_PROFILE\0'),
      SCAN,
      segment(0xc4, 'table'),
      SCAN,
      '\xff\xd9',
    ),
  ],
  [
    'PNG',
    joined(
      PNG,
      pngChunk('IHDR', 'size'),
      pngChunk('eXIf', 'GPS'),
      pngChunk('iTXt', 'GPS'),
      pngChunk('IDAT', 'pixels'),
      pngChunk('IEND', ''),
      'GPS',
    ),
    joined(PNG, pngChunk('IHDR', 'size'), pngChunk('IDAT', 'pixels'), pngChunk('IEND', '')),
  ],
  [
    'WebP',
    webp(
      webpChunk('VP8X', '\x1c size'),
      webpChunk('VP8 ', 'pixel'),
      webpChunk('EXIF', 'GPS'),
      webpChunk('XMP ', 'GPS'),
    ),
    webp(webpChunk('VP8X', '\x10 size'), webpChunk('VP8 ', 'pixel')),
  ],
])('the metadata of a %s is removed, and the photo itself is unchanged', (_, file, clean) => {
  expect(withoutMetadata(file)).toEqual(new Uint8Array(clean));
  // Without its last 60 bytes, the JPEG has no end marker, the PNG has no IEND, and the 64 bytes
  // of the WebP shrink to "RIFF".
  expect(withoutMetadata(file.subarray(0, -60))).toBeNull();
});
