/*
 * Draws the theme and language part of the settings. The language and the sound setting live in
 * the appearance store, which the language sheet also writes to, so the row shows a new choice
 * without any callback between them. The only local state is whether that sheet is open.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { LANGUAGES } from '@/i18n/languages';
import { useT } from '@/i18n/translate';
import { useAppearance } from '@/theme/appearanceStore';
import { ThemeGradient } from '@/theme/ThemeGradient';
import { makeStyles } from '@/theme/ThemeProvider';
import { RETRO_FONT, VICE_GRADIENT } from '@/theme/themes';
import { Icon } from '@/ui/icons/Icon';
import { Row } from '@/ui/list/Row';
import { ToggleRow } from '@/ui/list/ToggleRow';
import { Pressy } from '@/ui/Pressy';
import { useLayout } from '@/ui/useLayout';
import { ChosenValue } from './ChosenValue';
import { LanguageSheet } from './LanguageSheet';
import { SettingsCard } from './SettingsCard';
import { ThemeCards } from './themes/ThemeCards';

export function AppearanceSection() {
  const t = useT();
  const styles = useStyles();
  // Sets how many theme cards fit side by side. With a basis of 28% a row has room for at most
  // three, as four would need 112%. With 16% it has room for at most six, which take 96% before
  // any gaps. The cards then grow to fill what is left.
  const { isWide } = useLayout();
  const { language, uiSounds, setUiSounds } = useAppearance();
  const [isChoosingLanguage, setChoosingLanguage] = useState(false);
  // Undefined when the stored code is not in the list, as with the sheet's "system" choice. The
  // row then shows the text for the system's language.
  const languageName = LANGUAGES.find(({ code }) => code === language)?.native;

  return (
    <>
      <SettingsCard title={t('settings.theme')}>
        <View style={styles.themes}>
          <Text style={styles.hint}>{t('settings.themeHint')}</Text>
          <ThemeCards cardStyle={{ flexBasis: isWide ? '16%' : '28%', flexGrow: 1 }} />
          <ThemesEntry />
        </View>
      </SettingsCard>
      <View>
        <SettingsCard title={t('settings.languageSound')} index={1}>
          <Row
            icon="globe"
            label={t('settings.language')}
            sublabel={t('settings.languageHint')}
            right={<ChosenValue value={languageName ?? t('settings.languageSystem')} />}
            onPress={() => setChoosingLanguage(true)}
          />
          <ToggleRow
            icon="bell"
            label={t('settings.uiSounds')}
            sublabel={t('settings.uiSoundsHint')}
            value={uiSounds}
            onChange={setUiSounds}
          />
        </SettingsCard>
        <LanguageSheet visible={isChoosingLanguage} onClose={() => setChoosingLanguage(false)} />
      </View>
    </>
  );
}

/**
 * The banner below the theme cards that leads to the themes screen. Its hint is cut after two
 * lines.
 */
function ThemesEntry() {
  const t = useT();
  const styles = useStyles();
  return (
    <Pressy
      aria-label={t('themes.entry')}
      onPress={() => router.navigate('/settings/themes')}
      scaleTo={0.985}
    >
      <ThemeGradient colors={VICE_GRADIENT} direction="diagonal" radius={14}>
        <View style={styles.entry}>
          <View style={styles.entryTexts}>
            <Text style={styles.entryTitle}>{t('themes.entry')}</Text>
            <Text numberOfLines={2} style={styles.entryHint}>
              {t('themes.entryHint')}
            </Text>
          </View>
          <Icon name="forwardChevron" size={20} color={WHITE} />
        </View>
      </ThemeGradient>
    </Pressy>
  );
}

/**
 * A fixed colour instead of one from the theme, because the gradient behind the text and the icon
 * is the same in every theme.
 */
const WHITE = '#FFFFFF';

/**
 * The texts of the entry take the width that the icon leaves, so a long translation wraps instead
 * of pushing the icon out.
 */
const useStyles = makeStyles((_c, type, f) => ({
  themes: { gap: 14, paddingHorizontal: 18, paddingVertical: 14 },
  hint: type.caption,
  entry: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: 16 },
  entryTexts: { flex: 1, gap: 2 },
  // The retro font has Latin letters only.
  entryTitle: {
    fontFamily: f.script === 'latin' ? RETRO_FONT : f.bold,
    fontSize: 18,
    color: WHITE,
  },
  entryHint: { ...type.caption, color: WHITE, opacity: 0.92 },
}));
