/*
 * Runs calls between people in real browsers, and checks the sound and pictures that arrive as
 * well as the texts on the screen. Most tests first put two people in a chat, then start a call
 * and disturb it: a device is lost, the path is cut, or the other side is busy. Where a screen is
 * not needed, a person without a browser drives the app's call service directly. The helpers that
 * break devices and sockets read the page globals `connections` and `sockets`, so they have to run
 * inside the page.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { Device } from '../test/device.ts';
import { Person, people } from '../test/person.ts';
import { startTurnServer } from '../test/turnServer.ts';
import { PASSWORD } from './accountSteps.ts';
import { caller, gets, received, uses } from './caller.ts';
import { desktop, idOf, type Visitor } from './visitor.ts';

test('two people hear and see each other, even if both turn their cameras on at once, and share a screen', async () => {
  const both = await twoInAChat();
  const [asha, bela] = both;
  // Start listening before the call, because frames sent earlier are not collected.
  const said = await listenOnSocket(asha);
  // The second click must not start another call.
  await asha.page.getByRole('button', { name: 'Voice call' }).dblclick();
  await asha.sees('Ringing…');
  await bela.sees('Incoming voice call');
  await bela.presses('Accept');
  await Promise.all(both.map((one) => gets(one, ['sound'])));

  // Both presses overlap, so the two sides can change the same connection at the same moment.
  await Promise.all(both.map((one) => uses(one, 'Turn camera on')));
  await Promise.all(both.map((one) => gets(one, ['sound', 'frames'])));
  // The two pictures are Asha's own camera and Bela's. Once Bela's camera is lost further down,
  // one is left.
  await expect.poll(() => picturesPlaying(asha)).toBe(2);
  await asha.page.evaluate(losesDevice, 'audio');
  // Check twice, because the first sound may still be from the lost microphone.
  for (const _ of [1, 2]) await gets(bela, ['sound']);
  // The shared screen is 16:9 (16 / 9 = 1.78) and the camera 4:3 (4 / 3 = 1.33), so the shape
  // tells which one arrives. The expected array has one entry, so the screen must take the place
  // of the camera and not come as a second picture.
  await uses(bela, 'Share screen');
  await expect.poll(() => received(asha)).toMatchObject([{ shape: '1.78' }]);
  await uses(bela, 'Stop sharing');
  await expect.poll(() => received(asha)).toMatchObject([{ shape: '1.33' }]);
  // A lost microphone is replaced without a press, but after losing the camera Bela is offered the
  // button to turn it on again.
  await bela.page.evaluate(losesDevice, 'video');
  await bela.sees('Turn camera on');
  await expect.poll(() => picturesPlaying(asha)).toBe(1);

  await uses(asha, 'Minimise call');
  await asha.writes('Still here');
  // During a call, this button leads back to the minimised call. Otherwise "End call" could not be
  // pressed next.
  await asha.presses('Voice call');
  await Promise.all([bela.sees('Call ended'), uses(asha, 'End call')]);
  await bela.sees('Still here');
  // This proves that the listener caught the call's signals. Without it, the next check would also
  // pass on an empty list. That check looks for the plain text of session descriptions and ICE
  // candidates, which must not be readable in the frames.
  expect(said.join()).toContain('signal');
  expect(said.join()).not.toMatch(/v=0|ice-ufrag|candidate/);

  await bela.presses('Calls');
  await bela.sees('asha, Incoming voice call');
  await bela.presses('Video');
  await asha.sees('Incoming video call');
  await asha.presses('Accept');
  await Promise.all(both.map((one) => gets(one, ['sound', 'frames'])));
  await uses(bela, 'End call');
  await bela.sees('asha, Outgoing video call');
  for (const one of both) await expect.poll(() => received(one)).toEqual([]);
});

test('in a video call, a person without a camera sees the other person, whoever starts the call', async () => {
  const both = await twoInAChat();
  const [asha, bela] = both;
  await bela.page.evaluate(() => {
    const { getUserMedia } = MediaDevices.prototype;
    // Only requests that include video fail, so Bela's microphone still works. The original
    // function needs `this` to be the real MediaDevices object, hence `call`.
    MediaDevices.prototype.getUserMedia = function (wanted) {
      if (wanted?.video) return Promise.reject(new DOMException('No camera', 'NotFoundError'));
      return getUserMedia.call(this, wanted);
    };
  });
  // Asha starts the first call and Bela the second. In both rounds it is Bela, who has no camera,
  // who must get sound and frames.
  for (const [from, to] of [both, both.toReversed()] as (typeof both)[]) {
    await from.presses('Video call');
    await to.presses('Accept');
    await gets(bela, ['sound', 'frames']);
    await uses(asha, 'End call');
    // Both must be back in the chat before the next round presses "Video call".
    await Promise.all(both.map((one) => one.sees('Video call')));
  }
});

test('a call that is not connected shows the reason, and is listed in the call history', async () => {
  const [asha, [bela, chitra]] = await Promise.all([caller('asha'), people('bela', 'chitra')]);
  const ashaId = await idOf(asha, bela);
  // Starts a voice call through the app's service, without a browser. The chat must exist first,
  // because the call needs its id.
  const rings = async (from: Person, peerId: string) => {
    const conversationId = await from.startsChat({ id: peerId });
    await from.phone.app.callService.startCall({
      conversationId,
      peerId,
      peerName: '',
      callType: 'voice',
    });
  };
  // Waits for the reason first and then for the call screen to close. The reason is visible only
  // briefly, and the next call must not begin while the old screen is still open.
  const ends = async (text: string) => {
    await asha.sees(text);
    await asha.page.getByLabel('Minimise call').waitFor({ state: 'detached' });
  };
  const { callService } = bela.phone.app;

  await rings(bela, ashaId);
  // Wait for all at once, because the ended call is shown only for a moment.
  await Promise.all([
    bela.seesCall({ endReason: 'declined' }),
    ends('Declined'),
    asha.presses('Decline'),
  ]);

  await rings(bela, ashaId);
  await asha.sees('Incoming voice call');
  // Bela gives up before Asha answers, which makes it a missed call for Asha.
  callService.endCall();
  await ends('Missed call');

  // A second device signed in to Asha's account. Both devices ring, and accepting on one must stop
  // the other.
  const tablet = new Person('asha', new Device());
  await tablet.account.login(`${asha.username}@halu.test`, PASSWORD);
  tablet.startsApp();
  await rings(bela, ashaId);
  await asha.sees('Incoming voice call');
  await tablet.seesCall({ status: 'ringing' });
  // Not awaited, so that the wait for the short-lived text on Asha's screen starts at once.
  void tablet.phone.app.callService.acceptCall();
  await ends('Answered on another device');
  await bela.seesCall({ status: 'connected' });
  callService.endCall();

  await asha.presses('Calls');
  // Chitra's ringing call keeps Bela occupied, so Asha's call back gets "Busy". Bela rejects
  // Chitra afterwards to be free for the last call.
  await rings(chitra, bela.id);
  await bela.seesCall({ status: 'ringing' });
  await asha.presses('bela, Missed voice call');
  await ends('Busy');
  callService.rejectCall();

  await asha.presses('bela, Missed voice call');
  await asha.sees('Ringing…');
  bela.phone.waits(45_000);
  await ends('No answer');

  const rows = asha.page.getByRole('button', { name: /^bela, .* call$/ });
  // The second word of a label is the kind: "bela, Outgoing voice call" gives "Outgoing". The
  // newest call comes first, so the expected list reads backwards: no answer, busy, answered on
  // the tablet, missed, declined.
  const kinds = () => rows.evaluateAll((all) => all.map((row) => row.ariaLabel?.split(' ')[1]));
  await expect.poll(kinds).toEqual(['Outgoing', 'Outgoing', 'Incoming', 'Missed', 'Incoming']);
});

test('a call through the relay reconnects after losing both its path and the sockets', {
  timeout: 240_000,
}, async () => {
  const relay = await startTurnServer();
  onTestFinished(relay.close);
  const both = await twoInAChat();
  const [asha, bela] = both;
  // The port has to be in both pages before the call starts. `void` keeps `evaluate` from
  // returning the whole global object. The path "relay", expected below, proves that the call
  // doesn't run directly between the browsers.
  for (const { page } of both)
    await page.evaluate((relayPort) => void Object.assign(globalThis, { relayPort }), relay.port);
  await asha.presses('Voice call');
  await bela.presses('Accept');
  await Promise.all(both.map((one) => gets(one, ['sound'])));
  expect(await received(asha)).toMatchObject([{ path: 'relay' }]);

  relay.cutPaths();
  await sleep(2000);
  await Promise.all([
    ...both.map((one) => one.sees('Reconnecting…')),
    // Asha's socket is closed when the devices first try to reconnect.
    losesSocket(asha, 10_000),
    // Bela's socket stays open but is dead, as when a computer changes its network.
    bela.page.evaluate(() => {
      // The socket still counts as open, but sends nothing and hands no message to the app, so no
      // close event reveals the loss.
      for (const socket of sockets) Object.assign(socket, { send() {}, onmessage: null });
    }),
  ]);
  await asha.page.getByText('Reconnecting…').waitFor({ state: 'detached', timeout: 60_000 });
  await Promise.all(both.map((one) => gets(one, ['sound'])));
  // Going offline makes the browser log these errors. `splice` changes the visitor's own array,
  // whereas a new array would leave the old one as it was.
  for (const { errors } of both)
    errors.splice(0, Infinity, ...errors.filter((text) => !/ERR_INTERNET_DISCONNECTED/.test(text)));
});

/**
 * Any non-empty SOAK gives the large run. The time limit grows with the crowd: 120 seconds for 3
 * people, 320 for 8.
 */
