/*
 * Lets the person choose the app's language from a list of radio buttons. The chosen code is read
 * from and written to the appearance store, so the sheet has no state of its own and whoever opens
 * it needs to handle only closing.
 */
import { Text, View } from 'react-native';
import { LANGUAGES, systemLanguage } from '@/i18n/languages';
import { useT } from '@/i18n/translate';
import { useAppearance } from '@/theme/appearanceStore';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import { Pressy } from '@/ui/Pressy';
import { Sheet } from '@/ui/Sheet';

export function LanguageSheet({ visible, onClose }: { visible: boolean; onClose: () => void }) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { language, setLanguage } = useAppearance();
  // Undefined if the device uses a language that is not in the list. The detail text is then
  // formatted without a name.
  const ofDevice = LANGUAGES.find(({ code }) => code === systemLanguage());
  // Has the same fields as an entry of LANGUAGES, so one map can draw both. Its code is stored
  // like any other, which keeps "follow the device" distinct from choosing the device's present
  // language.
  const system = {
    code: 'system',
    native: t('settings.languageSystem'),
    english: t('settings.languageSystemDetail', { name: ofDevice?.native }),
  };

  return (
    <Sheet visible={visible} title={t('settings.language')} onClose={onClose} scroll>
      <View role="radiogroup" aria-label={t('settings.language')}>
        {[system, ...LANGUAGES].map(({ code, native, english }) => (
          <Pressy
            key={code}
            role="radio"
            aria-checked={code === language}
            aria-label={`${native}, ${english}`}
            onPress={() => {
              // Takes effect at once, without a confirming button. Pressing the language that is
              // already chosen also just closes the sheet.
              setLanguage(code);
              onClose();
            }}
            scaleTo={0.985}
            hoverStyle={code !== language && styles.hovered}
            style={[styles.option, code === language && styles.chosen]}
          >
            <View style={styles.names}>
              <Text style={styles.native}>{native}</Text>
              <Text style={styles.english}>{english}</Text>
            </View>
            {code === language && <Icon name="check" size={18} color={c.accentText} />}
          </Pressy>
        ))}
      </View>
    </Sheet>
  );
}

/**
 * The hover style is left out for the chosen option, so its accent tint stays visible under the
 * pointer. The negative offset draws the focus outline inside the option's edge, away from its
 * neighbours.
 */
const useStyles = makeStyles((c, type) => ({
  option: {
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: 14,
    borderRadius: 14,
    outlineOffset: -2,
  },
  hovered: { backgroundColor: c.tint },
  chosen: { backgroundColor: c.accentTint },
  names: { flex: 1 },
  // Tall enough for the accents and vowel signs of every script.
  native: { ...type.name, lineHeight: 26 },
  english: type.caption,
}));
