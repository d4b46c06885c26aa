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
/** Others can then write to this device at once. A slow line keeps nobody out for longer. */
const KEYS_LIMIT_MS = 3000;

const DEMO_USER: AuthUser = {
  id: DEMO_USER_ID,
  email: 'demo@halu.invalid',
  username: 'you',
  displayName: 'You (Demo)',
};

interface AuthState {
  user: AuthUser | null;
  /** This device, as the backend knows it. */
  deviceId: string | null;
  isAuthenticated: boolean;
  isDemo: boolean;
  /** From the start until the last session is back or given up, and while a sign-in runs. */
  isLoading: boolean;
  initialized: boolean;
  /** The link of a reset mail was opened: a new password is needed before the person is in. */
  needsNewPassword: boolean;
  /** The backend has ended the last sign-in, and not the person in front of this device. */
  wasLoggedOut: boolean;

  /** Brings back the session of the last run. */
  initialize(): Promise<void>;
  login(email: string, password: string): Promise<AuthResult>;
  signUp(details: SignUpDetails): Promise<AuthResult>;
  /** Null when the person closed the Google page. */
  loginWithGoogle(): Promise<AuthResult | null>;
  /**
   * For links that open the app. Null when nobody is signed in by them: after the link of a reset
   * mail `needsNewPassword` is set, and a sign-in that still runs gets its link by itself.
   */
  completeOAuth(url: string): Promise<AuthResult | null>;
  setNewPassword(password: string): Promise<AuthResult>;
  /** Takes over the sign-in that the backend client has got with the token of a device link. */
  adoptCurrentSession(): Promise<AuthResult>;
  loginAsDemo(): void;
  logout(): Promise<void>;
  /** The step runs when nothing syncs any more, while the backend still knows this sign-in. */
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

/** Until the last session is back or given up. */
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
      // No longer once it is saved, or when the link is too old by now.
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
    // For the next start without a connection.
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
      // Without a line, the account goes on as it is remembered.
      if (!remembered) throw error;
    });
    if (result) await enter(result, user);
  } catch (error) {
    console.warn('[AuthStore] session restore failed:', error);
  }
}

/** The backend can end a session, too: when this device is logged out, or the account deleted. */
function followSession(): void {
  const isReal = () => {
    const { isAuthenticated, isDemo } = useAuthStore.getState();
    return isAuthenticated && !isDemo;
  };
  async function ask() {
    // Also lost where the account was not shown yet, so that nobody listened.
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
    // Later: the client waits for its listeners, and would be asked from within.
    if (event === 'SIGNED_OUT') setTimeout(ask);
  });
  userChannel.on('device.revoked', ask);
  userChannel.onJoin(ask);
  onRefusal(ask);
  onForegroundChange(async (isInForeground) => {
    if (!isInForeground) return;
    await ask();
    const { deviceId } = useAuthStore.getState();
    // The line may have been away after the last sign-in. What fails is done the next time.
    if (deviceId && isReal()) await authRepository.bindDevice(deviceId).catch(() => {});
  });
}

/** Runs one way to sign in, and takes over the account to which it leads. */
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

/** What a return link has left with the backend client. */
async function takeSession(error: Phrase = GOOGLE_FAILED): Promise<AuthResult> {
  return (await authRepository.restoreSession()) ?? { success: false, error: tx(error) };
}

async function enter(
  { user, deviceId }: AuthResult,
  before: AuthUser | null,
  keysLimitMs = 0,
): Promise<void> {
  const hasChanged = () => useAuthStore.getState().user !== before;
  // Nobody is signed in by this, or the account has changed since it began.
  if (!user || !deviceId || hasChanged()) return;
  databaseService.open(user.id);
  const keysPublished = sessionService.start(user.id, deviceId);
  await showPersonalState(user.id);
  if (keysLimitMs) await within(keysLimitMs, keysPublished);
  if (hasChanged()) return;
  useAuthStore.setState({ ...SIGNED_OUT, user, deviceId, isAuthenticated: true });
  if (user.id !== before?.id) void followAccountTheme();
  // The next start then needs no answer from the backend.
  await authRepository.rememberAccount({ user, deviceId });
}

/** Whoever has begun it: the person or the backend. */
async function signOut(lastStep?: () => Promise<void>): Promise<void> {
  const { isDemo } = useAuthStore.getState();
  await sayGoodbye();
  // The client would keep the topics of this account open under the next one.
  userChannel.stop();
  await supabase.removeAllChannels();
  await lastStep?.();
  if (!isDemo)
    await authRepository
      .logout()
      .catch((error) => console.warn('[AuthStore] sign-out failed:', error));
  sessionService.stop();
  // What still runs for the account asks for it after each pause, and ends.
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
