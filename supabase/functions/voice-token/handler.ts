import { asCaller, passOn, type Settings } from '../_shared/backend.ts';

/**
 * Lets the caller join a voice channel of a space. Returns no token, because there is no media
 * service that needs one.
 */
export async function handle(request: Request, settings: Settings): Promise<Response> {
  const { channelId = null } = Object(await request.json().catch(() => null));
  const { data, error, status } = await asCaller(request, settings).rpc('space_join_voice', {
    p_channel: channelId,
  });
  return error ? passOn({ error, status }) : Response.json(data);
}
