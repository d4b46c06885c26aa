/** An entry as the person wrote it. Each part may be empty. */
export interface AddressBookEntry {
  name: string;
  phones: string[];
  emails: string[];
}

export const hasAddressBook = (): boolean => true;

/** Asks for the permission, unless the person has already allowed it or refused it permanently. */
export async function requestAddressBook(): Promise<{ granted: boolean; canAskAgain: boolean }> {
  const { requestPermissionsAsync } = await import('expo-contacts');
  const { granted, canAskAgain } = await requestPermissionsAsync();
  return { granted, canAskAgain };
}

/** Returns a page of entries. If there are fewer than `limit`, it is the last page. */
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

/** A person who is shared from the address book, or added to it. */
export interface SharedEntry extends AddressBookEntry {
  org?: string;
}

/** Lets the person pick an entry. Returns null if they cancel. */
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

/** Opens a filled-in form for a new entry, which the person can save or cancel. */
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
