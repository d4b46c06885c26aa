import { friendlyError, supabase } from '@/core/backend';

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
  /** The account exists, but its e-mail address has to be confirmed before the first sign-in. */
  needsEmailConfirmation?: boolean;
  user?: AuthUser;
  deviceId?: string;
}

export interface SignUpDetails {
  email: string;
  password: string;
  username: string;
  displayName: string;
}

export class AuthRepository {
  async sendPasswordReset(email: string): Promise<{ success: boolean; error?: string }> {
    const { error } = await supabase.auth.resetPasswordForEmail(email.trim());
    return error ? { success: false, error: friendlyError(error) } : { success: true };
  }
}

export const authRepository = new AuthRepository();
