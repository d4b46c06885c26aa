import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { applyLanguage } from '@/i18n/translate';
import { expectWarnings } from '../../../../../test/warnings.ts';
import { MODERATOR_PRESET } from '../../../model/permissions';
import { myVoiceState } from '../../../state/spacesState';
import { useSpacesStore } from '../../../state/spacesStore';
import { KABIR, MEERA } from './demoPeople';

const ME = { id: 'demo-user', username: 'you', displayName: 'You', status: 'online' } as const;
const store = useSpacesStore.getState;

beforeEach(async () => {
  vi.useFakeTimers();
  thisDevice.values.clear();
  await store().init(ME);
});
afterEach(() => {
  store().teardown();
  vi.restoreAllMocks();
});

/** The person owns the first space, and is a plain member of the others. */
function space(index: number) {
  const id = store().spaceOrder[index] ?? '';
  const data = () => store().data[id];
  const channel = (name: string) => data()?.channels.find((other) => other.name === name)?.id ?? '';
  return { id, data, channel };
}
const textsIn = (channelId: string) =>
  store().messages[channelId]?.items.map(({ content }) => content);

test('the demo has three lively spaces, and one more to discover', async () => {
  const shown = store().spaceOrder.map((id) => {
    const { members = [], voiceStates = [], channels = [] } = store().data[id] ?? {};
    const posts = channels.filter(({ type }) => type === 'public_thread');
    return [store().spaces[id]?.mode, members.length, voiceStates.length, posts.length];
  });
  expect(shown).toEqual([
    ['community', 11, 7, 3],
    ['private', 7, 5, 0],
    ['private', 5, 1, 1],
  ]);
  expect(store()).toMatchObject({ ready: true, activeSpaceId: space(0).id });

  const general = space(0).channel('general');
  await store().loadMessages(general);
  expect(store().readStates[general]).toMatchObject({
    lastReadMessageId: store().messages[general]?.items.at(-3)?.id,
    mentionCount: 1,
  });
  const found = await store().backend?.listDiscoverable();
  expect(found?.map(({ memberCount }) => memberCount)).toEqual([11, 4]);
});

test('a restart keeps everything, except that the person is in no voice channel', async () => {
  const { id, channel } = space(1);
  await store().openSpace(id);
  store().setLastChannel(id, channel('clips'));
  store().toggleCollapsed(channel('Voice'));
  await store().sendMessage(channel('clips'), 'still here');
  const { spaces, data, readStates, lastChannel, collapsed } = store();
  await store().joinVoice(channel('Lounge'));
  await vi.advanceTimersByTimeAsync(400);

  // Restore what was stored before the teardown, because an app that is killed runs no teardown.
  const kept = new Map(thisDevice.values);
  store().teardown();
  thisDevice.values.clear();
  for (const [key, value] of kept) thisDevice.values.set(key, value);
  await store().init(ME);
  await store().loadMessages(channel('clips'));
  expect(store()).toMatchObject({
    spaces,
    data,
    readStates,
    lastChannel,
    collapsed,
    activeSpaceId: id,
  });
  expect(space(1).data()?.roles[2]?.permissions).toBe(MODERATOR_PRESET);
  expect(textsIn(channel('clips'))).toEqual(['still here']);
});

test('a damaged database is replaced by a new seed', async () => {
  expectWarnings(/failed to load demo db/);
  const before = space(0).id;
  await store().openSpace(before);
  store().teardown();
  thisDevice.values.set(`halu_spaces_demo_v2.${ME.id}`, '{"meId":');
  await store().init(ME);
  expect(store().spaceOrder).toHaveLength(3);
  expect(store().activeSpaceId).toBe(space(0).id);
  expect(space(0).id).not.toBe(before);
});

test('a plain member sees refusals as toasts, in their language', async () => {
  const { id, channel } = space(1);
  await store().sendMessage(channel('rules'), 'mine');
  await store().run((backend) => backend.deleteSpace(id), 'Deleted');
  await applyLanguage('hi');
  await store().run((backend) => backend.deleteChannel(channel('general')));
  await applyLanguage('en');
  expect(store().toasts.map(({ text }) => text)).toEqual([
    'You do not have permission to send messages in this channel.',
    'Only the owner can delete a Space.',
    'आपको #general में Manage Channels की अनुमति चाहिए।',
  ]);
});

test('a simulated person types, replies to a question and reacts to it', async () => {
  vi.spyOn(Math, 'random').mockReturnValue(0);
  const general = space(1).channel('general');
  await store().loadMessages(general);
  await store().sendMessage(general, 'who is in?');
  await vi.advanceTimersByTimeAsync(700);
  expect(Object.keys(store().typing[general] ?? {})).toEqual([MEERA]);
  await vi.advanceTimersByTimeAsync(1900);
  expect(store().messages[general]?.items.slice(-2)).toMatchObject([
    { content: 'who is in?', reactions: [{ userIds: [MEERA] }] },
    { authorId: MEERA, mentions: [ME.id], encrypted: true },
  ]);
  expect(store().typing[general]).toEqual({});
  expect(store().speaking[KABIR]).toBe(true);
});

test('nobody replies after they were kicked, or after the person has left the space', async () => {
  vi.spyOn(Math, 'random').mockReturnValue(0);
  const [own, other] = [space(0), space(1)];
  for (const { channel } of [own, other]) await store().sendMessage(channel('general'), 'hi');
  await store().run((backend) => backend.kickMember(own.id, MEERA));
  await store().run((backend) => backend.leaveSpace(other.id));
  await vi.advanceTimersByTimeAsync(5000);
  expect(textsIn(own.channel('general'))).toEqual(['hi']);
  expect(other.data()).toBeUndefined();
});

test('a raised hand is granted, and listeners join a new stage until it ends', async () => {
  const { id, channel, data } = space(0);
  await store().joinVoice(channel('Town Hall'));
  await store().run((backend) => backend.updateVoice({ requestToSpeak: true }));
  await vi.advanceTimersByTimeAsync(3499);
  expect(myVoiceState(store())?.suppress).toBe(true);
  await vi.advanceTimersByTimeAsync(1);
  expect(myVoiceState(store())).toMatchObject({ suppress: false, requestToSpeakAt: null });

  const stage = channel('Town Hall');
  for (const userId of [MEERA, KABIR])
    await store().run((backend) => backend.moderateVoice(id, userId, { moveTo: null }));
  const listeners = () =>
    data()?.voiceStates.filter(({ channelId, userId }) => channelId === stage && userId !== ME.id);
  await store().run((backend) => backend.endStage(stage));
  await store().run((backend) => backend.startStage(stage, 'Again'));
  await vi.advanceTimersByTimeAsync(2400);
  expect(listeners()?.map(({ requestToSpeakAt }) => Boolean(requestToSpeakAt))).toEqual([
    false,
    true,
  ]);
  await store().run((backend) => backend.endStage(stage));
  await vi.advanceTimersByTimeAsync(5000);
  expect(listeners()).toEqual([]);
});
