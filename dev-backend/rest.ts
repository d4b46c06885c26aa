import type { Service } from './http.ts';

export function createRest(_: object): Service {
  return async () => ({ status: 501 });
}
