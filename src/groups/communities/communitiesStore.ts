/*
 * Holds the communities, their groups and their members for the screens, and sends changes to the
 * repository. A load takes a writer for its key before its request starts and stores the answer
 * through it. Changes don't edit the state from their arguments: `thenLoad` fetches the community
 * again after a change, and `thenForget` drops it after leaving or deleting.
 */
import { create } from 'zustand';
import { cleanName } from '@/core/cleanName';
import type { GroupRole } from '@/core/storage/conversationRecord';
import { storeWriter } from '@/core/storeWriter';
import type { GroupInfoChange } from '../groupRepository';
import type { InviteStatus } from '../inviteLinks';
import type { CommunityGroup, CommunityMember, CommunitySummary } from './communityModel';
import { communityRepository } from './communityRepository';

/** Actions throw when the backend refuses them. The keys of the records are community ids. */
interface CommunitiesState {
  /** Null until the first load has succeeded or failed. */
  list: CommunitySummary[] | null;
  /** Null if the person is not a member. */
  details: Record<string, CommunitySummary | null | undefined>;
  /**
   * Undefined means not loaded, or forgotten after leaving. An empty array is a loaded answer.
   */
  groups: Record<string, CommunityGroup[] | undefined>;
  members: Record<string, CommunityMember[] | undefined>;

  loadMine(): Promise<void>;
  open(id: string): Promise<void>;
  loadMembers(id: string): Promise<void>;
  update(id: string, change: GroupInfoChange): Promise<void>;
  /**
   * Resolves with the status from the backend, so a join that didn't succeed can arrive as a value
   * and not as an error.
   */
  joinGroup(id: string, conversationId: string): Promise<InviteStatus>;
  linkGroup(id: string, conversationId: string): Promise<void>;
  unlinkGroup(id: string, conversationId: string): Promise<void>;
  /** Returns the id of the new group's conversation. */
  createGroup(id: string, name: string): Promise<string>;
  setRole(id: string, userId: string, role: GroupRole): Promise<void>;
  removeMember(id: string, userId: string): Promise<void>;
  leave(id: string): Promise<void>;
  remove(id: string): Promise<void>;
}

export const useCommunitiesStore = create<CommunitiesState>()(() => ({
  list: null,
  details: {},
  groups: {},
  members: {},

  // The `finally` step turns a list that is still null into an empty one, so a failed first load
  // also ends the loading state. After a later failure, the earlier list stays. The error reaches
  // the caller in both cases.
  async loadMine() {
    const write = beginWriting('list');
    try {
      const list = await communityRepository.mine();
      write(() => ({ list }));
    } finally {
      write(({ list }) => ({ list: list ?? [] }));
    }
  },

  // Requests both parts at once and stores them in one write, so the details and groups come from
  // the same load. If either request fails, neither part is stored.
  async open(id) {
    const write = beginWriting(id);
    const [community, itsGroups] = await Promise.all([
      communityRepository.details(id),
      communityRepository.groups(id),
    ]);
    write(({ details, groups }) => ({
      details: { ...details, [id]: community },
      groups: { ...groups, [id]: itsGroups },
    }));
  },

  async loadMembers(id) {
    // Uses a different key from `open`, because `thenLoad` can run both loads for one community at
    // the same time.
    const write = beginWriting(`members of ${id}`);
    const itsMembers = await communityRepository.members(id);
    write(({ members }) => ({ members: { ...members, [id]: itsMembers } }));
  },

  update: (id, change) => thenLoad(id, communityRepository.update(id, change)),
  joinGroup: (id, conversationId) =>
    thenLoad(id, communityRepository.joinGroup(id, conversationId)),
  linkGroup: (id, conversationId) =>
    thenLoad(id, communityRepository.linkGroup(id, conversationId)),
  unlinkGroup: (id, conversationId) =>
    thenLoad(id, communityRepository.unlinkGroup(id, conversationId)),
  // Cleans the name here, so callers can pass the raw input.
  createGroup: (id, name) => thenLoad(id, communityRepository.createGroup(id, cleanName(name))),
  // The last argument also reloads the members, since this change and a removal alter the list
  // that the members sheet shows.
  setRole: (id, userId, role) => thenLoad(id, communityRepository.setRole(id, userId, role), true),
  removeMember: (id, userId) => thenLoad(id, communityRepository.removeMember(id, userId), true),

  leave: (id) => thenForget(id, communityRepository.leave(id)),
  remove: (id) => thenForget(id, communityRepository.remove(id)),
}));

/**
 * Needs the finished store, so it comes after it. The actions above can still use it because they
 * run only when called, after this module has loaded.
 */
const beginWriting = storeWriter(useCommunitiesStore);

/**
 * Takes a change that has already started and returns its result once the reload has settled.
 * Communities without loaded details are skipped: their data is fetched when they are opened. If
 * the change itself fails, the error is passed on and nothing is reloaded.
 */
async function thenLoad<Result>(
  id: string,
  change: Promise<Result>,
  withMembers = false,
): Promise<Result> {
  const result = await change;
  // Read after the wait, so that details which were loaded or forgotten in the meantime are taken
  // into account.
  const { details, open, loadMembers } = useCommunitiesStore.getState();
  // The change is already made, so errors of reloading are ignored.
  if (details[id]) await Promise.allSettled([open(id), withMembers && loadMembers(id)]);
  return result;
}

/**
 * Clears the community only once the backend has accepted the change. Its entries become
 * undefined, as before loading, and not null, which would mean "not a member". A list that was
 * never loaded stays null.
 */
async function thenForget(id: string, change: Promise<void>): Promise<void> {
  await change;
  beginWriting(id)(({ list, details, groups, members }) => ({
    list: list?.filter((community) => community.id !== id) ?? null,
    details: { ...details, [id]: undefined },
    groups: { ...groups, [id]: undefined },
    members: { ...members, [id]: undefined },
  }));
}
