/*
 * Checks which actions actionsFor offers for a table of messages and permission bits. Each row
 * overrides fields of a message that asha wrote and asha looks at.
 */
import { expect, test } from 'vitest';
import type { SpaceMessage } from '../../model/message';
import { P } from '../../model/permissions';
import { actionsFor } from './messageActionRules';

test.each<[Partial<SpaceMessage>, bigint, string]>([
  [{}, P.ADD_REACTIONS, 'react reply thread edit copy markUnread delete'],
  [{ authorId: 'bela', threadId: 'aside' }, P.PIN_MESSAGES, 'reply pin copy markUnread'],
  [{ authorId: 'bela' }, P.MANAGE_MESSAGES, 'reply thread pin copy markUnread delete'],
  [{ content: '<sticker:halu/halu-faces/grin>' }, 0n, 'reply thread markUnread delete'],
  [{ locked: true }, 0n, 'reply thread markUnread delete'],
  [{ pending: true }, P.ADD_REACTIONS | P.MANAGE_MESSAGES, 'copy'],
  [{ failed: true }, P.ADD_REACTIONS | P.MANAGE_MESSAGES, 'copy delete'],
])('what Asha can do with %j', (fields, perms, offered) => {
  const message = { authorId: 'asha', content: 'hello', ...fields } as SpaceMessage;
  const actions = Object.entries(actionsFor(message, 'asha', perms));
  // Object.entries keeps the order in which actionsFor lists its keys, so the expected strings
  // must follow that order too.
  expect(actions.flatMap(([name, may]) => (may ? name : [])).join(' ')).toBe(offered);
});
