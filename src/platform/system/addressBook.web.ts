import type * as phone from './addressBook';

export const hasAddressBook: typeof phone.hasAddressBook = () => false;

export const requestAddressBook: typeof phone.requestAddressBook = async () => ({
  granted: false,
  canAskAgain: false,
});

export const readAddressBookPage: typeof phone.readAddressBookPage = async () => [];
