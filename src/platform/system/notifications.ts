import { applicationId } from 'expo-application';
import Constants from 'expo-constants';
import { isDevice } from 'expo-device';
import { startActivityAsync } from 'expo-intent-launcher';
import * as Notifications from 'expo-notifications';
import { defineTask } from 'expo-task-manager';
import { Linking } from 'react-native';
import { RINGING_VIBRATION_MS } from '@/platform/calls/tones';

/** A kind of notification. The person can choose its sound in the system's settings. */
export interface Channel {
  id: string;
  name: string;
  description: string;
  /** Rings, and shows its text on the locked screen. */
  isForCalls?: boolean;
}

export interface NotificationButton {
  id: string;
  title: string;
  isDestructive?: boolean;
}

export interface LocalNotification {
  /** A new notification replaces an earlier one with the same id. */
  id: string;
  title: string;
  body: string;
  data: Record<string, unknown>;
  channelId: string;
  /** The category whose buttons the notification gets. */
  categoryId: string;
}

/** A tap on a notification, or on one of its buttons. */
export interface Tap {
  /** Identical if the same tap is reported twice. */
  id: string;
  actionId: string;
  data: unknown;
}

const PUSH_TASK = 'halu-push';
const SHOWING_TRIES = 40;
const SHOWING_PAUSE_MS = 50;
/**
 * How many older notifications are kept. Android drops an app's notifications beyond 50, in some
 * versions beyond 25. The ones that Android itself adds for groups count too.
 */
const MOST_OTHERS = 20;
const {
  AndroidAudioContentType,
  AndroidAudioUsage,
  AndroidImportance,
  AndroidNotificationVisibility,
} = Notifications;

export const hasChannels: boolean = true;
/** False in an emulator. */
export const canReceivePush: boolean = isDevice;

/**
 * Returns the id of the app's project at Expo, whose service delivers the pushes. Null if there is
 * none.
 */
export function pushProjectId(): string | null {
  const id: unknown = Constants.expoConfig?.extra?.eas?.projectId ?? Constants.easConfig?.projectId;
  return typeof id === 'string' && id ? id : null;
}

/**
 * Creates a channel or changes its texts. Android keeps the first sound and vibration, and only the
 * person can change them.
 */
export async function setChannel({ id, name, description, isForCalls }: Channel): Promise<void> {
  const manner = isForCalls
    ? {
        importance: AndroidImportance.MAX,
        lockscreenVisibility: AndroidNotificationVisibility.PUBLIC,
        vibrationPattern: RINGING_VIBRATION_MS,
        // As long as a call rings, because the sound is played once.
        sound: 'ringtone.ogg',
        audioAttributes: {
          usage: AndroidAudioUsage.NOTIFICATION_RINGTONE,
          contentType: AndroidAudioContentType.SONIFICATION,
        },
      }
    : {
        importance: AndroidImportance.HIGH,
        lockscreenVisibility: AndroidNotificationVisibility.PRIVATE,
      };
  await Notifications.setNotificationChannelAsync(id, { name, description, ...manner });
}

export const listChannels = async (): Promise<string[]> =>
  (await Notifications.getNotificationChannelsAsync()).map(({ id }) => id);

export const deleteChannel = (id: string): Promise<void> =>
  Notifications.deleteNotificationChannelAsync(id);

/** Resolves when the person returns from the settings. */
export async function openChannelSettings(channelId: string): Promise<void> {
  const extra = {
    'android.provider.extra.APP_PACKAGE': applicationId,
    'android.provider.extra.CHANNEL_ID': channelId,
  };
  await startActivityAsync('android.settings.CHANNEL_NOTIFICATION_SETTINGS', { extra }).catch(() =>
    Linking.openSettings(),
  );
}

/** Sets the buttons of a category. Each button opens the app. */
export async function setCategory(id: string, buttons: NotificationButton[]): Promise<void> {
  await Notifications.setNotificationCategoryAsync(
    id,
    buttons.map(({ id, title, isDestructive }) => ({
      identifier: id,
      buttonTitle: title,
      options: { opensAppToForeground: true, isDestructive },
    })),
  );
}

export const mayNotify = async (): Promise<boolean> =>
  (await Notifications.getPermissionsAsync()).granted;

export const askToNotify = async (): Promise<boolean> =>
  (await mayNotify()) || (await Notifications.requestPermissionsAsync()).granted;

/**
 * Returns the push token. After this call, pushes that only contain data are passed to the handler
 * of `onDataPush`.
 */
