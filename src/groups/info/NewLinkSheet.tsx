/*
 * Lets the person choose the expiry, the number of uses and the approval rule for a new invite
 * link. The choices are kept in local state and handed over together when the button is pressed.
 * The parent creates the link and decides when the sheet closes.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { Chip } from '@/ui/Chip';
import { ToggleRow } from '@/ui/list/ToggleRow';
import { useGroupStyles } from '@/ui/list/useGroupStyles';
import { Sheet } from '@/ui/Sheet';
import type { InviteOptions } from '../groupRepository';
import { INVITE_EXPIRY_CHOICES, INVITE_MAX_USES_CHOICES } from '../inviteLinks';
import { expiryLabel, usesLabel } from './inviteTexts';

interface NewLinkSheetProps {
  visible: boolean;
  isBusy: boolean;
  onCreate: (options: InviteOptions) => void;
  onClose: () => void;
}

/** Keeps the chosen options for the next link. */
export function NewLinkSheet({ visible, isBusy, onCreate, onClose }: NewLinkSheetProps) {
  const t = useT();
  const styles = useStyles();
  const { rowsInSheet } = useGroupStyles();
  // The default of 604,800 seconds is 7 days (7 × 24 × 3,600). A chip is highlighted only when its
  // value is exactly equal to this one, so the default has to be among the expiry choices to
  // appear as selected.
  const [expiresInSeconds, setExpiry] = useState<number | null>(604_800);
  const [maxUses, setMaxUses] = useState<number | null>(null);
  const [requiresApproval, setApproval] = useState(false);

  // Pressing the button doesn't close the sheet or reset the choices, so after a failure the
  // person can try again with the same options. The parent keeps this component mounted and only
  // switches its visibility, which is why the choices outlast closing.
  return (
    <Sheet visible={visible} title={t('groups.newLink')} onClose={onClose} scroll>
      <Text style={styles.label}>{t('groups.expiresAfter')}</Text>
      <View style={styles.chips}>
        {INVITE_EXPIRY_CHOICES.map((seconds) => (
          <Chip
            key={String(seconds)}
            label={expiryLabel(t, seconds)}
            active={seconds === expiresInSeconds}
            onPress={() => setExpiry(seconds)}
          />
        ))}
      </View>
      <Text style={styles.label}>{t('groups.usableBy')}</Text>
      <View style={styles.chips}>
        {INVITE_MAX_USES_CHOICES.map((uses) => (
          <Chip
            key={String(uses)}
            label={usesLabel(t, uses)}
            active={uses === maxUses}
            onPress={() => setMaxUses(uses)}
          />
        ))}
      </View>
      <View style={rowsInSheet}>
        <ToggleRow
          label={t('groups.approvalRequired')}
          value={requiresApproval}
          onChange={setApproval}
        />
      </View>
      <Button
        label={t('groups.createAndShare')}
        icon="share"
        loading={isBusy}
        onPress={() => onCreate({ expiresInSeconds, maxUses, requiresApproval })}
      />
    </Sheet>
  );
}

const useStyles = makeStyles((_c, type) => ({
  label: type.label,
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
}));
