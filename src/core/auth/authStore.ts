import { create } from 'zustand';
import { databaseService } from '@/core/storage/databaseService';
import type { AuthResult, AuthUser, SignUpDetails } from './authRepository';

export const DEMO_USER_ID = 'demo-user';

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
  /** From the start until `initialize` is over, and while a sign-in runs. */
  isLoading: boolean;
  initialized: boolean;

  /** Brings back the session of the last run. */
  initialize(): Promise<void>;
  login(email: string, password: string): Promise<AuthResult>;
  signUp(details: SignUpDetails): Promise<AuthResult>;
  /** Null when the person closed the Google page. */
  loginWithGoogle(): Promise<AuthResult | null>;
  /** Goes on with a Google sign-in whose return link reached the app in another way. */
  completeOAuth(url: string): Promise<AuthResult>;
  loginAsDemo(): void;
  logout(): Promise<void>;
  updateProfile(profile: {
    displayName?: string;
    about?: string;
  }): Promise<{ success: boolean; error?: string }>;
}

const SIGNED_OUT = { user: null, deviceId: null, isAuthenticated: false, isDemo: false };

export const useAuthStore = create<AuthState>()((set) => ({
  ...SIGNED_OUT,
  isLoading: true,
  initialized: false,

  async initialize() {
    set({ initialized: true, isLoading: false });
  },

  login: async () => ({ success: false }),
  signUp: async () => ({ success: false }),
  loginWithGoogle: async () => null,
  completeOAuth: async () => ({ success: false }),

  loginAsDemo() {
    databaseService.open(DEMO_USER_ID);
    set({ user: DEMO_USER, deviceId: 'demo-device', isAuthenticated: true, isDemo: true });
  },

  async logout() {
    await databaseService.close();
    set(SIGNED_OUT);
  },

  updateProfile: async () => ({ success: false }),
}));
