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
  /** The access tokens given so far are too old. */
  expires?: boolean;
  /** The person takes the app's access away. */
  revokes?: boolean;
  /** How many bytes the Drive holds at most. */
  quota?: number;
}

interface Account {
  /** Tokens of an earlier round no longer count. */
  rounds: Record<TokenKind, number>;
  quota: number;
  files: DriveFile[];
}

const LIFE_S = { access: 3600, refresh: 180 * 24 * 3600 };

/** Each Google account has a folder: what is known of it, and the contents of its files. */
export class GoogleAccounts {
  readonly #tokens: Tokens;
  readonly #folder: string;

  constructor(tokens: Tokens, folder: string) {
    this.#tokens = tokens;
    this.#folder = folder;
  }

  /** As a sign-in, such a token is worth no more than the public key. */
  issue(kind: TokenKind, email: string): string {
    const exp = Math.floor(Date.now() / 1000) + LIFE_S[kind];
    const round = this.read(email).rounds[kind];
    return this.#tokens.sign({ role: 'anon', exp, google: email, kind, round });
  }

  /** Null for a token that does not count. */
  ownerOf(kind: TokenKind, token: string): string | null {
    try {
      const { google, ...claims } = this.#tokens.check(token);
      if (typeof google !== 'string' || claims.kind !== kind) return null;
      return claims.round === this.read(google).rounds[kind] ? google : null;
    } catch {
      // Forged or too old.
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
