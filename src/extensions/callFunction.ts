import { supabase } from '@/core/backend';
import { functionError } from '@/media/functionError';
import type { Fields } from '@/messages/format/untrusted';

/** Gives the answer of a backend function; a refusal is thrown in the function's own words. */
export async function callFunction(name: string, body: Fields, fallback: string): Promise<Fields> {
  const { data, error } = await supabase.functions.invoke(name, { body });
  if (error) throw new Error(await functionError(error, fallback), { cause: error });
  return Object(data);
}
