/*
 * Checks the export at three levels: the text built from messages, the file name built from a chat
 * name, and the life of the shared file on a device. The first two call pure functions. The last
 * one runs an app with an account through export, restart and sign-out, and looks into its cache
 * folder after each.
 */
import dayjs from 'dayjs';
import { expect, test } from 'vitest';
import { t } from '@/i18n/translate';
import { after, messageWith, SENT } from '@/messages/message.fixture';
import { person } from '../../../test/person';
import { exportName, exportText } from './exportChat';

test('an exported chat has the sender before each message, and the oldest message first', () => {
  const bela = { isOwn: false, senderName: 'Bela' };
  // The third message has no sender name and so falls back to the chat name, "Family". The photo's
  // caption is dropped in favour of its label, and the poll loses its leading emoji. The line
  // break in the first message is kept, so "there" stands on a line without time or sender.
  const messages = [
    messageWith({ content: 'hi\nthere' }),
    messageWith({ ...bela, content: 'hello' }),
    messageWith({ isOwn: false, content: 'who am I?' }),
    messageWith({ ...bela, messageType: 'image', content: 'a caption' }),
    messageWith({ ...bela, messageType: 'poll', content: '📊 Where to eat?' }),
    messageWith({ ...bela, revokedAt: after(1) }),
    messageWith({ messageType: 'system', content: 'Disappearing messages: 1 hour' }),
  ];
  // In a dayjs format, square brackets enclose literal text, so `[[]` prints one opening bracket.
  // The single closing bracket at the end is printed as it is.
  const time = dayjs(SENT).format('[[]D/M/YYYY, HH:mm]');
  expect(exportText(t, 'Family', messages, SENT).split('\n')).toEqual([
    `Halu chat with Family, exported ${dayjs(SENT).format('D MMM YYYY, HH:mm')}. Messages stored on this device; attachments are not included.`,
    '',
    `${time} You: hi`,
    'there',
    `${time} Bela: hello`,
    `${time} Family: who am I?`,
    `${time} Bela: Photo`,
    `${time} Bela: Where to eat?`,
    `${time} Bela: This message was deleted`,
    `${time} Disappearing messages: 1 hour`,
    '',
  ]);
});

// Only what follows the last slash survives: "Halu chat - Work/Home" becomes "Home". For "Family/"
// nothing is left, so the plain fallback name is used.
test.each([
  ['Ann Lee', 'Halu chat - Ann Lee.txt'],
  ['Work/Home', 'Home.txt'],
  ['Family/', 'Halu chat.txt'],
])('the chat "%s" is exported to the file "%s"', (name, file) => {
  expect(exportName(name)).toBe(file);
});

test('an exported file is kept until the next export, the next start or the sign-out', async () => {
  const asha = await person('asha');
  // Reads the folder again on each call, which lets the poll below see files disappear.
  const files = () => {
    const cache = asha.phone.app.cacheFolder.folder('halu-media');
    return cache.folder(asha.id).folder('share').list().files;
  };
  // Expects exactly one file, so the second export also proves that the first file was removed.
  const exports = async (name: string) => {
    await asha.phone.app.exportChat('chat', name);
    expect(files().map((file) => file.name)).toEqual([`Halu chat - ${name}.txt`]);
  };
  await exports('Family');
  await exports('Friends');

  // The clean-up is not awaited, hence the poll for an empty folder.
  asha.phone.start();
  asha.phone.app.cleanUpAccountFiles();
  await asha.account.initialize();
  await expect.poll(files).toEqual([]);
  await exports('Friends');
  // Looks at the whole media folder and not just at the shared files, since nothing at all may be
  // left after a sign-out.
  const { cacheFolder } = asha.phone.app;
  await asha.account.logout();
  expect(cacheFolder.folder('halu-media').list()).toEqual({ files: [], folders: [] });
});
