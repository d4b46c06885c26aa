/*
 * Holds the sections for the account, privacy and notifications. The first two consist largely of
 * rows that lead to the app's general settings, because only some of the options belong to the
 * spaces. Options that do belong here go through Toggle and Choice, which read and store the
 * preference by name.
 */
import { router } from 'expo-router';
import { useT } from '@/i18n/translate';
import { AccountCard } from './AccountCard';
import { Choice, Group, LinkRow, Note, Toggle } from './controls';

/**
 * Pushes the route, so going back returns to these preferences. The navigation of the preferences
 * screen uses the same function for its own link.
 */
export const openAppSettings = () => router.push('/(tabs)/settings');
const openDevices = () => router.push('/settings/devices');

/**
 * The edit button of the card and the first row open the same place, the general settings. Nothing
 * about the profile is edited in this section.
 */
export function Account() {
  const t = useT();
  return (
    <>
      <AccountCard onEdit={openAppSettings} />
      <Note>{t('spaces.pref.profileNote')}</Note>
      <Group title={t('spaces.pref.haluAccount')}>
        <LinkRow
          icon="user"
          label={t('spaces.pref.profileTheme')}
          hint={t('spaces.pref.openHalu')}
          onPress={openAppSettings}
        />
        <LinkRow
          icon="devices"
          label={t('spaces.pref.devices')}
          hint={t('spaces.pref.devicesHint')}
          onPress={openDevices}
        />
      </Group>
    </>
  );
}

/**
 * Only the typing switch is a preference of the spaces. The rows below it just navigate and store
 * nothing.
 */
export function Privacy() {
  const t = useT();
  return (
    <>
      <Group title={t('spaces.pref.activity')}>
        <Toggle pref="sendTyping" text="sendTyping" />
      </Group>
      <Group title={t('spaces.pref.encryption')} note={t('spaces.pref.encryptionNote')}>
        <LinkRow
          icon="lock"
          label={t('spaces.pref.haluPrivacy')}
          hint={t('spaces.pref.haluPrivacyHint')}
          onPress={() => router.push('/settings/privacy')}
        />
        <LinkRow
          icon="devices"
          label={t('spaces.pref.linkedDevices')}
          hint={t('spaces.pref.linkedDevicesHint')}
          onPress={openDevices}
        />
      </Group>
    </>
  );
}

/**
 * The choice holds one of three values, whereas the two switches under it are separate booleans.
 * Changing one of these preferences doesn't touch the others.
 */
export function Notifications() {
  const t = useT();
  return (
    <>
      <Group title={t('spaces.pref.newSpaces')}>
        <Choice
          pref="defaultNotify"
          title={t('spaces.pref.defaultNotif')}
          description={t('spaces.pref.defaultNotifDesc')}
          options={[
            { value: 'all', label: t('spaces.pref.allMessages') },
            { value: 'mentions', label: t('spaces.pref.onlyMentions') },
            { value: 'nothing', label: t('spaces.pref.nothing') },
          ]}
        />
      </Group>
      <Group title={t('spaces.pref.mentions')}>
        <Toggle pref="suppressEveryone" text="suppressEveryone" />
        <Toggle pref="suppressRoles" text="suppressRoles" />
      </Group>
    </>
  );
}
