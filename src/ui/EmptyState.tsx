/*
 * Fills an empty list or screen with a picture, a title, a body text and an optional action,
 * centred in the free space. The icon name decides the picture: some icons have an illustration,
 * the others are shown as a plain icon on a tilted tile. The illustrations are in a module of
 * their own that is imported on demand, so the first one may suspend while its code loads. Until
 * then a blank box of the same size stands in for it, and the texts below don't move.
 */
import { lazy, type ReactNode, Suspense } from 'react';
import { Text, View } from 'react-native';
import { untilFetched } from '@/platform/untilFetched';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import type { EmptyArtKind } from './art/EmptyArt';
import { Icon, type IconName } from './icons/Icon';
import { spring } from './motion/curves';
import { animation, MotionView } from './motion/Motion';
import { Rise } from './motion/Rise';

interface EmptyStateProps {
  icon: IconName;
  /**
   * If false, neither an illustration nor the icon is shown, and the vertical padding drops from
   * 32 to 12.
   */
  hasPicture?: boolean;
  title: string;
  body: string;
  /** A way to fill the list or screen, for example a button. */
  action?: ReactNode;
}

/** Explains why a list or a screen is empty. */
export function EmptyState({ icon, hasPicture = true, title, body, action }: EmptyStateProps) {
  const { c } = useTheme();
  const styles = useStyles();
  // Undefined for an icon without an entry in the table, which leads to the tile below. For
  // example, "phone" gives the "calls" illustration.
  const kind = KIND_BY_ICON[icon];
  return (
    <Rise style={[styles.column, !hasPicture && styles.wordsOnly]}>
      {hasPicture && (
        <MotionView style={springIn}>
          {kind ? (
            <Suspense fallback={<View style={styles.art} />}>
              <EmptyArt kind={kind} size={ART_SIZE} />
            </Suspense>
          ) : (
            <View style={styles.tile}>
              <Icon name={icon} size={30} color={c.accentText} />
            </View>
          )}
        </MotionView>
      )}
      <Text role="heading" style={styles.title}>
        {title}
      </Text>
      <Text style={styles.body}>{body}</Text>
      {action}
    </Rise>
  );
}

/**
 * Loads the illustrations when they are first needed. They are larger than all other code of the
 * controls, and most starts of the app show none.
 */
export const loadEmptyArt = () => untilFetched(() => import('./art/EmptyArt'));
/**
 * `lazy` expects a module with a default export, so the named export is wrapped in one. It keeps
 * the result, so later renders don't start the import again.
 */
const EmptyArt = lazy(async () => ({ default: (await loadEmptyArt()).EmptyArt }));

/**
 * Used for the illustration and also for its placeholder. If the two differed, the texts would
 * jump when the illustration arrives.
 */
const ART_SIZE = 132;

const KIND_BY_ICON: Partial<Record<IconName, EmptyArtKind>> = {
  chat: 'chat',
  phone: 'calls',
  search: 'search',
  users: 'contacts',
  archive: 'archive',
  bot: 'bot',
  megaphone: 'channels',
  grid: 'spaces',
  wallet: 'wallet',
  star: 'star',
  cloud: 'cloud',
  lock: 'lock',
};

/**
 * Scales the wrapper and not the tile itself, because the tile has a `transform` of its own for
 * its tilt.
 */
const springIn = animation(
  { from: { transform: 'scale(0)' }, to: { transform: 'scale(1)' } },
  spring({ damping: 14, stiffness: 150 }),
);

const useStyles = makeStyles((c, type) => ({
  column: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 10, padding: 32 },
  wordsOnly: { paddingVertical: 12 },
  art: { width: ART_SIZE, height: ART_SIZE },
  tile: {
    width: 92,
    height: 92,
    marginBottom: 8,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 32,
    borderWidth: 1,
    borderColor: c.accentTint2,
    backgroundColor: c.accentTint,
    transform: [{ rotate: '-3deg' }],
  },
  title: { ...type.h3, textAlign: 'center' },
  body: { ...type.bodyMuted, textAlign: 'center', maxWidth: 320 },
}));
