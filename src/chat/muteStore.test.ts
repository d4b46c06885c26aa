/*
 * Checks that the mute store keeps what the backend answers, and that late answers don't overwrite
 * newer state. Each test queues its answers with `answerWith`, in the order in which the store
 * will call the backend. The store and the sign-in state are shared by all tests, so both are set
 * again before each one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { AuthUser } from '@/core/auth/authRepository';
import { useAuthStore } from '@/core/auth/authStore';
import { supabase } from '@/core/backend';
import { isConversationMuted, useMuteStore } from './muteStore';

/**
 * Can be taken once, because `reset` replaces only the mutes and leaves the actions as they are.
 */
const { load, setMute, reset } = useMuteStore.getState();
const mutes = () => useMuteStore.getState().mutes;
const signIn = (id: string, isDemo = false) =>
  useAuthStore.setState({ user: { id } as AuthUser, deviceId: 'phone', isDemo });

const backend = vi.spyOn(supabase, 'rpc');

/** The next call of the backend returns this answer. */
function answerWith(answer: Promise<{ data?: unknown; error?: Error }>) {
  // `load` awaits the request itself, while `setMute` goes through `throwOnError`, so the fake
  // request has to support both.
  const request = Object.assign(answer, { throwOnError: () => answer });
  backend.mockReturnValueOnce(request as never);
}

beforeEach(() => {
  reset();
  backend.mockReset();
  signIn('asha');
});

test('the backend decides how long a chat is muted, and a refusal changes nothing', async () => {
  answerWith(Promise.resolve({ data: '2999-01-01T00:00:00+00:00' }));
  await setMute('family', '8h');
  expect(mutes()).toEqual({ family: '2999-01-01T00:00:00+00:00' });
  expect(isConversationMuted('family')).toBe(true);

  answerWith(Promise.reject(new Error('refused')));
  await expect(setMute('family', 'off')).rejects.toThrow('refused');
  // The rejection leaves `setMute` before it touches the state, so the old mute remains.
  expect(isConversationMuted('family')).toBe(true);

  answerWith(Promise.resolve({ data: null }));
  await setMute('family', 'off');
  expect(mutes()).toEqual({});
});

test('a list that was requested before a change does not undo the change', async () => {
  const list = Promise.withResolvers<{ data: unknown }>();
  answerWith(list.promise);
  // Runs up to its first await, so it has taken the first answer and remembered the old mutes
  // before `setMute` begins.
  const loading = load();
  answerWith(Promise.resolve({ data: 'infinity' }));
  await setMute('family', 'always');
  // By now `setMute` has replaced the mutes object, so `load` drops this list and "work" never
  // appears.
  list.resolve({ data: [{ conversation_id: 'work', muted_until: 'infinity' }] });
  await loading;
  expect(mutes()).toEqual({ family: 'infinity' });
});

test('a late response does not change the mutes of the next account', async () => {
  const answer = Promise.withResolvers<{ data: unknown }>();
  answerWith(answer.promise);
  const muting = setMute('family', 'always');
  // The account changes while the request is open. `setMute` compares the user ids after its await
  // and leaves the state alone.
  signIn('bela');
  answer.resolve({ data: 'infinity' });
  await muting;
  expect(mutes()).toEqual({});
});

test('the demo account mutes chats without the backend', async () => {
  signIn('demo-user', true);
  await load();
  // Without a real session, the end that `muteUntilFor` computes is stored directly.
  await setMute('family', 'always');
  expect(mutes()).toEqual({ family: 'infinity' });
  await setMute('family', 'off');
  expect(mutes()).toEqual({});
  expect(backend).not.toHaveBeenCalled();
});
