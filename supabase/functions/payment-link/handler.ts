import { findCaller, refuse, type Settings } from '../_shared/backend.ts';

/** The fields that are used of the gateway's record of a link. */
interface Link {
  id: string;
  short_url: string;
  status: string;
  notes: { maker?: string } | null;
}

const GATEWAY = 'https://api.razorpay.com';
const GATEWAY_LIMIT_MS = 15_000;
const REFERENCE = /^HLU[A-Z\d]{17}$/;
/** Strict, because the id becomes part of a URL. */
const LINK_ID = /^plink_[A-Za-z\d]{1,58}$/;

/**
 * Creates payment links at the gateway, and checks whether they were paid. The money goes to the
 * owner of the keys, so only the accounts in PAYMENT_LINK_USER_IDS may create links.
 */
export async function handle(request: Request, settings: Settings): Promise<Response> {
  const wish = Object(await request.json().catch(() => null));
  const userId = await findCaller(request, settings);
  if (userId instanceof Response) return userId;

  const configured = Boolean(settings.PAYMENT_KEY_ID && settings.PAYMENT_KEY_SECRET);
  const makers = (settings.PAYMENT_LINK_USER_IDS ?? '').split(/[\s,]+/);
  const allowed = configured && makers.includes(userId);
  if (wish.action === 'status') return Response.json({ configured, allowed });
  if (!allowed) return refuse(403, 'Payment links aren’t available for your account.');
  if (wish.action === 'create') return create(wish, userId, settings);
  if (wish.action === 'check') return check(String(wish.linkId), userId, settings);
  return refuse(400, 'The action must be "status", "create" or "check".');
}

async function create(wish: Record<string, unknown>, maker: string, settings: Settings) {
  const { amountPaise: amount, description, reference } = wish;
  const isValid =
    Number.isInteger(amount) &&
    Number(amount) >= 100 &&
    Number(amount) <= 10_000_000 &&
    typeof description === 'string' &&
    description.length <= 80 &&
    typeof reference === 'string' &&
    REFERENCE.test(reference);
  if (!isValid) return refuse(400, 'Could not create the payment link');

  const link = await askGateway(settings, '', {
    amount,
    currency: 'INR',
    reference_id: reference,
    description: description || undefined,
    notes: { maker },
  });
  if (!link) return refuse(502, 'Could not create the payment link');
  return Response.json({ shortUrl: link.short_url, linkId: link.id });
}

async function check(linkId: string, userId: string, settings: Settings) {
  const link = LINK_ID.test(linkId) ? await askGateway(settings, `/${linkId}`) : null;
  // Somebody else's link gets the same response as one that doesn't exist.
  if (link?.notes?.maker !== userId) return refuse(404, 'Could not check the payment');
  return Response.json({ status: link.status });
}

/**
 * Returns null when the gateway refuses or doesn't respond. Its error message is only logged,
 * because it is meant for the operator.
 */
async function askGateway(settings: Settings, path: string, body?: object): Promise<Link | null> {
  const { PAYMENT_GATEWAY_URL, PAYMENT_KEY_ID, PAYMENT_KEY_SECRET } = settings;
  try {
    const answer = await fetch(`${PAYMENT_GATEWAY_URL || GATEWAY}/v1/payment_links${path}`, {
      method: body ? 'POST' : 'GET',
      headers: {
        authorization: `Basic ${btoa(`${PAYMENT_KEY_ID}:${PAYMENT_KEY_SECRET}`)}`,
        'content-type': 'application/json',
      },
      body: body && JSON.stringify(body),
      signal: AbortSignal.timeout(GATEWAY_LIMIT_MS),
    });
    const content = await answer.json();
    if (!answer.ok) throw new Error(`${answer.status} ${content.error?.description}`);
    return content;
  } catch (error) {
    console.warn('[payment-link] the gateway failed:', (error as Error).message);
    return null;
  }
}
