/*
 * Fetches a shared service's answer by name over HTTP and throws the response text when the status
 * reports failure.
 */
import type { Services } from './services.ts';

export const SERVICES_ADDRESS = 'HALU_TEST_SERVICES';

export async function askService<Name extends keyof Services>(
  name: Name,
): Promise<Awaited<ReturnType<Services[Name]>>> {
  const response = await fetch(`${process.env[SERVICES_ADDRESS]}/${name}`);
  if (!response.ok) throw new Error(await response.text());
  return response.json();
}
