/*
 * Lets a person pick people and add them to an existing group. The group's details come from the
 * group store and are loaded here if missing; they give the subtitle and the members to hide.
 * Candidates come from the search or, without one, from the person's chats. Adding goes through
 * `run` and returns to the group's page on success.
 */
import { useLocalSearchParams } from 'expo-router';
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePeopleSearch } from '@/contacts/usePeopleSearch';
import { useAuthStore } from '@/core/auth/authStore';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { Button } from '@/ui/Button';
import { goBackOr } from '@/ui/goBackOr';
import { Page } from '@/ui/Page';
import { ScreenHeader } from '@/ui/ScreenHeader';
import { SearchField } from '@/ui/SearchField';
import { useAction } from '@/ui/useAction';
import { useGroup, useGroupStore } from '../groupStore';
import { PlaceholderScreen } from '../PlaceholderScreen';
import { chatPartners, toggled } from './candidates';
import { PeopleList } from './PeopleList';

export function AddGroupMembersScreen() {
  const t = useT();
  const { id } = useLocalSearchParams<'/group/add/[id]'>();
  const isDemo = useAuthStore((state) => state.isDemo);
  const conversations = useChatsStore((state) => state.conversations);
  const { details } = useGroup(id);
  const [query, setQuery] = useState('');
  // Holds whole people, not only ids, so a pick survives when a new query no longer lists that
  // person.
  const [picked, setPicked] = useState<UserSummary[]>([]);
  const search = usePeopleSearch(query, isDemo);
  const { isBusy, run } = useAction();

  // Only `undefined` asks for a load. Once the store has a value for this group, the effect
  // doesn't load again.
  const needsLoad = details === undefined && !isDemo;
  useEffect(() => {
    if (needsLoad) void useGroupStore.getState().load(id);
  }, [id, needsLoad]);

  const goBack = () => goBackOr({ pathname: '/group/[id]', params: { id } });
  // This return has to stay below all the hooks, because React needs the same hooks in the same
  // order on each render.
  if (isDemo)
    return (
      <PlaceholderScreen title={t('groups.addMembers')} reason={t('groups.demo')} onBack={goBack} />
    );

  // If `addMembers` rejects, `goBack` is skipped and the error reaches `run`. The screen stays
  // open with the picks kept for another try.
  async function add() {
    await useGroupStore.getState().addMembers(
      id,
      picked.map((person) => person.id),
    );
    goBack();
  }

  // Until the details arrive this set is empty, so current members can appear in the list for a
  // moment.
  const memberIds = new Set(details?.members.map((member) => member.id));
  const offered = search.isSearch ? search.people : chatPartners(conversations);
  return (
    <Page>
      <ScreenHeader title={t('groups.addMembers')} subtitle={details?.name} onBack={goBack} />
      <PeopleList
        people={offered.filter((person) => !memberIds.has(person.id))}
        picked={picked}
        onToggle={(person) => setPicked(toggled(picked, person))}
        search={search}
        header={
          <SearchField
            value={query}
            onChangeText={setQuery}
            placeholder={t('newGroup.search')}
            style={styles.search}
          />
        }
      />
      <View style={styles.foot}>
        <Button
          label={
            picked.length > 0 ? t('groups.addCount', { count: picked.length }) : t('groups.add')
          }
          icon="userPlus"
          loading={isBusy}
          disabled={picked.length === 0}
          onPress={() => run('groups.addFailed', add)}
        />
      </View>
    </Page>
  );
}

const styles = StyleSheet.create({
  search: { margin: 16 },
  foot: { width: '100%', maxWidth: 760, alignSelf: 'center', padding: 16 },
});
