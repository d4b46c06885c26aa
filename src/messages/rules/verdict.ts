/** The app shows `reason` to the person. */
export type Verdict = { ok: true } | { ok: false; reason: string };

export const refuse = (reason: string): Verdict => ({ ok: false, reason });
