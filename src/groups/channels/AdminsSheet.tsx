/*
 * Shows the admins of one channel in a sheet and lets the list be changed. The list comes from
 * channelRepository into local state when the sheet mounts, and is fetched again after each
 * successful change instead of being edited in place. Both adding and removing pass through
 * change(), which reports a failure and otherwise clears the search and reloads. The people search
 * below the list is rendered for the owner alone.
 */
import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { usePeopleSearch } from '@/contacts/usePeopleSearch';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { Avatar } from '@/ui/Avatar';
import { Button } from '@/ui/Button';
import { Eyebrow } from '@/ui/Eyebrow';
import { Row } from '@/ui/list/Row';
import { useGroupStyles } from '@/ui/list/useGroupStyles';
import { orTell } from '@/ui/orTell';
import { SearchField } from '@/ui/SearchField';
import { Sheet } from '@/ui/Sheet';
import { atName, facts } from '../facts';
import { type ChannelAdmin, channelRepository } from './channelRepository';

interface AdminsSheetProps {
  channelId: string;
  /**
   * Decides whether the search is shown and whether other admins get a remove button. Without it,
   * the one button left is the person's own "step down".
   */
  isOwner: boolean;
  onClose: () => void;
}

/** The owner adds and removes admins here. Admins can step down. */
export function AdminsSheet({ channelId, isOwner, onClose }: AdminsSheetProps) {
  const t = useT();
  const { rowsInSheet } = useGroupStyles();
  // Undefined without a signed-in user. No row then counts as the person's own.
  const myId = useAuthStore(({ user }) => user?.id);
  const [admins, setAdmins] = useState<ChannelAdmin[]>([]);
  const [query, setQuery] = useState('');
  // People who are admins already are left out. As the filter runs on every render, somebody who
  // was just added drops out of the results as soon as the reloaded list arrives.
  const found = usePeopleSearch(query, false).people.filter(
    ({ id }) => !admins.some(({ userId }) => userId === id),
  );

  useEffect(() => {
    void showAdmins(channelId, setAdmins);
  }, [channelId]);

  // The request is already running when it is passed in, so this waits for its outcome and doesn't
  // start it.
  async function change(work: Promise<void>) {
    // After a failure, the query stays, so that the person can tap the same result again.
    if (!(await orTell('channels.adminsFailed', work))) return;
    setQuery('');
    await showAdmins(channelId, setAdmins);
  }

  return (
    <Sheet visible title={t('channels.admins')} onClose={onClose} scroll>
      <Eyebrow>{t('channels.adminsHint')}</Eyebrow>
      <View style={rowsInSheet}>
        {admins.map(({ userId, displayName, username, role }) => (
          <Row
            key={userId}
            left={<Avatar name={displayName} size={38} />}
            label={userId === myId ? t('common.you') : displayName}
            sublabel={facts(atName(username), t(`thread.role_${role}`))}
            right={
              role === 'admin' &&
              (isOwner || userId === myId) && (
                <Button
                  label={t(userId === myId ? 'groups.stepDown' : 'groups.removeConfirm')}
                  variant="dangerSoft"
                  size="sm"
                  onPress={() => change(channelRepository.removeAdmin(channelId, userId))}
                />
              )
            }
          />
        ))}
      </View>
      {isOwner && (
        <>
          <Eyebrow>{t('channels.addAdmin')}</Eyebrow>
          <SearchField value={query} onChangeText={setQuery} placeholder={t('newGroup.search')} />
          <View style={rowsInSheet}>
            {found.map(({ id, displayName, username }) => (
              <Row
                key={id}
                icon="userPlus"
                label={displayName}
                sublabel={atName(username)}
                onPress={() => change(channelRepository.addAdmin(channelId, id))}
              />
            ))}
          </View>
        </>
      )}
      <Button label={t('common.done')} variant="secondary" onPress={onClose} />
    </Sheet>
  );
}

/** If loading fails, the list stays as it is. */
const showAdmins = (channelId: string, show: (admins: ChannelAdmin[]) => void) =>
  channelRepository.listAdmins(channelId).then(show, () => {});
