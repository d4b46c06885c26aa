import wasm from 'zxing-wasm/reader/zxing_reader.wasm';
import { loadOnce } from '@/platform/loadOnce';
import type * as phone from './qrReader';

/**
 * Loads the reader's program from Halu. By default, the package would download it from another
 * company's server.
 */
export const prepareQrReader: typeof phone.prepareQrReader = loadOnce(async () => {
  const { prepareZXingModule } = await import('barcode-detector');
  prepareZXingModule({ overrides: { locateFile: () => wasm } });
});
