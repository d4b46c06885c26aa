import { create } from 'zustand';
import { supabase } from '@/core/backend';
import { coalesced } from '@/core/coalesced';
import { userChannel } from '@/core/userChannel';
import { applyAccountTheme, setThemeSync } from '@/theme/appearanceStore';
import { keepPerAccount } from './personalState';
import { untilSignOut } from './signOutSteps';

/** A theme that the person has chosen here and the account does not have yet, such as one chosen offline. */
const useUnsentTheme = create<{ theme: string | null }>()(() => ({ theme: null }));
keepPerAccount(useUnsentTheme, 'halu-unsent-theme', ['theme']);

const sendTheme = coalesced(async () => {
  const { theme } = useUnsentTheme.getState();
  if (!theme) return;
  const signal = untilSignOut();
  const { error } = await supabase.auth.updateUser({ data: { halu_theme: theme } });
  if (error || signal.aborted) return;
  // The person may have chosen another theme since.
  if (useUnsentTheme.getState().theme === theme) useUnsentTheme.setState({ theme: null });
});
userChannel.onJoin(sendTheme);

/** For after signing in. The account's theme goes to all its devices, unless this one has a newer choice. */
export async function followAccountTheme(): Promise<void> {
  setThemeSync((theme) => {
    useUnsentTheme.setState({ theme });
    void sendTheme();
  });
  const { theme } = useUnsentTheme.getState();
  if (theme) {
    // Another person may have used this device, with another theme.
    applyAccountTheme(theme);
    return sendTheme();
  }
  const signal = untilSignOut();
  const { data } = await supabase.auth.getUser();
  if (signal.aborted || useUnsentTheme.getState().theme) return;
  applyAccountTheme(data.user?.user_metadata.halu_theme);
}
