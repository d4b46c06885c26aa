/*
 * Shows content above the screen in one of three forms, chosen by window width and `anchor`:
 * dropdown, dialog or bottom sheet. Each form is wrapped in `SheetLayer`, which gets the
 * visibility, the close handler and the title as its label. The dropdown returns early, without
 * the toasts that the other two forms contain.
 */
import { type ReactNode, use } from 'react';
import { Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { slideUp, zoomIn } from '@/ui/motion/entering';
import { lasting, MotionView } from '@/ui/motion/Motion';
import { ScrollArea } from '@/ui/ScrollArea';
import { SheetLayer } from '@/ui/SheetLayer';
import { useLayout } from '@/ui/useLayout';
import { IconBtn } from './IconBtn';
import { Toasts } from './Toasts';
import { glass, spacesStyles } from './tokens';

/**
 * The object is used directly as a style of the dropdown, so its keys must stay valid style names.
 */
export interface SheetAnchor {
  left: number;
  top: number;
  width: number;
}

interface SheetProps {
  /** The sheet never hides itself. Its owner hides it, in `onClose` or after a choice. */
  visible: boolean;
  onClose: () => void;
  title?: string;
  /** Buttons, in a row at the end. */
  footer?: ReactNode;
  /**
   * Matters only for the dialog, which is then 640 wide instead of 460.
   */
  wide?: boolean;
  /**
   * With false, the body is a plain view that can shrink, which suits children that scroll by
   * themselves.
   */
  scroll?: boolean;
  /** In a wide window, shows the sheet as a dropdown at this place, without title and footer. */
  anchor?: SheetAnchor | null;
  children: ReactNode;
}

/**
 * A panel that slides up from the bottom on a phone. In a wide window it is a dialog or a dropdown.
 */
export function Sheet({
  visible,
  onClose,
  title,
  footer,
  wide,
  scroll = true,
  anchor,
  children,
}: SheetProps) {
  const t = useT();
  const styles = useStyles();
  const { isWide, height } = useLayout();
  // Read from the context, because `useSafeAreaInsets` throws without a provider. Here a missing
  // provider just counts as 0.
  const insetBelow = use(SafeAreaInsetsContext)?.bottom ?? 0;
  const layer = { visible, onClose, label: title };

  // In a narrow window the anchor is ignored and the bottom sheet is shown. With a window height
  // of 800 and an anchor at 300, the dropdown gets at most 484, which ends 16 above the bottom
  // edge. Longer content scrolls.
  if (isWide && anchor)
    return (
      <SheetLayer {...layer} form="popover">
        <MotionView
          style={[
            styles.dropdown,
            anchor,
            { maxHeight: height - anchor.top - 16 },
            zoomIn,
            lasting(140),
          ]}
        >
          <ScrollArea contentContainerStyle={styles.entries}>{children}</ScrollArea>
        </MotionView>
      </SheetLayer>
    );

  // In a window 800 high, a dialog gets at most 680 and a bottom sheet 720. The inset keeps the
  // end of the bottom sheet clear of the system's bar: an inset of 34 gives a padding of 42.
  const shape = isWide
    ? [styles.dialog, { width: wide ? 640 : 460, maxHeight: height * 0.85 }, zoomIn]
    : [styles.bottom, { maxHeight: height * 0.9, paddingBottom: insetBelow + 8 }, slideUp];
  // Without a header above it, the body needs more room at its top: 14 instead of 4.
  const body = [styles.body, !title && styles.untitled];

  // `column-reverse` in `panel` restores the visual order: grabber, header, body, footer.
  return (
    <SheetLayer {...layer} form={isWide ? 'dialog' : 'bottom'}>
      {/* In reverse order, so that the body gets the focus first, not "Close". */}
      <MotionView style={[styles.panel, shape]}>
        <View style={styles.shrinking}>
          {scroll ? (
            <ScrollArea contentContainerStyle={body}>{children}</ScrollArea>
          ) : (
            <View style={[styles.shrinking, body]}>{children}</View>
          )}
          {footer ? <View style={styles.footer}>{footer}</View> : null}
        </View>
        {title ? (
          <View style={styles.header}>
            <Text role="heading" style={styles.title}>
              {title}
            </Text>
            <IconBtn name="close" label={t('common.close')} onPress={onClose} />
          </View>
        ) : null}
        {!isWide && <View style={styles.grabber} />}
      </MotionView>
      <Toasts />
    </SheetLayer>
  );
}

/**
 * Views in React Native don't shrink by default. Without `shrinking`, a long body would outgrow
 * the panel's `maxHeight`, and the footer would be clipped.
 */
const useStyles = spacesStyles((S) => ({
  dropdown: { position: 'absolute', borderRadius: 8, backgroundColor: S.bg0, ...glass.lift },
  entries: { padding: 6 },
  panel: {
    flexShrink: 1,
    flexDirection: 'column-reverse',
    overflow: 'hidden',
    borderWidth: 1,
    borderColor: S.border,
    backgroundColor: S.bg2,
    ...glass.lift,
  },
  dialog: { borderRadius: 20 },
  bottom: { borderTopLeftRadius: 14, borderTopRightRadius: 14 },
  grabber: {
    width: 40,
    height: 4.5,
    marginTop: 8,
    borderRadius: 3,
    alignSelf: 'center',
    backgroundColor: S.borderLight,
  },
  header: {
    paddingLeft: 16,
    paddingRight: 12,
    paddingTop: 14,
    paddingBottom: 8,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
  },
  title: { flex: 1, color: S.text, fontSize: 18, fontWeight: '700' },
  shrinking: { flexShrink: 1 },
  body: { paddingHorizontal: 16, paddingTop: 4, paddingBottom: 16 },
  untitled: { paddingTop: 14 },
  footer: {
    paddingHorizontal: 16,
    paddingVertical: 12,
    borderTopWidth: 1,
    borderColor: S.border,
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'flex-end',
    gap: 8,
  },
}));
