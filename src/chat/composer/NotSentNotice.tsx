import { useT } from '@/i18n/translate';
import { Spoken } from '@/ui/Spoken';
import { ComposerBar } from './ComposerBar';

/** Not a dialog, because the person may already be typing the next message. */
export function NotSentNotice({ reason, onClose }: { reason: string; onClose: () => void }) {
  const t = useT();
  return (
    <Spoken role="alert">
      <ComposerBar
        icon="info"
        title={t('thread.notSentTitle')}
        text={reason}
        lines={3}
        closeLabel={t('common.gotIt')}
        onClose={onClose}
      />
    </Spoken>
  );
}
