import type { Service } from './http.ts';

export function createFunctions(_: object): Service {
  return async () => ({ status: 501 });
}
