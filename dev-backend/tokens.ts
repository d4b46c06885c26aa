import { createHmac, timingSafeEqual } from 'node:crypto';
import type { IncomingHttpHeaders } from 'node:http';
import type { Claims } from './database.ts';
import { Refusal } from './http.ts';

/** The public key is fixed, so that one web build fits every data folder. It grants no rights. */
export const PUBLIC_KEY = 'sb_publishable_local';

const HEADER = encode({ alg: 'HS256', typ: 'JWT' });

/** Signs and checks access tokens with the secret of one data folder. */
export class Tokens {
  /** The key of the serverless functions, which has all rights. */
  readonly secretKey: string;
  #secret: Buffer;

  constructor(secret: Buffer) {
    this.#secret = secret;
    this.secretKey = `sb_secret_${this.#signature('secret key').toString('base64url')}`;
  }

  sign(claims: Claims): string {
    const content = `${HEADER}.${encode(claims)}`;
    return `${content}.${this.#signature(content).toString('base64url')}`;
  }

  /** Returns the claims of a valid token. The public key alone belongs to a signed-out caller. */
  check(token: string): Claims {
    if (token === PUBLIC_KEY) return { role: 'anon' };
    if (token === this.secretKey) return { role: 'service_role' };
    const [header, body, signature] = token.split('.');
    const given = Buffer.from(signature ?? '', 'base64url');
    const right = this.#signature(`${header}.${body}`);
    if (!body || given.length !== right.length || !timingSafeEqual(given, right))
      throw new Refusal(401, 'bad_jwt', 'The access token is not valid.');
    const claims: Claims = JSON.parse(Buffer.from(body, 'base64url').toString());
    if (claims.exp !== undefined && claims.exp * 1000 <= Date.now())
      throw new Refusal(401, 'expired_jwt', 'JWT expired');
    return claims;
  }

  /** Returns the caller of a request, from its bearer token or otherwise its API key. */
  caller(headers: IncomingHttpHeaders): Claims {
    const bearer = headers.authorization?.match(/^Bearer (.+)$/i)?.[1];
    const key = headers.apikey;
    const token = bearer ?? (typeof key === 'string' ? key : '');
    if (!token) throw new Refusal(401, 'no_key', 'No API key found in request');
    if (token === this.secretKey && token !== key)
      throw new Refusal(401, 'bad_jwt', 'A secret key is no access token: send it as "apikey".');
    return this.check(token);
  }

  #signature(content: string) {
    return createHmac('sha256', this.#secret).update(content).digest();
  }
}

function encode(value: unknown) {
  return Buffer.from(JSON.stringify(value)).toString('base64url');
}
