import type * as phone from './shareFile';

/** Downloads the file, so that any app can open it. */
export const shareFile: typeof phone.shareFile = async (file) => {
  const link = document.createElement('a');
  link.href = file.uri;
  link.download = file.name;
  link.click();
  return true;
};
