/** What happens to a request of a device. */
export type Network = (send: () => Promise<Response>) => Promise<Response>;

export const online: Network = (send) => send();

export const offline: Network = async () => {
  throw new TypeError('fetch failed');
};

/** Requests pass, but no websocket does. */
export const withoutSockets: Network = (send) => send();

/** The server does what it is asked, and the device never hears of it. */
export const losesAnswers: Network = (send) => send().then(() => offline(send));

export const refuses =
  (status: number): Network =>
  async () =>
    new Response('{}', { status });
