/** Decides what happens to a request of a device. */
export type Network = (send: () => Promise<Response>) => Promise<Response>;

export const online: Network = (send) => send();

export const offline: Network = async () => {
  throw new TypeError('fetch failed');
};

/** Requests get through, but websockets do not connect. */
export const withoutSockets: Network = (send) => send();

/** The server handles each request, but the device never gets the response. */
export const losesAnswers: Network = (send) => send().then(() => offline(send));

export const refuses =
  (status: number, body = '{}'): Network =>
  async () =>
    new Response(body, { status });

/** A network that delays responses from these addresses until `release` is called. */
export function holdsAnswers(address: RegExp, atMost = Number.POSITIVE_INFINITY) {
  const { promise: released, resolve: release } = Promise.withResolvers<void>();
  let held = 0;
  const network: Network = async (send) => {
    const answer = await send();
    if (address.test(answer.url) && held++ < atMost) await released;
    return answer;
  };
  return { network, release, held: () => held };
}
