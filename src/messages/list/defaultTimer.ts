/*
 * Gives a chat without messages the person's default timer by sending a timer message, unless the
 * session is a demo or the default is 0.
 */
import { currentSession } from '@/core/auth/session';
import { supabase } from '@/core/backend';
import { defaultTimerForNewChat } from '@/core/settings/privacyRules';
import { loadPrivacySettings } from '@/core/settings/privacyService';
import { isPrivacyKnown, privacySnapshot } from '@/core/settings/settingsStore';
import { databaseService } from '@/core/storage/databaseService';
import { messageRepository } from '../messageRepository';

/** Sets the person's default timer for disappearing messages in a new chat. */
export async function applyDefaultDisappearing(conversationId: string): Promise<void> {
  // Read before the first wait, so the timer is sent with the session that was current at the
  // call.
  const session = currentSession();
  if (!isPrivacyKnown()) await loadPrivacySettings();
  const settings = privacySnapshot();
  if (!session || session.isDemo || settings.defaultDisappearingSeconds === 0) return;
  try {
    const [{ data: messages }, currentTimerSeconds] = await Promise.all([
      supabase
        .from('messages')
        .select('id')
        .eq('conversation_id', conversationId)
        .limit(1)
        .throwOnError(),
      databaseService.getDisappearingTimer(conversationId),
    ]);
    // One row is enough to know that the chat is in use, which is why the query has a limit of 1.
    const hasMessages = messages.length > 0;
    const seconds = defaultTimerForNewChat(settings, { hasMessages, currentTimerSeconds });
    if (seconds) await messageRepository.setDisappearingTimer(session, conversationId, seconds);
  } catch (error) {
    // The error ends here, so the caller goes on with a chat that has no default timer.
    console.warn('[Settings] could not apply the default timer:', (error as Error).message);
  }
}
