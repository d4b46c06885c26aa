/*
 * Signs up two people against a test backend and measures sending one text in two ways: through
 * the repository, with encryption and local storage, and as a bare request with a ready
 * ciphertext. The difference is what the app itself adds.
 */
import { randomUUID } from 'node:crypto';
import { PUBLIC_KEY } from '../../dev-backend/tokens.ts';
import { askService } from '../../test/askService';
import { type BenchRow, compare } from '../../test/bench';

/** Compares the time until the backend has a sent message with the time of the request alone. */
export async function bench(): Promise<BenchRow[]> {
  // Set before the dynamic imports below, so that the modules find the address and the key while
  // they load.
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
    // Asks again until the server has one-time keys of the device. Each round waits for its
    // request.
    while (!(await hasKeys()));
    return user.id;
  };
  const bela = await signUp('bela');
  // Both sign-ups share one store, so bela has to leave before asha signs up and becomes the
  // sender.
  await useAuthStore.getState().logout();
  await signUp('asha');
  const session = requireSession();
  const { data: chat } = await supabase
    .rpc('create_direct_conversation', { p_other_user_id: bela })
    .throwOnError();
  // Stops the clock when the backend has the message. Nobody waits for what is stored here after
  // that.
  let stored = () => {};
  const ask = globalThis.fetch;
  globalThis.fetch = async (...request) => {
    const response = await ask(...request);
    if (String(request[0]).includes('/send_message')) stored();
    return response;
  };
  // Resolves from inside the replaced "fetch", not when the repository is done.
  const send = () =>
    new Promise<void>((resolve) => {
      stored = resolve;
      void messageRepository.send(session, chat, { t: 'text', body: 'hello' });
    });
  // Runs once before the measurement and leaves a real ciphertext on the server, which the bare
  // request then reuses with a new id each time.
  await send();
  const { data: sent } = await supabase.from('messages').select('ciphertext').throwOnError();
  const post = async () =>
    supabase
      .rpc('send_message', {
        p_id: randomUUID(),
        p_conversation_id: chat,
        p_sender_device_id: session.deviceId,
        p_ciphertext: sent[0]?.ciphertext ?? '',
        p_message_type: 'text',
      })
      .throwOnError();
  return [await compare('send a message, until the backend has it', 2, post, send, 100)];
}
