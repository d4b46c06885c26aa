/*
 * Sends admin changes to the backend through the store's run function and, for most of them, waits
 * until the store has the result. Forms send a patch and wait for the record to be replaced. Quick
 * taps on role order, a member's roles, channel overwrites and rules wait their turn by key, and
 * each reads the current state only when its turn comes. The order of read, write and wait is what
 * lets the next change build on the last.
 */
import { generateUUID } from '@/core/backend';
import { KeyedMutex } from '@/core/keyedMutex';
import { within } from '@/core/within';
import type { ChannelPatch, RolePatch, SpacePatch, SpacesBackend } from '../backend/spacesBackend';
import type { SpaceChannel } from '../model/channel';
import { DEFAULT_MENTION_LIMIT, type GuardianKind, type GuardianRule } from '../model/guardian';
import { rankedRoles } from '../model/permissionRules';
import { NONE } from '../model/permissions';
import type { SpaceMember, SpaceRole } from '../model/space';
import { channelOf, dataOf, memberOf } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';
import { type Bits, movedBy, type OverwriteTarget, overwriteFor, ROLE_COLORS } from './adminRules';

type Operation<Result = unknown> = (backend: SpacesBackend) => Promise<Result>;

/**
 * Runs changes of the same record one after the other. Each change sends the whole record, so a
 * quick second tap would otherwise undo the first.
 */
const turns = new KeyedMutex();
/**
 * A turn keeps its key while it waits for the store, so without a limit one lost event would hold
 * up later changes of the same record.
 */
const ECHO_LIMIT_MS = 3000;

const state = useSpacesStore.getState;

export const run = <Result>(operation: Operation<Result>, successText?: string) =>
  state().run(operation, successText);

/**
 * The lock lies around the whole run, including the wait for the store. Changes with different
 * keys still run side by side.
 */
const runInTurn = (key: string, operation: Operation, successText?: string) =>
  turns.run(key, () => run(operation, successText));

export const saveSpace = (spaceId: string, patch: SpacePatch, successText: string) =>
  run(
    heardBack(
      () => state().spaces[spaceId],
      (backend) => backend.updateSpace(spaceId, patch),
    ),
    successText,
  );

export const saveChannel = (
  { id, spaceId }: SpaceChannel,
  patch: ChannelPatch,
  successText: string,
) =>
  run(
    heardBack(
      () => channelOf(state(), spaceId, id),
      (backend) => backend.updateChannel(id, patch),
    ),
    successText,
  );

/**
 * The permissions of the role as the form knew it go along with the patch, so the backend gets
 * both the starting value and the wanted one.
 */
export const saveRole = (
  { id, spaceId, permissions }: SpaceRole,
  patch: RolePatch,
  successText: string,
) =>
  run(
    heardBack(
      () => dataOf(state(), spaceId).roles.find((role) => role.id === id),
      (backend) => backend.updateRole(id, spaceId, patch, permissions),
    ),
    successText,
  );

const randomColor = () => ROLE_COLORS[Math.floor(Math.random() * 10)];
/**
 * Colour of the next role. Changes only after a role was created, because a retry with another
 * colour would create a second role.
 */
let nextColor = randomColor();

/**
 * The colour is read before the request and replaced only after a success. A failed call therefore
 * leaves it alone, and the next attempt sends the same one.
 */
export async function createRole(spaceId: string, name: string) {
  const role = { name, color: nextColor };
  const created = await run((backend) => backend.createRole(spaceId, role));
  if (created) nextColor = randomColor();
  return created;
}

/** Moves a role by one place. -1 is up. */
export function moveRole({ id, spaceId }: SpaceRole, step: -1 | 1) {
  const stored = () => rankedRoles(dataOf(state(), spaceId).roles).map((role) => role.id);
  return runInTurn(`roles ${spaceId}`, async (backend) => {
    // The order is read inside the turn. Read at the tap, two quick moves up from third place
    // would both ask for second place. Nothing is sent if movedBy finds no move to make.
    const wanted = movedBy(stored(), id, step);
    if (!wanted) return;
    await backend.reorderRoles(spaceId, wanted);
    // Comparing the joined ids checks the whole order and not only the place of the moved role.
    await untilStored(() => stored().join() === wanted.join());
  });
}

