/*
 * Edits the name of a new group and previews its avatar. The parent owns the name: each change
 * goes up through `onChange` and comes back as a prop, which drives the field, the counter and the
 * preview.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { Eyebrow } from '@/ui/Eyebrow';
import { Card } from '@/ui/flow/Card';
import { Note } from '@/ui/flow/Note';
import { Icon } from '@/ui/icons/Icon';
import { Pop } from '@/ui/motion/Pop';
import { TextField } from '@/ui/TextField';

/**
 * Shared by the field's limit and the counter, so the two can't disagree.
 */
const MAX_NAME_LENGTH = 50;

/** The text field for a new group's name, with a preview of its avatar. */
export function NameCard({ name, onChange }: { name: string; onChange: (name: string) => void }) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // Spaces alone don't count as a name: two spaces keep the placeholder tile, although the counter
  // reads 2/50. The value is also the key of `Pop`, so it remounts when the name becomes blank or
  // stops being blank, not on each letter.
  const hasName = name.trim() !== '';
  return (
    <Card>
      <View style={styles.line}>
        <Pop key={String(hasName)}>
          {hasName ? (
            <Avatar square name={name} size={64} />
          ) : (
            <View style={styles.tile}>
              <Icon name="users" size={26} color={c.faint} />
            </View>
          )}
        </Pop>
        <View style={styles.entry}>
          <View style={styles.labels}>
            <Eyebrow>{t('newGroup.name')}</Eyebrow>
            <Text style={styles.counter}>{`${name.length}/${MAX_NAME_LENGTH}`}</Text>
          </View>
          <TextField
            aria-label={t('newGroup.name')}
            placeholder={t('newGroup.namePlaceholder')}
            value={name}
            onChangeText={onChange}
            maxLength={MAX_NAME_LENGTH}
          />
        </View>
      </View>
      <Note icon="shield" tone="success">
        {t('newGroup.keysNote')}
      </Note>
    </Card>
  );
}

/**
 * `tile` is 64 by 64, the same as the avatar's `size`, so swapping them doesn't move the text
 * field.
 */
const useStyles = makeStyles((c, type) => ({
  line: { flexDirection: 'row', alignItems: 'center', gap: 14 },
  tile: {
    width: 64,
    height: 64,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 20,
    borderWidth: 1.5,
    borderStyle: 'dashed',
    borderColor: c.line3,
  },
  entry: { flex: 1, minWidth: 0, gap: 6 },
  labels: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  counter: type.small,
}));
