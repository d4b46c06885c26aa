/*
 * Answers in place of Google during development: it renews access tokens, simulates events on an
 * account, and passes all other calls on to the Drive service. These parts and the caller share
 * one GoogleAccounts object, so they work with the same accounts.
 */
import { GoogleAccounts } from './google/accounts.ts';
import { createDrive } from './google/drive.ts';
import { type Answer, type Call, json, readBytes, readJson, type Service } from './http.ts';
import type { Tokens } from './tokens.ts';

/** The credentials with which the function google-token identifies our app. */
export const GOOGLE_CLIENT = { GOOGLE_CLIENT_ID: 'local', GOOGLE_CLIENT_SECRET: 'local-secret' };

/** Replaces Google's token service and Drive. */
export function createGoogle({ tokens, folder }: { tokens: Tokens; folder: string }) {
  const accounts = new GoogleAccounts(tokens, folder);
  const drive = createDrive(accounts);

  const serve: Service = async (call) => {
    if (call.method === 'POST' && call.path === 'token') return renew(call);
    // Simulates what happens at Google without the app: `PATCH accounts/<address>` with a `Mishap`.
    if (call.method === 'PATCH' && call.path.startsWith('accounts/')) {
      // Object() turns a body of null into an empty object.
      accounts.suffer(call.path.slice('accounts/'.length), Object(await readJson(call)));
      return { status: 204 };
    }
    return drive(call);
  };

  async function renew(call: Call): Promise<Answer> {
    const form = new URLSearchParams((await readBytes(call)).toString());
    if (
      form.get('client_id') !== GOOGLE_CLIENT.GOOGLE_CLIENT_ID ||
      form.get('client_secret') !== GOOGLE_CLIENT.GOOGLE_CLIENT_SECRET
    )
      return json(401, { error: 'invalid_client' });
    if (form.get('grant_type') !== 'refresh_token')
      return json(400, { error: 'unsupported_grant_type' });
    // A missing token is looked up as an empty text. Without an owner, the answer is
    // invalid_grant.
    const email = accounts.ownerOf('refresh', form.get('refresh_token') ?? '');
    if (!email) return json(400, { error: 'invalid_grant' });
    // The answer has no new refresh token, so the app goes on using the one it sent.
    const access_token = accounts.issue('access', email);
    return json(200, { access_token, expires_in: 3599, token_type: 'Bearer' });
  }

  return { serve, accounts };
}
