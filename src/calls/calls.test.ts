/*
 * Runs whole calls between simulated phones, from placing and answering them to their entries in
 * the history. The helpers start direct calls, bring them to the connected state or create a group
 * for a call. Each test then drives the call service of one phone and waits with `seesCall` until
 * the phones show the expected state, because that state changes asynchronously. To fix the order
 * of events, tests kill or restart a phone, or install a network function that delays or drops an
 * answer after the request has gone out. Several tests first stop a person's service, so that an
 * invite doesn't ring there.
 */
import { randomUUID } from 'node:crypto';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { parseQrPayload } from '@/contacts/qr/qrTexts';
import type { ScannedCode } from '@/devices/handOff';
import { countMessages, remembers } from '../../test/history.ts';
import { losesAnswers, offline, online } from '../../test/network.ts';
import { type Person, people } from '../../test/person.ts';
import { allowWarnings, expectWarnings } from '../../test/warnings.ts';

const service = (who: Person) => who.phone.app.callService;

/**
 * Resolves as soon as the server has created the call, which can be before the callee's phone
 * rings. Tests that depend on the ringing have to wait for it themselves.
 */
async function rings(caller: Person, callee: Person) {
  const conversationId = await caller.startsChat(callee);
  return service(caller).startCall({
    conversationId,
    peerId: callee.id,
    peerName: callee.name,
    callType: 'voice',
  });
}

/**
 * The wait for the ringing call can't be left out: `acceptCall` does nothing while the service has
 * no current call, so accepting too early would leave both sides waiting.
 */
async function talk(caller: Person, callee: Person) {
  const id = await rings(caller, callee);
  await callee.seesCall({ id, status: 'ringing', peerName: caller.name });
  await service(callee).acceptCall();
  for (const one of [caller, callee]) await one.seesCall({ status: 'connected' });
  return id;
}

const deviceOf = ({ account }: Person) => account.deviceId ?? '';

/**
 * Polls because entries can be written in the background. The whole list is compared, so an extra
 * entry or a different order fails as well as a missing one.
 */
const hasLogged = (who: Person, ...directions: string[]) =>
  expect
    .poll(async () =>
      (await who.phone.app.databaseService.getCallLogs()).map((one) => one.direction),
    )
    .toEqual(directions);

/** Joins the topic of a call without the app's call code, and records all signals. */
async function onTopic({ phone }: Person, callId: string) {
  const heard: object[] = [];
  // A broadcast needs a joined topic, so the helper returns only after the join. The returned
  // `heard` is the live array and goes on filling afterwards.
  const joined = Promise.withResolvers<void>();
  const topic = new phone.app.LiveTopic(`call:${callId}`, {
    listen: (channel) =>
      channel.on('broadcast', { event: 'signal' }, ({ payload }) => heard.push(payload)),
    onJoin: joined.resolve,
  });
  await joined.promise;
  return { heard, topic };
}

/**
 * The first person creates the group. The result is a complete request for `startGroupCall` and,
 * with a `callId` added, for `joinGroupCall`. `as const` keeps the call type a literal instead of
 * a plain string.
 */
async function groupOf(...everybody: [Person, ...Person[]]) {
  const [asha, ...others] = everybody;
  const conversationId = await asha.startsGroup('Hikers', ...others);
  return { conversationId, groupName: 'Hikers', callType: 'voice' } as const;
}

/**
 * `toMatchObject` requires arrays of equal length, so `connected()` without names describes a
 * device that is alone in the call, and a surplus participant is a mismatch.
 */
const connected = (...names: string[]) => ({
  status: 'connected',
  participants: names.map((name) => ({ name, connection: 'connected' })),
});

test('a call still rings for a callee who comes online late, and missed calls appear in the history', async () => {
  const [asha, bela] = await people('asha', 'bela');
  bela.phone.kill();
  await rings(asha, bela);
  // The first call ends while the callee's app is dead, so it can reach the history only through
  // the catch-up after the restart. The second call is left ringing for the same catch-up to find.
  service(asha).endCall();
  await rings(asha, bela);
  await bela.restarts();
  bela.startsApp();
  await bela.seesCall({ status: 'ringing', peerName: 'asha' });
  await asha.seesCall({ remoteRinging: true });
  // Exactly one entry: the first call. The second one still rings and must not be logged yet.
  await hasLogged(bela, 'missed');
});

