/*
 * Builds the accounts and content that the tour of the screens looks at, by letting four people
 * use the services of the app itself. The order matters: a missed call comes first, then the
 * tested device signs in, then chats, groups, a bot and a Space are made side by side, and stories
 * and a backup follow. The result holds the ids for the addresses, and functions for what must
 * happen during the tour. The English check reads the quoted strings here as expected text, so
 * words shown on screen should begin with a capital letter, or they may be reported as
 * untranslated.
 */
import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { expect } from 'vitest';
import { ENDLESS } from '@/spaces/backend/scenarios/cast';
import { Person } from '../../test/person.ts';
import { untilPublished } from '../accountSteps.ts';
import { member } from '../spaces/channelScenes.ts';

/** Ids and names that are needed for the addresses of the screens. */
export type Ids = Record<
  | 'chat'
  | 'firstMessage'
  | 'cards'
  | 'group'
  | 'botChat'
  | 'friend'
  | 'friendName'
  | 'me'
  | 'channel'
  | 'community'
  | 'groupInvite'
  | 'space'
  | 'spaceInvite'
  | 'text'
  | 'forum'
  | 'voice'
  | 'stage',
  string
>;

export type LivedIn = Awaited<ReturnType<typeof livedIn>>;
type Friend = Awaited<ReturnType<typeof member>>;
/**
 * Only the accounts, for steps that need chats and calls. In contrast, foundSpace takes the whole
 * Friend, because its steps go through does and says.
 */
type Cast = Record<'asha' | 'bela' | 'chitra' | 'dev', Person>;

const PICTURE = readFileSync('assets/icon.png');
const SOUND = readFileSync('assets/sfx/join.wav');
const ANYBODY = { expiresInSeconds: null, maxUses: null, requiresApproval: false };

/**
 * Creates Asha, who has used all features of Halu, and three friends. `signIn` signs the tested
 * device in to her account before messages are sent, because it could not read earlier ones.
 */
export async function livedIn(signIn: (asha: Person) => Promise<unknown>) {
  const friends = await Promise.all([
    member('Asha'),
    member('Bela'),
    member('Chitra'),
    member('Dev'),
  ]);
  const [asha, bela, chitra, dev] = friends;
  const cast = { asha: asha.account, bela: bela.account, chitra: chitra.account, dev: dev.account };
  for (const somebody of Object.values(cast)) somebody.startsApp();
  // Make this call before signing in, so that it doesn't ring on the tested device.
  const missedCall = await rings(cast);
  // Waits until neither side has a call, so that none is still ringing when the tested device
  // signs in.
  await missedCall.end();
  await signIn(cast.asha);
  await untilPublished(cast.asha.username, 2);

  // The four parts do not use the results of one another, so they can run at the same time. Within
  // each part, the order of the steps counts.
  const [chats, groups, botChat, space] = await Promise.all([
    talk(cast),
    gather(cast),
    makeBot(cast.asha),
    foundSpace(asha, bela, chitra, dev),
  ]);
  // Comes after talk, so that loading the chats again finds those made there.
  await tellStories(cast);
  const { backups, generateRecoveryKey, getSodium } = cast.asha.phone.app;
  await backups.setupBackup(asha.id, { recoveryKey: generateRecoveryKey(await getSodium()) });

  const people = { me: asha.id, friend: bela.id, friendName: cast.bela.username };
  // The annotation makes the compiler refuse this object if one of the names in Ids is not
  // supplied.
  const ids: Ids = { ...chats, ...groups, ...space, ...people, botChat };
  return {
    ids,
    rings: () => rings(cast),
    linkCode,
    transferCode: async () => (await new cast.asha.phone.app.TransferReceiver().prepare()).qr,
  };
}

