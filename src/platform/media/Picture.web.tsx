import { type CSSProperties, useEffect, useRef } from 'react';
import type * as phone from './Picture';

export const Picture: typeof phone.Picture = ({
  source,
  fit,
  still,
  shownWidth,
  blurred,
  onLoad,
  onError,
}) => {
  const uri = typeof source === 'object' ? source.uri : String(source);
  const filter = blurred ? 'blur(12px)' : undefined;
  const style: CSSProperties = { position: 'absolute', inset: 0, objectFit: fit, filter, ...FULL };
  if (still || shownWidth)
    return <StillPicture key={uri} uri={uri} width={shownWidth} style={style} />;
  return (
    <img
      key={uri}
      src={uri}
      alt=""
      draggable={false}
      decoding="async"
      // Browsers decode an image only when it is visible. So hide it until its size has been
      // checked.
      style={{ ...style, visibility: 'hidden' }}
      onLoad={({ currentTarget }) => {
        if (isTooLarge(currentTarget)) return onError?.();
        currentTarget.style.visibility = '';
        onLoad?.();
      }}
      onError={onError}
    />
  );
};

/**
 * Decoded, such an image takes 480 MB. A file of only 60 KB can claim to be four times as large.
 */
const MOST_PIXELS = 120_000_000;

const isTooLarge = ({ naturalWidth, naturalHeight }: HTMLImageElement) =>
  naturalWidth * naturalHeight > MOST_PIXELS;

interface StillPictureProps {
  uri: string;
  width?: number;
  style: CSSProperties;
}

/**
 * Draws an image on a canvas, because browsers can't pause animated images and keep large images in
 * memory at full size.
 */
function StillPicture({ uri, width, style }: StillPictureProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const resizeWidth = width && Math.round(width * devicePixelRatio);
    drawFirst(uri, { resizeWidth, resizeQuality: 'medium' }, canvas).catch(() => {
      // Leave the space empty, as for an image that can't be loaded.
    });
  }, [uri, width]);
  return <canvas ref={canvas} style={style} />;
}

async function drawFirst(
  uri: string,
  options: ImageBitmapOptions,
  canvas: { current: HTMLCanvasElement | null },
) {
  const content = await (await fetch(uri)).blob();
  if (isTooLarge(await readHeader(content))) return;
  const picture = await inTurn(async () =>
    // After quick scrolling, most images are no longer on the screen.
    canvas.current ? createImageBitmap(content, options) : null,
  );
  if (!picture || !canvas.current) return;
  const { width, height } = picture;
  Object.assign(canvas.current, { width, height });
  canvas.current.getContext('2d')?.drawImage(picture, 0, 0);
  picture.close();
}

/** Reads the image's size without decoding it. */
async function readHeader(content: Blob): Promise<HTMLImageElement> {
  const picture = new Image();
  const uri = URL.createObjectURL(content);
  try {
    await new Promise((resolve, reject) => {
      Object.assign(picture, { onload: resolve, onerror: reject, src: uri });
    });
    return picture;
  } finally {
    URL.revokeObjectURL(uri);
  }
}

let lastTurn: Promise<unknown> = Promise.resolve();

/** Runs one task at a time, because decoding a large photo takes 50 MB. */
function inTurn<T>(work: () => Promise<T>): Promise<T> {
  const turn = lastTurn.then(work);
  lastTurn = turn.catch(() => {});
  return turn;
}

const FULL = { width: '100%', height: '100%' };
