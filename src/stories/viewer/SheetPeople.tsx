import type { ReactNode } from 'react';
import { FlatList, Text } from 'react-native';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { NameRow } from '@/ui/list/NameRow';
import { Rise } from '@/ui/motion/Rise';
import { Spinner } from '@/ui/Spinner';
import type { StoryAudienceMember } from '../storyRepository';

interface SheetPeopleProps<Person> {
  people?: Person[];
  /** A text that is shown instead of the people. */
  notice?: string;
  maxHeight: number;
  /** Returns what is shown at the end of a person's row. */
  right: (person: Person) => ReactNode;
}

/** Lists the people who got one of the person's own stories, or those who have viewed it. */
export function SheetPeople<Person extends StoryAudienceMember>({
  people,
  notice,
  maxHeight,
  right,
}: SheetPeopleProps<Person>) {
  const { c } = useTheme();
  const styles = useStyles();
  if (notice) return <Text style={styles.notice}>{notice}</Text>;
  if (!people) return <Spinner color={c.accent} style={styles.waiting} />;
  return (
    <FlatList
      data={people}
      keyExtractor={({ userId }) => userId}
      renderItem={({ item, index }) => (
        <Rise index={index}>
          <NameRow
            picture={<Avatar name={item.displayName} size={38} />}
            name={item.displayName}
            right={right(item)}
            flush
          />
        </Rise>
      )}
      style={{ flexGrow: 0, maxHeight }}
    />
  );
}

const useStyles = makeStyles((_c, type) => ({
  notice: { ...type.bodyMuted, paddingVertical: 20, textAlign: 'center' },
  waiting: { paddingVertical: 20 },
}));
