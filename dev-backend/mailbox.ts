import type { Service } from './http.ts';

export interface Mailbox {
  serve: Service;
}

export function createMailbox(): Mailbox {
  return { serve: async () => ({ status: 501 }) };
}
