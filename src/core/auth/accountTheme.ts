import { create } from 'zustand';
import { supabase } from '@/core/backend';
import { coalesced } from '@/core/coalesced';
import { userChannel } from '@/core/userChannel';
import { applyAccountTheme, setThemeSync } from '@/theme/appearanceStore';
import { keepPerAccount } from './personalState';
import { untilSignOut } from './signOutSteps';

/**
 * A theme that was chosen on this device but is not stored in the account yet, for example because
 * the device was offline.
 */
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

/**
 * Call this after signing in. Applies the account's theme, unless a newer one was chosen on this
 * device. From then on, each choice is sent to the account.
 */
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
