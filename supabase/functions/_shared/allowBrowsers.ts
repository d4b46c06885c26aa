import { refuse } from './backend.ts';

const HEADERS = {
  'access-control-allow-origin': '*',
  'access-control-allow-methods': 'GET, POST',
  'access-control-allow-headers': 'authorization, apikey, content-type, x-client-info',
};

/**
 * Lets the web app call a function, although its origin differs from the hosted service's. Every
 * website may do that, because only an access token identifies the caller, never a cookie.
 */
export function allowBrowsers(handle: (request: Request) => Promise<Response>) {
  return async (request: Request): Promise<Response> => {
    const isQuestion = request.method === 'OPTIONS';
    const answer = isQuestion
      ? new Response(null, { status: 204 })
      : await handle(request).catch(reportFailure);
    const headers = new Headers(answer.headers);
    for (const [name, value] of Object.entries(HEADERS)) headers.set(name, value);
    return new Response(answer.body, { status: answer.status, headers });
  };
}

/**
 * The runtime's own error response lacks the headers, so the web app would take it for a lost
 * connection.
 */
function reportFailure(error: unknown): Response {
  console.error(error);
  return refuse(500, 'Something went wrong');
}
