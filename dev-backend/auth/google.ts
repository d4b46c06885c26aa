/*
 * Signs people in with a Google account that they merely name on a local page. showAccounts
 * renders the page; chooseAccount takes the posted address, finds, links or creates the account,
 * and leads back to the app with a code from beginFlow. The page's query carries the redirect
 * address, the challenge and any linking token from one step to the next. startLinking returns the
 * URL of the same page to a caller who is already signed in.
 */
import type { Query } from '../database.ts';
import { type Answer, type Call, json, readBytes } from '../http.ts';
import { html, page } from '../page.ts';
import { beginFlow, challengeIn } from './flows.ts';
import { issueToken, redeemToken } from './oneTimeTokens.ts';
import { type Auth, emailIn, invalid } from './request.ts';
import { leadBack, returnAddress } from './returnAddress.ts';
import { signedIn } from './sessions.ts';
import { createUser, findUser, linkGoogle } from './users.ts';

/** Replaces Google's own page: people choose the account that they sign in with. */
export async function showAccounts(auth: Auth, { query: asked }: Call): Promise<Answer> {
  if (asked.get('provider') !== 'google') throw invalid('Unsupported provider');
  // The result is dropped: the call refuses a request without a challenge before the page is
  // shown, not after the choice.
  challengeIn(Object.fromEntries(asked));
  const known = await auth.run((query) =>
    query<{ email: string }>(
      `select email from auth.users where last_sign_in_at is not null
       order by last_sign_in_at desc limit 6`,
    ),
  );
  // The forms are posted to this page's own address, because its query has all other values.
  return page(
    'Choose an account',
    html`<main class="narrow">
      <h1>Choose an account</h1>
      <p>This page stands in for Google on your own machine. Any address will do.</p>
      ${known.map(({ email }) => html`<form method="post"><button name="email" value="${email}">${email}</button></form>`)}
      <form method="post">
        <label>Another address <input name="email" type="email" required autofocus></label>
        <button class="primary">Continue</button>
      </form>
    </main>`,
  );
}

export async function chooseAccount(auth: Auth, call: Call): Promise<Answer> {
  const { query: asked, origin } = call;
  const challenge = challengeIn(Object.fromEntries(asked));
  const form = new URLSearchParams((await readBytes(call)).toString());
  const email = emailIn(Object.fromEntries(form));
  // A Refusal passes through auth.run before leadBack turns it into a redirect, so the transaction
  // fails and a linking token redeemed in it stays valid.
  return leadBack(returnAddress(asked.get('redirect_to'), origin), () =>
    auth.run(async (query) => {
      const linking = asked.get('linking');
      const userId = linking
        ? await linkToAsker(query, linking, email)
        : await findOrCreate(query, email);
      const accessToken = auth.google.issue('access', email);
      const refreshToken = auth.google.issue('refresh', email);
      const flow = { userId, method: 'oauth', challenge, accessToken, refreshToken } as const;
      return { code: await beginFlow(query, flow) };
    }),
  );
}

/** Adds a Google account to the caller's account, through the same page. */
export async function startLinking(auth: Auth, call: Call): Promise<Answer> {
  const { user } = await signedIn(auth, call);
  const asked = new URLSearchParams(call.query);
  // The browser page has no session, so this token tells it whose account to link. It replaces any
  // linking value that the caller sent.
  asked.set('linking', await auth.run((query) => issueToken(query, 'linking', user.id)));
  return json(200, { url: `${call.origin}/auth/v1/authorize?${asked}` });
}

async function linkToAsker(query: Query, token: string, email: string) {
  // Redeeming deletes the token, so a used one is refused like an expired one.
  const asker = await redeemToken(query, 'linking', token);
  if (!asker) throw invalid('This page has expired. Please begin again.');
  await linkGoogle(query, asker, email);
  return asker;
}

async function findOrCreate(query: Query, email: string) {
  const [linked] = await query<{ userId: string }>(
    `select user_id as "userId" from auth.identities where provider = 'google' and provider_id = $1`,
    [email],
  );
  // The identity goes before the account's own address, so an account linked to a second address
  // is found by that one too.
  if (linked) return linked.userId;

  // An email address belongs to one account, however the person signs in.
  const known = await findUser(query, 'email', email);
  if (known) {
    await linkGoogle(query, known.id, email);
    return known.id;
  }
  // The part before the "@" serves as the name; emailIn has made sure that it isn't empty.
  const data = { email, email_verified: true, full_name: email.split('@')[0] };
  const user = await createUser(query, { email, provider: 'google', data, isConfirmed: true });
  return user.id;
}