const CROWD = process.env.SOAK ? 8 : 3;

test(`${CROWD} people join at once, and each has all others`, {
  timeout: CROWD * 40_000,
}, async () => {
  const [host] = await people('host');
  const everybody: Visitor[] = [];
  const ids: { id: string }[] = [];
  for (let place = 1; place <= CROWD; place++) {
    const one = await caller(`guest${place}`);
    ids.push({ id: await idOf(one, host) });
    everybody.push(one);
  }
  const group = await host.startsGroup('Hikers', ...ids);
  await host.opens(group);
  await host.sends(group, 'Call?');
  const [first, ...others] = everybody as [Visitor, ...Visitor[]];
  // Eight browsers with video are too much for one machine, so they only use sound.
  const hasPictures = CROWD <= 3;
  await first.opensChat('Hikers');
  await first.presses('Start group call');
  await first.presses(hasPictures ? 'Video' : 'Voice');
  for (const one of others) await one.sees('guest1 is calling the group…');
  // All others press "Join" together, so that connections between them are set up at the same
  // time. Each person must then receive from CROWD - 1 people, which is 2 in the small run.
  await Promise.all(others.map((one) => uses(one, 'Join')));
  for (const one of everybody)
    await gets(one, hasPictures ? ['sound', 'frames'] : ['sound'], CROWD - 1);
  // With eight people in the call, the host would be the ninth and must be refused.
  if (CROWD === 8) {
    const callId =
      (await host.phone.app.supabase.from('call_sessions').select('id').single()).data?.id ?? '';
    await host.phone.app.callService.joinGroupCall({
      callId,
      conversationId: group,
      groupName: '',
      callType: 'voice',
    });
    await host.seesCall({ error: expect.stringContaining('This call is full') });
  }

  // The first person stays behind, and must keep no sound or picture of those who left.
  for (const one of others) await uses(one, 'Leave call');
  await first.sees('Waiting for others to join…');
  expect(await received(first)).toEqual([]);
});

