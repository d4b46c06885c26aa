/*
 * Fills its positioned parent with a picture, either as an ordinary image element or, for a still,
 * as one frame painted on a canvas. The address is the key in both cases, so a new address gets a
 * fresh element and the old picture doesn't linger in it.
 */
import { type CSSProperties, useEffect, useRef } from 'react';
import type * as phone from './Picture';

export const Picture: typeof phone.Picture = ({ source, fit, still }) => {
  const uri = typeof source === 'object' ? source.uri : String(source);
  const style: CSSProperties = { position: 'absolute', inset: 0, objectFit: fit, ...FULL };
  if (still) return <StillPicture key={uri} uri={uri} style={style} />;
  return <img key={uri} src={uri} alt="" draggable={false} decoding="async" style={style} />;
};

/** Browsers cannot stop a picture that moves, but they can draw it. */
function StillPicture({ uri, style }: { uri: string; style: CSSProperties }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    drawFirst(uri, canvas).catch(() => {
      // The place stays empty, as with a picture that cannot be loaded.
    });
  }, [uri]);
  return <canvas ref={canvas} style={style} />;
}

async function drawFirst(uri: string, canvas: { current: HTMLCanvasElement | null }) {
  const response = await fetch(uri);
  const picture = await createImageBitmap(await response.blob());
  // The component may be gone by the time the picture has loaded.
  if (!canvas.current) return;
  const { width, height } = picture;
  // Setting the size clears a canvas, so this has to come before drawing.
  Object.assign(canvas.current, { width, height });
  canvas.current.getContext('2d')?.drawImage(picture, 0, 0);
}

const FULL = { width: '100%', height: '100%' };