test("after the caller's app was killed in a call, the caller can call again at once", async () => {
  const [asha, bela] = await people('asha', 'bela');
  // The killed app leaves a ringing call behind in the first round and a connected one in the
  // second.
  for (const call of [rings, talk]) {
    await call(asha, bela);
    await asha.restarts();
    asha.startsApp();
    // Matching the new id matters. As long as the callee's service still held the old call, it
    // would turn this one down as busy.
    await bela.seesCall({ id: await rings(asha, bela), status: 'ringing' });
    // Leaves the caller idle for the next round, since `startCall` throws while another call is
    // current.
    service(asha).endCall();
    await bela.seesCall({ status: 'missed' });
  }
});

test('an offer is sent again if the caller was offline when it was first sent', async () => {
  const [asha, bela] = await people('asha', 'bela');
  await rings(asha, bela);
  await asha.seesCall({ remoteRinging: true });
  asha.phone.setNetwork(offline);
  await service(bela).acceptCall();
  // Shows that the callee accepted and began connecting while the caller was still offline, before
  // the network returns.
  await bela.seesCall({ participants: [{ connection: 'connecting' }] });
  asha.phone.setNetwork(online);
  for (const one of [asha, bela]) await one.seesCall({ status: 'connected' });
});

test("an accepted call connects even if the server's response is lost", async () => {
  const [asha, bela] = await people('asha', 'bela');
  await rings(asha, bela);
  await asha.seesCall({ remoteRinging: true });
  // The request is sent first and takes effect on the server. Only then is the answer to
  // `answer_call` lost, so the app sees a failure for something that succeeded.
  bela.phone.setNetwork(async (send) => {
    const answer = await send();
    return answer.url.includes('answer_call') ? losesAnswers(async () => answer) : answer;
  });
  await service(bela).acceptCall();
  for (const one of [asha, bela]) await one.seesCall({ status: 'connected' });
});

test('signing out ends the call for both people and adds it to the history', async () => {
  const [asha, bela] = await people('asha', 'bela');
  await talk(asha, bela);
  // A finished call is shown only for a moment, so watch for it while signing out.
  await Promise.all([asha.account.logout(), bela.seesCall({ endReason: 'remote_hangup' })]);
  // `stop` removes the call from the store itself, without the delay that otherwise keeps a
  // finished call visible.
  expect(asha.call).toBeNull();
  await asha.account.login(asha.email, asha.password);
  await hasLogged(asha, 'outgoing');
});

// An offset of more than a day in either direction shifts the date as well as the hour. 25 hours
// are 90,000,000 ms, far beyond the 10,000 ms tolerated below.
test.each([25, -25])(
  "if the device's clock is %i hours off, the history still has the right time and length of a call",
  async (hours) => {
    const [asha, bela] = await people('asha', 'bela');
    asha.phone.clockAheadMs = hours * 3_600_000;
    await talk(asha, bela);
    service(asha).endCall();
    await hasLogged(asha, 'outgoing');
    const [entry] = await asha.phone.app.databaseService.getCallLogs();
    expect(Math.abs(Date.parse(entry?.createdAt ?? '') - Date.now())).toBeLessThan(10_000);
    expect(entry?.duration).toBeLessThan(10);
  },
);

test('blocking a person ends a ringing or connected call with them, whoever started it', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const { conversationRepository } = bela.phone.app;
  await rings(asha, bela);
  await bela.seesCall({ status: 'ringing' });
  await conversationRepository.blockUser(asha.id);
  for (const one of [asha, bela]) await one.seesCall({ endReason: 'no_answer' });

  await conversationRepository.unblockUser(asha.id);
  // The roles are swapped: the person who blocks was the callee before and is the caller now. The
  // unblocking above comes first so that the two can call each other again.
  await talk(bela, asha);
  await conversationRepository.blockUser(asha.id);
  for (const one of [asha, bela]) await one.seesCall({ endReason: 'remote_hangup' });
});

