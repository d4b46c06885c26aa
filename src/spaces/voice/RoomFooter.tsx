/*
 * Frames the controls at the bottom of a voice room, with an optional sound notice and caption
 * above them. The controls themselves come from the caller as children.
 */
import { type ReactNode, use } from 'react';
import { Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { spacesStyles } from '../kit/tokens';
import { useSpacesStore } from '../state/spacesStore';

interface RoomFooterProps {
  /** Whether the person is in this room. They then also see notices about its sound. */
  isConnected: boolean;
  caption?: string;
  children: ReactNode;
}

export function RoomFooter({ isConnected, caption, children }: RoomFooterProps) {
  const styles = useStyles();
  // Read from the context directly, so a missing provider gives 0 here. An inset of 34 makes a
  // bottom padding of 50.
  const insetBelow = use(SafeAreaInsetsContext)?.bottom ?? 0;
  // Gives false while not connected, so a notice about another room is not shown here.
  const notice = useSpacesStore((state) => isConnected && state.voiceNotice);

  return (
    <View style={[styles.footer, { paddingBottom: insetBelow + 16 }]}>
      {notice ? <Text style={[styles.caption, styles.notice]}>{notice}</Text> : null}
      {caption ? <Text style={styles.caption}>{caption}</Text> : null}
      <View style={styles.controls}>{children}</View>
    </View>
  );
}

const useStyles = spacesStyles((S) => ({
  footer: { paddingHorizontal: 12, paddingTop: 12, gap: 12 },
  caption: { color: S.text2, fontSize: 13.5, textAlign: 'center' },
  notice: { color: S.warning, fontSize: 12.5 },
  controls: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
  },
}));
