/*
 * Shows a newly issued bot token and offers to copy it. The parent owns the token and mounts this
 * sheet while it holds one, after a bot was created or its token replaced. Copying and closing are
 * independent, so the sheet can be closed without a copy.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { friendlyError } from '@/core/backend';
import { useT } from '@/i18n/translate';
import { copySecret } from '@/platform/system/clipboard';
import { makeStyles } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { notify } from '@/ui/dialogs';
import { Note } from '@/ui/flow/Note';
import { Sheet } from '@/ui/Sheet';

interface TokenRevealProps {
  token: string;
  botName: string;
  /**
   * The parent has to clear its token here, since the sheet is `visible` for as long as it is
   * mounted. The sheet's own request to close goes to an empty function instead.
   */
  onClose: () => void;
}

/** A sheet that only its button closes, because the token can't be shown again. */
export function TokenReveal({ token, botName, onClose }: TokenRevealProps) {
  const t = useT();
  const styles = useStyles();
  const [isCopied, setCopied] = useState(false);
  // If copying fails, the person is told and the sheet stays open. The token can still be selected
  // by hand, because its text is `selectable`.
  const copy = () =>
    copySecret(token).then(
      () => setCopied(true),
      (error) => notify(t('bots.copyToken'), friendlyError(error)),
    );

  return (
    <Sheet visible scroll title={t('bots.tokenFor', { name: botName })} onClose={() => {}}>
      <Note icon="key" tone="warning">
        {t('bots.tokenWarning')}
      </Note>
      <Text selectable style={styles.token}>
        {token}
      </Text>
      <View style={styles.buttons}>
        <Button
          label={t(isCopied ? 'verify.copied' : 'bots.copyToken')}
          icon={isCopied ? 'check' : 'copy'}
          variant="secondary"
          size="md"
          onPress={copy}
          style={styles.button}
        />
        <Button label={t('bots.saved')} size="md" onPress={onClose} style={styles.button} />
      </View>
    </Sheet>
  );
}

const useStyles = makeStyles((c, type) => ({
  token: {
    ...type.mono,
    fontSize: 13,
    letterSpacing: 0,
    padding: 14,
    borderRadius: 14,
    backgroundColor: c.field,
  },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  button: { flexGrow: 1 },
}));
