import { type ReactNode, use } from 'react';
import { StyleSheet, Text, type TextProps, View, type ViewProps } from 'react-native';
import { useTheme } from '@/theme/ThemeProvider';
import type { TypeScale } from '@/theme/typeScale';
import { Icon, type IconName } from '@/ui/icons/Icon';
import { longPress } from '@/ui/longPress';
import { Pressy, type PressyProps } from '@/ui/Pressy';
import { CardContext, useInk } from './cardContext';

/** The parts that poll, location, contact, event and payment cards are built from. */

export const Card = ({ children }: { children: ReactNode }) => (
  <View style={styles.card}>{children}</View>
);

export const CardRow = ({ style, ...props }: ViewProps) => (
  <View {...props} style={[styles.row, style]} />
);

interface CardTextProps extends TextProps {
  kind?: keyof TypeScale;
  ink?: keyof ReturnType<typeof useInk>;
}

export function CardText({ kind = 'body', ink = 'text', style, ...props }: CardTextProps) {
  const { type } = useTheme();
  const color = useInk()[ink];
  return <Text {...props} style={[type[kind], styles.text, { color }, style]} />;
}

/** Names the kind of card, such as "Poll". */
export function CardHead({ icon, label }: { icon: IconName; label: string }) {
  const { accent } = useInk();
  return (
    <CardRow style={styles.head}>
      <Icon name={icon} size={15} color={accent} />
      <CardText kind="label" ink="accent" numberOfLines={1}>
        {label}
      </CardText>
    </CardRow>
  );
}

/** A long press on it counts as a long press on the message. */
export function CardPressable(props: PressyProps) {
  const holding: Pick<PressyProps, 'onLongPress'> = longPress(use(CardContext).onLongPress);
  return <Pressy scaleTo={0.98} delayLongPress={280} {...holding} {...props} />;
}

/** The row of links at the end of a card, under a dividing line. */
export function CardLinks({ children }: { children: ReactNode }) {
  const { line } = useInk();
  return <View style={[styles.links, { borderTopColor: line }]}>{children}</View>;
}

interface CardLinkProps {
  icon?: IconName;
  label: string;
  onPress: () => void;
}

export function CardLink({ icon, label, onPress }: CardLinkProps) {
  const { accent, chip } = useInk();
  return (
    <CardPressable onPress={onPress} hoverStyle={{ backgroundColor: chip }} style={styles.link}>
      {icon && <Icon name={icon} size={16} color={accent} />}
      <CardText kind="label" ink="accent">
        {label}
      </CardText>
    </CardPressable>
  );
}

const styles = StyleSheet.create({
  card: { width: 272, maxWidth: '100%', gap: 8, paddingTop: 4, paddingBottom: 2 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  head: { flexShrink: 1, gap: 6 },
  // Without `minWidth`, a long word such as a link overflows the card in a browser.
  text: { flexShrink: 1, minWidth: 0 },
  links: { flexDirection: 'row', flexWrap: 'wrap', marginTop: 2, paddingTop: 4, borderTopWidth: 1 },
  link: {
    flexGrow: 1,
    maxWidth: '100%',
    minHeight: 40,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    paddingHorizontal: 6,
    borderRadius: 10,
  },
});
