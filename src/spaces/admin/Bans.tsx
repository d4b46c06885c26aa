/*
 * Lists the bans of a space and lets them be lifted. Names come from the users in the store, while
 * the bans themselves are loaded for this page.
 */
import dayjs from 'dayjs';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { Avatar } from '../kit/Avatar';
import { Button } from '../kit/Button';
import type { SpaceBan } from '../model/moderation';
import type { Space } from '../model/space';
import { useSpacesStore } from '../state/spacesStore';
import { run } from './adminActions';
import { useAdminStyles } from './adminStyles';
import { ListPage } from './SectionPage';
import { useLoadedList } from './useLoadedList';

export function Bans({ space }: { space: Space }) {
  const t = useT();
  const styles = useAdminStyles();
  const users = useSpacesStore((state) => state.users);
  const [bans, reload] = useLoadedList('listBans', space.id);
  // Loads the list again after the call instead of removing the row here, so the rows and the
  // count come from the same source.
  const lift = (userId: string) =>
    run((backend) => backend.unbanMember(space.id, userId), t('spaces.set.banRevoked')).then(
      reload,
    );

  // A banned user may be absent from the store or have an empty name. The row then shows the id,
  // so that it can still be told apart.
  const renderRow = ({ userId, reason, createdAt }: SpaceBan) => (
    <View style={styles.row}>
      <Avatar id={userId} name={users[userId]?.displayName || '?'} size={32} />
      <View style={styles.fill}>
        <Text numberOfLines={1} style={styles.name}>
          {users[userId]?.displayName || userId}
        </Text>
        <Text style={styles.muted}>
          {reason || t('spaces.set.noReason')} · {dayjs(createdAt).format('MMM D, YYYY')}
        </Text>
      </View>
      <Button
        title={t('spaces.set.revokeBan')}
        kind="secondary"
        small
        onPress={() => lift(userId)}
      />
    </View>
  );

  // Before the bans are there, the list is empty but has neither a count nor the text for no bans.
  return (
    <ListPage items={bans ?? []} keyOf={({ userId }) => userId} renderRow={renderRow}>
      <Text role="heading" style={styles.heading}>
        {t('spaces.set.bans') + (bans ? ` · ${bans.length}` : '')}
      </Text>
      {bans?.length === 0 && <Text style={styles.muted}>{t('spaces.set.noBans')}</Text>}
    </ListPage>
  );
}
