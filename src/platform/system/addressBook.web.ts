import type * as phone from './addressBook';

export const hasAddressBook: typeof phone.hasAddressBook = () => false;

export const requestAddressBook: typeof phone.requestAddressBook = async () => ({
  granted: false,
  canAskAgain: false,
});

export const readAddressBookPage: typeof phone.readAddressBookPage = async () => [];

export const pickEntry: typeof phone.pickEntry = async () => null;

/** Among the downloads, as a vCard: the computer's own address book opens it. */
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

/** Somebody else has written these texts: none of them may begin a line of its own. */
const escaped = (text: string) => text.replace(/[\\,;]/g, '\\$&').replace(/[\s\x85]+/g, ' ');
