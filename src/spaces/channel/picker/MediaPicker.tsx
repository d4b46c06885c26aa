/*
 * Shows the panel with tabs for GIFs, stickers and emoji, as a floating popover in large windows
 * and as a sheet at the bottom in others. The window size, the safe area and the anchor decide
 * form and measurements, and the open tab gets the width that is left inside. The owner holds the
 * open tab and closes the panel; presses here are reported through the callbacks. Just the open
 * tab is mounted, so text typed in `EmojiTab` is gone after a switch.
 */
import { use, useState } from 'react';
import { Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { panelKeys } from '@/media/pickers/gridKeys';
import { fadeIn, slideUp } from '@/ui/motion/entering';
import { MotionView } from '@/ui/motion/Motion';
import { SheetLayer } from '@/ui/SheetLayer';
import { useLayout } from '@/ui/useLayout';
import { useSideInsets } from '@/ui/useSideInsets';
import { Hoverable } from '../../kit/Hoverable';
import { IconBtn } from '../../kit/IconBtn';
import { glass, spacesStyles, useS } from '../../kit/tokens';
import type { SpaceMedia } from '../../model/spaceMedia';
import { useIsStill } from '../media/useIsStill';
import { EmojiTab } from './EmojiTab';
import { GifTab } from './GifTab';
import { StickerTab } from './StickerTab';
import { PICKER_TABS, type PickerTab, TabIcon } from './TabIcon';

/** Upper right corner of the view above which the picker opens, in window coordinates. */
export interface PickerAnchor {
  /**
   * Distance from the window's top edge, which is turned into a `bottom` value for the panel.
   */
  top: number;
  right: number;
}

interface MediaPickerProps {
  tab: PickerTab;
  anchor: PickerAnchor;
  onTab: (tab: PickerTab) => void;
  onClose: () => void;
  onSend: (media: SpaceMedia) => void;
  /** `keepOpen` is true while the Shift key is held. */
  onEmoji: (emoji: string, keepOpen: boolean) => void;
}

/**
 * Smallest window width for the popover. The window must also be higher than 420.
 */
const FLOATS_FROM = 700;
/**
 * Used in the panel's style and in the width passed to the tabs, so that both stay equal.
 */
const PADDING = 12;

export function MediaPicker({ tab, anchor, onTab, onClose, onSend, onEmoji }: MediaPickerProps) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const window = useLayout();
  const sides = useSideInsets();
  // Read from the context directly, because `useSafeAreaInsets` throws without a provider, while
  // this falls back to 0.
  const insetBelow = use(SafeAreaInsetsContext)?.bottom ?? 0;
  // Keeps the value from the first render, so a later change of the setting doesn't add or remove
  // the animation while the panel is open.
  const [enters] = useState(!useIsStill());

  const floats = window.width >= FLOATS_FROM && window.height > 420;
  const width = floats ? 480 : window.width - sides.paddingLeft - sides.paddingRight;
  // The popover ends 8 above the anchor. In a window of 1200 x 800 with the anchor at top 740 and
  // right 1180, it is 500 high with `bottom` 68 and `right` 20. The limits on `right` keep it 12
  // from both sides. The sheet adds the lower inset to its height and takes it back as padding, so
  // the content loses no room: 528 + 34 = 562 for a window height of 800 and an inset of 34.
  const shape = floats
    ? {
        width,
        height: Math.max(320, Math.min(500, anchor.top - 72)),
        bottom: Math.max(8, window.height - anchor.top + 8),
        right: Math.max(12, Math.min(window.width - anchor.right, window.width - width - 12)),
      }
    : {
        height: Math.round(Math.min(window.height * 0.66, 560)) + insetBelow,
        paddingBottom: insetBelow,
      };
  // The width without padding and border.
  const inner = width - 2 * PADDING - 2;

  // The handle, the tab icons and the close button belong to the sheet and are left out of the
  // popover.
  return (
    <SheetLayer
      visible
      onClose={onClose}
      label={t('spaces.composer.media')}
      form={floats ? 'popover' : 'bottom'}
    >
      <MotionView
        {...panelKeys()}
        style={[
          styles.panel,
          floats ? styles.floating : styles.docked,
          shape,
          enters && (floats ? fadeIn : slideUp),
        ]}
      >
        {!floats && <View style={styles.handle} />}
        <View style={styles.head}>
          <View role="tablist" style={styles.tabs}>
            {PICKER_TABS.map((key) => (
              <Hoverable
                key={key}
                role="tab"
                aria-selected={key === tab}
                onPress={() => onTab(key)}
                style={[styles.tab, key === tab && styles.openTab]}
              >
                {!floats && <TabIcon tab={key} size={17} color={key === tab ? S.text : S.text2} />}
                <Text numberOfLines={1} style={[styles.label, key === tab && styles.openLabel]}>
                  {t(`spaces.media.tab_${key}`)}
                </Text>
              </Hoverable>
            ))}
          </View>
          {!floats && <IconBtn name="close" label={t('common.close')} onPress={onClose} />}
        </View>
        {tab === 'gifs' && <GifTab width={inner} onSend={onSend} />}
        {tab === 'stickers' && <StickerTab width={inner} onSend={onSend} />}
        {tab === 'emoji' && <EmojiTab width={inner} onEmoji={onEmoji} />}
      </MotionView>
    </SheetLayer>
  );
}

/**
 * The sheet rounds just its upper corners because it sits on the window's lower edge. `overflow`
 * cuts the content off at the rounded corners.
 */
const useStyles = spacesStyles((S) => ({
  panel: {
    flexShrink: 1,
    paddingHorizontal: PADDING,
    overflow: 'hidden',
    borderWidth: 1,
    borderColor: S.border,
    backgroundColor: S.bg1,
    gap: 8,
    ...glass.lift,
  },
  floating: { position: 'absolute', paddingTop: PADDING, borderRadius: 12 },
  docked: { borderTopLeftRadius: 22, borderTopRightRadius: 22 },
  handle: {
    width: 40,
    height: 4,
    marginTop: 8,
    borderRadius: 2,
    alignSelf: 'center',
    backgroundColor: S.borderLight,
  },
  head: { flexDirection: 'row', alignItems: 'center' },
  tabs: { flex: 1, flexDirection: 'row', gap: 4 },
  tab: {
    flexShrink: 1,
    minHeight: 34,
    paddingHorizontal: 10,
    borderRadius: 8,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
  },
  openTab: { backgroundColor: S.hover },
  label: { flexShrink: 1, color: S.text2, fontSize: 14.5, fontWeight: '700' },
  openLabel: { color: S.text },
}));
