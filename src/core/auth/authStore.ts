import { create } from 'zustand';
import { friendlyError, isSupabaseConfigured, renewSession, supabase } from '@/core/backend';
import { onRefusal } from '@/core/backendFetch';
import { sessionService } from '@/core/crypto/sessionService';
import { databaseService } from '@/core/storage/databaseService';
import { onlyTab } from '@/core/tabStore';
import { userChannel } from '@/core/userChannel';
import { type Phrase, tx } from '@/i18n/phrases';
import { onForegroundChange } from '@/platform/system/appState';
import { setThemeSync } from '@/theme/appearanceStore';
import { within } from '../within';
import { followAccountTheme } from './accountTheme';
import {
  type AuthResult,
  type AuthUser,
  authRepository,
  type ProfileChanges,
  type SignUpDetails,
} from './authRepository';
import { completeOAuthFromUrl, signInWithGoogle } from './googleSignIn';
import { showPersonalState } from './personalState';
import { clearAccountData, onSignOut, sayGoodbye } from './signOutSteps';

export const DEMO_USER_ID = 'demo-user';
const GOOGLE_FAILED = 'Google sign-in failed';
/**
 * How long a sign-in waits until this device's keys are published, so that others can write to it
 * at once. On a slow connection, the person gets in without them.
 */
const KEYS_LIMIT_MS = 3000;

const DEMO_USER: AuthUser = {
  id: DEMO_USER_ID,
  email: 'demo@halu.invalid',
  username: 'you',
  displayName: 'You (Demo)',
};

interface AuthState {
  user: AuthUser | null;
  /** Id of this device on the backend. */
  deviceId: string | null;
  isAuthenticated: boolean;
  isDemo: boolean;
  /**
   * True from the start of the app until the last session is restored or given up, and during a
   * sign-in.
   */
  isLoading: boolean;
  initialized: boolean;
  /**
   * The person has opened the link of a password reset, and has to set a new password to get in.
   */
  needsNewPassword: boolean;
  /** The last sign-in was ended by the backend, and not by the person on this device. */
  wasLoggedOut: boolean;

  /** Restores the session of the last run. */
  initialize(): Promise<void>;
  login(email: string, password: string): Promise<AuthResult>;
  signUp(details: SignUpDetails): Promise<AuthResult>;
  /** Returns null if the person has closed the Google page. */
  loginWithGoogle(): Promise<AuthResult | null>;
  /**
   * Handles a link that has opened the app. Returns null if it signs nobody in. The link of a
   * password reset sets `needsNewPassword`, and a sign-in that is still running gets its link by
   * itself.
   */
  completeOAuth(url: string): Promise<AuthResult | null>;
  setNewPassword(password: string): Promise<AuthResult>;
  /** Signs in with the session that the backend client has got with a device link's token. */
  adoptCurrentSession(): Promise<AuthResult>;
  loginAsDemo(): void;
  logout(): Promise<void>;
  /**
   * Signs out after a last step. This runs when nothing is synced any more, while the backend still
   * accepts the session.
   */
  logoutAfter(lastStep?: () => Promise<void>): Promise<void>;
  updateProfile(changes: ProfileChanges): Promise<{ success: boolean; error?: string }>;
}

const SIGNED_OUT = {
  user: null,
  deviceId: null,
  isAuthenticated: false,
  isDemo: false,
  needsNewPassword: false,
  wasLoggedOut: false,
};

/** Resolves when the last session is restored or given up. */
let starting: Promise<void> | null = null;
let leaving: Promise<void> | null = null;

export const useAuthStore = create<AuthState>()((set, get) => ({
  ...SIGNED_OUT,
  isLoading: true,
  initialized: false,

  async initialize() {
    if (get().initialized) return;
    set({ initialized: true, isLoading: true });
    starting = restoreAccount();
    await starting;
    set({ isLoading: false });
  },

  login: (email, password) => signIn(() => authRepository.login(email, password)),
  signUp: (details) => signIn(() => authRepository.signUp(details)),

  loginWithGoogle: () =>
    signIn(async () => {
      const userId = await signInWithGoogle();
      return userId === null ? null : takeSession();
    }),

  async completeOAuth(url) {
    await starting;
    const { isLoading, isAuthenticated } = get();
    if (isLoading || isAuthenticated) return null;
    return signIn(async () => {
      await completeOAuthFromUrl(url);
      return get().needsNewPassword ? null : takeSession();
    });
  },

  setNewPassword: (password) =>
    signIn(async () => {
      const result = await authRepository.setPassword(password);
      // This is false once the password is saved, or if the link is too old.
      set({ needsNewPassword: await authRepository.isRecovering() });
      return result.success ? takeSession() : result;
    }),

  adoptCurrentSession: () => signIn(() => takeSession('Sign-in did not complete')),

  loginAsDemo() {
    databaseService.open(DEMO_USER_ID);
    void showPersonalState(DEMO_USER_ID);
    set({ user: DEMO_USER, deviceId: 'demo-device', isAuthenticated: true, isDemo: true });
  },

  logout: () => get().logoutAfter(),

  logoutAfter(lastStep) {
    leaving ??= signOut(lastStep).finally(() => {
      leaving = null;
    });
    return leaving;
  },

  async updateProfile(changes) {
    const { user, deviceId, isDemo } = get();
    if (!user) return { success: false, error: 'Not signed in' };
    const result = isDemo
      ? { success: true }
      : await authRepository.updateProfile(user.id, changes);
    const { user: current } = get();
    if (!result.success || current?.id !== user.id) return result;
    const changed = withChanges(current, changes);
    set({ user: changed });
    // Remember the changes for the next start without a connection.
    if (deviceId && !isDemo) await authRepository.rememberAccount({ user: changed, deviceId });
    return result;
  },
}));

