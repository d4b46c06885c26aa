import { FollowedTopic, RecentTopics } from './followedTopic';
import type { WireNews } from './wire';

const MOST_TOPICS = 30;

interface Listeners {
  hear(news: WireNews): void;
  onMissed(spaceId: string): void;
}

/**
 * Receives events of channels that not all members may view. Channels of a space that are hidden by
 * the same rules share a view, which has a topic that only its viewers may join.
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

  /** Sets the views that the person has in a space. Returns true if some are new. */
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

  /**
   * Joins the topics of a space's views. They replace the least recently used ones of other spaces.
   */
  use(spaceId: string): void {
    for (const view of this.#of(spaceId).slice(0, MOST_TOPICS)) this.#topics.use(view);
  }

  /** Returns the topics of a space's views. Joins missing ones only while there is room. */
  topicsOf(spaceId: string): FollowedTopic[] {
    return this.#of(spaceId).flatMap(
      (view) => this.#topics.byId.get(view) ?? (this.#topics.hasRoom ? this.#topics.use(view) : []),
    );
  }

  #of(spaceId: string): string[] {
    return [...this.#spaceByView.keys()].filter((view) => this.#spaceByView.get(view) === spaceId);
  }
}
