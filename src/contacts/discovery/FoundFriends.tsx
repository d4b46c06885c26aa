/*
 * Shows the outcome of a search through the address book: a summary, one row for each friend, and
 * a button to the QR code. The summary and the button are the header and footer of the list, so
 * they scroll with the rows and remain when nobody was found. Each row can start a chat by itself.
 */
import { LegendList } from '@legendapp/list/react-native';
import { router } from 'expo-router';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { Button } from '@/ui/Button';
import { FlowCard } from '@/ui/flow/FlowCard';
import { FlowHeader, type FlowHeaderProps } from '@/ui/flow/FlowHeader';
import { NameRow } from '@/ui/list/NameRow';
import { Rise } from '@/ui/motion/Rise';
import { useIsEntering } from '@/ui/motion/useIsEntering';
import { Page } from '@/ui/Page';
import { useStartChat } from '../useStartChat';
import type { Findings } from './findFriends';
import type { DiscoveredFriend } from './lookupPlan';

/** A separate screen whose list renders only visible rows, because there can be many hundreds. */
export function FoundFriends({
  header,
  findings,
}: {
  /**
   * Passed in by the screen that did the search, so the title and the settings button stay the
   * same when the results take its place.
   */
  header: FlowHeaderProps;
  findings: Findings;
}) {
  const t = useT();
  const styles = useStyles();
  const isEntering = useIsEntering();
  // The two numbers are shown whether or not there are friends, so an empty result still tells how
  // much was checked.
  const { friends, checked, prefixesSent } = findings;
  const count = friends.length;

  // The rows read isEntering from outside the data, so it is passed as extraData too; otherwise
  // rows already drawn could keep its old value.
  return (
    <Page>
      <FlowHeader {...header} />
      <LegendList
        recycleItems={false}
        data={friends}
        keyExtractor={({ userId }) => userId}
        renderItem={({ item, index }) => (
          <Rise index={index} enters={isEntering}>
            <FriendRow friend={item} />
          </Rise>
        )}
        extraData={isEntering}
        showsVerticalScrollIndicator={false}
        ListHeaderComponent={
          <View style={styles.summary}>
            {count > 0 ? (
              <FlowCard icon="users" tone="success" title={t('discovery.found', { count })} />
            ) : (
              <FlowCard icon="search" title={t('discovery.noneTitle')} body={t('discovery.none')} />
            )}
            <Text style={styles.stats}>
              {t('discovery.stats', { checked, prefixes: prefixesSent })}
            </Text>
          </View>
        }
        ListFooterComponent={
          <View style={styles.footer}>
            <Button
              label={t('contacts.myQr')}
              icon="qr"
              variant="secondary"
              onPress={() => router.navigate('/qr')}
            />
          </View>
        }
        contentContainerStyle={styles.column}
        style={styles.list}
      />
    </Page>
  );
}

function FriendRow({ friend }: { friend: DiscoveredFriend }) {
  const t = useT();
  // Called in a component of its own because hooks can't be used inside renderItem.
  const { startChat, startingWith } = useStartChat();
  const { userId, displayName, username, contactNames } = friend;
  // One account can match several entries of the address book. For the names Asha and Asha Work
  // the text receives "Asha, Asha Work".
  const inContacts = t('discovery.inContacts', { names: contactNames.join(', ') });

  // Without a username the detail is just the contact names, with no stray "@" or dot. It may take
  // two lines, as the joined names can be long. The chat is started with the id alone, since a
  // found friend is not a full user record.
  return (
    <View role="group" aria-label={displayName}>
      <NameRow
        picture={<Avatar name={displayName} size={48} />}
        name={displayName}
        detail={username ? `@${username} · ${inContacts}` : inContacts}
        detailLines={2}
        right={
          <Button
            label={t('profile.message')}
            size="sm"
            variant="secondary"
            loading={startingWith === userId}
            onPress={() => startChat({ id: userId })}
          />
        }
        flush
      />
    </View>
  );
}

/**
 * The column is centred and at most 560 wide, while the list itself fills the page, so it can also
 * be scrolled from the empty sides.
 */
const useStyles = makeStyles((_c, type) => ({
  list: { flex: 1 },
  column: { width: '100%', maxWidth: 560, marginLeft: 'auto', marginRight: 'auto', padding: 20 },
  summary: { gap: 16, paddingBottom: 12 },
  stats: { ...type.caption, textAlign: 'center' },
  footer: { paddingTop: 16 },
}));
