/*
 * Finds and lists what can be mentioned at the place where the person types. The hook turns a
 * trigger into suggestions with the help of the space's data and the known users, and gives an
 * empty list without a trigger. The component draws such a list and hands the picked entry back
 * whole; putting it into the text is left to the caller.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { arrowKeys } from '@/ui/arrowKeys';
import { ScrollArea } from '@/ui/ScrollArea';
import { canHover } from '@/ui/useLayout';
import { Avatar } from '../../kit/Avatar';
import { Hoverable } from '../../kit/Hoverable';
import { Ico } from '../../kit/Ico';
import { SectionLabel } from '../../kit/SectionLabel';
import { roleInk, spacesStyles, useS } from '../../kit/tokens';
import { useSpaceData } from '../../state/selectors';
import { useSpacesStore } from '../../state/spacesStore';
import { type MentionSuggestion, suggestionsFor, type Trigger } from './mentions';

export function useSuggestions(
  spaceId: string,
  trigger: Trigger | null,
  mayMentionEveryone: boolean,
): MentionSuggestion[] {
  const t = useT();
  // Without a trigger, null goes in instead of the space id, because no data is needed then.
  const data = useSpaceData(trigger && spaceId);
  // Gives null while there is no trigger, so that changes to users don't render the composer again
  // during ordinary typing.
  const users = useSpacesStore((state) => trigger && state.users);
  return trigger && users
    ? suggestionsFor(t, trigger, { spaceId, data, users, mayMentionEveryone })
    : [];
}

interface SuggestionsProps {
  suggestions: MentionSuggestion[];
  onPick: (suggestion: MentionSuggestion) => void;
}

/**
 * Used for suggestions without a `userId`; those with one show an avatar instead.
 */
const ICONS = {
  channel: 'chatbox-outline',
  role: 'shield',
  everyone: 'megaphone-outline',
  user: 'person',
} as const;

/** With a mouse, the first suggestion is highlighted, because the Enter key picks it. */
export function Suggestions({ suggestions, onPick }: SuggestionsProps) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const users = useSpacesStore((state) => state.users);
  // The first entry decides for the whole list, which works because channels are not mixed with
  // members or roles: "#ev" offers channels only. An empty list gets the title for members and
  // roles.
  const title = t(
    suggestions[0]?.kind === 'channel'
      ? 'spaces.composer.channels'
      : 'spaces.composer.membersRoles',
  );

  return (
    <View role="group" aria-label={title} {...arrowKeys('[role=button]')} style={styles.panel}>
      <SectionLabel style={styles.title}>{title}</SectionLabel>
      <ScrollArea>
        {suggestions.map((suggestion, place) => {
          // `token` is also the React key, so it has to be unique within the list. Names would not
          // do, as a member and a role can share one. `color` is optional: the label falls back to
          // the normal text colour, and is otherwise adapted by `roleInk`, while the icon takes
          // the colour unchanged.
          const { kind, label, sub, token, color, userId } = suggestion;
          return (
            <Hoverable
              key={token}
              aria-label={label}
              onPress={() => onPick(suggestion)}
              style={[styles.row, place === 0 && canHover() && styles.first]}
            >
              <View style={styles.icon}>
                {userId ? (
                  <Avatar id={userId} name={label} url={users[userId]?.avatarUrl} size={24} />
                ) : (
                  <Ico name={ICONS[kind]} size={18} color={color} />
                )}
              </View>
              <Text numberOfLines={1} style={[styles.label, color && { color: roleInk(S, color) }]}>
                {label}
              </Text>
              <Text numberOfLines={1} style={styles.sub}>
                {sub}
              </Text>
            </Hoverable>
          );
        })}
      </ScrollArea>
    </View>
  );
}

/**
 * The icon column is as wide as the 24 point avatar, so labels line up whether a row has an avatar
 * or the smaller 18 point icon. The label grows and the second text doesn't, which moves the
 * latter to the end of the row.
 */
const useStyles = spacesStyles((S) => ({
  panel: {
    flexShrink: 1,
    marginBottom: 6,
    padding: 6,
    borderRadius: 8,
    borderWidth: 1,
    borderColor: S.border,
    backgroundColor: S.bg1,
  },
  title: { paddingHorizontal: 8, paddingVertical: 4 },
  row: {
    minHeight: 38,
    paddingHorizontal: 8,
    borderRadius: 4,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
  },
  first: { backgroundColor: S.active },
  icon: { width: 24, alignItems: 'center' },
  label: { flexGrow: 1, flexShrink: 1, color: S.text, fontSize: 14, fontWeight: '500' },
  sub: { flexShrink: 1, color: S.text3, fontSize: 12.5 },
}));
