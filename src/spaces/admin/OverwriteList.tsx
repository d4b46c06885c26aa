/*
 * Draws one row per permission with a switch between deny, inherit and allow, and a search field
 * that narrows the rows. The list keeps no permission state of its own: it derives each position
 * from the allow and deny bits it is given and reports a press to its parent. A new position
 * therefore shows only after the parent passes in new bits.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { textMatcher } from '@/core/foldText';
import { useT } from '@/i18n/translate';
import { Field } from '../kit/Field';
import { Hoverable } from '../kit/Hoverable';
import { Ico } from '../kit/Ico';
import { useS } from '../kit/tokens';
import { has, P, type PermissionBits } from '../model/permissions';
import {
  type Bits,
  type OverwriteKind,
  type OverwriteState,
  permissionsFor,
  stateOf,
} from './adminRules';
import { useAdminStyles } from './adminStyles';

/**
 * The allow and deny sets come from Bits. A permission found in neither of them is inherited.
 */
interface OverwriteListProps extends Bits {
  /** Reports only the changed permission, because the others on the screen may be out of date. */
  onChange: (bit: PermissionBits, state: OverwriteState) => void;
  /**
   * The permissions that the user may change here. Rows outside this set stay visible but
   * disabled, so their current state can still be read.
   */
  grantable: PermissionBits;
  /**
   * Selects which permissions are listed at all, through permissionsFor.
   */
  kind: OverwriteKind;
}

export function OverwriteList({ allow, deny, onChange, grantable, kind }: OverwriteListProps) {
  const t = useT();
  const styles = useAdminStyles();
  const [query, setQuery] = useState('');
  // Tested against the label alone, so words that occur only in a description find nothing.
  const isWanted = textMatcher(query);
  return (
    <View>
      <Field placeholder={t('spaces.perm.search')} value={query} onChangeText={setQuery} />
      {permissionsFor(kind)
        .filter(({ label }) => isWanted(label))
        .map(({ key, label, description, dangerous }) => (
          <View key={key} style={styles.row}>
            <View style={styles.fill}>
              <Text style={[styles.name, dangerous && styles.danger]}>{label}</Text>
              <Text style={styles.muted}>{description}</Text>
            </View>
            <TriState
              label={label}
              value={stateOf({ allow, deny }, P[key])}
              disabled={!has(grantable, P[key])}
              onChange={(state) => onChange(P[key], state)}
            />
          </View>
        ))}
    </View>
  );
}

interface TriStateProps {
  label: string;
  value: OverwriteState;
  onChange: (value: OverwriteState) => void;
  disabled: boolean;
}

/**
 * Runs from deny to allow, left to right. Each state also ends a translation key under
 * spaces.perm, and each ground names a colour of the theme. Inherit has no icon and is drawn as a
 * slash.
 */
const SEGMENTS = [
  { state: 'deny', icon: 'close', ground: 'danger' },
  { state: 'inherit', icon: null, ground: 'text3' },
  { state: 'allow', icon: 'checkmark', ground: 'success' },
] as const;
/**
 * A radius of 15 is half the height of 30, which gives the segments fully round ends.
 */
const SEGMENT = {
  width: 34,
  height: 30,
  borderRadius: 15,
  alignItems: 'center',
  justifyContent: 'center',
} as const;

/**
 * Holds no state: the parent's value decides which segment is filled. With "deny", the first
 * segment gets the danger ground and the other two get none. Pressing the chosen segment calls
 * onChange again, so the parent must cope with a repeated value.
 */
function TriState({ label, value, onChange, disabled }: TriStateProps) {
  const t = useT();
  const S = useS();
  const ink = (state: OverwriteState) => (state === value ? S.onDanger : S.text3);
  return (
    <View
      role="radiogroup"
      aria-label={label}
      style={{ flexDirection: 'row', borderRadius: 15, backgroundColor: S.bg0 }}
    >
      {SEGMENTS.map(({ state, icon, ground }) => (
        <Hoverable
          key={state}
          role="radio"
          aria-checked={state === value}
          aria-label={t(`spaces.perm.${state}`)}
          disabled={disabled}
          onPress={() => onChange(state)}
          hoverStyle={state === value ? {} : undefined}
          style={[SEGMENT, state === value && { backgroundColor: S[ground] }]}
        >
          {icon ? (
            <Ico name={icon} size={15} color={ink(state)} />
          ) : (
            <Text style={{ color: ink(state) }}>/</Text>
          )}
        </Hoverable>
      ))}
    </View>
  );
}
