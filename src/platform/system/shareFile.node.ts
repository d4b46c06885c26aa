import type * as phone from './shareFile';

/** Records the shared file, so that tests can check it. */
export const shareFile: typeof phone.shareFile = async (file, mimeType) => {
  thisDevice.values.set(
    'shared file',
    JSON.stringify({ uri: file.uri, name: file.name, mimeType }),
  );
  return true;
};
