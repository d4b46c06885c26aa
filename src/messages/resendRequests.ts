import { isSignedIn, requireSession, type SessionSnapshot } from '@/core/auth/session';
import { generateUUID } from '@/core/backend';
import { KeyedMutex } from '@/core/keyedMutex';
import { databaseService } from '@/core/storage/databaseService';
import { MAX_RESEND_IDS } from './format/payload';
import { type Owed, readOwed, settle } from './sending/owed';
import { isFinalRefusal, postMessage } from './sending/postMessage';
import { databaseOf } from './stored/databaseOf';

type Missed = Omit<Owed, 'kind'>;

/**
 * The pause between requests. Otherwise a sender of unreadable messages could keep a whole group
 * busy.
 */
const PAUSE_MS = 30_000;

const turns = new KeyedMutex();

/**
 * Asks the senders to send unreadable messages again, in one conversation or in all. Returns the
 * number of messages.
 */
export async function requestResends(conversationId?: string): Promise<number> {
  const session = requireSession();
  if (session.isDemo) return 0;
  const missed = (await databaseService.getUnavailableMessages(conversationId)).map(
    ({ id, conversationId, senderUserId }) => ({
      conversationId,
      subject: id,
      userId: senderUserId,
    }),
  );
  for (const request of intoRequests(missed)) await ask(session, request);
  return missed.length;
}

/**
 * Requests messages that were lost with a session, which also opens a new session. Never throws.
 */
export function sendOwedRequests(session: SessionSnapshot): Promise<void> {
  return turns.run(session.userId, async () => {
    try {
      const database = await databaseOf(session);
      const owed = await readOwed(database, 'resend request');
      for (const request of intoRequests(owed)) {
        await ask(session, request).catch((error) => {
          if (!isFinalRefusal(error)) throw error;
        });
        await settle(database, request);
      }
      if (owed.length > 0) await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
    } catch (error) {
      if (isSignedIn(session.userId))
        console.warn('[resend] asking failed:', (error as Error).message);
    }
  });
}

/** Splits the messages into requests, each to one sender in one conversation. */
function intoRequests<One extends Missed>(missed: One[]): One[][] {
  const requests: One[][] = [];
  const open = new Map<string, One[]>();
  for (const one of missed) {
    const key = `${one.conversationId} ${one.userId}`;
    let request = open.get(key);
    if (!request || request.length === MAX_RESEND_IDS) {
      request = [];
      open.set(key, request);
      requests.push(request);
    }
    request.push(one);
  }
  return requests;
}

async function ask(session: SessionSnapshot, request: Missed[]): Promise<void> {
  const [first] = request;
  if (!first) return;
  await postMessage(session, {
    id: generateUUID(),
    conversationId: first.conversationId,
    payload: { t: 'resend_req', ids: request.map(({ subject }) => subject) },
    expiresAt: () => null,
    onlyFor: first.userId,
  });
}