test('a call continues during a backup, a restore and a transfer, and the daily backup waits for its end', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const { app } = asha.phone;
  await remembers(asha, await asha.startsChat(bela), 1500);
  const recoveryKey = app.generateRecoveryKey(await app.getSodium());
  const tablet = await asha.takesTablet();
  const receiver = new tablet.phone.app.TransferReceiver();
  const code = parseQrPayload((await receiver.prepare()).qr) as ScannedCode<'transfer'>;

  // Sending and receiving are two halves of one transfer, so they have to run at the same time.
  // The call is set up while they and the backup are in progress.
  await Promise.all([
    app.backups.setupBackup(asha.id, { recoveryKey }),
    app.approveTransferAndSend(code),
    receiver.receive(),
    talk(bela, asha),
  ]);
  await app.backups.restoreBackup(asha.id, await app.downloadBackup(asha.id), { recoveryKey });
  expect(await countMessages(tablet)).toBe(1500);

  // A last backup in 1970 makes the daily one overdue. The value is also the marker: it is
  // unchanged if the backup was held back, and replaced once it has run.
  const lastBackupAt = new Date(0).toISOString();
  app.useBackupStore.getState().update(asha.id, { lastBackupAt });
  await app.maybeRunAutoBackup(asha.id);
  expect(app.backupStatus(asha.id)).toMatchObject({ lastBackupAt });
  for (const one of [asha, bela]) expect(one.call?.status).toBe('connected');
  service(asha).endCall();
  await app.maybeRunAutoBackup(asha.id);
  expect(app.backupStatus(asha.id)).not.toMatchObject({ lastBackupAt });
});

test("a group call stops ringing on a person's other devices once they have joined it", async () => {
  const [asha, bela] = await people('asha', 'bela');
  const [tablet, group] = [await bela.takesTablet(), await groupOf(asha, bela)];
  const callId = await service(asha).startGroupCall(group);
  // The tablet may not have received the invite yet. In that case the tap loads the call's row and
  // makes it ring, without accepting it.
  await service(tablet).handleNotificationResponse('open', { type: 'call', callId });
  await bela.seesCall({ status: 'ringing' });
  await service(bela).acceptCall();
  await tablet.seesCall({ endReason: 'answered_elsewhere' });
  // The tablet didn't take the call, but its person did on another device, so the entry must not
  // say "missed".
  await hasLogged(tablet, 'incoming');
});

test('a group call rings for a member who comes online late, but not again after they have declined it', async () => {
  const [asha, bela, chitra] = await people('asha', 'bela', 'chitra');
  bela.phone.kill();
  const id = await service(asha).startGroupCall(await groupOf(asha, bela));
  await bela.restarts();
  bela.startsApp();
  await bela.seesCall({ id, status: 'ringing' });
  service(bela).rejectCall();
  // The entry has to exist before the restart. The service's set of handled ids is lost with the
  // app, and after that only the logged call prevents another ring.
  await hasLogged(bela, 'missed');

  await bela.restarts();
  // Resolves once the restarted app has received an answer about the declined call. Without this
  // wait, the direct call could arrive before the check, and the test would prove nothing.
  const isRead = Promise.withResolvers<void>();
  bela.phone.setNetwork(async (send) => {
    const answer = await send();
    if (answer.url.includes(`call_sessions`) && answer.url.includes(id)) isRead.resolve();
    return answer;
  });
  bela.startsApp();
  await isRead.promise;
  // If the declined call rang again, Bela would be busy.
  const direct = await rings(chitra, bela);
  await bela.seesCall({ id: direct, status: 'ringing' });
});

test('"Answer" on the notification of one call does not accept another', async () => {
  const [asha, bela, chitra] = await people('asha', 'bela', 'chitra');
  const old = await rings(chitra, bela);
  await bela.seesCall({ id: old });
  service(chitra).endCall();
  await bela.seesCall({ status: 'missed' });
  const id = await rings(asha, bela);
  await bela.seesCall({ id });

  // The old id isn't the current call but is among the handled ones, so the service returns before
  // it reaches the step that accepts.
  await service(bela).handleNotificationResponse('answer', { type: 'call', callId: old });
  await asha.seesCall({ remoteRinging: true });
  expect(bela.call?.status).toBe('ringing');
});

