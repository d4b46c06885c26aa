import type { UserSummary } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { IconButton } from '@/ui/IconButton';
import { NameRow } from '@/ui/list/NameRow';
import { Rise } from '@/ui/motion/Rise';
import { Spinner } from '@/ui/Spinner';

export interface PersonProps {
  user: UserSummary;
  /** Position in the list. The people of a new list appear one after another. */
  index: number;
  enters: boolean;
  /** Whether the chat with this person is being created. */
  busy: boolean;
  onMessage: () => void;
  onCall: () => void;
}

/** One person on a narrow screen. */
export function PersonRow({ user, index, enters, busy, onMessage, onCall }: PersonProps) {
  const t = useT();
  const { c } = useTheme();
  const { displayName, username, about } = user;
  return (
    <Rise index={index} enters={enters}>
      <NameRow
        picture={<Avatar name={displayName} size={48} />}
        name={displayName}
        detail={about ? `@${username}  ·  ${about}` : `@${username}`}
        label={t('contacts.messagePerson', { name: displayName })}
        onPress={onMessage}
        disabled={busy}
        beside={
          busy ? (
            <Spinner color={c.accent} />
          ) : (
            <IconButton
              icon="phone"
              color={c.accentText}
              label={t('contacts.callPerson', { name: displayName })}
              onPress={onCall}
            />
          )
        }
      />
    </Rise>
  );
}
