/*
 * Shows a small form with an optional payment reference and three answers: paid, failed or not
 * yet. It keeps no state of its own. The text and the answers go to the parent through callbacks,
 * and the parent closes the sheet and stores the result.
 */
import { StyleSheet, Text, View } from 'react-native';
import type { PaymentCard } from '@/core/storage/messageExt';
import { useT } from '@/i18n/translate';
import { useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { TextField } from '@/ui/TextField';
import { CardSheet } from '../cards/CardSheet';

interface PaymentReportSheetProps {
  /**
   * Picks the sentence only: a request has one person to tell, a payment posted in a chat has the
   * chat.
   */
  kind: PaymentCard['kind'];
  /**
   * Held by the parent, so a reference typed before "not yet" is still there when the sheet opens
   * again.
   */
  typedRef: string;
  onTypeRef: (text: string) => void;
  /**
   * Gets the answer without the reference, which the parent already has from onTypeRef.
   */
  onReport: (status: 'paid' | 'failed') => void;
  /**
   * Also the "not yet" answer, which reports nothing and so leaves the payment as it is.
   */
  onClose: () => void;
}

/** Asks the payer how the payment went, because the payment app doesn't report it to Halu. */
export function PaymentReportSheet(props: PaymentReportSheetProps) {
  const { kind, typedRef, onTypeRef, onReport, onClose } = props;
  const t = useT();
  const { type } = useTheme();
  const button = { size: 'md', style: styles.button } as const;
  return (
    <CardSheet title={t('payments.didGoThrough')} onClose={onClose}>
      <Text style={type.bodyMuted}>
        {t(kind === 'request' ? 'payments.letThemKnow' : 'payments.letChatKnow')}
      </Text>
      <TextField
        icon="file"
        placeholder={t('payments.refPlaceholder')}
        maxLength={40}
        autoCapitalize="characters"
        value={typedRef}
        onChangeText={onTypeRef}
      />
      <View style={styles.buttons}>
        <Button {...button} label={t('payments.paid')} onPress={() => onReport('paid')} />
        <Button
          {...button}
          label={t('payments.failed')}
          variant="dangerSoft"
          onPress={() => onReport('failed')}
        />
        <Button {...button} label={t('payments.notYet')} variant="secondary" onPress={onClose} />
      </View>
    </CardSheet>
  );
}

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  button: { flexGrow: 1 },
});