async function talk({ asha, bela, chitra, dev }: Cast) {
  const [chat, cards, archived] = await Promise.all([
    asha.startsChat(bela),
    asha.startsChat(chitra),
    asha.startsChat(dev),
  ]);
  await Promise.all([asha.opens(chat), bela.opens(chat), asha.opens(cards), chitra.opens(cards)]);
  // What was picked comes last and replaces the defaults. A video thus gets its own kind and type,
  // but still carries the bytes of the picture.
  const attaches = (who: Person, picked: object, caption?: string) =>
    who.phone.app.sendMediaMessage(
      chat,
      { uri: '', bytes: PICTURE, size: 0, kind: 'image', mimeType: 'image/png', ...picked },
      { caption },
    );

  // Must stay the first message: its id is returned as firstMessage, and the stop that opens the
  // chat there looks for these words.
  const question = await bela.sends(chat, 'Shall we walk up to the fort?');
  const answer = await asha.sends(chat, 'Yes, at six');
  // The stop for starred messages expects the edited words, with seven instead of six.
  await asha.messages.edit(answer, 'Yes, at seven');
  await asha.messages.star([answer], true);
  await bela.messages.react(question, '👍');
  await bela.messages.deleteMessage(await bela.sends(chat, 'Oops'), true);
  await bela.messages.send(chat, { t: 'text', body: 'Bring water', fwd: 1 }, { replyTo: question });
  const sticker = { kind: 'bundled', pack: 'halu-faces', id: 'cool', emoji: '😎' } as const;
  await asha.phone.app.stickerService.send(chat, sticker);
  const shape = { width: 400, height: 240 };
  const media = await asha.phone.app.uploadEncryptedBytes(PICTURE, chat, {
    mimeType: 'image/webp',
    ...shape,
  });
  await asha.messages.send(chat, { t: 'gif', media });
  // Other devices refuse this file type, and show a message that cannot be read.
  await asha.messages.send(chat, { t: 'gif', media: { ...media, mimeType: 'text/html' } });
  await attaches(asha, { kind: 'video', mimeType: 'video/mp4', durationMs: 9000, ...shape });
  await attaches(asha, { kind: 'document', mimeType: 'application/pdf', fileName: 'Route.pdf' });
  const note = { durationMs: 4000, waveform: [10, 60, 100, 40, 80, 20] };
  const uri = await stores(bela, 'note.wav', SOUND);
  await attaches(bela, { kind: 'voice', mimeType: 'audio/wav', uri, bytes: SOUND, ...note });
  // The newest message of this chat. Several stops look for its caption, or hold it, right after
  // opening the chat.
  await attaches(bela, shape, 'From the top');

  const [mine, hers] = [asha.phone.app, chitra.phone.app];
  // The index keeps the ids of the options apart: o0abc for Dosa and o1abc for Idli.
  const opts = ['Dosa', 'Idli'].map((text, place) => ({ id: `o${place}abc`, text }));
  // 86,400,000 ms are 24 hours, so the picnic is still ahead during the tour.
  const start = new Date(Date.now() + 86_400_000).toISOString();
  await hers.attachmentService.sendLocation(cards, { lat: 18.36, lng: 73.75, name: 'Fort gate' });
  await mine.attachmentService.sendContact(cards, {
    name: 'Ravi Rao',
    phones: ['+91 98200 00000'],
    emails: [],
  });
  await hers.attachmentService.sendEvent(cards, { title: 'Picnic', start, place: 'Fort gate' });
  await mine.attachmentService.sendPoll(cards, { q: 'Lunch?', opts, multi: false });
  await mine.paymentService.setMyUpi('asha@bank', 'Asha');
  await hers.paymentService.setMyUpi('chitra@bank', 'Chitra');
  await mine.paymentService.requestMoney(cards, 12_000, 'Bus tickets');
  await hers.paymentService.requestMoney(cards, 25_050, 'Dinner');

  await asha.opens(archived);
  await asha.sends(archived, 'See you next year');
  await asha.chats.load();
  await asha.chats.setArchived(archived, true);
  await asha.chats.setPinned(chat, true);
  return { chat, firstMessage: question.id, cards };
}

