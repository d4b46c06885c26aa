import { applicationId } from 'expo-application';
import Constants from 'expo-constants';
import { isDevice } from 'expo-device';
import { startActivityAsync } from 'expo-intent-launcher';
import * as Notifications from 'expo-notifications';
import { defineTask } from 'expo-task-manager';
import { Linking } from 'react-native';
import { RINGING_VIBRATION_MS } from '@/platform/calls/tones';

/** A kind of notification, for which the person chooses the sound in the system's settings. */
export interface Channel {
  id: string;
  name: string;
  description: string;
  /** It rings, and can be read on the locked screen. */
  isForCalls?: boolean;
}

export interface NotificationButton {
  id: string;
  title: string;
  isDestructive?: boolean;
}

export interface LocalNotification {
  /** A notification replaces the one with the same id. */
  id: string;
  title: string;
  body: string;
  data: Record<string, unknown>;
  channelId: string;
  /** Names its buttons. */
  categoryId: string;
}

/** On a notification, or on one of its buttons. */
export interface Tap {
  /** The same when one tap is reported twice. */
  id: string;
  actionId: string;
  data: unknown;
}

const PUSH_TASK = 'halu-push';
const SHOWING_TRIES = 40;
const SHOWING_PAUSE_MS = 50;
/**
 * Android drops an app's notifications beyond 50, in some versions beyond 25. Those that Android adds
 * itself to group them count too.
 */
const MOST_OTHERS = 20;
const {
  AndroidAudioContentType,
  AndroidAudioUsage,
  AndroidImportance,
  AndroidNotificationVisibility,
} = Notifications;

export const hasChannels: boolean = true;
/** Not an emulator. */
export const canReceivePush: boolean = isDevice;

/** Of the build's project at Expo, through whose service the pushes come. */
export function pushProjectId(): string | null {
  const id: unknown = Constants.expoConfig?.extra?.eas?.projectId ?? Constants.easConfig?.projectId;
  return typeof id === 'string' && id ? id : null;
}

/** Android keeps the sound and the vibration of the first time; only the person can change them. */
export async function setChannel({ id, name, description, isForCalls }: Channel): Promise<void> {
  const manner = isForCalls
    ? {
        importance: AndroidImportance.MAX,
        lockscreenVisibility: AndroidNotificationVisibility.PUBLIC,
        vibrationPattern: RINGING_VIBRATION_MS,
        // As long as a call rings, since it is played once.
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

/** Settles when the person is back. */
export async function openChannelSettings(channelId: string): Promise<void> {
  const extra = {
    'android.provider.extra.APP_PACKAGE': applicationId,
    'android.provider.extra.CHANNEL_ID': channelId,
  };
  await startActivityAsync('android.settings.CHANNEL_NOTIFICATION_SETTINGS', { extra }).catch(() =>
    Linking.openSettings(),
  );
}

/** Each of the buttons brings the app to the front. */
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

/** From now on, pushes that are only data reach what `onDataPush` was given. */
export async function getPushToken(projectId: string): Promise<string> {
  await Notifications.registerTaskAsync(PUSH_TASK);
  return (await Notifications.getExpoPushTokenAsync({ projectId })).data;
}

/** Gives the function that ends this. */
export function onPushTokenChange(projectId: string, listener: (token: Promise<string>) => void) {
  // With the system's token handed in: asking for that would tell this listener again, for ever.
  const subscription = Notifications.addPushTokenListener((devicePushToken) =>
    listener(
      Notifications.getExpoPushTokenAsync({ projectId, devicePushToken }).then(({ data }) => data),
    ),
  );
  return () => subscription.remove();
}

/** Has to be called while the bundle loads: a push may start it without any screen. */
export function onDataPush(handle: (data: unknown) => Promise<void>): void {
  defineTask<Notifications.NotificationTaskPayload>(PUSH_TASK, async ({ data: event }) => {
    // The task is also told of presses on buttons.
    if (!('actionIdentifier' in event)) await handle(JSON.parse(event.data.dataString ?? 'null'));
  });
}

/** Decides about what arrives while the app is in front. */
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

/** Tells whether it is shown, and can be dismissed. In the background only a task may wait for that. */
export async function showNotification(notification: LocalNotification): Promise<boolean> {
  const { id, channelId, categoryId, ...content } = notification;
  // The notification may find a place without this.
  await dismissOldest().catch(() => {});
  await Notifications.scheduleNotificationAsync({
    identifier: id,
    content: { ...content, categoryIdentifier: categoryId },
    trigger: { channelId },
  });
  // The system has only been asked by now. Where the person wants none, it never shows.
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

/** Those that the system has drawn by itself have no data. */
export async function dismissNotifications(
  isMeant: (data: unknown, identifier: string) => boolean,
): Promise<void> {
  for (const { request } of await Notifications.getPresentedNotificationsAsync())
    if (isMeant(request.content.data, request.identifier))
      await Notifications.dismissNotificationAsync(request.identifier);
}

/**
 * Removes the notifications of chats or channels, whose ids are the tags of their pushes. The tag is the
 * identifier, or a part of it if the system has drawn the notification by itself.
 */
export const dismissNotificationsOf = (ids: string[]): Promise<void> =>
  dismissNotifications((_, identifier) =>
    ids.some((id) => identifier === id || identifier.includes(`?tag=${id}&`)),
  ).catch(({ message }) =>
    console.warn('[Notifications] could not remove notifications:', message),
  );

/** Also of the tap that has started the app. The same one can be told twice. */
export function onTap(listener: (tap: Tap) => void): () => void {
  const tell = ({
    actionIdentifier,
    notification: { request, date },
  }: Notifications.NotificationResponse) => {
    Notifications.clearLastNotificationResponse();
    listener({
      // The notifications of a chat have the same identifier.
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
