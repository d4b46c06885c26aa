/*
 * Draws the symbol of a channel type: a "#" character for text channels and an icon for the
 * others, with a small lock added for private ones.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from '@/ui/icons/Icon';
import type { SpaceChannelType } from '../model/channel';
import { useS } from './tokens';

interface ChannelIconProps {
  type: SpaceChannelType;
  isPrivate?: boolean;
  size?: number;
  color?: string;
}

/**
 * The `Record` type makes the compiler ask for an icon when a channel type is added. Text is
 * excluded because it is drawn as a character.
 */
const ICONS: Record<Exclude<SpaceChannelType, 'text'>, IconName> = {
  announcement: 'megaphone',
  forum: 'chat',
  voice: 'speaker',
  stage: 'speaker',
  public_thread: 'reply',
  private_thread: 'reply',
  category: 'grid',
};

export function ChannelIcon({ type, isPrivate, size = 18, color }: ChannelIconProps) {
  const S = useS();
  const ink = color ?? S.text3;

  // With the default size of 18, the box is 20 wide and the "#" has a font size of 19.
  return (
    <View aria-hidden style={[styles.box, { width: size + 2 }]}>
      {type === 'text' ? (
        <Text
          allowFontScaling={false}
          style={{
            color: ink,
            fontFamily: S.font.medium,
            fontSize: size + 1,
            lineHeight: size + 4,
          }}
        >
          #
        </Text>
      ) : (
        <Icon name={ICONS[type]} size={size} color={ink} />
      )}
      {isPrivate && (
        <Icon name="lock" size={10} color={ink} strokeWidth={2.5} style={styles.lock} />
      )}
    </View>
  );
}

/**
 * The lock is positioned absolutely and hangs over the edge, so private channels stay aligned with
 * public ones.
 */
const styles = StyleSheet.create({
  box: { alignItems: 'center' },
  lock: { position: 'absolute', top: -2, right: -5 },
});
