/*
 * Renders one token of a message's markup. `MarkupPiece` picks the output by the token's kind and
 * hands the space and the tap handlers on to the mentions. User, role and channel mentions look up
 * the current name by id, then share `Mention` for their looks. Whether a mention can be tapped
 * depends on whether it passes `onPress` down to `InlineLink`.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { useT } from '@/i18n/translate';
import { MarkedWords } from '@/platform/system/MarkedWords';
import { openLink } from '@/platform/system/otherApps';
import { WebAddress } from '@/platform/system/WebAddress';
import { roleInk, spacesStyles, useS } from '../../kit/tokens';
import { useMemberDisplay } from '../../kit/useMemberDisplay';
import type { MarkupToken } from '../../model/markup';
import { roleColorHex } from '../../model/permissionRules';
import { channelOf, dataOf, useMyId } from '../../state/selectors';
import { useSpacesPrefs } from '../../state/spacesPrefs';
import { useSpacesStore } from '../../state/spacesStore';
import { InlineLink } from './InlineLink';

/** The space that a text belongs to, and what a tap on its mentions does. */
export interface MarkupPlace {
  spaceId: string;
  onPressUser?: (userId: string) => void;
  onPressChannel?: (channelId: string) => void;
}

export function MarkupPiece({ token, ...place }: MarkupPlace & { token: MarkupToken }) {
  const S = useS();
  const styles = useStyles();
  switch (token.t) {
    // Returns a bare string, which React Native accepts only inside a `Text`, so the caller has to
    // supply one.
    case 'text':
    case 'codeblock':
      return token.v;
    case 'spoiler':
      return <Spoiler text={token.v} />;
    case 'link':
      return (
        <InlineLink onPress={() => openLink(token.v)} style={styles.link}>
          <WebAddress>{token.v}</WebAddress>
        </InlineLink>
      );
    case 'everyone':
      return <Mention words={token.v} />;
    case 'user':
      return <UserMention id={token.id} {...place} />;
    case 'role':
      return <RoleMention id={token.id} {...place} />;
    case 'channel':
      return <ChannelMention id={token.id} {...place} />;
    case 'code':
      return (
        <Text style={styles.code}>
          <MarkedWords color={S.bg3}>{token.v}</MarkedWords>
        </Text>
      );
    // The remaining kinds use their own name as the key of a style. A new kind without a case
    // above needs an entry in `useStyles`.
    default:
      return <Text style={styles[token.t]}>{token.v}</Text>;
  }
}

function Spoiler({ text }: { text: string }) {
  const S = useS();
  const revealsAll = useSpacesPrefs((prefs) => prefs.revealSpoilers);
  // Kept per spoiler and only while it is mounted, so a spoiler that is mounted anew starts out
  // covered.
  const [isRevealed, setRevealed] = useState(false);
  if (revealsAll || isRevealed) return <MarkedWords color={S.border}>{text}</MarkedWords>;
  // Covers the text with blocks in the same colour as their background, so the words themselves
  // are not rendered before the tap. Line breaks stay, which keeps the number of written lines.
  // The pattern counts UTF-16 units, so `👍` becomes two blocks.
  return (
    <InlineLink onPress={() => setRevealed(true)} style={{ color: S.field }}>
      <MarkedWords color={S.field}>{text.replace(/[^\n]/g, '█')}</MarkedWords>
    </InlineLink>
  );
}

type MentionProps = MarkupPlace & { id: string };

function Mention({
  words,
  color,
  background,
  onPress,
}: {
  words: string;
  color?: string;
  background?: string;
  onPress?: () => void;
}) {
  const S = useS();
  return (
    <InlineLink onPress={onPress} style={{ color: color ?? S.accentLight, fontWeight: '500' }}>
      <MarkedWords color={background ?? S.active}>{words}</MarkedWords>
    </InlineLink>
  );
}

function UserMention({ id, spaceId, onPressUser }: MentionProps) {
  const S = useS();
  const { name } = useMemberDisplay(spaceId, id);
  // A mention of the reader gets its own colours. For others, the spread of `false` adds nothing
  // and the defaults of `Mention` apply.
  const isMe = useMyId() === id;
  return (
    <Mention
      words={`@${name}`}
      onPress={onPressUser && (() => onPressUser(id))}
      {...(isMe && { color: S.text, background: S.activeBorder })}
    />
  );
}

function RoleMention({ id, spaceId }: MentionProps) {
  const t = useT();
  const S = useS();
  // Finds nothing once the role is deleted. The mention then gets a substitute name, and a missing
  // colour falls back to the accent colour.
  const role = useSpacesStore((state) =>
    dataOf(state, spaceId).roles.find((role) => role.id === id),
  );
  // The background adds two hex digits for opacity to this colour, so it has to be in six-digit
  // hex form. `#336699` becomes `#33669922`, which is about 13% opaque.
  const color = roleInk(S, roleColorHex(role?.color)) ?? S.accentLight;
  return (
    <Mention
      words={`@${role?.name ?? t('spaces.msg.deletedRole')}`}
      color={color}
      background={`${color}22`}
    />
  );
}

function ChannelMention({ id, spaceId, onPressChannel }: MentionProps) {
  const t = useT();
  // Without a name the channel is unknown, and the mention is then plain text even if a handler
  // was given.
  const name = useSpacesStore((state) => channelOf(state, spaceId, id)?.name);
  return (
    <Mention
      words={`#${name ?? t('spaces.msg.unknownChannel')}`}
      onPress={name && onPressChannel ? () => onPressChannel(id) : undefined}
    />
  );
}

const useStyles = spacesStyles((S) => ({
  bold: { fontWeight: '800' },
  italic: { fontStyle: 'italic' },
  strike: { textDecorationLine: 'line-through' },
  code: { fontFamily: S.font.mono, fontSize: 13.5 },
  link: { color: S.accentLight, textDecorationLine: 'underline' },
}));
