/*
 * Verifies a phone number in two steps within one card. The field sentTo decides which step shows:
 * without a number the card asks for one, and with a number it asks for the code. Sending a code
 * moves forward, while a confirmed code or the choice of a different number moves back. The parent
 * learns of a success through onVerified and does the saving.
 */
import { useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { useT } from '@/i18n/translate';
import { Button } from '@/ui/Button';
import { notify } from '@/ui/dialogs';
import { Card } from '@/ui/flow/Card';
import { useFlowStyles } from '@/ui/flow/useFlowStyles';
import { fadeIn } from '@/ui/motion/entering';
import { MotionView } from '@/ui/motion/Motion';
import { TextField } from '@/ui/TextField';
import { useAction } from '@/ui/useAction';
import { discoveryRepository, MIN_CODE_LENGTH } from './discoveryRepository';

interface PhoneVerificationProps {
  /** Whether the account has a verified number, which the new one replaces. */
  hasNumber: boolean;
  /** The number to which a code was sent that was not entered yet. */
  askedNumber: string | null;
  /**
   * Awaited before the success notice, so it should settle only when the parent has finished.
   */
  onVerified: () => Promise<void>;
}

/** Asks for a phone number, and then for the code that was sent to it. */
export function PhoneVerification({ hasNumber, askedNumber, onVerified }: PhoneVerificationProps) {
  const t = useT();
  const flow = useFlowStyles();
  const [number, setNumber] = useState('');
  // The prop gives just the first value, so a person who comes back with a code still to enter
  // lands on the second step. Later changes of the prop don't move the form.
  const [sentTo, setSentTo] = useState(askedNumber);
  const [code, setCode] = useState('');
  // Sending and verifying share one action, so isBusy covers both steps.
  const { isBusy, runAlone } = useAction();
  const title = t(hasNumber ? 'discovery.changePhone' : 'discovery.verifyPhone');

  const sendCode = () =>
    runAlone('discovery.codeFailed', async () =>
      setSentTo(await discoveryRepository.startPhoneVerification(number)),
    );

  // Gets the number as a parameter because sentTo can be null; the second step passes it after
  // checking.
  const verify = (phone: string) =>
    runAlone('discovery.verifyFailed', async () => {
      // If this rejects, nothing below runs, so the step and the typed code stay for another try.
      await discoveryRepository.confirmPhoneVerification(phone, code);
      // The form is reset before the parent saves. If that save fails, the form doesn't offer a
      // code that has already been used.
      setSentTo(null);
      setCode('');
      setNumber('');
      await onVerified();
      // Reached only if both the confirmation and the parent's save succeeded.
      notify(t('discovery.phoneVerified'), t('discovery.phoneVerifiedBody'));
    });

  // The button for a different number clears only sentTo, so the number typed before is still in
  // its field.
  return (
    <Card>
      <Text role="heading" style={flow.label}>
        {title}
      </Text>
      {sentTo ? (
        <MotionView style={[styles.step, fadeIn]}>
          <Text style={flow.muted}>{t('discovery.enterCode', { phone: sentTo })}</Text>
          <TextField
            aria-label={t('discovery.enterCode', { phone: sentTo })}
            icon="key"
            placeholder="123456"
            inputMode="numeric"
            autoComplete="sms-otp"
            autoFocus
            maxLength={10}
            value={code}
            onChangeText={setCode}
            onSubmitEditing={() => verify(sentTo)}
          />
          <Button
            label={t('discovery.verify')}
            disabled={code.length < MIN_CODE_LENGTH}
            loading={isBusy}
            onPress={() => verify(sentTo)}
          />
          <Button
            label={t('discovery.differentNumber')}
            variant="secondary"
            onPress={() => setSentTo(null)}
          />
        </MotionView>
      ) : (
        <>
          <TextField
            aria-label={title}
            icon="phone"
            placeholder="+91 98765 43210"
            inputMode="tel"
            autoComplete="tel"
            value={number}
            onChangeText={setNumber}
            onSubmitEditing={sendCode}
          />
          <Button
            label={t('discovery.sendCode')}
            icon="send"
            variant="secondary"
            disabled={!number.trim()}
            loading={isBusy}
            onPress={sendCode}
          />
        </>
      )}
      <Text style={flow.muted}>{t('discovery.phoneNote')}</Text>
    </Card>
  );
}

const styles = StyleSheet.create({ step: { gap: 12 } });
