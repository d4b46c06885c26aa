import jsQR from 'jsqr';
import type { Visitor } from './visitor.ts';

/** A photo of the QR code on somebody's screen, with some of what lies around it. */
export async function photoOfCode({ page }: Visitor): Promise<Buffer> {
  const code = page.getByRole('img', { name: 'QR code' }).filter({ visible: true });
  await code.scrollIntoViewIfNeeded();
  const { x = 0, y = 0, width = 0 } = (await code.boundingBox()) ?? {};
  return page.screenshot({ clip: { x: x - 20, y: y - 20, width: width + 40, height: width + 40 } });
}

/** From now until the page is loaded anew, the camera of this one person shows the photo. */
export async function holdBeforeCamera({ page }: Visitor, photo: Buffer): Promise<void> {
  await page.context().grantPermissions(['camera']);
  await page.evaluate(async (base64) => {
    const picture = Object.assign(new Image(), { src: `data:image/png;base64,${base64}` });
    await picture.decode();
    navigator.mediaDevices.getUserMedia = async () => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 480 });
      // A canvas that does not change gives no further frames.
      setInterval(() => canvas.getContext('2d')?.drawImage(picture, 160, 80, 320, 320), 100);
      return canvas.captureStream();
    };
  }, photo.toString('base64'));
}

/** What another reader than the app's own finds in the photo. */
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
