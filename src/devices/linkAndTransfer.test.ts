/*
 * Tests how an account reaches another device, by a link that also signs it in or by a transfer to
 * a device that is signed in already, and how other devices are logged out. Each person's phone
 * has its own instance of the app, so both sides run in one process against a shared database. The
 * receiving side shows a code, the test parses it in place of a camera, and the sending side
 * approves it. Replaced networks hold back, drop or refuse requests at chosen moments.
 */
import { expect, test } from 'vitest';
import { parseQrPayload } from '@/contacts/qr/qrTexts';
import { countMessages, remembers } from '../../test/history';
import { losesAnswers, offline, online, refuses } from '../../test/network';
import { Person, people } from '../../test/person';
import { onServer } from '../../test/sharedDatabase';
import { expectWarnings } from '../../test/warnings';
import type { ScannedCode } from './handOff';
import type { DeviceLinkState } from './link/newDeviceLinkSession';

/**
 * The caller names the kind of code it expects. The cast is not checked at run time.
 */
const scan = <Kind extends ScannedCode['kind']>(qr: string) =>
  parseQrPayload(qr) as ScannedCode<Kind>;

/** Starts linking on a device where nobody is signed in. */
function showsCodes() {
  const laptop = new Person('laptop');
  const states: DeviceLinkState[] = [];
  const session = new laptop.phone.app.NewDeviceLinkSession((state) => states.push(state));
  // Not awaited, because the promise settles only when linking has ended, and the tests act in
  // between.
  void session.start();
  // Each renewal reports one 'waiting' state, so this lists all codes shown so far, the oldest
  // first.
  const codes = () =>
    states.flatMap((state) => (state.phase === 'waiting' ? scan<'link'>(state.qr) : []));
  // Passes the laptop's pauses before each look, so that the tests need not wait in real time. The
  // link session pauses for 2000 ms between two polls.
  const hurry = <T>(look: () => T) => {
    for (const pause of [1500, 2000]) laptop.phone.waits(pause);
    return look();
  };
  return {
    laptop,
    session,
    // The count must match exactly, so a test has to ask for each code before the next one
    // replaces it.
    async code(number: number) {
      await expect.poll(() => hurry(codes)).toHaveLength(number);
      return codes().at(-1) as ScannedCode<'link'>;
    },
    // Looks at the latest state only, and compares just the given fields.
    reaches: (state: object) => expect.poll(() => hurry(() => states.at(-1))).toMatchObject(state),
  };
}

test('linking survives lost responses and connections, and no restore is offered while history is sent', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const { app } = asha.phone;
  await remembers(asha, await asha.startsChat(bela), 3);
  // With a backup in place there is something to restore. Otherwise the absence of an offer would
  // prove nothing.
  await app.backups.setupBackup(asha.id, {
    recoveryKey: app.generateRecoveryKey(await app.getSodium()),
  });
  const { laptop, session, code, reaches } = showsCodes();
  let lost = 0;
  // Keeps the sender's requests waiting until it is resolved, which holds the laptop in the phase
  // 'history' for as long as the test needs.
  const upload = Promise.withResolvers<void>();
  laptop.phone.setNetwork(async (send) => {
    const response = await send();
    // Reads a clone, because a body can be read only once and the app still needs it.
    const hasToken = (await response.clone().text()).includes('tokenHash');
    // The backend has handled the request, but its first answer with a token is lost. The next
    // poll has to get the token again. The counter goes from 0 to 1 for the lost answer and to 2
    // for the delivered one.
    return hasToken && lost++ === 0 ? offline(send) : response;
  });
  const sent = app.approveLinkAndSendHistory(await code(1), {
    onProgress: () => asha.phone.setNetwork((send) => upload.promise.then(send)),
  });
  await reaches({ phase: 'history' });
  let failures = 0;
  laptop.phone.setNetwork((send) => {
    failures++;
    return offline(send);
  });
  // More than 20 requests must fail before the connection returns, so the receiver has to go on
  // after many failures in a row.
  await expect.poll(() => laptop.phone.waits(500, 4000) ?? failures).toBeGreaterThan(20);
  laptop.phone.setNetwork(online);
  laptop.startsApp();
  // If the app looks for a backup at all, it has done so after this request.
  await laptop.phone.app.getRemoteBackupInfo(asha.id);
  await laptop.chats.load();
  laptop.phone.waits(600);
  upload.resolve();
  await sent;
  await reaches({ phase: 'done', historyFailed: false });
  session.stop();
  await expect.poll(() => laptop.phone.app.backupStatus(asha.id).restoreOfferHandled).toBe(true);
  // The laptop is signed in as the sender's account, has all 3 messages and opened no other screen
  // by itself. The 2 counts the lost answer with a token and its repetition.
  expect([laptop.id, await countMessages(laptop), laptop.opened, lost]).toEqual([
    asha.id,
    3,
    [],
    2,
  ]);
});

