import { expect, test } from 'vitest';
import type { Device } from '../../test/device';
import { offline, online } from '../../test/network';
import { type Person, person } from '../../test/person';

const NAMES = new Map<string, string>();

const session = ({ app }: Device) => app.requireSession();
const sendFrom = (device: Device, chat: string, body: string) =>
  device.app.messageRepository.send(session(device), chat, { t: 'text', body });
const page = (device: Device, chat: string) =>
  device.app.messageRepository.loadPage(session(device), chat, NAMES);
const texts = async (device: Device, chat: string) =>
  (await page(device, chat)).messages.map(({ content }) => content);

async function reachable(device: Device) {
  const { deviceId } = session(device);
  await expect
    .poll(async () => {
      const { data } = await device.app.supabase.rpc('get_prekey_status', { p_device_id: deviceId });
      return data?.[0]?.one_time_count;
    })
    .toBeGreaterThan(0);
}

test('basic', async () => {
  const [asha, bela] = [await person('asha'), await person('bela')];
  await reachable(asha.phone);
  await reachable(bela.phone);
  const chat = await asha.startsChat(bela);
  const sent = await sendFrom(asha.phone, chat, 'hello');
  expect(sent.status).toBe('sent');
  expect(await texts(bela.phone, chat)).toEqual(['hello']);
  await sendFrom(bela.phone, chat, 'hi');
  expect(await texts(asha.phone, chat)).toEqual(['hello', 'hi']);
});
