import { asCaller, asServer, refuse, type Settings } from '../_shared/backend.ts';

const ADDRESS_SECONDS = 60;

/** Leads members of a conversation to the sealed file of an attachment. */
export async function handle(request: Request, settings: Settings): Promise<Response> {
  const query = new URL(request.url).searchParams;
  const media = await asCaller(request, settings).rpc('get_media_file', {
    p_media_id: query.get('id'),
  });
  if (media.error) return refuse(media.status || 503, media.error.message);
  if (!media.data) return refuse(404, 'This file is no longer available.');

  const file = await asServer(settings)
    .storage.from('halu-media')
    .createSignedUrl(media.data, ADDRESS_SECONDS);
  if (file.error) return refuse(503, file.error.message);
  const { signedUrl: url } = file.data;
  return query.get('mode') === 'url' ? Response.json({ url }) : Response.redirect(url);
}
