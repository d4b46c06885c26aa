import { type ReactNode, useEffect, useState } from 'react';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { reachesPageAddress, reloadPage } from '@/platform/system/page';
import { untilFetched } from '@/platform/untilFetched';
import { Button } from '@/ui/Button';
import { EmptyState } from '@/ui/EmptyState';
import { goBackOr } from '@/ui/goBackOr';
import { Screen } from '@/ui/Screen';
import { ScreenHeader } from '@/ui/ScreenHeader';
import { isScreenLoaded, loadScreens } from './loadScreens';

/**
 * Shows a screen when the browser has loaded its code. If the router loaded it, that would take a
 * third of a second longer, and the page would stay empty while offline.
 */
export function FetchedScreen({ route, children }: { route: string; children: ReactNode }) {
  const [state, setState] = useState<'fetching' | 'unreachable' | 'outdated' | 'there'>(() =>
    isScreenLoaded(route) ? 'there' : 'fetching',
  );
  const isThere = state === 'there';

  useEffect(() => {
    if (isThere) return;
    let isLeft = false;
    async function explain() {
      // When a new version is published, the host deletes the old version's files, which an open
      // tab may still need.
      const reason = (await reachesPageAddress()) ? 'outdated' : 'unreachable';
      setState((now) => (now === 'there' ? now : reason));
    }
    void untilFetched(() => loadScreens(isLeft ? [] : [route]), explain).finally(
      () => !isLeft && setState('there'),
    );
    return () => {
      isLeft = true;
    };
  }, [route, isThere]);

  if (isThere) return children;
  return state === 'fetching' ? null : <Missing isOutdated={state === 'outdated'} />;
}

/** Explains why a screen can't be loaded. Disappears by itself when the connection is back. */
function Missing({ isOutdated }: { isOutdated: boolean }) {
  const t = useT();
  const tx = useTx();
  const [title, body, label] = isOutdated
    ? [t('updates.title'), t('updates.reloadHint'), t('updates.pillReload')]
    : [
        t('call.connectionLost'),
        tx('No connection. Check your internet and try again.'),
        t('common.retry'),
      ];
  return (
    <Screen>
      <ScreenHeader title="" onBack={() => goBackOr('/')} />
      <EmptyState
        icon="refresh"
        title={title}
        body={body}
        action={<Button label={label} size="md" onPress={reloadPage} />}
      />
    </Screen>
  );
}
