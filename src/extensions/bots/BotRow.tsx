/*
 * Lays out one bot as an avatar, a column of texts and whatever controls the caller passes as
 * children. The same row serves the public directory and other lists, and isListed adds the tag
 * and description.
 */
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useTheme } from '@/theme/ThemeProvider';
import { EntityAvatar } from '@/ui/list/EntityAvatar';
import { BotTag } from './BotBadge';
import type { BotInfo } from './botRepository';

interface BotRowProps {
  bot: BotInfo;
  /** In the public directory, where people also see the bot's tag and description. */
  isListed?: boolean;
  /** Shown at the end of the row. */
  children: ReactNode;
}

/**
 * The "!!" before description matters: an empty string left over from the condition would be a
 * bare text child of a View, which React Native does not allow.
 */
export function BotRow({ bot: { name, username, description }, isListed, children }: BotRowProps) {
  const { type } = useTheme();
  return (
    <View style={styles.row}>
      <EntityAvatar name="" icon="bot" />
      <View style={styles.texts}>
        <View style={styles.nameLine}>
          <Text numberOfLines={1} style={[type.name, styles.name]}>
            {name}
          </Text>
          {isListed && <BotTag />}
        </View>
        {username && <Text numberOfLines={1} style={type.caption}>{`@${username}`}</Text>}
        {isListed && !!description && (
          <Text numberOfLines={2} style={type.bodyMuted}>
            {description}
          </Text>
        )}
      </View>
      {children}
    </View>
  );
}

/**
 * Both shrink rules let a long name be cut off, instead of pushing the tag or the children out of
 * the row.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  texts: { flex: 1, minWidth: 0 },
  nameLine: { flexDirection: 'row', alignItems: 'baseline' },
  name: { flexShrink: 1 },
});
