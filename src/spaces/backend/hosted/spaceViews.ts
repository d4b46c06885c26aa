import { FollowedTopic, RecentTopics } from './followedTopic';
import type { WireNews } from './wire';

const MOST_TOPICS = 30;

interface Listeners {
  hear(news: WireNews): void;
  onMissed(spaceId: string): void;
}

/**
 * What happens in channels that not all members may view. Those of a space that the same rules hide
 * are one view, with a topic that only its viewers may join.
 */
export class SpaceViews {
  readonly #spaceByView = new Map<string, string>();
  readonly #topics: RecentTopics<FollowedTopic>;

  constructor({ hear, onMissed }: Listeners) {
    const join = (view: string) =>
      new FollowedTopic(`spview:${view}`, {
        listen: (channel) =>
          channel.on('broadcast', { event: 'ev' }, ({ payload }) => hear(payload)),
        onMissed: () => onMissed(this.#spaceByView.get(view) ?? ''),
      });
    this.#topics = new RecentTopics(MOST_TOPICS, join);
  }

  /** Those that the person has in a space now. True when some are new. */
  set(spaceId: string, views: string[]): boolean {
    const before = this.#of(spaceId);
    for (const view of before) {
      if (views.includes(view)) continue;
      this.#spaceByView.delete(view);
      this.#topics.leave(view);
    }
    for (const view of views) this.#spaceByView.set(view, spaceId);
    return views.some((view) => !before.includes(view));
  }

  /** Others make room. */
  use(spaceId: string): void {
    for (const view of this.#of(spaceId).slice(0, MOST_TOPICS)) this.#topics.use(view);
  }

  /** Joins what there is room for. */
  topicsOf(spaceId: string): FollowedTopic[] {
    return this.#of(spaceId).flatMap(
      (view) => this.#topics.byId.get(view) ?? (this.#topics.hasRoom ? this.#topics.use(view) : []),
    );
  }

  #of(spaceId: string): string[] {
    return [...this.#spaceByView.keys()].filter((view) => this.#spaceByView.get(view) === spaceId);
  }
}