export function setHoldsRole(
  { spaceId, userId }: Pick<SpaceMember, 'spaceId' | 'userId'>,
  roleId: string,
  holds: boolean,
) {
  const stored = () => memberOf(dataOf(state(), spaceId), userId)?.roleIds ?? [];
  return runInTurn(`member ${spaceId} ${userId}`, async (backend) => {
    const known = stored();
    // The role is taken out first in both cases, so adding one that the member already has doesn't
    // list it twice.
    const others = known.filter((id) => id !== roleId);
    await backend.setMemberRoles(spaceId, userId, holds ? [...others, roleId] : others, known);
    // Looks only at this role, so a change of the member's other roles doesn't prolong the wait.
    await untilStored(() => stored().includes(roleId) === holds);
  });
}

export function changeOverwrite(
  { id: channelId, spaceId }: SpaceChannel,
  target: OverwriteTarget,
  change: (now: Bits) => Bits,
) {
  const stored = () => overwriteFor(channelOf(state(), spaceId, channelId), target);
  // Overwrites and syncWithCategory use the bare channel id as key, so they also wait for each
  // other within a channel.
  return runInTurn(channelId, async (backend) => {
    const known = stored();
    const { allow, deny } = change(known);
    await backend.setOverwrite(channelId, { type: target.type, id: target.id, allow, deny }, known);
    // Compare only the permissions switched here, because another admin may have switched others.
    const switched = (allow ^ known.allow) | (deny ^ known.deny);
    // With allow going from 0b001 to 0b011, switched is 0b010. If another admin has also allowed
    // 0b100, the store holds 0b111, and (0b111 ^ 0b011) & 0b010 is still zero, so the wait ends.
    await untilStored(
      () => (((stored().allow ^ allow) | (stored().deny ^ deny)) & switched) === NONE,
    );
  });
}

export const removeOverwrite = ({ id, spaceId }: SpaceChannel, target: OverwriteTarget) =>
  runInTurn(id, async (backend) => {
    await backend.removeOverwrite(id, target.type, target.id);
    // An overwrite counts as removed once it neither allows nor denies anything.
    await untilStored(() => {
      const { allow, deny } = overwriteFor(channelOf(state(), spaceId, id), target);
      return !(allow | deny);
    });
  });

export const syncWithCategory = ({ id, spaceId }: SpaceChannel, successText: string) =>
  runInTurn(
    id,
    async (backend) => {
      await backend.syncWithCategory(id);
      // Only an explicit false keeps waiting, so a channel that has left the store ends the wait
      // as well.
      await untilStored(() => channelOf(state(), spaceId, id)?.synced !== false);
    },
    successText,
  );

/** Changes the space's rule of this kind. Creates it only if the backend has none. */
export const changeRule = (
  place: { spaceId: string; kind: GuardianKind; name: string },
  change: (now: GuardianRule) => Partial<GuardianRule>,
  successText: string,
) =>
  runInTurn(
    `rules ${place.spaceId}`,
    async (backend) => {
      // The rules are loaded from the backend within the turn, so a change queued behind another
      // sees what that one saved. If loading fails, the error leaves the function before anything
      // is saved.
      const rules = await backend.listGuardianRules(place.spaceId);
      const rule = rules.find(({ kind }) => kind === place.kind) ?? {
        ...place,
        id: generateUUID(),
        keywords: [],
        mentionLimit: DEFAULT_MENTION_LIMIT,
        enabled: true,
        exemptRoleIds: [],
      };
      // The changed fields come last and so win over the loaded ones, while the rest of the rule
      // is sent back as it was.
      await backend.saveGuardianRule({ ...rule, ...change(rule) });
    },
    successText,
  );

export const removeRule = ({ spaceId, id }: GuardianRule) =>
  runInTurn(`rules ${spaceId}`, (backend) => backend.deleteGuardianRule(spaceId, id));

/**
 * Resolves when the store has the changed record, because the backend may store a name in another
 * form.
 */
const heardBack =
  (stored: () => unknown, write: Operation): Operation<true> =>
  async (backend) => {
    // Has to be read before the write, because the event can reach the store before the response
    // arrives.
    const before = stored();
    await write(backend);
    // Compares by identity: a new object in the store ends the wait, whatever its content.
    await untilStored(() => stored() !== before);
    return true;
  };

/** Waits up to 3 seconds for the event that updates the store. It can arrive after the response. */
async function untilStored(isThere: () => boolean): Promise<void> {
  // The subscription reports only later updates, so a change that is already there has to be
  // noticed here. Nothing can come in between, because no await separates this check from
  // subscribing.
  if (isThere()) return;
  let unsubscribe = () => {};
  const heard = new Promise<void>((resolve) => {
    // The promise runs this function at once, so unsubscribe is already the real one when the wait
    // begins.
    unsubscribe = useSpacesStore.subscribe(() => isThere() && resolve());
  });
  await within(ECHO_LIMIT_MS, heard);
  unsubscribe();
}
