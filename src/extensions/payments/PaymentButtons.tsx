/*
 * Turns the actions that a payment card offers into buttons, and runs what each one starts.
 * Paying, checking and changing the status go through runAlone, and while it is busy a spinner
 * replaces the buttons and any open sheet. The state of the sheets lives here, outside that swap,
 * so a sheet chosen during an action appears once the action is over.
 */
import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { type TextKey, useT } from '@/i18n/translate';
import type { PaymentStatusPayload } from '@/messages/cards/extensionPayload';
import { formatINR } from '@/messages/cards/paymentCard';
import { confirmAction } from '@/ui/confirmAction';
import { notify } from '@/ui/dialogs';
import { fadeIn } from '@/ui/motion/entering';
import { MotionView } from '@/ui/motion/Motion';
import { Spinner } from '@/ui/Spinner';
import { useAction } from '@/ui/useAction';
import { CardButton } from '../cards/CardButton';
import { useInk } from '../cards/cardContext';
import { PaymentReportSheet } from './PaymentReportSheet';
import { type PaymentMessage, paymentService } from './paymentService';
import type { PaymentAction } from './paymentView';
import { UpiQrModal } from './UpiQrModal';

interface PaymentButtonsProps {
  message: PaymentMessage;
  actions: PaymentAction[];
}

/**
 * The buttons of a payment card. They and their open sheets disappear when the payment is settled,
 * so that nobody pays a cancelled one.
 */
export function PaymentButtons({ message, actions }: PaymentButtonsProps) {
  const t = useT();
  const ink = useInk();
  const [sheet, setSheet] = useState<'qr' | 'report' | null>(null);
  const [typedRef, setTypedRef] = useState('');
  const { isBusy, runAlone } = useAction();
  const { card } = message.ext;

  // Opens the payment page or the UPI app first and asks for the result afterwards. If opening
  // throws, the report sheet isn't set, so nobody is asked about a payment that couldn't start.
  async function pay() {
    if (card.method === 'link') paymentService.openLink(card);
    else await paymentService.openUpiApp(card);
    setSheet('report');
  }

  // Tells the person only about a status other than paid. The underscore is replaced for display,
  // so 'not_paid' would read 'not paid'; replace with a string changes just the first one.
  async function check() {
    const status = (await paymentService.checkLink(message)).replace('_', ' ');
    if (status !== 'paid') notify(t('payments.linkTitle'), t('payments.linkStatus', { status }));
  }

  // The question comes before runAlone, so the buttons stay in place while the person decides, and
  // a refusal changes nothing. No reference is passed here, unlike in report.
  async function settle(status: PaymentStatusPayload['status'], question: TextKey, body = '') {
    if (await confirmAction(t(question), body, t('payments.confirm')))
      await runAlone('payments.title', () => paymentService.setStatus(message, status));
  }

  function report(status: 'paid' | 'failed') {
    // Closed before the action starts. Otherwise the sheet would come back after the spinner, even
    // though the report was already given.
    setSheet(null);
    void runAlone('payments.title', () => paymentService.setStatus(message, status, typedRef));
  }

  const amount = formatINR(card.amountPaise);
  // The Record type makes the compiler demand an entry for every PaymentAction. The entries are
  // built again on each render, so their handlers use the current message and typed reference.
  const buttons: Record<PaymentAction, [label: string, onPress: () => void]> = {
    pay: [
      card.method === 'link' ? t('payments.openPage') : t('payments.payAmount', { amount }),
      () => runAlone('payments.title', pay),
    ],
    qr: [t('payments.qr'), () => setSheet('qr')],
    report: [t('payments.ivePaid'), () => setSheet('report')],
    check: [t('payments.check'), () => runAlone('payments.title', check)],
    received: [
      t('payments.markReceived'),
      () => settle('paid', 'payments.markReceivedQ', t('payments.markReceivedBody')),
    ],
    decline: [t('payments.decline'), () => settle('declined', 'payments.declineQ')],
    cancel: [t('common.cancel'), () => settle('cancelled', 'payments.cancelQ')],
  };

  // Must stay below the hooks, which have to run in the same order on every render.
  if (isBusy) return <Spinner color={ink.accent} style={styles.busy} />;
  return (
    <MotionView style={[styles.buttons, fadeIn]}>
      {actions.map((action) => {
        const [label, onPress] = buttons[action];
        const isMain = action === 'pay' || action === 'check';
        return (
          <CardButton
            key={action}
            label={label}
            isFilled={isMain}
            onPress={onPress}
            style={isMain && styles.main}
          />
        );
      })}
      {sheet === 'qr' && <UpiQrModal card={card} onClose={() => setSheet(null)} />}
      {sheet === 'report' && (
        <PaymentReportSheet
          kind={card.kind}
          typedRef={typedRef}
          onTypeRef={setTypedRef}
          onReport={report}
          onClose={() => setSheet(null)}
        />
      )}
    </MotionView>
  );
}

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  main: { width: '100%' },
  busy: { height: 38 },
});
