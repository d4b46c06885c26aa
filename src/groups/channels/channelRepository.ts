import type { Answer, Row } from '@schema';
import { callProcedure, generateUUID, ROW_EXISTS, supabase } from '@/core/backend';
import { readUriBytes } from '@/media/readUriBytes';
import { uploadBytes } from '@/media/uploadBytes';
import { withoutMetadata } from '@/media/withoutMetadata';
import { imageSize, scaledJpeg } from '@/platform/media/images';
import type { GroupInfoChange } from '../groupRepository';
import { pictureOf } from '../picture';
import {
  type ChannelPost,
  type ChannelSummary,
  channelMediaPath,
  type ImageType,
  parseReactionCounts,
} from './channelModel';

export const CHANNEL_MEDIA_BUCKET = 'halu-channel-media';
export const POSTS_PAGE = 30;
export const IMAGE_URL_SECONDS = 3600;

export type NewChannel = Pick<ChannelSummary, 'name' | 'handle' | 'description' | 'visibility'>;
export type ChannelChange = GroupInfoChange & Partial<Pick<ChannelSummary, 'visibility'>>;

/** What an invite link shows before the person follows the channel. */
export type ChannelInvitePreview = { status: 'valid'; channelId: string } & Omit<
  ChannelSummary,
  'id' | 'visibility' | 'myRole' | 'muted'
>;

export interface ChannelFollowResult {
  status: 'following' | 'rate_limited' | 'invalid';
  channelId: string | null;
}

export interface ChannelAdmin {
  userId: string;
  role: 'owner' | 'admin';
  displayName: string;
  username: string;
}

export interface ChannelPostsPage {
  /** The newest first. */
  posts: ChannelPost[];
  hasMore: boolean;
}

/** A picked image on this device that is not uploaded yet. */
export interface PostImage {
  uri: string;
  mimeType: ImageType;
}

export interface NewPost {
  /** Retries use the same id, so that the post is stored only once. */
  id: string;
  body: string;
  image: PostImage | null;
}

// People can read only their own reactions, so `channel_post_reactions` has at most one row.
const POST_COLUMNS =
  'id, channel_id, body, media_path, reaction_counts, created_at, edited_at, channel_post_reactions (emoji)';

/** The backend checks all permissions. Methods throw when it refuses. */
export class ChannelRepository {
  /** Channels that the person follows or runs, the one with the latest post first. */
  async myChannels(): Promise<ChannelSummary[]> {
    return (await callProcedure('my_channels')).map(mapSummary);
  }

  /** Searches public channels. An empty query returns the largest ones. */
  async search(query: string): Promise<ChannelSummary[]> {
    return (await callProcedure('search_channels', { p_query: query.trim(), p_limit: 30 })).map(
      mapSummary,
    );
  }

  /** Returns null if the person may not read the channel. */
  async getDetails(channelId: string): Promise<ChannelSummary | null> {
    const [row] = await callProcedure('get_channel_details', { p_channel_id: channelId });
    return row ? mapSummary(row) : null;
  }

  handleAvailable(handle: string): Promise<boolean> {
    return callProcedure('channel_handle_available', { p_handle: handle });
  }

  /** Returns the id of the new channel. */
  create({ name, handle, description, visibility }: NewChannel): Promise<string> {
    return callProcedure('create_channel', {
      p_name: name,
      p_handle: handle,
      p_description: description,
      p_visibility: visibility,
    });
  }

  async update(channelId: string, change: ChannelChange): Promise<void> {
    await callProcedure('update_channel', {
      p_channel_id: channelId,
      p_name: change.name ?? null,
      p_description: change.description ?? null,
      p_avatar_data: change.avatarData ?? null,
      p_clear_avatar: change.clearAvatar ?? false,
      p_visibility: change.visibility ?? null,
    });
  }

  /** The backend deletes the channel's images later. */
  async remove(channelId: string): Promise<void> {
    await callProcedure('delete_channel', { p_channel_id: channelId });
  }

  getInviteToken(channelId: string): Promise<string | null> {
    return callProcedure('get_channel_invite_token', { p_channel_id: channelId });
  }

  rotateInvite(channelId: string): Promise<string> {
    return callProcedure('rotate_channel_invite', { p_channel_id: channelId });
  }

  async previewInvite(
    token: string,
  ): Promise<ChannelInvitePreview | { status: 'rate_limited' | 'invalid' }> {
    const row = await callProcedure('preview_channel_invite', { p_token: token });
    if (row?.status !== 'valid') return { status: row?.status ?? 'invalid' };
    return { status: 'valid', channelId: row.channel_id, ...mapLook(row) };
  }

  async followViaInvite(token: string): Promise<ChannelFollowResult> {
    const row = await callProcedure('follow_channel_via_invite', { p_token: token });
    return { status: row?.status ?? 'invalid', channelId: row?.channel_id ?? null };
  }

  async follow(channelId: string): Promise<void> {
    await callProcedure('follow_channel', { p_channel_id: channelId });
  }

  async unfollow(channelId: string): Promise<void> {
    await callProcedure('unfollow_channel', { p_channel_id: channelId });
  }

  async setMuted(channelId: string, muted: boolean): Promise<void> {
    await callProcedure('set_channel_muted', { p_channel_id: channelId, p_muted: muted });
  }

  async addAdmin(channelId: string, userId: string): Promise<void> {
    await callProcedure('add_channel_admin', { p_channel_id: channelId, p_user_id: userId });
  }

