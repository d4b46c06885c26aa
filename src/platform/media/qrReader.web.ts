import wasm from 'zxing-wasm/reader/zxing_reader.wasm';
import { loadOnce } from '@/platform/loadOnce';
import type * as phone from './qrReader';

/** Left to itself, the reader would download its program from somebody else's server. */
export const prepareQrReader: typeof phone.prepareQrReader = loadOnce(async () => {
  const { prepareZXingModule } = await import('barcode-detector');
  prepareZXingModule({ overrides: { locateFile: () => wasm } });
});
