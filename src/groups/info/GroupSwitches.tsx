/*
 * Shows one switch for each group permission and saves a change through the group store, with the
 * parent's runner reporting failures.
 */
import { useT } from '@/i18n/translate';
import { SectionHeader } from '@/ui/list/SectionHeader';
import { ToggleRow } from '@/ui/list/ToggleRow';
import type { RunAction } from '@/ui/useAction';
import type { GroupDetails } from '../groupRepository';
import { useGroupStore } from '../groupStore';

/**
 * Each entry holds the settings field, the label and the hint. The constant types let the field
 * name index the group's settings directly.
 */
const SWITCHES = [
  ['onlyAdminsSend', 'thread.adminsOnly', 'groups.adminsOnlyHint'],
  ['onlyAdminsEditInfo', 'groups.adminsEdit', 'groups.adminsEditHint'],
  ['joinApprovalRequired', 'groups.approve', 'groups.approveHint'],
] as const;

/**
 * In a community's announcement group, the first two switches are locked, and only join approval
 * can be changed.
 */
export function GroupSwitches({ group, run }: { group: GroupDetails; run: RunAction }) {
  const t = useT();
  const setPermission = useGroupStore((state) => state.setPermission);
  return (
    <>
      <SectionHeader title={t('groups.settings')} />
      {SWITCHES.map(([permission, label, hint]) => (
        <ToggleRow
          key={permission}
          label={t(label)}
          sublabel={t(hint)}
          value={group.settings[permission]}
          disabled={permission !== 'joinApprovalRequired' && group.community?.isAnnouncements}
          onChange={(isOn) =>
            run('groups.settingFailed', () => setPermission(group.id, permission, isOn))
          }
        />
      ))}
    </>
  );
}
