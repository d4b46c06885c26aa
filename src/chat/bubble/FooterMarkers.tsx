/*
 * Draws the star and the edited mark in the footer of a bubble, each only if the message has it.
 */
import { Text } from 'react-native';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';

/** The star and the edited mark beside the time. */
export function FooterMarkers({ message }: { message: MessageRecord }) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // A revoked message shows neither mark. FooterRoom leaves out the same two when revokedAt is
  // set, so change both conditions together, or the reserved width no longer fits.
  if (message.revokedAt) return null;
  return (
    <>
      {message.starred && <Icon name="starFilled" size={12} color={c.accent} />}
      {message.editedAt && (
        <Text style={[styles.edited, { color: message.isOwn ? c.mineMeta : c.faint }]}>
          {t('messages.edited')}
        </Text>
      )}
    </>
  );
}

const useStyles = makeStyles((_c, type) => ({
  edited: { ...type.small, fontStyle: 'italic' },
}));
