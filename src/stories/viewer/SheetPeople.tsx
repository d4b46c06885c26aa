import { type ReactNode, useEffect, useState } from 'react';
import { FlatList, Text } from 'react-native';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { Rise } from '@/ui/motion/Rise';
import { Spinner } from '@/ui/Spinner';
import type { StoryAudienceMember } from '../storyRepository';

/** Both are missing while the backend is being asked. */
interface Answer<Person> {
  people?: Person[];
  error?: Error;
}

/** Asks once for each showing of a sheet. */
export function usePeopleOf<Person>(
  storyId: string,
  ask: (storyId: string) => Promise<Person[]>,
): Answer<Person> {
  const [answer, setAnswer] = useState<Answer<Person>>({});
  useEffect(() => {
    ask(storyId).then(
      (people) => setAnswer({ people }),
      (error) => setAnswer({ error }),
    );
  }, [storyId, ask]);
  return answer;
}

interface SheetPeopleProps<Person> {
  people?: Person[];
  /** Stands in their place. */
  notice?: string;
  maxHeight: number;
  avatarSize: number;
  /** What stands at the end of a row. */
  right: (person: Person) => ReactNode;
}

const LAST_DELAYED = 8;

/** The people of an own story: those who got it, or those who have viewed it. */
export function SheetPeople<Person extends StoryAudienceMember>({
  people,
  notice,
  maxHeight,
  avatarSize,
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
        <Rise index={Math.min(index, LAST_DELAYED)} style={styles.row}>
          <Avatar name={item.displayName} size={avatarSize} />
          <Text numberOfLines={1} style={styles.name}>
            {item.displayName}
          </Text>
          {right(item)}
        </Rise>
      )}
      style={{ flexGrow: 0, maxHeight }}
    />
  );
}

const useStyles = makeStyles((_c, type, f) => ({
  notice: { ...type.bodyMuted, paddingVertical: 20, textAlign: 'center' },
  waiting: { paddingVertical: 20 },
  row: { minHeight: 52, flexDirection: 'row', alignItems: 'center', gap: 12 },
  name: { ...type.body, flex: 1, fontFamily: f.medium },
}));
