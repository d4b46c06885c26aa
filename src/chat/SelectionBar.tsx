/*
 * Shows how many messages are selected and offers the actions for them. It keeps no selection of
 * its own: the number and the flags come in as props, and the buttons only call back, so the owner
 * has to know which messages are meant.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { IconButton } from '@/ui/IconButton';
import { Pop } from '@/ui/motion/Pop';
import { Spoken } from '@/ui/Spoken';
import { useBackKey } from '@/ui/useBackKey';

interface SelectionBarProps {
  /**
   * Zero is allowed: the bar stays, with star, copy and delete disabled.
   */
  count: number;
  /**
   * Changes only the icon and label of the star button. `onStar` is called in both cases, so the
   * owner decides whether to add or remove stars.
   */
  allStarred: boolean;
  /**
   * The forward button goes by this alone and not by `count`, so it has to be false for an empty
   * selection too.
   */
  canForward: boolean;
  /** Also called by the back key. */
  onCancel: () => void;
  onStar: () => void;
  onForward: () => void;
  /**
   * Without it the copy button is left out, not just disabled.
   */
  onCopy?: () => void;
  onDelete: () => void;
}

/** Replaces the header while messages are selected. */
export function SelectionBar({
  count,
  allStarred,
  canForward,
  onCancel,
  onStar,
  onForward,
  onCopy,
  onDelete,
}: SelectionBarProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const isEmpty = count === 0;
  useBackKey(onCancel);
  // With `count` as its key, `Pop` is mounted anew whenever the number changes, so whatever it
  // does on mounting starts over.
  return (
    <View style={styles.bar}>
      <IconButton icon="close" label={t('messages.cancelSelect')} onPress={onCancel} />
      <Spoken style={styles.words}>
        <Pop key={count}>
          <Text style={styles.count}>{count}</Text>
        </Pop>
        <Text numberOfLines={1} style={styles.label}>
          {t('messages.selected', { count })}
        </Text>
      </Spoken>
      <IconButton
        icon={allStarred ? 'starFilled' : 'star'}
        label={t(allStarred ? 'thread.unstar' : 'thread.star')}
        disabled={isEmpty}
        onPress={onStar}
      />
      {onCopy && (
        <IconButton icon="copy" label={t('thread.copy')} disabled={isEmpty} onPress={onCopy} />
      )}
      <IconButton
        icon="forward"
        label={t('thread.forward')}
        disabled={!canForward}
        onPress={onForward}
      />
      <IconButton
        icon="trash"
        label={t('thread.deleteForMe')}
        color={c.danger}
        disabled={isEmpty}
        onPress={onDelete}
      />
    </View>
  );
}

const useStyles = makeStyles((_c, type) => ({
  bar: { minHeight: 68, flexDirection: 'row', alignItems: 'center', gap: 2, paddingHorizontal: 8 },
  words: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: 8, paddingLeft: 4 },
  count: type.h3,
  label: { ...type.bodyMuted, flexShrink: 1 },
}));
