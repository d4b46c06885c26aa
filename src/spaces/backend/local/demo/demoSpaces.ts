/*
 * Builds the demo's spaces in memory, before anything reaches a database. A builder instantiates a
 * template, lets people join, and then adds messages, voice states and stages through a
 * SeededSpace, which turns template keys into ids. The three spaces of the main seed share one
 * clock that moves with each join and message, so the order of the calls is the order of the
 * times. The discoverable space has its own fixed time instead. Forum posts are plain data here
 * and refer to their space by its position in the seed, so they become threads later.
 */
import { generateUUID } from '@/core/backend';
import { between } from '../../../model/chance';
import {
  idOf,
  instantiateTemplate,
  type TemplateInput,
  type TemplateInstance,
} from '../../../model/instantiateTemplate';
import { parseMentions } from '../../../model/markup';
import { messageOf, type SpaceMessage } from '../../../model/message';
import type { SpaceMember } from '../../../model/space';
import { type SpaceStage, type VoiceState, voiceStateOf } from '../../../model/voice';
import {
  ANANYA,
  DEV,
  GUARDIAN,
  ISHAAN,
  KABIR,
  MEERA,
  ROHAN,
  TARA,
  VIKRAM,
  ZOYA,
} from './demoPeople';

export const MINUTE_MS = 60_000;

/** A space that is being filled. Finds its channels and roles by the keys of its template. */
export class SeededSpace {
  readonly inst: TemplateInstance;
  readonly members: SpaceMember[];
  readonly messages: SpaceMessage[] = [];
  readonly voice: VoiceState[] = [];
  readonly stages: SpaceStage[] = [];
  /**
   * Called once per join and once per message. In the main seed the spaces hold the same function,
   * so an extra call in one space also shifts the times of the spaces built after it.
   */
  readonly #after: (minutes: number) => string;

  /** `after` moves the clock of the demo's messages forward, and returns the new time. */
  constructor(input: TemplateInput, after: (minutes: number) => string) {
    this.inst = instantiateTemplate(input);
    // The owner comes with the template instance, so a builder calls joins for the other people
    // only. A further call for the owner would list them twice.
    this.members = [this.inst.owner];
    this.#after = after;
  }

  /**
   * Keys belong to the template, not to the visible channel names. A key used with a space has to
   * exist in the template that the space was started from.
   */
  channel(key: string): string {
    return idOf(this.inst.channelIds, key);
  }

  /**
   * Role keys are turned into the ids of this one instance, so the same key leads to the roles of
   * the space it is used on. Joining moves the clock by one minute.
   */
  joins(userId: string, roleKeys: string[] = [], nickname: string | null = null) {
    const roleIds = roleKeys.map((key) => idOf(this.inst.roleIds, key));
    this.members.push({
      spaceId: this.inst.space.id,
      userId,
      nickname,
      roleIds,
      joinedAt: this.#after(1),
    });
  }

  says(authorId: string, key: string, content: string, extra?: Partial<SpaceMessage>) {
    const { id: spaceId, mode } = this.inst.space;
    const { users, everyone } = parseMentions(content);
    this.messages.push(
      messageOf({
        id: generateUUID(),
        channelId: this.channel(key),
        spaceId,
        authorId,
        content,
        mentions: users,
        mentionEveryone: everyone,
        createdAt: this.#after(Math.floor(between(1, 10))),
        encrypted: mode === 'private',
        ...extra,
      }),
    );
  }

  /**
   * Uses the creation time of the space and leaves the clock alone, so voice states can be added
   * or removed without shifting any message. Extra fields override these defaults.
   */
  sitsIn(userId: string, key: string, extra?: Partial<VoiceState>) {
    const { id: spaceId, createdAt: joinedAt } = this.inst.space;
    this.voice.push(
      voiceStateOf({ userId, spaceId, channelId: this.channel(key), joinedAt, ...extra }),
    );
  }
}

/**
 * Builds the person's own community and two private spaces of others. Their messages begin 26 hours
 * ago.
 */
export function buildDemoSeed(ownerId: string, now = Date.now()): SeededSpace[] {
  // The start leaves ample room before now. The three spaces make 20 joins of one minute and 24
  // messages of at most 10 minutes, so the clock advances by no more than 20 + 240 = 260 minutes,
  // and the last message is still more than 21 hours old.
  let clock = now - 26 * 60 * MINUTE_MS;
  // Advances first and then returns the time, so two calls in a row never give the same time as
  // long as the minutes are positive.
  const after = (minutes: number) => {
    clock += minutes * MINUTE_MS;
    return new Date(clock).toISOString();
  };
  const start = (input: TemplateInput) => new SeededSpace(input, after);
  // The order matters twice: the builders run from left to right on the shared clock, and the
  // space field of a forum post is an index into this array. Moving the study circle from position
  // 2 would plant its post in another space.
  return [community(start, ownerId, now), gameNight(start, ownerId), studyCircle(start, ownerId)];
}

