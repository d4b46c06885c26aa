/*
 * Checks that turning off a chat's sound succeeds even if the phone refuses to delete the channel.
 */
import { expect, test, vi } from 'vitest';
import { deleteChannel } from '@/platform/system/notifications';
import { disableChatSound } from './chatSounds';

vi.mock('@/platform/system/notifications');
vi.mock('@/core/auth/session', () => ({ requireSession: () => ({ deviceId: 'phone' }) }));
vi.mock('@/core/backend', () => ({
  supabase: { from: () => ({ delete: () => ({ match: () => ({ throwOnError: vi.fn() }) }) }) },
}));

test('a chat uses the common sound again, even if Android keeps its notification channel', async () => {
  // The test passes only while disableChatSound swallows this rejection. The expected id is the
  // prefix "chat_" plus the conversation id "chat".
  vi.mocked(deleteChannel).mockRejectedValue(new Error('in use'));
  await disableChatSound('chat');
  expect(deleteChannel).toHaveBeenCalledWith('chat_chat');
});
