import { createClient } from '@supabase/supabase-js';
import { secretKey } from '../../../functions/_shared/backend.ts';

/** A function for tests, built like the real ones. It identifies the caller and reads a setting. */
export async function handle(request: Request, settings: Record<string, string>) {
  const { SUPABASE_URL = '', GREETING } = settings;
  const { auth } = createClient(SUPABASE_URL, secretKey(settings));
  const token = request.headers.get('authorization')?.replace('Bearer ', '');
  const { data } = await auth.getUser(token ?? '');
  if (!data.user) return Response.json({ error: 'Please sign in.' }, { status: 401 });

  const { mark } = await request.json();
  return Response.json({ text: `${GREETING} ${data.user.user_metadata.display_name}${mark}` });
}
