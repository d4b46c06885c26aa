import type { SpaceListing } from '../model/invite';

export type DiscoverCategory = (typeof DISCOVER_CATEGORIES)[number];

/**
 * Spaces don't store a category, so it is guessed from their name and description. The words also
 * match inside longer words.
 */
export const DISCOVER_CATEGORIES = [
  { key: 'all', icon: 'compass', words: /^/ },
  {
    key: 'gaming',
    icon: 'game-controller',
    words: /game|gaming|valorant|minecraft|fps|squad|esport|lfg/i,
  },
  { key: 'music', icon: 'musical-notes', words: /music|song|band|beats|lo-?fi|dj|producer/i },
  { key: 'study', icon: 'school', words: /study|school|college|exam|homework|class|learn/i },
  { key: 'tech', icon: 'code-slash', words: /tech|code|dev|program|ai|design|startup|security/i },
  { key: 'creators', icon: 'sparkles', words: /creator|art|video|stream|youtube|fan|photo/i },
  { key: 'friends', icon: 'people', words: /friend|hangout|chill|community|club/i },
] as const;

export const belongsTo = ({ name, description }: SpaceListing, { words }: DiscoverCategory) =>
  words.test(`${name} ${description ?? ''}`);
