/*
 * Creates a group from a name and picked people. This screen owns the name, the query and the
 * picks, and hands them to `NameCard`, `PickedPeople` and `PeopleList`, which report changes back.
 * On a wide layout the group's form and the list stand side by side; otherwise the form becomes
 * part of the list's header. Creating goes through `run`, then opens the new chat in place of this
 * screen.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { usePeopleSearch } from '@/contacts/usePeopleSearch';
import { useAuthStore } from '@/core/auth/authStore';
import { cleanName } from '@/core/cleanName';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { conversationRepository } from '@/messages/list/conversationRepository';
import { DEMO_CONTACTS } from '@/messages/list/demoContent';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { notify } from '@/ui/dialogs';
import { Eyebrow } from '@/ui/Eyebrow';
import { goBackOr } from '@/ui/goBackOr';
import { IconButton } from '@/ui/IconButton';
import { Icon } from '@/ui/icons/Icon';
import { Page } from '@/ui/Page';
import { ScrollArea } from '@/ui/ScrollArea';
import { SearchField } from '@/ui/SearchField';
import { useAction } from '@/ui/useAction';
import { useLayout } from '@/ui/useLayout';
import { ButtonSpinner } from '../ButtonSpinner';
import { openNewChat } from '../openChat';
import { matching, peopleInChats, toggled } from './candidates';
import { NameCard } from './NameCard';
import { PeopleList } from './PeopleList';
import { PickedPeople } from './PickedPeople';

export function NewGroupScreen() {
  const t = useT();
  const styles = useStyles();
  const { isWide } = useLayout();
  const isDemo = useAuthStore((state) => state.isDemo);
  const userId = useAuthStore(({ user }) => user?.id);
  const conversations = useChatsStore((state) => state.conversations);
  const [name, setName] = useState('');
  const [query, setQuery] = useState('');
  // Kept apart from the search results, so changing the query doesn't lose anyone already picked.
  const [picked, setPicked] = useState<UserSummary[]>([]);
  const search = usePeopleSearch(query, isDemo);
  const { isBusy, run } = useAction();

  // The people offered from local data: sample contacts in the demo, otherwise those from the
  // person's chats. `userId` is undefined without a user.
  const known = isDemo ? DEMO_CONTACTS : peopleInChats(conversations, userId);
  // Serves both the list and the picked people. Those shown in `PickedPeople` are already picked,
  // so toggling one there removes it.
  const toggle = (person: UserSummary) => setPicked(toggled(picked, person));

  // The demo stops at a notice, before anything reaches the repository. Otherwise the conversation
  // must be created first, because its id is needed to open it. `openNewChat` then reloads the
  // chat list, which doesn't contain the new chat yet. With "replace", going back from the chat
  // doesn't return to this form. If creating fails, the form stays as it was.
  async function create() {
    if (isDemo) return notify(t('newGroup.demoTitle'), t('newGroup.demoBody'));
    const memberIds = picked.map(({ id }) => id);
    await openNewChat(
      await conversationRepository.createGroupConversation(cleanName(name), memberIds),
      'replace',
    );
  }

  // Built once and placed in one of two spots, depending on `isWide`. Its state lives in the
  // screen, so the name and the picks survive a change of layout.
  const group = (
    <View style={styles.group}>
      <NameCard name={name} onChange={setName} />
      <PickedPeople people={picked} onRemove={toggle} />
    </View>
  );
  // `matching` gets the local people, the search results and the query together. On a narrow
  // layout the header also carries the form, so that it isn't shown twice on a wide one.
  const list = (
    <PeopleList
      people={matching(known, search.people, query)}
      picked={picked}
      onToggle={toggle}
      search={search}
      header={
        <>
          {!isWide && group}
          <View style={styles.finding}>
            <Eyebrow>{t('newGroup.addPeople')}</Eyebrow>
            <View style={styles.line}>
              <SearchField
                value={query}
                onChangeText={setQuery}
                placeholder={t('newGroup.search')}
                style={styles.rest}
              />
              {search.searching && <ButtonSpinner />}
            </View>
          </View>
        </>
      }
    />
  );

  // The button needs at least one picked person and a name that is still non-empty after
  // `cleanName`. The check uses the same function as `create`, so a name that cleans to nothing
  // can't be submitted.
  return (
    <Page>
      <View style={[styles.line, styles.header]}>
        <IconButton
          icon="back"
          label={t('common.back')}
          onPress={() => goBackOr('/(tabs)/chats')}
        />
        <Title isCentred={!isWide} />
        <Button
          label={t('newGroup.create')}
          size="md"
          loading={isBusy}
          disabled={!cleanName(name) || picked.length === 0}
          onPress={() => run('newGroup.failed', create)}
        />
      </View>
      {isWide ? (
        <View style={styles.columns}>
          <View style={styles.leftColumn}>
            <ScrollArea>{group}</ScrollArea>
          </View>
          <View style={styles.panel}>{list}</View>
        </View>
      ) : (
        list
      )}
    </Page>
  );
}

/**
 * Centred on narrow layouts, aligned to the start on wide ones. Both texts are cut to one line, so
 * a long translation can't make the header taller.
 */
function Title({ isCentred }: { isCentred: boolean }) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <View style={[styles.rest, isCentred && styles.centred]}>
      <Text role="heading" numberOfLines={1} style={styles.title}>
        {t('newGroup.title')}
      </Text>
      <View style={styles.line}>
        <Icon name="lock" size={12} color={c.success} />
        <Text numberOfLines={1} style={styles.subtitle}>
          {t('newGroup.sub')}
        </Text>
      </View>
    </View>
  );
}

/**
 * On the web, a flex item doesn't shrink below its content by default. `minWidth: 0` in `rest`
 * lifts that limit, so the title and the search field give way to the buttons and the spinner
 * beside them. `overflow: 'hidden'` in `panel` clips the list to the rounded corners.
 */
const useStyles = makeStyles((c, type) => ({
  line: { maxWidth: '100%', flexDirection: 'row', alignItems: 'center', gap: 6 },
  rest: { flex: 1, minWidth: 0 },
  centred: { alignItems: 'center' },
  header: { padding: 8, paddingRight: 16, borderBottomWidth: 1, borderColor: c.line },
  title: type.name,
  subtitle: { ...type.caption, flexShrink: 1 },
  group: { gap: 20, padding: 16 },
  finding: { gap: 10, padding: 16, paddingBottom: 10 },
  columns: {
    flex: 1,
    flexDirection: 'row',
    width: '100%',
    maxWidth: 1100,
    alignSelf: 'center',
    padding: 8,
  },
  leftColumn: { width: 400 },
  panel: {
    flex: 1,
    margin: 16,
    borderRadius: 24,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.panel,
    overflow: 'hidden',
  },
}));
