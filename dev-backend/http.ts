import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';

/** A request to one of the backend's services. */
export interface Call {
  method: string;
  /** The path after the service's prefix, decoded and without a leading slash. */
  path: string;
  query: URLSearchParams;
  headers: IncomingMessage['headers'];
  /** The address under which the caller reaches this server, such as http://localhost:8000. */
  origin: string;
  request: IncomingMessage;
}

export interface Answer {
  status: number;
  headers?: OutgoingHttpHeaders;
  body?: string | Uint8Array | Readable;
}

export type Service = (call: Call) => Promise<Answer>;

/** A refused request, with its HTTP status. Each service formats the response in its own way. */
export class Refusal extends Error {
  readonly status: number;
  readonly code: string;

  constructor(status: number, code: string, message: string) {
    super(message);
    this.status = status;
    this.code = code;
  }
}

const JSON_LIMIT_BYTES = 10 * 1024 * 1024;

/** Whether the host is "localhost", a subdomain of it, or 127.0.0.1, with or without a port. */
export const isThisMachine = (host: string): boolean =>
  /^(localhost|127\.0\.0\.1|([\w-]+\.)+localhost)(:\d+)?$/.test(host);

export const json = (status: number, value: unknown, headers?: OutgoingHttpHeaders): Answer => ({
  status,
  headers: { 'content-type': 'application/json; charset=utf-8', ...headers },
  body: JSON.stringify(value),
});

/**
 * Returns the body in pieces, as they arrive. The connection stays open if reading stops early, so
 * that the server can still respond.
 */
export const readPieces = (call: Call): AsyncIterable<Buffer> =>
  call.request.iterator({ destroyOnReturn: false });

export async function readBytes(
  call: Call,
  limit = JSON_LIMIT_BYTES,
): Promise<Buffer<ArrayBuffer>> {
  const tooLarge = () => new Refusal(413, 'too_large', `The body is larger than ${limit} bytes.`);
  if (Number(call.headers['content-length']) > limit) throw tooLarge();
  const parts: Buffer[] = [];
  let length = 0;
  for await (const part of readPieces(call)) {
    length += part.length;
    if (length > limit) throw tooLarge();
    parts.push(part);
  }
  return Buffer.concat(parts);
}

/** Returns the body as JSON, and an empty body as an empty object. */
export async function readJson(call: Call): Promise<unknown> {
  const text = (await readBytes(call)).toString();
  if (!text) return {};
  try {
    return JSON.parse(text);
  } catch {
    throw new Refusal(400, 'bad_json', 'The body is not valid JSON.');
  }
}

export async function send(response: ServerResponse, { status, headers, body }: Answer) {
  if (body instanceof Readable) {
    response.writeHead(status, headers);
    await pipeline(body, response);
    return;
  }
  const length = body === undefined ? 0 : Buffer.byteLength(body);
  response.writeHead(status, status === 204 ? headers : { 'content-length': length, ...headers });
  response.end(body);
}
