/*
 * Registers an upload with the caller's own rights, and uses the server's rights just to sign the
 * address. The file itself goes straight to storage, so `confirm` is a separate request that
 * follows the upload.
 */
import { asCaller, asServer, passOn, refuse, type Settings } from '../_shared/backend.ts';

/**
 * Handles both steps of an upload. "create" returns an address for the encrypted file, and
 * "confirm" checks that the file has arrived.
 */
export async function handle(request: Request, settings: Settings): Promise<Response> {
  // A body that is not JSON becomes an empty object, which ends at the 400 below.
  const wish = Object(await request.json().catch(() => null));
  const caller = asCaller(request, settings);

  if (wish.action === 'create') {
    const media = await caller.rpc('create_media', {
      p_conversation_id: wish.conversationId ?? null,
      p_size: wish.size ?? null,
    });
    if (media.error) return passOn(media);
    // Signed after `create_media` has succeeded, so a refused caller gets no address.
    const file = await asServer(settings)
      .storage.from('halu-media')
      .createSignedUploadUrl(media.data);
    if (file.error) return refuse(502, 'Upload failed');
    const headers = { 'content-type': 'application/octet-stream' };
    return Response.json({ mediaId: media.data, upload: { url: file.data.signedUrl, headers } });
  }

  if (wish.action === 'confirm') {
    const object = await caller.rpc('confirm_media', { p_media_id: wish.mediaId ?? null });
    if (object.error) return passOn(object);
    return Response.json({ objectId: object.data });
  }

  return refuse(400, 'The action must be "create" or "confirm".');
}
