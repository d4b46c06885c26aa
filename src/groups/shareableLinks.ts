import { WEB_URL } from '@/core/webUrl';
import { buildInviteUrl, normalizeInviteHost } from './inviteLinks';

export const INVITE_HOST = normalizeInviteHost(process.env.EXPO_PUBLIC_INVITE_HOST);

/** Empty on phones if no web address is configured. Links can then only be opened by the app. */
const WEB_BASE = INVITE_HOST ? `https://${INVITE_HOST}` : WEB_URL;

/** Invite link to a group, a community or a private channel. */
export const shareableInviteUrl = (token: string): string => onTheWeb(buildInviteUrl(token));

export const publicChannelUrl = (channelId: string): string =>
  onTheWeb(`halu://channels/${channelId}`);

const onTheWeb = (link: string) => (WEB_BASE ? link.replace('halu:/', WEB_BASE) : link);
