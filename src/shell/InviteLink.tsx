import { Redirect, useLocalSearchParams } from 'expo-router';

/** The short address of an invitation to a space. */
export function InviteLink() {
  const { code } = useLocalSearchParams<'/s/[code]'>();
  return <Redirect href={{ pathname: '/space/discover', params: { code } }} />;
}
