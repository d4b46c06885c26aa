/*
 * Sends the steps of a device link to one Supabase Edge Function, which tells them apart by the
 * action in the body. Every method goes through the same helper, which returns the answer or
 * throws a DeviceLinkError.
 */
import { FunctionsHttpError } from '@supabase/supabase-js';
import { supabase } from '@/core/backend';
import { functionError } from '@/media/functionError';

export class DeviceLinkError extends Error {
  override name = 'DeviceLinkError';
  /** The HTTP status. Missing when there was no response. */
  readonly status?: number;

  constructor(message: string, status?: number) {
    super(message);
    this.status = status;
  }
}

interface Claim {
  linkId: string;
  claimKey: string;
}

/** The first three are called by the new device, which is not signed in. */
export const deviceLinkApi = {
  create: (link: { secretHash: string; publicKey: string; deviceLabel: string }) =>
    ask<{ linkId: string; expiresAt: string; now: string }>('create', link),
  // An answer that is neither 'pending' nor carries a tokenHash makes the new device show another
  // code.
  poll: (claim: Claim) => ask<{ status: string; tokenHash?: string }>('poll', claim),
  cancel: (claim: Claim) => ask('cancel', claim),
  inspect: (linkId: string) => ask<{ deviceLabel: string | null }>('inspect', { linkId }),
  approve: (link: Record<'linkId' | 'publicKey' | 'deviceId' | 'senderPublicKey', string>) =>
    ask('approve', link),
};

async function ask<Answer>(action: string, fields: object): Promise<Answer> {
  const { data, error } = await supabase.functions.invoke('device-link', {
    body: { action, ...fields },
  });
  if (!error) return data;
  // The context of this error is the HTTP response. After a failed connection there is none to
  // read a status from.
  const status = error instanceof FunctionsHttpError ? error.context.status : undefined;
  throw new DeviceLinkError(await functionError(error, 'Request failed'), status);
}
