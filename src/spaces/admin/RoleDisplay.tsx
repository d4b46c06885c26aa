/*
 * Edits how a role looks and behaves towards members: name, colour, icon, preview and three
 * toggles, with deletion at the end. The fields hold no draft of their own; each change goes to
 * the parent as a patch, and the role that comes back in already includes it, which is why the
 * preview follows at once. Deletion is different: it goes straight to the backend after a second
 * press, and the parent is told afterwards.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import type { RolePatch } from '../backend/spacesBackend';
import { Avatar } from '../kit/Avatar';
import { Button } from '../kit/Button';
import { Field } from '../kit/Field';
import { Hoverable } from '../kit/Hoverable';
import { Ico } from '../kit/Ico';
import { SectionLabel } from '../kit/SectionLabel';
import { ToggleRow } from '../kit/ToggleRow';
import { roleInk, useS } from '../kit/tokens';
import { roleColorHex } from '../model/permissionRules';
import type { SpaceRole } from '../model/space';
import { run } from './adminActions';
import { ROLE_COLORS, roleIconOf } from './adminRules';
import { useAdminStyles } from './adminStyles';

interface RoleDisplayProps {
  /** The role including unsaved changes. */
  role: SpaceRole;
  /**
   * The name as last saved. The question before deletion uses it, so that an unsaved rename does
   * not make the user doubt which role is meant.
   */
  storedName: string;
  /**
   * When false, the fields stay readable but locked, and both steps of the deletion are hidden.
   */
  isEditable: boolean;
  /**
   * Gets only the field that was touched, so the parent has to merge the patch into its draft and
   * not replace the draft with it.
   */
  onChange: (patch: RolePatch) => void;
  /**
   * Lets the parent leave the role, whose id is of no more use after the deletion.
   */
  onDeleted: () => void;
}

/**
 * A radius of 17 is half of 34 and makes a circle. The centring is for the icon in the swatch
 * without a colour.
 */
const SWATCH = {
  width: 34,
  height: 34,
  borderRadius: 17,
  alignItems: 'center',
  justifyContent: 'center',
} as const;

export function RoleDisplay({
  role,
  storedName,
  isEditable,
  onChange,
  onDeleted,
}: RoleDisplayProps) {
  const t = useT();
  const S = useS();
  const styles = useAdminStyles();
  // Turns the delete button into a question with cancel and confirm, so that one stray press
  // cannot delete the role.
  const [isAsking, setAsking] = useState(false);
  const disabled = !isEditable;
  // Needs only the ids of the role, so unsaved edits play no part in it. The parent is called
  // after the request and not before, because it may unmount this view.
  const remove = () =>
    run((backend) => backend.deleteRole(role.id, role.spaceId), t('spaces.set.roleDeleted')).then(
      onDeleted,
    );

  return (
    <>
      <Field
        label={t('spaces.set.roleName')}
        value={role.name}
        maxLength={100}
        readOnly={disabled}
        onChangeText={(name) => onChange({ name })}
      />
      <SectionLabel>{t('spaces.set.roleColor')}</SectionLabel>
      <View role="radiogroup" aria-label={t('spaces.set.roleColor')} style={styles.wrap}>
        {ROLE_COLORS.map((color) => {
          // Empty for the choice without a colour, which then gets a neutral ground, a ban icon
          // and a label of its own. The chosen swatch is found by comparing the stored colour
          // values and not this text, so a role whose colour is not among ROLE_COLORS has no
          // swatch marked.
          const hex = roleColorHex(color);
          return (
            <Hoverable
              key={color}
              role="radio"
              aria-checked={color === role.color}
              aria-label={hex ? t('spaces.set.colorA11y', { color: hex }) : t('spaces.set.noColor')}
              disabled={disabled}
              onPress={() => onChange({ color })}
              hoverStyle={{ opacity: 0.85 }}
              style={[
                SWATCH,
                {
                  backgroundColor: hex ?? S.bg3,
                  borderColor: S.text,
                  borderWidth: color === role.color ? 2.5 : 0,
                },
              ]}
            >
              {!hex && <Ico name="ban" size={16} color={S.text3} />}
            </Hoverable>
          );
        })}
      </View>
      <Field
        label={t('spaces.set.roleIcon')}
        placeholder={t('spaces.set.roleIconPh')}
        value={role.icon ?? ''}
        readOnly={disabled}
        onChangeText={(typed) => onChange({ icon: roleIconOf(typed) })}
      />
      <View style={[styles.card, styles.line]}>
        <Avatar id="preview" name={t('spaces.set.you')} size={36} />
        <View style={styles.fill}>
          <Text
            style={[styles.name, { color: roleInk(S, roleColorHex(role.color)) ?? S.text }]}
          >{`${t('spaces.set.memberName')} ${role.icon ?? ''}`}</Text>
          <Text style={styles.muted}>{t('spaces.set.previewHint')}</Text>
        </View>
      </View>
      <ToggleRow
        title={t('spaces.set.hoist')}
        value={role.hoist}
        disabled={disabled}
        onChange={(hoist) => onChange({ hoist })}
      />
      <ToggleRow
        title={t('spaces.set.mentionable')}
        description={t('spaces.set.mentionableDesc')}
        value={role.mentionable}
        disabled={disabled}
        onChange={(mentionable) => onChange({ mentionable })}
      />
      <ToggleRow
        title={t('spaces.set.selfAssign')}
        description={t('spaces.set.selfAssignDesc')}
        value={role.selfAssignable === true}
        disabled={disabled}
        onChange={(selfAssignable) => onChange({ selfAssignable })}
      />
      {isEditable && !isAsking && (
        <Button
          title={t('spaces.set.deleteRole')}
          kind="secondary"
          icon="trash-outline"
          style={styles.start}
          onPress={() => setAsking(true)}
        />
      )}
      {isEditable && isAsking && (
        <View style={[styles.card, { backgroundColor: S.dangerTint }]}>
          <Text role="heading" style={styles.name}>
            {t('spaces.set.deleteRoleAsk', { name: storedName })}
          </Text>
          <View style={styles.wrap}>
            <Button
              title={t('spaces.set.cancel')}
              kind="secondary"
              onPress={() => setAsking(false)}
            />
            <Button title={t('spaces.set.deleteRole')} kind="danger" onPress={remove} />
          </View>
        </View>
      )}
    </>
  );
}
