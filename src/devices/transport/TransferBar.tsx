/*
 * Turns the progress of a transfer into a bar, a caption and a hint. The phase selects the
 * caption, and the caller supplies the texts that differ between the two devices.
 */
import { Text } from 'react-native';
import { type TextKey, useT } from '@/i18n/translate';
import { ProgressBar } from '@/ui/flow/ProgressBar';
import { useFlowStyles } from '@/ui/flow/useFlowStyles';
import type { TransferProgress } from './transferProgress';

interface TransferBarProps {
  progress: TransferProgress;
  /** The text until chunks are sent. */
  before: TextKey;
  /** The text while chunks are uploaded. */
  uploading?: TextKey;
  hint: TextKey;
}

/** The progress of a history transfer, on either device. */
export function TransferBar({ progress, before, uploading = before, hint }: TransferBarProps) {
  const t = useT();
  const flow = useFlowStyles();
  const { phase, done, total } = progress;
  // The `Record` type requires a caption for every phase, so a new phase does not compile without
  // one.
  const captions: Record<TransferProgress['phase'], TextKey> = {
    preparing: before,
    waiting: before,
    uploading,
    downloading: total ? 'transfer.downloadedOf' : 'transfer.downloaded',
    importing: 'transfer.importing',
  };
  // For 3 of 12 chunks the bar gets 0.25. Without a total it gets null, which also avoids a
  // division by zero.
  const caption = t(captions[phase], { done, total });
  return (
    <>
      <ProgressBar label={caption} value={total ? done / total : null} />
      <Text style={flow.label}>{caption}</Text>
      <Text style={[flow.muted, { textAlign: 'center' }]}>{t(hint)}</Text>
    </>
  );
}
