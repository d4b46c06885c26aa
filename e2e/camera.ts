import jsQR from 'jsqr';
import type { Visitor } from './visitor.ts';

/** A photo of the QR code on a person's screen, with some of its surroundings. */
export async function photoOfCode({ page }: Visitor): Promise<Buffer> {
  const code = page.getByRole('img', { name: 'QR code' }).filter({ visible: true });
  await code.scrollIntoViewIfNeeded();
  const { x = 0, y = 0, width = 0 } = (await code.boundingBox()) ?? {};
  return page.screenshot({ clip: { x: x - 20, y: y - 20, width: width + 40, height: width + 40 } });
}

/** Makes this person's camera show the photo until the page is reloaded. */
export async function holdBeforeCamera({ page }: Visitor, photo: Buffer): Promise<void> {
  await page.context().grantPermissions(['camera']);
  await page.evaluate(async (base64) => {
    const picture = Object.assign(new Image(), { src: `data:image/png;base64,${base64}` });
    await picture.decode();
    navigator.mediaDevices.getUserMedia = async () => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 480 });
      // Redraw the photo, because a canvas that doesn't change sends no more frames.
      setInterval(() => canvas.getContext('2d')?.drawImage(picture, 160, 80, 320, 320), 100);
      return canvas.captureStream();
    };
  }, photo.toString('base64'));
}

/** Reads the QR code in the photo with a different library than the app's. */
export async function textInCode({ page }: Visitor, photo: Buffer): Promise<string | undefined> {
  const { pixels, width, height } = await page.evaluate(async (base64) => {
    const picture = Object.assign(new Image(), { src: `data:image/png;base64,${base64}` });
    await picture.decode();
    const { width, height } = picture;
    const pen = new OffscreenCanvas(width, height).getContext('2d');
    pen?.drawImage(picture, 0, 0);
    return { pixels: pen?.getImageData(0, 0, width, height).data, width, height };
  }, photo.toString('base64'));
  return pixels && jsQR(pixels, width, height, { inversionAttempts: 'dontInvert' })?.data;
}
