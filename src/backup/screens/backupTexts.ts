import dayjs from 'dayjs';

export const dayOf = (time: string): string => dayjs(time).format('D MMM YYYY');
export const dayAndTimeOf = (time: string): string => dayjs(time).format('D MMM YYYY, HH:mm');

export function sizeOf(bytes: number | null): string {
  if (bytes === null) return '—';
  if (bytes < 2 ** 20) return `${Math.max(1, Math.round(bytes / 1024))} KB`;
  return `${(bytes / 2 ** 20).toFixed(1)} MB`;
}
