import { create } from 'zustand';
import { optimistic } from '@/core/optimistic';
import { storeWriter, type Write } from '@/core/storeWriter';
import {
  applyReactionChange,
  type ChannelPost,
  type ChannelSummary,
  mergePosts,
  type ReactionCounts,
} from './channelModel';
import {
  type ChannelChange,
  channelRepository,
  type NewPost,
  POSTS_PAGE,
} from './channelRepository';

/** A channel that has been opened. */
export interface Feed {
  /** Missing until loaded. Null if the person may not read the channel. */
  channel?: ChannelSummary | null;
  /** The newest first, without gaps. */
  posts: ChannelPost[];
  hasMore: boolean;
  isDeleted: boolean;
  /** Remembered so that a pending response doesn't restore these posts. */
  deletedPostIds: string[];
}

/** Actions throw when the backend refuses them. */
interface ChannelsState {
  /** Null until the first load has succeeded or failed. */
  mine: ChannelSummary[] | null;
  directory: ChannelSummary[] | null;
  feeds: Record<string, Feed | undefined>;

  loadMine(): Promise<void>;
  search(query: string): Promise<void>;
  /** Reloads the channel and the posts that are already loaded. */
  open(id: string): Promise<void>;
  loadOlder(id: string): Promise<void>;
  /**
   * This and the next three actions show their change at once, and undo it if the backend refuses.
   */
  follow(id: string): Promise<void>;
  unfollow(id: string): Promise<void>;
  setMuted(id: string, muted: boolean): Promise<void>;
  /** Choosing the same emoji again removes the reaction. */
  react(post: ChannelPost, emoji: string): Promise<void>;
  publish(id: string, post: NewPost): Promise<void>;
  deletePost(post: ChannelPost): Promise<void>;
  update(id: string, change: ChannelChange): Promise<void>;
  remove(id: string): Promise<void>;
}

const NOT_OPENED: Feed = { posts: [], hasMore: false, isDeleted: false, deletedPostIds: [] };
const OUT_OF_REACH = { channel: null, posts: [], hasMore: false };
const DELETED = { ...OUT_OF_REACH, isDeleted: true };
/**
 * How many posts are reloaded at most. People who have scrolled further back lose their place after
 * a reconnect.
 */
const MOST_POSTS_READ_ANEW = 10 * POSTS_PAGE;

export const useChannelsStore = create<ChannelsState>()((_set, get) => ({
  mine: null,
  directory: null,
  feeds: {},

  loadMine: () => loadList('mine', () => channelRepository.myChannels()),
  search: (query) => loadList('directory', () => channelRepository.search(query)),

  async open(id) {
    const write = writerOf(id, id);
    const held = feedOf(id).posts;
    const count = Math.min(Math.max(held.length, POSTS_PAGE), MOST_POSTS_READ_ANEW);
    const [channel, page] = await withEveryChoice(() =>
      Promise.all([
        channelRepository.getDetails(id),
        channelRepository.loadPosts(id, undefined, count),
      ]),
    );
    // Drop posts that the backend no longer has, but keep posts that arrived during the request.
    const newest = page.posts[0]?.createdAt ?? '';
    const hasComeSince = (post: ChannelPost) =>
      post.createdAt > newest && !held.some((other) => other.id === post.id);
    write(({ posts }) =>
      channel
        ? {
            channel,
            posts: mergePosts(posts.filter(hasComeSince), page.posts),
            hasMore: page.hasMore,
          }
        : OUT_OF_REACH,
    );
  },

  async loadOlder(id) {
    const write = writerOf(id);
    const before = feedOf(id).posts.at(-1)?.createdAt;
    if (!feedOf(id).hasMore) return;
    const page = await channelRepository.loadPosts(id, before);
    write(({ posts }) =>
      posts.at(-1)?.createdAt === before
        ? { posts: mergePosts(posts, page.posts), hasMore: page.hasMore }
        : {},
    );
  },

  async follow(id) {
    await changeFollowing(id, { isFollowing: true, muted: false }, async () => {
      await channelRepository.follow(id);
      // Another device may have followed and muted the channel.
      return channelRepository.getDetails(id).catch(() => null);
    });
    get()
      .loadMine()
      .catch(() => {});
  },
  setMuted: (id, muted) =>
    changeFollowing(id, { isFollowing: true, muted }, () => channelRepository.setMuted(id, muted)),

  async unfollow(id) {
    const write = writerOf(id);
    const writeLists = beginWriting();
    await changeFollowing(id, { isFollowing: false, muted: false }, () =>
      channelRepository.unfollow(id),
    );
    write(({ channel }) =>
      channel?.visibility === 'private' && !channel.myRole ? OUT_OF_REACH : {},
    );
    writeLists(({ mine }) => ({
      mine: mine?.filter((channel) => channel.id !== id || channel.myRole) ?? null,
    }));
  },

  react({ id, channelId }, emoji) {
    const write = writerOf(channelId);
    const shown = feedOf(channelId).posts.find((post) => post.id === id)?.myReaction ?? null;
    const wanted = emoji === shown ? null : emoji;
    return choose({
      key: `reaction ${id}`,
      shown,
      wanted,
      show: (myReaction) =>
        write(
          withPost(id, (post) => ({
            myReaction,
            reactionCounts: applyReactionChange(post.reactionCounts, post.myReaction, myReaction),
          })),
        ),
      send: () => channelRepository.react(id, wanted),
    });
  },

  async publish(id, newPost) {
    const write = writerOf(id);
    const post = await channelRepository.publish(id, newPost);
    write(({ posts }) => ({ posts: mergePosts([post], posts) }));
  },

  async deletePost({ id, channelId }) {
    const write = writerOf(channelId);
    await channelRepository.deletePost(id);
    write(withoutPost(id));
  },

  async update(id, change) {
    await channelRepository.update(id, change);
    await get().open(id);
  },

  async remove(id) {
    const write = writerOf(id);
    await channelRepository.remove(id);
    write(() => DELETED);
  },
}));

