import { callProcedure } from '@/core/backend';
import { cleanName } from '@/core/cleanName';
import { idsOfTries } from '@/core/idsOfTries';
import { instantiateTemplate } from '../../model/instantiateTemplate';
import { NONE, permsToString } from '../../model/permissions';
import type { ChannelOperations, RoleOperations, SpaceOperations } from '../spacesBackend';
import type { HostedSpaces } from './hostedSpaces';
import { toRole, toWire } from './wire';

export function spaceOperations(hosted: HostedSpaces): SpaceOperations {
  const withId = idsOfTries();

  return {
    listSpaces: () => hosted.listSpaces(),

    getSnapshot: (spaceId) => hosted.getSnapshot(spaceId),

    async createSpace(input) {
      const made = await withId(input, (spaceId) => {
        const template = { ...input, ownerId: hosted.me, spaceId };
        const { space, roles, channels, owner } = instantiateTemplate(template);
        const p_payload = toWire({ space, roles, channels, creatorRoleIds: owner.roleIds });
        return callProcedure('space_create', { p_payload });
      });
      hosted.addSpace(made);
      await hosted.tendKeys(made.id);
      return made;
    },

    updateSpace: (spaceId, { name, ...patch }) =>
      callProcedure('space_update', {
        p_space: spaceId,
        p_patch: name === undefined ? patch : { ...patch, name: cleanName(name) },
      }),

    async deleteSpace(spaceId) {
      await callProcedure('space_delete', { p_space: spaceId });
      hosted.removeSpace(spaceId);
    },

    async leaveSpace(spaceId) {
      await callProcedure('space_leave', { p_space: spaceId });
      hosted.removeSpace(spaceId);
    },
  };
}

export function channelOperations(hosted: HostedSpaces): ChannelOperations {
  const withId = idsOfTries();

  return {
    async createChannel(input) {
      const made = await withId(input, (p_id) =>
        callProcedure('space_create_channel', {
          p_space: input.spaceId,
          p_type: input.type,
          p_name: input.name,
          p_parent: input.parentId ?? null,
          p_topic: input.topic ?? null,
          p_private: input.isPrivate ?? false,
          p_allow_roles: input.allowRoleIds ?? [],
          p_user_limit: input.userLimit ?? 0,
          p_id,
        }),
      );
      return hosted.addChannel(made);
    },

    updateChannel: (channelId, patch) =>
      callProcedure('space_update_channel', { p_channel: channelId, p_patch: patch }),

    deleteChannel: (channelId) => callProcedure('space_delete_channel', { p_channel: channelId }),

    reorderChannels: (spaceId, placements) =>
      callProcedure('space_reorder_channels', { p_space: spaceId, p_order: toWire(placements) }),

    setOverwrite,

    removeOverwrite: (channelId, type, id) =>
      setOverwrite(channelId, { type, id, allow: NONE, deny: NONE }),

    syncWithCategory: (channelId) => callProcedure('space_sync_channel', { p_channel: channelId }),
  };
}

const setOverwrite: ChannelOperations['setOverwrite'] = (
  channelId,
  { type, id, allow, deny },
  known,
) =>
  callProcedure('space_set_overwrite', {
    p_channel: channelId,
    p_type: type,
    p_target: id,
    p_allow: permsToString(allow),
    p_deny: permsToString(deny),
    p_known_allow: known && permsToString(known.allow),
    p_known_deny: known && permsToString(known.deny),
  });

export function roleOperations(): RoleOperations {
  const withId = idsOfTries();

  return {
    async createRole(spaceId, patch) {
      const role = { p_space: spaceId, p_patch: toWire(patch) };
      return toRole(
        await withId(role, (p_id) => callProcedure('space_create_role', { ...role, p_id })),
      );
    },

    updateRole: (roleId, _, patch, known) =>
      callProcedure('space_update_role', {
        p_role: roleId,
        p_patch: toWire(patch),
        p_known: known === undefined ? undefined : permsToString(known),
      }),

    deleteRole: (roleId) => callProcedure('space_delete_role', { p_role: roleId }),

    reorderRoles: (spaceId, roleIds) =>
      callProcedure('space_reorder_roles', { p_space: spaceId, p_ids: roleIds }),

    setMemberRoles: (spaceId, userId, roleIds, knownIds) =>
      callProcedure('space_set_member_roles', {
        p_space: spaceId,
        p_user: userId,
        p_roles: roleIds,
        p_known: knownIds,
      }),

    setNickname: (spaceId, userId, nickname) =>
      callProcedure('space_set_nickname', {
        p_space: spaceId,
        p_user: userId,
        p_nick: nickname && cleanName(nickname),
      }),
  };
}