async function restoreAccount(): Promise<void> {
  await onlyTab;
  if (!isSupabaseConfigured) return;
  followSession();
  try {
    if (await authRepository.isRecovering())
      return useAuthStore.setState({ needsNewPassword: true });
    const remembered = await authRepository.rememberedAccount();
    if (remembered) {
      await enter(remembered, null);
      useAuthStore.setState({ isLoading: false });
    }
    const { user } = useAuthStore.getState();
    const result = await authRepository.restoreSession().catch((error) => {
      // Offline, continue with the remembered account.
      if (!remembered) throw error;
    });
    if (result) await enter(result, user);
  } catch (error) {
    console.warn('[AuthStore] session restore failed:', error);
  }
}

/**
 * Signs out when the backend has ended the session, because this device was logged out or the
 * account was deleted.
 */
function followSession(): void {
  const isReal = () => {
    const { isAuthenticated, isDemo } = useAuthStore.getState();
    return isAuthenticated && !isDemo;
  };
  async function ask() {
    // The session may also have been lost before the account was shown, when nothing reacted to
    // that.
    const hasSession = await authRepository.hasSession();
    if (!isReal() || leaving) return;
    if (hasSession) return renewSession();
    await useAuthStore.getState().logout();
    useAuthStore.setState({ wasLoggedOut: true });
  }
  supabase.auth.onAuthStateChange((event) => {
    if (event === 'PASSWORD_RECOVERY') {
      useAuthStore.setState({ needsNewPassword: true });
      void authRepository.rememberRecovery();
    }
    // Call this later, because the client waits for its listeners and can't be used inside of them.
    if (event === 'SIGNED_OUT') setTimeout(ask);
  });
  userChannel.on('device.revoked', ask);
  userChannel.onJoin(ask);
  onRefusal(ask);
  onForegroundChange(async (isInForeground) => {
    if (!isInForeground) return;
    await ask();
    const { deviceId } = useAuthStore.getState();
    // The device may have been offline after the last sign-in. If this fails, it is done the next
    // time.
    if (deviceId && isReal()) await authRepository.bindDevice(deviceId).catch(() => {});
  });
}

/** Runs any kind of sign-in, and opens the account that it returns. */
async function signIn<Result extends AuthResult | null>(
  work: () => Promise<Result>,
): Promise<Result | AuthResult> {
  const { user } = useAuthStore.getState();
  useAuthStore.setState({ isLoading: true });
  try {
    const result = await work();
    if (result) await enter(result, user, KEYS_LIMIT_MS);
    return result;
  } catch (error) {
    return { success: false, error: friendlyError(error, GOOGLE_FAILED) };
  } finally {
    useAuthStore.setState({ isLoading: false });
  }
}

/** Signs in with the session that a return link has created in the backend client. */
async function takeSession(error: Phrase = GOOGLE_FAILED): Promise<AuthResult> {
  return (await authRepository.restoreSession()) ?? { success: false, error: tx(error) };
}

async function enter(
  { user, deviceId }: AuthResult,
  before: AuthUser | null,
  keysLimitMs = 0,
): Promise<void> {
  const hasChanged = () => useAuthStore.getState().user !== before;
  // The sign-in has failed, or the account has changed since it began.
  if (!user || !deviceId || hasChanged()) return;
  databaseService.open(user.id);
  const keysPublished = sessionService.start(user.id, deviceId);
  await showPersonalState(user.id);
  if (keysLimitMs) await within(keysLimitMs, keysPublished);
  if (hasChanged()) return;
  useAuthStore.setState({ ...SIGNED_OUT, user, deviceId, isAuthenticated: true });
  if (user.id !== before?.id) void followAccountTheme();
  // With this, the next start doesn't have to wait for the backend.
  await authRepository.rememberAccount({ user, deviceId });
}

/** Signs out, whether the person or the backend has ended the session. */
async function signOut(lastStep?: () => Promise<void>): Promise<void> {
  const { isDemo } = useAuthStore.getState();
  await sayGoodbye();
  // Otherwise, the client would keep the topics of this account open under the next one.
  userChannel.stop();
  await supabase.removeAllChannels();
  await lastStep?.();
  if (!isDemo)
    await authRepository
      .logout()
      .catch((error) => console.warn('[AuthStore] sign-out failed:', error));
  sessionService.stop();
  // Work that still runs for the account checks this after each pause, and ends.
  useAuthStore.setState({ deviceId: null });
  void databaseService.close();
  await clearAccountData();
  await showPersonalState(null);
  setThemeSync(null);
  useAuthStore.setState(SIGNED_OUT);
}

onSignOut(async () => {
  const { deviceId, isDemo } = useAuthStore.getState();
  if (deviceId && !isDemo) await authRepository.removePushToken(deviceId);
});

function withChanges(user: AuthUser, { displayName, about }: ProfileChanges): AuthUser {
  return {
    ...user,
    displayName: displayName?.trim() || user.displayName,
    about: about?.trim() ?? user.about,
  };
}
