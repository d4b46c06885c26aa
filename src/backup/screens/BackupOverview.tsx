/*
 * Draws the main view of the backup settings: the state of the backup, the choice of place, and
 * the actions that fit that state. What it shows comes from the stored status and from
 * `useBackupPlaces`, which also supplies the actions on places. Setting up and backing up are left
 * to the parent through callbacks, since they replace this view with other steps. Only the daily
 * switch writes to the store from here.
 */
import { router } from 'expo-router';
import { Text } from 'react-native';
import { type Phrase, useTx } from '@/i18n/phrases';
import { Button } from '@/ui/Button';
import { FlowCard } from '@/ui/flow/FlowCard';
import { ListCard } from '@/ui/flow/ListCard';
import { Note } from '@/ui/flow/Note';
import { useFlowStyles } from '@/ui/flow/useFlowStyles';
import { ChoiceRow } from '@/ui/list/ChoiceRow';
import { ToggleRow } from '@/ui/list/ToggleRow';
import { type BackupStatus, useBackupStatus, useBackupStore } from '../backupStore';
import { dayAndTimeOf, fileOf, sizeOf } from './backupTexts';
import { useBackupPlaces } from './useBackupPlaces';

interface BackupOverviewProps {
  userId: string;
  /**
   * Called for the first setup and also to change the passphrase or recovery key of a backup that
   * is on.
   */
  onSetup: () => void;
  onBackupNow: () => void;
}

export function BackupOverview({ userId, onSetup, onBackupNow }: BackupOverviewProps) {
  const tx = useTx();
  const flow = useFlowStyles();
  const status = useBackupStatus(userId);
  const update = useBackupStore((state) => state.update);
  // `here` has no value until the places have been checked. `remote` is used only while backup is
  // off, to offer the existing file before a setup replaces it.
  const { here, remote, chooseDestination, unlinkDrive, turnOff } = useBackupPlaces(userId);
  // Both conditions are needed: this device is configured, and the status names at least one way
  // to unlock. While `here` is missing this is false, so the card says "Checking…" instead of
  // "Backup is off", and the setup button is disabled.
  const isOn = !!here?.isConfigured && status.methods.length > 0;

  // The two rows take their selection from `status.destination`, so a press moves the mark only
  // once the status has changed, not when `chooseDestination` is called. With backup on, at most
  // one of two warnings appears, and only if daily backups are on. A backup from elsewhere that
  // blocks new ones comes before the last failure, because the person has to decide about it
  // first. With daily backups off, neither is shown, though "Back up now" stays available.
  return (
    <>
      {isOn ? (
        <LastBackup status={status} />
      ) : (
        <FlowCard
          icon="cloud"
          title={tx(here ? 'Backup is off' : 'Checking…')}
          body={tx('Back up your chats, end-to-end encrypted, to restore them on a new phone.')}
        />
      )}

      <Text style={flow.label}>{tx('Save backups to')}</Text>
      <ListCard role="radiogroup" aria-label={tx('Save backups to')}>
        <ChoiceRow
          icon="cloud"
          label={tx('Halu cloud')}
          description={tx(
            'Private, end-to-end encrypted storage on the Halu server (up to 50 MB).',
          )}
          selected={status.destination === 'halu'}
          onPress={() => chooseDestination('halu')}
        />
        <ChoiceRow
          icon="database"
          label={tx('My Google Drive')}
          description={tx(
            here?.hasDrive
              ? 'Encrypted file in a hidden Halu folder of your own Drive. Syncs across your devices.'
              : 'Connect your Google account. Halu only sees its own hidden app folder.',
          )}
          selected={status.destination === 'drive'}
          onPress={() => chooseDestination('drive')}
        />
      </ListCard>
      {here?.hasDrive && (
        <Button
          label={tx('Disconnect Google Drive')}
          variant="ghost"
          size="md"
          onPress={unlinkDrive}
        />
      )}

      {isOn ? (
        <>
          {status.autoDaily && status.waitsFor && (
            <RestoreOffer>
              {tx(
                'New backups are waiting: there is one from {{when}} that this device didn’t make. Restore it if you want its chats here, or back up now to replace it.',
                { when: fileOf(status.waitsFor) },
              )}
            </RestoreOffer>
          )}
          {status.autoDaily && !status.waitsFor && status.failure && (
            <Note icon="cloudUp" tone="warning">
              {tx(status.failure.reason as Phrase)}
            </Note>
          )}
          <Button label={tx('Back up now')} icon="cloudUp" onPress={onBackupNow} />
          <ListCard>
            <ToggleRow
              icon="clock"
              label={tx('Back up daily')}
              sublabel={tx('When you open Halu and the last backup is over a day old.')}
              value={status.autoDaily}
              onChange={(autoDaily) => update(userId, { autoDaily })}
            />
          </ListCard>
          <Button
            label={tx('Change passphrase or recovery key')}
            icon="key"
            variant="secondary"
            onPress={onSetup}
          />
          <Button label={tx('Turn off backup')} variant="dangerSoft" onPress={turnOff} />
        </>
      ) : (
        <>
          <Button label={tx('Set up backup')} icon="cloudUp" disabled={!here} onPress={onSetup} />
          {remote && (
            <RestoreOffer>
              {tx(
                'A backup from {{when}} exists. Restore it first if you want those chats here - setting up a new backup replaces it.',
                { when: fileOf(remote) },
              )}
            </RestoreOffer>
          )}
          <Note>
            {tx(
              'Without a backup your chats stay only on this device (local storage). Turn on backup to sync them to Halu cloud or your Google Drive.',
            )}
          </Note>
        </>
      )}
      <Note icon="lock">
        {tx(
          'The backup contains your messages, chat list, call history, verified contact keys and preferences. It never contains your private keys - a restored phone registers its own keys. Photos and files are not copied into the backup; they download again from the server while they are still there.',
        )}
      </Note>
    </>
  );
}

