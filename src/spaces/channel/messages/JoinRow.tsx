/*
 * Shows the line that says a member has joined, with the time behind it. MessageItem uses it in
 * place of the normal message area for messages of the kind 'join', so such a row has no
 * reactions, reply or action sheet.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { Ico } from '../../kit/Ico';
import { spacesStyles, useS } from '../../kit/tokens';
import { useMemberDisplay } from '../../kit/useMemberDisplay';
import type { SpaceMessage } from '../../model/message';
import { InlineLink } from '../content/InlineLink';
import { MessageTime } from './Author';

interface JoinRowProps {
  message: SpaceMessage;
  onPressUser: (userId: string) => void;
}

export function JoinRow({ message: { spaceId, authorId, createdAt }, onPressUser }: JoinRowProps) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const { name } = useMemberDisplay(spaceId, authorId);
  // The name needs its own link, but its place depends on the language. So a line break is
  // inserted as the name and the sentence is split there: "Welcome, {name}!" gives "Welcome, " and
  // "!". The translation must not contain another line break, because the text after it would be
  // lost.
  const [before, after] = t('spaces.msg.joined', { name: '\n' }).split('\n');

  return (
    <View style={styles.row}>
      <View style={styles.lead}>
        <Ico name="arrow-forward" size={18} color={S.success} />
      </View>
      <View style={styles.words}>
        <Text style={styles.text}>
          {before}
          <InlineLink onPress={() => onPressUser(authorId)} style={styles.name}>
            {name}
          </InlineLink>
          {after}
        </Text>
        <MessageTime iso={createdAt} long />
      </View>
    </View>
  );
}

/**
 * The lead is 72 wide to match a normal message, which has a border of 2 and a lead of 70.
 */
const useStyles = spacesStyles((S) => ({
  row: { paddingTop: 14, paddingBottom: 2, paddingRight: 16, flexDirection: 'row' },
  lead: { width: 72, paddingTop: 2, alignItems: 'center' },
  words: { flex: 1, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 6 },
  text: { flexShrink: 1, color: S.text2, fontSize: 14.5, lineHeight: 22 },
  name: { color: S.text, fontWeight: '700' },
}));
