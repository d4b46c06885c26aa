/**
 * Defines the preference sections as one constant table, from which the types derive, and filters
 * it by layout. The filter tests whether `wideOnly` is present, not its value, so even `wideOnly:
 * false` would hide a section on narrow layouts.
 */
export type PrefSection = (typeof PREF_SECTIONS)[number];

/** The sections in display order. `key` is part of the names of their texts. */
export const PREF_SECTIONS = [
  { key: 'account', icon: 'user', group: 'user' },
  { key: 'privacy', icon: 'shieldCheck', group: 'user' },
  { key: 'notifications', icon: 'bell', group: 'user' },
  { key: 'appearance', icon: 'moon', group: 'app' },
  { key: 'accessibility', icon: 'eye', group: 'app' },
  { key: 'voice', icon: 'mic', group: 'app' },
  { key: 'text', icon: 'chat', group: 'app' },
  { key: 'keybinds', icon: 'grid', group: 'app', wideOnly: true },
  { key: 'advanced', icon: 'sliders', group: 'app' },
] as const;

export const offeredSections = (isWide: boolean): PrefSection[] =>
  PREF_SECTIONS.filter((section) => isWide || !('wideOnly' in section));
