import { useEffect, useState } from 'react';
import type { QrPayload } from '@/contacts/qr/qrTexts';
import { onSignedOut } from '@/core/auth/signOutSteps';

type Kind = 'link' | 'transfer';
export type ScannedCode<Of extends Kind = Kind> = Extract<QrPayload, { kind: Of }>;

const KEPT_MS = 5 * 60_000;

/**
 * Not passed in the URL of the next screen, because a link from outside could then pass for a scan.
 */
let slot: { code: ScannedCode; at: number } | null = null;

export function handOff(code: ScannedCode): void {
  slot = { code, at: Date.now() };
}

/**
 * Returns the code that was just scanned, once. An effect removes it, because React can drop a
 * first render.
 */
export function useHandOff<Of extends Kind>(kind: Of): ScannedCode<Of> | null {
  const [code] = useState(() => peek(kind));
  useEffect(() => {
    if (code) empty();
  }, [code]);
  return code;
}

function peek<Of extends Kind>(kind: Of): ScannedCode<Of> | null {
  if (slot?.code.kind !== kind || Date.now() - slot.at > KEPT_MS) return null;
  return slot.code as ScannedCode<Of>;
}

function empty(): void {
  slot = null;
}

onSignedOut(empty);
