import { chromium, type Page } from 'playwright-core';
import { PUBLIC_KEY } from '../dev-backend/tokens.ts';
import { askService } from '../test/askService.ts';
import { type BenchRow, middle } from '../test/bench.ts';
import { uses } from './caller.ts';
import { phone, Visitor } from './visitor.ts';

const TURNS = 9;

declare global {
  /** Opens the camera and sends the offer of the bare connection. */
  var dial: () => Promise<void>;
  var hangUp: () => void;
}

/**
 * Measures one video call per turn. While it rings, two bare connections are made over its topic.
 */
export async function bench(): Promise<BenchRow[]> {
  const browser = await chromium.connect(await askService('browser'));
  const start = async (name: string) => {
    const permissions = ['camera', 'microphone'];
    const person = new Visitor(name, await browser.newContext({ ...phone, permissions }));
    await person.opensHalu();
    const request = person.page.waitForRequest(/rest\/v1\/devices/, { timeout: 60_000 });
    await person.signsUp();
    const token = (await request).headers().authorization?.replace('Bearer ', '') ?? '';
    return Object.assign(person, { token });
  };
  const [asha, bela] = [await start('asha'), await start('bela')];
  await bela.presses('New chat');
  await bela.fillsIn('Search by name or @username', asha.username);
  await bela.presses('Message asha');

  const [floors, times]: [number[], number[]] = [[], []];
  for (let turn = 0; turn < TURNS; turn++) {
    await bela.presses('Video call');
    await bela.sees('Ringing…');
    await asha.sees('Accept');
    const callId = asha.page.url().split('/').pop() ?? '';
    const connectBare = async () => {
      for (const { page, token } of [bela, asha])
        await page.evaluate(prepareBare, {
          callId,
          token,
          key: PUBLIC_KEY,
          isCaller: page === bela.page,
        });
      const ms = await untilFirstFrame(asha.page, 'bare');
      for (const { page } of [asha, bela]) await page.evaluate(() => hangUp());
      return ms;
    };
    // Don't measure the first connection, because it also has to start the camera and the sound.
    await connectBare();
    floors.push(await connectBare());

    times.push(await untilFirstFrame(asha.page, 'app'));
    await uses(asha, 'End call');
    for (const { page } of [asha, bela])
      await page.getByLabel('Minimise call').waitFor({ state: 'detached' });
  }
  const what = 'from accepting a call to the first frame, beside bare connections';
  return [{ what, aim: 2, floorMs: middle(floors), ms: middle(times) }];
}

const untilFirstFrame = (page: Page, how: 'bare' | 'app') =>
  page.evaluate(async (way) => {
    const begin = performance.now();
    if (way === 'bare') void dial();
    else document.querySelector<HTMLElement>('[aria-label="Accept"]')?.click();
    // Skip the mirrored video, which is the person's own camera.
    const isShown = (video: HTMLVideoElement) => !video.style.transform && video.readyState >= 2;
    while (![...document.querySelectorAll('video')].some(isShown))
      await new Promise((resolve) => setTimeout(resolve, 4));
    return performance.now() - begin;
  }, how);

/** As in the app, joins the topic and opens the caller's camera before the call is accepted. */
async function prepareBare(side: {
  callId: string;
  token: string;
  key: string;
  isCaller: boolean;
}) {
  const topic = `realtime:call:${side.callId}`;
  const socket = new WebSocket(
    `ws://${location.host}/realtime/v1/websocket?apikey=${side.key}&vsn=2.0.0`,
  );
  const push = (event: string, payload: object) =>
    socket.send(JSON.stringify(['1', '1', topic, event, payload]));
  const say = (payload: object) => push('broadcast', { type: 'broadcast', event: 'bare', payload });
  await new Promise((resolve) => socket.addEventListener('open', resolve));
  push('phx_join', { config: { private: true }, access_token: side.token });
  await new Promise((resolve) => socket.addEventListener('message', resolve));

  const video = Object.assign(document.createElement('video'), { autoplay: true, muted: true });
  let connection: RTCPeerConnection;
  let camera: MediaStream;
  const openCamera = async () => {
    camera = await navigator.mediaDevices.getUserMedia({ audio: true, video: true });
  };
  const connect = () => {
    connection = new RTCPeerConnection();
    connection.onicecandidate = ({ candidate }) => candidate && say({ candidate });
    connection.ontrack = ({ streams }) =>
      document.body.append(Object.assign(video, { srcObject: streams[0] }));
    for (const track of camera.getTracks()) connection.addTrack(track, camera);
  };
  const describe = async () => {
    await connection.setLocalDescription();
    say({ description: connection.localDescription });
  };
  socket.onmessage = async ({ data }) => {
    const { description, candidate } =
      (typeof data === 'string' && JSON.parse(data)[4].payload) || {};
    if (candidate) await connection.addIceCandidate(candidate);
    if (description?.type === 'offer') connect();
    if (description) await connection.setRemoteDescription(description);
    if (description?.type === 'offer') await describe();
  };
  if (side.isCaller) await openCamera();

  globalThis.dial = () => openCamera().then(connect).then(describe);
  globalThis.hangUp = () => {
    for (const track of camera.getTracks()) track.stop();
    for (const used of [connection, socket]) used.close();
    video.remove();
  };
}
