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
      // Browsers decode a picture only when it shows. By then its size is known.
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

/** Decoded, they fill 480 MB. A file of 60 KB can claim four times as many. */
const MOST_PIXELS = 120_000_000;

const isTooLarge = ({ naturalWidth, naturalHeight }: HTMLImageElement) =>
  naturalWidth * naturalHeight > MOST_PIXELS;

interface StillPictureProps {
  uri: string;
  width?: number;
  style: CSSProperties;
}

/** Browsers cannot stop a picture that moves, and keep large ones in full; but they can draw them. */
function StillPicture({ uri, width, style }: StillPictureProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const resizeWidth = width && Math.round(width * devicePixelRatio);
    drawFirst(uri, { resizeWidth, resizeQuality: 'medium' }, canvas).catch(() => {
      // The place stays empty, as with a picture that cannot be loaded.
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
    // Whoever scrolls quickly is past most of them by now.
    canvas.current ? createImageBitmap(content, options) : null,
  );
  if (!picture || !canvas.current) return;
  const { width, height } = picture;
  Object.assign(canvas.current, { width, height });
  canvas.current.getContext('2d')?.drawImage(picture, 0, 0);
  picture.close();
}

/** Loads the picture without decoding it. */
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

/** One after another: while a large photo is being read, it fills 50 MB. */
function inTurn<T>(work: () => Promise<T>): Promise<T> {
  const turn = lastTurn.then(work);
  lastTurn = turn.catch(() => {});
  return turn;
}

const FULL = { width: '100%', height: '100%' };
