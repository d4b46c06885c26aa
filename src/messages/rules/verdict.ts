/** The person reads the reason. */
export type Verdict = { ok: true } | { ok: false; reason: string };

export const refuse = (reason: string): Verdict => ({ ok: false, reason });
