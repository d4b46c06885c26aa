/*
 * Shows the installed version, the state of the update and the buttons that move it forward. The
 * screen keeps no state of its own: it reads the update store, and its buttons call the store's
 * actions, whose changes then redraw it. What appears depends on the build, because a build
 * without downloads, packages or over-the-air updates leaves out the parts that need them.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { codeUpdates } from '@/platform/system/codeUpdates';
import { packages } from '@/platform/system/packages';
import { makeStyles } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { Card } from '@/ui/flow/Card';
import { FlowScreen } from '@/ui/flow/FlowScreen';
import { ProgressBar } from '@/ui/flow/ProgressBar';
import { goBackOr } from '@/ui/goBackOr';
import { Row } from '@/ui/list/Row';
import { ToggleRow } from '@/ui/list/ToggleRow';
import { Spoken } from '@/ui/Spoken';
import { SettingsCard } from '../settings/SettingsCard';
import { DOWNLOADS_PAGE_URL, hasDownloads } from './downloadAddresses';
import { openDownload } from './openDownload';
import { canUpdate, installedVersion } from './updateCheck';
import { checkNow, download, installUpdate, setAutoDownload, useUpdateStore } from './updateStore';

/**
 * Needs a text for each phase of the store. The phase `error` still says that an update is
 * available, because the offer remains and its download can be tried again. The text for `idle` is
 * replaced if the last check failed.
 */
const STATUS = {
  idle: 'updates.upToDate',
  checking: 'updates.checking',
  available: 'updates.available',
  downloading: 'updates.downloadingBg',
  ready: 'updates.readyTitle',
  error: 'updates.available',
  web: 'updates.reloadHint',
} as const;

export function UpdatesScreen() {
  const t = useT();
  const styles = useStyles();
  const autoDownload = useUpdateStore((state) => state.autoDownload);
  // Null in a build without over-the-air updates, which then shows no line about the running code.
  const { overTheAir } = codeUpdates;

  return (
    <FlowScreen title={t('updates.title')} onBack={() => goBackOr('/(tabs)/settings')}>
      <Card>
        <Text style={styles.caption}>
          {t('updates.installed', { version: installedVersion() })}
        </Text>
        {overTheAir && (
          <Text style={styles.caption}>
            {overTheAir.isEmbedded
              ? t('updates.otaEmbedded')
              : t('updates.otaRunning', { id: overTheAir.updateId?.slice(0, 8) })}
          </Text>
        )}
        {canUpdate && <Status />}
      </Card>
      {hasDownloads && (
        <SettingsCard>
          {packages && (
            <ToggleRow
              icon="refresh"
              label={t('updates.auto')}
              value={autoDownload}
              onChange={setAutoDownload}
            />
          )}
          <Row
            icon="download"
            label={t('updates.allReleases')}
            onPress={() => openDownload(DOWNLOADS_PAGE_URL)}
          />
        </SettingsCard>
      )}
    </FlowScreen>
  );
}

/**
 * Derives what it shows from the store's phase, not from the raw phase alone: until a first check
 * is recorded, it counts as checking. The buttons follow the derived phase, so a check can't be
 * started during another check or a download, and installing is offered only when something is
 * ready.
 */
function Status() {
  const t = useT();
  const styles = useStyles();
  const state = useUpdateStore();
  const { progress, error } = state;
  // Before the first check has finished, it is unknown whether there is a newer version.
  const phase = state.lastChecked === 0 ? 'checking' : state.phase;
  // An idle phase with an error means that the check failed, so it must not claim that the app is
  // up to date.
  const status = phase === 'idle' && error ? 'updates.checkFailed' : STATUS[phase];
  // An offer can remain in the store while idle. Its version, size and notes are not shown then.
  const offer = phase === 'idle' ? null : state.offer;

  // The progress is a fraction, so 0.456 is shown as 46 percent. A size from the manifest is
  // either missing or above 0, so `offer.size &&` never leaves a bare 0 outside a text.
  return (
    <>
      <Spoken>
        <Text style={styles.status}>
          {t(status, { version: offer?.version, pct: Math.round(progress * 100) })}
        </Text>
      </Spoken>
      {phase === 'downloading' && <ProgressBar value={progress} label={t('updates.title')} />}
      {offer?.size && (
        <Text style={styles.caption}>{t('updates.size', { size: megabytes(offer.size) })}</Text>
      )}
      {!!offer?.notes && <Text style={styles.caption}>{offer.notes}</Text>}
      {error && <Text style={styles.error}>{error}</Text>}
      <View style={styles.buttons}>
        <Button
          label={t('updates.checkNow')}
          size="md"
          disabled={phase === 'checking' || phase === 'downloading'}
          onPress={() => checkNow(true)}
        />
        {(phase === 'ready' || phase === 'web') && (
          <Button
            label={t(phase === 'web' ? 'updates.reload' : 'updates.installNow')}
            size="md"
            onPress={installUpdate}
          />
        )}
        {(phase === 'available' || phase === 'error') && (
          <Button label={t('updates.downloadNow')} size="md" onPress={download} />
        )}
      </View>
    </>
  );
}

/**
 * Counts 2 ** 20 bytes as one MB and shows at least 1: 300,000 bytes round to 0 and become "1 MB",
 * while 25,000,000 give "24 MB".
 */
const megabytes = (bytes: number) => `${Math.max(1, Math.round(bytes / 2 ** 20))} MB`;

const useStyles = makeStyles((c, type) => ({
  caption: type.caption,
  status: type.name,
  error: { ...type.caption, color: c.danger },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 10 },
}));