async function gather({ asha, bela, chitra, dev }: Cast) {
  const { groupRepository, channelRepository, communityRepository } = asha.phone.app;
  const group = await asha.startsGroup('Hikers', bela, chitra);
  await groupRepository.updateInfo(group, { description: 'Every Sunday, rain or shine' });
  await groupRepository.setRole(group, bela.id, 'admin');
  // The last field overrides the one from ANYBODY. No step here approves Dev, and the stop for
  // adding people to the group expects his name.
  const link = await groupRepository.createInvite(group, { ...ANYBODY, requiresApproval: true });
  await dev.phone.app.groupRepository.joinViaInvite(link.token);
  await bela.opens(group);
  await bela.sends(group, 'Who has the map?');

  // Bela makes this group without Asha, so the invite leads Asha to a group that she has not
  // joined.
  const cooks = await bela.startsGroup('Cooks', chitra);
  const { token: groupInvite } = await bela.phone.app.groupRepository.createInvite(cooks, ANYBODY);

  const channel = await channelRepository.create({
    name: 'Trail news',
    handle: asha.username.toLowerCase(),
    description: 'Which paths are open',
    visibility: 'public',
  });
  const image = { uri: await stores(asha, 'post.png', PICTURE), mimeType: 'image/png' } as const;
  await channelRepository.publish(channel, { id: randomUUID(), body: 'The view today', image });
  // The id is chosen here, so Bela can react to the post without looking it up.
  const post = { id: randomUUID(), body: 'The north path is open again', image: null };
  await channelRepository.publish(channel, post);
  await bela.phone.app.channelRepository.follow(channel);
  await bela.phone.app.channelRepository.react(post.id, '👍');

  const community = await communityRepository.create('Hill people', 'All who live up here');
  await communityRepository.linkGroup(community, group);
  return { group, groupInvite, channel, community };
}

async function makeBot(asha: Person) {
  const { botRepository } = asha.phone.app;
  await botRepository.create({
    name: 'Forecast',
    username: `${asha.username}_bot`.toLowerCase(),
    description: 'Tells when it rains',
    commands: [{ command: 'start', description: 'Say hello' }],
    isPublic: true,
  });
  // Asha has made no other bot, so the first one is Forecast.
  const [bot] = await botRepository.myBots();
  return asha.startsChat({ id: bot?.userId ?? '' });
}

