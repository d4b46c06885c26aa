/*
 * Lists the person's own bots below a button that opens the form for a new one. The list is loaded
 * whenever the screen gets focus, so a new bot appears on return from the form, and again after a
 * card reports a change.
 */
import { router, useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';
import { friendlyError } from '@/core/backend';
import { useT } from '@/i18n/translate';
import { useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { EmptyState } from '@/ui/EmptyState';
import { Rise } from '@/ui/motion/Rise';
import { Spinner } from '@/ui/Spinner';
import { ErrorLine } from '../forms/ErrorLine';
import { type BotInfo, botRepository } from './botRepository';
import { OwnBotCard } from './OwnBotCard';

export function OwnBots() {
  const t = useT();
  const { c } = useTheme();
  // Null until the first load succeeds, which tells loading apart from an empty list. A failed
  // reload keeps the earlier bots on screen below the error.
  const [bots, setBots] = useState<BotInfo[] | null>(null);
  const [error, setError] = useState<string | null>(null);

  // Must stay the same function between renders. `useFocusEffect` runs a changed callback again,
  // so a new one per render would send another request after each result.
  const load = useCallback(() => {
    setError(null);
    botRepository.myBots().then(setBots, (failure) => setError(friendlyError(failure)));
  }, []);
  useFocusEffect(load);

  return (
    <>
      <ErrorLine text={error} />
      <Button
        icon="plus"
        label={t('bots.create')}
        size="md"
        onPress={() => router.navigate('/bots/new')}
      />
      {!bots && !error && <Spinner color={c.accent} />}
      {bots?.length === 0 && (
        <EmptyState icon="bot" title={t('bots.mineEmptyTitle')} body={t('bots.mineEmpty')} />
      )}
      {bots?.map((bot, index) => (
        <Rise key={bot.userId} index={index}>
          <OwnBotCard bot={bot} onChanged={load} />
        </Rise>
      ))}
    </>
  );
}
