/*
 * Holds the settings that the options sheet shows for a chat: the timer for disappearing messages,
 * screen protection, the members of a group and muting. The controls keep no state of their own.
 * They read the current value from a store or hook by conversation id, and a press hands the
 * change to an action wrapped in orTell with the key of a failure message. Setting gives them all
 * the same heading, hint and spacing.
 */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { DISAPPEARING_OPTIONS, timerLabel } from '@/core/settings/disappearingTimer';
import { useScreenProtectionStore } from '@/core/settings/screenProtection';
import type { ConversationMember } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { screenProtectionSupported } from '@/platform/system/screenCapture';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { Chip } from '@/ui/Chip';
import { Icon, type IconName } from '@/ui/icons/Icon';
import { orTell } from '@/ui/orTell';
import { Toggle } from '@/ui/Toggle';
import { type MuteChoice as Choice, MUTE_OPTIONS, muteText } from '../muteRules';
import { useConversationMute } from '../muteStore';

/** Settings in the sheet with a chat's options. They apply at once, while the sheet stays open. */

export function TimerChoice({ conversationId }: { conversationId: string }) {
  const t = useT();
  const styles = useStyles();
  // A chat that is not in the store, or has no timer, counts as 0 seconds. A chip is active only
  // if its seconds equal the timer exactly, so a timer of 90 with no option of 90 would leave all
  // chips inactive.
  const timer = useMessagesStore(({ chats }) => chats[conversationId]?.timerSeconds) ?? 0;
  const setTimer = useMessagesStore((state) => state.setTimer);
  return (
    <Setting icon="timer" title={t('thread.disappearing')} hint={t('thread.disappearingHint')}>
      <View style={styles.chips}>
        {DISAPPEARING_OPTIONS.map(({ seconds }) => (
          <Chip
            key={seconds}
            label={timerLabel(t, seconds)}
            active={seconds === timer}
            onPress={() => orTell('thread.timerFailed', setTimer(conversationId, seconds))}
          />
        ))}
      </View>
    </Setting>
  );
}

export function ScreenProtectionSwitch({ conversationId }: { conversationId: string }) {
  const t = useT();
  // Read from the screen protection store but changed through the messages store, so the switch
  // moves when the change reaches the first one. A chat without an entry counts as off.
  const isOn = useScreenProtectionStore(({ chats }) => chats[conversationId] === true);
  const setScreenProtection = useMessagesStore((state) => state.setScreenProtection);
  return (
    <Setting
      icon="shield"
      title={t('thread.screenProtection')}
      right={
        <Toggle
          label={t('thread.screenProtection')}
          value={isOn}
          onValueChange={(on) =>
            orTell('thread.screenProtectionFailed', setScreenProtection(conversationId, on))
          }
        />
      }
      hint={t(
        screenProtectionSupported()
          ? 'thread.screenProtectionHint'
          : 'thread.screenProtectionBrowser',
      )}
    />
  );
}

/**
 * Lists the members in the order given. The person's own row says "you", though its avatar still
 * uses the display name. A role other than "member" is looked up as thread.role_ plus the role, so
 * a new role needs a translation under that key.
 */
export function GroupMembers({ members }: { members: ConversationMember[] }) {
  const t = useT();
  const styles = useStyles();
  // Undefined without a signed-in user. Then no row matches, and everyone appears by name.
  const userId = useAuthStore(({ user }) => user?.id);
  return (
    <Setting icon="users" title={t('thread.groupInfo')}>
      {members.map(({ id, displayName, role }) => (
        <View key={id} style={styles.member}>
          <Avatar name={displayName} size={34} />
          <Text numberOfLines={1} style={styles.name}>
            {id === userId ? t('common.you') : displayName}
          </Text>
          {role !== 'member' && <Text style={styles.hint}>{t(`thread.role_${role}`)}</Text>}
        </View>
      ))}
    </Setting>
  );
}

/**
 * Only the "off" chip can be active. While the chat is muted, the text beside the title tells the
 * state instead, because the hook gives an end time and not the option that was chosen.
 */
export function MuteChoice({ conversationId }: { conversationId: string }) {
  const t = useT();
  const styles = useStyles();
  const { mutedUntil, isMuted, mute } = useConversationMute(conversationId);
  const choose = (choice: Choice) => orTell('thread.muteFailed', mute(choice));
  return (
    <Setting
      icon={isMuted ? 'bellOff' : 'bell'}
      title={t('thread.muteTitle')}
      right={isMuted && <Text style={styles.hint}>{muteText(t, mutedUntil)}</Text>}
      hint={t('thread.muteHint')}
    >
      <View style={styles.chips}>
        <Chip label={t('mute.off')} active={!isMuted} onPress={() => choose('off')} />
        {MUTE_OPTIONS.map(({ value }) => (
          <Chip key={value} label={t(`mute.${value}`)} onPress={() => choose(value)} />
        ))}
      </View>
    </Setting>
  );
}

interface SettingProps {
  icon: IconName;
  title: string;
  /** Shown beside the title. */
  right?: ReactNode;
  hint?: string;
  children?: ReactNode;
}

/**
 * The title takes the free width and so pushes the right part to the edge. The hint comes before
 * the children, and a false value for the right part renders nothing.
 */
function Setting({ icon, title, right, hint, children }: SettingProps) {
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <View style={styles.setting}>
      <View style={styles.heading}>
        <Icon name={icon} size={18} color={c.accentText} />
        <Text role="heading" style={styles.title}>
          {title}
        </Text>
        {right}
      </View>
      {hint && <Text style={styles.hint}>{hint}</Text>}
      {children}
    </View>
  );
}

/**
 * The hint style also serves the role of a member and the mute text.
 */
const useStyles = makeStyles((_c, type, f) => ({
  setting: { gap: 8, paddingHorizontal: 6, paddingVertical: 4 },
  heading: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  title: { ...type.body, flex: 1, fontFamily: f.medium },
  hint: type.caption,
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  member: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  name: { ...type.body, flex: 1 },
}));
