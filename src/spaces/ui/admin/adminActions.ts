/*
 * Sends changes of channel overwrites and guardian rules to the backend through the store's run.
 * Changes are queued by key, overwrites by channel id and rules by space id, so two channels do
 * not wait for each other. The caller passes a function, which is applied to the state found when
 * its turn comes. Overwrites are read from the store, so their turn also waits for the store to
 * catch up; rules are fetched anew each time.
 */
import { within } from '@/core/auth/within';
import { generateUUID } from '@/core/backend';
import { KeyedMutex } from '@/core/crypto/keyedMutex';
import type { SpacesBackend } from '../../backend/spacesBackend';
import { useSpacesStore } from '../../backend/store/spacesStore';
import type { PermissionOverwrite } from '../../model/channel';
import { DEFAULT_MENTION_LIMIT, type GuardianKind, type GuardianRule } from '../../model/guardian';
import { channelOf } from '../selectors';
import { type Bits, overwriteFor, type Target } from './adminRules';

/** A change is sent whole. So each waits for the one before it, or a quick second tap would undo the first. */
const turns = new KeyedMutex();
const ECHO_LIMIT_MS = 3000;

export const run = <Result>(
  operation: (backend: SpacesBackend) => Promise<Result>,
  successText?: string,
) => useSpacesStore.getState().run(operation, successText);

export function changeOverwrite(
  spaceId: string,
  channelId: string,
  target: Target,
  change: (now: Bits) => Bits,
) {
  // A function, as it is read again on each store update during the wait below.
  const stored = () =>
    overwriteFor(channelOf(useSpacesStore.getState(), spaceId, channelId), target);
  return turns.run(channelId, () =>
    run(async (backend) => {
      const { allow, deny } = change(stored());
      const wanted: PermissionOverwrite = { type: target.type, id: target.id, allow, deny };
      await backend.setOverwrite(channelId, wanted);
      // A bit set in both is awaited under allow alone: allow 0b01 with deny 0b11 is expected back
      // as deny 0b10.
      await untilStored(() => stored().allow === allow && stored().deny === (deny & ~allow));
    }),
  );
}

export const removeOverwrite = (channelId: string, { type, id }: Target) =>
  turns.run(channelId, () => run((backend) => backend.removeOverwrite(channelId, type, id)));

/** Makes the rule of this kind only where the backend says that there is none. */
export function changeRule(
  place: { spaceId: string; kind: GuardianKind; name: string },
  change: (now: GuardianRule) => Partial<GuardianRule>,
  successText: string,
) {
  return turns.run(place.spaceId, () =>
    run(async (backend) => {
      const rules = await backend.listGuardianRules(place.spaceId);
      // The name in place counts only for a new rule; a found one keeps its own unless the change
      // returns another.
      const rule = rules.find(({ kind }) => kind === place.kind) ?? {
        ...place,
        id: generateUUID(),
        keywords: [],
        mentionLimit: DEFAULT_MENTION_LIMIT,
        enabled: true,
        exemptRoleIds: [],
      };
      await backend.saveGuardianRule({ ...rule, ...change(rule) });
    }, successText),
  );
}

export const removeRule = ({ spaceId, id }: GuardianRule) =>
  turns.run(spaceId, () => run((backend) => backend.deleteGuardianRule(spaceId, id)));

/** The store learns of a change by an event, which can come after the answer. */
async function untilStored(isThere: () => boolean): Promise<void> {
  if (isThere()) return;
  let unsubscribe = () => {};
  // Nothing is awaited between the check above and this subscription, so no update can slip by
  // unheard.
  const heard = new Promise<void>((resolve) => {
    unsubscribe = useSpacesStore.subscribe(() => isThere() && resolve());
  });
  await within(ECHO_LIMIT_MS, heard);
  unsubscribe();
}
