/*
 * Lists the payments found on the device below the person's own UPI address. The list is loaded
 * each time the screen gets the focus, and each entry leads to the chat that holds its card.
 * Title, direction and status of an entry are worked out from the message while drawing, so
 * nothing but the messages is kept in state.
 */
import dayjs from 'dayjs';
import { router, useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';
import { FlatList, Text, View } from 'react-native';
import { type Translate, useT } from '@/i18n/translate';
import { formatINR } from '@/messages/cards/paymentCard';
import { toMillis } from '@/messages/format/times';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { EmptyState } from '@/ui/EmptyState';
import { Eyebrow } from '@/ui/Eyebrow';
import { goBackOr } from '@/ui/goBackOr';
import { Icon } from '@/ui/icons/Icon';
import { Rise } from '@/ui/motion/Rise';
import { Page } from '@/ui/Page';
import { Pressy } from '@/ui/Pressy';
import { ScreenHeader } from '@/ui/ScreenHeader';
import { Spinner } from '@/ui/Spinner';
import { Remark } from '../forms/Remark';
import { type PaymentMessage, paymentService } from './paymentService';
import { isPayer, statusText } from './paymentView';
import { UpiProfileCard } from './UpiProfileCard';

/** The person's own UPI address, and the payments of all chats on this device. */
export function PaymentsScreen() {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // Null until the first load ends. The empty list then shows a spinner, while a loaded list
  // without entries shows the message that there are no payments.
  const [history, setHistory] = useState<PaymentMessage[] | null>(null);
  // Loading on focus picks up a payment that changed in a chat opened from here, and the old list
  // stays visible meanwhile. The callback must keep its identity: a new one on each render would
  // run the effect again, and setHistory would cause the next render, without end. The void keeps
  // the promise from being returned, since an effect may return only a cleanup function.
  useFocusEffect(useCallback(() => void paymentService.history().then(setHistory), []));

  return (
    <Page>
      <ScreenHeader title={t('payments.title')} onBack={() => goBackOr('/(tabs)/settings')} />
      <FlatList
        data={history ?? []}
        renderItem={({ item, index }) => (
          <Rise index={index}>
            <HistoryEntry message={item} />
          </Rise>
        )}
        ListHeaderComponent={
          <View style={styles.top}>
            <UpiProfileCard />
            <Remark icon="info">{t('payments.disclaimer')}</Remark>
            <Eyebrow>{t('payments.history')}</Eyebrow>
          </View>
        }
        ListEmptyComponent={
          history ? (
            <EmptyState icon="wallet" title={t('payments.noneTitle')} body={t('payments.none')} />
          ) : (
            <Spinner color={c.accent} />
          )
        }
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={styles.column}
      />
    </Page>
  );
}

function HistoryEntry({ message }: { message: PaymentMessage }) {
  const t = useT();
  const { c, type } = useTheme();
  const styles = useStyles();
  const { card, state } = message.ext;
  // Chooses the arrow, the colours and the sign together, so an entry can't show a plus with an
  // outgoing arrow. The status isn't part of this choice and stands in the caption, so a pending
  // payment has a sign too.
  const isOutgoing = isPayer(message);
  const title = titleOf(t, message);
  const time = dayjs(toMillis(message.createdAt)).format('D MMM YYYY, HH:mm');
  // Empty parts of the caption are dropped before joining, so an entry without a note doesn't end
  // in a stray separator. The amount is stored in paise, where 25,000 stands for 250 rupees, and
  // formatINR does the conversion.
  return (
    <Pressy
      aria-label={title}
      onPress={() => router.navigate(`/chat/${message.conversationId}`)}
      scaleTo={0.985}
      hoverStyle={styles.hovered}
      style={styles.entry}
    >
      <View style={[styles.badge, { backgroundColor: isOutgoing ? c.accentTint : c.successTint }]}>
        <Icon
          name={isOutgoing ? 'arrowOut' : 'arrowIn'}
          size={18}
          color={isOutgoing ? c.accentText : c.success}
        />
      </View>
      <View style={styles.texts}>
        <Text numberOfLines={1} style={type.body}>
          {title}
        </Text>
        <Text numberOfLines={1} style={type.caption}>
          {[statusText(t, card, state), time, card.note].filter(Boolean).join(' · ')}
        </Text>
      </View>
      <Text style={[type.name, !isOutgoing && { color: c.success }]}>
        {`${isOutgoing ? '−' : '+'}${formatINR(card.amountPaise)}`}
      </Text>
    </Pressy>
  );
}

/**
 * Names the entry from the reader's side. A request depends on who sent it; for a payment, the
 * sender is the one who paid. So another person's payment reads as paid by them, and an own one
 * names the payee.
 */
function titleOf(t: Translate, { isOwn, senderName, ext: { card } }: PaymentMessage): string {
  const name = senderName || t('common.someone');
  if (card.kind === 'request')
    return isOwn ? t('payments.youRequested') : t('payments.theyRequested', { name });
  if (!isOwn) return t('payments.paidYou', { name });
  // Only a UPI card has payeeVpa, so the method is tested before it is read.
  const address = card.method === 'upi' ? card.payeeVpa : '';
  // The address stands in if payeeName is null or undefined. An empty name would be used as it is,
  // because ?? doesn't replace an empty string.
  return t('payments.youPaid', { name: card.payeeName ?? address });
}

/**
 * The column stops growing at 680 and stays centred on wide windows. The texts need minWidth 0 so
 * that a long line is cut off instead of pushing the amount out of the row.
 */
const useStyles = makeStyles((c) => ({
  column: { width: '100%', maxWidth: 680, alignSelf: 'center', padding: 8, paddingBottom: 48 },
  top: { gap: 16, padding: 8 },
  entry: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: 8, borderRadius: 16 },
  hovered: { backgroundColor: c.tint },
  badge: {
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 20,
  },
  texts: { flex: 1, minWidth: 0 },
}));
