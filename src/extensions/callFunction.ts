import { supabase } from '@/core/backend';
import { functionError } from '@/media/functionError';
import type { Fields } from '@/messages/format/untrusted';

/** Returns a backend function's response. If it refuses, throws the message that it sent. */
export async function callFunction(name: string, body: Fields, fallback: string): Promise<Fields> {
  const { data, error } = await supabase.functions.invoke(name, { body });
  if (error) throw new Error(await functionError(error, fallback), { cause: error });
  return Object(data);
}
