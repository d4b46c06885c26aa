/*
 * Draws a sample chat in the app's current look. Colours and fonts come from the theme hooks, so a
 * change made elsewhere on the screen shows here without any props. The appearance store is read
 * only for the name in the header. Nothing here can be pressed: the composer and its send button
 * are plain views.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { useAppearance } from '@/theme/appearanceStore';
import { ThemeGradient } from '@/theme/ThemeGradient';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { THEME_BY_ID } from '@/theme/themes';
import { Icon } from '@/ui/icons/Icon';

/** A small chat with the chosen theme, colours and font. */
export function Preview() {
  const t = useT();
  // Icons take their colour as a prop, so the palette is needed here as well as in the styles.
  const { c } = useTheme();
  const styles = useStyles();
  // Gives undefined if the stored id has no entry in the map, and the header then shows the label
  // for following the system. The selector returns the map's own object, so other changes in the
  // store don't cause a render through it.
  const theme = useAppearance((state) => THEME_BY_ID.get(state.theme));
  // The gradient comes first and so lies behind the rest. The chat area has no background of its
  // own, which lets the glow show between the bubbles.
  return (
    <View style={styles.card}>
      <ThemeGradient direction="vertical" opacity={0.28} style={styles.glow} />
      <View style={styles.header}>
        <View style={styles.avatar}>
          <Text style={styles.initial}>H</Text>
        </View>
        <View style={styles.names}>
          <Text numberOfLines={1} style={styles.name}>
            {theme?.label ?? t('settings.themes.system')}
          </Text>
          <Text style={styles.status}>{t('themes.previewOnline')}</Text>
        </View>
      </View>
      <View style={styles.chat}>
        <View style={[styles.bubble, styles.theirs]}>
          <Text style={styles.text}>{t('themes.previewThem')}</Text>
        </View>
        <View style={[styles.bubble, styles.mine]}>
          <Text style={[styles.text, styles.myText]}>{t('themes.previewMe')}</Text>
          <View style={styles.footer}>
            <Text style={styles.time}>9:41</Text>
            <Icon name="checks" size={13} color={c.mineMeta} />
          </View>
        </View>
        <View style={styles.composer}>
          <Text style={styles.placeholder}>{t('themes.previewType')}</Text>
          <View style={styles.send}>
            <Icon name="send" size={14} color={c.onAccent} />
          </View>
        </View>
      </View>
    </View>
  );
}

/**
 * Without `as const`, both values would widen to plain strings, which the style types don't
 * accept.
 */
const CENTRED = { alignItems: 'center', justifyContent: 'center' } as const;

/**
 * The card's `overflow` trims the gradient and the header to its round corners. `alignSelf` puts
 * each bubble on its side and lets it shrink to its text, up to 78% of the width. In the composer,
 * a button of 30 in a height of 40 leaves 5 above and below, and the right padding is 5 too. The
 * radii of 20 and 15 also differ by 5, so button and field curve around the same centre. Where a
 * text style is spread, the sizes and colours after it replace those of the spread.
 */
const useStyles = makeStyles((c, type, f) => ({
  card: {
    borderRadius: 20,
    borderWidth: 1,
    borderColor: c.line2,
    backgroundColor: c.bg,
    overflow: 'hidden',
  },
  glow: { position: 'absolute', left: 0, right: 0, bottom: 0, height: '70%' },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    padding: 14,
    borderBottomWidth: 1,
    borderColor: c.line,
    backgroundColor: c.panel,
  },
  avatar: { ...CENTRED, width: 36, height: 36, borderRadius: 12, backgroundColor: c.accent },
  initial: { fontFamily: f.display, fontSize: 15, color: c.onAccent },
  names: { flex: 1 },
  name: { ...type.h3, fontSize: 17 },
  status: type.small,
  chat: { gap: 6, padding: 14 },
  bubble: { maxWidth: '78%', paddingHorizontal: 12, paddingVertical: 8, borderRadius: 16 },
  theirs: {
    alignSelf: 'flex-start',
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.theirs,
  },
  mine: { alignSelf: 'flex-end', backgroundColor: c.mine },
  text: { ...type.body, fontSize: 14 },
  myText: { color: c.onMine },
  footer: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-end',
    gap: 3,
    marginTop: 2,
  },
  time: { fontFamily: f.medium, fontSize: 10, color: c.mineMeta },
  composer: {
    height: 40,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    marginTop: 6,
    paddingLeft: 14,
    paddingRight: 5,
    borderRadius: 20,
    backgroundColor: c.field,
  },
  placeholder: { ...type.caption, flex: 1, color: c.placeholder },
  send: { ...CENTRED, width: 30, height: 30, borderRadius: 15, backgroundColor: c.accent },
}));
