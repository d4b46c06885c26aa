/*
 * Checks the simulated devices on which other tests rely: separate storage that outlasts a
 * restart, death at a chosen step, and a network that can be switched off.
 */
import { expect, test } from 'vitest';
import { Device } from './device';
import { offline, online } from './network';

test('devices share nothing, and each keeps its own data after a restart', async () => {
  const [phone, tablet] = [new Device(), new Device()];
  await phone.app.keyValueStore.setItem('name', 'phone');
  await tablet.app.keyValueStore.setItem('name', 'tablet');
  phone.clockAheadMs = 25 * 3600_000;
  phone.start();
  expect(await phone.app.keyValueStore.getItem('name')).toBe('phone');
  expect(await tablet.app.keyValueStore.getItem('name')).toBe('tablet');
});

test('an app that dies at any step keeps either all of a transaction or nothing', async () => {
  const phone = new Device();
  const open = () => phone.app.openDatabase('notes');
  const first = await open();
  await first.execute('create table notes (text text)');
  await first.close();

  const seen: number[] = [];
  // Each round lets the app live one access longer, until the work finishes before its death. The
  // cleanup before it is not counted, because counting starts in `diesAt`.
  for (let step = 0, died = true; died; step++) {
    phone.start();
    const database = await open();
    await database.run('delete from notes');
    died = await phone.diesAt(step, () =>
      database.transaction(async (connection) => {
        await connection.run("insert into notes values ('a')");
        await connection.run("insert into notes values ('b')");
      }),
    );
    // The dead app cannot read any more, so a new one looks at what the phone kept.
    phone.start();
    seen.push((await (await open()).all('select * from notes')).length);
  }
  // At steps 0 to 3 the app died and no row was left. At step 4 the transaction finished, which
  // gave both rows and ended the loop.
  expect(seen).toEqual([0, 0, 0, 0, 2]);
});

test('a device reaches the backend only while its network allows it', async () => {
  const phone = new Device();
  const ask = () => phone.app.supabase.auth.signInWithPassword({ email: 'a@b.c', password: 'x' });
  phone.setNetwork(offline);
  // Status 0 means that no response arrived, unlike the refusal below, which the server itself
  // sent.
  expect((await ask()).error).toMatchObject({ status: 0 });
  phone.setNetwork(online);
  expect((await ask()).error?.status).toBeGreaterThanOrEqual(400);
});
