/*
 * Formats the time and size of a backup for display.
 */
import dayjs from 'dayjs';
import { tx } from '@/i18n/phrases';
import type { BackupFileInfo } from '../places/backupPlace';

export const dayAndTimeOf = (time: string): string => dayjs(time).format('D MMM YYYY, HH:mm');

export function sizeOf(bytes: number | null): string {
  if (bytes === null) return '—';
  // 300 bytes would round to 0, so the minimum makes it 1 KB. 1,572,864 bytes become 1.5 MB.
  if (bytes < 2 ** 20) return `${Math.max(1, Math.round(bytes / 1024))} KB`;
  return `${(bytes / 2 ** 20).toFixed(1)} MB`;
}

/** The time and size of a backup. */
export const fileOf = ({ updatedAt, size }: BackupFileInfo): string =>
  `${updatedAt ? dayAndTimeOf(updatedAt) : tx('an earlier device')} · ${sizeOf(size)}`;
