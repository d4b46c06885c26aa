import { randomInt } from 'node:crypto';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { Query } from '../database.ts';
import { type Answer, type Call, json, Refusal } from '../http.ts';
import { beginFlow, challengeIn, newestCode } from './flows.ts';
import { issueToken, redeemCode, redeemToken, tokenOfCode } from './oneTimeTokens.ts';
import { confirmPhone } from './phone.ts';
import { type Auth, emailIn, type Fields, invalid, readFields, textIn } from './request.ts';
import { leadBack, returnAddress } from './returnAddress.ts';
import { startSession } from './sessions.ts';
import { findUser } from './users.ts';

/** The mails, each with the column that stores when the last one was sent. */
const MAILS = {
  signup: { sentAt: 'confirmation_sent_at', template: 'confirmation.html' },
  recovery: { sentAt: 'recovery_sent_at', template: 'recovery.html' },
};
const TEMPLATES = path.resolve(import.meta.dirname, '../../supabase/templates');

/** The sign-in method that each kind of link counts as. */
const LINKS = {
  signup: 'email/signup',
  recovery: 'recovery',
  magiclink: 'magiclink',
} as const;

/** Mails a link that confirms the address, and leads back to the app and signs in there. */
export async function mailLink(
  auth: Auth,
  query: Query,
  call: Call,
  purpose: keyof typeof MAILS,
  user: { id: string; email: string },
) {
  const { sentAt, template } = MAILS[purpose];
  const due = await query(
    `update auth.users set ${sentAt} = now()
     where id = $1 and (${sentAt} > now() - interval '60 seconds') is not true returning id`,
    [user.id],
  );
  if (due.length === 0)
    throw new Refusal(
      429,
      'over_email_send_rate_limit',
      'For security purposes, you can only request this after 60 seconds.',
    );
  const back = returnAddress(call.query.get('redirect_to'), call.origin);
  const site = new URL(call.origin);
  // On this machine, several people use the same site under different host names.
  if (back.protocol !== 'halu:') site.hostname = back.hostname;
  const mail = fillIn(readFileSync(path.join(TEMPLATES, template), 'utf8'), {
    SiteURL: site.origin,
    TokenHash: encodeURIComponent(await issueToken(query, purpose, user.id)),
    RedirectTo: encodeURIComponent(back.href),
  });
  auth.mailbox.send({ to: user.email, ...mail });
}

/** Builds a mail like the hosted service, which encodes the part after "#" in a link. */
function fillIn(template: string, values: Record<string, string>) {
  const part = (pattern: RegExp) =>
    pattern
      .exec(template)?.[1]
      ?.replace(/\{\{ \.(\w+) \}\}/g, (_, name) => values[name] ?? '')
      .replaceAll('&amp;', '&') ?? '';
  return {
    subject: part(/<h2>(.*?)</),
    text: part(/<p>([^<]+)</),
    link: part(/href="(.*?)"/),
  };
}

/**
 * Responds the same whether the address is known or not. As on the hosted service, the request is
 * stored even if its mail is refused, and the link in the previous mail then belongs to it.
 */
export async function recoverPassword(auth: Auth, call: Call): Promise<Answer> {
  const fields = await readFields(call);
  const email = emailIn(fields);
  const challenge = challengeIn(fields);
  const user = await auth.run((query) => findUser(query, 'email', email));
  if (!user) return json(200, {});
  await auth.run((query) => beginFlow(query, { userId: user.id, method: 'recovery', challenge }));
  await auth.run((query) => mailLink(auth, query, call, 'recovery', user));
  return json(200, {});
}

/** Called when a mailed link is opened in a browser. */
export function openLink(auth: Auth, call: Call): Promise<Answer> {
  const address = returnAddress(call.query.get('redirect_to'), call.origin);
  return leadBack(address, () =>
    auth.run(async (query) => {
      const purpose = linkNamed(call.query.get('type'));
      const userId = await redeemLink(query, purpose, { token_hash: call.query.get('token') });
      return { code: await newestCode(query, userId, LINKS[purpose]) };
    }),
  );
}

/** The app itself sends a code or the token of a link, and gets a session. */
export async function verify(auth: Auth, call: Call): Promise<Answer> {
  const fields = await readFields(call);
  if (fields.type === 'phone_change') return confirmPhone(auth, fields);
  return auth.run(async (query) => {
    const userId = await redeemLink(query, linkNamed(fields.type), fields);
    return json(200, await startSession(auth, query, userId, 'otp'));
  });
}

/** Returns a sign-in token to our own functions, which pass it on to the person themselves. */
export async function generateLink(auth: Auth, call: Call): Promise<Answer> {
  const fields = await readFields(call);
  if (fields.type !== 'magiclink') throw invalid('Only links of type "magiclink" are made here.');
  const email = emailIn(fields);
  return auth.run(async (query) => {
    const user = await findUser(query, 'email', email);
    if (!user) throw new Refusal(404, 'user_not_found', 'User not found');
    // As many digits as `otp_length` in supabase/config.toml.
    const code = String(randomInt(10 ** 10)).padStart(10, '0');
    const token = await issueToken(query, 'magiclink', user.id, tokenOfCode(email, code));
    await query('update auth.users set recovery_sent_at = now() where id = $1', [user.id]);
    const link = { hashed_token: token, email_otp: code, verification_type: 'magiclink' };
    return json(200, { ...user, ...link });
  });
}

/** Also marks the address as confirmed, because the person has received the mail. */
async function redeemLink(
  query: Query,
  purpose: keyof typeof LINKS,
  fields: Fields,
): Promise<string> {
  const userId = fields.token
    ? await redeemCode(query, emailIn(fields), textIn(fields, 'token'))
    : await redeemToken(query, purpose, textIn(fields, 'token_hash'));
  if (!userId) throw new Refusal(403, 'otp_expired', 'Email link is invalid or has expired');
  await query(
    `update auth.users set email_confirmed_at = coalesce(email_confirmed_at, now()),
       recovery_token = '' where id = $1`,
    [userId],
  );
  return userId;
}

function linkNamed(type: unknown): keyof typeof LINKS {
  if (typeof type !== 'string' || !Object.hasOwn(LINKS, type)) throw incomplete();
  return type as keyof typeof LINKS;
}

const incomplete = () => invalid('The link is not complete.');
