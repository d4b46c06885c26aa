import type * as phone from './mediaPicker';

/** Tests prepare the file that the person is going to pick. They can also refuse the permission. */
const chosen = async () => JSON.parse(thisDevice.values.get('picked file') ?? 'null');

export const mayPickFrom: typeof phone.mayPickFrom = async (source) =>
  thisDevice.values.get('refused source') !== source;
export const takesOneKind: typeof phone.takesOneKind = () => false;
export const pickPhotoOrVideo: typeof phone.pickPhotoOrVideo = chosen;
export const pickPhoto: typeof phone.pickPhoto = chosen;
export const pickSquarePhoto: typeof phone.pickSquarePhoto = chosen;
export const pickDocument: typeof phone.pickDocument = chosen;
export const pickDocuments: typeof phone.pickDocuments = async () =>
  [(await chosen()) ?? []].flat();