test('a linked device whose app ends while history is sent resumes at the next start', async () => {
  const [asha, bela] = await people('asha', 'bela');
  await remembers(asha, await asha.startsChat(bela), 60);
  const { laptop, code, reaches } = showsCodes();
  const upload = Promise.withResolvers<void>();
  const sent = asha.phone.app.approveLinkAndSendHistory(await code(1), {
    onProgress: () => asha.phone.setNetwork((send) => upload.promise.then(send)),
  });
  // The session stores the pending transfer before it reports this phase. An earlier restart could
  // find nothing to resume.
  await reaches({ phase: 'history' });
  await laptop.restarts();
  laptop.startsApp();
  await expect
    .poll(() => laptop.phone.waits(600) ?? laptop.opened)
    .toEqual(['/devices/receive-transfer']);
  upload.resolve();
  await sent;
  // The link session is gone after the restart. What it stored is enough for the receiver of
  // ordinary transfers to continue.
  const receiver = new laptop.phone.app.TransferReceiver();
  expect(await receiver.prepare()).toMatchObject({ resumed: true });
  await receiver.receive();
  expect(await countMessages(laptop)).toBe(60);
  // The stored keys of the transfer must not outlive it.
  expect([...laptop.phone.secrets.keys()].join()).not.toContain('pending_transfer');
});

test('if the sender gives up after the approval, the new device is signed in at once, without history', async () => {
  const [asha] = await people('asha');
  const { laptop, code, reaches } = showsCodes();
  // The link session logs this warning when it catches the failed transfer, and then still reports
  // 'done'.
  expectWarnings(/history transfer failed.*cancelled on the other device/);
  // Cancelled from the start, yet the approval goes through, because the laptop gets signed in
  // below.
  const sending = asha.phone.app.approveLinkAndSendHistory(await code(1), {
    cancel: { cancelled: true },
  });
  await expect(sending).rejects.toThrow('Transfer cancelled');
  await reaches({ phase: 'done', historyFailed: true });
  expect(laptop.id).toBe(asha.id);
});

test('an expired code is replaced five times, and leaving the screen cancels the last one', async () => {
  const [asha] = await people('asha');
  const { session, code, reaches } = showsCodes();
  // The first code and five renewals make six. Deleting the request stands in for its expiry: the
  // poll then answers without a token, and the session shows the next code.
  for (let number = 1; number <= 6; number++) {
    const { linkId } = await code(number);
    await onServer((query) =>
      query('delete from public.device_link_requests where id = $1', [linkId]),
    );
  }
  await reaches({ error: 'The code expired. Tap "New code" to try again.' });
  void session.start();
  // The states of the first run are still in the list, so the first code of the second run is
  // number 7.
  const link = await code(7);
  session.stop();
  // Stopping does not wait for the cancel request, so the status has to be polled.
  const status = () =>
    onServer((query) =>
      query('select status from public.device_link_requests where id = $1', [link.linkId]),
    );
  await expect.poll(status).toEqual([{ status: 'cancelled' }]);
  await expect(asha.phone.app.approveLinkAndSendHistory(link)).rejects.toThrow('has expired');
});

