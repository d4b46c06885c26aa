/*
 * Draws one form for two tasks, asking for money and paying, and switches between them by the mode
 * in the form state. The values, the error and the submit step come from usePaymentForm; the
 * fields here show that state and hand changes back through form.change. A request is paid either
 * to the person's own UPI address or through a link, and the form shows the matching remark for
 * each. Paying asks for the payee's address instead.
 */
import { router } from 'expo-router';
import { Text, TextInput, View } from 'react-native';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { formatINR, MAX_PAYMENT_NOTE } from '@/messages/cards/paymentCard';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { FormToggle } from '@/ui/FormToggle';
import { ScrollArea } from '@/ui/ScrollArea';
import { Segmented } from '@/ui/Segmented';
import { Spinner } from '@/ui/Spinner';
import { AS_TYPED, TextField } from '@/ui/TextField';
import { ErrorLine } from '../forms/ErrorLine';
import { Remark } from '../forms/Remark';
import type { UpiProfile } from './paymentService';
import { parseAmount } from './upi';
import { usePaymentForm } from './usePaymentForm';

interface PaymentComposerProps {
  /**
   * Handed to the form hook together with otherUser and onDone; the view itself doesn't read it.
   */
  conversationId: string;
  /** The other person, only in a direct chat. */
  otherUser?: UserSummary;
  /**
   * Has two uses: the form hook receives it, and OwnAddress calls it when the person leaves to add
   * an address.
   */
  onDone: () => void;
}

/** The form that requests money in a chat, or posts a payment and opens the UPI app for it. */
export function PaymentComposer({ conversationId, otherUser, onDone }: PaymentComposerProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // Each field passes form.change just the one property it edits, such as { note }, so the change
  // has to be merged into the rest of the form.
  const form = usePaymentForm(conversationId, otherUser, onDone);
  const isRequest = form.mode === 'request';
  // Parsed again on each render for the caption under the field, which shows the formatted amount
  // or, for text that isn't a valid amount, the allowed range. The field keeps the text exactly as
  // typed, and the button's disabled state doesn't depend on this result.
  const amount = parseAmount(form.amount);

  // The button is blocked in one case: a request without a link while there is no profile. That
  // covers both a profile still loading (undefined) and none saved (null), since such a request
  // would have no address to be paid to. With wantsLink on, the address isn't needed, so the
  // button works without a profile. The link switch appears just for requests, and only if
  // mayUseLink is set.
  return (
    <ScrollArea contentContainerStyle={styles.form}>
      <Segmented
        label={t('payments.mode')}
        options={[
          { value: 'request', label: t('payments.request') },
          { value: 'pay', label: t('payments.pay') },
        ]}
        value={form.mode}
        onChange={(mode) => form.change({ mode })}
      />
      <View style={styles.amount}>
        <Text style={styles.rupee}>₹</Text>
        <TextInput
          aria-label={t('payments.amount')}
          placeholder="0"
          placeholderTextColor={c.placeholder}
          selectionColor={c.accent}
          inputMode="decimal"
          maxLength={12}
          value={form.amount}
          onChangeText={(typed) => form.change({ amount: typed })}
          style={styles.digits}
        />
      </View>
      <Text style={styles.caption}>
        {amount.ok ? formatINR(amount.paise) : t('payments.range')}
      </Text>
      <TextField
        icon="edit"
        placeholder={t(isRequest ? 'payments.whatFor' : 'payments.addNote')}
        maxLength={MAX_PAYMENT_NOTE}
        value={form.note}
        onChangeText={(note) => form.change({ note })}
      />
      {!isRequest && (
        <>
          <TextField
            label={t('payments.payToVpa')}
            icon="at"
            placeholder="name@bank"
            inputMode="email"
            maxLength={100}
            {...AS_TYPED}
            value={form.payeeVpa}
            onChangeText={(payeeVpa) => form.change({ payeeVpa })}
          />
          <Remark icon="info">{t('payments.appOpens')}</Remark>
        </>
      )}
      {isRequest && form.wantsLink && <Remark icon="link">{t('payments.linkInfo')}</Remark>}
      {isRequest && !form.wantsLink && <OwnAddress profile={form.profile} onLeave={onDone} />}
      {isRequest && form.mayUseLink && (
        <FormToggle
          label={t('payments.linkOption')}
          value={form.wantsLink}
          onChange={(wantsLink) => form.change({ wantsLink })}
        />
      )}
      <ErrorLine text={form.error} />
      <Button
        icon={isRequest ? 'send' : 'wallet'}
        label={t(isRequest ? 'payments.sendRequest' : 'payments.continuePay')}
        size="md"
        loading={form.isBusy}
        disabled={isRequest && !form.wantsLink && !form.profile}
        onPress={form.submit}
      />
    </ScrollArea>
  );
}

/** Shows the person's UPI address, where a request is paid to, or a button to add one. */
function OwnAddress({ profile, onLeave }: { profile?: UpiProfile | null; onLeave: () => void }) {
  // Tells three states apart by the profile: undefined is still loading, null means there is none,
  // and an object is the saved address. The undefined check must come first, because a plain falsy
  // test would offer the add button during loading.
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  if (profile === undefined) return <Spinner color={c.accent} />;
  if (profile)
    return (
      <Remark icon="lock" color={c.success}>
        <Text>
          {t('payments.payTo')} <Text style={styles.address}>{profile.vpa}</Text>.{' '}
          {t('payments.sharedInChat')}
        </Text>
      </Remark>
    );
  return (
    <Button
      icon="wallet"
      iconRight="arrowRight"
      label={t('payments.addUpiFirst')}
      variant="ghost"
      size="md"
      onPress={() => {
        // The form is closed before the payments screen opens, so it isn't left open in the chat
        // behind that screen.
        onLeave();
        router.navigate('/payments');
      }}
    />
  );
}

/**
 * The digits field takes the width that the rupee sign leaves. Its minWidth of 0 lets it get
 * narrower than its content, so a long amount doesn't push the row wider.
 */
const useStyles = makeStyles((c, type, f) => ({
  form: { gap: 10, padding: 4, paddingBottom: 14 },
  amount: { flexDirection: 'row', alignItems: 'center', gap: 8, paddingHorizontal: 8 },
  rupee: { ...type.title, color: c.muted },
  digits: {
    flex: 1,
    minWidth: 0,
    padding: 0,
    fontFamily: type.hero.fontFamily,
    fontSize: 36,
    color: c.text,
    // No outline, because the caret shows the focus.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  caption: { ...type.caption, marginTop: -10, paddingHorizontal: 8 },
  address: { fontFamily: f.semibold, color: c.text },
}));
