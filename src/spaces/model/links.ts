import { WEB_URL } from '@/core/webUrl';

/** For texts that show a link without its scheme. */
export const WEB_HOST = WEB_URL.replace(/^https?:\/\//, '');

/** A build without a web address still makes links that open the app. */
const BASE = WEB_URL || 'halu:/';

export const inviteUrl = (code: string): string => `${BASE}/s/${code}`;

export const channelUrl = (spaceId: string, channelId: string): string =>
  `${BASE}/space/${spaceId}/${channelId}`;
