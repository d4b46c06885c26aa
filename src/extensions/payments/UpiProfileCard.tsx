/*
 * Loads the saved UPI profile and switches between showing it and editing it. What is stored and
 * what is being typed are separate states, and draft decides from both whether the form is
 * visible. Saving and removing go through runAlone and change the states only after the service
 * has succeeded, so a failure leaves the card as it was.
 */
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { confirmAction } from '@/ui/confirmAction';
import { IconButton } from '@/ui/IconButton';
import { EntityAvatar } from '@/ui/list/EntityAvatar';
import { Panel } from '@/ui/Panel';
import { Spinner } from '@/ui/Spinner';
import { AS_TYPED, TextField } from '@/ui/TextField';
import { useAction } from '@/ui/useAction';
import { ErrorLine } from '../forms/ErrorLine';
import { paymentService, type UpiProfile } from './paymentService';
import { MAX_UPI_NAME } from './upi';

/** Shows and edits the UPI address and name that this person's payment requests contain. */
export function UpiProfileCard() {
  const t = useT();
  const { c, type } = useTheme();
  const styles = useStyles();
  const displayName = useAuthStore(({ user }) => user?.displayName ?? '');
  /** Undefined while loading, null if there is none. */
  const [saved, setSaved] = useState<UpiProfile | null>();
  // Null means that nothing is being edited. Cancelling therefore only has to clear this, and the
  // saved profile shows again.
  const [typed, setTyped] = useState<UpiProfile | null>(null);
  const [error, setError] = useState<string | null>(null);
  const { runAlone } = useAction();
  // Typed text wins. Without it, a missing profile (null) opens an empty form with the account's
  // display name, while a loading (undefined) or saved profile gives null and so no form. The
  // comparison with null must be strict, or the form would flash up during loading.
  const draft = typed ?? (saved === null ? { vpa: '', name: displayName } : null);

  // A failed load ends as null too, so the person gets the empty form rather than an endless
  // spinner.
  useEffect(() => {
    paymentService.getMyUpi().then(setSaved, () => setSaved(null));
  }, []);

  // Opens, replaces or closes the draft and clears the old error with it. The text fields call
  // setTyped directly, so an error stays readable while the person corrects the input.
  function edit(next: UpiProfile | null) {
    setError(null);
    setTyped(next);
  }

  // Keeps what the service returns, not what was typed, because the service may tidy the address.
  // If setMyUpi throws, neither state changes and the typed text remains for another try.
  async function save({ vpa, name }: UpiProfile) {
    setSaved(await paymentService.setMyUpi(vpa, name));
    edit(null);
  }

  async function remove({ name }: UpiProfile) {
    const [title, body] = [t('payments.removeTitle'), t('payments.removeBody')];
    if (!(await confirmAction(title, body, t('groups.removeConfirm'), true))) return;
    // Comes before both state changes, so the address stays on the card if it couldn't be removed.
    await paymentService.clearMyUpi();
    setSaved(null);
    // Keeps the name of the removed profile in the form. With edit(null), draft would fall back to
    // the account's display name instead.
    edit({ vpa: '', name });
  }

  // Cancel is offered just when a profile is saved, since without one there is nothing to go back
  // to. The edit button fills an empty saved name with the display name, as a suggestion that is
  // stored only on saving.
  return (
    <Panel style={styles.card}>
      <View style={styles.row}>
        <EntityAvatar name="" icon="wallet" size={44} />
        <View style={styles.texts}>
          <Text role="heading" style={type.name}>
            {t('payments.yourUpi')}
          </Text>
          <Text style={type.caption}>{t('payments.upiNote')}</Text>
        </View>
      </View>
      {saved === undefined && <Spinner color={c.accent} />}
      {saved && !draft && (
        <View style={styles.row}>
          <View style={styles.texts}>
            <Text selectable style={styles.address}>
              {saved.vpa}
            </Text>
            {saved.name !== '' && <Text style={type.caption}>{saved.name}</Text>}
          </View>
          <IconButton
            icon="edit"
            label={t('payments.editUpi')}
            onPress={() => edit({ ...saved, name: saved.name || displayName })}
          />
          <IconButton
            icon="trash"
            label={t('payments.removeTitle')}
            onPress={() => runAlone(setError, () => remove(saved))}
          />
        </View>
      )}
      {draft && (
        <>
          <TextField
            icon="at"
            aria-label={t('payments.yourUpi')}
            placeholder="yourname@okbank"
            inputMode="email"
            maxLength={100}
            {...AS_TYPED}
            value={draft.vpa}
            onChangeText={(vpa) => setTyped({ ...draft, vpa })}
          />
          <TextField
            icon="user"
            placeholder={t('payments.nameShown')}
            maxLength={MAX_UPI_NAME}
            value={draft.name}
            onChangeText={(name) => setTyped({ ...draft, name })}
          />
        </>
      )}
      <ErrorLine text={error} />
      {draft && (
        <View style={[styles.row, styles.buttons]}>
          {saved && (
            <Button
              label={t('common.cancel')}
              variant="secondary"
              size="md"
              onPress={() => edit(null)}
            />
          )}
          <Button
            label={t('common.save')}
            size="md"
            onPress={() => runAlone(setError, () => save(draft))}
          />
        </View>
      )}
    </Panel>
  );
}

const useStyles = makeStyles((_c, type) => ({
  card: { gap: 12, paddingVertical: 18 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  texts: { flex: 1, gap: 2 },
  address: { ...type.mono, letterSpacing: 0 },
  buttons: { justifyContent: 'flex-end' },
}));
