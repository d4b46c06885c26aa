/*
 * Puts a profile together from the id in the route. useProfile loads the person and their verified
 * and blocked states, the chats store supplies the direct chat, and the hero and panels get both
 * as props. A spinner is shown until the profile is there. A change of the blocked state in
 * PrivacyPanel comes back through setBlocked and so also reaches the pill in ProfileHero.
 */
import { useLocalSearchParams } from 'expo-router';
import { View } from 'react-native';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { t as translate, useT } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { goBackOr } from '@/ui/goBackOr';
import { IconButton } from '@/ui/IconButton';
import { Page } from '@/ui/Page';
import { ScrollArea } from '@/ui/ScrollArea';
import { Spinner } from '@/ui/Spinner';
import { useLayout } from '@/ui/useLayout';
import { shareOrCopy } from '../shareOrCopy';
import { EncryptionPanel } from './EncryptionPanel';
import { PrivacyPanel } from './PrivacyPanel';
import { ProfileHero } from './ProfileHero';
import { useProfile } from './useProfile';

/** Shows a person's profile, with buttons to reach, verify, block and report them. */
export function ProfileScreen() {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { isWide } = useLayout();
  const { id } = useLocalSearchParams<'/profile/[id]'>();
  const { profile, setBlocked } = useProfile(id);
  // Undefined if there is no direct chat with this person. The chat serves twice: its copy of the
  // person fills in when the lookup fails, and its id goes with a report.
  const chat = useChatsStore(({ conversations }) =>
    conversations.find(({ otherUser }) => otherUser?.id === id),
  );
  // The loaded person comes first, then the one stored with the chat, then a placeholder in which
  // only the id is real. So a failed lookup still leaves a usable screen. The empty username hides
  // the share button.
  const person: UserSummary = profile?.person ??
    chat?.otherUser ?? {
      id,
      username: '',
      displayName: t('profile.contact'),
      avatarReference: null,
      about: null,
    };

  return (
    <Page>
      <View style={styles.topBar}>
        <IconButton
          icon="back"
          label={t('common.back')}
          onPress={() => goBackOr('/(tabs)/chats')}
        />
        {!!person.username && (
          <IconButton icon="share" label={t('profile.share')} onPress={() => share(person)} />
        )}
      </View>
      {profile ? (
        <ScrollArea contentContainerStyle={[styles.content, isWide && styles.columns]}>
          <View style={isWide && styles.heroColumn}>
            <ProfileHero person={person} verified={profile.verified} blocked={profile.blocked} />
          </View>
          <View style={[styles.panels, isWide && styles.panelColumn]}>
            <EncryptionPanel person={person} verified={profile.verified} />
            <PrivacyPanel
              person={person}
              conversationId={chat?.id}
              blocked={profile.blocked}
              onBlockedChange={setBlocked}
            />
          </View>
        </ScrollArea>
      ) : (
        <Spinner size="large" color={c.accent} style={styles.waiting} />
      )}
    </Page>
  );
}

/**
 * Runs outside of rendering, so it uses translate and not the hook.
 */
async function share({ displayName, username }: UserSummary): Promise<void> {
  const message = translate('profile.shareText', { name: displayName, username });
  const copied = { title: translate('settings.keys.copied'), body: message };
  await shareOrCopy(translate('profile.share'), message, copied);
}

/**
 * Side by side, the columns need at least 380 + 420 + 24 = 824, plus 56 of padding. With less
 * width, flexWrap puts the panels below the hero.
 */
const useStyles = makeStyles(() => ({
  topBar: { flexDirection: 'row', justifyContent: 'space-between', padding: 8 },
  waiting: { flex: 1 },
  content: {
    width: '100%',
    maxWidth: 1180,
    alignSelf: 'center',
    gap: 22,
    paddingHorizontal: 16,
    paddingBottom: 40,
  },
  columns: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'flex-start',
    gap: 24,
    paddingHorizontal: 28,
  },
  heroColumn: { flex: 1, minWidth: 380 },
  panels: { gap: 16 },
  panelColumn: { flex: 1.2, minWidth: 420 },
}));
