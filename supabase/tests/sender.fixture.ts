import { randomUUID } from 'node:crypto';
import { expect } from 'vitest';
import type { Claims } from '../../dev-backend/database.ts';
import type { Rights } from '../../dev-backend/realtimeTopics.ts';
import type { Caller, OwnBackend } from '../../test/backend.ts';

/** A person with a device, who can write messages. */
export class Sender {
  readonly client: Caller;
  readonly deviceId: string;

  constructor(client: Caller, deviceId: string) {
    this.client = client;
    this.deviceId = deviceId;
  }

  get id() {
    return this.client.id;
  }

  /** The claims in the person's access token. */
  get claims(): Claims {
    const { id, sessionId } = this.client;
    return { role: 'authenticated', sub: id, session_id: sessionId };
  }

  /** Calls a procedure and returns its result, or fails with its error. */
  async call(procedure: string, parameters: object = {}) {
    return (await this.client.rpc(procedure, parameters).throwOnError()).data;
  }

  startsChat(other: { id: string }): Promise<string> {
    return this.call('create_direct_conversation', { p_other_user_id: other.id });
  }

  startsGroup(...others: { id: string }[]): Promise<string> {
    const p_member_ids = others.map(({ id }) => id);
    return this.call('create_group_conversation', { p_name: ' Hikers ', p_member_ids });
  }

  async writes(conversation: string, fields: object = {}): Promise<Written> {
    const message = this.message(conversation, fields);
    return { id: message.p_id, created_at: await this.call('send_message', message) };
  }

  /** The parameters of "send_message". */
  message(conversation: string, fields: object = {}) {
    const named = Object.entries(fields).map(([name, value]) => [`p_${name}`, value]);
    return {
      p_id: randomUUID(),
      p_conversation_id: conversation,
      p_sender_device_id: this.deviceId,
      p_ciphertext: 'sealed',
      p_message_type: 'text',
      ...Object.fromEntries(named),
    };
  }

  /** The messages of a conversation, oldest first. */
  async reads(conversation: string): Promise<string[]> {
    const { data } = await this.client
      .from('messages')
      .select('ciphertext')
      .eq('conversation_id', conversation)
      .order('created_at')
      .throwOnError();
    return data.map(({ ciphertext }) => ciphertext);
  }

  /** Listens to a private topic. Events that arrive later are added to the returned list. */
  async hears(topic: string): Promise<Heard[]> {
    const heard: Heard[] = [];
    await this.client.realtime.setAuth();
    const channel = this.client.channel(topic, { config: { private: true } });
    channel.on('broadcast', { event: '*' }, ({ event, payload: { announcement, ...said } }) => {
      heard.push([event, said]);
    });
    await new Promise<void>((resolve, reject) =>
      channel.subscribe((_, error) => (error ? reject(error) : resolve())),
    );
    return heard;
  }
}

export type Heard = [event: string, payload: unknown];

export interface Written {
  id: string;
  created_at: string;
}

/** Creates several people with one device each. */
export function senders<Names extends string[]>(backend: OwnBackend, ...names: Names) {
  return Promise.all(names.map((name) => sender(backend, name))) as Promise<{
    [Place in keyof Names]: Sender;
  }>;
}

async function sender(backend: OwnBackend, name: string) {
  const client = await backend.signedIn(name);
  const { data } = await client
    .from('devices')
    .insert({ identity_public_key: key('k') })
    .select('id')
    .single()
    .throwOnError();
  return new Sender(client, data.id);
}

export const key = (letter: string, length = 43) => letter.repeat(length);

/**
 * Publishes the keys that others need to write to a device. Returns the number of its unclaimed
 * one-time prekeys.
 */
export async function publish(owner: Caller, device: string, prekeys: number): Promise<number> {
  await owner
    .rpc('publish_device_signing_key', {
      p_device_id: device,
      p_signing_key: key('s'),
      p_identity_signature: key('i', 86),
    })
    .throwOnError();
  const { data } = await owner
    .rpc('upload_prekeys', {
      p_device_id: device,
      p_signed_prekey: { id: 7, public_key: key('p'), signature: key('g', 86) },
      p_one_time_prekeys: Array.from({ length: prekeys }, (_, id) => ({
        id,
        public_key: key('o'),
      })),
    })
    .throwOnError();
  return data;
}

/** Creates people without a device, for full groups. */
export function crowd(backend: OwnBackend, size: number) {
  return backend.database.asOwner((query) =>
    query<{ id: string }>(
      `insert into auth.users (email)
       select gen_random_uuid() || '@test.invalid' from generate_series(1, $1) returning id`,
      [size],
    ),
  );
}

/** What a person may do on a private topic. The realtime service checks the same when they join. */
export async function rightsOn(backend: OwnBackend, { claims }: Sender, topic: string) {
  const [rights] = await backend.database.asOwner((query) =>
    query<Rights>('select * from realtime.rights($1, $2)', [claims, topic]),
  );
  return rights as Rights;
}

/**
 * How many blocks the database reads for a person's query. Unlike the time that the query takes,
 * this does not depend on the machine.
 */
export function blocksFor(backend: OwnBackend, { claims }: Sender, question: string) {
  return backend.database.asCaller(claims, async (query) => {
    const counts: number[] = [];
    // The first runs also read the catalogue.
    for (let turn = 0; turn < 10; turn++) {
      const [answer] = await query<{ 'QUERY PLAN': { Plan: Record<string, number> }[] }>(
        `explain (analyze, buffers, format json) ${question}`,
      );
      counts.push(Number(answer?.['QUERY PLAN'][0]?.Plan['Shared Hit Blocks']));
    }
    return Math.min(...counts);
  });
}

/** Waits until this many statements are waiting for locks. */
export async function untilWaiting(backend: OwnBackend, count: number) {
  const waiting = () =>
    backend.database.asOwner((query) =>
      query(`select from pg_locks join pg_stat_activity using (pid)
             where not granted and datname = current_database()`),
    );
  await expect.poll(waiting, { interval: 5 }).toHaveLength(count);
}

/** Runs a scheduled job now. */
export async function runJob(backend: OwnBackend, name: string) {
  await backend.database.asOwner(async (query) => {
    const jobs = await query<{ command: string }>(
      'select command from cron.job where jobname = $1',
      [name],
    );
    for (const { command } of jobs) await query(command);
  });
}
