/*
 * Answers the client's account requests by looking up the method and path in a table and calling
 * the function found there. All of these functions get the same Auth object, whose run method
 * gives them database access as the account service's role. Refusals that they throw become JSON
 * answers with a code, while unexpected errors are passed on to the caller.
 */
import { changeUser, getUser, signOut } from './auth/account.ts';
import {
  changeAccount,
  createAccount,
  deleteAccount,
  getAccount,
  requireAdmin,
} from './auth/admin.ts';
import { chooseAccount, showAccounts, startLinking } from './auth/google.ts';
import { generateLink, openLink, recoverPassword, verify } from './auth/links.ts';
import { type Auth, type AuthRequest, invalid } from './auth/request.ts';
import { signIn, signUp } from './auth/signIn.ts';
import type { Database } from './database.ts';
import type { GoogleAccounts } from './google/accounts.ts';
import { json, Refusal, type Service } from './http.ts';
import type { Mailbox } from './mailbox.ts';
import type { Tokens } from './tokens.ts';

/**
 * The keys are the method and the path, with ":id" for an account's id at the end.
 */
const REQUESTS: Record<string, AuthRequest> = {
  'POST signup': signUp,
  'POST token': signIn,
  'GET user': getUser,
  'PUT user': changeUser,
  'POST logout': signOut,
  'POST recover': recoverPassword,
  'POST verify': verify,
  'GET verify': openLink,
  'GET authorize': showAccounts,
  'POST authorize': chooseAccount,
  'GET user/identities/authorize': startLinking,
  'POST admin/generate_link': generateLink,
  'POST admin/users': createAccount,
  'GET admin/users/:id': getAccount,
  'PUT admin/users/:id': changeAccount,
  'DELETE admin/users/:id': deleteAccount,
};

interface AuthOptions {
  database: Database;
  tokens: Tokens;
  mailbox: Mailbox;
  google: GoogleAccounts;
  /** New email addresses must be confirmed before the first sign-in. */
  confirmsEmail?: boolean;
}

/** Accounts and sign-ins, with the API that the official client expects. */
export function createAuth({ database, confirmsEmail = false, ...rest }: AuthOptions): Service {
  const auth: Auth = {
    ...rest,
    confirmsEmail,
    run: (work) =>
      database.asOwner(async (query) => {
        // The final "true" limits both settings to the current transaction, so they do not carry
        // over to other work on the connection.
        await query(`select set_config('role', 'supabase_auth_admin', true),
          set_config('search_path', 'auth', true)`);
        return work(query);
      }),
  };

  return async (call) => {
    try {
      // Checked by prefix before the lookup, so a new admin entry in the table is covered without
      // further code.
      if (call.path.startsWith('admin/')) requireAdmin(auth, call);
      // An id of 36 characters at the end is replaced, so "admin/users/" with an id finds the
      // entry "admin/users/:id".
      const request = REQUESTS[`${call.method} ${call.path.replace(/[\da-f-]{36}$/, ':id')}`];
      if (!request) throw new Refusal(404, 'not_found', 'The account service does not offer this.');
      // The await matters: without it, a rejected request would bypass the catch below.
      return await request(auth, call);
    } catch (error) {
      const { status, code, message } = asRefusal(error);
      // Without this header, the client ignores the error code.
      return json(status, { code, message }, { 'x-supabase-api-version': '2024-01-01' });
    }
  };
}

/**
 * A 401 becomes a 403 with the code "bad_jwt" and keeps its message. Postgres error codes that
 * start with 22 concern invalid data, so they count as the caller's mistake.
 */
function asRefusal(error: unknown): Refusal {
  if (error instanceof Refusal)
    return error.status === 401 ? new Refusal(403, 'bad_jwt', error.message) : error;
  // Postgres cannot store some texts, such as those with a null character.
  if (String((error as { code?: unknown }).code).startsWith('22'))
    return invalid('The request holds a value that cannot be stored.');
  // Anything else is not a refusal, and leaves the service as an error.
  throw error;
}
