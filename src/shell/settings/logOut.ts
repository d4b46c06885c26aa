/*
 * Words logging out for two kinds of session: a demo is left, an account is logged out of. The
 * dialog reads the store once, when asked, while the label hook subscribes, so a label on screen
 * follows the session.
 */
import { useAuthStore } from '@/core/auth/authStore';
import { t, useT } from '@/i18n/translate';
import { confirmAction } from '@/ui/dialogs';

/** Asks before logging out. Afterwards, the app shows the sign-in screen by itself. */
export function askToLogOut(): void {
  // Outside a component no hook can be used, so this takes a snapshot.
  const { isDemo, logout } = useAuthStore.getState();
  confirmAction({
    title: t(isDemo ? 'settings.leaveDemo' : 'settings.logout'),
    message: t(isDemo ? 'settings.leaveDemoBody' : 'settings.logoutBody'),
    confirmLabel: t(isDemo ? 'settings.leave' : 'settings.logout'),
    destructive: true,
    onConfirm: logout,
  });
}

export function useLogOutLabel(): string {
  const isDemo = useAuthStore((state) => state.isDemo);
  return useT()(isDemo ? 'settings.leaveDemo' : 'settings.logout');
}
