/*
 * Lists a space's roles by rank and opens one of them in RoleEditor, which takes the place of the
 * list. Only the id of the open role is kept, and the role itself is looked up in the store on
 * each render, so the editor gets changes made elsewhere. Creating a role opens it right away. The
 * arrows call moveRole, which saves at once, and the order on screen follows when the store does.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { textMatcher } from '@/core/foldText';
import { useT } from '@/i18n/translate';
import { Button } from '../kit/Button';
import { Field } from '../kit/Field';
import { Hoverable } from '../kit/Hoverable';
import { Ico } from '../kit/Ico';
import { IconBtn } from '../kit/IconBtn';
import { Pill } from '../kit/Pill';
import { SectionLabel } from '../kit/SectionLabel';
import { roleInk, useS } from '../kit/tokens';
import { canManageRole, rankedRoles, roleColorHex } from '../model/permissionRules';
import { has, P } from '../model/permissions';
import type { Space, SpaceRole } from '../model/space';
import { useBasePerms, useMyMember, useSpaceData } from '../state/selectors';
import { createRole, moveRole } from './adminActions';
import { useAdminStyles } from './adminStyles';
import { RoleEditor } from './RoleEditor';
import { SectionPage } from './SectionPage';

export function Roles({ space }: { space: Space }) {
  const t = useT();
  const S = useS();
  const styles = useAdminStyles();
  const { roles, members, channels } = useSpaceData(space.id);
  const me = useMyMember(space.id);
  // Decides whether the create button is shown, and also whether the everyone role can be edited.
  const mayCreate = has(useBasePerms(space.id), P.MANAGE_ROLES);
  // Undefined shows the list. The card for default permissions sets it to the space's id, which is
  // also the id of the everyone role.
  const [openId, setOpenId] = useState<string>();
  const [filter, setFilter] = useState('');
  const isWanted = textMatcher(filter);
  const [isCreating, setCreating] = useState(false);

  const ranked = rankedRoles(roles);
  // The everyone role needs only MANAGE_ROLES, while other roles go through canManageRole, which
  // also gets the viewer's member record. An undefined role gives false, which the arrow of the
  // first row relies on.
  const mayManage = (role?: SpaceRole) =>
    role !== undefined &&
    (role.id === space.id ? mayCreate : canManageRole(me, role, { space, roles, channels }));

  async function create() {
    setCreating(true);
    // If createRole gives nothing back, openId becomes undefined and the list stays. If the new
    // role is not in the store yet, the list stays until it arrives, and then the editor opens by
    // itself.
    setOpenId((await createRole(space.id, t('spaces.set.newRole')))?.id);
    setCreating(false);
  }

  // A role that has been deleted is no longer found, so the screen falls back to the list. The
  // lookup uses all roles and not the filtered rows, so the search text can't close an open
  // editor.
  const open = roles.find(({ id }) => id === openId);
  if (open)
    return (
      <RoleEditor
        key={open.id}
        role={open}
        isEditable={mayManage(open)}
        onBack={() => setOpenId(undefined)}
      />
    );

  return (
    <SectionPage>
      <Text role="heading" style={styles.heading}>
        {t('spaces.set.roles')}
      </Text>
      <Text style={styles.muted}>{t('spaces.set.rolesIntro')}</Text>
      <Hoverable
        aria-label={t('spaces.set.defaultPerms')}
        onPress={() => setOpenId(space.id)}
        style={[styles.card, styles.line]}
      >
        <Ico name="people" color={S.text2} />
        <View style={styles.fill}>
          <Text style={styles.name}>{t('spaces.set.defaultPerms')}</Text>
          <Text style={styles.muted}>{t('spaces.set.everyoneDesc')}</Text>
        </View>
        <Ico name="chevron-forward" size={16} color={S.text3} />
      </Hoverable>
      <View style={styles.wrap}>
        <Field
          placeholder={t('spaces.set.searchRoles')}
          value={filter}
          onChangeText={setFilter}
          style={[styles.fill, { minWidth: 160 }]}
        />
        {mayCreate && (
          <Button
            title={t('spaces.set.createRole')}
            icon="add"
            loading={isCreating}
            onPress={create}
          />
        )}
      </View>
      <View>
        <View style={[styles.line, { paddingRight: 90 }]}>
          <SectionLabel style={styles.fill}>
            {[t('spaces.set.roles'), ranked.length].join(' · ')}
          </SectionLabel>
          <SectionLabel>{t('spaces.set.members')}</SectionLabel>
        </View>
        {ranked.map((role, index) => {
          // Rows are skipped here and not filtered out beforehand, because index has to remain the
          // place among all roles. If a search shows only the third role, its index is still 2,
          // and the arrows compare it with ranked[1], its real neighbour.
          if (!isWanted(role.name)) return null;
          const color = roleInk(S, roleColorHex(role.color));
          // Moving up also needs the right to manage the role above, because the two swap places.
          // In the first row ranked[-1] is undefined, so mayManage turns that arrow off. Moving
          // down needs only the right to this role and a row below it.
          const isMine = mayManage(role);
          return (
            <View key={role.id} style={[styles.row, { gap: 4 }]}>
              <Hoverable
                aria-label={t('spaces.set.editRole', { name: role.name })}
                onPress={() => setOpenId(role.id)}
                style={[styles.fill, styles.choice]}
              >
                <Ico name="shield" size={18} color={color ?? S.text3} />
                <View style={[styles.fill, styles.wrap]}>
                  <Text numberOfLines={1} style={[styles.name, color ? { color } : null]}>
                    {role.icon ? `${role.icon} ${role.name}` : role.name}
                  </Text>
                  {role.hoist && <Pill text={t('spaces.set.shownSeparately')} />}
                </View>
                {!isMine && (
                  <View role="img" aria-label={t('spaces.set.aboveYou')}>
                    <Ico name="lock-closed" size={14} color={S.text3} />
                  </View>
                )}
                <Ico name="person" size={14} color={S.text3} />
                <Text style={styles.muted}>
                  {members.filter(({ roleIds }) => roleIds.includes(role.id)).length}
                </Text>
              </Hoverable>
              <IconBtn
                name="chevron-up"
                label={t('spaces.set.moveUp')}
                disabled={!isMine || !mayManage(ranked[index - 1])}
                onPress={() => moveRole(role, -1)}
              />
              <IconBtn
                name="chevron-down"
                label={t('spaces.set.moveDown')}
                disabled={!isMine || index === ranked.length - 1}
                onPress={() => moveRole(role, 1)}
              />
            </View>
          );
        })}
      </View>
    </SectionPage>
  );
}
