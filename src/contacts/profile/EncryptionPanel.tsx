/*
 * Lists the encryption details of a person: a row that opens the safety number, with a hint that
 * depends on whether it has been verified, and a row about the cipher that has no action.
 */
import type { UserSummary } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { useTheme } from '@/theme/ThemeProvider';
import { Row } from '@/ui/list/Row';
import { Pill } from '@/ui/Pill';
import { openSafetyNumber } from '../openPerson';
import { ProfilePanel } from './ProfilePanel';

interface EncryptionPanelProps {
  person: UserSummary;
  /**
   * Null means that the comparison was not possible. This panel treats it like false and shows the
   * neutral hint.
   */
  verified: boolean | null;
}

export function EncryptionPanel({ person, verified }: EncryptionPanelProps) {
  const t = useT();
  const { c } = useTheme();
  return (
    <ProfilePanel title={t('profile.encryption')} index={3}>
      <Row
        icon="shieldCheck"
        label={t('profile.safetyNumber')}
        sublabel={t(verified ? 'profile.safetyVerifiedHint' : 'profile.safetyHint')}
        sublabelColor={verified ? c.success : undefined}
        onPress={() => openSafetyNumber(person.id)}
      />
      <Row
        icon="lock"
        label={t('profile.cipher')}
        sublabel={t('profile.cipherHint')}
        right={<Pill label="256-bit" style={{ alignSelf: 'center' }} />}
      />
    </ProfilePanel>
  );
}
