/*
 * Tests the way of a mention through the composer: finding the trigger at the cursor, offering
 * candidates, turning chosen names into tokens for sending, and turning tokens back into names for
 * editing. The last two are checked against each other, since editing must not change whom a
 * message mentions.
 */
import { expect, test } from 'vitest';
import { t } from '@/i18n/translate';
import { NO_DATA } from '../../state/spacesState';
import {
  asWritten,
  type Candidates,
  suggestionsFor,
  triggerAt,
  withMentionTokens,
} from './mentions';

/**
 * The role with the space's own id stands for everyone. "Reviewers" lacks `mentionable`, and three
 * channels share a name so that only their type can tell them apart.
 */
const among = {
  spaceId: 'space',
  users: {
    u1: { displayName: 'Eve', username: 'eve_k' },
    u2: { displayName: 'மீனா', username: 'meena' },
  },
  data: {
    ...NO_DATA,
    members: [
      { userId: 'u1', roleIds: [] },
      { userId: 'u2', roleIds: [] },
    ],
    roles: [
      { id: 'space', name: '@everyone' },
      { id: 'r1', name: 'Events', mentionable: true },
      { id: 'r2', name: 'Reviewers' },
    ],
    channels: [
      { id: 'c1', type: 'category', name: 'events' },
      { id: 'c2', type: 'text', name: 'events' },
      { id: 'c3', type: 'public_thread', name: 'events' },
    ],
  },
} as unknown as Candidates;

test.each([
  ['hi @EV', false, ['<@u1>', '<@&r1>']],
  ['hi @ev', true, ['<@u1>', '<@&r1>', '<@&r2>', '@everyone']],
  ['@மீ', false, ['<@u2>']],
  ['@meen', false, ['<@u2>']],
  ['see #ev', false, ['<#c2>']],
  ['mail@ev', true, []],
  ['@ev ', true, []],
])('"%s" offers (may mention everyone: %s)', (text, mayMentionEveryone, tokens) => {
  // Text follows the cursor here, so the trigger must depend only on what stands before it.
  const trigger = triggerAt(`${text} and more`, text.length);
  const offered = trigger ? suggestionsFor(t, trigger, { ...among, mayMentionEveryone }) : [];
  expect(offered.map(({ token }) => token)).toEqual(tokens);
});

test.each([
  ['@Anna meet @a1', '<@a1b2> meet <@c3>'],
  ['@Anna Rao, @Anna!', '<@d4>, <@a1b2>!'],
  ['@Annabel wrote to me@Anna', '@Annabel wrote to me@Anna'],
  ['@C++ ($&) too', '<@&e5> too'],
])('"%s" is sent as "%s"', (typed, sent) => {
  const chosen = {
    '@Anna': '<@a1b2>',
    '@a1': '<@c3>',
    '@Anna Rao': '<@d4>',
    '@C++ ($&)': '<@&e5>',
  };
  expect(withMentionTokens(typed, chosen)).toBe(sent);
});

test.each([
  ['<@u1>, see <#c1> and ask <@&r1>', '@Eve, see #walks and ask @Events'],
  // Two members have the same name, or the text has a name that is not a mention.
  ['<@u1> and <@u2>', '<@u1> and <@u2>'],
  ['<@u1> is not @Eve', '<@u1> is not @Eve'],
])('editing shows names instead of tokens if that changes no mention: %s', (content, shown) => {
  // Each user id gives "Eve", which makes two different members ambiguous; their tokens then stay
  // in the text.
  const names = { user: () => 'Eve', role: () => 'Events', channel: () => 'walks' };
  const { text, tokensByInsert } = asWritten(content, names);
  expect(text).toBe(shown);
  // The added "!" stands for an edit: the unchanged mentions must still become the same tokens.
  expect(withMentionTokens(`${text}!`, tokensByInsert)).toBe(`${content}!`);
});
