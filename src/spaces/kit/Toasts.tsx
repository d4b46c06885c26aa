import { useIsFocused } from 'expo-router';
import { use, useEffect, useId } from 'react';
import { Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { create } from 'zustand';
import { fadeIn } from '@/ui/motion/entering';
import { MotionPressable } from '@/ui/motion/Motion';
import { useSpacesStore } from '../state/spacesStore';
import { Ico } from './Ico';
import { glass, spacesStyles, useS } from './tokens';

/** The screens and sheets that can show toasts, newest last, and whether each one is in front. */
const usePlaces = create<Map<string, boolean>>()(() => new Map());

/** Every screen and sheet can contain this component, but only the topmost one shows the toasts. */
export function Toasts() {
  const S = useS();
  const styles = useStyles();
  const toasts = useSpacesStore((state) => state.toasts);
  const dismissToast = useSpacesStore((state) => state.dismissToast);
  const top = (use(SafeAreaInsetsContext)?.top ?? 0) + 10;
  const isOnTop = useIsOnTop();

  if (!isOnTop || toasts.length === 0) return null;
  const looks = {
    error: { icon: 'alert-circle', color: S.danger, borderColor: S.danger },
    success: { icon: 'checkmark-circle', color: S.success, borderColor: S.successLine },
    info: { icon: 'information-circle', color: S.accentLight, borderColor: S.border },
  } as const;

  return (
    <View style={[styles.column, { top }]}>
      {toasts.map(({ id, kind, text }) => (
        <MotionPressable
          key={id}
          role="alert"
          aria-live="assertive"
          onPress={() => dismissToast(id)}
          style={[styles.toast, { borderColor: looks[kind].borderColor }, fadeIn]}
        >
          <Ico name={looks[kind].icon} size={18} color={looks[kind].color} />
          <Text style={styles.text}>{text}</Text>
        </MotionPressable>
      ))}
    </View>
  );
}

/**
 * The newest place is not always in front, because the tabs can return to the top while a newer
 * screen stays mounted.
 */
function useIsOnTop(): boolean {
  const place = useId();
  const isInFront = useIsFocused();

  useEffect(() => {
    usePlaces.setState((places) => new Map(places).set(place, isInFront), true);
  }, [place, isInFront]);
  useEffect(
    () => () =>
      usePlaces.setState((places) => new Map([...places].filter(([id]) => id !== place)), true),
    [place],
  );

  return usePlaces((places) => [...places].findLast(([, isInFront]) => isInFront)?.[0] === place);
}

const useStyles = spacesStyles((S) => ({
  column: {
    position: 'absolute',
    left: 16,
    right: 16,
    zIndex: 1000,
    alignItems: 'center',
    gap: 8,
    pointerEvents: 'box-none',
  },
  toast: {
    maxWidth: 480,
    paddingHorizontal: 14,
    paddingVertical: 10,
    borderRadius: 8,
    borderWidth: 1,
    backgroundColor: S.card,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    ...glass.lift,
  },
  text: { flexShrink: 1, color: S.text, fontSize: 14, fontWeight: '500' },
}));
