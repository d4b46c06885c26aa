/*
 * Keeps the groups that screens have opened, by id, and runs the actions on them. Most actions
 * send a change through groupRepository and then load the group again, so what is shown comes from
 * the backend. Switching a permission shows its result early, creating a link adds it to the list,
 * and leaving or deleting a group removes its entry. Everything is written through storeWriter,
 * and each write merges into the group as it is at that moment.
 */
import { create } from 'zustand';
import { currentSession } from '@/core/auth/session';
import { friendlyError } from '@/core/backend';
import { optimistic } from '@/core/optimistic';
import type { GroupRole } from '@/core/storage/conversationRecord';
import { storeWriter, type Write } from '@/core/storeWriter';
import {
  type GroupDetails,
  type GroupInfoChange,
  type GroupJoinRequest,
  type GroupPermissionsChange,
  groupRepository,
  type InviteOptions,
} from './groupRepository';
import { isAdminRole } from './groupRules';
import type { GroupInvite } from './inviteLinks';

export type GroupPermission = keyof GroupPermissionsChange;

export interface LoadedGroup {
  /** Missing until loaded. Null if the person is not a member. */
  details?: GroupDetails | null;
  /** Invites and requests are only loaded for admins. */
  invites: GroupInvite[];
  requests: GroupJoinRequest[];
  /** Why the last load has failed. */
  error?: string;
}

/** All actions except `load` throw when the backend refuses them. */
interface GroupState {
  /**
   * An entry is undefined after the person has left or deleted the group.
   */
  groups: Record<string, LoadedGroup | undefined>;
  load(id: string): Promise<void>;
  updateInfo(id: string, change: GroupInfoChange): Promise<void>;
  /** Shows the new value at once, and restores the old one if the backend refuses. */
  setPermission(id: string, permission: GroupPermission, isOn: boolean): Promise<void>;
  addMembers(id: string, userIds: string[]): Promise<void>;
  removeMember(id: string, userId: string): Promise<void>;
  setRole(id: string, userId: string, role: GroupRole): Promise<void>;
  transferOwnership(id: string, userId: string): Promise<void>;
  leave(id: string): Promise<void>;
  deleteGroup(id: string): Promise<void>;
  createInvite(id: string, options: InviteOptions): Promise<GroupInvite>;
  revokeInvite(id: string, inviteId: string): Promise<void>;
  decideRequest(id: string, requestId: string, approve: boolean): Promise<void>;
}

const NOT_LOADED: LoadedGroup = { invites: [], requests: [] };

export const useGroupStore = create<GroupState>()((_set, get) => ({
  groups: {},

  async load(id) {
    // Taken before the first request, so that the writer belongs to the time of the call and not
    // to the time of the answer.
    const write = writerOf(id, id);
    try {
      const details = await groupRepository.getDetails(id);
      // Written before the lists are requested, so the group appears even if they fail. It also
      // clears the error of an earlier load.
      write(() => ({ details, error: undefined }));
      // Only empties both lists, since the write merges and the details stay. This is how links
      // and requests disappear for an admin who was dismissed.
      if (!isAdminRole(roleIn(details, currentSession()?.userId))) return write(() => NOT_LOADED);
      // If one of these requests fails, the result of the other is still shown.
      await Promise.all([
        groupRepository.listInvites(id).then((invites) => write(() => ({ invites }))),
        groupRepository.listPendingRequests(id).then((requests) => write(() => ({ requests }))),
      ]);
    } catch (error) {
      // The error is stored next to the data that was loaded before, which stays visible.
      write(() => ({ error: friendlyError(error) }));
    }
  },

  setPermission(id, permission, isOn) {
    const write = writerOf(id);
    // The key joins the permission and the group, so different switches of a group are kept apart.
    return optimistic({
      key: `${permission} ${id}`,
      shown: get().groups[id]?.details?.settings[permission] ?? !isOn,
      wanted: isOn,
      show: (value) =>
        write(({ details }) => ({
          details: details && {
            ...details,
            settings: { ...details.settings, [permission]: value },
          },
        })),
      send: () => groupRepository.setPermissions(id, { [permission]: isOn }),
    });
  },

  updateInfo: (id, change) => thenLoad(id, groupRepository.updateInfo(id, change)),
  addMembers: (id, userIds) => thenLoad(id, groupRepository.addMembers(id, userIds)),
  removeMember: (id, userId) => thenLoad(id, groupRepository.removeMember(id, userId)),
  setRole: (id, userId, role) => thenLoad(id, groupRepository.setRole(id, userId, role)),
  transferOwnership: (id, userId) => thenLoad(id, groupRepository.transferOwnership(id, userId)),
  revokeInvite: (id, inviteId) => thenLoad(id, groupRepository.revokeInvite(inviteId)),
  decideRequest: (id, requestId, approve) =>
    // Reload after a refusal, too, because another admin may have decided about the request.
    groupRepository.decideRequest(requestId, approve).finally(() => reload(id)),

  leave: (id) => thenForget(id, groupRepository.leave(id)),
  deleteGroup: (id) => thenForget(id, groupRepository.deleteGroup(id)),

  async createInvite(id, options) {
    const write = writerOf(id);
    const invite = await groupRepository.createInvite(id, options);
    // A load in the meantime may already have listed the new link, so it is filtered out before it
    // goes to the top, where the newest belongs.
    write(({ invites }) => ({
      invites: [invite, ...invites.filter((other) => other.id !== invite.id)],
    }));
    return invite;
  },
}));

/**
 * Always falls back to the same object. A new one on each call would look like a change to the
 * store's hook and cause needless renders.
 */
export const useGroup = (id: string): LoadedGroup =>
  useGroupStore(({ groups }) => groups[id] ?? NOT_LOADED);

/**
 * Undefined while the details are missing, for people who aren't members, and without a user id.
 * isAdminRole treats all of these as no admin.
 */
export const roleIn = (details: LoadedGroup['details'], userId?: string): GroupRole | undefined =>
  details?.members.find(({ id }) => id === userId)?.role;

const beginWriting = storeWriter(useGroupStore);

/**
 * Returns a function that merges a partial change into one group. The change receives the current
 * group and not a copy from the time of the call, so links and requests that arrive in any order
 * don't overwrite each other.
 */
function writerOf(id: string, subject?: string): Write<LoadedGroup> {
  const write = beginWriting(subject);
  return (change) =>
    write(({ groups }) => {
      const group = groups[id] ?? NOT_LOADED;
      return { groups: { ...groups, [id]: { ...group, ...change(group) } } };
    });
}

/**
 * The request is already running when it is passed in. If it is refused, the exception leaves here
 * and nothing is reloaded.
 */
async function thenLoad(id: string, change: Promise<void>): Promise<void> {
  await change;
  await reload(id);
}

async function reload(id: string): Promise<void> {
  // Skips groups that aren't in the store, so an action on an unopened group doesn't load it, and
  // one that was just left doesn't come back.
  if (useGroupStore.getState().groups[id]) await useGroupStore.getState().load(id);
}

/**
 * The entry is only removed once the backend has agreed, so after a refusal the group is still
 * shown. It uses the same subject as load.
 */
async function thenForget(id: string, change: Promise<void>): Promise<void> {
  await change;
  beginWriting(id)(({ groups }) => ({ groups: { ...groups, [id]: undefined } }));
}
