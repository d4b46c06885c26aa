/*
 * Shows two identifiers of this device, each in a block that can be copied. The device id comes
 * straight from the auth store, while the public key is read asynchronously from the crypto
 * manager, so the sheet can be open before the key is there.
 */
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { friendlyError } from '@/core/backend';
import { cryptoManager } from '@/core/crypto/cryptoManager';
import { useT } from '@/i18n/translate';
import { copyText } from '@/platform/system/clipboard';
import { makeStyles } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { notify } from '@/ui/dialogs';
import { Eyebrow } from '@/ui/Eyebrow';
import { Note } from '@/ui/flow/Note';
import { IconButton } from '@/ui/IconButton';
import { Sheet } from '@/ui/Sheet';

/** Shows the key and the id by which other people's devices recognise this device. */
export function DeviceKeysSheet({ visible, onClose }: { visible: boolean; onClose: () => void }) {
  const t = useT();
  const userId = useAuthStore((state) => state.user?.id);
  const deviceId = useAuthStore((state) => state.deviceId);
  // Null both while the key is being read and after a failed read. The block looks the same in
  // both cases.
  const [publicKey, setPublicKey] = useState<string | null>(null);

  // Depends on the account and not on visible, so opening the sheet again doesn't read the key
  // again. Without a user nothing is read.
  useEffect(() => {
    // If the key can't be read, it is shown as missing.
    if (userId) cryptoManager.getIdentityPublicKey(userId).then(setPublicKey, () => {});
  }, [userId]);

  return (
    <Sheet visible={visible} title={t('settings.keys.title')} onClose={onClose} scroll>
      <KeyBlock label={t('settings.keys.identity')} value={publicKey} />
      <KeyBlock label={t('settings.keys.deviceId')} value={deviceId} />
      <Note icon="lock" tone="success">
        {t('settings.keys.note')}
      </Note>
      <Button label={t('common.done')} variant="ghost" onPress={onClose} />
    </Sheet>
  );
}

/**
 * Without a value, the block shows a dash and has no copy button, so copy only ever gets a real
 * string. The text is also selectable, for copying just a part.
 */
function KeyBlock({ label, value }: { label: string; value: string | null }) {
  const t = useT();
  const styles = useStyles();
  // Both outcomes end in a message, as the clipboard can refuse and the person would otherwise
  // believe that the text was copied.
  const copy = (text: string) =>
    copyText(text).then(
      () => notify(t('settings.keys.copied')),
      (error) => notify(friendlyError(error)),
    );
  return (
    <View style={styles.block}>
      <View style={styles.top}>
        <Eyebrow style={styles.label}>{label}</Eyebrow>
        {value && (
          <IconButton icon="copy" label={t('settings.keys.copy')} onPress={() => copy(value)} />
        )}
      </View>
      <Text selectable style={styles.value}>
        {value ?? '—'}
      </Text>
    </View>
  );
}

/**
 * Only the value has padding on the right, so the copy button can sit at the edge of the block.
 * The minimum height keeps the top row from shrinking to its label while there is no button.
 */
const useStyles = makeStyles((c, _type, f) => ({
  block: {
    paddingLeft: 14,
    paddingBottom: 14,
    borderRadius: 16,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.raised,
  },
  top: { minHeight: 44, flexDirection: 'row', alignItems: 'center' },
  label: { flex: 1 },
  value: { paddingRight: 14, fontFamily: f.mono, fontSize: 13, lineHeight: 19, color: c.text },
}));
