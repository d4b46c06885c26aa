/*
 * Renders one invented message in the way the current preferences ask for. It reads the
 * preferences from the store on its own and takes no props, so a section can place it above its
 * controls and it follows their changes. The author and the body are built once and then put into
 * one of two layouts, compact or with an avatar.
 */
import { Text, View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { Avatar } from '../kit/Avatar';
import { roleInk, spacesStyles, useS } from '../kit/tokens';
import { useSpacesPrefs } from '../state/spacesPrefs';
import { useSpacesStore } from '../state/spacesStore';
import { Note } from './controls';

const ROLE_COLOR = '#D6A657';

/** A sample message that shows the effect of the preferences. */
export function Preview() {
  const t = useT();
  const tx = useTx();
  const S = useS();
  const styles = useStyles();
  const me = useSpacesStore((state) => state.me);
  // These five preferences are the ones the sample reflects. Another one has to be read here and
  // used below before the sample can show it.
  const { messageDisplay, fontSize, timeFormat, roleColors, revealSpoilers } = useSpacesPrefs();
  const name = me?.displayName || t('spaces.pref.you');
  // Both texts are the same moment. A value other than '24h' gives the 12-hour form.
  const time = timeFormat === '24h' ? '21:42' : '9:42 PM';
  // The line height grows with the text: a size of 15 gives 21.75, rounded to 22, and 18 gives
  // 26.1, rounded to 26.
  const line = [styles.body, { fontSize, lineHeight: Math.round(fontSize * 1.45) }];

  // Sets no font size, so the name inherits it from the surrounding Text: the chosen size in the
  // compact layout, 16 from `head` in the other. With 'off', neither the dot nor the coloured name
  // applies.
  const author = (
    <>
      {roleColors === 'dot' && <Text style={{ color: ROLE_COLOR }}>● </Text>}
      <Text
        style={[styles.name, roleColors === 'names' && { color: roleInk(S, ROLE_COLOR) }]}
      >{`${name}  `}</Text>
    </>
  );
  const body = (
    <Text>
      {`${tx('Movie night at 9? Bring snacks')} `}
      <Text style={revealSpoilers ? styles.revealed : styles.hidden}>{tx('and the remote')}</Text>
      {' 🍿'}
    </Text>
  );

  return (
    <View style={styles.preview}>
      <View style={styles.card}>
        {messageDisplay === 'compact' ? (
          <Text style={[line, styles.column]}>
            <Text style={styles.time}>{`${time}  `}</Text>
            {author}
            {body}
          </Text>
        ) : (
          <>
            <Avatar id={me?.id ?? 'me'} name={name} url={me?.avatarUrl} size={40} />
            <View style={styles.column}>
              <Text style={styles.head}>
                {author}
                <Text style={styles.time}>{t('spaces.msg.todayAt', { time })}</Text>
              </Text>
              <Text style={line}>{body}</Text>
            </View>
          </>
        )}
      </View>
      <Note>{t('spaces.pref.preview')}</Note>
    </View>
  );
}

/**
 * `hidden` paints text and background in the same colour, so the spoiler keeps its width in the
 * line but can't be read.
 */
const useStyles = spacesStyles((S) => ({
  preview: { gap: 8 },
  card: {
    padding: 14,
    borderRadius: 12,
    borderWidth: 1,
    borderColor: S.border,
    flexDirection: 'row',
    gap: 14,
  },
  column: { flex: 1 },
  head: { fontSize: 16 },
  name: { color: S.text, fontWeight: '600' },
  time: { color: S.text3, fontSize: 12 },
  body: { color: S.text, fontWeight: '400' },
  hidden: { color: S.bg0, backgroundColor: S.bg0 },
  revealed: { backgroundColor: S.hover },
}));
