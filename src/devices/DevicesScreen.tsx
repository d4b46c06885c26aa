/*
 * Shows the devices of the account, with buttons that log out one device or all others. The outer
 * screen decides between a note for demo accounts and the real list. The list takes its data and
 * actions from `useDevices`, and keeps no state of its own.
 */
import dayjs from 'dayjs';
import { router } from 'expo-router';
import { useAuthStore } from '@/core/auth/authStore';
import { useTx } from '@/i18n/phrases';
import { useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { FlowScreen } from '@/ui/flow/FlowScreen';
import { ListCard } from '@/ui/flow/ListCard';
import { Note } from '@/ui/flow/Note';
import { Row } from '@/ui/list/Row';
import { Spinner } from '@/ui/Spinner';
import { useDevices } from './useDevices';

export function DevicesScreen() {
  const tx = useTx();
  const isDemo = useAuthStore((state) => state.isDemo);
  return (
    <FlowScreen title={tx('Linked devices')} wide>
      {isDemo ? <Note icon="star">{tx('Linked devices need a real account.')}</Note> : <Devices />}
    </FlowScreen>
  );
}

/**
 * A component of its own, so that `useDevices` runs only for a real account. A hook can't be
 * called under a condition inside `DevicesScreen`.
 */
function Devices() {
  const tx = useTx();
  const { c } = useTheme();
  // `busy` is the id of one device or the word 'others', so only the button that was pressed shows
  // that it is loading.
  const { devices, unlistedKeys, ownId, busy, logOut, logOutOthers } = useDevices();
  // Only a missing list shows the spinner. An empty array passes, and then the card is left out
  // unless there are unlisted keys, while the buttons below it remain.
  if (!devices) return <Spinner color={c.accent} />;
  return (
    <>
      {devices.length + unlistedKeys.length > 0 && (
        <ListCard>
          {devices.map((device) => {
            // A device without a label gets an empty name, which matches none of the words for the
            // icon and so shows a phone. A label such as 'Web' shows a laptop, because the test
            // ignores case.
            const name = device.deviceLabel ?? '';
            return (
              <Row
                key={device.id}
                icon={/web|desktop|browser/i.test(name) ? 'laptop' : 'smartphone'}
                label={device.id === ownId ? tx('{{name}} (this device)', { name }) : name}
                sublabel={tx('Linked {{added}} · active {{active}}', {
                  added: dayjs(device.createdAt).format('D MMM YYYY'),
                  active: dayjs(device.lastSeenAt).format('D MMM, HH:mm'),
                })}
                right={
                  <Button
                    label={tx('Log out')}
                    spokenLabel={tx('Log out {{name}}', { name })}
                    variant="dangerSoft"
                    size="sm"
                    loading={busy === device.id}
                    onPress={() => logOut(device)}
                  />
                }
              />
            );
          })}
          {unlistedKeys.map((key) => (
            <Row
              key={key}
              icon="smartphone"
              label={tx('Unknown device')}
              sublabel={tx('It counts in your safety numbers, but can’t be logged out here.')}
            />
          ))}
        </ListCard>
      )}
      {/* Also ends sign-ins without a device, which are not in the list. */}
      <Button
        label={tx('Log out all other devices')}
        icon="logout"
        variant="danger"
        loading={busy === 'others'}
        onPress={logOutOthers}
      />
      <Button
        label={tx('Link a device')}
        icon="qr"
        variant="secondary"
        onPress={() => router.navigate('/devices')}
      />
      <Note icon="key">
        {tx(
          'Each device has its own keys; messages are encrypted separately for every linked device. A logged-out device no longer receives new messages or notifications.',
        )}
      </Note>
    </>
  );
}
