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
