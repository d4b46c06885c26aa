/*
 * Shows the payment address of a UPI card as a QR code, with the amount, payee and note beside it,
 * and offers the payee's address for copying. It reports nothing about the payment itself; closing
 * it leaves the card unchanged, and the result has to be marked afterwards.
 */
import { Text, View } from 'react-native';
import { friendlyError } from '@/core/backend';
import type { PaymentCard } from '@/core/storage/messageExt';
import { useT } from '@/i18n/translate';
import { formatINR } from '@/messages/cards/paymentCard';
import { copyText } from '@/platform/system/clipboard';
import { makeStyles } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { notify } from '@/ui/dialogs';
import { QrCodeView } from '@/ui/qr/QrCodeView';
import { CardSheet } from '../cards/CardSheet';
import { payeeText } from './paymentView';
import { upiUrlForCard } from './upi';

/** Shows the QR code of a payment, which can be scanned to pay from another phone. */
export function UpiQrModal({ card, onClose }: { card: PaymentCard; onClose: () => void }) {
  const t = useT();
  const styles = useStyles();
  // The full payment address that goes into the code, as opposed to card.payeeVpa, which names the
  // payee alone.
  const address = upiUrlForCard(card);
  // Draws nothing for a link card or one without a usable address. The method test also narrows
  // the card's type, which is what allows reading payeeVpa below. The hooks stay above this return
  // so that they run on every render.
  if (card.method !== 'upi' || !address) return null;

  // Copies the bare UPI address, for typing into a payment app. A failed copy is shown as a
  // message rather than left as an unhandled rejection.
  const copy = () =>
    copyText(card.payeeVpa).then(
      () => notify(t('verify.copied')),
      (error) => notify(t('payments.title'), friendlyError(error)),
    );

  return (
    <CardSheet title={t('payments.scanTitle')} onClose={onClose}>
      <View style={styles.middle}>
        <Text style={styles.amount}>{formatINR(card.amountPaise)}</Text>
        <View style={styles.tile}>
          <QrCodeView value={address} size={232} label={t('payments.qrA11y')} />
        </View>
        <Text selectable style={styles.payee}>
          {payeeText(card)}
        </Text>
        {card.note && <Text style={styles.caption}>{card.note}</Text>}
      </View>
      <View style={styles.buttons}>
        <Button
          label={t('payments.copyVpa')}
          icon="copy"
          variant="secondary"
          size="md"
          onPress={copy}
          style={styles.button}
        />
        <Button label={t('common.done')} size="md" onPress={onClose} style={styles.button} />
      </View>
      <Text style={styles.caption}>{t('payments.markAfter')}</Text>
    </CardSheet>
  );
}

/**
 * The tile is white whatever the theme, because scanners expect a code on a light ground.
 */
const useStyles = makeStyles((c, type) => ({
  middle: { alignItems: 'center', gap: 8 },
  amount: type.title,
  tile: { borderRadius: 14, borderWidth: 2, borderColor: c.accent, backgroundColor: '#FFFFFF' },
  payee: { ...type.body, textAlign: 'center' },
  caption: { ...type.caption, textAlign: 'center' },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  button: { flexGrow: 1 },
}));
