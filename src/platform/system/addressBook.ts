/** An entry as the person has written it; any of its parts may be empty. */
export interface AddressBookEntry {
  name: string;
  phones: string[];
  emails: string[];
}

export const hasAddressBook = (): boolean => true;

/** Asks the person, unless they have allowed it before or refused it for good. */
export async function requestAddressBook(): Promise<{ granted: boolean; canAskAgain: boolean }> {
  const { requestPermissionsAsync } = await import('expo-contacts');
  const { granted, canAskAgain } = await requestPermissionsAsync();
  return { granted, canAskAgain };
}

/** Fewer than `limit` entries are the last ones. */
export async function readAddressBookPage(
  offset: number,
  limit: number,
): Promise<AddressBookEntry[]> {
  const { Contact, ContactField } = await import('expo-contacts');
  const fields = [ContactField.FULL_NAME, ContactField.PHONES, ContactField.EMAILS] as const;
  const entries = await Contact.getAllDetails(fields, { offset, limit });
  return entries.map(({ fullName, phones, emails }) => ({
    name: fullName ?? '',
    phones: (phones ?? []).flatMap(({ number }) => number || []),
    emails: (emails ?? []).flatMap(({ address }) => address || []),
  }));
}

/** One person, on the way out of the address book or into it. */
export interface SharedEntry extends AddressBookEntry {
  org?: string;
}

/** Lets the person choose one; null when they change their mind. */
export async function pickEntry(): Promise<SharedEntry | null> {
  const { Contact, ContactField } = await import('expo-contacts');
  const { FULL_NAME, GIVEN_NAME, FAMILY_NAME, COMPANY, PHONES, EMAILS } = ContactField;
  const fields = [FULL_NAME, GIVEN_NAME, FAMILY_NAME, COMPANY, PHONES, EMAILS] as const;
  const entry = await (await Contact.presentPicker())?.getDetails(fields);
  if (!entry) return null;
  return {
    name: entry.fullName || [entry.givenName, entry.familyName].filter(Boolean).join(' '),
    phones: (entry.phones ?? []).flatMap(({ number }) => number || []),
    emails: (entry.emails ?? []).flatMap(({ address }) => address || []),
    org: entry.company || undefined,
  };
}

/** Opens the form for a new entry, filled in; the person saves it there, or not. */
export async function offerNewEntry({ name, org, phones, emails }: SharedEntry): Promise<void> {
  const { Contact } = await import('expo-contacts');
  const [givenName, ...others] = name.split(/\s+/);
  await Contact.presentCreateForm({
    givenName,
    familyName: others.join(' ') || undefined,
    company: org,
    phones: phones.map((number) => ({ label: 'mobile', number })),
    emails: emails.map((address) => ({ label: 'home', address })),
  });
}
