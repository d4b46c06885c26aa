/*
 * Checks each request against a table of field formats and runs its action, which ends in calls of
 * database procedures. The new device is not signed in yet, so create, poll and cancel use the
 * server's rights, and a claim key, which the database sees only as a hash, proves that the device
 * owns the link. Inspect and approve run with the rights of the person who asks. After the
 * approval a poll makes the sign-in token, stores it encrypted, and returns it.
 */
import {
  accountAdmin,
  asCaller,
  asServer,
  passOn,
  refuse,
  type Settings,
} from '../_shared/backend.ts';
import type { Answer } from '../_shared/schema.ts';
import { openToken, sealToken, sha256 } from './claimKey.ts';

const ID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;
const KEY = /^[\w-]{43}$/;
/**
 * Lower case only: sha256() hashes the digits as text, so the same key in upper case would have
 * another hash.
 */
const HEX = /^[0-9a-f]{64}$/;
const LABEL = /^[^\p{Cc}]{0,64}$/u;

/** The fields of each action, with their formats. */
const FIELDS = {
  create: { secretHash: HEX, publicKey: KEY, deviceLabel: LABEL },
  poll: { linkId: ID, claimKey: HEX },
  cancel: { linkId: ID, claimKey: HEX },
  inspect: { linkId: ID },
  approve: { linkId: ID, publicKey: KEY, deviceId: ID, senderPublicKey: KEY },
};

type Action = keyof typeof FIELDS;
type Wish<One extends Action> = Record<keyof (typeof FIELDS)[One], string>;

/** Error code of the database when no link was found that could be approved. */
const NO_SUCH_CODE = 'P0002';

/** Signs a new device in after a device of the account has approved it. */
export async function handle(request: Request, settings: Settings): Promise<Response> {
  const wish = Object(await request.json().catch(() => null));
  const action: Action = wish.action;
  // `in` would also find inherited names such as `toString`, so only own keys count.
  if (!Object.hasOwn(FIELDS, action)) return refuse(400, 'There is no such action.');
  // Makes the type Wish true, which the actions rely on. Fields that are not in the table are
  // ignored.
  for (const [name, form] of Object.entries(FIELDS[action]))
    if (typeof wish[name] !== 'string' || !form.test(wish[name]))
      return refuse(400, `"${name}" is missing or malformed.`);
  return { create, poll, cancel, inspect, approve }[action](wish, settings, request);
}

async function create(wish: Wish<'create'>, settings: Settings, { headers }: Request) {
  // The gateway sets the first header itself. In the second, only the last address is the
  // gateway's, because callers can put anything before it.
  const address =
    headers.get('cf-connecting-ip') ?? headers.get('x-forwarded-for')?.split(',').at(-1) ?? '';
  const { data, error, status } = await asServer(settings)
    .rpc('create_device_link', {
      p_claim_hash: wish.secretHash,
      p_public_key: wish.publicKey,
      p_label: wish.deviceLabel,
      p_asked_from: await sha256(address),
    })
    .single();
  if (error) return passOn({ error, status });
  // With the server's time the device can work out how long the code is valid even if its own
  // clock is wrong.
  return Response.json({ linkId: data.id, expiresAt: data.expires_at, now: new Date() });
}

/** An expired code is not an error, because after an error the app asks for the same code again. */
async function poll({ linkId, claimKey }: Wish<'poll'>, settings: Settings) {
  const server = asServer(settings);
  const { data, error } = await server.rpc('claim_device_link', {
    p_id: linkId,
    p_claim_hash: await sha256(claimKey),
  });
  const claim: Answer<'claim_device_link'> | null = data;
  if (error || !claim || claim.status === 'busy') return askAgain();
  // A token that was made earlier is returned again, so a device that lost the response can still
  // sign in.
  if (claim.status === 'made') return approved(await openToken(claimKey, claim.sealed_token));
  if (claim.status !== 'make') return Response.json({ status: claim.status });

  const admin = accountAdmin(settings);
  const email = (await admin.getUserById(claim.user_id)).data.user?.email;
  const link = email ? await admin.generateLink({ type: 'magiclink', email }) : null;
  const token = link?.data.properties?.hashed_token;
  // Admin calls report failures in their result, so a missing user, email or token all end up
  // here.
  if (!token) return askAgain();
  const kept = await server.rpc('keep_link_token', {
    p_id: linkId,
    p_sealed_token: await sealToken(claimKey, token),
  });
  // The link may have been ended since the claim. The token is then not kept, and the device must
  // not get it.
  return kept.data ? approved(token) : askAgain();
}

const approved = (tokenHash: string) => Response.json({ status: 'approved', tokenHash });
const askAgain = () => refuse(503, 'Sign-in did not complete');

async function cancel({ linkId, claimKey }: Wish<'cancel'>, settings: Settings) {
  const { error, status } = await asServer(settings).rpc('cancel_device_link', {
    p_id: linkId,
    p_claim_hash: await sha256(claimKey),
  });
  return error ? passOn({ error, status }) : Response.json({});
}

async function inspect({ linkId }: Wish<'inspect'>, settings: Settings, request: Request) {
  const { data, error, status } = await asCaller(request, settings).rpc('inspect_device_link', {
    p_id: linkId,
  });
  if (error) return passOn({ error, status });
  // No row means that there is no link the caller may inspect, for example because it is already
  // approved.
  const [link] = data;
  return link
    ? Response.json({ deviceLabel: link.device_label })
    : refuse(404, 'This code has expired.');
}

async function approve(wish: Wish<'approve'>, settings: Settings, request: Request) {
  const { error, status } = await asCaller(request, settings).rpc('approve_device_link', {
    p_id: wish.linkId,
    p_public_key: wish.publicKey,
    p_device_id: wish.deviceId,
    p_sender_public_key: wish.senderPublicKey,
  });
  if (!error) return Response.json({});
  return passOn({ error, status: error.code === NO_SUCH_CODE ? 404 : status });
}
