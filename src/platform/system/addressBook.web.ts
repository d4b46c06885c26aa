import type * as phone from './addressBook';

export const hasAddressBook: typeof phone.hasAddressBook = () => false;

export const requestAddressBook: typeof phone.requestAddressBook = async () => ({
  granted: false,
  canAskAgain: false,
});

export const readAddressBookPage: typeof phone.readAddressBookPage = async () => [];

export const pickEntry: typeof phone.pickEntry = async () => null;

/** Downloads the entry as a vCard, which the computer's own address book can open. */
export const offerNewEntry: typeof phone.offerNewEntry = async ({ name, org, phones, emails }) => {
  const [given = '', ...others] = name.split(/\s+/);
  const lines = [
    'BEGIN:VCARD',
    'VERSION:3.0',
    `N:${escaped(others.join(' '))};${escaped(given)};;;`,
    `FN:${escaped(name)}`,
    ...(org ? [`ORG:${escaped(org)}`] : []),
    ...phones.map((number) => `TEL;TYPE=CELL:${escaped(number)}`),
    ...emails.map((address) => `EMAIL;TYPE=HOME:${escaped(address)}`),
    'END:VCARD\r\n',
  ];
  const link = document.createElement('a');
  link.href = `data:text/vcard;charset=utf-8,${encodeURIComponent(lines.join('\r\n'))}`;
  link.download = `${name}.vcf`;
  link.click();
};

/**
 * Other people write these texts, so escape them and remove line breaks. Otherwise they could add
 * lines to the vCard.
 */
const escaped = (text: string) => text.replace(/[\\,;]/g, '\\$&').replace(/[\s\x85]+/g, ' ');
