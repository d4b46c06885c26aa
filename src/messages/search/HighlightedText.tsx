import type { ReactNode } from 'react';
import { type StyleProp, Text, type TextStyle } from 'react-native';
import { MarkedWords } from '@/platform/system/MarkedWords';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { mentionSegments } from '../format/mentions';
import { highlightSegments } from './searchRules';

interface HighlightedTextProps {
  text: string;
  style?: StyleProp<TextStyle>;
  /** The words to mark. Without a query, mentions of the people in `mentions` are marked. */
  query?: string | null;
  /** Added to the style of everything that is marked. */
  highlightStyle?: StyleProp<TextStyle>;
  numberOfLines?: number;
  mentions?: string[];
  /** The reader's own name, which stands out when it is mentioned. */
  selfName?: string;
  /** Shown after the text. */
  children?: ReactNode;
}

export function HighlightedText({
  text,
  style,
  query,
  highlightStyle,
  numberOfLines,
  mentions = [],
  selfName,
  children,
}: HighlightedTextProps) {
  const { c } = useTheme();
  const styles = useStyles();
  const segments = query
    ? highlightSegments(text, query).map((part) => ({
        text: part.text,
        isMarked: part.match,
        style: part.match && [styles.match, highlightStyle],
      }))
    : (mentionSegments(text, mentions) ?? []).map((part) => ({
        text: part.text,
        isMarked: !!part.name && part.name === selfName,
        style: part.name && [styles.mention, highlightStyle],
      }));

  return (
    <Text style={style} numberOfLines={numberOfLines}>
      {segments.length === 0
        ? text
        : segments.map((part, index) =>
            part.style ? (
              // biome-ignore lint/suspicious/noArrayIndexKey: words repeat, and their order is all there is.
              <Text key={index} style={part.style}>
                {part.isMarked ? (
                  <MarkedWords color={c.accentTint2} isWithinWord>
                    {part.text}
                  </MarkedWords>
                ) : (
                  part.text
                )}
              </Text>
            ) : (
              part.text
            ),
          )}
      {children}
    </Text>
  );
}

const useStyles = makeStyles((c, _type, f) => ({
  match: { fontFamily: f.semibold },
  mention: { fontFamily: f.semibold, color: c.accentText },
}));