/**
 * Bela uses a large screen, where the first chat opens by itself, so she has the call buttons
 * without opening the chat.
 */
async function twoInAChat() {
  const both = await Promise.all([caller('asha'), caller('bela', desktop)]);
  const [asha, bela] = both;
  await asha.findsAndOpens(bela);
  await asha.writes('Hello');
  await bela.sees('Hello');
  return both;
}

const picturesPlaying = ({ page }: Visitor) =>
  page.$$eval(
    'video',
    (all) => all.filter((one) => one.getVideoPlaybackQuality().totalVideoFrames > 0).length,
  );

/** Ends the track of the microphone or the camera, as when a headset or a webcam is unplugged. */
function losesDevice(kind: string) {
  // A sender without a track has `null` here, and the check of the kind skips it.
  for (const { track } of connections.flatMap((connection) => connection.getSenders())) {
    if (track?.kind !== kind) continue;
    track.stop();
    // `stop()` fires no "ended" event, so it is dispatched by hand to let the app notice the loss.
    track.dispatchEvent(new Event('ended'));
  }
}

/** Collects all messages that the page sends and receives over WebSockets from now on. */
async function listenOnSocket({ page }: Visitor): Promise<string[]> {
  const said: string[] = [];
  const session = await page.context().newCDPSession(page);
  // Text frames (opcode 1) arrive as they are. The payload of other frames is base64, and is
  // decoded so that the search also covers binary messages.
  for (const event of ['Network.webSocketFrameSent', 'Network.webSocketFrameReceived'] as const)
    session.on(event, ({ response: { opcode, payloadData } }) =>
      said.push(opcode === 1 ? payloadData : atob(payloadData)),
    );
  await session.send('Network.enable');
  // The array keeps growing after it is returned, so read it at the end of the test.
  return said;
}

async function losesSocket({ page }: Visitor, ms: number) {
  // Go offline before closing the sockets. Otherwise the app could open new ones at once.
  await page.context().setOffline(true);
  await page.evaluate(() => {
    for (const socket of sockets) socket.close();
  });
  await sleep(ms);
  await page.context().setOffline(false);
}
