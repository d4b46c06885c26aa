import { useAuthStore } from '@/core/auth/authStore';
import { requireSession } from '@/core/auth/session';
import { onSignedOut } from '@/core/auth/signOutSteps';
import { MAX_TEXT_LENGTH, type MessageRecord } from '@/core/storage/messageRecord';
import { userChannel } from '@/core/userChannel';
import { tx } from '@/i18n/phrases';
import { startInbox } from '@/messages/inbox';
import { messageRepository } from '@/messages/messageRepository';
import { databaseOf } from '@/messages/stored/databaseOf';
import { readSending } from '@/messages/stored/messageTable';
import { credentialsOf } from '../supabase/functions/_shared/botToken.ts';

/** Sends an answer to the chat of the message. While offline, it is sent after reconnecting. */
type Answer = (text: string) => Promise<void>;

/** How long an answer is retried. Later, nobody expects it any more. */
const PATIENCE_MS = 7 * 24 * 3_600_000;
/** Doubled while answers are pending, because each try uses up keys of the recipients. */
const FIRST_PAUSE_MS = 5000;
const LONGEST_PAUSE_MS = 10 * 60_000;

/**
 * Signs this program in as a device of the bot, and passes it every message that arrives, including
 * those that were sent while it was not running. The process ends when the bot is logged out.
 */
export async function startBot(
  onMessage: (message: MessageRecord, answer: Answer) => unknown,
): Promise<void> {
  await signIn(process.env.HALU_BOT_TOKEN ?? '');
  onSignedOut(() => end('The bot was logged out: its token was replaced, or it was deleted.'));

  messageRepository.onReceived((conversationId, results) => {
    const answer: Answer = async (body) => {
      if (body.length > MAX_TEXT_LENGTH)
        throw new Error(`An answer can have up to ${MAX_TEXT_LENGTH} characters.`);
      const payload = { t: 'text', body } as const;
      const sent = await messageRepository.send(requireSession(), conversationId, payload);
      if (sent.status === 'failed') throw new Error(sent.refusal ?? 'The answer was not sent.');
    };
    for (const result of results)
      if (result.kind === 'message' && !result.message.isOwn)
        run(() => onMessage(result.message, answer));
  });
  // Errors of a handler that does not wait for its answer.
  process.on('unhandledRejection', (error) => console.error('[Bot]', error));
  messageRepository.patienceMs = PATIENCE_MS;
  startInbox();
  userChannel.start(requireSession().userId);
  void sendAgain();
  console.log(`@${useAuthStore.getState().user?.username} is running.`);
}

/** Logs the handler's errors, so that the next message is handled in any case. */
const run = (work: () => unknown) =>
  (async () => work())().catch((error) => console.error('[Bot]', error));

/** Retries after a single connection error. After being offline or restarted, the inbox does so. */
async function sendAgain(): Promise<void> {
  let pause = FIRST_PAUSE_MS;
  for (;;) {
    await new Promise((resolve) => setTimeout(resolve, pause));
    await run(async () => {
      const session = requireSession();
      await messageRepository.resumeSending(session);
      const waiting = await readSending(await databaseOf(session));
      pause = waiting.length > 0 ? Math.min(2 * pause, LONGEST_PAUSE_MS) : FIRST_PAUSE_MS;
    });
  }
}

async function signIn(token: string): Promise<void> {
  await useAuthStore.getState().initialize();
  if (useAuthStore.getState().isAuthenticated) return;
  const { email, password } = credentialsOf(token);
  const { success, error } = await useAuthStore.getState().login(email, password);
  if (success) return;
  const isRefused = error === tx('Invalid login credentials');
  end(`The bot could not sign in: ${isRefused ? 'its token is wrong or was replaced.' : error}`);
}

function end(reason: string): never {
  console.error(reason);
  process.exit(1);
}