test('a transfer survives lost responses, a restart and retries, and the server cannot read it', async () => {
  const [asha, bela] = await people('asha', 'bela');
  await remembers(asha, await asha.startsChat(bela), 1500);
  const phone = await asha.takesTablet();
  const { qr } = await new phone.phone.app.TransferReceiver().prepare();
  const transfer = scan<'transfer'>(qr);
  await expect(bela.phone.app.approveTransferAndSend(transfer)).rejects.toThrow(
    'belongs to another account',
  );

  // Changed only on the sending phone, to show at the end that a transfer carries settings as
  // well.
  asha.phone.app.useSettingsStore.getState().set({ notifications: false });
  await asha.phone.app.approveTransferAndSend(transfer, {
    onProgress({ phase, done }) {
      // Acts in the middle of the upload, once the first part is done. Answers are lost until a
      // request has ended, then the network works again.
      if (phase !== 'uploading' || done !== 1) return;
      asha.phone.setNetwork((send) =>
        losesAnswers(send).finally(() => asha.phone.setNetwork(online)),
      );
    },
  });
  const chunks = () =>
    onServer((query) =>
      query<{ ciphertext: string }>(
        'select ciphertext from public.device_transfer_chunks where request_id = $1',
        [transfer.transferId],
      ),
    );
  const onTheWay = (await chunks()).map(({ ciphertext }) => Buffer.from(ciphertext, 'base64url'));
  expect(onTheWay).toHaveLength(3);
  // The parts are joined first, so that words split between two of them would be found as well.
  expect(Buffer.concat(onTheWay).includes('the train')).toBe(false);

  await phone.restarts();
  const receiver = new phone.phone.app.TransferReceiver();
  const breaks = () => phone.phone.setNetwork(refuses(500));
  breaks();
  await expect(receiver.prepare()).rejects.toThrow();
  phone.phone.setNetwork(online);
  // The same code after a restart means that the request and its keys were kept, so the parts
  // already uploaded can still be opened.
  expect(await receiver.prepare()).toEqual({ qr, resumed: true });
  expectWarnings(/load failed/);
  // The connection breaks only when the import begins, after the parts were downloaded.
  const failing = receiver.receive(({ phase }) => phase === 'importing' && breaks());
  await expect(failing).rejects.toThrow();
  let downloads = 0;
  phone.phone.setNetwork(async (send) => {
    const answer = await send();
    if (answer.url.includes('transfer_chunks')) downloads++;
    return answer;
  });
  await receiver.prepare();
  await receiver.receive();
  // The failed attempt kept its downloads, so the second one requests none of them again.
  expect(downloads).toBe(0);
  expect(await countMessages(phone)).toBe(1500);
  expect(phone.phone.app.useSettingsStore.getState().notifications).toBe(false);
  expect(await chunks()).toEqual([]);
  expect([...phone.phone.secrets.keys()].join()).not.toContain('pending_transfer');
});

