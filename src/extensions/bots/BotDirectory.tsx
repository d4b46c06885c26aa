/*
 * Searches the public bots by name and lists them, each with a button that starts a chat. useFound
 * supplies the result or the error for the current query, and the component keeps its own copy of
 * the last list, so the rows stay in place while a new result is missing. The spinner shows only
 * as long as there is neither a list nor an error.
 */
import { useState } from 'react';
import { useStartChat } from '@/contacts/useStartChat';
import { friendlyError } from '@/core/backend';
import { useT } from '@/i18n/translate';
import { useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { EmptyState } from '@/ui/EmptyState';
import { Rise } from '@/ui/motion/Rise';
import { SearchField } from '@/ui/SearchField';
import { Spinner } from '@/ui/Spinner';
import { useFound } from '@/ui/useLoaded';
import { ErrorLine } from '../forms/ErrorLine';
import { Remark } from '../forms/Remark';
import { BotRow } from './BotRow';
import { botRepository } from './botRepository';

const SEARCH_DELAY_MS = 300;

export function BotDirectory() {
  const t = useT();
  const { c } = useTheme();
  const { startChat, startingWith } = useStartChat();
  const [query, setQuery] = useState('');
  const { found } = useFound(query, (name) => botRepository.listPublic(name), SEARCH_DELAY_MS);
  // This copy is updated during render. The comparison below is by identity and ends the cycle:
  // once the copy is the found array itself, no further update is made.
  const [bots, setBots] = useState(found?.value);
  // After a failed search, keep showing the bots of the last successful one.
  if (found?.value && found.value !== bots) setBots(found.value);
  const error = !!found?.error && friendlyError(found.error);

  return (
    <>
      <ErrorLine text={error} />
      <SearchField placeholder={t('bots.search')} value={query} onChangeText={setQuery} />
      {!bots && !error && <Spinner color={c.accent} />}
      {bots?.length === 0 && (
        <EmptyState icon="bot" title={t('bots.noneTitle')} body={t('bots.none')} />
      )}
      {bots?.map((bot, index) => (
        <Rise key={bot.userId} index={index}>
          <BotRow bot={bot} isListed>
            <Button
              icon="chat"
              label={t('bots.chat')}
              size="sm"
              loading={startingWith === bot.userId}
              onPress={() => startChat({ id: bot.userId })}
            />
          </BotRow>
        </Rise>
      ))}
      <Remark icon="info">{t('bots.footnote')}</Remark>
    </>
  );
}
