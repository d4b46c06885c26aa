import type { SpaceMessage } from '../../model/message';
import { has, P, type PermissionBits } from '../../model/permissions';
import { mediaLabel } from '../../model/spaceMedia';
import { isStored } from '../../state/messagePage';

/**
 * Which actions the person can use. Most need a message that was sent, because the server doesn't
 * know others.
 */
export function actionsFor(message: SpaceMessage, myId: string, perms: PermissionBits) {
  const isSent = isStored(message);
  const isOwn = message.authorId === myId;
  const isText = !message.locked && !mediaLabel(message.content);
  const manages = has(perms, P.MANAGE_MESSAGES);
  return {
    react: isSent && has(perms, P.ADD_REACTIONS),
    reply: isSent,
    thread: isSent && !message.threadId,
    edit: isSent && isOwn && isText,
    pin: isSent && (manages || has(perms, P.PIN_MESSAGES)),
    copy: isText && message.content !== '',
    markUnread: isSent,
    delete: !message.pending && (isOwn || manages),
  };
}
