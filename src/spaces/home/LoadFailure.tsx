/*
 * Shows an error state whose button reloads the spaces and displays its progress meanwhile.
 */
import { useState } from 'react';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { Button } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { useSpacesStore } from '../state/spacesStore';

/** Shown when spaces could not be loaded. They are also retried automatically. */
export function LoadFailure() {
  const t = useT();
  const tx = useTx();
  const failure = useSpacesStore((state) => state.failure);
  const reload = useSpacesStore((state) => state.reload);
  // Covers only reloads started by this button, as nothing but retry sets it.
  const [isLoading, setLoading] = useState(false);
  // Also compared with the store's failure text below, so the same sentence doesn't appear as both
  // title and text.
  const title = tx('Failed to load Spaces');

  async function retry() {
    setLoading(true);
    await reload();
    setLoading(false);
  }

  return (
    <EmptyState
      art="spaces"
      title={title}
      text={failure && failure !== title ? failure : undefined}
      action={<Button icon="sync" title={t('common.retry')} loading={isLoading} onPress={retry} />}
    />
  );
}
