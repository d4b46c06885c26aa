import { View } from 'react-native';
import { useT } from '@/i18n/translate';
import type { IconName } from './icons/Icon';
import { Rise } from './motion/Rise';
import { type Anchor, Sheet } from './Sheet';
import { SheetRow } from './SheetRow';

export interface ActionSheetOption {
  /** Must be unique in its sheet. */
  label: string;
  icon?: IconName;
  destructive?: boolean;
  onPress: () => void;
}

interface ActionSheetProps {
  visible: boolean;
  title?: string;
  options: ActionSheetOption[];
  /** Runs before the action, which may open a sheet of its own. */
  onClose: () => void;
  /** Makes the sheet a popover in wide windows, and removes the "Cancel" row. */
  anchor?: Anchor;
}

export function ActionSheet({ visible, title, options, onClose, anchor }: ActionSheetProps) {
  const t = useT();
  return (
    <Sheet visible={visible} title={title} onClose={onClose} anchor={anchor} scroll>
      <View>
        {options.map(({ label, icon, destructive, onPress }, index) => (
          <Rise key={label} index={index}>
            <SheetRow
              icon={icon}
              label={label}
              tone={destructive ? 'ember' : 'default'}
              onPress={() => {
                onClose();
                onPress();
              }}
            />
          </Rise>
        ))}
        {!anchor && (
          <SheetRow icon="close" label={t('common.cancel')} tone="muted" onPress={onClose} />
        )}
      </View>
    </Sheet>
  );
}
