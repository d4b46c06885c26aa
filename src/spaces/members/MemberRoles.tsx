/*
 * Shows the roles that a member holds and, while picking, a checkbox for each role of the space.
 * The roles are ranked once, and both the chips and the picker follow that order. The parent owns
 * the open state of the picker and supplies the permission context. A press on a checkbox asks
 * setHoldsRole for the opposite of the present state; no copy is kept here, so the tick moves when
 * a changed member comes in.
 */
import { Text, View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { setHoldsRole } from '../admin/adminActions';
import { Chip } from '../kit/Chip';
import { Ico } from '../kit/Ico';
import { MenuItem } from '../kit/MenuItem';
import { SectionLabel } from '../kit/SectionLabel';
import { spacesStyles, useS } from '../kit/tokens';
import {
  canGrant,
  canManageRole,
  type PermContext,
  rankedRoles,
  roleColorHex,
} from '../model/permissionRules';
import { P } from '../model/permissions';
import type { SpaceMember, SpaceRole } from '../model/space';
import { useMyMember } from '../state/selectors';

interface MemberRolesProps {
  member: SpaceMember;
  context: PermContext;
  isPicking: boolean;
  onTogglePicking: () => void;
}

/** The roles of a member, and the list for adding and removing them. */
export function MemberRoles({ member, context, isPicking, onTogglePicking }: MemberRolesProps) {
  const t = useT();
  const tx = useTx();
  const S = useS();
  const styles = useStyles();
  const { spaceId, userId, roleIds } = member;
  const me = useMyMember(spaceId);

  const roles = rankedRoles(context.roles);
  // Filtering the ranked list, instead of looking up roleIds one by one, keeps the chips in rank
  // order and drops ids that have no role. The picker's includes check needs the same role
  // objects, which filter preserves.
  const held = roles.filter(({ id }) => roleIds.includes(id));
  // A self-assignable role is a free choice on the person's own profile only. If they have no
  // member here, undefined matches no user id.
  const isOwnChoice = (role: SpaceRole) => role.selfAssignable && me?.userId === userId;
  // One role that the person may choose for themselves is enough to show the edit chip. The picker
  // still checks each role separately.
  const mayEdit = canGrant(me, P.MANAGE_ROLES, context) || roles.some(isOwnChoice);
  const edit = t(isPicking ? 'common.done' : 'spaces.ui.addRole');

  return (
    <View style={styles.roles}>
      <SectionLabel>{t('spaces.set.roles')}</SectionLabel>
      <View style={styles.chips}>
        {held.map((role) => (
          <View key={role.id} style={styles.held}>
            <RoleDot role={role} />
            <Text style={styles.text}>{titleOf(role)}</Text>
          </View>
        ))}
        {mayEdit && (
          <Chip
            aria-label={`${tx('Edit roles')}, ${edit}`}
            aria-expanded={isPicking}
            icon={isPicking ? 'chevron-up' : 'add'}
            label={edit}
            onPress={onTogglePicking}
            style={styles.edit}
          />
        )}
        {!mayEdit && held.length === 0 && <Text style={styles.text}>{t('spaces.ui.noRoles')}</Text>}
      </View>
      {isPicking && (
        <View style={styles.picker}>
          {roles.map((role) => {
            const isHeld = held.includes(role);
            // Either way of being allowed unlocks the role. A locked role stays in the list with
            // its tick and a lock, so the person can still see whether it is held.
            const isLocked = !canManageRole(me, role, context) && !isOwnChoice(role);
            return (
              <MenuItem
                key={role.id}
                role="checkbox"
                aria-checked={isHeld}
                aria-label={role.name}
                icon={<RoleDot role={role} />}
                label={titleOf(role)}
                disabled={isLocked}
                onPress={() => setHoldsRole(member, role.id, !isHeld)}
                right={
                  <>
                    {isLocked && <Ico name="lock-closed" size={14} />}
                    <Ico
                      name={isHeld ? 'checkbox' : 'square-outline'}
                      color={isHeld ? S.accentLight : S.text3}
                    />
                  </>
                }
              />
            );
          })}
        </View>
      )}
    </View>
  );
}

/**
 * An icon “★” and the name “Helper” give “★ Helper”; without an icon, the name stands alone with
 * no space before it.
 */
const titleOf = ({ icon, name }: SpaceRole) => (icon ? `${icon} ${name}` : name);

function RoleDot({ role }: { role: SpaceRole }) {
  const S = useS();
  const styles = useStyles();
  // If roleColorHex gives no colour for the role, the dot takes a text colour of the theme and so
  // remains visible.
  return <View style={[styles.dot, { backgroundColor: roleColorHex(role.color) ?? S.text3 }]} />;
}

const useStyles = spacesStyles((S) => ({
  roles: { gap: 8 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  held: {
    maxWidth: '100%',
    minHeight: 32,
    paddingHorizontal: 12,
    borderRadius: 16,
    backgroundColor: S.bg0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
  },
  dot: { width: 10, height: 10, borderRadius: 5 },
  text: { flexShrink: 1, color: S.text2, fontSize: 13, fontWeight: '500' },
  edit: { borderStyle: 'dashed' },
  picker: { padding: 4, borderRadius: 8, backgroundColor: S.bg1 },
}));
