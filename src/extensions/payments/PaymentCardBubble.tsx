/*
 * Draws a payment message as a card: who asks or pays, the amount, the payee, the status and the
 * buttons that fit. The fixed part of the payment comes from card and the changing part from
 * state, both in the message's ext. Which actions are possible is decided by paymentActions, and
 * this component just passes the result on to PaymentButtons.
 */
import { StyleSheet, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import type { PaymentStatus } from '@/core/storage/messageExt';
import { useT } from '@/i18n/translate';
import { formatINR } from '@/messages/cards/paymentCard';
import { useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import { Card, CardHead, CardRow, CardText } from '../cards/CardParts';
import { useInk } from '../cards/cardContext';
import { PaymentButtons } from './PaymentButtons';
import type { PaymentMessage } from './paymentService';
import { payeeText, paymentActions, statusText } from './paymentView';

/**
 * Looked up by the kind of card, then by whose message it is. A request from the other person
 * gives 'payments.theyRequested', which gets the sender's name.
 */
const HEADINGS = {
  request: { own: 'payments.youRequested', other: 'payments.theyRequested' },
  pay: { own: 'payments.youPaying', other: 'payments.theyPaying' },
} as const;

/**
 * The values are names of inks, resolved against the card's own ink set when drawing. The
 * satisfies clause makes a status without an ink a compile error, while the literal types stay
 * narrow enough to index that set.
 */
const STATUS_INKS = {
  pending: 'accent',
  paid: 'success',
  failed: 'danger',
  declined: 'muted',
  cancelled: 'muted',
} as const satisfies Record<PaymentStatus, string>;

export function PaymentCardBubble({ message }: { message: PaymentMessage }) {
  const t = useT();
  const { type } = useTheme();
  const ink = useInk();
  const userId = useAuthStore(({ user }) => user?.id);
  const { card, state } = message.ext;
  // Without a signed-in user there is nobody to decide the actions for, so the list is empty and
  // the button row isn't drawn.
  const actions = userId ? paymentActions(message, userId) : [];
  const heading = HEADINGS[card.kind][message.isOwn ? 'own' : 'other'];
  const payee = payeeText(card);
  // Colours both the dot and the status text, so the two can't disagree. A paid card that isn't
  // verified has the same ink as a verified one and differs by the hint below it.
  const statusInk = STATUS_INKS[state.status];

  return (
    <Card>
      <CardRow style={styles.head}>
        <CardHead
          icon={card.kind === 'pay' ? 'arrowOut' : 'arrowIn'}
          label={t(heading, { name: message.senderName || t('payments.they') })}
        />
        <CardText kind="small" ink="muted" style={[styles.tag, { backgroundColor: ink.chip }]}>
          {card.method === 'upi' ? 'UPI' : t('payments.linkShort')}
        </CardText>
      </CardRow>
      <View>
        <CardText kind="title">{formatINR(card.amountPaise)}</CardText>
        {card.note && <CardText>{card.note}</CardText>}
        {payee && (
          <CardText kind="caption" ink="muted" selectable>
            {[t('payments.to'), payee].join(' ')}
          </CardText>
        )}
      </View>
      <CardRow>
        <View style={[styles.dot, { backgroundColor: ink[statusInk] }]} />
        <CardText kind="label" ink={statusInk}>
          {statusText(t, card, state)}
          {state.txnRef && ` · ${t('payments.ref', { ref: state.txnRef })}`}
        </CardText>
      </CardRow>
      {state.status === 'paid' && !state.verified && (
        <CardText kind="caption" ink="muted">
          {t('payments.reportedHint')}
        </CardText>
      )}
      {actions.length > 0 && <PaymentButtons message={message} actions={actions} />}
      <CardRow>
        <Icon name="lock" size={11} color={ink.muted} />
        <CardText kind="small" ink="muted" style={{ fontFamily: type.mono.fontFamily }}>
          {t('payments.footer', { ref: card.ref })}
        </CardText>
      </CardRow>
    </Card>
  );
}

/**
 * The tag doesn't shrink, so a long heading has to give way to it. The dot's radius is more than
 * half of its 7 points, which makes it a circle.
 */
const styles = StyleSheet.create({
  head: { justifyContent: 'space-between' },
  tag: { flexShrink: 0, paddingVertical: 2, paddingHorizontal: 7, borderRadius: 6 },
  dot: { width: 7, height: 7, borderRadius: 4 },
});
