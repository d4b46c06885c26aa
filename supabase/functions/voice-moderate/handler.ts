import { asCaller, passOn, type Settings } from '../_shared/backend.ts';

/**
 * Mutes, moves or disconnects somebody in a voice channel of a space, if the caller may do that.
 */
export async function handle(request: Request, settings: Settings): Promise<Response> {
  const {
    spaceId = null,
    userId = null,
    action = {},
  } = Object(await request.json().catch(() => null));
  const { error, status } = await asCaller(request, settings).rpc('space_moderate_voice', {
    p_space: spaceId,
    p_user: userId,
    p_action: action,
  });
  return error ? passOn({ error, status }) : Response.json({});
}
