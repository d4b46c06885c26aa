/** Runs the example bot on a bad connection that only its second message gets through. */
const send = fetch;
let requests = 0;
globalThis.fetch = async (input, init) => {
  if (String(input).endsWith('/rpc/send_message') && ++requests !== 2)
    throw new TypeError('fetch failed');
  return send(input, init);
};
await import('./example.ts');