test("forged and replayed signals on a call's topic are ignored, and other members cannot read signals", async () => {
  const warn = vi.spyOn(console, 'warn');
  const [asha, bela, mallory] = await people('asha', 'bela', 'mallory');
  const group = await groupOf(asha, bela, mallory);
  // Keeps this member's phone from ringing, so that she is on the topic only through the test's
  // own connection.
  await service(mallory).stop();
  const callId = await service(asha).startGroupCall(group);
  const { heard, topic } = await onTopic(mallory, callId);
  await asha.seesCall(connected());
  await service(bela).joinGroupCall({ ...group, callId });
  await asha.seesCall(connected('bela'));
  await bela.seesCall(connected('asha'));
  // Each recorded signal has exactly these six fields, so no session description or other content
  // travels beside them in readable form.
  for (const signal of heard) expect(Object.keys(signal).sort().join()).toBe('c,call,from,n,to,v');

  const call_id = callId;
  topic.broadcast('call.status', { call_id, status: 'ended' });
  for (const [action, who] of [
    ['left', asha],
    ['left', bela],
    ['joined', mallory],
  ] as const)
    topic.broadcast('call.participant', {
      call_id,
      action,
      user_id: who.id,
      device_id: deviceOf(who),
    });
  // A copy, because `heard` can grow while the signals are being sent again.
  const recorded = [...heard];
  for (const signal of recorded) topic.broadcast('signal', signal);
  // The same signal under two other senders: first a real device of a group member, which fails
  // authentication, then an id that belongs to no known device.
  topic.broadcast('signal', { ...recorded[0], from: deviceOf(mallory) });
  topic.broadcast('signal', { ...recorded[0], from: randomUUID() });
  expectWarnings(/rejected signal: Signal failed authentication/, /unknown or revoked/);

  // A correctly encrypted signal from a member who has not joined the call.
  const me = mallory.phone.app.requireSession();
  const nothing = () => {};
  topic.leave();
  // `onJoin` uses `engine`, so it must not run before the constructor has returned. `admitPeer`
  // accepts everybody, which leaves any refusal to the receiving side.
  const engine = new mallory.phone.app.CallEngine(callId, me, {
    onJoin: () => engine.send(deviceOf(asha), 'offer', { type: 'offer', sdp: 'v=0' }),
    admitPeer: async () => true,
    ...{
      onHint: nothing,
      onBye: nothing,
      onRinging: nothing,
      onChange: nothing,
      onPeerState: nothing,
    },
  });
  expectWarnings(/refused signalling from device/);
  // Waits until the signal has arrived and been refused. Otherwise the checks below could pass
  // before it had any chance to do harm.
  await expect.poll(() => warn).toHaveBeenCalledWith(expect.stringMatching(/refused/), me.deviceId);

  asha.phone.app.mediaControls.toggleMute();
  // The mute still gets through, and the single participant shows that the forged "left" and
  // "joined" messages changed nothing.
  await bela.seesCall({
    status: 'connected',
    participants: [{ audioMuted: true, connection: 'connected' }],
  });
  expect(asha.call).toMatchObject(connected('bela'));
});

test('the key of a logged-out device is refused, even if it was loaded before', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const { keyDirectory } = asha.phone.app;
  const deviceId = bela.account.deviceId ?? '';
  // Loads the key before the device is revoked, so the second lookup fails if it merely repeats
  // the earlier result.
  expect(await keyDirectory.getActiveKey(deviceId)).toMatchObject({ userId: bela.id });
  bela.phone.kill();
  const tablet = await bela.addsDevice();
  await tablet.app.supabase
    .from('devices')
    .update({ revoked_at: new Date().toISOString() })
    .eq('id', deviceId)
    .throwOnError();
  expect(await keyDirectory.getActiveKey(deviceId)).toBeNull();
});

test('members who rejoin after an app restart are connected again, and removed members are disconnected', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const group = await groupOf(asha, bela);
  const callId = await service(asha).startGroupCall(group);
  await asha.seesCall(connected());
  // The first round is a first join. The second is the rejoin, after an app that was killed
  // without leaving the call.
  for (const _ of [1, 2]) {
    await bela.restarts();
    bela.startsApp();
    await service(bela).joinGroupCall({ ...group, callId });
    await bela.seesCall(connected('asha'));
    await asha.seesCall(connected('bela'));
  }

  allowWarnings(/Unauthorized/);
  const removal = { p_conversation_id: group.conversationId, p_user_id: bela.id };
  await asha.phone.app.supabase.rpc('remove_group_member', removal).throwOnError();
  await asha.seesCall(connected());
  await bela.seesCall({ endReason: 'connection_lost' });
});

