/*
 * Lists the ways to link a device or move history, and opens the route of the one that is pressed.
 * A demo account gets a note in place of the list, but the note about keys is shown to both.
 */
import { router } from 'expo-router';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { FlowScreen } from '@/ui/flow/FlowScreen';
import { ListCard } from '@/ui/flow/ListCard';
import { Note } from '@/ui/flow/Note';
import { Row } from '@/ui/list/Row';
import { Rise } from '@/ui/motion/Rise';

/**
 * The name is also part of the translation keys: 'link' reads `devices.linkTitle` and
 * `devices.linkBody`. A new entry therefore needs both texts. `expect` tells the scanner which
 * kind of code to accept.
 */
const ENTRIES = [
  { name: 'link', icon: 'laptop', address: '/qr/scan?expect=link' },
  { name: 'send', icon: 'arrowOut', address: '/qr/scan?expect=transfer' },
  { name: 'receive', icon: 'arrowIn', address: '/devices/receive-transfer' },
] as const;

export function DevicesHubScreen() {
  const t = useT();
  const isDemo = useAuthStore((state) => state.isDemo);
  return (
    <FlowScreen title={t('settings.transfer')}>
      {isDemo ? (
        <Note>{t('devices.demo')}</Note>
      ) : (
        ENTRIES.map(({ name, icon, address }, index) => (
          <Rise key={name} index={index}>
            <ListCard>
              <Row
                icon={icon}
                label={t(`devices.${name}Title`)}
                sublabel={t(`devices.${name}Body`)}
                onPress={() => router.navigate(address)}
              />
            </ListCard>
          </Rise>
        ))
      )}
      <Note icon="key">{t('devices.keysNote')}</Note>
    </FlowScreen>
  );
}
