import type { Database } from './database.ts';

interface Request {
  url: string;
  headers: Record<string, string>;
  body: unknown;
  timeout: number;
}

export interface SqlRequestOptions {
  database: Database;
  /** The address of this server. */
  address: string;
  /** Proves to a serverless function that the database is calling it. */
  serverSecret: string;
}

/** Sends requests that SQL has queued with `net.http_post`. The returned function stops this. */
export async function sendSqlRequests({ database, address, serverSecret }: SqlRequestOptions) {
  await database.asOwner((query) =>
    query(
      `insert into vault.decrypted_secrets values ('project_url', $1), ('server_secret', $2)
       on conflict (name) do update set decrypted_secret = excluded.decrypted_secret`,
      [address, serverSecret],
    ),
  );

  const end = new AbortController();

  async function send({ url, headers, body, timeout }: Request) {
    try {
      const signal = AbortSignal.any([AbortSignal.timeout(timeout), end.signal]);
      const options = { method: 'POST', headers, body: JSON.stringify(body), signal };
      const answer = await fetch(url, options);
      if (!answer.ok) throw new Error(`Status ${answer.status}: ${await answer.text()}`);
    } catch (error) {
      if (!end.signal.aborted)
        console.error(`[Backend] The database could not call ${url}.`, error);
    }
  }

  const stop = await database.listen('http_requests', async () => {
    try {
      const requests = await database.asOwner((query) =>
        query<Request>(
          `delete from net.http_request_queue where true
           returning url, headers, body, timeout_milliseconds as timeout`,
        ),
      );
      for (const request of requests) send(request);
    } catch {
      // The database is unavailable. After reconnecting, `listen` calls this function again.
    }
  });
  return () => {
    end.abort();
    return stop();
  };
}
