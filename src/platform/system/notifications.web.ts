import type * as phone from './notifications';

/** Browsers get no pushes. Halu only receives events while its page is open. */
export const hasChannels: typeof phone.hasChannels = false;
export const canReceivePush: typeof phone.canReceivePush = false;
export const pushProjectId: typeof phone.pushProjectId = () => null;
export const setChannel: typeof phone.setChannel = async () => {};
export const listChannels: typeof phone.listChannels = async () => [];
export const deleteChannel: typeof phone.deleteChannel = async () => {};
export const openChannelSettings: typeof phone.openChannelSettings = async () => {};
export const setCategory: typeof phone.setCategory = async () => {};
export const mayNotify: typeof phone.mayNotify = async () => false;
export const askToNotify: typeof phone.askToNotify = async () => false;
export const getPushToken: typeof phone.getPushToken = () => Promise.reject(new Error('No push'));
export const onPushTokenChange: typeof phone.onPushTokenChange = () => () => {};
export const onDataPush: typeof phone.onDataPush = () => {};
export const showInForeground: typeof phone.showInForeground = () => {};
export const showNotification: typeof phone.showNotification = async () => false;
export const isNotificationShown: typeof phone.isNotificationShown = async () => false;
export const dismissNotifications: typeof phone.dismissNotifications = async () => {};
export const dismissNotificationsOf: typeof phone.dismissNotificationsOf = async () => {};
export const onTap: typeof phone.onTap = () => () => {};
