import {
  CALL_ACTION_ANSWER,
  CALL_ACTION_DECLINE,
  CALLS_CHANNEL,
  INCOMING_CALL_CATEGORY,
} from '@/calls/callNotifications';
import { deleteChatChannels, forgetDeletedChatChannels, MESSAGES_CHANNEL } from '@/chat/chatSounds';
import { currentSession } from '@/core/auth/session';
import { onSignedOut, onSignOut } from '@/core/auth/signOutSteps';
import { supabase } from '@/core/backend';
import { serverNow } from '@/core/serverClock';
import { tx } from '@/i18n/phrases';
import { applyLanguage, t } from '@/i18n/translate';
import {
  askToNotify,
  canReceivePush,
  dismissNotifications,
  getPushToken,
  onPushTokenChange,
  pushProjectId,
  setCategory,
  setChannel,
} from '@/platform/system/notifications';
import { chosenLanguage } from '../chosenLanguage';

export type PushRegistrationResult =
  'registered' | 'unsupported' | 'no-project-id' | 'denied' | 'error';

let configuring: Promise<void> | null = null;
let stopFollowingToken = () => {};
/**
 * The id of the device if the server has no push token for it. Each account has its own device id.
 */
let unregisteredId: string | null = null;

/**
 * Creates the channels and the buttons of a call, once. After a failure, the next call of this
 * function retries.
 */
export function configureNotifications(): Promise<void> {
  configuring ??= configure().catch(({ message }) => {
    configuring = null;
    console.warn('[Push] could not configure channels:', message);
  });
  return configuring;
}

async function configure(): Promise<void> {
  // The account can be known before the texts of its language are loaded.
  await applyLanguage(await chosenLanguage());
  await setChannel({
    id: MESSAGES_CHANNEL,
    name: tx('Messages'),
    description: tx('New messages. Never includes message content.'),
  });
  await setChannel({
    id: CALLS_CHANNEL,
    name: t('calls.title'),
    description: tx('Incoming voice and video calls'),
    isForCalls: true,
  });
  await setCategory(INCOMING_CALL_CATEGORY, [
    { id: CALL_ACTION_ANSWER, title: tx('Answer') },
    { id: CALL_ACTION_DECLINE, title: t('call.decline'), isDestructive: true },
  ]);
}

/** Registers this device's push token with the server, now and whenever it changes. */
export async function registerForPush(deviceId: string): Promise<PushRegistrationResult> {
  if (!canReceivePush) return 'unsupported';
  try {
    await configureNotifications();
    const projectId = pushProjectId();
    if (!projectId) {
      console.info('[Push] no push project identifier is configured: pushes are disabled');
      return 'no-project-id';
    }
    if (!(await askToNotify())) return 'denied';
    await saveToken(deviceId, await getPushToken(projectId));
    await forgetDeletedChatChannels(deviceId);
    stopFollowingToken();
    stopFollowingToken = onPushTokenChange(projectId, (token) =>
      token
        .then((changed) => saveToken(deviceId, changed))
        .catch(({ message }) => console.warn('[Push] token refresh failed:', message)),
    );
    return 'registered';
  } catch (error) {
    console.warn('[Push] registration failed:', (error as Error).message);
    return 'error';
  } finally {
    // Don't reset this earlier. While the setting is being turned on, it is still off, and
    // `ensureUnregistered` would delete the new token.
    unregisteredId = null;
  }
}

export async function unregisterPush(deviceId: string): Promise<void> {
  stopFollowingToken();
  await supabase.from('push_tokens').delete().eq('device_id', deviceId).throwOnError();
  unregisteredId = deviceId;
}

/**
 * Deletes the push token if the setting is off for any reason. Does nothing if pushes were turned
 * off here.
 */
export async function ensureUnregistered(deviceId: string): Promise<void> {
  if (unregisteredId === deviceId) return;
  await unregisterPush(deviceId).catch(({ message }) =>
    console.warn('[Push] could not unregister:', message),
  );
}

async function saveToken(deviceId: string, token: string): Promise<void> {
  if (currentSession()?.deviceId !== deviceId) throw new Error('Not signed in');
  const row = {
    device_id: deviceId,
    token,
    platform: 'android',
    updated_at: new Date(serverNow()).toISOString(),
  };
  await supabase.from('push_tokens').upsert(row, { onConflict: 'device_id' }).throwOnError();
}

onSignOut(() => stopFollowingToken());
onSignedOut(() => Promise.all([dismissNotifications(() => true), deleteChatChannels()]));
