import { type ReactNode, use } from 'react';
import { Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { makeStyles } from '@/theme/ThemeProvider';
import { Motion } from '@/theme/tokens';
import { fadeIn, riseIn, slideUp, zoomIn } from './motion/entering';
import { lasting, MotionView } from './motion/Motion';
import { ScrollArea } from './ScrollArea';
import { SheetLayer } from './SheetLayer';
import { useLayout } from './useLayout';

interface SheetProps {
  /** The sheet never hides itself. Its owner has to change this in `onClose` and after a choice. */
  visible: boolean;
  /** Called after a press outside, the back key or Escape. */
  onClose: () => void;
  title?: string;
  children: ReactNode;
  /** For content that may be taller than the window. */
  scroll?: boolean;
  /** Makes the sheet a popover at this position in wide windows. */
  anchor?: Anchor;
}

/** Width and distances from the edges of the window. */
export interface Anchor {
  width: number;
  top?: number;
  bottom?: number;
  left?: number;
  right?: number;
}

/** A panel that slides up from below on a phone. In wide windows, it is a dialog or a popover. */
export function Sheet({ visible, onClose, title, children, scroll = false, anchor }: SheetProps) {
  const styles = useStyles();
  const { isWide, height } = useLayout();
  const { bottom: insetBelow = 0 } = use(SafeAreaInsetsContext) ?? {};

  const popover = isWide ? anchor : undefined;
  const isDialog = isWide && !anchor;

  return (
    <SheetLayer
      visible={visible}
      onClose={onClose}
      label={title}
      form={popover ? 'popover' : isWide ? 'dialog' : 'bottom'}
    >
      <MotionView
        style={[
          styles.panel,
          !isWide && [styles.bottom, { paddingBottom: Math.max(34, insetBelow + 12) }, slideUp],
          isDialog && [styles.dialog, zoomIn, lasting(Motion.normal)],
          popover && [styles.popover, popover, popoverStyle(popover, height)],
        ]}
      >
        {!isWide && <View style={styles.handle} />}
        {title && (
          <Text role="heading" style={[styles.title, popover && styles.popoverTitle]}>
            {title}
          </Text>
        )}
        {scroll || popover ? (
          <ScrollArea
            style={!popover && { maxHeight: height * (isWide ? 0.7 : 0.72) }}
            contentContainerStyle={{ gap: popover ? 10 : 14 }}
          >
            {children}
          </ScrollArea>
        ) : (
          children
        )}
      </MotionView>
    </SheetLayer>
  );
}

const popoverStyle = ({ top = 0, bottom }: Anchor, windowHeight: number) => [
  { maxHeight: Math.max(220, windowHeight - top - (bottom ?? 0) - 24) },
  bottom === undefined ? fadeIn : riseIn,
  lasting(160),
];

const useStyles = makeStyles((c, type) => ({
  // The panel and the list in it shrink if the keyboard leaves little room.
  panel: { flexShrink: 1, borderWidth: 1, borderColor: c.line, backgroundColor: c.panel, gap: 14 },
  bottom: { padding: 22, borderTopLeftRadius: 28, borderTopRightRadius: 28 },
  dialog: {
    width: '100%',
    maxWidth: 460,
    padding: 22,
    borderRadius: 28,
    borderBottomLeftRadius: 26,
    borderBottomRightRadius: 26,
  },
  popover: { position: 'absolute', padding: 12, gap: 10, borderRadius: 16, borderColor: c.line2 },
  handle: {
    width: 40,
    height: 4,
    marginBottom: 4,
    alignSelf: 'center',
    borderRadius: 2,
    backgroundColor: c.line3,
  },
  title: type.h3,
  popoverTitle: { fontSize: 16, paddingHorizontal: 6 },
}));
