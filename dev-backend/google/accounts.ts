import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Tokens } from '../tokens.ts';

type TokenKind = 'access' | 'refresh';

export interface DriveFile {
  id: string;
  name: string;
  size: number;
  modifiedTime: string;
}

export interface Mishap {
  /** All access tokens that were issued so far expire. */
  expires?: boolean;
  /** The person revokes the app's access. */
  revokes?: boolean;
  /** The new size limit of the Drive, in bytes. */
  quota?: number;
}

interface Account {
  /** The current round of each kind of token. Tokens of earlier rounds are invalid. */
  rounds: Record<TokenKind, number>;
  quota: number;
  files: DriveFile[];
}

const LIFE_S = { access: 3600, refresh: 180 * 24 * 3600 };

/** Each Google account has a folder with its data and the contents of its files. */
export class GoogleAccounts {
  readonly #tokens: Tokens;
  readonly #folder: string;

  constructor(tokens: Tokens, folder: string) {
    this.#tokens = tokens;
    this.#folder = folder;
  }

  /** Issues a token. At our own backend, it has only the rights of the public key. */
  issue(kind: TokenKind, email: string): string {
    const exp = Math.floor(Date.now() / 1000) + LIFE_S[kind];
    const round = this.read(email).rounds[kind];
    return this.#tokens.sign({ role: 'anon', exp, google: email, kind, round });
  }

  /** Returns the email address of the token's account, or null for an invalid token. */
  ownerOf(kind: TokenKind, token: string): string | null {
    try {
      const { google, ...claims } = this.#tokens.check(token);
      if (typeof google !== 'string' || claims.kind !== kind) return null;
      return claims.round === this.read(google).rounds[kind] ? google : null;
    } catch {
      // The token is forged or has expired.
      return null;
    }
  }

  suffer(email: string, { expires, revokes, quota }: Mishap): void {
    this.change(email, (account) => {
      if (expires || revokes) account.rounds.access++;
      if (revokes) account.rounds.refresh++;
      account.quota = quota ?? account.quota;
    });
  }

  read(email: string): Account {
    const file = this.placeOf(email, 'account.json');
    if (existsSync(file)) return JSON.parse(readFileSync(file, 'utf8'));
    return { rounds: { access: 0, refresh: 0 }, quota: 15 * 2 ** 30, files: [] };
  }

  change(email: string, change: (account: Account) => void): void {
    const account = this.read(email);
    change(account);
    const file = this.placeOf(email, 'account.json');
    mkdirSync(path.dirname(file), { recursive: true });
    writeFileSync(file, JSON.stringify(account));
  }

  placeOf(email: string, name: string): string {
    return path.join(this.#folder, createHash('sha256').update(email).digest('hex'), name);
  }
}
