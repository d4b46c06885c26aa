/*
 * Derives one name, one deafen flag and one mute flag for the current user, and draws them as a
 * row. A voice state decides both flags while there is one; otherwise the idle preferences do.
 * Presses on the sound buttons leave through toggleDeafen and MicBtn, and the row shows the result
 * once the stores change. The only state kept here is whether the profile popout is open.
 */
import { router } from 'expo-router';
import { use, useState } from 'react';
import { Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { Avatar } from '../kit/Avatar';
import { Hoverable } from '../kit/Hoverable';
import { IconBtn } from '../kit/IconBtn';
import { spacesStyles, useS } from '../kit/tokens';
import { useMemberDisplay } from '../kit/useMemberDisplay';
import { shownStatus } from '../model/space';
import { cannotHear, cannotSpeak } from '../model/voice';
import { useIsHidden, useMyMember, useMyShownStatus, useMyVoice } from '../state/selectors';
import { useSpacesPrefs } from '../state/spacesPrefs';
import { useSpacesStore } from '../state/spacesStore';
import { MicBtn } from '../voice/MicBtn';
import { ProfilePopout } from './ProfilePopout';

/**
 * The person's name, status and sound controls at the bottom of the sidebar. Outside of voice, the
 * controls apply to the next voice channel.
 */
export function UserPanel({ spaceId }: { spaceId?: string | null }) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  // Reading the context directly gives null without a provider, and the inset is then 0. The
  // library's useSafeAreaInsets hook would throw in that case.
  const insetBelow = use(SafeAreaInsetsContext)?.bottom ?? 0;
  const me = useSpacesStore((state) => state.me);
  const isSpeaking = useSpacesStore(({ speaking, me }) => speaking[me?.id ?? '']);
  const toggleDeafen = useSpacesStore((state) => state.toggleDeafen);
  const { idleMute, idleDeaf, customStatus } = useSpacesPrefs();
  const status = useMyShownStatus();
  // While hidden, the custom status is left out and the translated status word is shown instead.
  // An empty custom status falls back to the same word.
  const isHidden = useIsHidden();
  const voice = useMyVoice();
  const nickname = useMyMember(spaceId)?.nickname;
  // The default replaces only an undefined colour, as with any destructuring default.
  const { color = S.text } = useMemberDisplay(spaceId, me?.id);
  const [showsProfile, setShowsProfile] = useState(false);
  // This has to stay below the hooks, because React needs the same hooks in the same order at each
  // render.
  if (!me) return null;

  // An empty nickname also falls back to the display name, which ?? would not do.
  const name = nickname || me.displayName;
  const isDeaf = voice ? cannotHear(voice) : idleDeaf;
  // Being deaf implies being muted: outside of voice, idleDeaf true with idleMute false still
  // gives isMuted true, so both buttons show as off.
  const isMuted = isDeaf || (voice ? cannotSpeak(voice) : idleMute);

  // paddingBottom overrides the panel's general padding of 6 on that side: an inset of 34 gives
  // 40, and no inset gives 6.
  return (
    <View style={[styles.panel, { paddingBottom: insetBelow + 6 }]}>
      <Hoverable
        aria-label={`${t('spaces.profile.open')}, ${name}`}
        onPress={() => setShowsProfile(true)}
        style={styles.person}
      >
        <Avatar
          id={me.id}
          name={name}
          url={me.avatarUrl}
          size={32}
          status={shownStatus(status)}
          speaking={isSpeaking}
        />
        <View style={styles.texts}>
          <Text numberOfLines={1} style={[styles.name, { color }]}>
            {name}
          </Text>
          <Text numberOfLines={1} style={styles.status}>
            {(!isHidden && customStatus) || t(`spaces.profile.status_${status}`)}
          </Text>
        </View>
      </Hoverable>
      <MicBtn isMuted={isMuted} />
      <IconBtn
        name={isDeaf ? 'volume-mute' : 'headset'}
        color={isDeaf ? S.danger : undefined}
        label={t(isDeaf ? 'spaces.voice.undeafen' : 'spaces.voice.deafen')}
        onPress={toggleDeafen}
      />
      <IconBtn
        name="settings-sharp"
        label={t('spaces.rail.settings')}
        onPress={() => router.navigate('/space/preferences')}
      />
      <ProfilePopout visible={showsProfile} onClose={() => setShowsProfile(false)} />
    </View>
  );
}

const useStyles = spacesStyles((S) => ({
  panel: {
    minHeight: 52,
    padding: 6,
    borderTopWidth: 1,
    borderColor: S.border,
    backgroundColor: S.bg1,
    flexDirection: 'row',
    alignItems: 'center',
  },
  person: {
    flex: 1,
    padding: 4,
    borderRadius: 6,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
  },
  texts: { flex: 1 },
  name: { fontSize: 13.5, fontWeight: '600' },
  status: { color: S.text3, fontSize: 11.5 },
}));
