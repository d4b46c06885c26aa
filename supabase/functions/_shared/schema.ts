/*
 * Derives the backend's type by replacing the function section of the generated one and leaving
 * the rest as it is. A procedure keeps its generated name, but its arguments also accept null, and
 * its result comes from Answers if there is an entry, otherwise from the generated type. The
 * exported lookup types read single arguments, rows and results out of this, so callers name a
 * procedure or table instead of repeating its shape.
 */
import type { Database as Generated } from './schema.generated.ts';

type Public = Generated['public'];
type Functions = Public['Functions'];

/** The backend's types for the app and the functions: the generated ones, with corrections. */
export interface Database {
  public: Omit<Public, 'Functions'> & {
    Functions: {
      /**
       * The names come from the generated type. An entry in Answers whose name is missing there
       * adds no procedure to Database.
       */
      [Name in keyof Functions]: {
        // SQL lets every parameter be null.
        Args: OrNull<Functions[Name]['Args']>;
        /**
         * Answer<'get_ringing_call'>, for example, finds its name in Answers and becomes string |
         * null.
         */
        Returns: Name extends keyof Answers ? Answers[Name] : Functions[Name]['Returns'];
      };
    };
  };
}

export type Procedure = keyof Functions;
export type Arguments<Name extends Procedure> = Database['public']['Functions'][Name]['Args'];
export type Row<Table extends keyof Public['Tables']> = Public['Tables'][Table]['Row'];
export type Answer<Name extends keyof Functions> = Database['public']['Functions'][Name]['Returns'];

/**
 * Mapping over the keys keeps optional parameters optional. Leaving one out lets SQL use its
 * default, while an explicit null replaces that default.
 */
type OrNull<Fields> = { [Name in keyof Fields]: Fields[Name] | null };

/** Rows that a procedure returns, in which these columns can be null. */
type RowsOf<
  Name extends keyof Functions,
  Nullable extends string,
> = Functions[Name]['Returns'] extends (infer One)[]
  ? { [Column in keyof One]: Column extends Nullable ? One[Column] | null : One[Column] }[]
  : never;

/**
 * Return types of procedures, by name, where the generated ones lack the shape of JSON or what can
 * be null.
 */
