import {
  accountAdmin,
  asCaller,
  asServer,
  passOn,
  refuse,
  type Settings,
} from '../_shared/backend.ts';
import { credentialsOf, newBotToken } from '../_shared/botToken.ts';
import type { Row } from '../_shared/schema.ts';

/** Unchecked fields of the request. The database checks them. */
interface NewBot {
  username: string;
  name: string;
  description?: string;
  commands?: Row<'bots'>['commands'];
  miniAppUrl?: string;
  isPublic?: boolean;
}

type Caller = ReturnType<typeof asCaller>;

/** Error code of procedures and triggers whose message is written for people. */
const RAISED = 'P0001';

/** How many portions of messages one request deletes. Each takes up to a second. */
const PORTIONS = 10;

/** Creates a bot, replaces its token, or deletes it. */
export async function handle(request: Request, settings: Settings): Promise<Response> {
  const wish = Object(await request.json().catch(() => null));
  const caller = asCaller(request, settings);
  if (wish.action === 'create') return create(caller, wish, settings);
  if (wish.action !== 'rotate' && wish.action !== 'delete')
    return refuse(400, 'The action must be "create", "rotate" or "delete".');

  // Also fails if the bot is not the caller's.
  const logOut = () => caller.rpc('log_out_bot', { p_bot_id: wish.botUserId ?? null });
  const { error, status } = await logOut();
  if (error && wish.action === 'delete') {
    // The app repeats the request if the response was lost. The bot is gone by then.
    const { data } = await caller.rpc('get_profile', { p_user_id: wish.botUserId ?? null });
    if (data?.length === 0) return Response.json({});
  }
  if (error) return passOn({ error, status });

  if (wish.action === 'delete') return deleteBot(wish.botUserId, settings);
  const token = newBotToken(wish.botUserId);
  // Also resets the email address, because somebody who had the old token may have changed it to
  // their own.
  const changed = await accountAdmin(settings).updateUserById(wish.botUserId, credentialsOf(token));
  // Logs out again, because until now the old token could sign in a new device.
  if (changed.error || (await logOut()).error) return refuse(503, 'Could not rotate the token');
  return Response.json({ token });
}

/**
 * Deletes the bot's messages first, in portions, because a busy bot has too many for one request.
 * Returns `hasMore` if the app has to repeat the request, because it waits only 20 seconds.
 */
async function deleteBot(id: string, settings: Settings): Promise<Response> {
  for (let portion = 0; portion < PORTIONS; portion++) {
    const removed = await asServer(settings).rpc('remove_messages_of', { p_user: id });
    if (removed.error) return refuse(503, 'Could not delete the bot');
    if (removed.data > 0) continue;
    const { error } = await accountAdmin(settings).deleteUser(id);
    return error ? refuse(503, 'Could not delete the bot') : Response.json({});
  }
  return Response.json({ hasMore: true });
}

async function create(caller: Caller, bot: NewBot, settings: Settings): Promise<Response> {
  const owner = await caller.rpc('begin_bot', { p_username: bot.username ?? null });
  if (owner.error) return passOn(owner);

  const id = crypto.randomUUID();
  const token = newBotToken(id);
  const account = await accountAdmin(settings).createUser({
    id,
    ...credentialsOf(token),
    email_confirm: true,
    user_metadata: { username: bot.username, display_name: bot.name },
  });
  if (account.error) return refuse(503, 'Could not create the bot');

  const { error, status } = await asServer(settings)
    .from('bots')
    .insert({
      user_id: id,
      owner_id: owner.data,
      name: bot.name,
      description: bot.description || null,
      commands: bot.commands ?? [],
      mini_app_url: bot.miniAppUrl || null,
      is_public: bot.isPublic === true,
    });
  if (!error) return Response.json({ token, botUserId: id });
  await accountAdmin(settings).deleteUser(id);
  return refuse(status || 503, error.code === RAISED ? error.message : 'Could not create the bot');
}
