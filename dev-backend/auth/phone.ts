import { randomInt } from 'node:crypto';
import type { Query } from '../database.ts';
import { type Answer, json, Refusal } from '../http.ts';
import { storeToken } from './oneTimeTokens.ts';
import { type Auth, type Fields, invalid, textIn } from './request.ts';
import { hashSecret, isSecret } from './secrets.ts';
import { startSession } from './sessions.ts';

const MOST_GUESSES = 5;
/** Between two codes for one person. */
const PAUSE_SECONDS = 60;

/** Sends a code to the number; it becomes the person's own when the code comes back. */
export async function askForPhone(auth: Auth, userId: string, number: string) {
  const phone = normalize(number);
  if (!/^[1-9]\d{6,14}$/.test(phone)) throw invalid('Invalid phone number format (E.164 required)');
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  const hash = await hashSecret(code);
  await auth.run(async (query) => {
    const [owner] = await query<{ id: string }>('select id from auth.users where phone = $1', [
      phone,
    ]);
    if (owner?.id === userId) return;
    if (owner) throw taken();
    const recent = await query(
      `select from auth.one_time_tokens where purpose = 'phone_change' and user_id = $1
         and expires_at > now() + interval '1 hour' - interval '${PAUSE_SECONDS} seconds'`,
      [userId],
    );
    if (recent.length > 0) throw tooSoon();
    await storeToken(query, 'phone_change', userId, { phone }, hash);
    auth.mailbox.send({
      to: `+${phone}`,
      subject: 'Text message',
      text: 'Your Halu code is',
      code,
    });
  });
}

/** The code comes without the person's session, so the number and the code tell who it is. */
export async function confirmPhone(auth: Auth, fields: Fields): Promise<Answer> {
  const phone = normalize(textIn(fields, 'phone'));
  const code = textIn(fields, 'token');
  const sent = await auth.run((query) =>
    // Counted before the guess is looked at, so that many at once are not free.
    query<{ hash: string }>(
      `update auth.one_time_tokens set guesses = guesses + 1
       where purpose = 'phone_change' and details ->> 'phone' = $1
         and guesses < ${MOST_GUESSES} and expires_at > now() returning hash`,
      [phone],
    ),
  );
  for (const { hash } of sent)
    if (await isSecret(code, hash)) return auth.run((query) => setPhone(auth, query, hash, phone));
  throw expired();
}

async function setPhone(auth: Auth, query: Query, hash: string, phone: string): Promise<Answer> {
  // With this, the number is this person's: nobody else's code for it may be used any more.
  const codes = await query<{ hash: string; userId: string }>(
    `delete from auth.one_time_tokens where purpose = 'phone_change' and details ->> 'phone' = $1
     returning hash, user_id as "userId"`,
    [phone],
  );
  const right = codes.find((code) => code.hash === hash);
  if (!right) throw expired();
  await query('update auth.users set phone = $2, phone_confirmed_at = now() where id = $1', [
    right.userId,
    phone,
  ]);
  return json(200, await startSession(auth, query, right.userId, 'otp'));
}

/** Kept as the hosted service keeps it: digits without the plus. */
const normalize = (phone: string) => phone.replace(/[\s+]/g, '');

const expired = () => new Refusal(403, 'otp_expired', 'Token has expired or is invalid');
const tooSoon = () => new Refusal(429, 'over_sms_send_rate_limit', 'SMS rate limit exceeded');
const taken = () =>
  new Refusal(422, 'phone_exists', 'A user with this phone number has already been registered');
