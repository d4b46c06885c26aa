import { isAvailableAsync, shareAsync } from 'expo-sharing';
import type { LocalFile } from '@/platform/storage/files';

/** Lets the person choose another app for a file; false where there is no such choice. */
export async function shareFile(file: LocalFile, mimeType: string): Promise<boolean> {
  if (!(await isAvailableAsync())) return false;
  await shareAsync(file.uri, { mimeType, dialogTitle: file.name });
  return true;
}