// The number is an index into the sorted `others`: 0 delays the device that rejoins, 1 the device
// that still dials it. The last column selects the answers to hold back.
test.each([
  ['she is slow to join', 0, 'turn-credentials'],
  ['the news of it is slow', 1, 'call_sessions'],
])(
  'a member who rejoins is connected to a device that still dials her killed app, even if %s',
  async (_, place, slowAnswer) => {
    allowWarnings(/refused signalling/);
    const [asha, ...others] = await people('asha', 'bela', 'bela');
    // If two offers cross, the offer of the device with the lower id counts.
    const [bela, chitra] = others.sort((a, b) => (deviceOf(a) < deviceOf(b) ? -1 : 1));
    const group = await groupOf(asha, bela, chitra);
    const callId = await service(asha).startGroupCall(group);
    const joins = (one: Person) => service(one).joinGroupCall({ ...group, callId });
    await asha.seesCall(connected());
    await joins(bela);
    await asha.seesCall(connected('bela'));
    await bela.restarts();
    bela.startsApp();
    await joins(chitra);
    await chitra.seesCall({
      participants: [{ connection: 'connected' }, { connection: 'connecting' }],
    });

    const arrives = Promise.withResolvers<void>();
    others[place]?.phone.setNetwork(async (send) => {
      const answer = await send();
      if (answer.url.includes(slowAnswer)) await arrives.promise;
      return answer;
    });
    // Not awaited, because the join may depend on an answer that is held back until `arrives`
    // resolves further down.
    void joins(bela);
    // Wait long enough for offers and answers to arrive, if there are any.
    for (let round = 0; round < 10; round++) {
      for (const one of others) one.phone.waits(2500);
      await sleep(50);
    }
    arrives.resolve();
    // A mute that reaches the other device must come from the restarted app, so it can't be
    // mistaken for leftover state of the killed one.
    bela.phone.app.mediaControls.toggleMute();
    await chitra.seesCall({ participants: [{}, { audioMuted: true }] });
    for (const one of others)
      await one.seesCall({ participants: Array(2).fill({ connection: 'connected' }) });
  },
);

test('if joining a group call succeeds only after the person has hung up, the device leaves again', async () => {
  const [asha, bela] = await people('asha', 'bela');
  // If the call rang here, `joinGroupCall` would accept the ringing call instead of going through
  // a new join.
  await service(bela).stop();
  const group = await groupOf(asha, bela);
  const callId = await service(asha).startGroupCall(group);
  await asha.seesCall(connected());
  bela.phone.setNetwork(async (send) => {
    const answer = await send();
    // The server has already carried out the join. The answer is held until the other side lists
    // the new participant, and the person hangs up before the app learns of the success.
    if (answer.url.includes('join_group_call')) {
      await asha.seesCall({ participants: [{ name: 'bela' }] });
      service(bela).endCall();
    }
    return answer;
  });
  await service(bela).joinGroupCall({ ...group, callId });
  await bela.seesCall({ status: 'ended' });
  await asha.seesCall(connected());
});

test('a ninth person sees that the call is full, but a second device of a participant can still join', async () => {
  const [asha, ...others] = await people('asha', ...Array<string>(8).fill('other'));
  for (const one of others) await service(one).stop();
  const group = await groupOf(asha, ...others);
  const callId = await service(asha).startGroupCall(group);
  await asha.seesCall(connected());
  // The first person and these seven fill the call with 8 people, so each of them sees 7 others.
  const [ninth, ...seven] = others as [Person, ...Person[]];
  await Promise.all(seven.map((one) => service(one).joinGroupCall({ ...group, callId })));
  for (const one of [asha, ...seven])
    await one.seesCall({ participants: Array(7).fill({ connection: 'connected' }) });

  // Resolves despite the refusal, since `joinGroupCall` reports a full call through the call's
  // `error` instead of throwing.
  await service(ninth).joinGroupCall({ ...group, callId });
  await ninth.seesCall({ error: 'This call is full. Group calls are limited to 8 people.' });

  const tablet = await asha.takesTablet();
  await service(tablet).joinGroupCall({ ...group, callId });
  // The limit counts people, not devices. The tablet is the ninth device and sees 8 others: the
  // seven members and its owner's first phone.
  await tablet.seesCall({ participants: Array(8).fill({ connection: 'connected' }) });
});