type Start = (input: TemplateInput) => SeededSpace;

/**
 * The person owns this space and so is a member without a joins call. The current time is needed
 * for the stage alone, which has to look recent while the messages lie a day back.
 */
function community(start: Start, me: string, now: number): SeededSpace {
  const space = start({
    templateId: 'community',
    name: 'Halu Community',
    ownerId: me,
    accent: '#D6A657',
    mode: 'community',
  });
  space.inst.space.description = 'Where the people who use Halu meet: questions, ideas and news.';
  // Discovery asks for this flag together with the community mode, so setting it on a private
  // space would not list that space.
  space.inst.space.isDiscoverable = true;

  space.joins(MEERA, ['mod']);
  space.joins(KABIR, ['verified']);
  space.joins(TARA);
  space.joins(ROHAN, ['mod']);
  space.joins(ANANYA, ['verified']);
  for (const userId of [VIKRAM, ZOYA, DEV, ISHAAN]) space.joins(userId);
  space.joins(GUARDIAN, ['mod']);

  // The welcome text links to channels by id, and the ids are known only once the template has
  // been instantiated.
  const [rules, general] = [space.channel('rules'), space.channel('general')];
  space.says(
    me,
    'welcome',
    `**Welcome to the Halu Community!**\nRead the <#${rules}>, then say hello in <#${general}>.`,
    { pinned: true },
  );
  space.says(
    me,
    'rules',
    '1. Be kind.\n2. No spam and no advertising.\n3. Keep to the topic of the channel.\n4. Never post what somebody told you in private.',
  );
  space.says(
    me,
    'ann',
    '@everyone **Spaces are here.** Channels, threads, forums and roles, all in one place 🎉',
  );
  space.says(MEERA, 'general', 'Good morning! The town hall starts soon.');
  space.says(KABIR, 'general', 'Threads keep this place so tidy.');
  space.says(ANANYA, 'general', 'Could somebody show me how `from:` works in the search?', {
    reactions: [
      { emoji: '👍', userIds: [KABIR, ZOYA, ISHAAN] },
      { emoji: '🔍', userIds: [MEERA] },
    ],
  });
  space.says(ROHAN, 'general', '||The last samosa? That was me.||');
  space.says(ZOYA, 'general', `<@${me}> could we have a channel for book tips?`);
  space.says(
    ISHAAN,
    'intro',
    'Hi all, I’m Ishaan from Pune. I build bicycles, and sometimes apps.',
  );
  space.says(MEERA, 'modchat', 'All quiet today, no open reports.');
  space.says(GUARDIAN, 'modlog', '**Blocked** a message in general: *invite link*');

  space.sitsIn(KABIR, 'hangout', { selfVideo: true });
  space.sitsIn(ZOYA, 'hangout');
  space.sitsIn(MEERA, 'townhall');
  space.sitsIn(ROHAN, 'townhall');
  space.sitsIn(ANANYA, 'townhall', { suppress: true });
  // A suppressed listener with a time in requestToSpeakAt has a raised hand. While suppress is
  // true, the simulation does not pick this person as a speaker.
  space.sitsIn(ISHAAN, 'townhall', {
    suppress: true,
    requestToSpeakAt: new Date(now).toISOString(),
  });
  space.sitsIn(TARA, 'townhall', { suppress: true });
  // The voice states alone don't make a running stage. Simulated listeners look for this record by
  // its channel id before they come in, and stay away if it is missing.
  space.stages.push({
    channelId: space.channel('townhall'),
    topic: 'Ask us anything about Spaces',
    startedBy: MEERA,
    startedAt: new Date(now - 14 * MINUTE_MS).toISOString(),
  });
  return space;
}

/**
 * Meera owns this space, so the person joins as an ordinary member. Her question in general
 * mentions the person and is the last message there, which makes it one of the two that may start
 * as unread.
 */