test('a transfer survives 9 minutes offline and a used-up allowance, and is cancelled later if it fails offline', async () => {
  const [asha, bela] = await people('asha', 'bela');
  await remembers(asha, await asha.startsChat(bela), 10);
  const { phone } = asha;
  const tablet = await asha.takesTablet();
  const receiver = new tablet.phone.app.TransferReceiver();
  const hurried = async (sending: Promise<unknown>) => {
    let isOver = false;
    const end = () => {
      isOver = true;
    };
    // Handles a rejection as well, so the polling ends either way. The caller still gets the
    // outcome from the promise returned below.
    sending.then(end, end);
    const look = () => {
      for (const pause of [500, 1000, 2000, 4000]) phone.waits(pause);
      // Each look moves the clock 20 seconds ahead, so 9 minutes offline pass in 27 looks.
      phone.clockAheadMs += 20_000;
      return isOver;
    };
    await expect.poll(look).toBe(true);
    return sending;
  };

  let approvals = 0;
  phone.setNetwork(async (send) => {
    const answer = await send();
    // The counter rises only for approvals. The answer to the first is lost after the backend has
    // handled it, so a second one must be accepted, which gives the 2 expected below.
    const isFirst = /approve_transfer/.test(answer.url) && approvals++ === 0;
    return isFirst ? offline(send) : answer;
  });
  const transfer = scan<'transfer'>((await receiver.prepare()).qr);
  // Taken from the end: the 403 is answered first, then the 429, and after that requests go
  // through.
  const busy = [
    refuses(429, '{"code":"PT429","message":"You are doing that too fast."}'),
    refuses(403, '{"code":"42501","message":"permission denied for table"}'),
  ];
  await hurried(
    phone.app.approveTransferAndSend(transfer, {
      onProgress({ phase }) {
        if (phase !== 'uploading') return;
        // Counted from the moment the upload reports progress, by the phone's own shifted clock.
        const isBackAt = phone.clockAheadMs + 9 * 60_000;
        phone.setNetwork((send) =>
          phone.clockAheadMs < isBackAt ? offline(send) : (busy.pop() ?? online)(send),
        );
      },
    }),
  );
  await receiver.receive();
  expect([await countMessages(tablet), approvals]).toEqual([10, 2]);

  phone.setNetwork(online);
  const next = scan<'transfer'>((await receiver.prepare()).qr);
  const sending = phone.app.approveTransferAndSend(next, {
    onProgress: () => phone.setNetwork(offline),
  });
  // This time the connection does not return, so the sender gives up with the error of the last
  // request.
  await expect(hurried(sending)).rejects.toThrow('fetch failed');
  const receiving = receiver.receive();
  // The sender could not report its cancellation while it was offline. The receiver learns of it
  // only now.
  phone.setNetwork(online);
  await expect(receiving).rejects.toThrow('cancelled on the other device');
});

test('a log-out that the backend refuses is reported as an error', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const { authRepository } = asha.phone.app;
  // Belongs to another account, so the backend has to refuse the request.
  const { deviceId } = bela.phone.app.requireSession();
  await expect(authRepository.revokeDevice(deviceId)).rejects.toThrow('Not signed in');
});

test('an intruder who signs in again while the other devices are logged out is logged out, too', async () => {
  const [asha] = await people('asha');
  await asha.addsDevice();
  const { authRepository, requireSession } = asha.phone.app;
  let isBack = false;
  asha.phone.setNetwork(async (send) => {
    const answer = await send();
    if (isBack || !answer.url.includes('device_label')) return answer;
    // Set before the sign-in, so that further matching requests during it don't add another
    // device.
    isBack = true;
    // The answer was made before this sign-in but reaches the app after it, so the new device is
    // unknown to the request that was just answered.
    await asha.addsDevice();
    return answer;
  });
  await authRepository.revokeOtherDevices(requireSession().deviceId);
  expect(isBack).toBe(true);
  const signIns = await onServer((query) =>
    query('select from auth.sessions where user_id = $1', [asha.id]),
  );
  expect(signIns).toHaveLength(1);
});

test('the other devices are logged out even if they keep the database too busy for other requests', async () => {
  const [asha] = await people('asha');
  await asha.addsDevice();
  const { authRepository, requireSession } = asha.phone.app;
  const { loggedOut } = await onServer(async (query) => {
    // These locks last until the surrounding transaction ends. Requests that need one of the
    // account's ten places have to wait for it.
    await query(
      'select pg_advisory_xact_lock(hashtextextended($1, place)) from generate_series(1, 10) place',
      [asha.id],
    );
    const loggedOut = authRepository.revokeOtherDevices(requireSession().deviceId);
    const signIns = () => query('select from auth.sessions where user_id = $1', [asha.id]);
    // The sessions must be gone while the locks are still held.
    await expect.poll(signIns).toHaveLength(1);
    // Wrapped in an object, because an async function would wait for a returned promise. The
    // transaction would then stay open until the log-out ends, and the log-out might wait for its
    // locks.
    return { loggedOut };
  });
  await loggedOut;
  const devices = await authRepository.listDevices();
  expect(devices.filter(({ revokedAt }) => !revokedAt)).toHaveLength(1);
});
