/** The data of cards, such as polls and payments, with the votes and answers of others. */
export type MessageExt =
  | { t: 'sticker'; ref?: { pack: string; id: string }; emoji?: string }
  | { t: 'gif'; title?: string }
  | { t: 'payment'; card: PaymentCard; state: PaymentState }
  | { t: 'bot_data'; data: string }
  | { t: 'poll'; poll: PollCard; votes: PollVotes }
  | { t: 'location'; loc: LocationCard }
  | { t: 'contact'; contact: ContactCard }
  | { t: 'event'; event: EventCard; rsvps: EventRsvps };

export type PaymentCard = {
  ref: string;
  kind: 'request' | 'pay';
  amountPaise: number;
  currency: 'INR';
  note?: string;
  payeeName?: string;
  /** The only person that the payment is meant for. */
  to?: string;
} & ({ method: 'upi'; payeeVpa: string } | { method: 'link'; linkUrl: string; linkId?: string });

export type PaymentStatus = 'pending' | 'paid' | 'failed' | 'declined' | 'cancelled';

export interface PaymentState {
  status: PaymentStatus;
  txnRef?: string;
  /** The payee has confirmed the payment. */
  verified?: true;
  updatedBy?: string;
  updatedAt?: string;
}

export interface PollCard {
  q: string;
  opts: { id: string; text: string }[];
  multi: boolean;
  ends?: string;
}

/**
 * By user id. A withdrawn vote has no options. It is kept, because otherwise an older vote that
 * arrives late would count.
 */
export type PollVotes = Record<string, { opts: string[]; at: string }>;

export interface LocationCard {
  lat: number;
  lng: number;
  /** Accuracy in metres. */
  acc?: number;
  name?: string;
  address?: string;
}

export interface ContactCard {
  name: string;
  phones: string[];
  emails: string[];
  org?: string;
}

export interface EventCard {
  title: string;
  start: string;
  end?: string;
  desc?: string;
  place?: string;
  allDay?: true;
}

/** By user id. A withdrawn answer is null, and kept for the same reason as a withdrawn vote. */
export type EventRsvps = Record<string, { r: 'going' | 'maybe' | 'no' | null; at: string }>;
