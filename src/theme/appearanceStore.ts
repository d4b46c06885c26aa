import { create } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';
import { keyValueStore } from '@/platform/storage/keyValueStore';
import { type AppearanceCustom, DEFAULT_CUSTOM } from './customColours';
import { RETIRED_THEMES, THEME_BY_ID } from './themes';

interface Choices {
  /** "system" or the id of a theme. */
  theme: string;
  custom: AppearanceCustom;
  /** "system" or a language code. */
  language: string;
  /** Whether the interface makes sounds. */
  uiSounds: boolean;
}

interface AppearanceState extends Choices {
  /** Whether the stored choices have been read. Also true if they are unreadable. */
  hydrated: boolean;
  setTheme(theme: string): void;
  setCustom(custom: Partial<AppearanceCustom>): void;
  resetCustom(): void;
  setLanguage(language: string): void;
  setUiSounds(uiSounds: boolean): void;
}

export const useAppearance = create<AppearanceState>()(
  persist(
    (set) => ({
      theme: 'system',
      custom: DEFAULT_CUSTOM,
      language: 'system',
      uiSounds: true,
      hydrated: false,

      setTheme(theme) {
        set({ theme });
        syncTheme?.(theme);
      },
      setCustom: (custom) => set((state) => ({ custom: { ...state.custom, ...custom } })),
      resetCustom: () => set({ custom: DEFAULT_CUSTOM }),
      setLanguage: (language) => set({ language }),
      setUiSounds: (uiSounds) => set({ uiSounds }),
    }),
    {
      name: 'halu-appearance',
      storage: createJSONStorage(() => keyValueStore),
      partialize: ({ theme, custom, language, uiSounds }): Choices => ({
        theme,
        custom,
        language,
        uiSounds,
      }),
      merge: (stored, state) => {
        const choices = { ...state, ...(stored as Partial<Choices> | undefined) };
        return {
          ...choices,
          theme: RETIRED_THEMES.get(choices.theme) ?? choices.theme,
          custom: { ...state.custom, ...choices.custom },
          hydrated: true,
        };
      },
      onRehydrateStorage: () => (_, error) => {
        if (error) useAppearance.setState({ hydrated: true });
      },
    },
  ),
);

type ThemeSync = (theme: string) => void;
let syncTheme: ThemeSync | null = null;

/** Sets how a newly chosen theme is sent to the account's other devices. Null while signed out. */
export function setThemeSync(sync: ThemeSync | null): void {
  syncTheme = sync;
}

/** Applies the theme that is stored with the account. Ignores values that name no theme. */
export function applyAccountTheme(value: unknown): void {
  if (typeof value !== 'string') return;
  const theme = RETIRED_THEMES.get(value) ?? value;
  if (theme !== 'system' && !THEME_BY_ID.has(theme)) return;
  if (theme !== useAppearance.getState().theme) useAppearance.setState({ theme });
}
