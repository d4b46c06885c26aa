import { View } from 'react-native';
import { useT } from '@/i18n/translate';
import { ComposerBar } from './ComposerBar';

/** No dialog: the person is typing the next message by now. */
export function NotSentNotice({ reason, onClose }: { reason: string; onClose: () => void }) {
  const t = useT();
  return (
    <View role="alert" aria-live="assertive">
      <ComposerBar
        icon="info"
        title={t('thread.notSentTitle')}
        text={reason}
        lines={3}
        closeLabel={t('common.gotIt')}
        onClose={onClose}
      />
    </View>
  );
}
