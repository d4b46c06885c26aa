/*
 * Runs the watcher on the real stores and checks that the shown photo is cleared only once no
 * message has its media.
 */
import { expect, test, vi } from 'vitest';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { stopGoneMedia } from './stopGoneMedia';
import { useShownMedia } from './viewer/openViewer';

vi.mock('expo-router', () => ({ router: {} }));

test('a photo in full screen closes when its message is deleted', () => {
  const media = { mediaId: 'beach' } as never;
  const showsMessages = (...messages: object[]) =>
    useMessagesStore.setState({ chats: { chat: { messages } as never } });
  const isOnScreen = () => useShownMedia.getState().shown !== null;
  const endWatch = stopGoneMedia('chat');

  // The watcher compares the old and the new state, so the photo must be in the chat before it can
  // leave.
  showsMessages({ media });
  useShownMedia.setState({ shown: { type: 'image', uri: 'file:beach', media } });
  showsMessages({ media }, { content: 'Look!' });
  expect(isOnScreen()).toBe(true);
  // The message is still in the list, but without its media, which counts as gone.
  showsMessages({ revokedAt: '2027-01-01T00:00:00Z' }, { content: 'Look!' });
  expect(isOnScreen()).toBe(false);
  endWatch();
});
