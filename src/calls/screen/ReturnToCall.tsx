import { usePathname } from 'expo-router';
import { Text } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import { fadeIn } from '@/ui/motion/entering';
import { startingAfter } from '@/ui/motion/Motion';
import { Pressy } from '@/ui/Pressy';
import { useCallStore } from '../callStore';
import { openCallScreen } from '../placeCall';
import { isCallFinished } from '../rules/callRecord';
import { callClock } from './callStatusText';
import { STAGE } from './stageColours';

/** Over every other screen for as long as a call lasts: nobody forgets an open microphone. */
export function ReturnToCall() {
  const t = useT();
  const styles = useStyles();
  const { top, right } = useSafeAreaInsets();
  const call = useCallStore((state) => state.call);
  const isOnCallScreen = usePathname().startsWith('/call/');
  if (!call || isCallFinished(call.status) || isOnCallScreen) return null;
  return (
    <Pressy
      aria-label={t('call.return')}
      onPress={() => openCallScreen(call.id)}
      // Not in the moment between the start of a call and its screen.
      style={[styles.button, { top: top + 132, right: right + 10 }, fadeIn, startingAfter(300)]}
    >
      <Icon name={call.callType === 'video' ? 'video' : 'phone'} size={18} color={STAGE.white} />
      {call.startedAt !== undefined && <Text style={styles.clock}>{callClock(call.duration)}</Text>}
    </Pressy>
  );
}

const useStyles = makeStyles((_c, type) => ({
  button: {
    position: 'absolute',
    height: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 7,
    paddingHorizontal: 13,
    borderRadius: 22,
    backgroundColor: STAGE.green,
    boxShadow: '0 4px 14px rgba(0,0,0,0.35)',
  },
  clock: { ...type.label, color: STAGE.white, fontVariant: ['tabular-nums'] },
}));
