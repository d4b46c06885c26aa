import type { ConfigPlugin } from 'expo/config-plugins';

/**
 * Shared links open Halu instead of the browser, once Android has found the file
 * `.well-known/assetlinks.json` on their host.
 */
const withOwnLinks: ConfigPlugin = (config) => {
  const { EXPO_PUBLIC_WEB_URL: webUrl = '', EXPO_PUBLIC_INVITE_HOST: inviteHost = '' } =
    process.env;
  const intentFilters = [
    ...claim(webUrl, ['/join/', '/u/', '/s/', '/space/', '/channels/']),
    ...claim(inviteHost.trim().replace(/^(https?:\/\/)?/i, 'https://'), ['/join/', '/channels/']),
  ];
  return { ...config, android: { ...config.android, intentFilters } };
};

function claim(address: string, paths: string[]) {
  if (!URL.canParse(address)) return [];
  const { protocol, hostname: host } = new URL(address);
  if (protocol !== 'https:') return [];
  return [
    {
      action: 'VIEW',
      category: ['BROWSABLE', 'DEFAULT'],
      autoVerify: true,
      data: paths.map((pathPrefix) => ({ scheme: 'https', host, pathPrefix })),
    },
  ];
}

export default withOwnLinks;
