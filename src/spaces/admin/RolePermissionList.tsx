/*
 * Shows the permissions as switches in groups, narrowed by a search. It keeps only the search text
 * itself; the bits come in through value, and each switch hands a complete new value to onChange,
 * which RoleEditor splits into granted and revoked bits.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { textMatcher } from '@/core/foldText';
import { useT } from '@/i18n/translate';
import { Button } from '../kit/Button';
import { Field } from '../kit/Field';
import { SectionLabel } from '../kit/SectionLabel';
import { ToggleRow } from '../kit/ToggleRow';
import { PERMISSION_GROUPS, PERMISSION_META } from '../model/permissionMeta';
import { has, NONE, P, type PermissionBits, toggle } from '../model/permissions';

interface RolePermissionListProps {
  value: PermissionBits;
  onChange: (value: PermissionBits) => void;
  /**
   * Bits that the viewer may switch. RoleEditor passes the viewer's own permissions, or NONE in
   * view-only mode, which disables all switches.
   */
  grantable: PermissionBits;
  isEveryone: boolean;
}

export function RolePermissionList({
  value,
  onChange,
  grantable,
  isEveryone,
}: RolePermissionListProps) {
  const t = useT();
  const [query, setQuery] = useState('');
  const isWanted = textMatcher(query);
  // A match in either the label or the description is enough. Groups in which nothing was found
  // are left out below, together with their headings.
  const found = PERMISSION_META.filter(
    ({ label, description }) => isWanted(label) || isWanted(description),
  );

  return (
    <>
      <Field placeholder={t('spaces.perm.search')} value={query} onChangeText={setQuery} />
      <Button
        title={t('spaces.perm.clear')}
        kind="ghost"
        small
        style={{ alignSelf: 'flex-end' }}
        onPress={() => onChange(NONE)}
      />
      {PERMISSION_GROUPS.filter((name) => found.some(({ group }) => group === name)).map((name) => (
        <View key={name}>
          <SectionLabel>{name.concat(' Permissions')}</SectionLabel>
          {found
            .filter(({ group }) => group === name)
            .map(({ key, label, description, dangerous }) => {
              // A disabled switch still shows whether the role has the permission. ADMINISTRATOR
              // stays locked for the everyone role even if the viewer has it, because it would
              // otherwise reach all members of the space.
              const disabled = !has(grantable, P[key]) || (isEveryone && key === 'ADMINISTRATOR');
              return (
                <ToggleRow
                  key={key}
                  title={label}
                  description={
                    disabled ? `${description}  ·  ${t('spaces.perm.cannotGrant')}` : description
                  }
                  danger={dangerous}
                  disabled={disabled}
                  value={has(value, P[key])}
                  onChange={(isOn) => onChange(toggle(value, P[key], isOn))}
                />
              );
            })}
        </View>
      ))}
    </>
  );
}
