import type { Session } from '@supabase/supabase-js';
import { callProcedure, friendlyError, ROW_EXISTS, supabase } from '@/core/backend';
import { cleanName } from '@/core/cleanName';
import { cryptoManager } from '@/core/crypto/cryptoManager';
import { serverNow } from '@/core/serverClock';
import { tx } from '@/i18n/phrases';
import { returnLink } from '@/platform/network/signInWindow';
import { deviceModel, systemName } from '@/platform/system/device';
import { clientStorage, SESSION_KEY } from './clientStorage';

/** The signed-in person. */
export interface AuthUser {
  id: string;
  email: string;
  username?: string;
  displayName?: string;
  avatarReference?: string;
  about?: string;
}

export interface AuthResult {
  success: boolean;
  error?: string;
  /** The kind of error, if a screen has to react to it. */
  code?: 'username_taken';
  /** The account exists, but its email address has to be confirmed before the first sign-in. */
  needsEmailConfirmation?: boolean;
  /**
   * Somebody has signed up with that address before, so the username and password from then apply.
   */
  isOlderAccount?: boolean;
  user?: AuthUser;
  deviceId?: string;
}

export interface SignUpDetails {
  email: string;
  password: string;
  username: string;
  displayName: string;
}

export interface AccountDevice {
  id: string;
  /** The device's identity key. */
  publicKey: string;
  deviceLabel: string | null;
  createdAt: string;
  lastSeenAt: string;
  /** Null while the device is signed in. */
  revokedAt: string | null;
}

export interface ProfileChanges {
  displayName?: string;
  about?: string;
}

interface ProfileRow {
  username: string | null;
  display_name: string | null;
  avatar_reference: string | null;
  about: string | null;
}

export interface Account {
  user: AuthUser;
  deviceId: string;
}

type Outcome = { success: boolean; error?: string };

const ACCOUNT_KEY = 'halu.account';
const RECOVERY_KEY = 'halu.recovery';
const MAX_LABEL = 64;
/** The backend sends the same sentence if somebody else was faster. */
const USERNAME_TAKEN = 'That username is already taken.';

export class AuthRepository {
  /**
   * Also returns true if the request fails, because the backend refuses a taken name at sign-up,
   * too.
   */
  async isUsernameAvailable(name: string): Promise<boolean> {
    const { data, error } = await supabase.rpc('username_available', { p_username: name });
    return error !== null || data === true;
  }

  signUp(details: SignUpDetails): Promise<AuthResult> {
    return reported(async () => {
      const username = details.username.trim().toLowerCase();
      const email = details.email.trim();
      const password = normalizePassword(details.password);
      if (!(await this.isUsernameAvailable(username))) {
        // The name may be taken by the same person, if the response or the email of an earlier
        // attempt was lost.
        const own = await supabase.auth.signInWithPassword({ email, password });
        if (own.data.user) return this.completeSession(own.data.user.id, email);
        if (own.error?.code !== 'email_not_confirmed') throw new Error(USERNAME_TAKEN);
      }
      const { data, error } = await supabase.auth.signUp({
        email,
        password,
        options: { data: { username, display_name: cleanName(details.displayName) } },
      });
      if (error) throw error;
      if (!data.user) return failed('Sign up failed');
      if (!data.session) {
        const isOlderAccount = data.user.user_metadata.username !== username;
        return { success: true, needsEmailConfirmation: true, isOlderAccount };
      }
      return this.completeSession(data.user.id, data.user.email ?? email);
    });
  }

  login(email: string, password: string): Promise<AuthResult> {
    return reported(async () => {
      const address = email.trim();
      const { data, error } = await supabase.auth.signInWithPassword({
        email: address,
        password: normalizePassword(password),
      });
      if (error || !data.user) return failed(friendlyError(error, 'Login failed'));
      return this.completeSession(data.user.id, data.user.email ?? address);
    });
  }

  /** Returns null if nobody is signed in. */
  async restoreSession(): Promise<AuthResult | null> {
    const user = (await storedSession())?.user;
    return user ? this.completeSession(user.id, user.email ?? '') : null;
  }

  async hasSession(): Promise<boolean> {
    return (await storedSession()) !== null;
  }

  async rememberAccount(account: Account): Promise<void> {
    await clientStorage.setItem(ACCOUNT_KEY, JSON.stringify(account));
    await clientStorage.removeItem(RECOVERY_KEY);
  }

