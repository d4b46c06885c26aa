import { useAuthStore } from '@/core/auth/authStore';
import { requireSession } from '@/core/auth/session';
import { onSignedOut } from '@/core/auth/signOutSteps';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { userChannel } from '@/core/userChannel';
import { startInbox } from '@/messages/inbox';
import { messageRepository } from '@/messages/messageRepository';
import { credentialsOf } from '../supabase/functions/_shared/botToken.ts';

/** Writes into the chat of the message. */
type Answer = (text: string) => Promise<void>;

/**
 * Signs this program in as a device of the bot, and hands it each message that comes, also those
 * that came while it was away. The process ends when the bot is logged out.
 */
export async function startBot(
  onMessage: (message: MessageRecord, answer: Answer) => Promise<void>,
): Promise<void> {
  await signIn(process.env.HALU_BOT_TOKEN ?? '');
  onSignedOut(() => end('The bot was logged out: its token was replaced, or it was deleted.'));

  messageRepository.onReceived((conversationId, results) => {
    const answer: Answer = async (body) => {
      const sent = await messageRepository.send(requireSession(), conversationId, {
        t: 'text',
        body,
      });
      if (sent.status === 'failed') throw new Error('The answer was not sent.');
    };
    for (const result of results)
      if (result.kind === 'message' && !result.message.isOwn)
        onMessage(result.message, answer).catch((error) => console.error('[Bot]', error));
  });
  startInbox();
  userChannel.start(requireSession().userId);
  console.log(`@${useAuthStore.getState().user?.username} is running.`);
}

async function signIn(token: string): Promise<void> {
  await useAuthStore.getState().initialize();
  if (useAuthStore.getState().isAuthenticated) return;
  const { email, password } = credentialsOf(token);
  const { success, error } = await useAuthStore.getState().login(email, password);
  if (!success) end(`The bot could not sign in: ${error}`);
}

function end(reason: string): never {
  console.error(reason);
  process.exit(1);
}