  /** Also used by admins who step down. */
  async removeAdmin(channelId: string, userId: string): Promise<void> {
    await callProcedure('remove_channel_admin', { p_channel_id: channelId, p_user_id: userId });
  }

  /** The owner first. */
  async listAdmins(channelId: string): Promise<ChannelAdmin[]> {
    const { data } = await supabase
      .from('channel_admins')
      .select('user_id, role, profiles (username, display_name)')
      .eq('channel_id', channelId)
      .order('added_at')
      .throwOnError();
    return data.map(({ user_id: userId, role, profiles }) => ({
      userId,
      role,
      displayName: profiles?.display_name || profiles?.username || 'Unknown',
      username: profiles?.username ?? '',
    }));
  }

  /** Loads the newest posts, or the newest ones before a time. */
  async loadPosts(
    channelId: string,
    before?: string,
    count = POSTS_PAGE,
  ): Promise<ChannelPostsPage> {
    const posts = supabase.from('channel_posts').select(POST_COLUMNS).eq('channel_id', channelId);
    const { data } = await (before ? posts.lt('created_at', before) : posts)
      .order('created_at', { ascending: false })
      .limit(count)
      .throwOnError();
    return { posts: data.map(mapPost), hasMore: data.length === count };
  }

  async getPost(postId: string): Promise<ChannelPost | null> {
    const { data } = await supabase
      .from('channel_posts')
      .select(POST_COLUMNS)
      .eq('id', postId)
      .maybeSingle()
      .throwOnError();
    return data && mapPost(data);
  }

  /**
   * Uploads the image first. If the post is not stored afterwards, the backend deletes the image.
   */
  async publish(channelId: string, { id, body, image }: NewPost): Promise<ChannelPost> {
    const row = {
      id,
      channel_id: channelId,
      body: body.trim() || null,
      media_path: image && (await uploadImage(channelId, image)),
    };
    const { data, error } = await supabase.rpc('publish_channel_post', {
      p_id: id,
      p_channel_id: channelId,
      p_body: row.body,
      p_media_path: row.media_path,
      p_media_mime: image?.mimeType ?? null,
    });
    if (!error) return mapPost({ ...row, ...NEW, created_at: data });
    // An earlier try may have stored the post, and only its response was lost.
    const earlier = error.code === ROW_EXISTS && (await this.getPost(id));
    if (!earlier) throw error;
    return earlier;
  }

  /** The backend deletes the post's image later. */
  async deletePost(postId: string): Promise<void> {
    await callProcedure('delete_channel_post', { p_post_id: postId });
  }

  /** Null removes the reaction. */
  async react(postId: string, emoji: string | null): Promise<void> {
    await callProcedure('react_to_channel_post', { p_post_id: postId, p_emoji: emoji });
  }

  /** Returns a signed address, or null if none can be created. */
  async imageUrl(path: string): Promise<string | null> {
    const { data } = await supabase.storage
      .from(CHANNEL_MEDIA_BUCKET)
      .createSignedUrl(path, IMAGE_URL_SECONDS);
    return data?.signedUrl ?? null;
  }
}

export const channelRepository = new ChannelRepository();

/** Returns the path of the uploaded image. */
async function uploadImage(channelId: string, { uri, mimeType }: PostImage): Promise<string> {
  const path = channelMediaPath(channelId, mimeType, generateUUID());
  // Admins are anonymous, but the location stored in a photo could show where one lives.
  const bytes = withoutMetadata(await readUriBytes(uri)) ?? (await drawnAgain(uri));
  await callProcedure('announce_channel_image', { p_channel_id: channelId, p_path: path });
  const { data, error } = await supabase.storage
    .from(CHANNEL_MEDIA_BUCKET)
    .createSignedUploadUrl(path);
  if (error) throw error;
  await uploadBytes(data.signedUrl, bytes, mimeType);
  return path;
}

/**
 * Converts formats that only some browsers show, such as HEIC, to a JPEG with the width of a large
 * screen.
 */
async function drawnAgain(uri: string): Promise<Uint8Array> {
  const { width } = await imageSize(uri);
  const jpeg = await scaledJpeg(uri, { width: Math.min(width, 2048) }, 0.85);
  return Uint8Array.from(atob(jpeg), (letter) => letter.charCodeAt(0));
}

type SummaryRow = Answer<'my_channels'>[number];

const mapSummary = (row: SummaryRow): ChannelSummary => ({
  id: row.id,
  ...mapLook(row),
  visibility: row.visibility,
  myRole: row.my_role,
  muted: row.muted,
});

/** The fields that an invite's preview has, too. */
const mapLook = (
  row: Omit<SummaryRow, 'id' | 'visibility' | 'my_role' | 'muted' | 'last_post_at'>,
) => ({
  handle: row.handle,
  name: row.name,
  description: row.description,
  avatarData: pictureOf(row.avatar_data),
  followerCount: row.follower_count,
  isFollowing: row.is_following,
});

type PostRow = Omit<
  Row<'channel_posts'>,
  'media_mime' | 'has_new_counts' | 'counts_announced_at'
> & {
  channel_post_reactions: { emoji: string }[];
};

/** Fields of a new post, which has no reactions and was never edited. */
const NEW = { reaction_counts: {}, channel_post_reactions: [], edited_at: null };

const mapPost = (row: PostRow): ChannelPost => ({
  id: row.id,
  channelId: row.channel_id,
  body: row.body,
  mediaPath: row.media_path,
  reactionCounts: parseReactionCounts(row.reaction_counts),
  myReaction: row.channel_post_reactions[0]?.emoji ?? null,
  createdAt: row.created_at,
  editedAt: row.edited_at,
});
