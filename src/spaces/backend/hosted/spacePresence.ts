import { cutText } from '@/core/cutText';
import { MAX_CUSTOM_STATUS, type OwnStatus, type SpaceUser, shownStatus } from '../../model/space';
import type { SpacesListener } from '../spacesEvents';
import type { WireUser } from './wire';

type Shown = Pick<SpaceUser, 'status' | 'activity'>;

const AWAY: Shown = { status: 'offline', activity: null };

/**
 * The online status of all members, across all spaces and devices, and what the person shows of
 * themselves.
 */
export class SpacePresence {
  readonly #myId: string;
  readonly #emit: SpacesListener;
  readonly #bySpace = new Map<string, Map<string, Shown>>();
  /** The person is invisible until the store has set their status. */
  #own: { status: OwnStatus; activity: string | null } = { status: 'invisible', activity: null };

  constructor(myId: string, emit: SpacesListener) {
    this.#myId = myId;
    this.#emit = emit;
  }

  setOwn(status: OwnStatus, activity: string | null): void {
    this.#own = { status, activity: activity?.trim() || null };
    this.#emit({ type: 'user.upsert', users: [{ id: this.#myId, ...this.#shownOf(this.#myId) }] });
  }

  /** The presence that other members see of this device. Null hides it. */
  get shown(): object | null {
    const { status, activity } = this.#own;
    return status === 'invisible' ? null : { status, activity: activity ?? '' };
  }

  /** Updates who is on the topic of a space. Called with an empty record when the topic is left. */
  hear(spaceId: string, metasByUser: Record<string, Record<string, unknown>[]>): void {
    const present = new Map(
      Object.entries(metasByUser).map(([id, metas]) => [id, shownBy(metas.at(-1))]),
    );
    const ids = new Set([...present.keys(), ...(this.#bySpace.get(spaceId)?.keys() ?? [])]);
    const before = Array.from(ids, (id) => ({ id, ...this.#shownOf(id) }));
    this.#bySpace.set(spaceId, present);
    const users = before.flatMap(({ id, status, activity }) => {
      const now = this.#shownOf(id);
      return now.status === status && now.activity === activity ? [] : { id, ...now };
    });
    // Emit one event for everybody, because thousands may be online when the topic is joined.
    if (users.length > 0) this.#emit({ type: 'user.upsert', users });
  }

  countIn(spaceId: string): number {
    return this.#bySpace.get(spaceId)?.size ?? 0;
  }

  withStatus(user: WireUser): SpaceUser {
    return { ...user, ...this.#shownOf(user.id) };
  }

  #shownOf(userId: string): Shown {
    if (userId === this.#myId) return { ...this.#own, status: shownStatus(this.#own.status) };
    for (const present of this.#bySpace.values()) {
      const shown = present.get(userId);
      if (shown) return shown;
    }
    return AWAY;
  }
}

const shownBy = ({ status, activity }: Record<string, unknown> = {}): Shown => ({
  status: status === 'idle' || status === 'dnd' ? status : 'online',
  activity: (typeof activity === 'string' && cutText(activity, MAX_CUSTOM_STATUS)) || null,
});
