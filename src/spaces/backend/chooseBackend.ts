import { currentSession } from '@/core/auth/session';
import { isSupabaseConfigured } from '@/core/backend';
import { createSupabaseSpacesBackend } from './hosted/supabaseSpacesBackend';
import { createLocalSpacesBackend } from './local/localSpacesBackend';
import type { SpacesBackend } from './spacesBackend';

/** A new backend for the account that is signed in: the one place that decides where its spaces live. */
export const chooseBackend = (): SpacesBackend =>
  isSupabaseConfigured && currentSession()?.isDemo === false
    ? createSupabaseSpacesBackend()
    : createLocalSpacesBackend();