export interface Answers {
  call_over_tokens: string[];
  /**
   * With unknown elements, the caller has to check the shape of a bundle before reading from it.
   */
  claim_prekey_bundle: unknown[];
  claim_call_pushes: { token: string; call_type: string; caller_name: string | null }[];
  /**
   * The status decides which fields exist: user_id can be read only after checking for 'make', and
   * sealed_token only after 'made'.
   */
  claim_device_link:
    | { status: 'pending' | 'expired' | 'busy' }
    | { status: 'make'; user_id: string }
    | { status: 'made'; sealed_token: string };
  discovery_lookup: {
    identifier_hash: string;
    user_id: string;
    username: string | null;
    display_name: string | null;
  }[];
  create_group_invite: Functions['list_group_invites']['Returns'][number];
  /**
   * The undefined channel_id lets callers read that field without checking the status first, once
   * null is ruled out.
   */
  follow_channel_via_invite:
    | { status: 'following'; channel_id: string }
    | { status: 'rate_limited'; channel_id?: undefined }
    | null;
  get_channel_details: ChannelSummary[];
  get_channel_invite_token: string | null;
  get_community_details: CommunitySummary[];
  /**
   * RowsOf takes column names as plain strings, so a misspelled one compiles and leaves its column
   * without null.
   */
  get_community_groups: RowsOf<'get_community_groups', 'description' | 'avatar_data'>;
  count_story_views: Record<string, number>;
  get_announcements: Record<string, string[]>;
  get_conversation_devices: { device_id: string; user_id: string; identity_public_key: string }[];
  get_conversation_versions: Record<string, number> | null;
  get_device_keys: RowsOf<'get_device_keys', 'revoked_at'>;
  get_discoverability: Discoverability;
  join_community_group: InviteStatus | null;
  /**
   * The two shapes share no status field. Callers tell them apart by whether 'unmarked' is
   * present.
   */
  get_new_messages:
    | { unmarked: string[] }
    | {
        rows: Omit<Row<'messages'>, 'only_for' | 'timer_seconds'>[];
        names: Record<string, string>;
        end: { marks: Record<string, string>; at: string } | null;
      };
  get_ringing_call: string | null;
  get_story_audience_devices: Answers['get_conversation_devices'];
  join_group_call: Row<'call_participants'>[];
  join_group_via_invite: {
    status: InviteStatus;
    conversation_id?: string | null;
    request_id?: string | null;
  } | null;
  list_community_members: (Pick<Row<'conversation_members'>, 'user_id' | 'role' | 'joined_at'> &
    Pick<Row<'profiles'>, 'username' | 'display_name'>)[];
  message_pushes: {
    token: string;
    conversation_id: string;
    sender_name: string | null;
    has_own_channel: boolean;
  }[];
  my_bots: RowsOf<'my_bots', 'description' | 'mini_app_url' | 'webhook_url'>;
  my_channels: ChannelSummary[];
  my_communities: CommunitySummary[];
  preview_channel_invite:
    | { status: 'rate_limited' }
    | ({ status: 'valid'; channel_id: string } & Pick<
        ChannelSummary,
        'name' | 'handle' | 'description' | 'avatar_data' | 'follower_count' | 'is_following'
      >)
    | null;
  /** Fields other than the status are missing unless the invite can be used. */
  preview_group_invite: {
    status: InviteStatus | 'valid';
    /**
     * These optional fields aren't tied to the status in the type, so a check for 'valid' doesn't
     * remove undefined from them.
     */
    conversation_id?: string;
    group_name?: string;
    description?: string | null;
    avatar_data?: string | null;
    member_count?: number;
    requires_approval?: boolean;
    is_member?: boolean;
    has_pending_request?: boolean;
  } | null;
  /**
   * The intersection rules out null for both names, even where the table's columns allow it.
   */
  resolve_username: (Row<'profiles'> & { username: string; display_name: string }) | null;
  search_channels: ChannelSummary[];
  search_profiles: Row<'profiles'>[];
  set_discoverability: Discoverability;
  space_add_file: Row<'space_files'>;
  space_create_invite: Row<'space_invites'>;
  take_post_pushes: {
    channel_id: string;
    name: string;
    phones: { token: string; shows_names: boolean }[];
  } | null;
}

type ChannelSummary = Omit<Row<'channels'>, 'invite_token' | 'created_at' | 'has_ended'> & {
  my_role: Row<'channel_admins'>['role'] | null;
  is_following: boolean;
  muted: boolean;
};

/**
 * The row's announcements_id is left out, and the result has announcements_conversation_id, which
 * can't be null.
 */
type CommunitySummary = Omit<Row<'communities'>, 'announcements_id'> & {
  announcements_conversation_id: string;
  member_count: number;
  group_count: number;
  my_role: Row<'conversation_members'>['role'];
};

/**
 * Reading and changing the settings both return this whole shape, so the answer to a change can
 * replace what the caller held before.
 */
interface Discoverability {
  discoverable_by_email: boolean;
  discoverable_by_phone: boolean;
  email_listed: boolean;
  phone_listed: boolean;
  email_verified: boolean;
  phone_verified: boolean;
  phone_hint: string | null;
  phone_asked: string | null;
}

/**
 * Joining and previewing share these outcomes. 'valid' is added only for the preview, since an
 * attempt to join ends in one of the others.
 */
type InviteStatus =
  | 'joined'
  | 'already_member'
  | 'requested'
  | 'already_requested'
  | 'revoked'
  | 'expired'
  | 'full'
  | 'group_full'
  | 'rate_limited'
  | 'invalid';
