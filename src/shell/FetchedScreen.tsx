import { type ReactNode, useEffect, useState } from 'react';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { reloadPage } from '@/platform/system/page';
import { untilFetched } from '@/platform/untilFetched';
import { Button } from '@/ui/Button';
import { EmptyState } from '@/ui/EmptyState';
import { goBackOr } from '@/ui/goBackOr';
import { Screen } from '@/ui/Screen';
import { ScreenHeader } from '@/ui/ScreenHeader';
import { isScreenLoaded, loadScreens } from './loadScreens';

/**
 * Shows a screen once the browser has its code. Left to the router, that takes a third of a second
 * longer, and without a line it ends in an empty page.
 */
export function FetchedScreen({ route, children }: { route: string; children: ReactNode }) {
  const [state, setState] = useState<'fetching' | 'unreachable' | 'there'>(() =>
    isScreenLoaded(route) ? 'there' : 'fetching',
  );
  const isThere = state === 'there';

  useEffect(() => {
    if (isThere) return;
    let isLeft = false;
    void untilFetched(
      () => loadScreens(isLeft ? [] : [route]),
      () => setState('unreachable'),
    ).finally(() => !isLeft && setState('there'));
    return () => {
      isLeft = true;
    };
  }, [route, isThere]);

  if (isThere) return children;
  return state === 'unreachable' ? <Unreachable /> : null;
}

/** Goes by itself when the line is back. Only a new page helps when the host has a newer version. */
function Unreachable() {
  const t = useT();
  const tx = useTx();
  return (
    <Screen>
      <ScreenHeader title="" onBack={() => goBackOr('/')} />
      <EmptyState
        icon="refresh"
        title={t('call.connectionLost')}
        body={tx('No connection. Check your internet and try again.')}
        action={<Button label={t('common.retry')} size="md" onPress={reloadPage} />}
      />
    </Screen>
  );
}
