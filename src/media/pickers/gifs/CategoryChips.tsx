/*
 * Shows GIF categories as a horizontal row of chips that act as shortcuts for the search field.
 * The chips hold no state of their own: which one is selected follows from the typed text, and a
 * tap reports a new text through onSelect. The parent then passes that text back as query, which
 * updates the selection.
 */
import { Text, View } from 'react-native';
import { Picture } from '@/platform/media/Picture';
import { makeStyles } from '@/theme/ThemeProvider';
import { chosenState } from '@/ui/chosenState';
import { Pressy } from '@/ui/Pressy';
import { ScrollArea } from '@/ui/ScrollArea';
import { cellKeys, gridKeys } from '../gridKeys';
import type { GifCategory } from './gifService';

interface CategoryChipsProps {
  categories: GifCategory[];
  query: string;
  /** Called with the search of a category, or an empty text if it was already selected. */
  onSelect: (query: string) => void;
}

/** Buttons for common searches, so that people don't have to type them. */
export function CategoryChips({ categories, query: typed, onSelect }: CategoryChipsProps) {
  // This hook has to stay above the early return, because React needs the same hooks in every
  // render, also when the categories arrive later.
  const styles = useStyles();
  if (categories.length === 0) return null;
  // Typing " Happy " therefore selects the category whose search is "happy", as if its chip had
  // been tapped.
  const current = typed.trim().toLowerCase();
  return (
    <View {...gridKeys()}>
      <ScrollArea horizontal contentContainerStyle={styles.row} {...cellKeys}>
        {categories.map(({ name, query, previewUri }) => {
          // The search is compared, not the visible name, because the two may differ. A tap on the
          // selected chip sends an empty text, which brings back the popular GIFs.
          const isSelected = query.toLowerCase() === current;
          return (
            <Pressy
              key={query}
              {...chosenState(isSelected)}
              onPress={() => onSelect(isSelected ? '' : query)}
              scaleTo={0.94}
              hoverStyle={!isSelected && styles.hovered}
              style={[styles.chip, isSelected && styles.selected]}
              {...cellKeys}
            >
              <View style={styles.picture}>
                <Picture source={previewUri} fit="cover" still />
              </View>
              <Text numberOfLines={1} style={[styles.name, isSelected && styles.selectedName]}>
                {name}
              </Text>
            </Pressy>
          );
        })}
      </ScrollArea>
    </View>
  );
}

const useStyles = makeStyles((c, _type, f) => ({
  row: { gap: 6 },
  chip: {
    minHeight: 36,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingLeft: 4,
    paddingRight: 12,
    borderRadius: 9999,
    borderWidth: 1,
    borderColor: c.line2,
    outlineOffset: -2,
  },
  hovered: { borderColor: c.line3 },
  selected: { backgroundColor: c.text, borderColor: c.text },
  picture: {
    width: 28,
    height: 28,
    borderRadius: 14,
    overflow: 'hidden',
    backgroundColor: c.field,
  },
  name: {
    maxWidth: 140,
    fontFamily: f.medium,
    fontSize: 13,
    color: c.muted,
    textTransform: 'capitalize',
  },
  selectedName: { color: c.bg },
}));
