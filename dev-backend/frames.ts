/** One message on a realtime websocket. */
export interface Frame {
  joinRef: string | null;
  ref: string | null;
  topic: string;
  event: string;
  payload: Fields;
}

export type Fields = Record<string, unknown>;

/** The client chooses: 1.0.0 sends objects, 2.0.0 sends lists, and bytes for broadcasts. */
export type FrameVersion = '1.0.0' | '2.0.0';

export interface EncodedFrame {
  data: Buffer;
  binary: boolean;
}

const CLIENT_BROADCAST = 3;
const SERVER_BROADCAST = 4;
const HEADER_BYTES = 7;

export function encodeFrame(version: FrameVersion, frame: Frame): EncodedFrame {
  const { joinRef, ref, topic, event, payload } = frame;
  if (version === '1.0.0') return text({ join_ref: joinRef, ref, topic, event, payload });
  if (payload.payload instanceof Uint8Array)
    return { data: encodeBytes(topic, String(payload.event), payload.payload), binary: true };
  return text([joinRef, ref, topic, event, payload]);
}

/** Returns null for invalid data, because clients can send anything. */
export function decodeFrame(data: Buffer, isBinary: boolean): Frame | null {
  try {
    return isBinary ? decodeBroadcast(data) : decodeText(JSON.parse(data.toString()));
  } catch {
    return null;
  }
}

/** Returns the fields of an object. Any other value has none. */
export function fieldsOf(value: unknown): Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
    ? (value as Fields)
    : {};
}

const text = (content: unknown): EncodedFrame => ({
  data: Buffer.from(JSON.stringify(content)),
  binary: false,
});

function decodeText(content: unknown): Frame | null {
  const named = fieldsOf(content);
  const [joinRef, ref, topic, event, payload] = Array.isArray(content)
    ? content
    : [named.join_ref, named.ref, named.topic, named.event, named.payload];
  if (typeof topic !== 'string' || typeof event !== 'string') return null;
  const refs = { joinRef: textOrNull(joinRef), ref: textOrNull(ref) };
  return { ...refs, topic, event, payload: fieldsOf(payload) };
}

const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null);

/** Format: kind, five lengths, 1 for a JSON payload, the five texts, and the payload. */
function decodeBroadcast(data: Buffer): Frame | null {
  const [kind, ...lengths] = data.subarray(0, HEADER_BYTES - 1);
  const isJson = data[HEADER_BYTES - 1] === 1;
  let end = HEADER_BYTES;
  const [joinRef = '', ref = '', topic = '', event = ''] = lengths.map((length) => {
    const start = end;
    end += length;
    // The client writes one byte per character.
    return data.toString('latin1', start, end);
  });
  if (kind !== CLIENT_BROADCAST || end > data.length) return null;
  const content = data.subarray(end);
  const payload = isJson ? JSON.parse(content.toString()) : content;
  return {
    joinRef: joinRef || null,
    ref: ref || null,
    topic,
    event: 'broadcast',
    payload: { type: 'broadcast', event, payload },
  };
}

/** Format: kind, lengths of topic, event and metadata, 0 for bytes, the texts, and the payload. */
function encodeBytes(topic: string, event: string, payload: Uint8Array) {
  const texts = [topic, event].map((part) => Buffer.from(part, 'latin1'));
  const lengths = texts.map((part) => part.length);
  return Buffer.concat([Buffer.from([SERVER_BROADCAST, ...lengths, 0, 0]), ...texts, payload]);
}
