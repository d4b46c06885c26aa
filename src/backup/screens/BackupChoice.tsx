import { useTx } from '@/i18n/phrases';
import { ListCard } from '@/ui/flow/ListCard';
import { ChoiceRow } from '@/ui/list/ChoiceRow';
import type { Destination } from '../places/backupPlace';
import type { RemoteBackupInfo } from '../remoteBackup';
import { fileOf } from './backupTexts';

interface BackupChoiceProps {
  files: RemoteBackupInfo[];
  chosen?: Destination;
  onChoose: (place: Destination) => void;
}

/** Two devices can have backed up to two places, and the newest need not be the one that is missed. */
export function BackupChoice({ files, chosen, onChoose }: BackupChoiceProps) {
  const tx = useTx();
  if (files.length < 2) return null;
  return (
    <ListCard role="radiogroup" aria-label={tx('Restore from backup')}>
      {files.map((file) => (
        <ChoiceRow
          key={file.source}
          icon={file.source === 'halu' ? 'cloud' : 'database'}
          label={tx(file.source === 'halu' ? 'Halu cloud' : 'My Google Drive')}
          description={fileOf(file)}
          selected={file.source === chosen}
          onPress={() => onChoose(file.source)}
        />
      ))}
    </ListCard>
  );
}
