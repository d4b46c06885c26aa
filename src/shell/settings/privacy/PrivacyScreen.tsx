/*
 * Lays out the privacy settings as cards, each bound to the settings store through
 * `usePrivacySetting`. On mount it asks for the settings to be loaded; the rows show what the
 * store holds meanwhile and follow it when it changes. A press goes to the hook's `onChange`, and
 * the new value comes back through the store, not from the row. The cards for notifications and
 * the app lock look after their own state.
 */
import { useEffect } from 'react';
import { useAuthStore } from '@/core/auth/authStore';
import { DEFAULT_DISAPPEARING_OPTIONS, LAST_SEEN_OPTIONS } from '@/core/settings/privacyRules';
import { loadPrivacySettings } from '@/core/settings/privacyService';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { FlowScreen } from '@/ui/flow/FlowScreen';
import { Note } from '@/ui/flow/Note';
import { goBackOr } from '@/ui/goBackOr';
import { ChoiceRow } from '@/ui/list/ChoiceRow';
import { ToggleRow } from '@/ui/list/ToggleRow';
import { SettingsCard } from '../SettingsCard';
import { AppLockCard } from './AppLockCard';
import { NotificationsCard } from './NotificationsCard';
import { usePrivacySetting } from './usePrivacySetting';

export function PrivacyScreen() {
  const t = useT();
  const tx = useTx();
  // Only adds the note at the top. The rows below are wired the same way for a demo and for an
  // account.
  const isDemo = useAuthStore((state) => state.isDemo);
  // Each call has its own busy state, so saving one setting leaves the other switches usable.
  const readReceipts = usePrivacySetting('readReceipts');
  const typingIndicators = usePrivacySetting('typingIndicators');
  // Holds a number of seconds, which is compared with the `seconds` of each option. If the stored
  // number is not among the options, no row is selected.
  const timer = usePrivacySetting('defaultDisappearingSeconds');
  const lastSeen = usePrivacySetting('lastSeen');
  const showOnline = usePrivacySetting('showOnline');

  // `void` drops the promise, because React takes whatever an effect returns for its cleanup
  // function. The empty list makes this run on mount, not after each change of a setting.
  useEffect(() => void loadPrivacySettings(), []);

  // Toggle rows take the hook's value, busy state and handler by spreading. Choice rows can't,
  // because each stands for one option: it compares that option with the value and passes it on
  // when pressed.
  return (
    <FlowScreen wide title={tx('Privacy')} onBack={() => goBackOr('/(tabs)/settings')}>
      {isDemo && <Note>{tx('Demo account: settings are kept on this device only.')}</Note>}
      <SettingsCard title={tx('Messages')}>
        <ToggleRow
          icon="checks"
          label={tx('Read receipts')}
          sublabel={tx(
            "Off: others only see that your messages were delivered, and you won't see when they read yours.",
          )}
          {...readReceipts}
        />
        <ToggleRow
          icon="edit"
          label={tx('Typing indicators')}
          sublabel={tx('Off: nobody sees when you are typing.')}
          {...typingIndicators}
        />
      </SettingsCard>
      <SettingsCard
        title={tx('Default message timer')}
        footer={tx('New chats you start will have disappearing messages set to this timer.')}
        dense
      >
        {DEFAULT_DISAPPEARING_OPTIONS.map(({ seconds, text }) => (
          <ChoiceRow
            key={seconds}
            label={t(text)}
            selected={seconds === timer.value}
            onPress={() => timer.onChange(seconds)}
          />
        ))}
      </SettingsCard>
      <SettingsCard title={tx('Last seen')} dense>
        {LAST_SEEN_OPTIONS.map(({ value, label, description }) => (
          <ChoiceRow
            key={value}
            label={tx(label)}
            description={tx(description)}
            selected={value === lastSeen.value}
            onPress={() => lastSeen.onChange(value)}
          />
        ))}
      </SettingsCard>
      <SettingsCard title={tx('Online')} footer={t('settings.onlineInSpaces')}>
        <ToggleRow
          icon="eye"
          label={tx("Show when I'm online")}
          sublabel={tx(
            "Only people you chat with can see it. Off: you won't see when others are online either.",
          )}
          {...showOnline}
        />
      </SettingsCard>
      <NotificationsCard />
      <AppLockCard />
    </FlowScreen>
  );
}
