import type * as phone from './mediaPicker';

/** Tests lay out what the person is about to choose, and may have them refuse the permission. */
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
