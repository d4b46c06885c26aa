/*
 * Opens the media picker from the composer and passes on what the person picks. A tap is first
 * checked with the caller, then the composer box is measured, and only then does the picker appear
 * at that place. The open state, the current tab and the anchor live here, so the buttons and the
 * picker agree on them. On a narrow layout one button stands in for the separate tabs.
 */
import { type ComponentRef, type RefObject, useState } from 'react';
import { Keyboard, StyleSheet, type View } from 'react-native';
import { useT } from '@/i18n/translate';
import { useLayout } from '@/ui/useLayout';
import { usePointerState } from '@/ui/usePointerState';
import { Hoverable } from '../../kit/Hoverable';
import { useS } from '../../kit/tokens';
import type { SpaceMedia } from '../../model/spaceMedia';
import { MediaPicker, type PickerAnchor } from '../picker/MediaPicker';
import { PICKER_TABS, type PickerTab, TabIcon } from '../picker/TabIcon';

interface MediaButtonsProps {
  /** The picker opens above this view. */
  boxRef: RefObject<ComponentRef<typeof View> | null>;
  /** Called at each tap. Returns false for an accidental second tap after sending. */
  isMeant: () => boolean;
  /**
   * Checked when a GIF or sticker is picked. While false, the pick is ignored and the picker stays
   * open; emoji are not affected.
   */
  canSend: boolean;
  onSend: (media: SpaceMedia) => void;
  onEmoji: (emoji: string, keepOpen: boolean) => void;
}

/**
 * Smallest layout width with a button for each tab: 560 shows them, 559 shows the single one.
 */
const ROOM_FOR_THREE = 560;
const LABELS = {
  gifs: 'spaces.composer.gif',
  stickers: 'spaces.composer.sticker',
  emoji: 'spaces.composer.emoji',
} as const;

/** The buttons that open the media picker, and the picker itself. */
export function MediaButtons({ boxRef, isMeant, canSend, onSend, onEmoji }: MediaButtonsProps) {
  const t = useT();
  const { width } = useLayout();
  const [tab, setTab] = useState<PickerTab>('emoji');
  const [isOpen, setOpen] = useState(false);
  const [anchor, setAnchor] = useState<PickerAnchor>();

  // The parameter hides the state of the same name. The single button passes that state in, so it
  // opens the tab that was used last.
  function open(tab: PickerTab) {
    // Comes first, so that an ignored tap neither hides the keyboard nor moves the picker.
    if (!isMeant()) return;
    Keyboard.dismiss();
    // The result arrives later in the callback, so the picker opens there and not before its
    // anchor is known. A box at x 12 with width 600 gives `right` 612. If the view isn't mounted,
    // nothing opens.
    boxRef.current?.measureInWindow((x, y, w) => {
      setAnchor({ top: y, right: x + w });
      setTab(tab);
      setOpen(true);
    });
  }

  return (
    <>
      {width >= ROOM_FOR_THREE ? (
        PICKER_TABS.map((key) => (
          <MediaButton
            key={key}
            icon={key}
            label={t(LABELS[key])}
            isOpen={isOpen && tab === key}
            onPress={() => open(key)}
          />
        ))
      ) : (
        <MediaButton
          icon="emoji"
          label={t('spaces.composer.media')}
          isOpen={isOpen}
          onPress={() => open(tab)}
        />
      )}
      {isOpen && anchor && (
        <MediaPicker
          tab={tab}
          anchor={anchor}
          onTab={setTab}
          onClose={() => setOpen(false)}
          onSend={(media) => {
            if (!canSend) return;
            setOpen(false);
            onSend(media);
          }}
          onEmoji={(emoji, keepOpen) => {
            // The picker decides through `keepOpen` whether it stays for another emoji; the caller
            // gets the same flag.
            setOpen(keepOpen);
            onEmoji(emoji, keepOpen);
          }}
        />
      )}
    </>
  );
}

interface MediaButtonProps {
  icon: PickerTab;
  label: string;
  isOpen: boolean;
  onPress: () => void;
}

/**
 * Hovering changes only the colour, while an open picker also fills the icon.
 */
function MediaButton({ icon, label, isOpen, onPress }: MediaButtonProps) {
  const S = useS();
  const { isHovered, listeners } = usePointerState();
  return (
    <Hoverable
      aria-label={label}
      aria-expanded={isOpen}
      onPress={onPress}
      {...listeners}
      hoverStyle={{}}
      style={styles.button}
    >
      <TabIcon
        tab={icon}
        size={23}
        color={isOpen || isHovered ? S.accentLight : S.text2}
        filled={isOpen}
      />
    </Hoverable>
  );
}

const styles = StyleSheet.create({
  button: {
    width: 36,
    height: 44,
    borderRadius: 8,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
