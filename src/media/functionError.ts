import { FunctionsHttpError } from '@supabase/supabase-js';
import { friendlyError } from '@/core/backend';

/** What to tell the person about a failed call of a backend function, best in its own words. */
export async function functionError(error: unknown, fallback: string): Promise<string> {
  if (error instanceof FunctionsHttpError) {
    // An answer that is no JSON comes from a server in between.
    const answer = await error.context.json().catch(() => null);
    if (typeof answer?.error === 'string')
      return friendlyError({ message: answer.error, code: answer.code }, fallback);
  }
  return friendlyError(error, fallback);
}
