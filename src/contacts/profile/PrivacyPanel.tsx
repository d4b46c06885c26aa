/*
 * Offers to block, unblock or report a person. Blocking asks for confirmation first, unblocking
 * acts at once, and a report needs a reason from the action sheet. The blocked state belongs to
 * the parent, which hears of a change only after the request has gone through, so the labels
 * follow the outcome and not the tap. In demo mode, both rows show a notice instead.
 */
import { useState } from 'react';
import { useAuthStore } from '@/core/auth/authStore';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { conversationRepository, type ReportReason } from '@/messages/list/conversationRepository';
import { ActionSheet } from '@/ui/ActionSheet';
import { confirmAction, notify } from '@/ui/dialogs';
import { Row } from '@/ui/list/Row';
import { orTell } from '@/ui/orTell';
import { ProfilePanel } from './ProfilePanel';

interface PrivacyPanelProps {
  person: UserSummary;
  /** Id of the direct chat, which is part of a report. */
  conversationId?: string;
  blocked: boolean;
  onBlockedChange: (blocked: boolean) => void;
}

/**
 * Each reason is also the last part of a translation key, so a new one needs a text under
 * profile.reasons.
 */
const REASONS: ReportReason[] = ['spam', 'harassment', 'impersonation'];

export function PrivacyPanel({
  person,
  conversationId,
  blocked,
  onBlockedChange,
}: PrivacyPanelProps) {
  const t = useT();
  const isDemo = useAuthStore((state) => state.isDemo);
  const [isReporting, setIsReporting] = useState(false);
  const { id, displayName: name } = person;

  // Wraps the action of a row, so that the demo check comes before any dialog, sheet or request.
  const unlessDemo = (action: () => void) => () =>
    isDemo ? notify(t('profile.demoTitle'), t('profile.demoBody')) : action();

  const askToBlock = () =>
    confirmAction({
      title: t('profile.blockTitle'),
      message: t('profile.blockBody', { name }),
      confirmLabel: t('profile.blockConfirm'),
      destructive: true,
      async onConfirm() {
        // After a failed request the parent is told nothing, so the row keeps offering to block.
        if (await orTell('profile.blockFailed', conversationRepository.blockUser(id)))
          onBlockedChange(true);
      },
    });

  async function unblock() {
    if (await orTell('profile.unblockFailed', conversationRepository.unblockUser(id)))
      onBlockedChange(false);
  }

  async function report(reason: ReportReason) {
    // Without a direct chat, conversationId is undefined and the report names only the person and
    // the reason.
    const reporting = conversationRepository.reportUser(id, reason, conversationId);
    if (await orTell('profile.reportFailed', reporting))
      notify(t('profile.reportSent'), t('profile.reportSentBody'));
  }

  return (
    <ProfilePanel title={t('profile.privacy')} index={4}>
      <Row
        danger
        icon="ban"
        label={t(blocked ? 'profile.unblock' : 'profile.block', { name })}
        sublabel={t(blocked ? 'profile.blockedHint' : 'profile.blockHint')}
        onPress={unlessDemo(blocked ? unblock : askToBlock)}
      />
      <Row
        danger
        icon="flag"
        label={t('profile.report', { name })}
        sublabel={t('profile.reportHint')}
        onPress={unlessDemo(() => setIsReporting(true))}
      />
      <ActionSheet
        visible={isReporting}
        title={t('profile.reportTitle')}
        options={REASONS.map((reason) => ({
          label: t(`profile.reasons.${reason}`),
          onPress: () => report(reason),
        }))}
        onClose={() => setIsReporting(false)}
      />
    </ProfilePanel>
  );
}
