/*
 * Edits one role behind tabs: how it looks, its permissions, who holds it and a preview of the
 * channels it opens. Edits collect in useEdits as an unsaved form, in which permissions are kept
 * as two masks of switched bits. The display, permissions and preview tabs get the stored role
 * with those edits laid over it, so they agree before anything is saved. Saving turns the masks
 * back into one value and hands a patch to saveRole. The members tab stands apart from the form,
 * because RoleHolders saves each change at once.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import type { RolePatch } from '../backend/spacesBackend';
import { Button } from '../kit/Button';
import { Ico } from '../kit/Ico';
import { IconBtn } from '../kit/IconBtn';
import { useS } from '../kit/tokens';
import { NONE } from '../model/permissions';
import type { SpaceRole } from '../model/space';
import { useBasePerms, useSpaceData } from '../state/selectors';
import { saveRole } from './adminActions';
import { useAdminStyles } from './adminStyles';
import { RoleDisplay } from './RoleDisplay';
import { RoleHolders } from './RoleHolders';
import { RolePermissionList } from './RolePermissionList';
import { RolePreview } from './RolePreview';
import { SectionPage } from './SectionPage';
import { Tabs } from './Tabs';
import { useEdits } from './useEdits';

const TABS = ['display', 'permissions', 'members', 'preview'] as const;
/**
 * The everyone role has no display or members tab. It is not looked up through roleIds as other
 * roles are: RolePreview gives a member with only this role an empty list.
 */
const EVERYONE_TABS = ['permissions', 'preview'] as const;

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
  // The everyone role has the same id as its space.
  const isEveryone = id === spaceId;
  const tabs = isEveryone ? EVERYONE_TABS : TABS;
  const ownBits = useBasePerms(spaceId);
  const holders = useSpaceData(spaceId).members.filter(({ roleIds }) =>
    roleIds.includes(id),
  ).length;
  // Starts at display, or at permissions for the everyone role. Roles uses the role's id as this
  // editor's key, so another role starts at its own first tab.
  const [tab, setTab] = useState<(typeof TABS)[number]>(tabs[0]);
  // Stores only the permissions that were switched, so that saving keeps changes that another admin
  // has made.
  const form = { ...role, granted: NONE, revoked: NONE };
  // Lays the switched bits over the stored permissions. With 0b0110 stored, a wanted 0b0011 is
  // kept as granted 0b0001 and revoked 0b0100, and (0b0110 | 0b0001) & ~0b0100 gives 0b0011 again.
  // If another admin adds 0b1000 in the meantime, the result is 0b1011, so that bit survives.
  const withSwitched = ({ granted = NONE, revoked = NONE }: Partial<typeof form>) =>
    (role.permissions | granted) & ~revoked;
  const edits = useEdits(form, ({ granted, revoked, ...changes }) => {
    const permissions = withSwitched({ granted, revoked });
    // Permissions go into the patch only if the masks really change the stored value, so renaming
    // a role doesn't send them.
    const patch = permissions === role.permissions ? changes : { ...changes, permissions };
    return saveRole(role, patch, t('spaces.set.roleSaved'));
  });
  const { isChanged, isSaving, edit, discard, save } = edits;
  // The children expect a role with one permissions value, so the masks are merged here for
  // display.
  const shown = { ...edits.shown, permissions: withSwitched(edits.shown) };
  // Drops edits in view-only mode, whichever control they come from.
  const change = (patch: RolePatch) => isEditable && edit(patch);

  return (
    <View style={styles.fill}>
      <View style={[styles.page, styles.close, { paddingBottom: 0 }]}>
        <View style={styles.line}>
          <IconBtn name="arrow-back" label={t('spaces.set.backToRoles')} onPress={onBack} />
          <Text role="heading" numberOfLines={2} style={[styles.heading, styles.fill]}>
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
        <SectionPage key={tab}>
          {tab === 'display' && (
            <RoleDisplay
              role={shown}
              storedName={role.name}
              isEditable={isEditable}
              onChange={change}
              onDeleted={onBack}
            />
          )}
          {tab === 'permissions' && (
            <RolePermissionList
              value={shown.permissions}
              onChange={(wanted) =>
                isEditable &&
                edit({ granted: wanted & ~role.permissions, revoked: role.permissions & ~wanted })
              }
              grantable={isEditable ? ownBits : NONE}
              isEveryone={isEveryone}
            />
          )}
          {tab === 'preview' && <RolePreview role={shown} />}
        </SectionPage>
      )}
      {/* The save bar lies over the page, so that no switch moves away under the finger when it
          appears. */}
      {isChanged && isEditable && (
        <View
          style={[
            styles.card,
            styles.wrap,
            { position: 'absolute', left: 12, right: 12, bottom: 12, maxWidth: 736 },
          ]}
        >
          <Text style={[styles.name, { flexGrow: 1 }]}>{t('spaces.set.unsaved')}</Text>
          <Button title={t('spaces.set.reset')} kind="ghost" small onPress={discard} />
          <Button
            title={t('spaces.set.saveChanges')}
            kind="success"
            small
            loading={isSaving}
            onPress={save}
          />
        </View>
      )}
    </View>
  );
}
