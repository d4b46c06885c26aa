import { currentSession } from '@/core/auth/session';
import { databaseService } from '@/core/storage/databaseService';
import { forAccount } from '../accountFiles';
import { mediaCache } from '../mediaCache';

export interface VoiceRecording {
  /** Of the message that it becomes. A recording that is sent again adds no second message. */
  id: string;
  /** The file is the receiver's to move or delete. */
  uri: string;
  mimeType: string;
  durationMs: number;
  waveform: number[];
  /** 0 when it is not known. */
  size: number;
}

/** Moves it to where it outlives the app, until it is a message, thrown away, or the account signs out. */
export const keepRecording = (
  conversationId: string,
  recording: VoiceRecording,
): Promise<VoiceRecording> =>
  forAccount(async ({ userId }) => {
    const file = mediaCache.recordingsOf(userId, conversationId).file(nameOf(recording));
    await file.moveFrom(recording.uri);
    return { ...recording, uri: file.uri };
  });

/** The oldest first. */
export function keptRecordings(conversationId: string): VoiceRecording[] {
  const session = currentSession();
  if (!session) return [];
  const { files } = mediaCache.recordingsOf(session.userId, conversationId).list();
  return files
    .sort((one, other) => one.modifiedAt - other.modifiedAt)
    .map(({ name, uri, size }) => ({ ...describedBy(name), uri, size }));
}

/**
 * The app can end after a message was stored and before its recording was deleted. Without a
 * conversation, this deletes such recordings of all chats.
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

/** All that the message has to say stands in the name, so a recording is there as a whole or not at all. */
function nameOf({ id, durationMs, waveform, mimeType }: VoiceRecording): string {
  const bars = waveform.map((bar) => bar.toString(16).padStart(2, '0')).join('');
  return [id, durationMs, bars, mimeType.replace('audio/', '')].join('.');
}

function describedBy(name: string) {
  const [id = '', durationMs, bars = '', type] = name.split('.');
  const waveform = (bars.match(/../g) ?? []).map((bar) => Number.parseInt(bar, 16));
  return { id, durationMs: Number(durationMs), waveform, mimeType: `audio/${type}` };
}
