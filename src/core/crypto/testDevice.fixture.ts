import { openAccountDatabase } from '@/core/storage/accountDatabase';
import { SqliteRatchetStore } from '@/core/storage/sealedSessionStore';
import { getSodium } from '@/platform/crypto/sodium';
import {
  generateSigningKeyPair,
  generateX25519KeyPair,
  type KeyPair,
  signIdentityKey,
} from './identityKeys';
import type { MessageContext } from './messageEnvelope';
import { generateOneTimePreKeys, generateSignedPreKey, type PreKeyBundle } from './preKeys';
import { SessionManager, type SessionManagerOptions } from './sessionManager';

export interface Sent {
  context: MessageContext;
  envelope: string;
}

/** What other devices know about a device. */
interface Published {
  deviceId: string;
  identity: KeyPair;
  claimBundle(): PreKeyBundle;
}

export type TestDevice = Awaited<ReturnType<typeof testDevice>>;

/** The time on all devices. */
export const time = { now: 1_800_000_000_000 };

const devices = new Map<string, Published>();
let messages = 0;

/**
 * A device with its own store. Other devices find its published keys as if they were on a backend.
 */
export async function testDevice(name: string) {
  const sodium = await getSodium();
  const deviceId = `${name}-${devices.size}`;
  const identity = generateX25519KeyPair(sodium);
  const signing = generateSigningKeyPair(sodium);
  const signedPreKey = generateSignedPreKey(sodium, 1, signing.priv, time.now);
  const unclaimed = generateOneTimePreKeys(sodium, 1, 3, time.now);

  const database = await openAccountDatabase(deviceId);
  const storeKey = sodium.randombytes_buf(32);
  const store = new SqliteRatchetStore(
    sodium,
    async () => database,
    storeKey,
    () => time.now,
  );
  await store.write([
    { ns: 'spk', key: '1', value: signedPreKey },
    ...unclaimed.map((preKey) => ({ ns: 'opk', key: String(preKey.id), value: preKey })),
  ]);

  const events: unknown[][] = [];
  const pins = new Map<string, string>();
  const start = (usedStore: SessionManagerOptions['store'] = store) =>
    new SessionManager({
      sodium,
      local: { userId: name, deviceId, identity, signing },
      store: usedStore,
      directory: {
        async trusted(id) {
          const known = devices.get(id);
          return known
            ? { userId: '', identityKey: known.identity.pub, signingKey: pins.get(id) ?? null }
            : null;
        },
        async pinSigningKey(id, _, key) {
          pins.set(id, key);
        },
      },
      server: {
        claimBundles: async (ids) => ids.flatMap((id) => devices.get(id)?.claimBundle() ?? []),
      },
      renewIfRestored: async () => {},
      hooks: {
        log: (...event) => events.push(['log', ...event]),
        onSessionBroken: (...event) => events.push(['broken', ...event]),
        onPreKeysConsumed: () => events.push(['prekeys consumed']),
      },
      now: () => time.now,
    });

  const device = {
    deviceId,
    identity,
    pins,
    store,
    database,
    /** Calls of the engine's hooks. */
    events,
    manager: start(),

    /** Restarts the engine, as after a restart of the app. The store can be replaced. */
    restart(usedStore?: SessionManagerOptions['store']) {
      device.manager = start(usedStore);
    },

    claimBundle(): PreKeyBundle {
      const oneTimePreKey = unclaimed.shift();
      return {
        deviceId,
        userId: name,
        identityKey: identity.pub,
        signingKey: signing.pub,
        identitySignature: signIdentityKey(sodium, identity.pub, signing.priv),
        signedPreKeyId: 1,
        signedPreKey: signedPreKey.pub,
        signedPreKeySignature: signedPreKey.signature,
        oneTimePreKeyId: oneTimePreKey?.id ?? null,
        oneTimePreKey: oneTimePreKey?.pub ?? null,
      };
    },

    async sends(text: string, ...recipients: Omit<Published, 'claimBundle'>[]): Promise<Sent> {
      const context = {
        conversationId: 'chat',
        messageId: `message-${++messages}`,
        senderDeviceId: deviceId,
      };
      const targets = recipients.map((to) => ({
        deviceId: to.deviceId,
        publicKey: to.identity.pub,
      }));
      return { context, envelope: await device.manager.encrypt(context, text, targets) };
    },

    reads({ context, envelope }: Sent, options?: { retry: boolean }): Promise<string> {
      const sender = devices.get(context.senderDeviceId);
      return device.manager.decrypt(context, envelope, sender?.identity.pub ?? '', options);
    },
  };
  devices.set(deviceId, device);
  return device;
}
