/*
 * Runs phone verification against a backend of its own, where each person's app holds a separate
 * session. All codes arrive in one shared mailbox, so the order of requests decides which code a
 * test reads. The tests request and confirm codes, then check the status and who is still signed
 * in. The last one replaces the network to compare error messages.
 */
import { expect, test, vi } from 'vitest';
import { ownBackend } from '../../../test/backend';
import { type Person, person } from '../../../test/person';

const backend = await ownBackend();
vi.stubEnv('EXPO_PUBLIC_SUPABASE_URL', backend.address);

const discovery = ({ phone }: Person) => phone.app.discoveryRepository;
/**
 * Relies on the newest message coming first, since a test below reads it before and after a second
 * request.
 */
const lastCode = () => String(backend.mailbox.messages[0]?.code);
const signedInAs = async ({ phone }: Person) => (await phone.app.supabase.rpc('my_id')).data;

test('a phone number is verified with its code, and the device can still be logged out', async () => {
  const asha = await person('asha');
  const phone = await discovery(asha).startPhoneVerification('098765 43210');
  await expect(discovery(asha).startPhoneVerification(phone)).rejects.toThrow('Too many codes');
  // "1-23" leaves three digits, fewer than `MIN_CODE_LENGTH`, so it is refused before the backend
  // is asked and the request stays open.
  await expect(discovery(asha).confirmPhoneVerification(phone, '1-23')).rejects.toThrow(
    'Enter the code',
  );
  expect(await discovery(asha).getStatus()).toMatchObject({ phoneAsked: phone });
  // Puts a space after the third character, as in "123 456". It is dropped again with all other
  // non-digits.
  await discovery(asha).confirmPhoneVerification(phone, lastCode().replace(/^.../, '$& '));
  expect(await discovery(asha).getStatus()).toMatchObject({
    phoneVerified: true,
    phoneListed: false,
    phoneHint: '+919876543210',
    phoneAsked: null,
  });
  await expect(discovery(asha).startPhoneVerification(phone)).rejects.toThrow('already verified');

  // Verifying a code yields a new session, which has to be bound to the device again for this
  // revocation to end it.
  const tablet = await asha.addsDevice();
  await tablet.app.authRepository.revokeDevice(String(asha.account.deviceId));
  expect(await signedInAs(asha)).toBeNull();
});

test("a code that a stranger requested for the same number does not sign in to the stranger's account", async () => {
  const [asha, stranger] = await Promise.all([person('asha'), person('stranger')]);
  const phone = await discovery(stranger).startPhoneVerification('90000 00001');
  await expect(discovery(asha).confirmPhoneVerification(phone, lastCode())).rejects.toThrow(
    'invalid',
  );
  expect(await signedInAs(asha)).toBe(asha.id);
});

test("a stranger who requests a code for somebody's number can neither block nor take over the number", async () => {
  const [asha, stranger] = await Promise.all([person('asha'), person('stranger')]);
  const phone = await discovery(asha).startPhoneVerification('90000 00003');
  // Kept now, because the stranger's request puts another code first in the mailbox.
  const code = lastCode();
  await discovery(stranger).startPhoneVerification(phone);
  await expect(discovery(asha).confirmPhoneVerification(phone, lastCode())).rejects.toThrow(
    'invalid',
  );
  expect(await discovery(stranger).getStatus()).toMatchObject({ phoneVerified: false });
  expect(await discovery(asha).getStatus()).toMatchObject({ phoneAsked: phone });
  // The older code still works because `resume_phone_request` runs before the code is checked.
  await discovery(asha).confirmPhoneVerification(phone, code);
  expect(await discovery(asha).getStatus()).toMatchObject({ phoneHint: phone });
});

test('a missing SMS provider and a number that cannot be reached have different error messages', async () => {
  const asha = await person('asha');
  const toldAfter = (error_code: string, msg: string) => {
    asha.phone.network = async () => Response.json({ error_code, msg }, { status: 422 });
    return expect(discovery(asha).startPhoneVerification('90000 00002')).rejects;
  };
  // This message also matches `NO_SMS_PROVIDER`, so the error code has to be compared first.
  await toldAfter('sms_send_failed', 'Error sending OTP to provider').toThrow('Check the number');
  await toldAfter('unexpected_failure', 'Unable to get SMS provider').toThrow('not enabled');
});
