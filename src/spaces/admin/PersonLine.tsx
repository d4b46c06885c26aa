/*
 * Draws a row with a person's avatar, name and optional detail, used for lists of people. The row
 * can be pressed only if an onPress is given, and the caller may add content at its right end.
 */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { Hoverable } from '../kit/Hoverable';
import { useMemberDisplay } from '../kit/useMemberDisplay';
import { MemberAvatar } from '../members/MemberAvatar';
import { useAdminStyles } from './adminStyles';

interface PersonLineProps {
  spaceId: string;
  userId: string;
  detail?: string;
  /** Returns the accessible label of the tap action for the person's name. */
  label?: (name: string) => string;
  /**
   * Also decides whether the avatar shows the person's status, so rows without an action go
   * without it.
   */
  onPress?: () => void;
  /**
   * Receives the displayed name, so that a button placed here can mention the person in its label.
   */
  right?: (name: string) => ReactNode;
}

export function PersonLine({ spaceId, userId, detail, label, onPress, right }: PersonLineProps) {
  const styles = useAdminStyles();
  const { name, color } = useMemberDisplay(spaceId, userId);
  const content = (
    <>
      <MemberAvatar spaceId={spaceId} userId={userId} size={32} showsStatus={Boolean(onPress)} />
      <View style={styles.fill}>
        <Text numberOfLines={1} style={[styles.name, color ? { color } : null]}>
          {name}
        </Text>
        {detail && <Text style={styles.muted}>{detail}</Text>}
      </View>
      {right?.(name)}
    </>
  );
  // A plain View keeps a row without an action from being announced or highlighted as a button.
  if (!onPress) return <View style={styles.row}>{content}</View>;
  return (
    <Hoverable aria-label={label?.(name) ?? name} onPress={onPress} style={styles.row}>
      {content}
    </Hoverable>
  );
}
