/*
 * Loads whether the account can be found by email address or phone number, and lets the person
 * change both. The status from the backend is the one source for the switches, their hints and the
 * phone form, and each save replaces it with the status that the backend returns. The two choices
 * are saved together, so a change to one sends the current value of the other along.
 */
import { useEffect, useState } from 'react';
import { StyleSheet } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { friendlyError } from '@/core/backend';
import { type Translate, t as translate, useT } from '@/i18n/translate';
import { useTheme } from '@/theme/ThemeProvider';
import { notify } from '@/ui/dialogs';
import { Card } from '@/ui/flow/Card';
import { FlowScreen } from '@/ui/flow/FlowScreen';
import { Note } from '@/ui/flow/Note';
import { ToggleRow } from '@/ui/list/ToggleRow';
import { orTell } from '@/ui/orTell';
import { Spinner } from '@/ui/Spinner';
import { type DiscoveryStatus, discoveryRepository } from './discoveryRepository';
import { PhoneVerification } from './PhoneVerification';

/** Settings for whether others can find the person by email address or phone number. */
export function DiscoverySettingsScreen() {
  const t = useT();
  const isDemo = useAuthStore((state) => state.isDemo);
  // In the demo Choices is not mounted, so nothing is loaded from the repository.
  return (
    <FlowScreen title={t('settings.findMe')}>
      {isDemo ? <Note>{t('discovery.settingsDemo')}</Note> : <Choices />}
    </FlowScreen>
  );
}

function Choices() {
  const t = useT();
  const { c } = useTheme();
  // Null until the first status arrives; the switches can't be drawn without it.
  const [status, setStatus] = useState<DiscoveryStatus | null>(null);
  const [isSaving, setIsSaving] = useState(false);

  useEffect(() => {
    // Stops the notice about a failure from appearing after the person has left the screen.
    // Setting the status needs no such check, as React ignores it after unmounting.
    let isShown = true;
    // Uses the translate function of the module and not the one from the hook, so the effect
    // depends on nothing that changes and loads the status once per mount.
    discoveryRepository
      .getStatus()
      .then(
        setStatus,
        (error) => isShown && notify(translate('discovery.loadFailed'), friendlyError(error)),
      );
    return () => {
      isShown = false;
    };
  }, []);

  if (!status) return <Spinner color={c.accent} />;

  /** A switch changes only after the backend has saved it. */
  const store = (byEmail: boolean, byPhone: boolean) => {
    // Disables both switches. A second change during a save would send the old value of the first
    // one and undo it.
    setIsSaving(true);
    // A failed save skips setStatus, so the switches keep their old position, and the rejection
    // goes on to the caller, which has to report it. The switches are enabled again in either
    // case.
    return discoveryRepository
      .setDiscoverable(byEmail, byPhone)
      .then(setStatus)
      .finally(() => setIsSaving(false));
  };

  // Verifying a number also makes the person discoverable by phone, while the choice for email is
  // passed on unchanged.
  return (
    <>
      <Note icon="eyeOff">{t('discovery.offByDefault')}</Note>
      <Card style={styles.switches}>
        <ToggleRow
          icon="mail"
          label={t('discovery.byEmail')}
          sublabel={emailHint(t, status)}
          value={status.discoverableByEmail}
          disabled={isSaving}
          onChange={(on) => orTell('groups.saveFailed', store(on, status.discoverableByPhone))}
        />
        <ToggleRow
          icon="phone"
          label={t('discovery.byPhone')}
          sublabel={phoneHint(t, status)}
          value={status.discoverableByPhone}
          disabled={isSaving}
          onChange={(on) => orTell('groups.saveFailed', store(status.discoverableByEmail, on))}
        />
      </Card>
      <PhoneVerification
        hasNumber={status.phoneVerified}
        askedNumber={status.phoneAsked}
        onVerified={() => store(status.discoverableByEmail, true)}
      />
    </>
  );
}

/**
 * An unconfirmed address comes first, because the hint must then say what to do before anything
 * else.
 */
function emailHint(t: Translate, { emailVerified, emailListed }: DiscoveryStatus): string {
  if (!emailVerified) return t('discovery.confirmEmailFirst');
  return t(emailListed ? 'discovery.emailOn' : 'timer.off');
}

/**
 * The hint for the number can be missing even when the number is verified, so each text has a
 * general wording to fall back on.
 */
function phoneHint(t: Translate, status: DiscoveryStatus): string {
  if (!status.phoneVerified) return t('discovery.verifyPhoneFirst');
  return status.phoneListed
    ? t('discovery.phoneOn', { phone: status.phoneHint ?? t('discovery.yourNumber') })
    : t('discovery.phoneOff', { phone: status.phoneHint ?? t('discovery.verifiedNumber') });
}

const styles = StyleSheet.create({
  switches: { gap: 0, paddingHorizontal: 0, paddingVertical: 8 },
});