  /** The signed-in account as it was when the app ended, without asking the backend. */
  async rememberedAccount(): Promise<AuthResult | null> {
    const [account, session] = [await readAccount(), await storedSession()];
    return account && account.user.id === session?.user.id ? { success: true, ...account } : null;
  }

  async sendPasswordReset(email: string): Promise<Outcome> {
    const { error } = await supabase.auth.resetPasswordForEmail(email.trim(), {
      redirectTo: returnLink,
    });
    return outcomeOf(error);
  }

  /**
   * Remembers that the link of a password reset was opened. It creates a session before there is a
   * new password.
   */
  rememberRecovery(): Promise<void> {
    return clientStorage.setItem(RECOVERY_KEY, 'true');
  }

  /**
   * Whether the person has opened the link of a password reset, and has not set a new password yet.
   */
  async isRecovering(): Promise<boolean> {
    return (await clientStorage.getItem(RECOVERY_KEY)) !== null && this.hasSession();
  }

  async setPassword(password: string): Promise<Outcome> {
    const { error } = await supabase.auth.updateUser({ password: normalizePassword(password) });
    if (error && error.status !== 500) return outcomeOf(error);
    await clientStorage.removeItem(RECOVERY_KEY);
    if (!error) return { success: true };
    // The backend refuses the password an hour after the link was opened, but the service doesn't
    // return this reason.
    await this.logout();
    return failed(tx('This link is too old. Ask for a new one.'));
  }

  /** Completes every sign-in. Registers this device in the account and loads the profile. */
  async completeSession(userId: string, email: string): Promise<AuthResult> {
    const [deviceId, profile] = await Promise.all([
      this.ensureDeviceRegistered(userId),
      this.getProfile(userId),
    ]);
    const remembered = profile ? null : await readAccount();
    const user: AuthUser =
      remembered?.user.id === userId
        ? remembered.user
        : {
            id: userId,
            email,
            username: profile?.username ?? undefined,
            displayName: profile?.display_name ?? undefined,
            avatarReference: profile?.avatar_reference ?? undefined,
            about: profile?.about ?? undefined,
          };
    return { success: true, user, deviceId };
  }

  /**
   * Returns the id of this device, and registers the device if necessary. A lost id is found again
   * by the identity key. A device that was logged out gets a new key and a new id.
   */
  async ensureDeviceRegistered(userId: string): Promise<string> {
    const { publicKey, created } = await cryptoManager.getOrCreateIdentity(userId);
    if (created) return this.#addDevice(userId, publicKey);
    const deviceId = await cryptoManager.getDeviceId(userId);
    if (deviceId) {
      const device = await this.bindDevice(deviceId);
      if (device?.revoked_at) return this.#registerAnew(userId);
      if (device?.identity_public_key === publicKey) return deviceId;
    }

    const { data: same } = await supabase
      .from('devices')
      .select('id, revoked_at')
      .eq('identity_public_key', publicKey)
      .maybeSingle();
    if (same?.revoked_at) return this.#registerAnew(userId);
    if (!same) return this.#addDevice(userId, publicKey);
    await this.bindDevice(same.id);
    await cryptoManager.setDeviceId(userId, same.id);
    return same.id;
  }

  /**
   * Links the device to its current sign-in, so that logging the device out also ends the sign-in.
   * The backend ends sign-ins without a device after a day. Call this after each new sign-in, also
   * after a phone code and after connecting Google.
   */
  async bindDevice(deviceId: string) {
    const { data } = await supabase
      .from('devices')
      .update({ last_seen_at: now() })
      .eq('id', deviceId)
      .select('identity_public_key, revoked_at')
      .maybeSingle()
      .throwOnError();
    return data;
  }

  /**
   * Deletes the push token, because a device on which nobody is signed in must not get any push.
   */
  async removePushToken(deviceId: string): Promise<void> {
    await supabase.from('push_tokens').delete().eq('device_id', deviceId);
  }

  /** Ends only this device's sign-in. */
  async logout(): Promise<void> {
    const session = await storedSession();
    // Sign out here first. The server may not answer, or so late that somebody else is signed in.
    await clientStorage.removeItem(ACCOUNT_KEY);
    await clientStorage.removeItem(SESSION_KEY);
    await supabase.auth.signOut({ scope: 'local' });
    if (session) void supabase.auth.admin.signOut(session.access_token, 'local');
  }

