import { type Answer, isThisMachine, Refusal } from '../http.ts';

/**
 * Where a mailed link or the sign-in page leads back to: the app on this machine, or its own links.
 * Any other address could steal the sign-in, so the app's first page opens instead.
 */
export function returnAddress(asked: string | null, origin: string): URL {
  const address = asked && URL.canParse(asked) ? new URL(asked) : null;
  const isOurs =
    address?.protocol === 'halu:' ||
    (address?.protocol.startsWith('http') && isThisMachine(address.host));
  return address && isOurs ? address : new URL(origin);
}

/** Runs a step of a sign-in and leads back to the app, with the error if the step is refused. */
export async function leadBack(
  address: URL,
  step: () => Promise<Record<string, string>>,
): Promise<Answer> {
  const outcome = await step().catch((error) => {
    if (!(error instanceof Refusal)) throw error;
    return {
      error: 'access_denied',
      error_code: error.code,
      error_description: error.message,
    };
  });
  for (const [name, value] of Object.entries(outcome)) address.searchParams.set(name, value);
  return { status: 303, headers: { location: address.href } };
}
