import type { GroupRole } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { Pill } from '@/ui/Pill';

/** Shows the role of owners and admins. Plain members have no pill. */
export function RolePill({ role }: { role: GroupRole }) {
  const t = useT();
  if (role === 'member') return null;
  return (
    <Pill
      label={t(`thread.role_${role}`)}
      tone={role === 'owner' ? 'brass' : 'sage'}
      style={{ alignSelf: 'center' }}
    />
  );
}
