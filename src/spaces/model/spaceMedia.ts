/** A sticker or GIF. It is sent as a message whose whole text is its token. */
export type SpaceMedia =
  | { kind: 'halu-sticker'; pack: string; id: string }
  | { kind: 'gif' | 'sticker'; width: number; height: number; url: string };

const BUILT_IN = /^<sticker:halu\/([a-z0-9-]{1,40})\/([a-z0-9-]{1,40})>$/;
const PROVIDED = /^<(gif|sticker):(\d{1,4})x(\d{1,4}):(https:\/\/[^\s<>]{8,2000})>$/;

/** The hosts of the providers' media. "#" stands for any number, or none. */
const PROVIDER_HOSTS = (
  process.env.EXPO_PUBLIC_SPACE_MEDIA_HOSTS ||
  'static.klipy.com, c.tenor.com, media#.tenor.com, i.giphy.com, media#.giphy.com'
).split(/[\s,]+/);

export function parseSpaceMedia(text: string): SpaceMedia | null {
  const token = text.trim();
  const [, pack, id] = BUILT_IN.exec(token) ?? [];
  if (pack && id) return { kind: 'halu-sticker', pack, id };
  const [, kind, width, height, url] = PROVIDED.exec(token) ?? [];
  if (!url || !isProviderUrl(url)) return null;
  return {
    kind: kind === 'gif' ? 'gif' : 'sticker',
    width: Number(width) || 1,
    height: Number(height) || 1,
    url,
  };
}

/** The text that is sent for a sticker or GIF. Also serves as its id. */
export function mediaToken(media: SpaceMedia): string {
  if (media.kind === 'halu-sticker') return `<sticker:halu/${media.pack}/${media.id}>`;
  const { kind, width, height, url } = media;
  return `<${kind}:${Math.round(width) || 1}x${Math.round(height) || 1}:${url}>`;
}

export function mediaLabel(text: string): 'GIF' | 'Sticker' | null {
  const media = parseSpaceMedia(text);
  if (!media) return null;
  return media.kind === 'gif' ? 'GIF' : 'Sticker';
}

export function isProviderUrl(address: string): boolean {
  try {
    const { protocol, username, password, port, hostname } = new URL(address);
    if (protocol !== 'https:' || username || password || port) return false;
    const family = hostname.replace(/^([a-z-]+)\d*\./, '$1#.');
    return PROVIDER_HOSTS.includes(hostname) || PROVIDER_HOSTS.includes(family);
  } catch {
    return false;
  }
}