function gameNight(start: Start, me: string): SeededSpace {
  const space = start({
    templateId: 'gaming',
    name: 'Night Owls',
    ownerId: MEERA,
    accent: '#9C5B43',
    mode: 'private',
  });

  space.joins(me, ['member']);
  space.joins(KABIR, ['mod', 'member']);
  space.joins(ROHAN, ['member']);
  space.joins(TARA, ['member']);
  space.joins(ISHAAN, ['member'], 'Captain Lag');
  space.joins(DEV, ['member']);

  space.says(MEERA, 'rules', 'Play fair, lose well, and mute while you eat.');
  space.says(MEERA, 'ann', '@everyone Tournament on Saturday at 9 pm. Teams of five!');
  space.says(KABIR, 'general', 'That last round was far too close.');
  space.says(ROHAN, 'general', 'I had it all under control.');
  space.says(ISHAAN, 'general', 'You were hiding behind a crate for ten minutes', {
    reactions: [{ emoji: '😂', userIds: [MEERA, KABIR, me] }],
  });
  space.says(MEERA, 'general', `<@${me}> are you in for Saturday?`);
  space.says(TARA, 'lfg', 'Looking for two more tonight, any rank.');
  space.says(KABIR, 'modchat', 'I’ll draw the teams on Friday.');

  space.sitsIn(MEERA, 'lounge');
  space.sitsIn(KABIR, 'lounge');
  space.sitsIn(ROHAN, 'lounge', { selfMute: true });
  space.sitsIn(ISHAAN, 'squad1', { selfStream: true });
  space.sitsIn(DEV, 'squad1', { selfDeaf: true, selfMute: true });
  return space;
}

function studyCircle(start: Start, me: string): SeededSpace {
  const space = start({
    templateId: 'study',
    name: 'Study Circle',
    ownerId: ANANYA,
    accent: '#1F4E40',
    mode: 'private',
  });

  for (const userId of [me, ZOYA, VIKRAM]) space.joins(userId, ['student']);
  space.joins(KABIR, ['teacher']);

  space.says(
    ANANYA,
    'resources',
    'Read this before Friday: https://en.wikipedia.org/wiki/Recursion 📖',
    { pinned: true },
  );
  space.says(ZOYA, 'general', 'Is chapter 6 part of the test?');
  space.says(KABIR, 'general', 'Only the first half.');
  space.says(
    VIKRAM,
    'general',
    '```python\ndef factorial(n):\n    return n * factorial(n - 1)\n```\nWhy does this never stop?',
  );
  space.says(ANANYA, 'general', 'It needs a *base case*. What should it give for 0?');

  space.sitsIn(ZOYA, 'room', { selfMute: true });
  return space;
}

/** Builds a space that the person can discover and join. */
export function buildDiscoverableSpace(now = Date.now()): SeededSpace {
  // The time function ignores the minutes it is given, so the joins and the message all carry the
  // moment of seeding, and the clock of the other spaces is not involved.
  const space = new SeededSpace(
    {
      templateId: 'community',
      name: 'Street Photographers',
      ownerId: KABIR,
      accent: '#3F5A73',
      mode: 'community',
    },
    () => new Date(now).toISOString(),
  );
  space.inst.space.description = 'Photo walks, honest feedback and far too much talk about light.';
  space.inst.space.isDiscoverable = true;
  for (const userId of [MEERA, ISHAAN, DEV]) space.joins(userId);
  space.says(KABIR, 'general', 'Welcome! Show us the best picture you took this week 📷');
  return space;
}

export interface DemoForumPost {
  /** The index of the space in the seed. */
  space: number;
  /**
   * A channel key of the template behind the space at that index. The community and study
   * templates both have to know "help" for the posts below.
   */
  forumKey: string;
  author: string;
  title: string;
  body: string;
  /** The index of the tag in its forum. */
  tag: number;
  /**
   * The texts are posted in this order, at a fixed gap after the opening message. Their number
   * also sets how far back the post must start.
   */
  replies: string[];
}

export const DEMO_FORUM_POSTS: DemoForumPost[] = [
  {
    space: 0,
    forumKey: 'help',
    author: ANANYA,
    title: 'How do I make a private channel?',
    body: 'I’d like one that only two roles can see.',
    tag: 0,
    replies: [
      'Switch on “private” when you create it, then pick the roles.',
      'That works for whole categories, too.',
    ],
  },
  {
    space: 0,
    forumKey: 'help',
    author: ISHAAN,
    title: 'Why is my nickname gone in other Spaces?',
    body: 'I set one here, but my study group still shows my name.',
    tag: 1,
    replies: ['That’s on purpose: each Space has its own.'],
  },
  {
    space: 0,
    forumKey: 'help',
    author: KABIR,
    title: 'A monthly show and tell?',
    body: 'Five minutes each on the stage, about anything you made.',
    tag: 2,
    replies: ['Yes please. I’ll go first!'],
  },
  {
    space: 2,
    forumKey: 'help',
    author: VIKRAM,
    title: 'Why is 0! equal to 1?',
    body: 'The book just says so. Is there a reason?',
    tag: 0,
    replies: ['There is exactly one way to arrange nothing.'],
  },
];
