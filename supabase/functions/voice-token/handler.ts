import { asCaller, passOn, type Settings } from '../_shared/backend.ts';

/** Takes the caller into a voice channel of a space. There is no media service to give a token for. */
export async function handle(request: Request, settings: Settings): Promise<Response> {
  const { channelId = null } = Object(await request.json().catch(() => null));
  const { data, error, status } = await asCaller(request, settings).rpc('space_join_voice', {
    p_channel: channelId,
  });
  return error ? passOn({ error, status }) : Response.json(data);
}
