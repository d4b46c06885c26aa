import type * as phone from './shareFile';

/** Tests look up what another app was given. */
export const shareFile: typeof phone.shareFile = async (file, mimeType) => {
  thisDevice.values.set(
    'shared file',
    JSON.stringify({ uri: file.uri, name: file.name, mimeType }),
  );
  return true;
};
