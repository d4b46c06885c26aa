import { Redirect, useLocalSearchParams } from 'expo-router';

/** Opens the short link of an invitation to a space. */
export function InviteLink() {
  const { code } = useLocalSearchParams<'/s/[code]'>();
  return <Redirect href={{ pathname: '/space/discover', params: { code } }} />;
}