async function foundSpace(asha: Friend, bela: Friend, chitra: Friend, dev: Friend) {
  const community = { mode: 'community', templateId: 'community' } as const;
  const { id: space } = await asha.does.createSpace({ name: 'Mountain club', ...community });
  const { code } = await asha.does.createInvite(space, ENDLESS);
  for (const newcomer of [bela, chitra, dev]) await newcomer.does.acceptInvite(code);
  // Taken after the template has filled the Space, because the ids of its channels and roles are
  // only known from here.
  const { channels, roles } = await asha.does.getSnapshot(space);
  const { text, forum, voice, stage } = mainChannels(channels);
  const moderator = roles.filter(({ name }) => name === 'Moderator').map(({ id }) => id);
  await asha.does.setMemberRoles(space, bela.id, moderator);
  await asha.does.banMember(space, dev.id, { reason: 'Sold boots' });
  await asha.does.updateChannel(text, { topic: 'All about walking' });
  // No message below contains the keyword, so the rule only has to appear in the settings.
  await asha.does.saveGuardianRule({
    id: randomUUID(),
    spaceId: space,
    name: 'Words',
    kind: 'keyword',
    keywords: ['casino'],
    enabled: true,
    exemptRoleIds: [],
  });
  await Promise.all([asha, bela, chitra].map((actor) => actor.starts()));

  // The English check drops the asterisks and backticks, so the rest begins with a capital and
  // counts as expected text. The pin, the reaction, the thread and the reply below all need the id
  // of this message.
  const plan = await bela.says(text, '**Sunday:** the long ridge, with `map 12`');
  await asha.does.setPinned(plan.id, text, true);
  await asha.does.toggleReaction(plan.id, text, '👍');
  const thread = { name: 'Packing list', fromMessageId: plan.id, content: 'Rope' };
  await bela.does.createThread({ parentChannelId: text, ...thread });
  await chitra.says(text, `<@${asha.id}> ||snow||`, { replyToId: plan.id });
  // A search for ridge also fits the plan above, so the search stop looks for the words is windy,
  // which stand only here.
  await asha.says(text, 'The ridge is windy');
  const tagIds = channels.find(({ id }) => id === forum)?.tags?.map(({ id }) => id);
  const post = { name: 'Which boots?', content: 'Mine leak', tagIds: tagIds?.slice(0, 1) };
  await chitra.does.createThread({ parentChannelId: forum, ...post });
  await chitra.does.joinVoice(voice);
  await bela.does.joinVoice(stage);
  await bela.does.startStage(stage, 'Winter plans');

  const { spaceFiles } = asha.account.phone.app;
  await spaceFiles.createFolder(space, null, 'Maps');
  const uri = await stores(asha.account, 'summit.png', PICTURE);
  await spaceFiles.upload(space, null, { uri, name: 'Summit.png', mime: 'image/png' });

  // Asha does not join this Space, so its invite shows her one that is new to her.
  const other = await bela.does.createSpace({ name: 'Book circle', ...community });
  const { code: spaceInvite } = await bela.does.createInvite(other.id, ENDLESS);
  return { space, spaceInvite, text, forum, voice, stage };
}

/** Ids of the main channels in a Space that was created from the community template. */
export function mainChannels(channels: { id: string; name: string }[]) {
  // A missing name gives an empty id instead of an error. The demo depends on the same four
  // channel names.
  const idOf = (wanted: string) => channels.find(({ name }) => name === wanted)?.id ?? '';
  const [text, forum] = [idOf('general'), idOf('help-forum')];
  return { text, forum, voice: idOf('Hangout'), stage: idOf('Town Hall') };
}

async function tellStories({ asha, bela }: Cast) {
  for (const [who, text] of [
    [asha, 'Off to the hills'],
    [bela, 'What a morning'],
  ] as const) {
    await who.chats.load();
    const stories = who.phone.app.useStoriesStore.getState();
    await stories.post({ kind: 'text', text, bg: '#1F4E40', font: 'sans' });
  }
}

/** Bela calls Asha, who doesn't answer. */
async function rings({ asha, bela }: Cast) {
  const { callService } = bela.phone.app;
  const conversationId = await bela.startsChat(asha);
  const peer = { peerId: asha.id, peerName: asha.name };
  await callService.startCall({ conversationId, ...peer, callType: 'voice' });
  await asha.seesCall({ status: 'ringing' });
  return {
    async end() {
      callService.endCall();
      await expect.poll(() => [asha.call, bela.call]).toEqual([null, null]);
    },
  };
}

/** Content of the QR code that a new device shows to be linked. */
function linkCode(): Promise<string> {
  const { NewDeviceLinkSession } = new Person('laptop').phone.app;
  return new Promise((resolve) => {
    // The session runs on in the background, while the promise settles with the code of the first
    // waiting state. Later calls of resolve change nothing.
    void new NewDeviceLinkSession(
      (state) => state.phase === 'waiting' && resolve(state.qr),
    ).start();
  });
}

/**
 * Puts the bytes into the folder of that phone, for services that take the address of a file. The
 * same name on one phone would mean the same file, so the callers use different names.
 */
async function stores({ phone }: Person, name: string, bytes: Uint8Array): Promise<string> {
  const file = phone.app.documentFolder.file(name);
  await file.write(bytes);
  return file.uri;
}
