import { useTx } from '@/i18n/phrases';
import { ToggleRow } from '@/ui/list/ToggleRow';
import { SettingsCard } from '../SettingsCard';
import { usePrivacySetting } from './usePrivacySetting';

export function NotificationsCard() {
  const tx = useTx();
  const previews = usePrivacySetting('notificationPreviews');
  return (
    <SettingsCard
      title={tx('Notifications')}
      footer={tx('Notifications never include message text.')}
    >
      <ToggleRow
        icon="user"
        label={tx('Show sender name')}
        sublabel={tx('Off: notifications only say "New message".')}
        {...previews}
      />
    </SettingsCard>
  );
}
