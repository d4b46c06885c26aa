/*
 * Drives two people's apps through the whole life of a voice note: a recording is written,
 * encrypted and uploaded, its message is stored, and the other person receives and plays it.
 * `records` makes the file, `speaks` sends it through the same functions as the app, and
 * `received` waits for the message on the other side. Several tests break one step on purpose, by
 * a lost network, a lost response or a failing store, and then check that nothing is lost or sent
 * twice.
 */
import { randomUUID } from 'node:crypto';
import { setTimeout } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { offline, online } from '../../test/network';
import { type Person, people } from '../../test/person';
import type { VoiceRecording } from './voice/keptRecordings';

const WORDS = 'meet me at eight';

test('a voice note arrives, is unreadable on the server, and is marked once it was played', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await bela.opens(chat);
  const recording = await records(asha);
  const { media } = await speaks(asha, chat, recording);
  // A voice recording counts as the app's own file, so `sendMediaMessage` deletes it as soon as
  // the message is stored.
  expect(asha.phone.app.fileAt(recording.uri).exists).toBe(false);
  expect(media?.localUri).toContain(`${asha.id}/${media?.mediaId}.m4a`);

  const note = await received(bela, chat);
  const { waveform, durationMs, mimeType } = recording;
  // The size is that of the readable content, 16 bytes here, not of the encrypted file. The words
  // are plain ASCII, so their length equals their number of bytes.
  expect(note).toMatchObject({
    messageType: 'voice',
    media: { waveform, durationMs, mimeType, size: WORDS.length },
  });
  expect(await storedFile(bela, media?.mediaId)).not.toContain('eight');

  const { markVoicePlayed, databaseService } = bela.phone.app;
  await markVoicePlayed(note);
  const heard = await received(bela, chat);
  expect(heard.media?.playedAt).toBeDefined();
  // `heard` already has `playedAt`, so this call has to return early. A second write would replace
  // the time and break the comparison below.
  await markVoicePlayed(heard);
  expect((await databaseService.getMessage(note.id))?.media).toEqual(heard.media);
});

test('if only the file was uploaded, a retry sends the message without uploading the file again', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await Promise.all([asha.opens(chat), bela.opens(chat)]);
  const message = await speaks(asha, chat, await records(asha), (phase, fraction) => {
    // At this moment the file is uploaded, but its message has not been sent yet.
    if (phase === 'verifying' && fraction === 1) asha.phone.setNetwork(offline);
  });
  expect(message.status).toBe('failed');

  asha.phone.setNetwork(online);
  await asha.messages.retry(message);
  await asha.seesTicks(chat, 'read');
  // The same id on both sides shows that the retry used the file from the first attempt.
  expect((await received(bela, chat)).media?.mediaId).toBe(message.media?.mediaId);
});

test('whichever response is lost, sending and opening a file end, and work the next time', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  let lost = 0;
  const sends = async () => speaks(asha, chat, await records(asha)).catch(() => {});
  // Each round loses a later response, until `losesAnswer` reports that there was none left to
  // lose. `sends` swallows its errors, because a failed send is expected here.
  while (await asha.phone.losesAnswer(lost, sends)) lost++;
  // Without a lower limit, the test would also pass if the loop ended at once and no response was
  // ever lost.
  expect(lost).toBeGreaterThan(5);

  const { media } = await speaks(asha, chat, await records(asha));
  // The local address belongs to the sender's phone, so the receiver must not get it.
  const received = { ...(media as NonNullable<typeof media>), localUri: undefined };
  const { mediaRepository } = bela.phone.app;
  const opens = () => mediaRepository.downloadDecrypted(received);
  for (lost = 0; await bela.phone.losesAnswer(lost, () => opens().catch(() => {})); lost++) {
    expect(await opens()).toContain(received.mediaId);
    // Otherwise the file from this round could be opened in the next one without any request.
    await mediaRepository.clearMediaCache();
  }
  expect(lost).toBeGreaterThan(1);
});

test('a recording is kept until its message is stored', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  const recording = await records(asha);
  const { messageRepository, fileAt } = asha.phone.app;
  // Fails only once and after the upload, so the second `speaks` below reaches the real function.
  vi.spyOn(messageRepository, 'send').mockRejectedValueOnce(new Error('disk is full'));
  await expect(speaks(asha, chat, recording)).rejects.toThrow('disk is full');
  expect(fileAt(recording.uri).exists).toBe(true);
  await speaks(asha, chat, recording);
  expect(fileAt(recording.uri).exists).toBe(false);
});

test('waiting recordings keep their order, and are deleted if their message was stored', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  const { keepRecording, keptRecordings, forgetStoredRecordings } = asha.phone.app;
  // The first letters make the order of keeping (c, a, b) differ from the alphabetical one, so
  // sorting by id would fail the test. They are hexadecimal digits, so the ids remain valid UUIDs.
  const ids = ['c', 'a', 'b'].map((letter) => letter + randomUUID().slice(1));
  const keeps = async (id = '') => keepRecording(chat, { ...(await records(asha)), id });
  const waiting = () => keptRecordings(chat).map(({ id }) => id);
  const first = await keeps(ids[0]);
  await speaks(asha, chat, first);
  // As if the app had ended before the file was deleted.
  for (const id of ids) {
    await keeps(id);
    // Keeps the recordings from falling into the same millisecond.
    await setTimeout(5);
  }
  expect(waiting()).toEqual(ids);
  await forgetStoredRecordings();
  // Only the first id belongs to a stored message, because `first` was sent with it.
  expect(waiting()).toEqual(ids.slice(1));
});

/**
 * The file name is fixed, so a second call on the same phone writes to the same address. Only the
 * id is new.
 */
async function records({ phone }: Person): Promise<VoiceRecording> {
  const note = phone.app.documentFolder.file('recording');
  await note.write(WORDS);
  const waveform = [0, 100, 40];
  return {
    id: randomUUID(),
    uri: note.uri,
    mimeType: 'audio/mp4',
    durationMs: 1500,
    waveform,
    size: note.size,
  };
}

function speaks(
  { phone }: Person,
  chat: string,
  recording: VoiceRecording,
  onProgress?: (phase: string, fraction: number) => void,
) {
  const { sendMediaMessage, voiceRecordingToMedia } = phone.app;
  return sendMediaMessage(chat, voiceRecordingToMedia(recording), { onProgress });
}

/** The only message of the chat, as soon as it has arrived. */
async function received(somebody: Person, chat: string): Promise<MessageRecord> {
  const messages = () => somebody.messages.chats[chat]?.messages ?? [];
  // Waits for exactly one message, so a duplicate fails the test too.
  await expect.poll(messages).toHaveLength(1);
  return messages()[0] as MessageRecord;
}

/** The file as it is stored on the server. */
async function storedFile({ phone }: Person, mediaId = ''): Promise<string> {
  const { data } = await phone.app.supabase.auth.getSession();
  const address = `${process.env.EXPO_PUBLIC_SUPABASE_URL}functions/v1/media-download`;
  const headers = { authorization: `Bearer ${data.session?.access_token}` };
  // Without `mode=url`, which `findMedia` adds, the function answers with the file itself.
  const answer = await fetch(`${address}?id=${mediaId}`, { headers });
  expect(answer.status).toBe(200);
  return answer.text();
}
