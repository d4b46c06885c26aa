import { randomInt } from 'node:crypto';
import { type Answer, json, Refusal } from '../http.ts';
import { type Auth, type Fields, invalid, textIn } from './request.ts';
import { hashSecret, isSecret } from './secrets.ts';
import { startSession } from './sessions.ts';

/** The hosted service's defaults: how long a code is valid, and the pause before the next one. */
const CODE_LIFE = '60 seconds';
const PAUSE = '60 seconds';

/** Sends a code to the number. The number is added to the account when the code is confirmed. */
export async function askForPhone(auth: Auth, userId: string, number: string) {
  const phone = checked(number);
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  const hash = await hashSecret(code);
  await auth.run(async (query) => {
    const [owner] = await query<{ id: string }>('select id from auth.users where phone = $1', [
      phone,
    ]);
    if (owner?.id === userId) return;
    if (owner) throw taken();
    const due = await query(
      `update auth.users
       set phone_change = $2, phone_change_token = $3, phone_change_sent_at = now()
       where id = $1 and (phone_change_sent_at > now() - interval '${PAUSE}') is not true
       returning id`,
      [userId, phone, hash],
    );
    if (due.length === 0) throw tooSoon();
    auth.mailbox.send({
      to: `+${phone}`,
      subject: 'Text message',
      text: 'Your Halu code is',
      code,
    });
  });
}

/**
 * The request has no session, so the account is found by the phone number. If several accounts have
 * requested a code for it, the oldest request counts, no matter who enters the code.
 */
export async function confirmPhone(auth: Auth, fields: Fields): Promise<Answer> {
  const phone = checked(textIn(fields, 'phone'));
  const code = textIn(fields, 'token');
  const [asked] = await auth.run((query) =>
    query<{ id: string; hash: string; isGood: boolean }>(
      `select id, phone_change_token as hash,
         phone_change_sent_at > now() - interval '${CODE_LIFE}' as "isGood"
       from auth.users where phone_change = $1 order by phone_change_sent_at limit 1`,
      [phone],
    ),
  );
  if (!asked?.isGood || !(await isSecret(code, asked.hash))) throw expired();
  return auth.run(async (query) => {
    const confirmed = await query(
      `update auth.users set phone = phone_change, phone_confirmed_at = now(),
         phone_change = '', phone_change_token = ''
       where id = $1 and phone_change_token = $2 returning id`,
      [asked.id, asked.hash],
    );
    if (confirmed.length === 0) throw expired();
    return json(200, await startSession(auth, query, asked.id, 'otp'));
  });
}

/** Returns the number as the hosted service stores it: digits without the plus. */
function checked(number: string): string {
  const phone = number.replace(/[\s+]/g, '');
  if (!/^[1-9]\d{6,14}$/.test(phone)) throw invalid('Invalid phone number format (E.164 required)');
  return phone;
}

const expired = () => new Refusal(403, 'otp_expired', 'Token has expired or is invalid');
const tooSoon = () => new Refusal(429, 'over_sms_send_rate_limit', 'SMS rate limit exceeded');
const taken = () =>
  new Refusal(422, 'phone_exists', 'A user with this phone number has already been registered');
