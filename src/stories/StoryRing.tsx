/*
 * Draws an avatar in a fixed square frame, with a ring behind it that depends on the story state
 * and an optional plus badge on top. The ring is a separate absolute layer, so the frame keeps its
 * size in each state and only the avatar shrinks to make room.
 */
import { View } from 'react-native';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { Icon } from '@/ui/icons/Icon';
import { quadInOut } from '@/ui/motion/curves';
import { animation, MotionView } from '@/ui/motion/Motion';

interface StoryRingProps {
  userId: string;
  name: string;
  /** Diameter, including the ring. */
  size?: number;
  /**
   * With 'none' there is no ring and the avatar fills the whole frame.
   */
  state: 'unseen' | 'seen' | 'none';
  /**
   * Dims the entire frame, ring and badge included.
   */
  muted?: boolean;
  showAdd?: boolean;
  /** The colour behind the avatar, which is also the border colour of the plus badge. */
  cutout?: string;
}

/** An avatar whose ring shows whether the person has stories, and whether they were seen. */
export function StoryRing({
  userId,
  name,
  size = 60,
  state,
  muted,
  showAdd,
  cutout,
}: StoryRingProps) {
  const { c } = useTheme();
  const styles = useStyles();
  // A ring takes 8 off the avatar, 4 on each side. At size 60 the avatar is 52, and the unseen
  // ring of 2.5 leaves a gap of 1.5, the thinner seen ring one of 2.5. An empty name falls back to
  // the user id.
  return (
    <View style={[styles.frame, { width: size, height: size }, muted && styles.muted]}>
      {state === 'seen' && <View style={[styles.ring, styles.seen]} />}
      {state === 'unseen' && <MotionView style={[styles.ring, styles.unseen, pulse]} />}
      <Avatar name={name || userId} size={state === 'none' ? size : size - 8} />
      {showAdd && (
        <View style={[styles.add, { borderColor: cutout ?? c.bg }]}>
          <Icon name="plus" size={13} strokeWidth={2.6} color={c.onAccent} />
        </View>
      )}
    </View>
  );
}

/**
 * Alternating makes the ring fade back in as it faded out, so there is no jump at the repeat. A
 * full cycle takes 2800 ms.
 */
const pulse = animation(
  { from: { opacity: 1 }, to: { opacity: 0.55 } },
  { duration: 1400, curve: quadInOut, forever: true, alternate: true },
);

/**
 * The badge reaches 2 beyond the frame at the right and bottom, so a parent that clips its
 * overflow would cut it.
 */
const useStyles = makeStyles((c) => ({
  frame: { alignItems: 'center', justifyContent: 'center' },
  muted: { opacity: 0.45 },
  ring: { position: 'absolute', width: '100%', height: '100%', borderRadius: 999 },
  seen: { borderWidth: 1.5, borderColor: c.line3 },
  unseen: { borderWidth: 2.5, borderColor: c.accent },
  add: {
    position: 'absolute',
    right: -2,
    bottom: -2,
    width: 24,
    height: 24,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 12,
    borderWidth: 2.5,
    backgroundColor: c.accent,
  },
}));
