import { createHash, randomUUID } from 'node:crypto';
import type { Query } from '../database.ts';
import { Refusal } from '../http.ts';
import { type Fields, invalid, textIn } from './request.ts';
import type { Method } from './sessions.ts';

/** A mailed link can be opened for an hour, but signs in only this long after it was requested. */
const FLOW_LIFE_MS = 5 * 60_000;

/** A sign-in that leads through a browser, and back to the app that started it. */
interface Flow {
  userId: string;
  method: Method;
  /** Hash of a secret that only this app knows, so that the code is useless to others. */
  challenge: string;
  /** Tokens of the Google account that was chosen in the browser. */
  accessToken?: string | null;
  refreshToken?: string | null;
}

/** Returns the code that the app exchanges for its session. */
export async function beginFlow(query: Query, flow: Flow): Promise<string> {
  const code = randomUUID();
  await query(
    `insert into auth.flow_state (user_id, authentication_method, code_challenge, auth_code,
       provider_access_token, provider_refresh_token)
     values ($1, $2, $3, $4, $5, $6)`,
    [flow.userId, flow.method, flow.challenge, code, flow.accessToken, flow.refreshToken],
  );
  return code;
}

/** A mailed link doesn't name the request that it belongs to, so use the newest one. */
export async function newestCode(query: Query, userId: string, method: Method): Promise<string> {
  const [flow] = await query<{ code: string }>(
    `select auth_code as code from auth.flow_state
     where user_id = $1 and authentication_method = $2 order by created_at desc limit 1`,
    [userId, method],
  );
  if (!flow) throw notFound();
  return flow.code;
}

/** Uses the code up. If the transaction fails, the code stays valid for the app that started. */
export async function endFlow(query: Query, code: string, proof: string): Promise<Flow> {
  const [flow] = await query<Flow & { begunAt: Date }>(
    `delete from auth.flow_state where auth_code = $1
     returning user_id as "userId", authentication_method as method, code_challenge as challenge,
       created_at as "begunAt", provider_access_token as "accessToken",
       provider_refresh_token as "refreshToken"`,
    [code],
  );
  if (!flow) throw notFound();
  if (Date.now() - flow.begunAt.getTime() > FLOW_LIFE_MS)
    throw new Refusal(422, 'flow_state_expired', 'invalid flow state, flow state has expired');
  if (flow.challenge !== hashOf(proof))
    throw new Refusal(
      400,
      'bad_code_verifier',
      'code challenge does not match previously saved code verifier',
    );
  return flow;
}

/** Returns the challenge as a hash. An app that cannot hash sends the secret itself. */
export function challengeIn(fields: Fields): string {
  if (!fields.code_challenge)
    throw invalid("Sign-in by link works only with the client option flowType: 'pkce'.");
  const challenge = textIn(fields, 'code_challenge');
  return fields.code_challenge_method === 'plain' ? hashOf(challenge) : challenge;
}

const hashOf = (text: string) => createHash('sha256').update(text).digest('base64url');

const notFound = () =>
  new Refusal(404, 'flow_state_not_found', 'invalid flow state, no valid flow state found');
