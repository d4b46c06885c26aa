/*
 * Shows a bar that leads back to the running call. ReturnToCall decides whether the bar is due,
 * from the call in the store, the current path and a short delay after a new call. Bar draws it
 * and reserves its height through useRoomAtTop, so that the screens below make room.
 */
import { usePathname } from 'expo-router';
import { useEffect, useState } from 'react';
import { Text } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import { fadeIn } from '@/ui/motion/entering';
import { Pressy } from '@/ui/Pressy';
import { useRoomAtTop } from '@/ui/RoomAtTop';
import { type ActiveCall, useCallStore } from '../callStore';
import { openCallScreen } from '../placeCall';
import { isCallFinished } from '../rules/callRecord';
import { callClock } from './callStatusText';
import { STAGE } from './stageColours';

/**
 * The bar's style, the reserved room and the offset below all use this value and have to agree.
 */
const HEIGHT = 32;
/** Time between the start of a call and the opening of its screen. */
const OPENING_MS = 300;

/**
 * A bar above all other screens during a call, so that nobody forgets that their microphone is on.
 */
export function ReturnToCall() {
  const call = useCallStore((state) => state.call);
  const isOnCallScreen = usePathname().startsWith('/call/');
  // The id of the last call whose opening time has passed. A new call has a different id, so the
  // bar is hidden at once, without a reset, until the timer below catches up.
  const [openedId, setOpenedId] = useState<string>();
  const id = call?.id;

  useEffect(() => {
    const timer = setTimeout(() => setOpenedId(id), OPENING_MS);
    return () => clearTimeout(timer);
  }, [id]);

  // The check for a missing call is needed besides the ids: without a call, both can be undefined
  // and therefore equal.
  if (!call || id !== openedId || isCallFinished(call.status) || isOnCallScreen) return null;
  return <Bar call={call} />;
}

/**
 * A component of its own, so that room is reserved only while the bar is mounted. A hook can't be
 * called conditionally in ReturnToCall.
 */
function Bar({ call }: { call: ActiveCall }) {
  const t = useT();
  const styles = useStyles();
  // Includes the height of the bar itself.
  const { top } = useSafeAreaInsets();
  useRoomAtTop('call', HEIGHT);
  // With a device inset of 47, `top` is 47 + 32 = 79, and the bar is placed at 79 - 32 = 47.
  // Math.max keeps it on the screen if the inset is still smaller than the bar.
  return (
    <Pressy
      aria-label={t('call.return')}
      onPress={() => openCallScreen(call.id)}
      scaleTo={1}
      hitSlop={{ bottom: 6 }}
      style={[styles.bar, { top: Math.max(0, top - HEIGHT) }, fadeIn]}
    >
      <Icon name={call.callType === 'video' ? 'video' : 'phone'} size={15} color={STAGE.white} />
      <Text numberOfLines={1} style={styles.text}>
        {t('call.return')}
      </Text>
      {call.startedAt !== undefined && <Text style={styles.text}>{callClock(call.duration)}</Text>}
    </Pressy>
  );
}

const useStyles = makeStyles((_c, type) => ({
  bar: {
    position: 'absolute',
    left: 0,
    right: 0,
    height: HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    paddingHorizontal: 16,
    backgroundColor: STAGE.green,
  },
  text: { ...type.label, flexShrink: 1, color: STAGE.white, fontVariant: ['tabular-nums'] },
}));