/**
 * The keys are the names of the unlock methods, plus `both` for when there is more than one. A new
 * method needs a text here, or `LastBackup` has nothing to show for it.
 */
const UNLOCKS = {
  passphrase: 'Unlocks with your passphrase.',
  recovery: 'Unlocks with your recovery key.',
  both: 'Unlocks with your passphrase or recovery key.',
} as const;

/**
 * Rendered only when backup is on, which can be before the first one has finished. The time then
 * reads "never".
 */
function LastBackup({ status }: { status: BackupStatus }) {
  const tx = useTx();
  const flow = useFlowStyles();
  const { methods, lastBackupAt, lastBackupBytes } = status;
  // One method is taken from the list: ['recovery'] gives 'recovery'. With two, the empty list
  // makes the default apply, which gives 'both'. An empty `methods` would give 'both' as well, but
  // `isOn` has ruled that out.
  const [method = 'both'] = methods.length > 1 ? [] : methods;
  return (
    <FlowCard
      icon="checkCircle"
      tone="success"
      title={tx('Backup is on')}
      body={tx('Last backup: {{when}} · {{size}}', {
        when: lastBackupAt ? dayAndTimeOf(lastBackupAt) : tx('never'),
        size: sizeOf(lastBackupBytes),
      })}
    >
      <Text style={flow.muted}>{tx(UNLOCKS[method])}</Text>
    </FlowCard>
  );
}

/**
 * Puts a warning together with the button that leads to the restore screen. It serves both states:
 * backup on but waiting because of another file, and backup off while a file exists. The text must
 * arrive as a single translated string.
 */
function RestoreOffer({ children }: { children: string }) {
  const tx = useTx();
  return (
    <>
      <Note icon="backup" tone="warning">
        {children}
      </Note>
      <Button
        label={tx('Restore from backup')}
        icon="backup"
        variant="secondary"
        onPress={() => router.navigate('/backup/restore')}
      />
    </>
  );
}
