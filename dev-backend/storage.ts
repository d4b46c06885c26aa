import type { Service } from './http.ts';

export function createStorage(_: object): Service {
  return async () => ({ status: 501 });
}
