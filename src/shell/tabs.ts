import type { TextKey } from '@/i18n/translate';
import type { IconName } from '@/ui/icons/Icon';

/** The sections of the app, in the order in which they are shown. */
export const TAB_META = {
  chats: { labelKey: 'tabs.chats', icon: 'chat' },
  spaces: { labelKey: 'tabs.spaces', icon: 'spaces' },
  calls: { labelKey: 'tabs.calls', icon: 'phone' },
  contacts: { labelKey: 'tabs.contacts', icon: 'users' },
  settings: { labelKey: 'tabs.settings', icon: 'sliders' },
} as const satisfies Record<string, { labelKey: TextKey; icon: IconName }>;

export type TabName = keyof typeof TAB_META;

export const TAB_NAMES = Object.keys(TAB_META) as TabName[];

const SECTIONS: readonly [RegExp, TabName][] = [
  [
    /^\/(archived|starred|new-group|verify-safety-number|stories|channels|communities)(\/|$)/,
    'chats',
  ],
  [/^\/(profile|group)\//, 'chats'],
  [/^\/(discovery|qr)(\/|$)/, 'contacts'],
  [/^\/(bots|payments|devices|backup)(\/|$)/, 'settings'],
  [/^\/settings\//, 'settings'],
];

/**
 * Returns the tab that the rail marks beside a screen outside the tabs. Chats and calls have none,
 * because they fill the window.
 */
export function railSectionFor(path: string): TabName | undefined {
  return SECTIONS.find(([pattern]) => pattern.test(path))?.[1];
}