export const useFeed = (id: string): Feed =>
  useChannelsStore(({ feeds }) => feeds[id] ?? NOT_OPENED);

/** Loads a new or changed post into the channel's feed. */
export async function readPost(channelId: string, postId: string): Promise<void> {
  const write = writerOf(channelId);
  const post = await withEveryChoice(() => channelRepository.getPost(postId));
  if (!post) return;
  write(({ posts, hasMore }) => {
    const isBeyondLoaded = hasMore && post.createdAt < (posts.at(-1)?.createdAt ?? '');
    return isBeyondLoaded ? {} : { posts: mergePosts(posts, [post]) };
  });
}

export const showReactions = (
  channelId: string,
  postId: string,
  reactionCounts: ReactionCounts,
): void => writerOf(channelId)(withPost(postId, () => ({ reactionCounts })));

export const showFollowers = (id: string, followerCount: number): void =>
  writerOf(id)(({ channel }) => ({ channel: channel && { ...channel, followerCount } }));

export const dropPost = (channelId: string, postId: string): void =>
  writerOf(channelId)(withoutPost(postId));

export const dropChannel = (id: string): void => writerOf(id, id)(() => DELETED);

const beginWriting = storeWriter(useChannelsStore);
const feedOf = (id: string): Feed => useChannelsStore.getState().feeds[id] ?? NOT_OPENED;

/** Changes a feed, and updates the channel in both lists. */
function writerOf(id: string, subject?: string): Write<Feed> {
  const write = beginWriting(subject);
  return (change) =>
    write(({ feeds, mine, directory }) => {
      const before = feeds[id] ?? NOT_OPENED;
      const feed = { ...before, ...change(before) };
      feed.posts = feed.posts.filter((post) => !feed.deletedPostIds.includes(post.id));
      const { channel } = feed;
      const updated = (list: ChannelSummary[] | null) =>
        channel === before.channel
          ? list
          : (list?.flatMap((other) => (other.id === id ? (channel ?? []) : other)) ?? null);
      return {
        feeds: { ...feeds, [id]: feed },
        mine: updated(mine),
        directory: updated(directory),
      };
    });
}

/** Counts up when the person follows, mutes or reacts, and again when the request has ended. */
let choices = 0;

const choose: typeof optimistic = async (choice) => {
  choices++;
  await optimistic(choice).finally(() => choices++);
};

/**
 * Repeats a read during which the person followed, muted or reacted, because its result may be
 * outdated.
 */
async function withEveryChoice<Answer>(read: () => Promise<Answer>): Promise<Answer> {
  const before = choices;
  const answer = await read();
  return choices === before ? answer : withEveryChoice(read);
}

/** After a failure, the list stays as it was. */
async function loadList(
  list: 'mine' | 'directory',
  read: () => Promise<ChannelSummary[]>,
): Promise<void> {
  const write = beginWriting(list);
  try {
    const channels = await withEveryChoice(read);
    write(() => ({ [list]: channels }));
  } finally {
    write((state) => ({ [list]: state[list] ?? [] }));
  }
}

type Following = Pick<ChannelSummary, 'isFollowing' | 'muted'>;

function changeFollowing(
  id: string,
  wanted: Following,
  send: () => Promise<void> | Promise<Following | null>,
) {
  const write = writerOf(id);
  const show = ({ isFollowing, muted }: Following) =>
    write(({ channel }) => {
      if (!channel) return {};
      const followerCount =
        channel.followerCount + Number(isFollowing) - Number(channel.isFollowing);
      return { channel: { ...channel, isFollowing, muted, followerCount } };
    });
  return choose({
    key: `following ${id}`,
    shown: feedOf(id).channel ?? wanted,
    wanted,
    show,
    send,
  });
}

const withPost =
  (id: string, change: (post: ChannelPost) => Partial<ChannelPost>) =>
  ({ posts }: Feed) => ({
    posts: posts.map((post) => (post.id === id ? { ...post, ...change(post) } : post)),
  });

const withoutPost =
  (id: string) =>
  ({ deletedPostIds }: Feed) => ({ deletedPostIds: [...deletedPostIds, id] });
