import type { Service } from './http.ts';

export function createAuth(_: object): Service {
  return async () => ({ status: 501 });
}
