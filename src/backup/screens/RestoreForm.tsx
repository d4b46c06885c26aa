/*
 * Collects the recovery key or passphrase for one downloaded backup and starts the restore with
 * it. The slots in the header decide which kind of secret is asked for first and whether the
 * person can switch between the two. From then on `restoring` drives the form: while it is set,
 * the text field is locked and the progress card replaces the buttons. A failure clears it and
 * shows a message, so another attempt is possible. A success only calls `onRestored`, and the
 * parent is expected to replace the form.
 */
import { type ReactNode, useState } from 'react';
import { Text, View } from 'react-native';
import { friendlyError } from '@/core/backend';
import { useTx } from '@/i18n/phrases';
import { makeStyles } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { Note } from '@/ui/flow/Note';
import { useFlowStyles } from '@/ui/flow/useFlowStyles';
import { Segmented } from '@/ui/Segmented';
import { Spoken } from '@/ui/Spoken';
import { TextField } from '@/ui/TextField';
import { restoreBackup } from '../backupService';
import type { BackupHeader } from '../format/backupFile';
import type { BackupMethod } from '../format/keySlots';
import { dayAndTimeOf } from './backupTexts';
import { Working } from './Working';

interface RestoreFormProps {
  userId: string;
  bytes: Uint8Array;
  header: BackupHeader;
  /** Lets the person choose between this backup and another one. */
  choice: ReactNode;
  onRestored: (rows: number) => void;
  onSkip: () => void;
}

/** Asks for a secret of the backup until one opens it. */
export function RestoreForm({
  userId,
  bytes,
  header,
  choice,
  onRestored,
  onSkip,
}: RestoreFormProps) {
  const tx = useTx();
  const flow = useFlowStyles();
  const styles = useStyles();
  // The recovery key is asked for first if any slot takes one. A backup with a single passphrase
  // slot starts in passphrase mode and, having one slot, shows no tabs.
  const hasKey = header.slots.some(({ type }) => type === 'recovery');
  const [mode, setMode] = useState<BackupMethod>(hasKey ? 'recovery' : 'passphrase');
  const [input, setInput] = useState('');
  const [error, setError] = useState('');
  /** `fraction` is missing until the file is decrypted. */
  const [restoring, setRestoring] = useState<{ fraction?: number } | null>(null);
  // Input of only spaces counts as empty, but the text handed to the restore is not trimmed here.
  const canRestore = !restoring && input.trim() !== '';

  function choose(chosen: BackupMethod) {
    // The tabs stay on screen during a restore. Switching then would change the progress text and
    // the field while the earlier secret is still being tried.
    if (restoring) return;
    setMode(chosen);
    // Both modes share `input`, so without this a typed passphrase would turn up in the recovery
    // key field, and the other way round.
    setInput('');
    setError('');
  }

  function restore() {
    // The keyboard's submit key calls this too, and it does not go through the disabled state of
    // the button.
    if (!canRestore) return;
    setError('');
    // An empty object is truthy, so it already locks the form while `fraction` is still undefined.
    setRestoring({});
    const secret = mode === 'recovery' ? { recoveryKey: input } : { passphrase: input };
    // The failure handler is the second argument of `then`, so it handles errors of the restore
    // but not ones thrown by `onRestored`.
    restoreBackup(userId, bytes, secret, (fraction) => setRestoring({ fraction })).then(
      onRestored,
      (failure) => {
        // The typed secret is kept, so a typing mistake can be corrected without entering
        // everything again.
        setRestoring(null);
        setError(friendlyError(failure));
      },
    );
  }

  // Each field spreads this first and then adds its own props, which win if both set the same one.
  const field = { autoCorrect: false, editable: !restoring, value: input, onChangeText: setInput };
  return (
    <>
      <Text role="heading" style={flow.title}>
        {tx('Restore your chats')}
      </Text>
      <Text style={flow.body}>
        {tx('Backup from {{when}}', { when: dayAndTimeOf(header.createdAt) })}
      </Text>
      {!restoring && choice}
      {header.slots.length > 1 && (
        <View style={styles.tabs}>
          <Segmented
            options={[
              { value: 'recovery', label: tx('Recovery key') },
              { value: 'passphrase', label: tx('Passphrase') },
            ]}
            value={mode}
            onChange={choose}
          />
        </View>
      )}
      {mode === 'recovery' ? (
        <TextField
          key={mode}
          {...field}
          label={tx('Your recovery key')}
          placeholder="XXXX-XXXX-XXXX-…"
          autoCapitalize="characters"
          autoCorrect={false}
          autoComplete="off"
          multiline
          style={styles.key}
        />
      ) : (
        <TextField
          key={mode}
          {...field}
          icon="lock"
          aria-label={tx('Backup passphrase')}
          placeholder={tx('Backup passphrase')}
          autoCapitalize="none"
          secureTextEntry
          onSubmitEditing={restore}
        />
      )}
      {!!error && (
        <Spoken role="alert">
          <Note tone="warning">{error}</Note>
        </Spoken>
      )}
      {restoring ? (
        <Working
          text={tx(
            mode === 'recovery'
              ? 'Decrypting…'
              : 'Checking passphrase and decrypting… this can take a while.',
          )}
          fraction={restoring.fraction}
        />
      ) : (
        <>
          <Button label={tx('Restore')} icon="backup" disabled={!canRestore} onPress={restore} />
          <Button label={tx('Skip')} variant="secondary" onPress={onSkip} />
        </>
      )}
      <Note icon="lock">
        {tx(
          'Your backup is decrypted on this device. Halu never sees your recovery key or passphrase.',
        )}
      </Note>
    </>
  );
}

const useStyles = makeStyles((_c, _type, f) => ({
  tabs: { alignSelf: 'center' },
  key: { height: 116, fontFamily: f.mono },
}));
