/*
 * Shows the new recovery key once, with ways to copy or share it, and lets the person go on only
 * after confirming that it is saved. The key comes from the parent and is kept in no state here.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useScreenProtection } from '@/core/settings/screenProtection';
import { useTx } from '@/i18n/phrases';
import { copySecret } from '@/platform/system/clipboard';
import { makeStyles } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { notify } from '@/ui/dialogs';
import { Card } from '@/ui/flow/Card';
import { ListCard } from '@/ui/flow/ListCard';
import { useFlowStyles } from '@/ui/flow/useFlowStyles';
import { ChoiceRow } from '@/ui/list/ChoiceRow';
import { shareText } from '@/ui/shareLink';

interface RecoveryKeyStepProps {
  /**
   * Expected in its grouped form with hyphens, as the line breaks below count on it.
   */
  recoveryKey: string;
  onSaved: () => void;
}

export function RecoveryKeyStep({ recoveryKey, onSaved }: RecoveryKeyStepProps) {
  const tx = useTx();
  const flow = useFlowStyles();
  const styles = useStyles();
  // Guards the last button. It records only what the person says, so copying or sharing doesn't
  // set it.
  const [isSaved, setSaved] = useState(false);
  // The key is readable for as long as this step is open, so the protection is requested without a
  // condition.
  useScreenProtection('recovery-key', true);

  const copyKey = () =>
    copySecret(recoveryKey).then(
      () =>
        notify(tx('Copied'), tx('Paste it into your password manager, then clear your clipboard.')),
      // The person can then copy the key by hand.
      () => notify(tx('Your recovery key'), recoveryKey),
    );

  // If sharing doesn't succeed, the key is copied instead, and if that fails too, `copyKey` shows
  // it in a dialog. The person is therefore not left without a way to keep it.
  async function shareKey() {
    const message = `${tx('Halu backup recovery key:')}\n\n${recoveryKey}`;
    if (!(await shareText({ message }))) await copyKey();
  }

  // Four groups with their hyphens make 20 characters. A key of 79 characters thus gets breaks
  // after 20, 40 and 60, and its last 19 fill the fourth line without a break after them.
  return (
    <>
      <Text role="heading" style={flow.title}>
        {tx('Your recovery key')}
      </Text>
      <Text style={flow.body}>
        {tx(
          'This is the only time it is shown. Anyone with this key and access to your account can read your backup.',
        )}
      </Text>
      <Card>
        <Text selectable style={styles.key}>
          {/* Four groups per line, to copy by hand. */}
          {recoveryKey.replace(/.{20}/g, '$&\n')}
        </Text>
      </Card>
      <View style={styles.buttons}>
        <Button
          label={tx('Copy')}
          icon="copy"
          variant="secondary"
          style={styles.half}
          onPress={copyKey}
        />
        <Button
          label={tx('Share')}
          icon="share"
          variant="secondary"
          style={styles.half}
          onPress={shareKey}
        />
      </View>
      <ListCard>
        <ChoiceRow
          role="checkbox"
          label={tx("I've saved my recovery key somewhere safe")}
          selected={isSaved}
          onPress={() => setSaved(!isSaved)}
        />
      </ListCard>
      <Button label={tx('Turn on backup')} disabled={!isSaved} onPress={onSaved} />
    </>
  );
}

/**
 * The fixed-width font keeps the groups of all four lines under each other.
 */
const useStyles = makeStyles((_c, type) => ({
  key: { ...type.mono, alignSelf: 'center', fontSize: 17, lineHeight: 30 },
  buttons: { flexDirection: 'row', gap: 12 },
  half: { flex: 1 },
}));
