import { router } from 'expo-router';
import { useT } from '@/i18n/translate';
import { Button } from '@/ui/Button';
import { FlowCard } from '@/ui/flow/FlowCard';

/** Shows what went wrong with a code, and a button that returns to the scanner. */
export function ScanAgain({ expect, error }: { expect: 'link' | 'transfer'; error: string }) {
  const t = useT();
  const title = t(expect === 'link' ? 'approve.failed' : 'transfer.failed');
  return (
    <>
      <FlowCard icon="info" tone="danger" title={title} body={error} />
      <Button
        label={t('approve.scanAgain')}
        icon="scan"
        onPress={() => router.replace({ pathname: '/qr/scan', params: { expect } })}
      />
    </>
  );
}
