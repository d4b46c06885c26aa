/*
 * Leads through the backup screen's three steps: the overview, the wizard that collects the
 * secrets, and a progress view. Every action runs through `work`, which shows the progress view,
 * reports a failure and then opens the step that the task returned. Permission to replace an
 * existing backup is asked for before the wizard opens and before each manual backup.
 */
import { useState } from 'react';
import { useAuthStore } from '@/core/auth/authStore';
import { friendlyError } from '@/core/backend';
import { type Phrase, tx, useTx } from '@/i18n/phrases';
import { notify } from '@/ui/dialogs';
import { FlowScreen } from '@/ui/flow/FlowScreen';
import { Note } from '@/ui/flow/Note';
import { type BackupProgress, type BackupSecrets, runBackup, setupBackup } from '../backupService';
import { BackupOverview } from './BackupOverview';
import { mayReplace } from './mayReplace';
import { SetupWizard } from './SetupWizard';
import { Working } from './Working';

type Step = 'overview' | 'wizard' | 'working';

const PHASES: Record<BackupProgress['phase'], Phrase> = {
  deriving: 'Protecting your backup key… (this can take a while)',
  encrypting: 'Encrypting your chats…',
  uploading: 'Uploading…',
};

export function BackupScreen() {
  const say = useTx();
  const userId = useAuthStore(({ user }) => user?.id ?? '');
  const isDemo = useAuthStore((state) => state.isDemo);
  const [step, setStep] = useState<Step>('overview');
  const [progress, setProgress] = useState<BackupProgress | null>(null);

  /**
   * Runs a task, which continues if the person leaves the screen. The task returns the next step.
   */
  async function work(task: () => Promise<Step>) {
    // Without this, a second task would start by showing the last phase of the one before.
    setProgress(null);
    setStep('working');
    // After a failure there is no next step, so the overview opens once the error has been passed
    // to `notify`.
    const next = await task().catch((error) => notify(tx('Backup failed'), friendlyError(error)));
    setStep(next ?? 'overview');
  }

  const prepareSetup = () => work(async () => ((await mayReplace()) ? 'wizard' : 'overview'));

  const backUpNow = () =>
    work(async () => {
      if (await mayReplace()) await runBackup(userId, setProgress);
      return 'overview';
    });

  // The wizard is unmounted as soon as the work starts, so after a failed setup the person starts
  // it again from the overview.
  const finishSetup = (secrets: BackupSecrets) =>
    work(async () => {
      await setupBackup(userId, secrets, setProgress);
      notify(tx('Backup is on'), tx('Your chats are backed up, end-to-end encrypted.'));
      return 'overview';
    });

  // Only the wizard gets its own way back. It returns to the overview without saving anything.
  return (
    <FlowScreen
      title={say('Chat backup')}
      onBack={step === 'wizard' ? () => setStep('overview') : undefined}
    >
      {isDemo && <Note>{say('Backups need a real account.')}</Note>}
      {!isDemo && step === 'overview' && (
        <BackupOverview userId={userId} onSetup={prepareSetup} onBackupNow={backUpNow} />
      )}
      {step === 'wizard' && <SetupWizard onFinish={finishSetup} />}
      {step === 'working' && (
        <Working
          text={say(progress ? PHASES[progress.phase] : 'Working…')}
          fraction={progress?.fraction}
        />
      )}
    </FlowScreen>
  );
}