export async function getPushToken(projectId: string): Promise<string> {
  await Notifications.registerTaskAsync(PUSH_TASK);
  return (await Notifications.getExpoPushTokenAsync({ projectId })).data;
}

/** Calls the listener with each new token. Returns a function that unsubscribes. */
export function onPushTokenChange(projectId: string, listener: (token: Promise<string>) => void) {
  // Pass on the system's token. Requesting it again would call this listener again, endlessly.
  const subscription = Notifications.addPushTokenListener((devicePushToken) =>
    listener(
      Notifications.getExpoPushTokenAsync({ projectId, devicePushToken }).then(({ data }) => data),
    ),
  );
  return () => subscription.remove();
}

/** Must be called while the bundle loads, because a push can start the app without any screen. */
export function onDataPush(handle: (data: unknown) => Promise<void>): void {
  defineTask<Notifications.NotificationTaskPayload>(PUSH_TASK, async ({ data: event }) => {
    // The task also runs when a button is tapped.
    if (!('actionIdentifier' in event)) await handle(JSON.parse(event.data.dataString ?? 'null'));
  });
}

/** Sets which notifications are shown if they arrive while the app is in the foreground. */
export function showInForeground(isShown: (data: unknown) => boolean): void {
  Notifications.setNotificationHandler({
    async handleNotification({ request }) {
      const shown = isShown(request.content.data);
      return {
        shouldShowBanner: shown,
        shouldShowList: shown,
        shouldPlaySound: shown,
        shouldSetBadge: false,
      };
    },
  });
}

/**
 * Returns whether the notification is shown, and can therefore be dismissed. In the background,
 * this only works inside a task, because timers don't run otherwise.
 */
export async function showNotification(notification: LocalNotification): Promise<boolean> {
  const { id, channelId, categoryId, ...content } = notification;
  // Ignore errors, because there may be room for the notification anyway.
  await dismissOldest().catch(() => {});
  await Notifications.scheduleNotificationAsync({
    identifier: id,
    content: { ...content, categoryIdentifier: categoryId },
    trigger: { channelId },
  });
  // So far, the system has only received the request. If the person has turned notifications off,
  // this one never appears.
  for (let tries = 0; tries < SHOWING_TRIES; tries++) {
    const shown = await Notifications.getPresentedNotificationsAsync();
    if (shown.some(({ request }) => request.identifier === id)) return true;
    await new Promise((resolve) => setTimeout(resolve, SHOWING_PAUSE_MS));
  }
  return false;
}

export const isNotificationShown = async (isMeant: (data: unknown) => boolean): Promise<boolean> =>
  (await Notifications.getPresentedNotificationsAsync()).some(({ request }) =>
    isMeant(request.content.data),
  );

async function dismissOldest(): Promise<void> {
  const others = await Notifications.getPresentedNotificationsAsync();
  const newestFirst = others.sort((one, other) => other.date - one.date);
  for (const { request } of newestFirst.slice(MOST_OTHERS))
    await Notifications.dismissNotificationAsync(request.identifier);
}

/**
 * Dismisses the notifications that `isMeant` selects. Those that the system has drawn by itself
 * have no data.
 */
export async function dismissNotifications(
  isMeant: (data: unknown, identifier: string) => boolean,
): Promise<void> {
  for (const { request } of await Notifications.getPresentedNotificationsAsync())
    if (isMeant(request.content.data, request.identifier))
      await Notifications.dismissNotificationAsync(request.identifier);
}

/**
 * Removes the notifications of chats or channels, whose ids are the tags of their pushes. The tag
 * is the identifier, or a part of it if the system has drawn the notification by itself.
 */
export const dismissNotificationsOf = (ids: string[]): Promise<void> =>
  dismissNotifications((_, identifier) =>
    ids.some((id) => identifier === id || identifier.includes(`?tag=${id}&`)),
  ).catch(({ message }) =>
    console.warn('[Notifications] could not remove notifications:', message),
  );

/**
 * Calls the listener for each tap, including the one that started the app. A tap can be reported
 * twice. Returns a function that unsubscribes.
 */
export function onTap(listener: (tap: Tap) => void): () => void {
  const tell = ({
    actionIdentifier,
    notification: { request, date },
  }: Notifications.NotificationResponse) => {
    Notifications.clearLastNotificationResponse();
    listener({
      // The identifier alone is not enough, because all notifications of a chat share it.
      id: `${request.identifier} ${date}`,
      actionId: actionIdentifier,
      data: request.content.data,
    });
  };
  const last = Notifications.getLastNotificationResponse();
  if (last) tell(last);
  const subscription = Notifications.addNotificationResponseReceivedListener(tell);
  return () => subscription.remove();
}
