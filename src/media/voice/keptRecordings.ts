import { currentSession } from '@/core/auth/session';
import { databaseService } from '@/core/storage/databaseService';
import { forAccount } from '../accountFiles';
import { mediaCache } from '../mediaCache';

export interface VoiceRecording {
  /**
   * Id of the message that the recording will become. Sending it again with the same id adds no
   * second message.
   */
  id: string;
  /** Address of the file. The function that receives the recording may move or delete it. */
  uri: string;
  mimeType: string;
  durationMs: number;
  waveform: number[];
  /** In bytes, or 0 if unknown. */
  size: number;
}

/**
 * Moves a recording to a folder that is kept after the app ends. The file stays until its message
 * is stored, it is discarded, or the account signs out.
 */
export const keepRecording = (
  conversationId: string,
  recording: VoiceRecording,
): Promise<VoiceRecording> =>
  forAccount(async ({ userId }) => {
    const file = mediaCache.recordingsOf(userId, conversationId).file(nameOf(recording));
    await file.moveFrom(recording.uri);
    return { ...recording, uri: file.uri };
  });

/** The waiting recordings of a chat, the oldest first. */
export function keptRecordings(conversationId: string): VoiceRecording[] {
  const session = currentSession();
  if (!session) return [];
  const { files } = mediaCache.recordingsOf(session.userId, conversationId).list();
  return files
    .sort((one, other) => one.modifiedAt - other.modifiedAt)
    .map(({ name, uri, size }) => ({ ...describedBy(name), uri, size }));
}

/**
 * Deletes recordings whose message was stored, because the app can end between the two steps.
 * Without a conversation, this checks all chats.
 */
export async function forgetStoredRecordings(conversationId?: string): Promise<void> {
  const session = currentSession();
  if (!session) return;
  const folders = conversationId
    ? [mediaCache.recordingsOf(session.userId, conversationId)]
    : mediaCache.recordingFoldersOf(session.userId);
  for (const file of folders.flatMap((folder) => folder.list().files))
    if (await databaseService.getMessage(describedBy(file.name).id))
      await file.delete().catch((error) => console.warn('[voice] deleting failed:', error));
}

/** The file name contains all that the message needs, so a recording is always complete. */
function nameOf({ id, durationMs, waveform, mimeType }: VoiceRecording): string {
  const bars = waveform.map((bar) => bar.toString(16).padStart(2, '0')).join('');
  return [id, durationMs, bars, mimeType.replace('audio/', '')].join('.');
}

function describedBy(name: string) {
  const [id = '', durationMs, bars = '', type] = name.split('.');
  const waveform = (bars.match(/../g) ?? []).map((bar) => Number.parseInt(bar, 16));
  return { id, durationMs: Number(durationMs), waveform, mimeType: `audio/${type}` };
}
