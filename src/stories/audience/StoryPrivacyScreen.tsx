import { type ReactNode, useState } from 'react';
import { FlatList, Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { Button } from '@/ui/Button';
import { Eyebrow } from '@/ui/Eyebrow';
import { Note } from '@/ui/flow/Note';
import { goBackOr } from '@/ui/goBackOr';
import { Icon } from '@/ui/icons/Icon';
import { orTell } from '@/ui/orTell';
import { Page } from '@/ui/Page';
import { Pressy } from '@/ui/Pressy';
import { ScreenHeader } from '@/ui/ScreenHeader';
import { useStoriesStore } from '../storiesStore';
import { AUDIENCES, type PrivacyChange, resolveAudience, type StoryContact } from './audienceRules';
import { useStoryAudience } from './useStoryAudience';

/** Who gets the person's next stories, and whose stories are muted. Each choice holds at once. */
export function StoryPrivacyScreen() {
  const t = useT();
  const styles = useStyles();
  const { contacts, contactIds, privacy, ownUserId } = useStoryAudience();
  const setPrivacy = useStoriesStore((state) => state.setPrivacy);
  const [saves, setSaves] = useState(0);

  const hasList = privacy.audience !== 'contacts';
  const list = privacy.audience === 'only' ? 'onlyUserIds' : 'exceptUserIds';
  const count = resolveAudience(contactIds, privacy, ownUserId).length;

  async function save(change: PrivacyChange) {
    setSaves((running) => running + 1);
    await orTell('stories.localOnly', setPrivacy(change), t('stories.privacySyncFailed'));
    setSaves((running) => running - 1);
  }

  const renderItem = ({ item: { id, displayName } }: { item: StoryContact }) => (
    <Choice
      role="checkbox"
      label={displayName}
      isChosen={privacy[list].includes(id)}
      onChange={(isIn) => save({ list, userId: id, isIn })}
    >
      <Avatar name={displayName} size={40} />
      <Text numberOfLines={1} style={[styles.name, styles.texts]}>
        {displayName}
      </Text>
    </Choice>
  );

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
                <Choice
                  key={audience}
                  role="radio"
                  label={t(`stories.mode_${audience}`)}
                  isChosen={audience === privacy.audience}
                  onChange={() => save({ audience })}
                >
                  <View style={styles.texts}>
                    <Text style={styles.name}>{t(`stories.mode_${audience}`)}</Text>
                    <Text style={styles.hint}>{t(`stories.modeHint_${audience}`)}</Text>
                  </View>
                </Choice>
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

interface ChoiceProps {
  role: 'radio' | 'checkbox';
  label: string;
  isChosen: boolean;
  onChange: (isChosen: boolean) => void;
  children: ReactNode;
}

function Choice({ role, label, isChosen, onChange, children }: ChoiceProps) {
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <Pressy
      role={role}
      aria-label={label}
      aria-checked={isChosen}
      onPress={() => onChange(!isChosen)}
      scaleTo={0.985}
      hoverStyle={styles.hovered}
      style={styles.row}
    >
      {children}
      <View style={[styles.mark, role === 'radio' && styles.round, isChosen && styles.chosen]}>
        {isChosen && <Icon name="check" size={15} strokeWidth={2.6} color={c.onAccent} />}
      </View>
    </Pressy>
  );
}

function MutedAuthors({ userIds, contacts }: { userIds: string[]; contacts: StoryContact[] }) {
  const t = useT();
  const styles = useStyles();
  const stories = useStoriesStore((state) => state.stories);
  const setMuted = useStoriesStore((state) => state.setMuted);
  const nameOf = (userId: string) =>
    contacts.find(({ id }) => id === userId)?.displayName ??
    stories.find(({ authorId }) => authorId === userId)?.authorName;
  // It holds on this device, and is saved with the next load.
  const unmute = (userId: string) => setMuted(userId, false).catch(() => {});

  return (
    <>
      <Eyebrow style={styles.section}>{t('stories.mutedStories')}</Eyebrow>
      {userIds.length === 0 && <Text style={styles.empty}>{t('stories.mutedHint')}</Text>}
      {userIds.map((userId) => (
        <View key={userId} style={styles.row}>
          <Avatar name={nameOf(userId) || '?'} size={40} />
          <Text numberOfLines={1} style={[styles.name, styles.texts, styles.muted]}>
            {nameOf(userId) || t('stories.unknown')}
          </Text>
          <Button
            label={t('channels.unmute')}
            variant="secondary"
            size="sm"
            onPress={() => unmute(userId)}
          />
        </View>
      ))}
    </>
  );
}

const useStyles = makeStyles((c, type, f) => ({
  column: { width: '100%', maxWidth: 680, alignSelf: 'center', paddingBottom: 40 },
  saving: { ...type.caption, paddingHorizontal: 12 },
  section: { paddingHorizontal: 20, paddingTop: 22, paddingBottom: 8 },
  note: { marginHorizontal: 16, marginTop: 10 },
  empty: { ...type.caption, paddingHorizontal: 20 },
  row: {
    minHeight: 58,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 13,
    marginHorizontal: 8,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: 16,
    outlineOffset: -2,
  },
  hovered: { backgroundColor: c.tint },
  texts: { flex: 1, minWidth: 0 },
  name: { ...type.body, fontFamily: f.medium },
  hint: type.caption,
  muted: { color: c.muted },
  mark: {
    width: 24,
    height: 24,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 8,
    borderWidth: 1.5,
    borderColor: c.line3,
  },
  round: { borderRadius: 12 },
  chosen: { borderColor: c.accent, backgroundColor: c.accent },
}));
