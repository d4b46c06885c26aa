/*
 * Turns the stored messages of a chat into a text file and passes it to the system's share dialog.
 * Everything runs inside `forAccount`, whose user id decides where the files are kept. The text
 * passes through a temporary draft into a copy with a readable name, and only that copy is shared.
 * `exportText` and `exportName` touch neither files nor the database.
 */
import dayjs from 'dayjs';
import { databaseService } from '@/core/storage/databaseService';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { type Translate, t } from '@/i18n/translate';
import { forAccount } from '@/media/accountFiles';
import { sanitizeFileName, storableName } from '@/media/fileName';
import { mediaCache } from '@/media/mediaCache';
import { toMillis } from '@/messages/format/times';
import { shareFile } from '@/platform/system/shareFile';
import { typeLabel } from '../messageLabels';

/**
 * The upper limit for the messages requested from the database in one export.
 */
const MAX_MESSAGES = 100_000;

/**
 * Shares the messages of a chat that this device has with another app, as plain text without
 * attachments.
 */
export const exportChat = (conversationId: string, name: string): Promise<void> =>
  forAccount(async ({ userId }) => {
    const messages = await databaseService.getMessages(conversationId, MAX_MESSAGES);
    // The draft is written completely before it is copied, and is deleted before sharing starts.
    // The copy stays behind, as the receiving app may still have to read it.
    const draft = mediaCache.tempFile(userId, '.txt');
    await draft.write(exportText(t, name, messages));
    const file = await mediaCache.shareCopy(userId, draft.uri, exportName(name));
    await draft.delete();
    // A false result means that sharing is unavailable, and becomes an error with a translated
    // message.
    if (!(await shareFile(file, 'text/plain'))) throw new Error(t('chats.exportUnavailable'));
  });

export const exportName = (name: string): string =>
  storableName(`${sanitizeFileName(`Halu chat - ${name}`) ?? 'Halu chat'}.txt`);

/** @param name the name of the chat, also used for people whose name is not known */
export function exportText(
  t: Translate,
  name: string,
  messages: MessageRecord[],
  now = Date.now(),
): string {
  const date = dayjs(now).format('D MMM YYYY, HH:mm');
  // Keeps the order of the array, so the caller must supply the oldest message first. Each entry
  // ends with its own line break, which is why they are joined without a separator.
  const lines = messages.map((message) => {
    const time = dayjs(toMillis(message.createdAt)).format('D/M/YYYY, HH:mm');
    return `[${time}] ${senderPart(t, name, message)}${bodyOf(t, message)}\n`;
  });
  return `${t('chats.exportHeader', { name, date })}\n\n${lines.join('')}`;
}

/**
 * System messages have no sender. `||` makes an empty name fall back to the chat name as well, not
 * just a missing one.
 */
function senderPart(t: Translate, name: string, { messageType, isOwn, senderName }: MessageRecord) {
  if (messageType === 'system') return '';
  return `${isOwn ? t('common.you') : senderName || name}: `;
}

/**
 * `revokedAt` is checked first, so content still stored for a deleted message does not reach the
 * file.
 */
function bodyOf(t: Translate, { revokedAt, messageType, content }: MessageRecord): string {
  return revokedAt ? t('chats.exportDeleted') : typeLabel(t, messageType, content).text;
}
