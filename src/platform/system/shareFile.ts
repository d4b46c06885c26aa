import { isAvailableAsync, shareAsync } from 'expo-sharing';
import type { LocalFile } from '@/platform/storage/files';

/**
 * Lets the person choose an app that gets the file. Returns false if the device can't share files.
 */
export async function shareFile(file: LocalFile, mimeType: string): Promise<boolean> {
  if (!(await isAvailableAsync())) return false;
  await shareAsync(file.uri, { mimeType, dialogTitle: file.name });
  return true;
}
