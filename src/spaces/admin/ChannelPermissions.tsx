/*
 * Edits who may do what in a channel or category. The left list holds the roles and members with
 * an overwrite, and the selected one's permissions appear beside or below it. The selection is a
 * target without bits, so its permissions are looked up in `channel` on each render. Changes go
 * through `changeOverwrite` or `removeOverwrite`, and a new target enters through the picker and
 * `add`.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { useLayout } from '@/ui/useLayout';
import { Button } from '../kit/Button';
import { Hoverable } from '../kit/Hoverable';
import { Ico } from '../kit/Ico';
import { IconBtn } from '../kit/IconBtn';
import { SectionLabel } from '../kit/SectionLabel';
import { ToggleRow } from '../kit/ToggleRow';
import { roleInk, useS } from '../kit/tokens';
import { MemberAvatar } from '../members/MemberAvatar';
import { FOR_MEMBER, FOR_ROLE, type SpaceChannel } from '../model/channel';
import { rankedRoles, roleColorHex } from '../model/permissionRules';
import { has, NONE, P } from '../model/permissions';
import {
  memberDisplay,
  useBasePerms,
  useChannelPerms,
  useSpaceData,
  useUnknownName,
} from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';
import { changeOverwrite, removeOverwrite, syncWithCategory } from './adminActions';
import {
  type Bits,
  everyoneIn,
  isSameTarget,
  kindOf,
  type OverwriteTarget,
  overwriteFor,
  withPrivate,
  withState,
} from './adminRules';
import { useAdminStyles } from './adminStyles';
import { OverwriteList } from './OverwriteList';
import { PersonLine } from './PersonLine';
import { PickSheet } from './PickSheet';

export function ChannelPermissions({ channel }: { channel: SpaceChannel }) {
  const t = useT();
  const S = useS();
  const styles = useAdminStyles();
  const { isWide } = useLayout();
  const { id: channelId, spaceId, synced } = channel;
  const data = useSpaceData(spaceId);
  const users = useSpacesStore((state) => state.users);
  const unknown = useUnknownName();
  // The editor's own permissions in the space. They are passed to the list as the ones that can be
  // granted, or `NONE` if the editor may not manage roles here.
  const ownBits = useBasePerms(spaceId);
  const mayEdit = has(useChannelPerms(spaceId, channelId), P.MANAGE_ROLES);
  // The target for everyone carries the id of the space, which is how `labelOf` recognises it.
  // Targets are compared with `isSameTarget` rather than `===`, because the picker builds new
  // objects.
  const everyone = everyoneIn(spaceId);
  const [selected, setSelected] = useState(everyone);
  const [isAdding, setAdding] = useState(false);

  // Stays undefined for a channel outside a category, and the card about syncing is then left out.
  const parent = data.channels.find(
    ({ id, type }) => id === channel.parentId && type === 'category',
  );
  // Private is not a separate setting here: it means that the overwrite for everyone denies
  // viewing. The switch below therefore edits that same overwrite.
  const isPrivate = has(overwriteFor(channel, everyone).deny, P.VIEW_CHANNEL);
  // A role or member that was just added has no overwrite yet, so the list includes the selected
  // one.
  const targets = [everyone, ...channel.overwrites, selected].filter(
    (one, index, all) => all.findIndex((other) => isSameTarget(one, other)) === index,
  );
  // Tells whether the picker may offer a target. As `targets` has the selected one too, a role
  // that was just added isn't offered again. With stored overwrites for everyone and role A, and A
  // selected, four candidates shrink to two targets, since the first of equal ones is kept.
  const isFree = (target: OverwriteTarget) => !targets.some((one) => isSameTarget(one, target));
  // Callers pass a function from the present bits to the new ones, so that switching one
  // permission can build on the others.
  const change = (target: OverwriteTarget, how: (now: Bits) => Bits) =>
    changeOverwrite(channel, target, how);
  // Checks the type first, so a member's id is never looked up among the roles. Undefined for
  // members and for roles that no longer exist.
  const roleOf = (target: OverwriteTarget) =>
    data.roles.find(({ id }) => target.type === FOR_ROLE && id === target.id);

  // The order matters: members are named first, then everyone gets its fixed label whatever its
  // role is called, and an id without a role is shown as deleted.
  function labelOf(target: OverwriteTarget): string {
    if (target.type === FOR_MEMBER) return memberDisplay(target.id, data, users, unknown).name;
    return target.id === spaceId
      ? '@everyone'
      : (roleOf(target)?.name ?? t('spaces.chset.deletedRole'));
  }

  // In a private channel the target is at once allowed to view it, since the denial for everyone
  // would otherwise still apply. In other channels nothing is stored yet: the target is listed
  // because it is selected, and disappears if another is selected before a permission is changed.
  function add(target: OverwriteTarget) {
    if (isPrivate) void change(target, (now) => withState(now, P.VIEW_CHANNEL, 'allow'));
    setSelected(target);
    setAdding(false);
  }

  // Selecting everyone is needed for the row to go away, because the selected target is listed
  // even without an overwrite.
  function remove() {
    void removeOverwrite(channel, selected);
    setSelected(everyone);
  }

  // Serves both the list, where pressing selects, and the picker, where it adds. The key includes
  // the type, so that a role and a member can't clash. Members have no role to look up here, so
  // their name keeps the default colour.
  function row(target: OverwriteTarget, onPress: (target: OverwriteTarget) => void) {
    const color = roleInk(S, roleColorHex(roleOf(target)?.color));
    const isSelected = isSameTarget(target, selected);
    return (
      <Hoverable
        key={`${target.type} ${target.id}`}
        aria-label={labelOf(target)}
        aria-current={isSelected}
        onPress={() => onPress(target)}
        style={[styles.choice, isSelected && styles.chosen]}
      >
        {target.type === FOR_ROLE ? (
          <Ico name="shield" size={16} color={color ?? S.text3} />
        ) : (
          <MemberAvatar spaceId={spaceId} userId={target.id} size={20} />
        )}
        <Text numberOfLines={1} style={[styles.name, color ? { color } : null]}>
          {labelOf(target)}
        </Text>
      </Hoverable>
    );
  }

  // A wide layout puts the list, 220 wide, next to the permissions; otherwise they are stacked.
  // Everyone has no remove button, as its row is always listed. In the picker, members are the
  // sheet's items and the roles are its children, and both leave out targets that are already
  // listed.
  return (
    <>
      {parent && (
        <View style={[styles.card, styles.line]}>
          <Ico
            name={synced ? 'sync' : 'git-compare-outline'}
            color={synced ? S.success : S.warning}
          />
          <Text style={[styles.muted, styles.fill]}>
            {t(synced ? 'spaces.chset.synced' : 'spaces.chset.notSynced', { name: parent.name })}
          </Text>
          {!synced && mayEdit && (
            <Button
              title={t('spaces.chset.syncNow')}
              small
              onPress={() => syncWithCategory(channel, t('spaces.chset.syncedToast'))}
            />
          )}
        </View>
      )}
      <View style={styles.card}>
        <ToggleRow
          title={t(
            channel.type === 'category' ? 'spaces.ui.privateCategory' : 'spaces.ui.privateChannel',
          )}
          description={t('spaces.chset.privateDesc')}
          value={isPrivate}
          disabled={!mayEdit}
          onChange={(isOn) => change(everyone, (now) => withPrivate(now, isOn))}
        />
      </View>
      <View style={[styles.stack, isWide && { flexDirection: 'row' }]}>
        <View style={isWide && { width: 220 }}>
          <View style={styles.line}>
            <SectionLabel style={styles.fill}>
              {[t('spaces.chset.roles'), t('spaces.chset.members')].join(' / ')}
            </SectionLabel>
            {mayEdit && (
              <IconBtn
                name="add-circle"
                color={S.success}
                label={t('spaces.chset.addRoleOrMember')}
                onPress={() => setAdding(true)}
              />
            )}
          </View>
          {targets.map((target) => row(target, setSelected))}
        </View>
        <View style={[styles.close, isWide && styles.fill]}>
          <View style={styles.line}>
            <Text role="heading" numberOfLines={1} style={[styles.heading, styles.fill]}>
              {labelOf(selected)}
            </Text>
            {mayEdit && !isSameTarget(selected, everyone) && (
              <Button
                title={t('spaces.chset.remove')}
                kind="ghost"
                small
                icon="trash-outline"
                onPress={remove}
              />
            )}
          </View>
          <Text style={styles.muted}>{t('spaces.chset.legend')}</Text>
          <OverwriteList
            {...overwriteFor(channel, selected)}
            kind={kindOf(channel)}
            grantable={mayEdit ? ownBits : NONE}
            onChange={(bit, state) => change(selected, (now) => withState(now, bit, state))}
          />
        </View>
      </View>
      {isAdding && (
        <PickSheet
          title={t('spaces.chset.addTitle')}
          onClose={() => setAdding(false)}
          items={data.members
            .map(({ userId }) => userId)
            .filter((id) => isFree({ type: FOR_MEMBER, id }))}
          renderRow={(id) => (
            <PersonLine
              spaceId={spaceId}
              userId={id}
              onPress={() => add({ type: FOR_MEMBER, id })}
            />
          )}
        >
          <SectionLabel>{t('spaces.chset.roles')}</SectionLabel>
          <View>
            {rankedRoles(data.roles)
              .map(({ id }): OverwriteTarget => ({ type: FOR_ROLE, id }))
              .filter(isFree)
              .map((target) => row(target, add))}
          </View>
          <SectionLabel>{t('spaces.chset.members')}</SectionLabel>
        </PickSheet>
      )}
    </>
  );
}
