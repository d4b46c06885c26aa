/*
 * Takes a person from looking for a backup to having its chats on this device. One `state` value
 * decides what is shown, and setting it to `loading` is what starts a search: an effect then calls
 * `load` and stores the state that it returns. Trying again and picking another backup therefore
 * only need to go back to `loading`. The list of backups is kept outside `state`, so it can still
 * be offered after a failed download. Every way out to the chats goes through `openChats`.
 */
import { router } from 'expo-router';
import { useEffect, useState } from 'react';
import { useAuthStore } from '@/core/auth/authStore';
import { friendlyError } from '@/core/backend';
import { dismissLostChats, hasLostChats } from '@/core/storage/damagedDatabase';
import { useTx } from '@/i18n/phrases';
import { Button } from '@/ui/Button';
import { confirmAction } from '@/ui/dialogs';
import { FlowCard } from '@/ui/flow/FlowCard';
import { FlowScreen } from '@/ui/flow/FlowScreen';
import { Note } from '@/ui/flow/Note';
import { dismissRestoreOffer } from '../backupRoutine';
import { type BackupHeader, parseBackup } from '../format/backupFile';
import { type Destination, NoBackupError } from '../places/backupPlace';
import { downloadBackup, findBackups, type RemoteBackupInfo } from '../remoteBackup';
import { BackupChoice } from './BackupChoice';
import { RestoreForm } from './RestoreForm';
import { Working } from './Working';

/**
 * Each variant carries just the data that its part of the screen needs, so bytes and header exist
 * only when there is something to decrypt.
 */
type State =
  | { is: 'loading' | 'missing' }
  | { is: 'failed'; error: string }
  | { is: 'ready'; bytes: Uint8Array; header: BackupHeader }
  | { is: 'done'; rows: number };

export function RestoreScreen() {
  const tx = useTx();
  const userId = useAuthStore(({ user }) => user?.id ?? '');
  const isDemo = useAuthStore((state) => state.isDemo);
  // A demo account starts at `missing`, so the effect below never searches for it.
  const [state, setState] = useState<State>({ is: isDemo ? 'missing' : 'loading' });

  // Starts as false, so the warning appears only after the check has found lost chats.
  const [hasLost, setHasLost] = useState(false);
  useEffect(() => {
    void hasLostChats(userId).then(setHasLost);
  }, [userId]);

  const [files, setFiles] = useState<RemoteBackupInfo[]>([]);
  // Undefined until the person picks a backup. Until then the first file found is both marked as
  // chosen and downloaded.
  const [place, setPlace] = useState<Destination>();

  // The effect depends on this boolean instead of the whole state, so changes between other states
  // don't run it. When a load ends, it runs once more with false and does nothing.
  const isLoading = state.is === 'loading';
  useEffect(() => {
    if (isLoading) void load(userId, place, setFiles).then(setState);
  }, [isLoading, userId, place]);

  const openChats = () => {
    void dismissLostChats(userId);
    router.dismissTo('/(tabs)/chats');
  };

  const skip = () =>
    confirmAction({
      title: tx('Skip restore'),
      message: tx(
        'Continue without your old chats? You can restore later from Settings → Chat backup.',
      ),
      confirmLabel: tx('Skip'),
      destructive: true,
      onConfirm() {
        // Runs only on confirmation, so cancelling keeps both the offer and this screen.
        dismissRestoreOffer(userId);
        openChats();
      },
    });

  const choice = (
    <BackupChoice
      files={files}
      chosen={place ?? files[0]?.source}
      onChoose={(chosen) => {
        // React applies both updates in one render, so a single load starts and already uses the
        // new place. Setting the place alone would download nothing, because the effect waits for
        // `loading`.
        setPlace(chosen);
        setState({ is: 'loading' });
      }}
    />
  );

  return (
    <FlowScreen title={tx('Restore chats')}>
      {hasLost && state.is !== 'done' && (
        <Note tone="warning">
          {tx('The chats on this device were damaged. Some messages are missing.')}
        </Note>
      )}
      {isLoading && <Working text={tx('Looking for your backup…')} />}
      {state.is === 'missing' && (
        <>
          <Note>{tx('There is no backup for this account.')}</Note>
          <Button label={tx('Continue')} onPress={openChats} />
        </>
      )}
      {state.is === 'failed' && (
        <>
          <Note tone="warning">{state.error}</Note>
          {choice}
          <Button label={tx('Try again')} onPress={() => setState({ is: 'loading' })} />
          <Button label={tx('Skip')} variant="secondary" onPress={skip} />
        </>
      )}
      {state.is === 'ready' && (
        <RestoreForm
          userId={userId}
          bytes={state.bytes}
          header={state.header}
          choice={choice}
          onRestored={(rows) => {
            // Done as soon as the restore succeeds, so it doesn't depend on the person pressing
            // the button that opens the chats.
            void dismissLostChats(userId);
            setState({ is: 'done', rows });
          }}
          onSkip={skip}
        />
      )}
      {state.is === 'done' && (
        <>
          <FlowCard
            icon="check"
            tone="success"
            title={tx('Chats restored')}
            body={tx('{{count}} items were restored on this device.', {
              count: state.rows.toLocaleString(),
            })}
          />
          <Button label={tx('Open chats')} iconRight="arrowRight" onPress={openChats} />
        </>
      )}
    </FlowScreen>
  );
}

/**
 * Returns failures as states instead of rejecting, because the effect that calls it has no error
 * handler.
 */
async function load(
  userId: string,
  place: Destination | undefined,
  onFound: (files: RemoteBackupInfo[]) => void,
): Promise<State> {
  try {
    const files = await findBackups(userId);
    // Reported before the download, so that the person can choose another backup if this one
    // fails.
    onFound(files);
    const [newest] = files;
    if (!newest) return { is: 'missing' };
    const bytes = await downloadBackup(userId, place ?? newest.source);
    // The whole file is kept along with its header, because the form passes the bytes on to be
    // decrypted. An error thrown while parsing ends in `failed` as well.
    return { is: 'ready', bytes, header: parseBackup(bytes).header };
  } catch (error) {
    // A backup that turns out not to exist is an ordinary result, shown with a way to continue and
    // not as an error.
    if (error instanceof NoBackupError) return { is: 'missing' };
    return { is: 'failed', error: friendlyError(error) };
  }
}
