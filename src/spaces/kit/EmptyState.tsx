/*
 * Fills an area that has nothing to show with a centred picture, a heading, and optional text and
 * action. The picture is settled once per render: an explicit drawing comes first, then the
 * drawing that belongs to the icon, then the icon itself in a circle.
 */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { EmptyArt, type EmptyArtKind } from '@/ui/art/EmptyArt';
import { Ico, type IcoName } from './Ico';
import { spacesStyles, useS } from './tokens';

interface EmptyStateProps {
  icon?: IcoName;
  /** A drawing to show instead of the icon. Some icons have a default one. */
  art?: EmptyArtKind;
  title: string;
  text?: string;
  action?: ReactNode;
}

/**
 * Partial, so looking up an icon that has no entry gives undefined, and the component falls back
 * to the plain icon.
 */
const ART_BY_ICON: Partial<Record<IcoName, EmptyArtKind>> = {
  'planet-outline': 'spaces',
  'chatbox-ellipses-outline': 'chat',
  search: 'search',
  people: 'dms',
  'compass-outline': 'discover',
};

export function EmptyState({ icon, art, title, text, action }: EmptyStateProps) {
  const S = useS();
  const styles = useStyles();
  // The icon `people` alone gives 'dms', but together with `art` 'chat' it gives 'chat'. Without
  // both props `kind` stays undefined and no picture is drawn.
  const kind = art ?? (icon && ART_BY_ICON[icon]);

  return (
    <View style={styles.block}>
      {kind && <EmptyArt kind={kind} size={132} />}
      {!kind && icon && (
        <View style={styles.circle}>
          <Ico name={icon} size={32} color={S.accentLight} />
        </View>
      )}
      <Text role="heading" style={styles.title}>
        {title}
      </Text>
      {text ? <Text style={styles.text}>{text}</Text> : null}
      {action}
    </View>
  );
}

const useStyles = spacesStyles((S) => ({
  block: { flexGrow: 1, padding: 32, alignItems: 'center', justifyContent: 'center', gap: 12 },
  circle: {
    width: 84,
    height: 84,
    borderRadius: 42,
    backgroundColor: S.bg3,
    alignItems: 'center',
    justifyContent: 'center',
  },
  title: { color: S.text, fontFamily: S.font.bold, fontSize: 20, textAlign: 'center' },
  text: { maxWidth: 340, color: S.text2, fontSize: 14, lineHeight: 20, textAlign: 'center' },
}));
