/*
 * Renders the storage card: a switch for automatic photo downloads, and two destructive actions
 * that ask for confirmation first. The dialogs are built by functions outside the component, which
 * report the outcome as notices. Erasing also calls back into the component, so that its row is
 * blocked while the work runs.
 */
import { useState } from 'react';
import { friendlyError } from '@/core/backend';
import { useChatPrefsStore } from '@/core/settings/chatPrefsStore';
import { t, useT } from '@/i18n/translate';
import { mediaRepository } from '@/media/mediaRepository';
import { useTheme } from '@/theme/ThemeProvider';
import { confirmAction, notify } from '@/ui/dialogs';
import { Row } from '@/ui/list/Row';
import { ToggleRow } from '@/ui/list/ToggleRow';
import { Spinner } from '@/ui/Spinner';
import { eraseDevice } from './eraseDevice';
import { SettingsCard } from './SettingsCard';

export function StorageSection() {
  // Hides the imported `t` inside the component. The functions below can't call hooks, so they use
  // the imported one.
  const t = useT();
  const { c } = useTheme();
  // Set only after the person confirms, so cancelling the dialog leaves the row usable. It isn't
  // reset, because erasing ends in a logout.
  const [isErasing, setErasing] = useState(false);
  const autoDownloadPhotos = useChatPrefsStore((state) => state.autoDownloadPhotos);
  const setAutoDownloadPhotos = useChatPrefsStore((state) => state.setAutoDownloadPhotos);
  return (
    <SettingsCard title={t('settings.sections.storage')} index={5}>
      <ToggleRow
        icon="download"
        label={t('settings.autoDownload')}
        sublabel={t('settings.autoDownloadHint')}
        value={autoDownloadPhotos}
        onChange={setAutoDownloadPhotos}
      />
      <Row
        icon="image"
        label={t('settings.clearCache')}
        sublabel={t('settings.clearCacheHint')}
        onPress={askToClearCache}
      />
      <Row
        icon="trash"
        label={t('settings.erase')}
        sublabel={t('settings.eraseHint')}
        danger
        disabled={isErasing}
        right={isErasing && <Spinner color={c.danger} />}
        onPress={() => askToErase(() => setErasing(true))}
      />
    </SettingsCard>
  );
}

const askToClearCache = () =>
  confirmAction({
    title: t('settings.clearCache'),
    message: t('settings.clearCacheBody'),
    confirmLabel: t('settings.clear'),
    destructive: true,
    // The failure handler is the second argument of `then`, so it handles only a failed clearing,
    // not an error thrown by the success notice.
    onConfirm: () =>
      mediaRepository.clearMediaCache().then(
        () => notify(t('common.done'), t('settings.cacheCleared')),
        (error) => notify(t('settings.cacheFailed'), friendlyError(error)),
      ),
  });

/** Asks before erasing. Afterwards, the app shows the sign-in screen by itself. */
const askToErase = (onBegin: () => void) =>
  confirmAction({
    title: t('settings.erase'),
    message: t('settings.eraseBody'),
    confirmLabel: t('settings.eraseConfirm'),
    destructive: true,
    // `onBegin` comes first, so the row is disabled before any deletion starts.
    onConfirm() {
      onBegin();
      eraseDevice().catch(() => notify(t('settings.erase'), t('settings.eraseFailed')));
    },
  });
