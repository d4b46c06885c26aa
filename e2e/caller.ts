import { expect } from 'vitest';
import { phone, type Visitor, visitor } from './visitor.ts';

declare global {
  var connections: RTCPeerConnection[];
  var sockets: Set<WebSocket>;
  /** If set, calls connect only through the relay on this port. */
  var relayPort: number | undefined;
}

/** A signed-up person with a camera and a microphone, whose connections a test can inspect. */
export async function caller(name: string, screen = phone): Promise<Visitor> {
  const person = await visitor(name, { ...screen, permissions: ['camera', 'microphone'] });
  await person.page.evaluate(watchConnections);
  await person.signsUp();
  return person;
}

function watchConnections() {
  globalThis.sockets = new Set();
  const { send } = WebSocket.prototype;
  WebSocket.prototype.send = function (data) {
    sockets.add(this);
    send.call(this, data);
  };

  // All pages share one camera, whose aspect ratio is set by the first request. Always request 4:3.
  const { getUserMedia } = MediaDevices.prototype;
  MediaDevices.prototype.getUserMedia = function ({ audio, video } = {}) {
    const shaped = video && { ...Object(video), aspectRatio: { exact: 4 / 3 } };
    return getUserMedia.call(this, { audio, video: shaped });
  };

  globalThis.connections = [];
  globalThis.RTCPeerConnection = class extends RTCPeerConnection {
    constructor({ iceServers = [], ...config }: RTCConfiguration = {}) {
      const { relayPort } = globalThis;
      const relays = iceServers.map((one) => ({ ...one, urls: `turn:127.0.0.1:${relayPort}` }));
      super(relayPort ? { iceServers: relays, iceTransportPolicy: 'relay' } : config);
      connections.push(this);
    }
  };
}

/** Sound and frames received so far over each open connection, and the connection's path. */
export const received = (person: Visitor) =>
  person.page.evaluate(() => {
    const open = connections.filter(({ signalingState }) => signalingState !== 'closed');
    return Promise.all(
      open.map(async (connection) => {
        const reports = await connection.getStats();
        const find = (type: string, kind?: string) =>
          [...reports.values()].find((report) => report.type === type && report.kind === kind);
        const pair = reports.get(find('transport')?.selectedCandidatePairId);
        return {
          sound: Number(find('inbound-rtp', 'audio')?.totalAudioEnergy ?? 0),
          frames: Number(find('inbound-rtp', 'video')?.framesDecoded ?? 0),
          shape: Number(
            find('inbound-rtp', 'video')?.frameWidth / find('inbound-rtp', 'video')?.frameHeight,
          ).toFixed(2),
          path: String(reports.get(pair?.localCandidateId)?.candidateType),
        };
      }),
    );
  });

/** Waits until more sound or frames have arrived from this number of other people. */
export async function gets(person: Visitor, kinds: ('sound' | 'frames')[], others = 1) {
  const before = await received(person);
  const grown = async () =>
    (await received(person)).filter((now, place) =>
      kinds.every((kind) => now[kind] > (before[place]?.[kind] ?? 0)),
    ).length;
  await expect
    .poll(grown, { message: `${person.name} gets ${kinds}`, timeout: others * 15_000 })
    .toBe(others);
}

/** Clicks a control of the call, even if the controls have faded out. */
export async function uses(person: Visitor, label: string) {
  await person.sees(label);
  await person.page.getByRole('button', { name: label, exact: true }).dispatchEvent('click');
}
