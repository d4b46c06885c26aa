/*
 * Shows the installed version and, below it, where to get the app for other devices. What appears
 * depends on constants from the updates folder: without canUpdate the version row loses its hint
 * and its press handler, and without hasDownloads the second card is left out. Every download row
 * hands its address to openDownload.
 */
import { router } from 'expo-router';
import { useT } from '@/i18n/translate';
import { Row } from '@/ui/list/Row';
import {
  ANDROID_APK_URL,
  DOWNLOADS_PAGE_URL,
  hasAndroidPackage,
  hasDownloads,
  hasWindowsSetup,
  WINDOWS_SETUP_URL,
} from '../updates/downloadAddresses';
import { openDownload } from '../updates/openDownload';
import { canUpdate, installedVersion } from '../updates/updateCheck';
import { SettingsCard } from './SettingsCard';

/**
 * Inside the second card, the Android and Windows rows each need their own package. The share row
 * needs only hasDownloads, so the card is never empty.
 */
export function AppsSection() {
  const t = useT();
  return (
    <>
      <SettingsCard title={t('updates.title')} index={6}>
        <Row
          icon="download"
          label={t('apps.thisDevice', { version: installedVersion() })}
          sublabel={canUpdate ? t('updates.hint') : undefined}
          onPress={canUpdate ? () => router.navigate('/settings/updates') : undefined}
        />
      </SettingsCard>
      {hasDownloads && (
        <SettingsCard title={t('apps.getTitle')} footer={t('apps.autoNote')} index={7}>
          {hasAndroidPackage && (
            <Row
              icon="smartphone"
              label={t('apps.android')}
              sublabel={t('apps.androidHint')}
              onPress={() => openDownload(ANDROID_APK_URL)}
            />
          )}
          {hasWindowsSetup && (
            <Row
              icon="laptop"
              label={t('apps.windows')}
              sublabel={t('apps.windowsHint')}
              onPress={() => openDownload(WINDOWS_SETUP_URL)}
            />
          )}
          <Row
            icon="share"
            label={t('apps.share')}
            sublabel={DOWNLOADS_PAGE_URL}
            onPress={() => openDownload(DOWNLOADS_PAGE_URL)}
          />
        </SettingsCard>
      )}
    </>
  );
}
