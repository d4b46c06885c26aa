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

/**
 * Shows a choice when there are backups in both places, because the newest may not be the one that
 * the person needs.
 */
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
