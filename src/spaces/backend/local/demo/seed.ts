/*
 * Turns the demo's built spaces into the database a person starts with. Users are copied in first;
 * then each space of the main seed is planted, given its forum threads, and only after that given
 * read states and a rule against invite links. The discoverable space is planted last, without
 * threads, read states or a rule. Planting goes through the shared database functions, while a
 * forum thread is written directly with its counters worked out here.
 */
import { generateUUID } from '@/core/backend';
import { between, randomItem } from '../../../model/chance';
import type { SpaceChannel } from '../../../model/channel';
import { messageOf, type ReadState, readUpTo, type SpaceMessage } from '../../../model/message';
import { addSpace, emptyDb, type LocalSpacesDb, postMessage } from '../localDb';
import { ANANYA, DEMO_USERS, KABIR, MEERA, ROHAN, ZOYA } from './demoPeople';
import {
  buildDemoSeed,
  buildDiscoverableSpace,
  DEMO_FORUM_POSTS,
  type DemoForumPost,
  MINUTE_MS,
  type SeededSpace,
} from './demoSpaces';

/** In these channels, the last two messages are unread at the start. */
const LIVELY_CHANNELS = ['general', 'announcements'];
const REPLY_GAP_MS = 7 * MINUTE_MS;

/** Creates the database with which a person starts. */
export function seed(meId: string, now = Date.now()): LocalSpacesDb {
  const db = emptyDb(meId);
  // Each record is spread into a new object, so a later change of status in this database leaves
  // the shared list of demo users as it was.
  for (const user of DEMO_USERS) db.users[user.id] = { ...user };

  buildDemoSeed(meId, now).forEach((seeded, index) => {
    const { space, channels } = seeded.inst;
    plant(db, seeded);
    // Has to run before the loop below: addPost pushes its thread into the same channels array,
    // and that is how threads get read states, too.
    for (const post of DEMO_FORUM_POSTS) if (post.space === index) addPost(db, seeded, post, now);
    for (const channel of channels) {
      const read = readStateOf(channel, db.messages[channel.id] ?? [], meId);
      if (read) db.readStates[channel.id] = read;
    }
    db.guardian.push({
      id: generateUUID(),
      spaceId: space.id,
      name: 'Block invite links',
      kind: 'invites',
      keywords: [],
      enabled: true,
      exemptRoleIds: [],
    });
  });
  plant(db, buildDiscoverableSpace(now));
  return db;
}

/**
 * Messages are posted channel by channel, and within a channel they keep the order in which they
 * were said.
 */
function plant(db: LocalSpacesDb, { inst, members, messages, voice, stages }: SeededSpace): void {
  addSpace(db, inst, members);
  for (const channel of inst.channels)
    for (const message of messages)
      if (message.channelId === channel.id) postMessage(db, channel, message);
  db.voice.push(...voice);
  db.stages.push(...stages);
}

function addPost(db: LocalSpacesDb, seeded: SeededSpace, post: DemoForumPost, now: number): void {
  const { space, channels } = seeded.inst;
  const parentId = seeded.channel(post.forumKey);
  const tag = channels.find(({ id }) => id === parentId)?.tags?.[post.tag];
  // Start early enough that the last reply is not in the future.
  const startedAt = now - between(post.replies.length * REPLY_GAP_MS, 20 * 60 * MINUTE_MS);
  const channelId = generateUUID();
  const messageAt = (turn: number, authorId: string, content: string) =>
    messageOf({
      id: generateUUID(),
      channelId,
      spaceId: space.id,
      authorId,
      content,
      createdAt: new Date(startedAt + turn * REPLY_GAP_MS).toISOString(),
      encrypted: space.mode === 'private',
    });
  const starter = messageAt(0, post.author, post.body);
  starter.reactions = [{ emoji: '👍', userIds: [KABIR, ZOYA] }];
  // Leaves out the author and people who are not members. Kabir is added at the draw below, so
  // there is always somebody to pick, even if this list is empty.
  const helpers = [MEERA, ROHAN, ANANYA].filter(
    (userId) => userId !== post.author && seeded.members.some((member) => member.userId === userId),
  );
  const replies = post.replies.map((text, index) =>
    messageAt(index + 1, randomItem([KABIR, ...helpers]), text),
  );

  db.messages[channelId] = [starter, ...replies];
  channels.push({
    id: channelId,
    spaceId: space.id,
    type: 'public_thread',
    parentId,
    name: post.title,
    position: 0,
    overwrites: [],
    ownerId: post.author,
    appliedTags: tag ? [tag.id] : [],
    messageCount: 1 + replies.length,
    starterMessageId: starter.id,
    lastMessageId: (replies.at(-1) ?? starter).id,
    createdAt: starter.createdAt,
    lastActivityAt: starter.createdAt,
  });
}

/**
 * With five messages in a lively channel, the last two are unread and the third, at index 2, is
 * the last one read. In other channels the newest message is the last one read. Without messages
 * there is nothing to point to, so the result is undefined and the caller stores no state.
 */
function readStateOf(
  { id, name }: SpaceChannel,
  messages: SpaceMessage[],
  meId: string,
): ReadState | undefined {
  const unread = LIVELY_CHANNELS.includes(name) ? messages.slice(-2) : [];
  const lastRead = messages[Math.max(0, messages.length - unread.length - 1)];
  const mentioning = unread.filter(
    ({ mentions, mentionEveryone }) => mentionEveryone || mentions.includes(meId),
  );
  return lastRead && { ...readUpTo(id, lastRead.id), mentionCount: mentioning.length };
}
