/*
 * Edits one role in tabs, without storing anything until the person saves. Touched fields gather
 * in `changes`, and the tabs for display, permissions and preview show `copy`, the stored role
 * with those fields on top. The bar with reset and save appears while `copy` differs from `role`.
 * Saving sends only `changes`, and the bar goes once the `role` prop carries the same values.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import type { RolePatch } from '../../backend/spacesBackend';
import { NONE } from '../../model/permissions';
import type { SpaceRole } from '../../model/space';
import { Button } from '../kit/Button';
import { Ico } from '../kit/Ico';
import { IconBtn } from '../kit/IconBtn';
import { useS } from '../kit/tokens';
import { useBasePerms, useSpaceData } from '../selectors';
import { run } from './adminActions';
import { useAdminStyles } from './adminStyles';
import { Page } from './Page';
import { RoleDisplay } from './RoleDisplay';
import { RoleHolders } from './RoleHolders';
import { RolePermissionList } from './RolePermissionList';
import { RolePreview } from './RolePreview';
import { Tabs } from './Tabs';

const TABS = ['display', 'permissions', 'members', 'preview'] as const;
/**
 * The role that everyone has offers neither the display tab, which also holds the deletion, nor a
 * list of members.
 */
const EVERYONE_TABS = ['permissions', 'preview'] as const;
/**
 * The fields that are compared to find unsaved changes. A field that can be edited but is absent
 * here would not bring up the save bar.
 */
const FIELDS = [
  'name',
  'color',
  'permissions',
  'hoist',
  'mentionable',
  'icon',
  'selfAssignable',
] as const;

interface RoleEditorProps {
  role: SpaceRole;
  isEditable: boolean;
  onBack: () => void;
}

export function RoleEditor({ role, isEditable, onBack }: RoleEditorProps) {
  const t = useT();
  const S = useS();
  const styles = useAdminStyles();
  const { id, spaceId } = role;
  // The role of everyone is recognised by having the same id as its space.
  const isEveryone = id === spaceId;
  const tabs = isEveryone ? EVERYONE_TABS : TABS;
  // The person's own permissions in the space, which limit what the permission list lets them
  // grant. For a role that they can't edit, `NONE` takes their place.
  const ownBits = useBasePerms(spaceId);
  // Only the number for the label of the members tab, such as "(3)".
  const holders = useSpaceData(spaceId).members.filter(({ roleIds }) =>
    roleIds.includes(id),
  ).length;
  // Starts on the first tab that the role has, so on permissions for everyone's role. It is also
  // the key of `Page`, which therefore mounts anew for each tab and doesn't keep the scroll
  // position of the last one.
  const [tab, setTab] = useState<(typeof TABS)[number]>(tabs[0]);
  // Only what was touched, so that saving undoes nothing that somebody else has changed.
  const [changes, setChanges] = useState<RolePatch>({});
  // Untouched fields come from the current prop, so a change by somebody else shows here even
  // during editing.
  const copy = { ...role, ...changes };
  // Empty values count as equal: an `icon` of null that becomes '' is no change, nor is `hoist`
  // going from undefined to false. Setting a field back to its stored value hides the bar again.
  const isChanged = FIELDS.some((field) => (copy[field] || null) !== (role[field] || null));
  // Merges into the latest changes, so that two patches before the next render both survive. Does
  // nothing for a role that is only viewed.
  const change = (patch: RolePatch) =>
    isEditable && setChanges((before) => ({ ...before, ...patch }));

  return (
    <View style={styles.fill}>
      <View style={[styles.page, styles.close, { paddingBottom: 0 }]}>
        <View style={styles.line}>
          <IconBtn name="arrow-back" label={t('spaces.set.backToRoles')} onPress={onBack} />
          <Text role="heading" numberOfLines={1} style={[styles.heading, styles.fill]}>
            {t('spaces.set.editing', { name: isEveryone ? '@everyone' : role.name })}
          </Text>
        </View>
        {!isEditable && (
          <View style={styles.line}>
            <Ico name="lock-closed" size={14} color={S.warning} />
            <Text style={[styles.muted, styles.fill, { color: S.warning }]}>
              {t('spaces.set.viewOnly')}
            </Text>
          </View>
        )}
        <Tabs
          tabs={tabs.map((key) => ({
            key,
            label: t(`spaces.set.tab.${key}`) + (key === 'members' ? ` (${holders})` : ''),
          }))}
          shown={tab}
          onChange={setTab}
        />
      </View>
      {tab === 'members' ? (
        <RoleHolders role={role} isEditable={isEditable} />
      ) : (
        <Page key={tab}>
          {tab === 'display' && (
            <RoleDisplay
              role={copy}
              storedName={role.name}
              isEditable={isEditable}
              onChange={change}
              onDeleted={onBack}
            />
          )}
          {tab === 'permissions' && (
            <RolePermissionList
              value={copy.permissions}
              onChange={(permissions) => change({ permissions })}
              grantable={isEditable ? ownBits : NONE}
              isEveryone={isEveryone}
            />
          )}
          {tab === 'preview' && <RolePreview role={copy} />}
        </Page>
      )}
      {/* Over the page, so that no switch moves away from under the finger when it comes. */}
      {isChanged && isEditable && (
        <View
          style={[
            styles.card,
            styles.wrap,
            { position: 'absolute', left: 12, right: 12, bottom: 32, maxWidth: 736 },
          ]}
        >
          <Text style={[styles.name, { flexGrow: 1 }]}>{t('spaces.set.unsaved')}</Text>
          <Button title={t('spaces.set.reset')} kind="ghost" small onPress={() => setChanges({})} />
          <Button
            title={t('spaces.set.saveChanges')}
            kind="success"
            small
            onPress={() =>
              run((backend) => backend.updateRole(id, spaceId, changes), t('spaces.set.roleSaved'))
            }
          />
        </View>
      )}
    </View>
  );
}
