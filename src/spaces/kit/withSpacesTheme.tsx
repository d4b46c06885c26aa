import type { ComponentType } from 'react';
import { SpacesThemeScope } from '@/theme/ThemeProvider';
import { useSpacesPrefs } from '../state/spacesPrefs';

/** Every screen of spaces is drawn in the theme that the person chose for them. */
export function withSpacesTheme<Props extends object>(Screen: ComponentType<Props>) {
  function Themed(props: Props) {
    const choice = useSpacesPrefs((prefs) => prefs.spacesTheme);
    return (
      <SpacesThemeScope choice={choice}>
        <Screen {...props} />
      </SpacesThemeScope>
    );
  }
  Themed.displayName = `Spaces(${Screen.displayName || Screen.name || 'Screen'})`;
  return Themed;
}
