import type { Answer } from '@schema';
import type { AuthError } from '@supabase/supabase-js';
import { authRepository } from '@/core/auth/authRepository';
import { isSignedIn, requireSession } from '@/core/auth/session';
import { callProcedure, supabase } from '@/core/backend';
import {
  type AddressBookEntry,
  hasAddressBook,
  readAddressBookPage,
  requestAddressBook,
} from '@/platform/system/addressBook';
import { type Findings, findFriends, type SearchOptions } from './findFriends';
import { normalizePhone } from './identifiers';

/**
 * How the account can be found. An address or number is listed once it is both chosen and verified.
 */
export interface DiscoveryStatus {
  discoverableByEmail: boolean;
  discoverableByPhone: boolean;
  emailListed: boolean;
  phoneListed: boolean;
  emailVerified: boolean;
  phoneVerified: boolean;
  phoneHint: string | null;
  /** The number to which a code was sent a moment ago. */
  phoneAsked: string | null;
}

export class ContactsUnavailableError extends Error {
  override name = 'ContactsUnavailableError';
  override message = 'Contacts are only available in the Halu mobile app.';
}

export class ContactsPermissionError extends Error {
  override name = 'ContactsPermissionError';
  /** If false, access can only be allowed in the system's settings. */
  readonly canAskAgain: boolean;

  constructor(canAskAgain: boolean) {
    super('Halu was not given access to your contacts.');
    this.canAskAgain = canAskAgain;
  }
}

export const MIN_CODE_LENGTH = 4;
const PAGE_SIZE = 500;
const NO_SMS_PROVIDER = /provider|sms|unsupported|phone.*(disabled|not enabled)/i;

export class DiscoveryRepository {
  async getStatus(): Promise<DiscoveryStatus> {
    return toStatus(await callProcedure('get_discoverability'));
  }

  async setDiscoverable(byEmail: boolean, byPhone: boolean): Promise<DiscoveryStatus> {
    return toStatus(
      await callProcedure('set_discoverability', { p_by_email: byEmail, p_by_phone: byPhone }),
    );
  }

  /**
   * Requests a code by SMS. Returns the normalised number, which `confirmPhoneVerification` needs.
   */
  async startPhoneVerification(typed: string): Promise<string> {
    const phone = normalizePhone(typed);
    if (!phone) throw new Error('Enter a valid mobile number, e.g. +91 98765 43210.');
    const { data, error } = await supabase.auth.updateUser({ phone });
    if (error) throw explained(error);
    // The account already has this number, so no code was sent.
    if (`+${data.user.phone}` === phone) throw new Error('This number is already verified.');
    return phone;
  }

  async confirmPhoneVerification(phone: string, typed: string): Promise<void> {
    const token = typed.replace(/\D/g, '');
    if (token.length < MIN_CODE_LENGTH) throw new Error('Enter the code from the SMS.');
    const { userId, deviceId } = requireSession();
    // Other people may have requested a code for this number since.
    await callProcedure('resume_phone_request', { p_phone: phone });
    const { session: before } = (await supabase.auth.getSession()).data;
    const { data, error } = await supabase.auth.verifyOtp({ phone, token, type: 'phone_change' });
    if (error) throw error;
    // A code signs in to the account that has requested it, and anybody can request one for this
    // number.
    if (before && data.user?.id !== userId) {
      await supabase.auth.setSession(before);
      throw new Error('Token has expired or is invalid');
    }
    await authRepository.bindDevice(deviceId);
  }

  async readAddressBook(): Promise<AddressBookEntry[]> {
    if (!hasAddressBook()) throw new ContactsUnavailableError();
    const { granted, canAskAgain } = await requestAddressBook();
    if (!granted) throw new ContactsPermissionError(canAskAgain);
    const contacts: AddressBookEntry[] = [];
    let page: AddressBookEntry[];
    do {
      page = await readAddressBookPage(contacts.length, PAGE_SIZE);
      contacts.push(...page);
    } while (page.length === PAGE_SIZE);
    return contacts;
  }

  findFriends(contacts: AddressBookEntry[], options?: SearchOptions): Promise<Findings> {
    const { userId } = requireSession();
    const lookUp = async (prefixes: string[]) => {
      if (!isSignedIn(userId)) throw new Error('Not signed in');
      return callProcedure('discovery_lookup', { p_prefixes: prefixes });
    };
    return findFriends(contacts, lookUp, options);
  }
}

export const discoveryRepository = new DiscoveryRepository();

const toStatus = (row: Answer<'get_discoverability'>): DiscoveryStatus => ({
  discoverableByEmail: row.discoverable_by_email,
  discoverableByPhone: row.discoverable_by_phone,
  emailListed: row.email_listed,
  phoneListed: row.phone_listed,
  emailVerified: row.email_verified,
  phoneVerified: row.phone_verified,
  phoneHint: row.phone_hint,
  phoneAsked: row.phone_asked,
});

/**
 * Checks the error codes first, because the service's messages mention "SMS" and "provider" in all
 * three cases.
 */
function explained(cause: AuthError): Error {
  const saying = (sentence: string) => new Error(sentence, { cause });
  if (cause.code === 'over_sms_send_rate_limit')
    return saying('Too many codes were sent. Wait a moment and try again.');
  if (cause.code === 'sms_send_failed')
    return saying('The code couldn’t be sent. Check the number and try again.');
  if (!NO_SMS_PROVIDER.test(cause.message)) return cause;
  return saying(
    'Phone verification is not enabled on this Halu server yet (an SMS provider must be configured). You can still be found by your email.',
  );
}
