import { currentSession } from '@/core/auth/session';
import { isSupabaseConfigured } from '@/core/backend';
import { createSupabaseSpacesBackend } from './hosted/supabaseSpacesBackend';
import { createLocalSpacesBackend } from './local/localSpacesBackend';
import type { SpacesBackend } from './spacesBackend';

/**
 * Creates the backend for the signed-in account. Only this function decides where its spaces are
 * stored.
 */
export const chooseBackend = (): SpacesBackend =>
  isSupabaseConfigured && currentSession()?.isDemo === false
    ? createSupabaseSpacesBackend()
    : createLocalSpacesBackend();
