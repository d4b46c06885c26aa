import { refuse } from './backend.ts';

const HEADERS = {
  'access-control-allow-origin': '*',
  'access-control-allow-methods': 'GET, POST',
  'access-control-allow-headers': 'authorization, apikey, content-type, x-client-info',
};

/**
 * Lets the web build, which has another address than the hosted service, call a function. Open to
 * every page: the access token says who asks, never a cookie.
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

/** The runtime's own answer lacks the headers, and a page would take it for a lost line. */
function reportFailure(error: unknown): Response {
  console.error(error);
  return refuse(500, 'Something went wrong');
}