  async listDevices(): Promise<AccountDevice[]> {
    const { data } = await supabase
      .from('devices')
      .select('id, identity_public_key, device_label, created_at, last_seen_at, revoked_at')
      .order('last_seen_at', { ascending: false })
      .throwOnError();
    return data.map((row) => ({
      id: row.id,
      publicKey: row.identity_public_key,
      deviceLabel: row.device_label,
      createdAt: row.created_at,
      lastSeenAt: row.last_seen_at,
      revokedAt: row.revoked_at,
    }));
  }

  /** Logs a device out. The backend ends its sign-in, and nothing is encrypted for it any more. */
  async revokeDevice(deviceId: string): Promise<void> {
    const { data } = await supabase
      .from('devices')
      .update({ revoked_at: now() })
      .eq('id', deviceId)
      .select('id')
      .throwOnError();
    // No changed row means that the backend has silently refused, because this device was logged
    // out itself.
    if (data.length === 0) throw new Error('Not signed in');
  }

  /**
   * Logs out all other devices. First ends their sign-ins, also those without a device, because an
   * intruder could keep the database too busy for any other request. Then ends unused links and
   * codes, which would allow signing in again. Repeats all of this until no other device is left,
   * because a device can create new ones until it is logged out.
   */
  async revokeOtherDevices(ownId: string | null): Promise<void> {
    let others: AccountDevice[];
    do {
      const { error } = await supabase.auth.signOut({ scope: 'others' });
      if (error) throw error;
      await callProcedure('end_other_sign_ins');
      others = (await this.listDevices()).filter(({ id, revokedAt }) => id !== ownId && !revokedAt);
      for (const { id } of others) await this.revokeDevice(id);
    } while (others.length > 0);
  }

  /** Returns null if there is no profile, or if it could not be read. */
  async getProfile(userId: string): Promise<ProfileRow | null> {
    const { data } = await supabase
      .from('profiles')
      .select('username, display_name, avatar_reference, about')
      .eq('id', userId)
      .maybeSingle();
    return data;
  }

  async updateProfile(userId: string, { displayName, about }: ProfileChanges): Promise<Outcome> {
    const { error } = await supabase
      .from('profiles')
      .update({ display_name: displayName?.trim(), about: about?.trim() })
      .eq('id', userId);
    return outcomeOf(error);
  }

  /** Registers a device that was logged out again, as a new device with new keys. */
  async #registerAnew(userId: string): Promise<string> {
    await cryptoManager.clearIdentity(userId);
    return this.ensureDeviceRegistered(userId);
  }

  async #addDevice(userId: string, publicKey: string): Promise<string> {
    const { data, error } = await supabase
      .from('devices')
      .insert({ identity_public_key: publicKey, device_label: deviceLabel() })
      .select('id')
      .single();
    // The device is already registered, because the request has arrived twice.
    if (error?.code === ROW_EXISTS) return this.ensureDeviceRegistered(userId);
    if (error) {
      // Another device may have ended this sign-in, which the client notices by asking.
      await supabase.auth.getUser();
      throw error;
    }
    await cryptoManager.setDeviceId(userId, data.id);
    return data.id;
  }
}

export const authRepository = new AuthRepository();

/** Keyboards write some letters in two ways, and a password has to work from each keyboard. */
const normalizePassword = (typed: string): string => typed.normalize('NFKC');

const failed = (error: string): AuthResult => ({ success: false, error });

const outcomeOf = (error: unknown): Outcome =>
  error ? { success: false, error: friendlyError(error) } : { success: true };

async function reported(work: () => Promise<AuthResult>): Promise<AuthResult> {
  try {
    return await work();
  } catch (error) {
    const isTaken = Object(error).message === USERNAME_TAKEN;
    return { ...failed(friendlyError(error)), code: isTaken ? 'username_taken' : undefined };
  }
}

function deviceLabel(): string {
  const label = deviceModel ? `${deviceModel} (${systemName})` : `${systemName} device`;
  return label.slice(0, MAX_LABEL);
}

const now = () => new Date(serverNow()).toISOString();

async function readAccount(): Promise<Account | null> {
  const text = await clientStorage.getItem(ACCOUNT_KEY);
  return text ? JSON.parse(text) : null;
}

/**
 * Reads the session without the client, which would first try to refresh it for half a minute when
 * offline.
 */
async function storedSession(): Promise<Session | null> {
  const text = await clientStorage.getItem(SESSION_KEY);
  return text ? JSON.parse(text) : null;
}
