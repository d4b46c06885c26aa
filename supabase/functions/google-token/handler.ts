import { findCaller, refuse, type Settings } from '../_shared/backend.ts';

const TOKEN_URL = 'https://oauth2.googleapis.com/token';
const PATIENCE_MS = 15_000;

/**
 * Renews a person's access to their Google Drive. This needs a secret that must not be in the app.
 */
export async function handle(request: Request, settings: Settings): Promise<Response> {
  const me = await findCaller(request, settings);
  if (me instanceof Response) return me;
  const { refresh_token } = Object(await request.json().catch(() => null));
  if (typeof refresh_token !== 'string' || !refresh_token)
    return refuse(400, '"refresh_token" is missing.');
  const { GOOGLE_CLIENT_ID: client_id, GOOGLE_CLIENT_SECRET: client_secret } = settings;
  if (!client_id || !client_secret) return refuse(501, 'Google is not available.');

  const answer = await fetch(settings.GOOGLE_TOKEN_URL ?? TOKEN_URL, {
    method: 'POST',
    body: new URLSearchParams({
      grant_type: 'refresh_token',
      refresh_token,
      client_id,
      client_secret,
    }),
    signal: AbortSignal.timeout(PATIENCE_MS),
  })
    .then((response) => response.json())
    .catch(() => null);
  const { access_token, expires_in, error } = Object(answer);
  if (access_token) return Response.json({ access_token, expires_in });
  // Any other error is our fault or Google's, so connecting again would not help.
  if (error === 'invalid_grant') return refuse(400, 'reconnect');
  return refuse(502, 'Could not reach Google Drive. Try again later.');
}
