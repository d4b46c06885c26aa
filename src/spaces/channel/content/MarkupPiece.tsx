import { useState } from 'react';
import { Text } from 'react-native';
import { useT } from '@/i18n/translate';
import { openLink } from '@/platform/system/otherApps';
import { textEdge } from '@/platform/system/textEdge';
import { useSpacesPrefs } from '../../backend/spacesPrefs';
import { useSpacesStore } from '../../backend/store/spacesStore';
import type { MarkupToken } from '../../model/markup';
import { roleColorHex } from '../../model/permissionRules';
import { roleInk, spacesStyles, useS } from '../../ui/kit/tokens';
import { channelOf, dataOf, useMemberDisplay, useMyId } from '../../ui/selectors';
import { InlineLink } from './InlineLink';

/** Where a text stands, and what a press on a mention does there. */
export interface MarkupPlace {
  spaceId: string;
  onPressUser?: (userId: string) => void;
  onPressChannel?: (channelId: string) => void;
}

export function MarkupPiece({ token, ...place }: MarkupPlace & { token: MarkupToken }) {
  const styles = useStyles();
  switch (token.t) {
    case 'text':
    case 'codeblock':
      return token.v;
    case 'spoiler':
      return <Spoiler text={token.v} />;
    case 'link':
      return (
        <InlineLink onPress={() => openLink(token.v)} style={styles.link}>
          {token.v}
        </InlineLink>
      );
    case 'everyone':
      return <Text style={styles.mention}>{marked(token.v)}</Text>;
    case 'user':
      return <UserMention id={token.id} {...place} />;
    case 'role':
      return <RoleMention id={token.id} {...place} />;
    case 'channel':
      return <ChannelMention id={token.id} {...place} />;
    case 'code':
      return <Text style={styles.code}>{marked(token.v)}</Text>;
    default:
      return <Text style={styles[token.t]}>{token.v}</Text>;
  }
}

const marked = (words: string) => `${textEdge}${words}${textEdge}`;

function Spoiler({ text }: { text: string }) {
  const styles = useStyles();
  const revealsAll = useSpacesPrefs((prefs) => prefs.revealSpoilers);
  const [isRevealed, setRevealed] = useState(false);
  if (revealsAll || isRevealed) return <Text style={styles.revealed}>{text}</Text>;
  return (
    <InlineLink onPress={() => setRevealed(true)} style={styles.hidden}>
      {text.replace(/[^\n]/g, '█')}
    </InlineLink>
  );
}

type MentionProps = MarkupPlace & { id: string };

function UserMention({ id, spaceId, onPressUser }: MentionProps) {
  const styles = useStyles();
  const { name } = useMemberDisplay(spaceId, id);
  const isMe = useMyId() === id;
  return (
    <InlineLink
      onPress={onPressUser && (() => onPressUser(id))}
      style={[styles.mention, isMe && styles.me]}
    >
      <Text>{marked(`@${name}`)}</Text>
    </InlineLink>
  );
}

function RoleMention({ id, spaceId }: MentionProps) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const role = useSpacesStore((state) =>
    dataOf(state, spaceId).roles.find((role) => role.id === id),
  );
  const color = roleInk(S, roleColorHex(role?.color)) ?? S.accentLight;
  return (
    <Text style={[styles.mention, { color, backgroundColor: `${color}22` }]}>
      {marked(`@${role?.name ?? t('spaces.msg.deletedRole')}`)}
    </Text>
  );
}

function ChannelMention({ id, spaceId, onPressChannel }: MentionProps) {
  const t = useT();
  const styles = useStyles();
  const name = useSpacesStore((state) => channelOf(state, spaceId, id)?.name);
  return (
    <InlineLink
      onPress={name && onPressChannel ? () => onPressChannel(id) : undefined}
      style={styles.mention}
    >
      <Text>{marked(`#${name ?? t('spaces.msg.unknownChannel')}`)}</Text>
    </InlineLink>
  );
}

const useStyles = spacesStyles((S) => ({
  bold: { fontWeight: '800' },
  italic: { fontStyle: 'italic' },
  strike: { textDecorationLine: 'line-through' },
  code: {
    paddingHorizontal: 3,
    borderRadius: 3,
    backgroundColor: S.bg3,
    fontFamily: S.font.mono,
    fontSize: 13.5,
  },
  link: { color: S.accentLight, textDecorationLine: 'underline' },
  mention: {
    paddingHorizontal: 2,
    borderRadius: 3,
    backgroundColor: S.active,
    color: S.accentLight,
    fontWeight: '500',
  },
  me: { backgroundColor: S.activeBorder, color: S.text },
  hidden: { borderRadius: 4, backgroundColor: S.field, color: S.field },
  revealed: { borderRadius: 4, backgroundColor: S.border },
}));
