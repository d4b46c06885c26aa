/*
 * Fills the local database with a few invented chats for the demo account, so that the app has
 * something to show without a server. The chats are written down as short scripts whose times are
 * minutes before the moment of seeding. Seeding turns them into the same message and conversation
 * records that the storage uses for other chats, and writes the messages before the conversations.
 */
import { DEMO_USER_ID, useAuthStore } from '@/core/auth/authStore';
import type {
  ConversationMember,
  ConversationRecord,
  GroupRole,
  UserSummary,
} from '@/core/storage/conversationRecord';
import { databaseService } from '@/core/storage/databaseService';
import type { MessageRecord } from '@/core/storage/messageRecord';

/**
 * These calls run while the module loads. That works because "contact" is a function declaration;
 * the arrow functions further down could not be called yet.
 */
const MEERA = contact('meera', 'Meera Iyer', 'Architect');
const KABIR = contact('kabir', 'Kabir Khan', 'Photographer');
const TARA = contact('tara', 'Tara Bose', 'Teacher');

/** The people whom the demo account knows. */
export const DEMO_CONTACTS: UserSummary[] = [MEERA, KABIR, TARA];

interface Line {
  /** Missing if the person who uses the demo wrote the line. */
  from?: UserSummary;
  /**
   * Counted back from the time of seeding. The lines of a chat must go from oldest to newest,
   * because the person's last answer is searched from the end.
   */
  minutesAgo: number;
  text: string;
}

interface Chat {
  id: string;
  /**
   * Its presence makes the chat a group, with the person as owner. Without it, the first of the
   * others becomes the partner of a direct chat.
   */
  groupName?: string;
  others: UserSummary[];
  createdMinutesAgo: number;
  lines: Line[];
}

const CHATS: Chat[] = [
  {
    id: 'demo-chat-meera',
    others: [MEERA],
    createdMinutesAgo: 600,
    lines: [
      {
        from: MEERA,
        minutesAgo: 25,
        text: 'Only our own devices can read this chat. Not even the server can.',
      },
      { minutesAgo: 20, text: 'The photos I send you, too?' },
      { from: MEERA, minutesAgo: 12, text: 'Each one is locked with a key of its own.' },
    ],
  },
  {
    id: 'demo-chat-kabir',
    others: [KABIR],
    createdMinutesAgo: 900,
    lines: [
      { from: KABIR, minutesAgo: 50, text: 'Our calls are end-to-end encrypted, too.' },
      { minutesAgo: 45, text: 'So nobody can listen in.' },
    ],
  },
  {
    id: 'demo-group-core',
    groupName: 'Team Banyan',
    others: [MEERA, TARA],
    createdMinutesAgo: 2000,
    lines: [
      { from: TARA, minutesAgo: 120, text: 'Groups are end-to-end encrypted as well. Nice.' },
    ],
  },
];

/** Stores the demo chats if there are none yet. After that, they behave like any other chats. */
export async function seedDemoData(now = Date.now()): Promise<void> {
  const cached = await databaseService.getCachedConversations();
  // Stops without a list, since it is unknown then whether chats exist, and also if there is at
  // least one chat.
  if (!cached || cached.length > 0) return;
  const time = (minutesAgo: number) => new Date(now - minutesAgo * 60_000).toISOString();
  // Flattened, so that the ids count on across chats: the first chat gets demo-1 to demo-3, the
  // second demo-4 and demo-5, the group demo-6.
  const messages = CHATS.flatMap((chat) => chat.lines.map((line) => ({ chat, line })));
  // The chats are stored last, because they show that the demo data is complete.
  await databaseService.saveMessages(
    messages.map(({ chat, line }, i) => toMessage(`demo-${i + 1}`, chat, line, time)),
  );
  await databaseService.saveConversations(CHATS.map((chat) => toConversation(chat, time)));
}

type Clock = (minutesAgo: number) => string;

function toConversation(chat: Chat, time: Clock): ConversationRecord {
  const { id, groupName = null, createdMinutesAgo, lines } = chat;
  // The extra function is needed, because "map" would otherwise pass the index as the role.
  const others = chat.others.map((person) => member(person));
  const { username = '', displayName = '' } = useAuthStore.getState().user ?? {};
  const me = { id: DEMO_USER_ID, username, displayName, avatarReference: null, about: null };
  // Messages before the person's own last answer count as read.
  const answer = lines.findLast(({ from }) => !from);
  // In the first chat this is 20 minutes ago, the time of the person's only line. The group has no
  // answer, so it gets null.
  const lastReadAt = answer ? time(answer.minutesAgo) : null;
  return {
    id,
    conversationType: groupName ? 'group' : 'direct',
    groupName,
    otherUser: groupName ? undefined : others[0],
    members: [
      { ...member(me, groupName ? 'owner' : 'member'), lastReadAt },
      // Nobody reads the demo chats, so all new messages are shown as read at once.
      ...others.map((person) => ({ ...person, lastReadAt: '9999' })),
    ],
    unreadCount: 0,
    createdAt: time(createdMinutesAgo),
    updatedAt: time(Math.min(...lines.map(({ minutesAgo }) => minutesAgo))),
    pinnedAt: null,
    archivedAt: null,
  };
}

/**
 * A line without a sender becomes an own message, which shows in the sender's id, the device, the
 * name and the "isOwn" flag.
 */
const toMessage = (id: string, chat: Chat, line: Line, time: Clock): MessageRecord => ({
  id,
  conversationId: chat.id,
  senderDeviceId: line.from ? `${line.from.id}-device` : 'demo-device',
  senderUserId: line.from?.id ?? DEMO_USER_ID,
  senderName: line.from?.displayName ?? 'You',
  content: line.text,
  messageType: 'text',
  replyToMessageId: null,
  replyPreview: null,
  reactions: [],
  status: 'read',
  isOwn: !line.from,
  createdAt: time(line.minutesAgo),
  expiresAt: null,
  deletedAt: null,
  editedAt: null,
  revokedAt: null,
});

const member = (person: UserSummary, role: GroupRole = 'member'): ConversationMember => ({
  ...person,
  role,
  lastDeliveredAt: null,
  lastReadAt: null,
});

function contact(username: string, displayName: string, about: string): UserSummary {
  return { id: `demo-${username}`, username, displayName, about, avatarReference: null };
}
