import { FunctionsHttpError } from '@supabase/supabase-js';
import { friendlyError } from '@/core/backend';

/**
 * The text to show after a failed call of a backend function. Uses the function's own text if there
 * is one.
 */
export async function functionError(error: unknown, fallback: string): Promise<string> {
  if (error instanceof FunctionsHttpError) {
    // A response without JSON comes from a server in between.
    const answer = await error.context.json().catch(() => null);
    if (typeof answer?.error === 'string')
      return friendlyError({ message: answer.error, code: answer.code }, fallback);
  }
  return friendlyError(error, fallback);
}
