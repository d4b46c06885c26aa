import { randomUUID } from 'node:crypto';
import { PUBLIC_KEY } from '../../dev-backend/tokens.ts';
import { askService } from '../../test/askService';
import { type BenchRow, compare } from '../../test/bench';

/** What a person waits for after touching "send", beside what the backend alone needs. */
export async function bench(): Promise<BenchRow[]> {
  process.env.EXPO_PUBLIC_SUPABASE_URL = (await askService('backend')).address;
  process.env.EXPO_PUBLIC_SUPABASE_ANON_KEY = PUBLIC_KEY;
  const [{ useAuthStore }, { supabase }, { messageRepository }, { requireSession }] =
    await Promise.all([
      import('@/core/auth/authStore'),
      import('@/core/backend'),
      import('./messageRepository'),
      import('@/core/auth/session'),
    ]);

  const signUp = async (name: string) => {
    const username = `${name}_${randomUUID().slice(0, 8)}`;
    const { user, error } = await useAuthStore.getState().signUp({
      email: `${username}@test.invalid`,
      password: 'correct horse 7',
      username,
      displayName: name,
    });
    if (!user) throw new Error(error);
    const { deviceId } = requireSession();
    const hasKeys = async () => {
      const { data } = await supabase.rpc('get_prekey_status', { p_device_id: deviceId });
      return Boolean(data?.[0]?.one_time_count);
    };
    while (!(await hasKeys()));
    return user.id;
  };
  const bela = await signUp('bela');
  await useAuthStore.getState().logout();
  await signUp('asha');
  const session = requireSession();
  const { data: chat } = await supabase
    .rpc('create_direct_conversation', { p_other_user_id: bela })
    .throwOnError();
  // Until the backend has it; what this device notes afterwards, nobody waits for.
  let stored = () => {};
  const ask = globalThis.fetch;
  globalThis.fetch = async (...request) => {
    const response = await ask(...request);
    if (String(request[0]).includes('/messages?')) stored();
    return response;
  };
  const send = () =>
    new Promise<void>((resolve) => {
      stored = resolve;
      void messageRepository.send(session, chat, { t: 'text', body: 'hello' });
    });
  await send();
  const { data: sent } = await supabase.from('messages').select('ciphertext').throwOnError();
  const insert = async () =>
    supabase
      .from('messages')
      .insert({
        id: randomUUID(),
        conversation_id: chat,
        sender_device_id: session.deviceId,
        sender_user_id: session.userId,
        ciphertext: sent[0]?.ciphertext ?? '',
        message_type: 'text',
      })
      .select('created_at')
      .throwOnError();
  return [await compare('send a message, until the backend has it', 2, insert, send, 100)];
}
