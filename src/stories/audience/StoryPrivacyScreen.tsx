/*
 * Shows the audience choice, the list of people that belongs to it and the muted authors in one
 * scrolling list. Data comes from useStoryAudience, and each press becomes a single PrivacyChange
 * that goes to the stories store through save. The screen keeps no draft: what is checked or
 * selected is read from the store's privacy settings. Unmuting takes a separate path, through
 * setMuted in MutedAuthors.
 */
import { useState } from 'react';
import { FlatList, Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { Button } from '@/ui/Button';
import { Eyebrow } from '@/ui/Eyebrow';
import { Note } from '@/ui/flow/Note';
import { goBackOr } from '@/ui/goBackOr';
import { ChoiceRow } from '@/ui/list/ChoiceRow';
import { NameRow } from '@/ui/list/NameRow';
import { orTell } from '@/ui/orTell';
import { Page } from '@/ui/Page';
import { ScreenHeader } from '@/ui/ScreenHeader';
import { useStoriesStore } from '../storiesStore';
import { AUDIENCES, type PrivacyChange, resolveAudience, type StoryContact } from './audienceRules';
import { useStoryAudience } from './useStoryAudience';

/**
 * Settings for who gets the person's next stories, and whose stories are muted. Each choice applies
 * at once.
 */
export function StoryPrivacyScreen() {
  const t = useT();
  const styles = useStyles();
  const { contacts, contactIds, privacy, ownUserId } = useStoryAudience();
  const setPrivacy = useStoriesStore((state) => state.setPrivacy);
  // A number and not a flag, because a second choice can be made while the first is still being
  // saved.
  const [saves, setSaves] = useState(0);

  const hasList = privacy.audience !== 'contacts';
  // For 'contacts' this also yields exceptUserIds, which has no effect because hasList then
  // empties the list.
  const list = privacy.audience === 'only' ? 'onlyUserIds' : 'exceptUserIds';
  // Based on contactIds, which leaves out contacts known to be unreachable, so it can be lower
  // than the rows suggest. With ten contacts listed, eight of them reachable and three of those
  // excepted, it is 5.
  const count = resolveAudience(contactIds, privacy, ownUserId).length;

  // Passes on one change instead of the whole settings, so that it can be merged with changes from
  // other devices.
  async function save(change: PrivacyChange) {
    // Both updates use the callback form, since the saves captured by this call may be out of date
    // after the await. Two overlapping saves count 0, 1, 2, 1, 0, and the saving label goes away
    // only at the end.
    setSaves((running) => running + 1);
    await orTell('stories.localOnly', setPrivacy(change), t('stories.privacySyncFailed'));
    setSaves((running) => running - 1);
  }

  // A check mark means "gets the story" under 'only' but "is left out" under 'contacts_except'.
  // The press sends the opposite of the current membership. The function reads privacy and is a
  // new prop when that changes, which makes FlatList redraw its rows even if the contacts are the
  // same array.
  const renderItem = ({ item: { id, displayName } }: { item: StoryContact }) => (
    <NameRow
      picture={<Avatar name={displayName} size={40} />}
      name={displayName}
      checked={privacy[list].includes(id)}
      onPress={() => save({ list, userId: id, isIn: !privacy[list].includes(id) })}
    />
  );

  // The data is emptied for 'contacts' instead of dropping the FlatList, because the audience
  // choice and the muted authors are its header and footer and must stay visible.
  return (
    <Page>
      <ScreenHeader
        title={t('stories.privacy')}
        onBack={() => goBackOr('/stories')}
        right={saves > 0 && <Text style={styles.saving}>{t('stories.saving')}</Text>}
      />
      <FlatList
        data={hasList ? contacts : []}
        renderItem={renderItem}
        ListHeaderComponent={
          <>
            <Eyebrow style={styles.section}>{t('stories.whoCanSee')}</Eyebrow>
            <View role="radiogroup" aria-label={t('stories.whoCanSee')}>
              {AUDIENCES.map((audience) => (
                <ChoiceRow
                  key={audience}
                  label={t(`stories.mode_${audience}`)}
                  description={t(`stories.modeHint_${audience}`)}
                  selected={audience === privacy.audience}
                  onPress={() => save({ audience })}
                />
              ))}
            </View>
            <Note icon="lock" style={styles.note}>
              {t('stories.audienceNote', { people: t('groups.people', { count }) })}
            </Note>
            {hasList && (
              <Eyebrow style={styles.section}>
                {t(list === 'onlyUserIds' ? 'stories.shareOnly' : 'stories.hideFrom')}
              </Eyebrow>
            )}
            {hasList && contacts.length === 0 && (
              <Text style={styles.empty}>{t('stories.noContacts')}</Text>
            )}
          </>
        }
        ListFooterComponent={<MutedAuthors userIds={privacy.mutedUserIds} contacts={contacts} />}
        showsVerticalScrollIndicator={false}
        contentContainerStyle={styles.column}
      />
    </Page>
  );
}

/**
 * Takes ids alone, since the settings store no names, and a muted author need not be a contact.
 */
function MutedAuthors({ userIds, contacts }: { userIds: string[]; contacts: StoryContact[] }) {
  const t = useT();
  const styles = useStyles();
  const { c } = useTheme();
  const stories = useStoriesStore((state) => state.stories);
  const setMuted = useStoriesStore((state) => state.setMuted);
  // Tries the contacts first, then the author name on a loaded story. If neither knows the id the
  // result is undefined, and the row shows "?" and the text for an unknown person.
  const nameOf = (userId: string) =>
    contacts.find(({ id }) => id === userId)?.displayName ??
    stories.find(({ authorId }) => authorId === userId)?.authorName;
  // Errors are ignored, because the change already applies on this device and is saved with the
  // next load.
  const unmute = (userId: string) => setMuted(userId, false).catch(() => {});

  return (
    <>
      <Eyebrow style={styles.section}>{t('stories.mutedStories')}</Eyebrow>
      {userIds.length === 0 && <Text style={styles.empty}>{t('stories.mutedHint')}</Text>}
      {userIds.map((userId) => (
        <NameRow
          key={userId}
          picture={<Avatar name={nameOf(userId) || '?'} size={40} />}
          name={nameOf(userId) || t('stories.unknown')}
          nameColor={c.muted}
          right={
            <Button
              label={t('channels.unmute')}
              variant="secondary"
              size="sm"
              onPress={() => unmute(userId)}
            />
          }
        />
      ))}
    </>
  );
}

/**
 * The column is centred and stops growing at 680, which keeps rows readable on wide screens.
 */
const useStyles = makeStyles((_c, type) => ({
  column: { width: '100%', maxWidth: 680, alignSelf: 'center', paddingBottom: 40 },
  saving: { ...type.caption, paddingHorizontal: 12 },
  section: { paddingHorizontal: 20, paddingTop: 22, paddingBottom: 8 },
  note: { marginHorizontal: 16, marginTop: 10 },
  empty: { ...type.caption, paddingHorizontal: 20 },
}));
