/*
 * Gathers the secrets for a new backup in up to three steps: choosing the methods, then a
 * passphrase if wanted, then a generated recovery key if wanted. There is no step counter: the
 * component derives the step from its state, checking the last step first. The secrets live only
 * in this component until `onFinish` receives them.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { getSodium } from '@/platform/crypto/sodium';
import { Button } from '@/ui/Button';
import { ListCard } from '@/ui/flow/ListCard';
import { useFlowStyles } from '@/ui/flow/useFlowStyles';
import { ChoiceRow } from '@/ui/list/ChoiceRow';
import type { BackupSecrets } from '../backupService';
import { MIN_PASSPHRASE_LENGTH } from '../format/keySlots';
import { generateRecoveryKey } from '../format/recoveryKey';
import { PassphraseStep } from './PassphraseStep';
import { RecoveryKeyStep } from './RecoveryKeyStep';

/** Asks for the secrets of a new backup. They are discarded when the person leaves. */
export function SetupWizard({ onFinish }: { onFinish: (secrets: BackupSecrets) => void }) {
  const tx = useTx();
  const flow = useFlowStyles();
  const [wantsKey, setWantsKey] = useState(true);
  const [wantsPassphrase, setWantsPassphrase] = useState(false);
  const [isAsking, setAsking] = useState(false);
  const [secrets, setSecrets] = useState<BackupSecrets>({});

  // Called without a passphrase if none is wanted. With both methods ticked, Continue opens the
  // passphrase step, which calls this with the chosen text. The passphrase and the new key are
  // then stored together, and `onFinish` gets both once the key is saved. With only a passphrase,
  // `onFinish` is called right here.
  async function goOn(passphrase?: string) {
    // Storing the key is what brings up the recovery key step. Until the crypto library has
    // loaded, the current step stays on screen.
    if (wantsKey) setSecrets({ passphrase, recoveryKey: generateRecoveryKey(await getSodium()) });
    else onFinish({ passphrase });
  }

  // Has to come before the `isAsking` check: that flag stays true after the passphrase step, so
  // the key would otherwise never be shown.
  if (secrets.recoveryKey)
    return <RecoveryKeyStep recoveryKey={secrets.recoveryKey} onSaved={() => onFinish(secrets)} />;
  if (isAsking) return <PassphraseStep onChosen={goOn} />;
  return (
    <>
      <Text role="heading" style={flow.title}>
        {tx('How do you want to unlock your backup?')}
      </Text>
      <Text style={flow.body}>
        {tx(
          'Your backup is encrypted on this phone. Halu cannot read it and cannot reset these secrets: lose them and the backup is gone.',
        )}
      </Text>
      <ListCard>
        <ChoiceRow
          role="checkbox"
          icon="key"
          label={tx('Recovery key (recommended)')}
          description={tx(
            'A 64-character key generated for you. Store it in a password manager or on paper.',
          )}
          selected={wantsKey}
          onPress={() => setWantsKey(!wantsKey)}
        />
        <ChoiceRow
          role="checkbox"
          icon="lock"
          label={tx('Passphrase')}
          description={tx('At least {{n}} characters that you choose. Use a long, unique phrase.', {
            n: MIN_PASSPHRASE_LENGTH,
          })}
          selected={wantsPassphrase}
          onPress={() => setWantsPassphrase(!wantsPassphrase)}
        />
      </ListCard>
      <Text style={flow.muted}>
        {tx(
          wantsKey || wantsPassphrase
            ? 'Choose both and either one will unlock the backup.'
            : 'Choose at least one way to unlock your backup.',
        )}
      </Text>
      <Button
        label={tx('Continue')}
        disabled={!wantsKey && !wantsPassphrase}
        onPress={() => (wantsPassphrase ? setAsking(true) : goOn())}
      />
    </>
  );
}
