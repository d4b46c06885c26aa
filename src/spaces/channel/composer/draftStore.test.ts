/*
 * Tests the life of a draft: typing, sending, slow mode, typing notices, storage across sign-outs,
 * and recovery of unsent photo messages. The tests call the real draft functions and stores and
 * replace only the backend, then look at the draft and at the channel's message list. Drafts and
 * stores are shared by the whole module, so they are reset before each test. Time is faked, which
 * makes the delays exact.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { showPersonalState } from '@/core/auth/personalState';
import { clearAccountData, sayGoodbye } from '@/core/auth/signOutSteps';
import { notePrivacyKnown, useSettingsStore } from '@/core/settings/settingsStore';
import type { SpacesBackend } from '../../backend/spacesBackend';
import { messageOf } from '../../model/message';
import type { SpaceUser } from '../../model/space';
import { useSpacesPrefs } from '../../state/spacesPrefs';
import { useSpacesStore } from '../../state/spacesStore';
import { keepUnsent, useUnsent } from '../../state/unsentStore';
import { changeDraft, draftOf, sendDraft, sendMedia, takeBackUnsent, typeText } from './draftStore';

const to = { channelId: 'general', slowmodeSec: 0 };
const photo = { id: 'p', name: 'home.png', mime: 'image/png', url: 'https://device/home.png' };
/**
 * The promise of `sendMessage` never settles, so during a test a message is neither confirmed nor
 * refused.
 */
const backend = { sendMessage: vi.fn(() => new Promise(() => {})), sendTyping: vi.fn() };
/**
 * Gives undefined, not an empty list, as long as the channel has no messages entry.
 */
const sent = () => useSpacesStore.getState().messages.general?.items.map(({ content }) => content);

beforeEach(async () => {
  // Has to finish before the fake timers start, so that the cleanup runs on real time.
  await clearAccountData();
  useUnsent.setState(useUnsent.getInitialState());
  vi.useFakeTimers();
  backend.sendTyping.mockClear();
  useSpacesStore.setState({
    backend: backend as unknown as SpacesBackend,
    me: { id: 'asha' } as SpaceUser,
    messages: {},
  });
  // Vitest runs a function returned from `beforeEach` after the test.
  return () => vi.useRealTimers();
});

test.each([
  ['before spaces have started', 'hello', () => useSpacesStore.setState({ backend: null })],
  ['of a text that its mentions make too long', `${'a'.repeat(3990)} @Bela`, () => {}],
])('a failed send %s keeps the draft', (_, text, prepare) => {
  prepare();
  changeDraft('general', { text, tokensByInsert: { '@Bela': '<@0123456789>' } });
  expect(sendDraft(to)).toBe(false);
  expect([draftOf('general').text, sent()]).toEqual([text, undefined]);
});

test('slow mode delays texts and stickers, but only in its own channel', () => {
  const slow = { ...to, slowmodeSec: 5 };
  typeText('general', ' one :) ');
  sendDraft(slow);
  typeText('general', 'two');
  // The first send allows the next one 5000 ms later. At 4999 both a text and a sticker are
  // refused; one more millisecond is enough, as the limit itself counts as past.
  vi.advanceTimersByTime(4999);
  expect(sendDraft(slow)).toBe(false);
  expect(sendMedia(slow, { kind: 'halu-sticker', pack: 'halu-faces', id: 'grin' })).toBe(false);
  typeText('other', 'three');
  expect(sendDraft({ ...slow, channelId: 'other' })).toBe(true);
  vi.advanceTimersByTime(1);
  sendDraft(slow);
  expect([draftOf('general').text, sent()]).toEqual(['', ['one 🙂', 'two']]);
});

// The person types at seconds 0 to 9. The first notice goes out at 0; at 7 exactly 7000 ms have
// passed, which is not yet more than the limit, so the second follows at 8. That makes two.
test.each([
  ['every seven seconds', 2, {}, {}],
  ['never when spaces have it switched off', 0, { sendTyping: false }, {}],
  ['never when all of Halu has it switched off', 0, {}, { typingIndicators: false }],
])('members see that the person types %s', (_, times, prefs, settings) => {
  notePrivacyKnown();
  // The case's own values are spread last, so they override the switched-on default.
  useSpacesPrefs.setState({ sendTyping: true, ...prefs });
  useSettingsStore.setState({ typingIndicators: true, ...settings });
  for (let second = 0; second < 10; second++) {
    typeText('general', `word ${second}`);
    vi.advanceTimersByTime(1000);
  }
  expect(backend.sendTyping).toHaveBeenCalledTimes(times);
});

test('a draft is stored on the device up to the last letter, and only its writer sees it again', async () => {
  // The order matters: the drafts must be saved before clearing the account data empties them.
  const signsOut = async () => {
    await sayGoodbye();
    await clearAccountData();
    await showPersonalState(null);
  };
  await showPersonalState('asha');
  changeDraft('general', { text: 'for @B' });
  // The app goes to the background, where it may be stopped.
  for (const tell of thisDevice.foreground.listeners) tell(false);
  // No time has passed since the change, so this save came from the listener and not from the 300
  // ms timer.
  expect(useUnsent.getState().drafts).toMatchObject({ general: { text: 'for @B' } });
  changeDraft('general', {
    text: 'for @Bela',
    tokensByInsert: { '@Bela': '<@bela>' },
    attachments: [photo],
  });
  await signsOut();
  await showPersonalState('chand');
  expect(draftOf('general').text).toBe('');
  await signsOut();
  await showPersonalState('asha');
  // Photos are not stored, only their number: no lost photos before plus one attachment gives 1.
  expect(draftOf('general')).toMatchObject({
    text: 'for @Bela',
    tokensByInsert: { '@Bela': '<@bela>' },
    attachments: [],
    lostPhotos: 1,
  });
  // Sending saves the emptied draft at once; otherwise the old stored text would come back after
  // the next sign-in.
  sendDraft(to);
  await signsOut();
  await showPersonalState('asha');
  expect(draftOf('general').text).toBe('');
});

test('if the app ended while sending a photo, the text is back in the draft, which asks for the photo again', () => {
  const fields = { channelId: 'general', spaceId: 'club', authorId: 'asha', createdAt: '2026' };
  const names = { user: () => 'Bela', role: () => '', channel: () => '' };
  changeDraft('general', { text: 'Half a sent' });
  for (const [id, content] of [
    ['a', 'I live here, <@bela>'],
    ['b', ''],
  ] as const)
    keepUnsent(messageOf({ ...fields, id, content, attachments: [photo] }));
  expect(takeBackUnsent('general', names)).toBe(true);
  // The recovered text goes on a new line below the existing one. The second message has no text,
  // so it adds no empty line, but its photo still counts: 1 + 1 = 2.
  expect(draftOf('general')).toMatchObject({
    text: 'Half a sent\nI live here, @Bela',
    tokensByInsert: { '@Bela': '<@bela>' },
    lostPhotos: 2,
  });
  // The first call has forgotten both messages, so they can't be added twice.
  expect(takeBackUnsent('general', names)).toBe(false);

  // A message that is still in the list can be sent again from there.
  sendDraft(to);
  // A message with only a photo may be sent too. It is in the channel's list afterwards, so it
  // must not return to the draft.
  changeDraft('general', { attachments: [photo] });
  sendDraft(to);
  expect(takeBackUnsent('general', names)).toBe(false);
  expect(draftOf('general')).toMatchObject({ text: '', lostPhotos: 0 });
});
