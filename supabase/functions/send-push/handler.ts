/*
 * Turns an order into requests to outside services and stores what came of them. News becomes
 * pushes, which yield tickets and dead tokens; receipts, asked for later with such tickets, yield
 * more dead tokens; webhooks take a path of their own and store nothing here.
 */
import { asCaller, asServer, isFromDatabase, refuse, type Settings } from '../_shared/backend.ts';
import { type News, pushesFor } from './pushes.ts';
import { findDeadTokens, type Outcome, sendPushes, type Ticket } from './pushService.ts';
import { callWebhooks } from './webhooks.ts';

type Order =
  News | { type: 'receipts'; tickets: Ticket[] } | { type: 'webhooks'; message_id: string };

/**
 * Notifies phones and bots of events that the database reports. The caller of a call can also
 * request its pushes.
 */
export async function handle(request: Request, settings: Settings): Promise<Response> {
  const order: Order | null = await request.json().catch(() => null);
  if (!order) return refuse(400, 'The body is no JSON.');
  if (!isFromDatabase(request, settings) && !(await isOwnCall(order, request, settings)))
    return refuse(403, 'Only the database and the caller may ask for this.');

  const server = asServer(settings);
  if (order.type === 'webhooks') {
    await callWebhooks(order.message_id, server);
    return new Response(null, { status: 204 });
  }
  const { tickets, deadTokens }: Outcome =
    order.type === 'receipts'
      ? { tickets: [], deadTokens: await findDeadTokens(order.tickets, settings) }
      : await sendPushes(await pushesFor(order, server), settings);
  if (tickets.length + deadTokens.length > 0)
    await server
      .rpc('settle_pushes', { p_tickets: tickets, p_dead_tokens: deadTokens })
      .throwOnError();
  // Comes last, because one run handles just a part of the followers. If an earlier step throws,
  // the next part is not requested here.
  if (order.type === 'post')
    await server.rpc('continue_post_pushes', { p_post_id: order.post_id }).throwOnError();
  return new Response(null, { status: 204 });
}

/**
 * Reads the call with the caller's own rights and compares ids. Without the check of `me.data`, a
 * missing id could equal a missing `caller_id`.
 */
async function isOwnCall(order: Order, request: Request, settings: Settings): Promise<boolean> {
  if (order.type !== 'call') return false;
  const caller = asCaller(request, settings);
  const [me, call] = await Promise.all([
    caller.rpc('my_id'),
    caller.from('call_sessions').select('caller_id').eq('id', order.call_id).maybeSingle(),
  ]);
  return !!me.data && call.data?.caller_id === me.data;
}
