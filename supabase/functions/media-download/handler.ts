/*
 * Finds the file with the caller's own rights and only then signs its address with the server's.
 * The order matters, because the server's request doesn't depend on who is asking.
 */
import { asCaller, asServer, passOn, refuse, type Settings } from '../_shared/backend.ts';

const ADDRESS_SECONDS = 60;

/**
 * Redirects people who may open an attachment to its encrypted file, or returns the file's address.
 */
export async function handle(request: Request, settings: Settings): Promise<Response> {
  const query = new URL(request.url).searchParams;
  const media = await asCaller(request, settings).rpc('get_media_file', {
    p_media_id: query.get('id'),
  });
  if (media.error) return passOn(media);
  if (!media.data) return refuse(404, 'This file is no longer available.');

  const file = await asServer(settings)
    .storage.from('halu-media')
    .createSignedUrl(media.data, ADDRESS_SECONDS);
  if (file.error) return refuse(502, 'Download failed');
  const { signedUrl: url } = file.data;
  // Only `mode=url` returns JSON; any other value, or none, redirects.
  return query.get('mode') === 'url' ? Response.json({ url }) : Response.redirect(url);
}
