// Written from the migrations by `npm run fix`.
export type Json = string | number | boolean | null | { [key: string]: Json | undefined } | Json[];

/**
 * Tells `createClient<Database>` which tables, columns and functions exist, so that a wrong name
 * or argument fails while compiling. Nothing of it is left at run time. `connect` in `backend.ts`
 * passes it on, which is how `asCaller(...).rpc('my_id')` is known to give a string.
 * `accountAdmin` does without it, because it uses only the account API.
 */
export type Database = {
  public: {
    /**
     * A table is described in four parts. `Row` is what a query can return, `Insert` is what a new
     * row needs, and `Update` is what a change may contain, so its keys are optional.
     * `Relationships` lets the client work out the type of rows from other tables that a query
     * embeds.
     */
    Tables: {
      allowances: {
        Row: {
          kind: string;
          /**
           * Ids, times and ordinary text all travel as JSON strings and have the same type here.
           * The compiler therefore does not notice when one is passed in place of another, and
           * times have to be parsed before calculating with them.
           */
          user_id: string;
          whole_at: string;
        };
        /**
         * A key without `?` in an `Insert` belongs to a column that is not null and has no
         * default. Here this holds for the whole row, so an insert that leaves out `whole_at`, for
         * example, does not compile.
         */
        Insert: {
          kind: string;
          user_id: string;
          whole_at: string;
        };
        Update: {
          kind?: string;
          user_id?: string;
          whole_at?: string;
        };
        /**
         * A foreign key is listed on the side of the table that holds it. `kind` leads to
         * `limits`, so a query for allowances can embed the matching limit. No link is listed for
         * `user_id`, so the profile has to be fetched by a query of its own.
         */
        Relationships: [
          {
            foreignKeyName: 'allowances_kind_fkey';
            columns: ['kind'];
            /**
             * False means that several rows here may name the same limit. Embedded from `limits`,
             * the allowances therefore come as a list, while an allowance embeds its limit as a
             * single object.
             */
            isOneToOne: false;
            referencedRelation: 'limits';
            referencedColumns: ['kind'];
          },
        ];
      };
      announcements: {
        Row: {
          at: string;
          id: string;
          topic: string;
        };
        /**
         * `at` may be left out although `Row` says that it is never null. This combination means
         * that the column has a default in the database. `id` and `topic` have none and must come
         * from the writer.
         */
        Insert: {
          at?: string;
          id: string;
          topic: string;
        };
        Update: {
          at?: string;
          id?: string;
          topic?: string;
        };
        Relationships: [];
      };
      blocks: {
        Row: {
          blocked_user_id: string;
          user_id: string;
        };
        Insert: {
          blocked_user_id: string;
          /**
           * Optional here but not nullable in `Row`, so the database fills it in when it is left
           * out. `blocked_user_id` has no such default and must be given.
           */
          user_id?: string;
        };
        Update: {
          blocked_user_id?: string;
          user_id?: string;
        };
        Relationships: [
          {
            /**
             * Both foreign keys of this table lead to `profiles`, so embedding `profiles` without
             * more detail is ambiguous. The name of the key settles it:
             * `profiles!blocks_blocked_user_id_fkey` follows `blocked_user_id`, and
             * `profiles!blocks_user_id_fkey` follows `user_id`.
             */
            foreignKeyName: 'blocks_blocked_user_id_fkey';
            columns: ['blocked_user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'blocks_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Two different people stand behind a row. `user_id` is the bot's own profile, and
       * `owner_id` is the profile that owns it. Mixing them up compiles, because both are strings
       * with a foreign key to the same column.
       */
      bots: {
        Row: {
          /**
           * `Json` includes `null`, and `NonNullable` takes it out again because the column can't
           * be null. Beyond that, whatever JSON can express passes the type check, so code that
           * reads the commands has to check their shape itself.
           */
          commands: NonNullable<Json>;
          description: string | null;
          is_public: boolean;
          mini_app_url: string | null;
          name: string;
          owner_id: string;
          user_id: string;
          webhook_url: string | null;
        };
        Insert: {
          /**
           * The database has a default for the commands, so a bot can be added with just `name`,
           * `owner_id` and `user_id`.
           */
          commands?: NonNullable<Json>;
          description?: string | null;
          is_public?: boolean;
          mini_app_url?: string | null;
          name: string;
          owner_id: string;
          user_id: string;
          webhook_url?: string | null;
        };
        Update: {
          commands?: NonNullable<Json>;
          description?: string | null;
          is_public?: boolean;
          mini_app_url?: string | null;
          name?: string;
          owner_id?: string;
          user_id?: string;
          webhook_url?: string | null;
        };
        Relationships: [
          {
            foreignKeyName: 'bots_owner_id_fkey';
            columns: ['owner_id'];
            /**
             * One owner may have several bots, so from the side of `profiles` this link gives a
             * list.
             */
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'bots_user_id_fkey';
            columns: ['user_id'];
            /**
             * True, because `user_id` is unique in this table: a profile belongs to at most one
             * bot. Embedded from `profiles` through this key, the bot is one object or null and
             * not a list.
             */
            isOneToOne: true;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Ties a device to a call, and not just a person, since `device_id` and `user_id` are both
       * required. Code that counts people in a call has to expect the same `user_id` on different
       * devices, as nothing here rules it out.
       */
      call_participants: {
        Row: {
          audio_muted: boolean;
          call_id: string;
          device_id: string;
          heard_at: string;
          joined_at: string;
          /**
           * Null until a value is set, and optional on insert, so a new participant can start
           * without it. A query for the current participants has to look at this column, because
           * the existence of the row alone does not tell.
           */
          left_at: string | null;
          screen_sharing: boolean;
          user_id: string;
          video_enabled: boolean;
        };
        Insert: {
          audio_muted?: boolean;
          call_id: string;
          device_id: string;
          heard_at?: string;
          joined_at?: string;
          left_at?: string | null;
          screen_sharing?: boolean;
          user_id: string;
          /**
           * Required, while `audio_muted` and `screen_sharing` have defaults. Whoever adds a
           * participant must therefore decide about video, for example from the `call_type` of the
           * session.
           */
          video_enabled: boolean;
        };
        Update: {
          audio_muted?: boolean;
          call_id?: string;
          device_id?: string;
          heard_at?: string;
          joined_at?: string;
          left_at?: string | null;
          screen_sharing?: boolean;
          user_id?: string;
          video_enabled?: boolean;
        };
        Relationships: [
          {
            foreignKeyName: 'call_participants_call_id_fkey';
            columns: ['call_id'];
            isOneToOne: false;
            referencedRelation: 'call_sessions';
            referencedColumns: ['id'];
          },
          {
            /**
             * This foreign key is listed twice, although the database has it once. The first entry
             * leads to the table `devices`, the second to the view `push_devices`, whose
             * `device_id` stands for the same id. A query can embed either of them and picks one
             * by the name of the table or view.
             */
            foreignKeyName: 'call_participants_device_id_fkey';
            columns: ['device_id'];
            isOneToOne: false;
            referencedRelation: 'devices';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'call_participants_device_id_fkey';
            columns: ['device_id'];
            isOneToOne: false;
            referencedRelation: 'push_devices';
            referencedColumns: ['device_id'];
          },
          {
            foreignKeyName: 'call_participants_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Calls between two people and group calls share this table. `is_group` must be given on
       * insert, and `callee_id` may be null. The types do not connect the two, so code has to test
       * `callee_id` even after it has looked at `is_group`.
       */
      call_sessions: {
        Row: {
          answered_at: string | null;
          /**
           * No relationship is listed for this column or for `caller_device_id`, so a query can't
           * embed these devices. Their rows in `devices` have to be looked up by id.
           */
          answered_device_id: string | null;
          /**
           * Enums are filed under the names of their table and column. `call_sessions_call_type`
           * therefore belongs to the column `call_type` of `call_sessions`, and it allows 'voice'
           * and 'video'.
           */
          call_type: Database['public']['Enums']['call_sessions_call_type'];
          callee_id: string | null;
          caller_device_id: string;
          caller_id: string;
          conversation_id: string;
          created_at: string;
          ended_at: string | null;
          id: string;
          is_group: boolean;
          push_sent_at: string | null;
          rings: boolean;
          status: Database['public']['Enums']['call_sessions_status'];
          /**
           * Has no counterpart in `Insert` or `Update`, because it is not stored. The database
           * function `rung_by` works it out from a row of this table.
           */
          rung_by: string | null;
        };
        Insert: {
          answered_at?: string | null;
          answered_device_id?: string | null;
          call_type: Database['public']['Enums']['call_sessions_call_type'];
          callee_id?: string | null;
          caller_device_id: string;
          caller_id: string;
          conversation_id: string;
          created_at?: string;
          ended_at?: string | null;
          id?: string;
          is_group: boolean;
          push_sent_at?: string | null;
          rings?: boolean;
          /**
           * Without a default, the first status has to be stated by whoever creates the call, for
           * example 'ringing'. `rings` does have a default, and so do the id and the time of
           * creation.
           */
          status: Database['public']['Enums']['call_sessions_status'];
        };
        Update: {
          answered_at?: string | null;
          answered_device_id?: string | null;
          call_type?: Database['public']['Enums']['call_sessions_call_type'];
          callee_id?: string | null;
          caller_device_id?: string;
          caller_id?: string;
          conversation_id?: string;
          created_at?: string;
          ended_at?: string | null;
          id?: string;
          is_group?: boolean;
          push_sent_at?: string | null;
          rings?: boolean;
          status?: Database['public']['Enums']['call_sessions_status'];
        };
        Relationships: [
          {
            /**
             * The callee and the caller are both profiles, so a query that embeds one of them has
             * to name the foreign key. Since `callee_id` can be null, the embedded callee can be
             * null as well, whereas the caller is present.
             */
            foreignKeyName: 'call_sessions_callee_id_fkey';
            columns: ['callee_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'call_sessions_caller_id_fkey';
            columns: ['caller_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'call_sessions_conversation_id_fkey';
            columns: ['conversation_id'];
            isOneToOne: false;
            referencedRelation: 'conversations';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Links people to the channels that they run. The role is required here, unlike in
       * `conversation_members`, where it has a default, so an insert has to choose between 'owner'
       * and 'admin'.
       */
      channel_admins: {
        Row: {
          added_at: string;
          channel_id: string;
          role: Database['public']['Enums']['channel_admins_role'];
          user_id: string;
        };
        Insert: {
          added_at?: string;
          channel_id: string;
          role: Database['public']['Enums']['channel_admins_role'];
          user_id: string;
        };
        Update: {
          added_at?: string;
          channel_id?: string;
          role?: Database['public']['Enums']['channel_admins_role'];
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'channel_admins_channel_id_fkey';
            columns: ['channel_id'];
            isOneToOne: false;
            referencedRelation: 'channels';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'channel_admins_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Links people to the channels that they follow. `muted` has a default, so following needs
       * only the two ids. Followers and admins are kept in separate tables, and nothing in the
       * types says whether an admin also has a row here.
       */
      channel_followers: {
        Row: {
          channel_id: string;
          muted: boolean;
          user_id: string;
        };
        Insert: {
          channel_id: string;
          muted?: boolean;
          user_id: string;
        };
        Update: {
          channel_id?: string;
          muted?: boolean;
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'channel_followers_channel_id_fkey';
            columns: ['channel_id'];
            isOneToOne: false;
            referencedRelation: 'channels';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'channel_followers_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * The list of relationships is empty even though there is a `channel_id`. The channel can't
       * be embedded, and code must not take it for granted that a channel with this id still
       * exists.
       */
      channel_images: {
        Row: {
          channel_id: string;
          path: string;
          /**
           * Nullable and optional, so an image can be recorded without a time of removal and be
           * given one later.
           */
          remove_at: string | null;
        };
        Insert: {
          channel_id: string;
          path: string;
          remove_at?: string | null;
        };
        Update: {
          channel_id?: string;
          path?: string;
          remove_at?: string | null;
        };
        Relationships: [];
      };
      channel_post_reactions: {
        Row: {
          /**
           * One of the six emoji listed under `Enums`. Another emoji does not compile here, unlike
           * in `space_message_reactions`, where the column is ordinary text.
           */
          emoji: Database['public']['Enums']['channel_post_reactions_emoji'];
          post_id: string;
          user_id: string;
        };
        Insert: {
          emoji: Database['public']['Enums']['channel_post_reactions_emoji'];
          post_id: string;
          user_id: string;
        };
        Update: {
          emoji?: Database['public']['Enums']['channel_post_reactions_emoji'];
          post_id?: string;
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'channel_post_reactions_post_id_fkey';
            columns: ['post_id'];
            isOneToOne: false;
            referencedRelation: 'channel_posts';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'channel_post_reactions_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * There is no column for the author, so a post can be traced to its channel but not to the
       * person who wrote it. `unfinished_post_pushes` does have an `author_id`, which may be null.
       */
      channel_posts: {
        Row: {
          /**
           * Text and media can each be null, and no type requires one of them to be there. Code
           * that shows a post should cope with either one alone.
           */
          body: string | null;
          channel_id: string;
          counts_announced_at: string;
          created_at: string;
          edited_at: string | null;
          has_new_counts: boolean;
          id: string;
          /**
           * The null comes from the column and not from the enum. `media_path` is nullable
           * independently, so testing one of the two does not tell the compiler anything about the
           * other.
           */
          media_mime: Database['public']['Enums']['channel_posts_media_mime'] | null;
          media_path: string | null;
          /**
           * Counts are kept as free JSON on the post itself, next to the separate rows in
           * `channel_post_reactions`. The compiler does not know the keys, so a reader has to
           * check them before using a number.
           */
          reaction_counts: NonNullable<Json>;
        };
        Insert: {
          body?: string | null;
          channel_id: string;
          counts_announced_at?: string;
          created_at?: string;
          edited_at?: string | null;
          has_new_counts?: boolean;
          id?: string;
          media_mime?: Database['public']['Enums']['channel_posts_media_mime'] | null;
          media_path?: string | null;
          reaction_counts?: NonNullable<Json>;
        };
        Update: {
          body?: string | null;
          channel_id?: string;
          counts_announced_at?: string;
          created_at?: string;
          edited_at?: string | null;
          has_new_counts?: boolean;
          id?: string;
          media_mime?: Database['public']['Enums']['channel_posts_media_mime'] | null;
          media_path?: string | null;
          reaction_counts?: NonNullable<Json>;
        };
        Relationships: [
          {
            foreignKeyName: 'channel_posts_channel_id_fkey';
            columns: ['channel_id'];
            isOneToOne: false;
            referencedRelation: 'channels';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * The types say which columns exist, not who may read or write them. The database decides
       * that for the key and token that a client uses, so a query that compiles, for example one
       * for `invite_token`, can still be refused or come back empty.
       */
      channels: {
        Row: {
          avatar_data: string | null;
          created_at: string;
          description: string | null;
          follower_count: number;
          handle: string;
          has_ended: boolean;
          id: string;
          invite_token: string;
          last_post_at: string | null;
          name: string;
          visibility: Database['public']['Enums']['channels_visibility'];
        };
        /**
         * A new channel needs `handle`, `name` and `visibility`. The remaining columns are
         * nullable or have a default, `invite_token` among them, so a token exists from the start
         * without the writer making one.
         */
        Insert: {
          avatar_data?: string | null;
          created_at?: string;
          description?: string | null;
          follower_count?: number;
          handle: string;
          has_ended?: boolean;
          id?: string;
          invite_token?: string;
          last_post_at?: string | null;
          name: string;
          visibility: Database['public']['Enums']['channels_visibility'];
        };
        Update: {
          avatar_data?: string | null;
          created_at?: string;
          description?: string | null;
          follower_count?: number;
          handle?: string;
          has_ended?: boolean;
          id?: string;
          invite_token?: string;
          last_post_at?: string | null;
          name?: string;
          visibility?: Database['public']['Enums']['channels_visibility'];
        };
        /**
         * Empty because this table refers to no other. The links from `channel_posts`,
         * `channel_followers` and `channel_admins` are listed over there, and a query can still
         * follow them from this side.
         */
        Relationships: [];
      };
      communities: {
        Row: {
          announcements_id: string;
          avatar_data: string | null;
          description: string | null;
          id: string;
          name: string;
        };
        Insert: {
          /**
           * A community can't be added without the id of a conversation for its announcements, as
           * the column is required and has a foreign key. When creating one, have the
           * conversation's id ready first.
           */
          announcements_id: string;
          avatar_data?: string | null;
          description?: string | null;
          id?: string;
          name: string;
        };
        Update: {
          announcements_id?: string;
          avatar_data?: string | null;
          description?: string | null;
          id?: string;
          name?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'communities_announcements_id_fkey';
            columns: ['announcements_id'];
            /**
             * The column is unique, so a conversation can serve as the announcements of at most
             * one community. Giving the same conversation to a second community fails in the
             * database, not in the compiler.
             */
            isOneToOne: true;
            referencedRelation: 'conversations';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Says which conversations belong to which community. The announcements conversation is
       * referred to by `communities.announcements_id` as well as by the flag `is_announcements`
       * here, and the types do not keep the two in agreement.
       */
      community_groups: {
        Row: {
          community_id: string;
          conversation_id: string;
          is_announcements: boolean;
          linked_at: string;
        };
        Insert: {
          community_id: string;
          conversation_id: string;
          is_announcements?: boolean;
          linked_at?: string;
        };
        Update: {
          community_id?: string;
          conversation_id?: string;
          is_announcements?: boolean;
          linked_at?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'community_groups_community_id_fkey';
            columns: ['community_id'];
            /**
             * False here but true for the conversation below. Together this means that a community
             * can have many groups, while a conversation belongs to at most one community. Moving
             * a group is therefore a change or a removal first, not a second insert.
             */
            isOneToOne: false;
            referencedRelation: 'communities';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'community_groups_conversation_id_fkey';
            columns: ['conversation_id'];
            isOneToOne: true;
            referencedRelation: 'conversations';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Links people to conversations and carries their role and how far they have received and
       * read. The functions of `rpc` that change members are described further below, for example
       * `add_members` and `remove_member`.
       */
      conversation_members: {
        Row: {
          conversation_id: string;
          has_taken_part: boolean;
          joined_at: string;
          last_delivered_at: string;
          last_read_at: string;
          /**
           * Can be set while the row stays, so the existence of a row does not prove that the
           * person is still a member. Look at this column before counting or listing members.
           */
          left_at: string | null;
          role: Database['public']['Enums']['conversation_members_role'];
          user_id: string;
        };
        Insert: {
          conversation_id: string;
          has_taken_part?: boolean;
          /**
           * The three times have no defaults in this table, although `joined_at` has one in
           * `call_participants`. The writer chooses them and can give them the same value, so that
           * nothing from before the start counts as unread.
           */
          joined_at: string;
          last_delivered_at: string;
          last_read_at: string;
          left_at?: string | null;
          /**
           * Falls back to the default of the database when it is left out, so 'owner' and 'admin'
           * should be stated explicitly.
           */
          role?: Database['public']['Enums']['conversation_members_role'];
          user_id: string;
        };
        Update: {
          conversation_id?: string;
          has_taken_part?: boolean;
          joined_at?: string;
          last_delivered_at?: string;
          last_read_at?: string;
          left_at?: string | null;
          role?: Database['public']['Enums']['conversation_members_role'];
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'conversation_members_conversation_id_fkey';
            columns: ['conversation_id'];
            isOneToOne: false;
            referencedRelation: 'conversations';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'conversation_members_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Holds what one person has set for one conversation, apart from the membership in
       * `conversation_members`. A person may have no row here, so a missing row has to be treated
       * like one with nulls.
       */
      conversation_prefs: {
        Row: {
          /**
           * Three nullable times take the place of flags: archived, muted and pinned.
           * `muted_until` differs from the others because it names an end, so a value alone does
           * not mean muted; it has to be compared with the current time.
           */
          archived_at: string | null;
          conversation_id: string;
          muted_until: string | null;
          pinned_at: string | null;
          user_id: string;
        };
        Insert: {
          archived_at?: string | null;
          conversation_id: string;
          muted_until?: string | null;
          pinned_at?: string | null;
          user_id: string;
        };
        Update: {
          archived_at?: string | null;
          conversation_id?: string;
          muted_until?: string | null;
          pinned_at?: string | null;
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'conversation_prefs_conversation_id_fkey';
            columns: ['conversation_id'];
            isOneToOne: false;
            referencedRelation: 'conversations';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'conversation_prefs_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Like `conversation_members`, it has `joined_at` and `left_at` for a person and a
       * conversation, but no role and no receipts. A change to how people join or leave has to
       * consider both tables.
       */
      conversation_stays: {
        Row: {
          conversation_id: string;
          joined_at: string;
          left_at: string | null;
          user_id: string;
        };
        Insert: {
          conversation_id: string;
          joined_at: string;
          left_at?: string | null;
          user_id: string;
        };
        Update: {
          conversation_id?: string;
          joined_at?: string;
          left_at?: string | null;
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'conversation_stays_conversation_id_fkey';
            columns: ['conversation_id'];
            isOneToOne: false;
            referencedRelation: 'conversations';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'conversation_stays_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Direct and group conversations share this table. `direct_pair` and `group_name` are both
       * nullable, and the types do not tie them to `conversation_type`. After testing for 'group',
       * `group_name` therefore still has to be tested for null.
       */
      conversations: {
        Row: {
          conversation_type: Database['public']['Enums']['conversations_conversation_type'];
          created_at: string;
          /**
           * Postgres can't put a foreign key on the elements of an array, so the ids in it are not
           * linked to `profiles`. Someone who needs the names has to query the profiles with these
           * ids.
           */
          direct_pair: string[] | null;
          group_name: string | null;
          has_ended: boolean;
          id: string;
          /**
           * Never null and with a default here, while the column of the same name in `messages` is
           * nullable. Code that copies a value from a message back to a conversation has to deal
           * with the null.
           */
          timer_seconds: number;
          updated_at: string;
        };
        Insert: {
          conversation_type: Database['public']['Enums']['conversations_conversation_type'];
          created_at?: string;
          direct_pair?: string[] | null;
          group_name?: string | null;
          has_ended?: boolean;
          id?: string;
          timer_seconds?: number;
          updated_at?: string;
        };
        Update: {
          conversation_type?: Database['public']['Enums']['conversations_conversation_type'];
          created_at?: string;
          direct_pair?: string[] | null;
          group_name?: string | null;
          has_ended?: boolean;
          id?: string;
          timer_seconds?: number;
          updated_at?: string;
        };
        Relationships: [];
      };
      /**
       * Has the public keys and signatures of a device, apart from its row in `devices`. A device
       * may have no row here, so an embedded `device_keys` can be null.
       */
      device_keys: {
        Row: {
          device_id: string;
          identity_signature: string;
          /**
           * The prekey, its id and its signature can each be null, although they describe one
           * thing. The compiler sees three independent columns, so all three must be tested before
           * a prekey is used.
           */
          signed_prekey: string | null;
          signed_prekey_id: number | null;
          signed_prekey_signature: string | null;
          signing_public_key: string;
        };
        /**
         * Only the device, the identity signature and the signing key are required. A row can
         * therefore be written first and get its signed prekey later.
         */
        Insert: {
          device_id: string;
          identity_signature: string;
          signed_prekey?: string | null;
          signed_prekey_id?: number | null;
          signed_prekey_signature?: string | null;
          signing_public_key: string;
        };
        Update: {
          device_id?: string;
          identity_signature?: string;
          signed_prekey?: string | null;
          signed_prekey_id?: number | null;
          signed_prekey_signature?: string | null;
          signing_public_key?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'device_keys_device_id_fkey';
            columns: ['device_id'];
            /**
             * True, because a device has at most one row with such keys. `one_time_prekeys` has
             * the same foreign key with false, as a device can have many of those.
             */
            isOneToOne: true;
            referencedRelation: 'devices';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'device_keys_device_id_fkey';
            columns: ['device_id'];
            isOneToOne: true;
            referencedRelation: 'push_devices';
            referencedColumns: ['device_id'];
          },
        ];
      };
      /**
       * One table serves both kinds of request, 'link' and 'transfer'. Many columns are nullable
       * because they get their value at a later step or for one kind only, so code must test the
       * ones it needs instead of relying on `status`.
       */
      device_link_requests: {
        Row: {
          asked_from: string | null;
          claim_hash: string | null;
          claimed_at: string | null;
          data_expires_at: string;
          device_label: string | null;
          expires_at: string;
          id: string;
          kind: Database['public']['Enums']['device_link_requests_kind'];
          /**
           * The receiver's key is required from the start, whereas `sender_device_id` and
           * `sender_public_key` may be null. A request can thus exist before it is known which
           * device will answer it.
           */
          receiver_public_key: string;
          sealed_token: string | null;
          sender_device_id: string | null;
          sender_public_key: string | null;
          status: Database['public']['Enums']['device_link_requests_status'];
          total_chunks: number | null;
          uploaded_at: string | null;
          /**
           * Nullable, so a request may exist that belongs to nobody yet. A query that filters by
           * `user_id` does not find such rows.
           */
          user_id: string | null;
        };
        Insert: {
          asked_from?: string | null;
          claim_hash?: string | null;
          claimed_at?: string | null;
          /**
           * There are two separate ends, one for the request and one for its data. Neither has a
           * default, so the writer has to set both.
           */
          data_expires_at: string;
          device_label?: string | null;
          expires_at: string;
          id?: string;
          kind: Database['public']['Enums']['device_link_requests_kind'];
          receiver_public_key: string;
          sealed_token?: string | null;
          sender_device_id?: string | null;
          sender_public_key?: string | null;
          /**
           * Has a default, although `kind` has none. A new request can leave the status to the
           * database and is moved on later to 'approved', 'completed' or 'cancelled'.
           */
          status?: Database['public']['Enums']['device_link_requests_status'];
          total_chunks?: number | null;
          uploaded_at?: string | null;
          user_id?: string | null;
        };
        Update: {
          asked_from?: string | null;
          claim_hash?: string | null;
          claimed_at?: string | null;
          data_expires_at?: string;
          device_label?: string | null;
          expires_at?: string;
          id?: string;
          kind?: Database['public']['Enums']['device_link_requests_kind'];
          receiver_public_key?: string;
          sealed_token?: string | null;
          sender_device_id?: string | null;
          sender_public_key?: string | null;
          status?: Database['public']['Enums']['device_link_requests_status'];
          total_chunks?: number | null;
          uploaded_at?: string | null;
          user_id?: string | null;
        };
        Relationships: [
          {
            foreignKeyName: 'device_link_requests_sender_device_id_fkey';
            columns: ['sender_device_id'];
            isOneToOne: false;
            referencedRelation: 'devices';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'device_link_requests_sender_device_id_fkey';
            columns: ['sender_device_id'];
            isOneToOne: false;
            referencedRelation: 'push_devices';
            referencedColumns: ['device_id'];
          },
          {
            foreignKeyName: 'device_link_requests_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * A transfer is split into numbered parts that belong to a row of `device_link_requests`.
       * That row has a nullable `total_chunks`, against which a reader can compare the number of
       * parts found here.
       */
      device_transfer_chunks: {
        Row: {
          ciphertext: string;
          /**
           * A query returns rows in no fixed order unless it asks for one. Sort by this number
           * before joining the parts.
           */
          idx: number;
          request_id: string;
        };
        Insert: {
          ciphertext: string;
          idx: number;
          request_id: string;
        };
        Update: {
          ciphertext?: string;
          idx?: number;
          request_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'device_transfer_chunks_request_id_fkey';
            columns: ['request_id'];
            isOneToOne: false;
            referencedRelation: 'device_link_requests';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * One row stands for one installation of a person, and keys, push tokens and stories refer
       * to it. `revoked_at` is nullable, so a device can be withdrawn without deleting its row;
       * whoever lists devices has to look at that column.
       */
      devices: {
        Row: {
          created_at: string;
          device_label: string | null;
          id: string;
          identity_public_key: string;
          last_seen_at: string;
          revoked_at: string | null;
          session_id: string | null;
          user_id: string;
        };
        /**
         * `identity_public_key` is the one required column. The database supplies the rest,
         * including `user_id`, or leaves it null.
         */
        Insert: {
          created_at?: string;
          device_label?: string | null;
          id?: string;
          identity_public_key: string;
          last_seen_at?: string;
          revoked_at?: string | null;
          session_id?: string | null;
          user_id?: string;
        };
        Update: {
          created_at?: string;
          device_label?: string | null;
          id?: string;
          identity_public_key?: string;
          last_seen_at?: string;
          revoked_at?: string | null;
          session_id?: string | null;
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'devices_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Two choices per person, stored as booleans without a default. Because a person may have no
       * row at all, there are three states: yes, no and not chosen. An embedded row should be
       * tested for null before its values are read.
       */
      discovery_choices: {
        Row: {
          by_email: boolean;
          by_phone: boolean;
          user_id: string;
        };
        Insert: {
          by_email: boolean;
          by_phone: boolean;
          user_id: string;
        };
        Update: {
          by_email?: boolean;
          by_phone?: boolean;
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'discovery_choices_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: true;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Maps a hash to a person. The identifier itself is no column here, so an address or number
       * can't be read from a row, only compared after it was hashed in the same way. The function
       * `identifier_hash` takes an identifier with its kind and returns such a string.
       */
      discovery_index: {
        Row: {
          identifier_hash: string;
          kind: Database['public']['Enums']['discovery_index_kind'];
          user_id: string;
        };
        Insert: {
          identifier_hash: string;
          kind: Database['public']['Enums']['discovery_index_kind'];
          user_id: string;
        };
        Update: {
          identifier_hash?: string;
          kind?: Database['public']['Enums']['discovery_index_kind'];
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'discovery_index_user_id_fkey';
            /**
             * False, because a person can have several entries, for example one of the kind
             * 'email' and one of the kind 'phone'.
             */
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Keeps the prefixes that a person looked up, together with the day.
       */
      discovery_lookups: {
        Row: {
          day: string;
          prefixes: string[];
          user_id: string;
        };
        Insert: {
          day: string;
          prefixes: string[];
          user_id: string;
        };
        Update: {
          day?: string;
          prefixes?: string[];
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'discovery_lookups_user_id_fkey';
            columns: ['user_id'];
            /**
             * A person has at most one row, and so the table can't hold two days for the same
             * person. A lookup on a new day has to replace the old `day` and `prefixes` instead of
             * adding a row.
             */
            isOneToOne: true;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * A plain list of file names with a time, tied to no other table. `media.file` is also a
       * string, but nothing here makes the two agree.
       */
      dropped_files: {
        Row: {
          dropped_at: string;
          file: string;
        };
        Insert: {
          dropped_at?: string;
          file: string;
        };
        Update: {
          dropped_at?: string;
          file?: string;
        };
        Relationships: [];
      };
      file_removals: {
        Row: {
          id: string;
          requested_at: string;
        };
        /**
         * Both columns have defaults, so even an empty object is a valid new row. The id is what
         * `take_file_removal` expects as `p_id`.
         */
        Insert: {
          id?: string;
          requested_at?: string;
        };
        Update: {
          id?: string;
          requested_at?: string;
        };
        Relationships: [];
      };
      /**
       * Only the id itself is kept, without a hint about the table from which it came. It has no
       * default, as a fresh random id would make no sense in a list of existing ones.
       */
      former_ids: {
        Row: {
          id: string;
        };
        Insert: {
          id: string;
        };
        Update: {
          id?: string;
        };
        Relationships: [];
      };
      /**
       * The history of a group. `event_type` says what happened, `actor_id` and `target_id` say
       * who was involved, and `details` takes whatever else belongs to that event.
       */
      group_events: {
        Row: {
          /**
           * Nullable, and `target_id` is too. An event such as 'renamed' concerns no second
           * person, for example, so code that describes events in words needs a form without
           * names.
           */
          actor_id: string | null;
          conversation_id: string;
          created_at: string;
          details: NonNullable<Json>;
          event_type: Database['public']['Enums']['group_events_event_type'];
          id: string;
          target_id: string | null;
        };
        Insert: {
          actor_id?: string | null;
          conversation_id: string;
          /**
           * The time has no default here, unlike in most tables with a `created_at`. The writer
           * has to supply it, and `next_moment` is a function that returns a string for a
           * conversation.
           */
          created_at: string;
          /**
           * Required and not null, so an event without details still needs a value, such as an
           * empty object.
           */
          details: NonNullable<Json>;
          event_type: Database['public']['Enums']['group_events_event_type'];
          id?: string;
          target_id?: string | null;
        };
        Update: {
          actor_id?: string | null;
          conversation_id?: string;
          created_at?: string;
          details?: NonNullable<Json>;
          event_type?: Database['public']['Enums']['group_events_event_type'];
          id?: string;
          target_id?: string | null;
        };
        Relationships: [
          {
            /**
             * `actor_id` and `target_id` both lead to `profiles`. To show both names, a query has
             * to embed `profiles` twice, with different foreign keys and with an alias for each.
             */
            foreignKeyName: 'group_events_actor_id_fkey';
            columns: ['actor_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'group_events_conversation_id_fkey';
            columns: ['conversation_id'];
            isOneToOne: false;
            referencedRelation: 'conversations';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'group_events_target_id_fkey';
            columns: ['target_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Pairs an invite with a person who used it. `group_invites.uses` is a number of its own, so
       * the two have to be kept in step by whatever writes them.
       */
      group_invite_uses: {
        Row: {
          invite_id: string;
          user_id: string;
        };
        Insert: {
          invite_id: string;
          user_id: string;
        };
        Update: {
          invite_id?: string;
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'group_invite_uses_invite_id_fkey';
            columns: ['invite_id'];
            isOneToOne: false;
            referencedRelation: 'group_invites';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'group_invite_uses_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * The columns down to `uses` are stored. The last three are worked out by database functions
       * that take a row of this table, which is why `Insert` and `Update` do not have them.
       */
      group_invites: {
        Row: {
          conversation_id: string;
          created_at: string;
          expires_at: string | null;
          id: string;
          /**
           * Null is possible, so comparing `uses` with it needs a test first. In JavaScript, `uses
           * < null` compares with 0 and would make an invite without a maximum look used up.
           */
          max_uses: number | null;
          requires_approval: boolean;
          revoked_at: string | null;
          token: string;
          uses: number;
          /**
           * PostgREST returns such computed columns only if a query names them; `*` does not
           * include them. Ask for `is_working` explicitly, or it is undefined at run time in spite
           * of this type.
           */
          is_working: boolean | null;
          judge_invite: string | null;
          /**
           * Easily confused with `requires_approval`. That one is stored and is set when the
           * invite is created; this one is the answer of the function `needs_approval` for the row
           * and may take more into account.
           */
          needs_approval: boolean | null;
        };
        Insert: {
          conversation_id: string;
          created_at?: string;
          expires_at?: string | null;
          id?: string;
          max_uses?: number | null;
          requires_approval: boolean;
          revoked_at?: string | null;
          token?: string;
          uses?: number;
        };
        Update: {
          conversation_id?: string;
          created_at?: string;
          expires_at?: string | null;
          id?: string;
          max_uses?: number | null;
          requires_approval?: boolean;
          revoked_at?: string | null;
          token?: string;
          uses?: number;
        };
        Relationships: [
          {
            foreignKeyName: 'group_invites_conversation_id_fkey';
            columns: ['conversation_id'];
            isOneToOne: false;
            referencedRelation: 'conversations';
            referencedColumns: ['id'];
          },
        ];
      };
      group_join_requests: {
        Row: {
          conversation_id: string;
          created_at: string;
          id: string;
          /**
           * Ordinary text, unlike `via` below, which is an enum. A misspelt status compiles and is
           * noticed only at run time, if at all.
           */
          status: string;
          user_id: string;
          via: Database['public']['Enums']['group_join_requests_via'];
        };
        Insert: {
          conversation_id: string;
          created_at?: string;
          id?: string;
          status?: string;
          user_id: string;
          via: Database['public']['Enums']['group_join_requests_via'];
        };
        Update: {
          conversation_id?: string;
          created_at?: string;
          id?: string;
          status?: string;
          user_id?: string;
          via?: Database['public']['Enums']['group_join_requests_via'];
        };
        Relationships: [
          {
            foreignKeyName: 'group_join_requests_conversation_id_fkey';
            columns: ['conversation_id'];
            isOneToOne: false;
            referencedRelation: 'conversations';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'group_join_requests_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Keeps what can be set for a group apart from `conversations`, with at most one row per
       * conversation.
       */
      group_settings: {
        Row: {
          avatar_data: string | null;
          conversation_id: string;
          deleted_at: string | null;
          description: string | null;
          join_approval_required: boolean;
          only_admins_edit_info: boolean;
          only_admins_send: boolean;
        };
        /**
         * With `conversation_id` alone, a row is complete: the three switches have defaults and
         * the other columns may be null.
         */
        Insert: {
          avatar_data?: string | null;
          conversation_id: string;
          deleted_at?: string | null;
          description?: string | null;
          join_approval_required?: boolean;
          only_admins_edit_info?: boolean;
          only_admins_send?: boolean;
        };
        Update: {
          avatar_data?: string | null;
          conversation_id?: string;
          deleted_at?: string | null;
          description?: string | null;
          join_approval_required?: boolean;
          only_admins_edit_info?: boolean;
          only_admins_send?: boolean;
        };
        Relationships: [
          {
            foreignKeyName: 'group_settings_conversation_id_fkey';
            columns: ['conversation_id'];
            isOneToOne: true;
            referencedRelation: 'conversations';
            referencedColumns: ['id'];
          },
        ];
      };
      invite_attempts: {
        Row: {
          /**
           * An array on a single row per person takes the place of one row per attempt. To add an
           * attempt, the whole array is written again, so two writers at the same moment can
           * overwrite each other unless the database locks the row.
           */
          latest: string[];
          user_id: string;
        };
        Insert: {
          latest: string[];
          user_id: string;
        };
        Update: {
          latest?: string[];
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'invite_attempts_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: true;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * At most one row per person, with the time in `at`. `user_settings` has a column of the
       * same name, but that one holds 'everyone', 'contacts' or 'nobody', which is a choice and
       * not a time.
       */
      last_seen: {
        Row: {
          at: string;
          user_id: string;
        };
        Insert: {
          at: string;
          user_id: string;
        };
        Update: {
          at?: string;
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'last_seen_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: true;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * The rules to which the rows in `allowances` refer through `kind`. Neither the amount nor
       * the time has a default, so a new limit has to state both.
       */
      limits: {
        Row: {
          amount: number;
          /**
           * The key of this table is text and no enum. The function `spend` takes `p_kind` as a
           * string too, so a kind that does not exist here is not caught by the compiler.
           */
          kind: string;
          refilled_in: string;
        };
        Insert: {
          amount: number;
          kind: string;
          refilled_in: string;
        };
        Update: {
          amount?: number;
          kind?: string;
          refilled_in?: string;
        };
        Relationships: [];
      };
      /**
       * Describes an uploaded file of a conversation. `arrived_at` and `message_id` can be null,
       * so a row may exist before the file has come in and before a message uses it.
       */
      media: {
        Row: {
          arrived_at: string | null;
          conversation_id: string;
          created_at: string;
          file: string;
          id: string;
          /**
           * Files and messages point at each other, but only this column has a foreign key.
           * `messages.media_id` has none listed, so embed from this side or through this key.
           */
          message_id: string | null;
          size: number;
          user_id: string;
        };
        Insert: {
          arrived_at?: string | null;
          conversation_id: string;
          created_at?: string;
          file: string;
          id?: string;
          message_id?: string | null;
          size: number;
          user_id: string;
        };
        Update: {
          arrived_at?: string | null;
          conversation_id?: string;
          created_at?: string;
          file?: string;
          id?: string;
          message_id?: string | null;
          size?: number;
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'media_conversation_id_fkey';
            columns: ['conversation_id'];
            isOneToOne: false;
            referencedRelation: 'conversations';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'media_message_id_fkey';
            columns: ['message_id'];
            isOneToOne: false;
            referencedRelation: 'messages';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'media_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * One row belongs to a device and a sender, and `latest` is an array of strings. Neither id
       * has a foreign key listed, so nothing can be embedded from here.
       */
      message_buzzes: {
        Row: {
          device_id: string;
          latest: string[];
          sender_id: string;
        };
        Insert: {
          device_id: string;
          latest: string[];
          sender_id: string;
        };
        Update: {
          device_id?: string;
          latest?: string[];
          sender_id?: string;
        };
        Relationships: [];
      };
      /**
       * The content is in `ciphertext`, which is the one column for it, so the database can sort,
       * expire and deliver messages but offers no readable text to search. Everything that a query
       * can filter by is in the other columns.
       */
      messages: {
        Row: {
          ciphertext: string;
          conversation_id: string;
          created_at: string;
          /**
           * A deleted message can keep its row, because this is a nullable time. Readers have to
           * expect rows with a value here and must not take `ciphertext` for something to show
           * without looking.
           */
          deleted_at: string | null;
          expires_at: string | null;
          id: string;
          media_id: string | null;
          /**
           * Not every row is something to show as a message of its own: besides 'text' and 'media'
           * there are 'reaction', 'system' and 'control'.
           */
          message_type: Database['public']['Enums']['messages_message_type'];
          only_for: string | null;
          /**
           * No relationship is listed for this column, so a query can't embed the message that was
           * answered. It has to be found by its id, and code should cope if it is not there.
           */
          reply_to_message_id: string | null;
          sender_device_id: string;
          sender_user_id: string;
          timer_seconds: number | null;
        };
        Insert: {
          ciphertext: string;
          conversation_id: string;
          created_at?: string;
          deleted_at?: string | null;
          expires_at?: string | null;
          /**
           * Without a default, so the id is chosen before the row is written. The sender knows it
           * at once, and a repeated insert with the same id fails instead of adding a second
           * message if the id is the table's key.
           */
          id: string;
          media_id?: string | null;
          message_type: Database['public']['Enums']['messages_message_type'];
          only_for?: string | null;
          reply_to_message_id?: string | null;
          sender_device_id: string;
          sender_user_id: string;
          timer_seconds?: number | null;
        };
        Update: {
          ciphertext?: string;
          conversation_id?: string;
          created_at?: string;
          deleted_at?: string | null;
          expires_at?: string | null;
          id?: string;
          media_id?: string | null;
          message_type?: Database['public']['Enums']['messages_message_type'];
          only_for?: string | null;
          reply_to_message_id?: string | null;
          sender_device_id?: string;
          sender_user_id?: string;
          timer_seconds?: number | null;
        };
        Relationships: [
          {
            foreignKeyName: 'messages_conversation_id_fkey';
            columns: ['conversation_id'];
            isOneToOne: false;
            referencedRelation: 'conversations';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'messages_sender_user_id_fkey';
            columns: ['sender_user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * A supply of public keys for a device. `claimed_at` and `claimed_by` are null until a key
       * is given out, so a count of the ones left has to leave out claimed rows.
       */
      one_time_prekeys: {
        Row: {
          claimed_at: string | null;
          claimed_by: string | null;
          device_id: string;
          /**
           * A number, although most ids in this schema are strings, and without a default. The
           * device numbers its keys itself, so the same number can be expected on different
           * devices.
           */
          id: number;
          public_key: string;
        };
        Insert: {
          claimed_at?: string | null;
          claimed_by?: string | null;
          device_id: string;
          id: number;
          public_key: string;
        };
        Update: {
          claimed_at?: string | null;
          claimed_by?: string | null;
          device_id?: string;
          id?: number;
          public_key?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'one_time_prekeys_device_id_fkey';
            columns: ['device_id'];
            isOneToOne: false;
            referencedRelation: 'devices';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'one_time_prekeys_device_id_fkey';
            columns: ['device_id'];
            isOneToOne: false;
            referencedRelation: 'push_devices';
            referencedColumns: ['device_id'];
          },
        ];
      };
      /**
       * The table to which most links to a person lead. It has no foreign key to another table
       * listed, so a person's devices, settings and memberships are reached from their side.
       */
      profiles: {
        Row: {
          about: string | null;
          avatar_reference: string | null;
          /**
           * Name and username can both be null. Code that shows a person needs a replacement for
           * the case that neither is there.
           */
          display_name: string | null;
          id: string;
          username: string | null;
        };
        Insert: {
          about?: string | null;
          avatar_reference?: string | null;
          display_name?: string | null;
          /**
           * The only required column, and it has no default: the id has to exist before the
           * profile does. For a bot, `bots.user_id` then refers to it.
           */
          id: string;
          username?: string | null;
        };
        Update: {
          about?: string | null;
          avatar_reference?: string | null;
          display_name?: string | null;
          id?: string;
          username?: string | null;
        };
        Relationships: [];
      };
      /**
       * Pairs a device with a conversation and says nothing more; the existence of the row is the
       * information. `device_id` leads to `devices` and, for queries, to the view `push_devices`
       * as well.
       */
      push_chat_channels: {
        Row: {
          conversation_id: string;
          device_id: string;
        };
        Insert: {
          conversation_id: string;
          device_id: string;
        };
        Update: {
          conversation_id?: string;
          device_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'push_chat_channels_conversation_id_fkey';
            columns: ['conversation_id'];
            isOneToOne: false;
            referencedRelation: 'conversations';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'push_chat_channels_device_id_fkey';
            columns: ['device_id'];
            isOneToOne: false;
            referencedRelation: 'devices';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'push_chat_channels_device_id_fkey';
            columns: ['device_id'];
            isOneToOne: false;
            referencedRelation: 'push_devices';
            referencedColumns: ['device_id'];
          },
        ];
      };
      /**
       * Notes which token a ticket was for and when it was sent. The token has no foreign key to
       * `push_tokens`, so a ticket can outlast the token that it mentions.
       */
      push_tickets: {
        Row: {
          id: string;
          sent_at: string;
          token: string;
        };
        Insert: {
          id: string;
          sent_at?: string;
          token: string;
        };
        Update: {
          id?: string;
          sent_at?: string;
          token?: string;
        };
        Relationships: [];
      };
      push_tokens: {
        Row: {
          device_id: string;
          /**
           * Free text, so the compiler accepts any platform name. Compare it with exactly the
           * string that was written on insert.
           */
          platform: string;
          token: string;
          updated_at: string;
        };
        Insert: {
          device_id: string;
          platform: string;
          token: string;
          updated_at?: string;
        };
        Update: {
          device_id?: string;
          platform?: string;
          token?: string;
          updated_at?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'push_tokens_device_id_fkey';
            columns: ['device_id'];
            /**
             * A device has at most one token. When it gets a new one, the row has to be updated or
             * upserted by `device_id`, because a second insert would break the unique key.
             */
            isOneToOne: true;
            referencedRelation: 'devices';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'push_tokens_device_id_fkey';
            columns: ['device_id'];
            isOneToOne: true;
            referencedRelation: 'push_devices';
            referencedColumns: ['device_id'];
          },
        ];
      };
      reports: {
        Row: {
          /**
           * Can be null, so a person can be reported without a conversation. No foreign key is
           * listed for it, and the conversation may be gone by the time the report is read.
           */
          conversation_id: string | null;
          created_at: string;
          id: string;
          reason: Database['public']['Enums']['reports_reason'];
          reported_user_id: string;
          user_id: string;
        };
        Insert: {
          conversation_id?: string | null;
          created_at?: string;
          id?: string;
          reason: Database['public']['Enums']['reports_reason'];
          reported_user_id: string;
          /**
           * Has a default, while `reported_user_id` does not. Of the two people in a report, only
           * the reported one can be embedded, because only that column has a relationship.
           */
          user_id?: string;
        };
        Update: {
          conversation_id?: string | null;
          created_at?: string;
          id?: string;
          reason?: Database['public']['Enums']['reports_reason'];
          reported_user_id?: string;
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'reports_reported_user_id_fkey';
            columns: ['reported_user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Keeps the devices that rang for a call in one array, with at most one row per call. The
       * ids in the array can't have foreign keys, so a listed device may have been removed since.
       */
      rung_phones: {
        Row: {
          call_id: string;
          device_ids: string[];
          rung_at: string;
        };
        Insert: {
          call_id: string;
          device_ids: string[];
          rung_at?: string;
        };
        Update: {
          call_id?: string;
          device_ids?: string[];
          rung_at?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'rung_phones_call_id_fkey';
            columns: ['call_id'];
            isOneToOne: true;
            referencedRelation: 'call_sessions';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Encrypted events that belong to a person and were sent by one of the devices. The id comes
       * from the sender, while `user_id` has a default.
       */
      self_sync_events: {
        Row: {
          ciphertext: string;
          created_at: string;
          id: string;
          /**
           * No relationship is listed, so a receiving device compares this id itself, for example
           * to pass over events that it sent.
           */
          sender_device_id: string;
          user_id: string;
        };
        Insert: {
          ciphertext: string;
          created_at?: string;
          id: string;
          sender_device_id: string;
          user_id?: string;
        };
        Update: {
          ciphertext?: string;
          created_at?: string;
          id?: string;
          sender_device_id?: string;
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'self_sync_events_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * A log entry keeps its description as finished text in `summary`. Only the space has a
       * foreign key; the person who acted and the target are bare ids.
       */
      space_audit_log: {
        Row: {
          action: Database['public']['Enums']['space_audit_log_action'];
          actor_id: string;
          created_at: string;
          id: string;
          reason: string | null;
          space_id: string;
          summary: string;
          /**
           * The type does not say to what the id belongs. Judging by actions such as 'ROLE_UPDATE'
           * and 'MEMBER_KICK', it has to be read together with `action`.
           */
          target_id: string | null;
        };
        Insert: {
          action: Database['public']['Enums']['space_audit_log_action'];
          actor_id: string;
          created_at?: string;
          id?: string;
          reason?: string | null;
          space_id: string;
          summary: string;
          target_id?: string | null;
        };
        Update: {
          action?: Database['public']['Enums']['space_audit_log_action'];
          actor_id?: string;
          created_at?: string;
          id?: string;
          reason?: string | null;
          space_id?: string;
          summary?: string;
          target_id?: string | null;
        };
        Relationships: [
          {
            foreignKeyName: 'space_audit_log_space_id_fkey';
            columns: ['space_id'];
            isOneToOne: false;
            referencedRelation: 'spaces';
            referencedColumns: ['id'];
          },
        ];
      };
      space_bans: {
        Row: {
          /**
           * Unlike `user_id`, this column has no relationship. A list of bans can embed the banned
           * person's profile in one query, but the name behind `banned_by` needs a second one.
           */
          banned_by: string;
          created_at: string;
          reason: string | null;
          space_id: string;
          user_id: string;
        };
        Insert: {
          banned_by: string;
          created_at?: string;
          reason?: string | null;
          space_id: string;
          user_id: string;
        };
        Update: {
          banned_by?: string;
          created_at?: string;
          reason?: string | null;
          space_id?: string;
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'space_bans_space_id_fkey';
            columns: ['space_id'];
            isOneToOne: false;
            referencedRelation: 'spaces';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'space_bans_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Categories, channels and threads are all rows of this table, told apart by `type`.
       * `parent_id` leads from one to the other. Many settings matter to some types only, for
       * example `bitrate` or `slowmode_sec`, yet their columns exist on each row.
       */
      space_channels: {
        Row: {
          applied_tags: string[];
          bitrate: number;
          created_at: string;
          id: string;
          /**
           * Worked out by the database from the rest of the row, as `never` in `Insert` and
           * `Update` shows. To change it, change what it depends on.
           */
          is_thread: boolean | null;
          last_activity_at: string;
          /**
           * This column and `starter_message_id` have no foreign key listed, so they can name a
           * message that has been deleted. Treat them as hints and not as a promise that the
           * message is there.
           */
          last_message_id: string | null;
          locked: boolean;
          message_count: number;
          name: string;
          nsfw: boolean;
          /**
           * An array of the composite type `space_overwrite`, stored on the channel itself and not
           * in a table of its own. A change to one entry has to write the array again, which is
           * what makes lost updates possible if two people edit at once.
           */
          overwrites: Database['public']['CompositeTypes']['space_overwrite'][];
          owner_id: string | null;
          parent_id: string | null;
          position: number;
          require_tag: boolean;
          /**
           * A number with a default that the writer need not supply. The function `space_revise`
           * takes a channel and message ids and returns nothing.
           */
          revision: number;
          slowmode_sec: number;
          space_id: string;
          starter_message_id: string | null;
          synced: boolean;
          /**
           * The tags that a channel offers are JSON, while `applied_tags` on a row is an array of
           * strings. The database can't link the two, so a string there may have no matching tag
           * any more.
           */
          tags: NonNullable<Json>;
          topic: string | null;
          type: Database['public']['Enums']['space_channels_type'];
          user_limit: number;
          view_id: string | null;
          /**
           * From here on, the keys are results of database functions with the same names and no
           * stored columns. A query has to name the ones it wants, since `*` leaves them out.
           */
          space_channel_json: Json | null;
          /**
           * The function returns a whole row of this same table, so the result has the stored
           * columns but not the computed ones. It can be null, and then there is nothing to read
           * from it.
           */
          space_governing: {
            applied_tags: string[];
            bitrate: number;
            created_at: string;
            id: string;
            is_thread: boolean | null;
            last_activity_at: string;
            last_message_id: string | null;
            locked: boolean;
            message_count: number;
            name: string;
            nsfw: boolean;
            overwrites: Database['public']['CompositeTypes']['space_overwrite'][];
            owner_id: string | null;
            parent_id: string | null;
            position: number;
            require_tag: boolean;
            revision: number;
            slowmode_sec: number;
            space_id: string;
            starter_message_id: string | null;
            synced: boolean;
            tags: NonNullable<Json>;
            topic: string | null;
            type: Database['public']['Enums']['space_channels_type'];
            user_limit: number;
            view_id: string | null;
          } | null;
          space_is_for_all: boolean | null;
          space_is_open: boolean | null;
          space_moderates_stage: boolean | null;
          /**
           * The function behind this key returns nothing, so there is no value to expect here. It
           * is listed merely because it takes a row of this table, as the ones with real results
           * do.
           */
          space_require_managing: undefined | null;
          space_unlink_thread: undefined | null;
          space_viewer_topics: string[] | null;
          space_viewers: string[] | null;
        };
        Insert: {
          applied_tags?: string[];
          bitrate?: number;
          created_at?: string;
          id?: string;
          /**
           * `never` forbids the key, so an attempt to set a generated column fails while compiling
           * and not first in the database. `view_id` below is protected in the same way.
           */
          is_thread?: never;
          last_activity_at?: string;
          last_message_id?: string | null;
          locked?: boolean;
          message_count?: number;
          name: string;
          nsfw?: boolean;
          overwrites?: Database['public']['CompositeTypes']['space_overwrite'][];
          owner_id?: string | null;
          parent_id?: string | null;
          position?: number;
          require_tag?: boolean;
          revision?: number;
          slowmode_sec?: number;
          space_id: string;
          starter_message_id?: string | null;
          synced?: boolean;
          tags?: NonNullable<Json>;
          topic?: string | null;
          /**
           * Required besides `name` and `space_id`. These three are enough for a new channel,
           * because the rest is nullable or has a default.
           */
          type: Database['public']['Enums']['space_channels_type'];
          user_limit?: number;
          view_id?: never;
        };
        Update: {
          applied_tags?: string[];
          bitrate?: number;
          created_at?: string;
          id?: string;
          is_thread?: never;
          last_activity_at?: string;
          last_message_id?: string | null;
          locked?: boolean;
          message_count?: number;
          name?: string;
          nsfw?: boolean;
          overwrites?: Database['public']['CompositeTypes']['space_overwrite'][];
          owner_id?: string | null;
          parent_id?: string | null;
          position?: number;
          require_tag?: boolean;
          revision?: number;
          slowmode_sec?: number;
          space_id?: string;
          starter_message_id?: string | null;
          synced?: boolean;
          tags?: NonNullable<Json>;
          topic?: string | null;
          type?: Database['public']['Enums']['space_channels_type'];
          user_limit?: number;
          view_id?: never;
        };
        Relationships: [
          {
            foreignKeyName: 'space_channels_space_id_fkey';
            columns: ['space_id'];
            isOneToOne: false;
            referencedRelation: 'spaces';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'space_channels_space_id_parent_id_fkey';
            /**
             * A foreign key over two columns; they are matched by position, `space_id` with
             * `space_id` and `parent_id` with `id`. The parent must therefore belong to the same
             * space. With a null `parent_id`, Postgres does not check the pair at all.
             */
            columns: ['space_id', 'parent_id'];
            isOneToOne: false;
            referencedRelation: 'space_channels';
            referencedColumns: ['space_id', 'id'];
          },
        ];
      };
      /**
       * Holds bare ids of channels, without a link to `space_channels`. A foreign key would not
       * allow an id to stay after its channel is gone.
       */
      space_dropped_channels: {
        Row: {
          id: string;
        };
        Insert: {
          id: string;
        };
        Update: {
          id?: string;
        };
        Relationships: [];
      };
      /**
       * The same idea as `space_dropped_channels`, but for the names of stored objects.
       * `space_messages.objects` and `space_files.object` hold strings of that sort too.
       */
      space_dropped_objects: {
        Row: {
          name: string;
        };
        Insert: {
          name: string;
        };
        Update: {
          name?: string;
        };
        Relationships: [];
      };
      /**
       * Files and folders are rows of one table. A folder has no size or type, so `size`, `mime`,
       * `object` and `url` can be null, and `is_folder` has to be tested first.
       */
      space_files: {
        Row: {
          channel_id: string | null;
          created_at: string;
          id: string;
          is_folder: boolean;
          message_id: string | null;
          mime: string | null;
          /**
           * The readable name can be null, and so can `sealed`. A caller that lists files has to
           * be ready for a row with only one of them.
           */
          name: string | null;
          object: string | null;
          parent_id: string | null;
          sealed: string | null;
          size: number | null;
          space_id: string;
          uploader_id: string;
          url: string | null;
        };
        Insert: {
          channel_id?: string | null;
          created_at?: string;
          id?: string;
          is_folder: boolean;
          message_id?: string | null;
          mime?: string | null;
          name?: string | null;
          /**
           * Generated by the database, so it can be read but not written. The function
           * `space_object_of` turns a URL into a string, which hints that a change of `url`
           * changes this as well.
           */
          object?: never;
          parent_id?: string | null;
          sealed?: string | null;
          size?: number | null;
          space_id: string;
          /**
           * Has a default, so an insert may leave it out. There is no relationship for it, so the
           * uploader's profile can't be embedded.
           */
          uploader_id?: string;
          url?: string | null;
        };
        Update: {
          channel_id?: string | null;
          created_at?: string;
          id?: string;
          is_folder?: boolean;
          message_id?: string | null;
          mime?: string | null;
          name?: string | null;
          object?: never;
          parent_id?: string | null;
          sealed?: string | null;
          size?: number | null;
          space_id?: string;
          uploader_id?: string;
          url?: string | null;
        };
        Relationships: [
          {
            foreignKeyName: 'space_files_channel_id_fkey';
            columns: ['channel_id'];
            isOneToOne: false;
            referencedRelation: 'space_channels';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'space_files_message_id_fkey';
            columns: ['message_id'];
            isOneToOne: false;
            referencedRelation: 'space_messages';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'space_files_parent_id_fkey';
            columns: ['parent_id'];
            isOneToOne: false;
            /**
             * The table refers to itself: a file's parent is another row here. A top-level entry
             * has a null `parent_id`. The types do not ensure that the parent is a folder.
             */
            referencedRelation: 'space_files';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'space_files_space_id_fkey';
            columns: ['space_id'];
            isOneToOne: false;
            referencedRelation: 'spaces';
            referencedColumns: ['id'];
          },
        ];
      };
      space_guardian_rules: {
        Row: {
          enabled: boolean;
          exempt_role_ids: string[];
          id: string;
          invite_links: string[];
          keywords: string[];
          /**
           * Selects what a rule looks at. The columns for each kind sit side by side, such as
           * `keywords`, `invite_links` and `mention_limit`, and nothing here forbids filling one
           * that does not fit the kind.
           */
          kind: Database['public']['Enums']['space_guardian_rules_kind'];
          mention_limit: number | null;
          name: string;
          saved_at: string;
          space_id: string;
        };
        /**
         * The arrays have no defaults, so a rule without keywords or exempt roles has to send
         * empty arrays. Only `mention_limit` and `saved_at` may be left out.
         */
        Insert: {
          enabled: boolean;
          exempt_role_ids: string[];
          id: string;
          invite_links: string[];
          keywords: string[];
          kind: Database['public']['Enums']['space_guardian_rules_kind'];
          mention_limit?: number | null;
          name: string;
          saved_at?: string;
          space_id: string;
        };
        Update: {
          enabled?: boolean;
          exempt_role_ids?: string[];
          id?: string;
          invite_links?: string[];
          keywords?: string[];
          kind?: Database['public']['Enums']['space_guardian_rules_kind'];
          mention_limit?: number | null;
          name?: string;
          saved_at?: string;
          space_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'space_guardian_rules_space_id_fkey';
            columns: ['space_id'];
            isOneToOne: false;
            referencedRelation: 'spaces';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Refers to an invite by its `code`, since `space_invites` has no separate id.
       * `group_invite_uses` does the same job for groups with an `invite_id`.
       */
      space_invite_uses: {
        Row: {
          code: string;
          user_id: string;
        };
        Insert: {
          code: string;
          user_id: string;
        };
        Update: {
          code?: string;
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'space_invite_uses_code_fkey';
            columns: ['code'];
            isOneToOne: false;
            referencedRelation: 'space_invites';
            referencedColumns: ['code'];
          },
          {
            foreignKeyName: 'space_invite_uses_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      space_invites: {
        Row: {
          channel_id: string | null;
          code: string;
          created_at: string;
          inviter_id: string;
          /**
           * A number that is never null, and `max_uses` is the same. In `group_invites`, the end
           * and the maximum can be null instead. Code shared by both kinds of invite must
           * therefore not test for null alone to find out whether there is a limit.
           */
          max_age_sec: number;
          max_uses: number;
          space_id: string;
          uses: number;
          /**
           * Worked out by the function of the same name from the row, so that the rules for an
           * invite are in one place. Prefer it to comparing age and uses again in the client.
           */
          space_invite_works: boolean | null;
        };
        Insert: {
          channel_id?: string | null;
          code: string;
          created_at?: string;
          inviter_id: string;
          max_age_sec: number;
          max_uses: number;
          space_id: string;
          uses?: number;
        };
        Update: {
          channel_id?: string | null;
          code?: string;
          created_at?: string;
          inviter_id?: string;
          max_age_sec?: number;
          max_uses?: number;
          space_id?: string;
          uses?: number;
        };
        Relationships: [
          {
            foreignKeyName: 'space_invites_inviter_id_fkey';
            columns: ['inviter_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'space_invites_space_id_channel_id_fkey';
            /**
             * Because the pair is checked together, an invite can't name a channel of another
             * space. An invite without a channel has null there, and then only
             * `space_invites_space_id_fkey` applies.
             */
            columns: ['space_id', 'channel_id'];
            isOneToOne: false;
            referencedRelation: 'space_channels';
            referencedColumns: ['space_id', 'id'];
          },
          {
            foreignKeyName: 'space_invites_space_id_fkey';
            columns: ['space_id'];
            isOneToOne: false;
            referencedRelation: 'spaces';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * One envelope is meant for one device and one version of a space's key. When the version
       * goes up, the existing rows do not fit the new version, and the devices need new envelopes.
       */
      space_key_envelopes: {
        Row: {
          device_id: string;
          /**
           * The content is free JSON to the database and to the compiler. The device that opens it
           * has to check its shape.
           */
          envelope: NonNullable<Json>;
          key_version: number;
          space_id: string;
        };
        Insert: {
          device_id: string;
          envelope: NonNullable<Json>;
          key_version: number;
          space_id: string;
        };
        Update: {
          device_id?: string;
          envelope?: NonNullable<Json>;
          key_version?: number;
          space_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'space_key_envelopes_device_id_fkey';
            columns: ['device_id'];
            isOneToOne: false;
            referencedRelation: 'devices';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'space_key_envelopes_device_id_fkey';
            columns: ['device_id'];
            isOneToOne: false;
            referencedRelation: 'push_devices';
            referencedColumns: ['device_id'];
          },
          {
            foreignKeyName: 'space_key_envelopes_space_id_key_version_fkey';
            /**
             * An envelope can exist only for a version that is listed in `space_keys`. The row
             * there has to be written first, or the insert fails.
             */
            columns: ['space_id', 'key_version'];
            isOneToOne: false;
            referencedRelation: 'space_keys';
            referencedColumns: ['space_id', 'key_version'];
          },
        ];
      };
      /**
       * Has no column for a key, merely a version number per space. It records which versions
       * exist, so that `space_key_envelopes` can refer to them.
       */
      space_keys: {
        Row: {
          key_version: number;
          space_id: string;
        };
        Insert: {
          key_version: number;
          space_id: string;
        };
        Update: {
          key_version?: number;
          space_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'space_keys_space_id_fkey';
            columns: ['space_id'];
            isOneToOne: false;
            referencedRelation: 'spaces';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Refers to the space and the person separately and not to `space_members`. A row can
       * therefore stay when the membership ends, whereas `space_members.timed_out_until` goes with
       * its row.
       */
      space_left_timeouts: {
        Row: {
          space_id: string;
          /**
           * Required here, because a row without an end would say nothing. In `space_members` the
           * same column is nullable, as most members can be expected to have no timeout.
           */
          timed_out_until: string;
          user_id: string;
        };
        Insert: {
          space_id: string;
          timed_out_until: string;
          user_id: string;
        };
        Update: {
          space_id?: string;
          timed_out_until?: string;
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'space_left_timeouts_space_id_fkey';
            columns: ['space_id'];
            isOneToOne: false;
            referencedRelation: 'spaces';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'space_left_timeouts_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * One row per person and space. Other tables refer to the pair `space_id` and `user_id`,
       * which is possible in Postgres only because the pair is unique.
       */
      space_members: {
        Row: {
          joined_at: string;
          nickname: string | null;
          /**
           * Roles are an array of ids without foreign keys. An id can therefore outlast its role,
           * and code that looks up roles should skip ids that it does not find in `space_roles`.
           */
          role_ids: string[];
          space_id: string;
          timed_out_until: string | null;
          user_id: string;
          /**
           * The result of the function with the same name. It is nullable like the other computed
           * keys, so test it before combining it with permission bits; in JavaScript, `null & 4`
           * is 0 and hides the problem.
           */
          space_base_permissions: number | null;
          space_member_json: Json | null;
        };
        Insert: {
          joined_at?: string;
          nickname?: string | null;
          role_ids?: string[];
          space_id: string;
          timed_out_until?: string | null;
          user_id: string;
        };
        Update: {
          joined_at?: string;
          nickname?: string | null;
          role_ids?: string[];
          space_id?: string;
          timed_out_until?: string | null;
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'space_members_space_id_fkey';
            columns: ['space_id'];
            isOneToOne: false;
            referencedRelation: 'spaces';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'space_members_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      space_message_reactions: {
        Row: {
          created_at: string;
          /**
           * Ordinary text, so more than a fixed set is possible. Unlike a reaction to a channel
           * post, an emoji here needs a check of its own if the set is to be limited.
           */
          emoji: string;
          message_id: string;
          user_id: string;
        };
        Insert: {
          created_at?: string;
          emoji: string;
          message_id: string;
          user_id: string;
        };
        Update: {
          created_at?: string;
          emoji?: string;
          message_id?: string;
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'space_message_reactions_message_id_fkey';
            columns: ['message_id'];
            isOneToOne: false;
            referencedRelation: 'space_messages';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'space_message_reactions_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * A message has its text in `content` or in `ciphertext`. Both are nullable, and so is
       * `key_version`, so a reader has to find out from the row which form it has. The spaces know
       * a `mode`, but the types do not connect it with these columns.
       */
      space_messages: {
        Row: {
          attachments: NonNullable<Json>;
          author_id: string;
          channel_id: string;
          ciphertext: string | null;
          content: string | null;
          created_at: string;
          edited_at: string | null;
          id: string;
          key_version: number | null;
          kind: Database['public']['Enums']['space_messages_kind'];
          mention_everyone: boolean;
          mention_roles: string[];
          mentions: string[];
          nonce: string | null;
          /**
           * Generated from the row by the database, as `never` in `Insert` shows. Change `content`
           * and let it follow.
           */
          normalized_content: string | null;
          /**
           * Names of stored objects as an array, separate from the JSON in `attachments`. Code
           * that changes one has to consider whether the other still matches.
           */
          objects: string[];
          pinned: boolean;
          reply_to_id: string | null;
          space_id: string;
          thread_id: string | null;
          space_message_json: Json | null;
        };
        Insert: {
          attachments?: NonNullable<Json>;
          author_id: string;
          channel_id: string;
          ciphertext?: string | null;
          content?: string | null;
          /**
           * Has no default, unlike `messages.created_at`, so it must be supplied with the message.
           */
          created_at: string;
          edited_at?: string | null;
          id?: string;
          key_version?: number | null;
          kind: Database['public']['Enums']['space_messages_kind'];
          mention_everyone?: boolean;
          mention_roles?: string[];
          mentions?: string[];
          nonce?: string | null;
          normalized_content?: never;
          objects?: string[];
          pinned?: boolean;
          reply_to_id?: string | null;
          space_id: string;
          thread_id?: string | null;
        };
        Update: {
          attachments?: NonNullable<Json>;
          author_id?: string;
          channel_id?: string;
          ciphertext?: string | null;
          content?: string | null;
          created_at?: string;
          edited_at?: string | null;
          id?: string;
          key_version?: number | null;
          kind?: Database['public']['Enums']['space_messages_kind'];
          mention_everyone?: boolean;
          mention_roles?: string[];
          mentions?: string[];
          nonce?: string | null;
          normalized_content?: never;
          objects?: string[];
          pinned?: boolean;
          reply_to_id?: string | null;
          space_id?: string;
          thread_id?: string | null;
        };
        Relationships: [
          {
            /**
             * The author is the only relationship of this table. The channel, the space, the
             * thread and the answered message are ids without a foreign key listed, so they have
             * to be looked up separately.
             */
            foreignKeyName: 'space_messages_author_id_fkey';
            columns: ['author_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      space_notification_settings: {
        Row: {
          /**
           * Null is possible, so a person can have a setting for the space as a whole besides
           * settings for channels. In SQL, a filter for that row needs `is null`, because a
           * comparison with null does not match.
           */
          channel_id: string | null;
          /**
           * Null differs from 'nothing': it means that no level is set, while 'nothing' is a
           * level. Keep the two apart when falling back from the channel to the space.
           */
          level: Database['public']['Enums']['space_notification_settings_level'] | null;
          muted_until: string | null;
          space_id: string;
          user_id: string;
        };
        Insert: {
          channel_id?: string | null;
          level?: Database['public']['Enums']['space_notification_settings_level'] | null;
          muted_until?: string | null;
          space_id: string;
          user_id: string;
        };
        Update: {
          channel_id?: string | null;
          level?: Database['public']['Enums']['space_notification_settings_level'] | null;
          muted_until?: string | null;
          space_id?: string;
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'space_notification_settings_channel_id_fkey';
            columns: ['channel_id'];
            isOneToOne: false;
            referencedRelation: 'space_channels';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'space_notification_settings_space_id_user_id_fkey';
            /**
             * Points at the membership by both of its columns, so a setting can't exist for
             * somebody who is not a member of that space.
             */
            columns: ['space_id', 'user_id'];
            isOneToOne: false;
            referencedRelation: 'space_members';
            referencedColumns: ['space_id', 'user_id'];
          },
        ];
      };
      /**
       * How far a member has read in a channel. Here `channel_id` is required, unlike in
       * `space_notification_settings`, so there is no row for a space as a whole.
       */
      space_read_states: {
        Row: {
          channel_id: string;
          last_read_message_id: string | null;
          /**
           * Has a default and is not null, so a new row can be written without it and a reader can
           * add the counts up without testing for null.
           */
          mention_count: number;
          space_id: string;
          user_id: string;
          wrote_at: string | null;
        };
        Insert: {
          channel_id: string;
          last_read_message_id?: string | null;
          mention_count?: number;
          space_id: string;
          user_id: string;
          wrote_at?: string | null;
        };
        Update: {
          channel_id?: string;
          last_read_message_id?: string | null;
          mention_count?: number;
          space_id?: string;
          user_id?: string;
          wrote_at?: string | null;
        };
        Relationships: [
          {
            foreignKeyName: 'space_read_states_channel_id_fkey';
            columns: ['channel_id'];
            isOneToOne: false;
            referencedRelation: 'space_channels';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'space_read_states_space_id_user_id_fkey';
            columns: ['space_id', 'user_id'];
            isOneToOne: false;
            /**
             * As the row hangs on the membership, it can't outlive it. Somebody who joins again
             * should not expect to find the old state.
             */
            referencedRelation: 'space_members';
            referencedColumns: ['space_id', 'user_id'];
          },
        ];
      };
      space_roles: {
        Row: {
          color: number;
          hoist: boolean;
          icon: string | null;
          id: string;
          mentionable: boolean;
          name: string;
          /**
           * Permissions are bits of one number. JavaScript's `&` and `|` cut their operands to 32
           * bits, so bits from the 33rd up need `BigInt` or the database functions such as
           * `space_holds`.
           */
          permissions: number;
          position: number;
          self_assignable: boolean;
          space_id: string;
          /**
           * Depends on who asks as well as on the role, since the function takes nothing but the
           * row and still has to judge somebody. Do not cache it across accounts.
           */
          space_may_manage: boolean | null;
          space_role_json: Json | null;
        };
        Insert: {
          color?: number;
          hoist?: boolean;
          icon?: string | null;
          id?: string;
          mentionable?: boolean;
          name: string;
          permissions?: number;
          /**
           * The position has to be given, because `space_roles` has no default for it, unlike
           * `space_channels`, where it is optional. Both tables sort by such a number only if the
           * query says so.
           */
          position: number;
          self_assignable?: boolean;
          space_id: string;
        };
        Update: {
          color?: number;
          hoist?: boolean;
          icon?: string | null;
          id?: string;
          mentionable?: boolean;
          name?: string;
          permissions?: number;
          position?: number;
          self_assignable?: boolean;
          space_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'space_roles_space_id_fkey';
            columns: ['space_id'];
            isOneToOne: false;
            referencedRelation: 'spaces';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * At most one stage per channel, as the one-to-one key shows. Whether a stage is running is
       * told by the existence of the row, since no column says that it has ended.
       */
      space_stages: {
        Row: {
          channel_id: string;
          started_at: string;
          started_by: string;
          topic: string;
          space_stage_json: Json | null;
        };
        Insert: {
          channel_id: string;
          started_at?: string;
          started_by: string;
          topic: string;
        };
        Update: {
          channel_id?: string;
          started_at?: string;
          started_by?: string;
          topic?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'space_stages_channel_id_fkey';
            columns: ['channel_id'];
            isOneToOne: true;
            referencedRelation: 'space_channels';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Uploads are known by name and size and belong to a person, not to a space: there is no
       * `space_id` here. The function `space_begin_upload` takes the same name and size.
       */
      space_uploads: {
        Row: {
          created_at: string;
          name: string;
          size: number;
          user_id: string;
        };
        Insert: {
          created_at?: string;
          name: string;
          size: number;
          user_id: string;
        };
        Update: {
          created_at?: string;
          name?: string;
          size?: number;
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'space_uploads_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * What a person does in a voice channel. Columns that start with `self_` and those that
       * start with `server_` are separate, so a person counts as muted if either one says so, and
       * lifting one does not lift the other.
       */
      space_voice_states: {
        Row: {
          alive_at: string;
          channel_id: string;
          joined_at: string;
          request_to_speak_at: string | null;
          self_deaf: boolean;
          self_mute: boolean;
          self_stream: boolean;
          self_video: boolean;
          server_deaf: boolean;
          server_mute: boolean;
          space_id: string;
          suppress: boolean;
          user_id: string;
          space_voice_json: Json | null;
        };
        Insert: {
          alive_at?: string;
          channel_id: string;
          joined_at?: string;
          request_to_speak_at?: string | null;
          self_deaf?: boolean;
          /**
           * Required, and so is `suppress`, whereas the other switches have defaults. Whoever adds
           * the row must decide about these two.
           */
          self_mute: boolean;
          self_stream?: boolean;
          self_video?: boolean;
          server_deaf?: boolean;
          server_mute?: boolean;
          space_id: string;
          suppress: boolean;
          user_id: string;
        };
        Update: {
          alive_at?: string;
          channel_id?: string;
          joined_at?: string;
          request_to_speak_at?: string | null;
          self_deaf?: boolean;
          self_mute?: boolean;
          self_stream?: boolean;
          self_video?: boolean;
          server_deaf?: boolean;
          server_mute?: boolean;
          space_id?: string;
          suppress?: boolean;
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'space_voice_states_channel_id_fkey';
            columns: ['channel_id'];
            isOneToOne: false;
            referencedRelation: 'space_channels';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'space_voice_states_space_id_user_id_fkey';
            /**
             * Leads to the membership, so only members of the space can have a voice state. A
             * person who is removed from the space can't keep a row here.
             */
            columns: ['space_id', 'user_id'];
            isOneToOne: false;
            referencedRelation: 'space_members';
            referencedColumns: ['space_id', 'user_id'];
          },
        ];
      };
      /**
       * A space and the channels refer to each other. The space has to come first, with null for
       * `afk_channel_id` and `system_channel_id`; then its channels can be added, and only after
       * that can an update name them.
       */
      spaces: {
        Row: {
          accent: string;
          afk_channel_id: string | null;
          banner_url: string | null;
          created_at: string;
          default_notifications: number;
          description: string | null;
          icon_url: string | null;
          id: string;
          is_discoverable: boolean;
          /**
           * The number of the current key version, with a default. `space_keys` lists the versions
           * that exist, but no foreign key from here to there is listed.
           */
          key_version: number;
          member_count: number;
          mode: Database['public']['Enums']['spaces_mode'];
          name: string;
          owner_id: string;
          /**
           * The only one of the three channel columns without a relationship. The database does
           * not check it against `space_channels`, so it may name a channel that has been deleted.
           */
          rules_channel_id: string | null;
          system_channel_id: string | null;
          verification_level: number;
          /**
           * The last three keys are computed from the row and arrive as untyped JSON. Ask for the
           * one that is needed by name, and check its shape when reading it.
           */
          space_counts: Json | null;
          space_json: Json | null;
          space_listing: Json | null;
        };
        Insert: {
          accent: string;
          afk_channel_id?: string | null;
          banner_url?: string | null;
          created_at?: string;
          default_notifications?: number;
          description?: string | null;
          icon_url?: string | null;
          /**
           * The id, the accent, the mode, the name and the owner must be given. The id has no
           * default here although channels and roles have one, so it is known before the space
           * exists.
           */
          id: string;
          is_discoverable?: boolean;
          key_version?: number;
          member_count?: number;
          mode: Database['public']['Enums']['spaces_mode'];
          name: string;
          owner_id: string;
          rules_channel_id?: string | null;
          system_channel_id?: string | null;
          verification_level?: number;
        };
        Update: {
          accent?: string;
          afk_channel_id?: string | null;
          banner_url?: string | null;
          created_at?: string;
          default_notifications?: number;
          description?: string | null;
          icon_url?: string | null;
          id?: string;
          is_discoverable?: boolean;
          key_version?: number;
          member_count?: number;
          mode?: Database['public']['Enums']['spaces_mode'];
          name?: string;
          owner_id?: string;
          rules_channel_id?: string | null;
          system_channel_id?: string | null;
          verification_level?: number;
        };
        Relationships: [
          {
            foreignKeyName: 'spaces_id_afk_channel_id_fkey';
            /**
             * Matches the space's own `id` with the channel's `space_id`, so a space can name only
             * a channel of its own. As long as the channel is null, the pair is not checked.
             */
            columns: ['id', 'afk_channel_id'];
            isOneToOne: false;
            referencedRelation: 'space_channels';
            referencedColumns: ['space_id', 'id'];
          },
          {
            foreignKeyName: 'spaces_id_system_channel_id_fkey';
            columns: ['id', 'system_channel_id'];
            isOneToOne: false;
            referencedRelation: 'space_channels';
            referencedColumns: ['space_id', 'id'];
          },
          {
            foreignKeyName: 'spaces_owner_id_fkey';
            columns: ['owner_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      stories: {
        Row: {
          allow_replies: boolean;
          author_device_id: string;
          author_id: string;
          ciphertext: string;
          created_at: string;
          /**
           * Never null and with a default, so a story ends even if the writer does not say when.
           * `messages.expires_at` is nullable instead, which means that a message may have no end.
           */
          expires_at: string;
          id: string;
          /**
           * Nullable without regard to `story_type`. A reader of a 'media' story therefore still
           * has to test the path.
           */
          media_path: string | null;
          story_type: Database['public']['Enums']['stories_story_type'];
        };
        Insert: {
          allow_replies?: boolean;
          author_device_id: string;
          author_id: string;
          ciphertext: string;
          created_at?: string;
          expires_at?: string;
          id: string;
          media_path?: string | null;
          story_type: Database['public']['Enums']['stories_story_type'];
        };
        Update: {
          allow_replies?: boolean;
          author_device_id?: string;
          author_id?: string;
          ciphertext?: string;
          created_at?: string;
          expires_at?: string;
          id?: string;
          media_path?: string | null;
          story_type?: Database['public']['Enums']['stories_story_type'];
        };
        Relationships: [
          {
            foreignKeyName: 'stories_author_device_id_fkey';
            columns: ['author_device_id'];
            isOneToOne: false;
            referencedRelation: 'devices';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'stories_author_device_id_fkey';
            columns: ['author_device_id'];
            isOneToOne: false;
            referencedRelation: 'push_devices';
            referencedColumns: ['device_id'];
          },
          {
            foreignKeyName: 'stories_author_id_fkey';
            columns: ['author_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Has one array for the exceptions and one for the chosen people, and `audience` says which
       * counts: 'contacts_except' goes with `except_user_ids`, and 'only' with `only_user_ids`.
       * The other list can stay filled meanwhile.
       */
      story_privacy: {
        Row: {
          audience: Database['public']['Enums']['story_privacy_audience'];
          except_user_ids: string[];
          muted_user_ids: string[];
          only_user_ids: string[];
          user_id: string;
        };
        /**
         * Just the person is required. The defaults give a usable choice, so a missing row and a
         * fresh one can be treated alike if the reader uses the same defaults.
         */
        Insert: {
          audience?: Database['public']['Enums']['story_privacy_audience'];
          except_user_ids?: string[];
          muted_user_ids?: string[];
          only_user_ids?: string[];
          user_id: string;
        };
        Update: {
          audience?: Database['public']['Enums']['story_privacy_audience'];
          except_user_ids?: string[];
          muted_user_ids?: string[];
          only_user_ids?: string[];
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'story_privacy_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: true;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * A row per recipient of a story, with the key material for that person as JSON. Since
       * `key_slots` is required, nobody can be added as a recipient without it.
       */
      story_recipients: {
        Row: {
          key_slots: NonNullable<Json>;
          recipient_id: string;
          story_id: string;
        };
        Insert: {
          key_slots: NonNullable<Json>;
          recipient_id: string;
          story_id: string;
        };
        Update: {
          key_slots?: NonNullable<Json>;
          recipient_id?: string;
          story_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'story_recipients_recipient_id_fkey';
            columns: ['recipient_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'story_recipients_story_id_fkey';
            columns: ['story_id'];
            isOneToOne: false;
            referencedRelation: 'stories';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Notes the path of an upload with its author, independent of `stories`. A path may
       * therefore be here without a story, for example when the upload was begun but nothing was
       * posted.
       */
      story_uploads: {
        Row: {
          author_id: string;
          created_at: string;
          path: string;
        };
        Insert: {
          author_id: string;
          created_at?: string;
          path: string;
        };
        Update: {
          author_id?: string;
          created_at?: string;
          path?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'story_uploads_author_id_fkey';
            columns: ['author_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Records who has seen a story. The viewer and the story are both foreign keys, so a query
       * for a story can embed the viewers' profiles through this table.
       */
      story_views: {
        Row: {
          story_id: string;
          viewed_at: string;
          viewer_id: string;
        };
        Insert: {
          story_id: string;
          viewed_at?: string;
          viewer_id: string;
        };
        Update: {
          story_id?: string;
          viewed_at?: string;
          viewer_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'story_views_story_id_fkey';
            columns: ['story_id'];
            isOneToOne: false;
            referencedRelation: 'stories';
            referencedColumns: ['id'];
          },
          {
            foreignKeyName: 'story_views_viewer_id_fkey';
            columns: ['viewer_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * Remembers how far the pushes for a post have come. `last_follower_id` marks the place, so
       * the work can go on with the followers after it and does not begin again.
       */
      unfinished_post_pushes: {
        Row: {
          author_id: string | null;
          continued_at: string;
          last_follower_id: string;
          post_id: string;
        };
        Insert: {
          author_id?: string | null;
          continued_at?: string;
          /**
           * Not null, yet it may be left out: the default stands for a start before the first
           * follower. Code that reads it does not need a special case for a new row.
           */
          last_follower_id?: string;
          post_id: string;
        };
        Update: {
          author_id?: string | null;
          continued_at?: string;
          last_follower_id?: string;
          post_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'unfinished_post_pushes_post_id_fkey';
            columns: ['post_id'];
            /**
             * A post has at most one row, so there is one place to continue from and not several
             * that compete.
             */
            isOneToOne: true;
            referencedRelation: 'channel_posts';
            referencedColumns: ['id'];
          },
        ];
      };
      /**
       * The settings of one person.
       */
      user_settings: {
        Row: {
          default_disappearing_seconds: number;
          last_seen: Database['public']['Enums']['user_settings_last_seen'];
          notification_previews: boolean;
          read_receipts: boolean;
          show_online: boolean;
          typing_indicators: boolean;
          user_id: string;
        };
        /**
         * `{ user_id }` alone makes a valid row, since each of the other columns has a default.
         * `discovery_choices`, in contrast, requires its two answers.
         */
        Insert: {
          default_disappearing_seconds?: number;
          last_seen?: Database['public']['Enums']['user_settings_last_seen'];
          notification_previews?: boolean;
          read_receipts?: boolean;
          show_online?: boolean;
          typing_indicators?: boolean;
          user_id: string;
        };
        Update: {
          default_disappearing_seconds?: number;
          last_seen?: Database['public']['Enums']['user_settings_last_seen'];
          notification_previews?: boolean;
          read_receipts?: boolean;
          show_online?: boolean;
          typing_indicators?: boolean;
          user_id?: string;
        };
        Relationships: [
          {
            foreignKeyName: 'user_settings_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: true;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
    };
    /**
     * A view has no `Insert` or `Update` here, so the compiler refuses to write to it. Change the
     * tables behind it instead.
     */
    Views: {
      push_devices: {
        Row: {
          /**
           * Postgres does not record for a view whether a column can be null, so all three are
           * nullable here even though `devices.id` is not. Test them before use, also where a null
           * seems impossible.
           */
          device_id: string | null;
          token: string | null;
          user_id: string | null;
        };
        Relationships: [
          {
            /**
             * The name belongs to the table `devices`, because the view has no foreign keys of its
             * own. The link is derived from the column that the view takes over.
             */
            foreignKeyName: 'devices_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ];
      };
    };
    /**
     * What can be called with `rpc`. The arguments are sent as an object by name, so their order
     * does not matter but their exact names do. `Returns` is the type of `data` after success.
     */
    Functions: {
      add_channel_admin: {
        Args: { p_channel_id: string; p_user_id: string };
        /**
         * `undefined` stands for a function without a result. Success shows in nothing but the
         * lack of an error, so a caller has to look at `error`, because the client does not throw
         * by itself.
         */
        Returns: undefined;
      };
      add_group_members: {
        /**
         * The list is called `p_member_ids` here but `p_user_ids` in `add_members` below. As
         * arguments are passed by name, a call can't be switched from one function to the other by
         * changing the name of the function alone.
         */
        Args: { p_conversation_id: string; p_member_ids: string[] };
        Returns: undefined;
      };
      add_members: {
        Args: { p_conversation_id: string; p_user_ids: string[] };
        Returns: undefined;
      };
      admit: {
        Args: {
          p_conversation_id: string;
          /**
           * An optional argument has a default in the database. Leave the key out to get it;
           * sending null passes null and not the default.
           */
          p_details?: Json;
          /**
           * Takes ordinary text, although the column `group_events.event_type` allows just the
           * values of an enum. A wrong one compiles and can fail only in the database.
           */
          p_event_type: string;
          p_user_ids: string[];
        };
        Returns: undefined;
      };
      announce: {
        /**
         * One event goes to several topics at once. The payload is free JSON, so the sender and
         * the listeners have to agree on its shape without help from the compiler.
         */
        Args: { p_event: string; p_payload: Json; p_topics: string[] };
        Returns: undefined;
      };
      announce_channel_image: {
        Args: { p_channel_id: string; p_path: string };
        Returns: undefined;
      };
      announce_in_channel: {
        Args: { p_channel_id: string; p_event: string; p_payload?: Json };
        Returns: undefined;
      };
      announce_participant: {
        Args: {
          p_action: string;
          /**
           * Expects a whole row of `call_participants` and not an id. That suits a call from
           * within the database, where the row is at hand.
           */
          p_device: Database['public']['Tables']['call_participants']['Row'];
        };
        Returns: undefined;
      };
      announce_reaction_counts: {
        Args: { p_post_ids: string[] };
        Returns: undefined;
      };
      announce_to_admins: {
        Args: { p_conversation_id: string };
        Returns: undefined;
      };
      answer_call: {
        Args: { p_call_id: string; p_device_id: string };
        /**
         * Three outcomes are possible: true, false and an error. Code that looks at `data` alone
         * would take a failed request for a plain refusal.
         */
        Returns: boolean;
      };
      approve_device_link: {
        Args: {
          p_device_id: string;
          p_id: string;
          p_public_key: string;
          p_sender_public_key: string;
        };
        Returns: undefined;
      };
      approve_group_join_request: {
        Args: { p_request_id: string };
        Returns: undefined;
      };
      approve_request: {
        /**
         * The most general of three similar functions: it takes the kind of request as `p_kind`.
         * `approve_device_link` and `approve_transfer_request` have no such argument and name
         * their keys differently.
         */
        Args: {
          p_device_id: string;
          p_id: string;
          p_kind: string;
          p_receiver_key: string;
          p_sender_key: string;
        };
        Returns: undefined;
      };
      approve_transfer_request: {
        Args: {
          p_device_id: string;
          p_ephemeral_public_key: string;
          p_id: string;
          p_sender_public_key: string;
        };
        Returns: undefined;
      };
      archive_conversation: {
        Args: { p_archived: boolean; p_conversation_id: string };
        Returns: string;
      };
      are_bot_commands: { Args: { p_commands: Json }; Returns: boolean };
      as_pattern: { Args: { p_text: string }; Returns: string };
      /**
       * Has the form of an auth hook of Supabase: one JSON `event` goes in and JSON comes out. The
       * argument has to keep this name, without the `p_` that most others have.
       */
      before_user_created: { Args: { event: Json }; Returns: Json };
      begin_bot: { Args: { p_username: string }; Returns: string };
      begin_change: {
        Args: { p_conversation_id: string; p_role: string };
        Returns: undefined;
      };
      begin_channel_change: {
        Args: { p_channel_id: string; p_role: string };
        Returns: undefined;
      };
      begin_community_change: {
        Args: { p_community_id: string; p_role: string };
        /**
         * Gives back a string, whereas `begin_change` and `begin_channel_change`, which take the
         * same kind of arguments, return nothing.
         */
        Returns: string;
      };
      begin_story_upload: { Args: { p_story_id: string }; Returns: string };
      block_between: {
        Args: { p_one: string; p_other: string };
        Returns: boolean;
      };
      call_heartbeat: {
        Args: { p_call_id: string; p_device_id: string };
        /**
         * A heartbeat with an answer: the boolean lets the device learn something from each beat,
         * so the result should not be thrown away.
         */
        Returns: boolean;
      };
      call_over_tokens: {
        Args: { p_call_id: string; p_user_id: string };
        Returns: Json;
      };
      cancel_device_link: {
        Args: { p_claim_hash: string; p_id: string };
        Returns: undefined;
      };
      cancel_group_join_request: {
        Args: { p_request_id: string };
        Returns: undefined;
      };
      cancel_transfer: { Args: { p_id: string }; Returns: undefined };
      channel_handle_available: { Args: { p_handle: string }; Returns: boolean };
      claim_call_pushes: { Args: { p_call_id: string }; Returns: Json };
      claim_device_link: {
        Args: { p_claim_hash: string; p_id: string };
        Returns: Json;
      };
      /**
       * Takes a list of devices in spite of the singular in its name, so one request can serve
       * several devices. The JSON that comes back has to be checked by the reader.
       */
      claim_prekey_bundle: { Args: { p_device_ids: string[] }; Returns: Json };
      complete_transfer: { Args: { p_id: string }; Returns: undefined };
      confirm_media: { Args: { p_media_id: string }; Returns: string };
      continue_post_pushes: { Args: { p_post_id: string }; Returns: undefined };
      count_members: { Args: { p_conversation_id: string }; Returns: number };
      count_one_time_prekeys: { Args: { p_device_id: string }; Returns: number };
      /**
       * `Record<PropertyKey, never>` stands for a function without arguments. It can be called
       * with its name alone, and an object with keys does not compile.
       */
      count_story_views: { Args: Record<PropertyKey, never>; Returns: Json };
      create_channel: {
        Args: {
          p_description: string;
          p_handle: string;
          p_name: string;
          p_visibility: string;
        };
        Returns: string;
      };
      create_community: {
        /**
         * Optional, so a caller may choose the id itself or let the database do it. A caller that
         * chose it can tell after a lost connection whether its first attempt got through.
         */
        Args: { p_description: string; p_id?: string; p_name: string };
        Returns: string;
      };
      create_community_group: {
        Args: {
          p_community_id: string;
          p_description: string;
          p_id?: string;
          p_name: string;
        };
        Returns: string;
      };
      create_device_link: {
        Args: {
          p_asked_from: string;
          p_claim_hash: string;
          p_label: string;
          p_public_key: string;
        };
        /**
         * A function that returns a table gives a list even when one row is expected. Take the
         * first element, or add `.single()` to the call.
         */
        Returns: {
          expires_at: string;
          id: string;
        }[];
      };
      create_direct_conversation: {
        Args: { p_other_user_id: string };
        Returns: string;
      };
      create_group_conversation: {
        Args: { p_id?: string; p_member_ids: string[]; p_name: string };
        Returns: string;
      };
      create_group_invite: {
        Args: {
          /**
           * The type does not admit null, although `group_invites.expires_at` can be null. The
           * generated arguments do not record whether a function accepts null, and `p_max_uses` is
           * in the same position.
           */
          p_conversation_id: string;
          p_expires_at: string;
          p_max_uses: number;
          p_requires_approval: boolean;
        };
        Returns: Json;
      };
      create_media: {
        Args: { p_conversation_id: string; p_size: number };
        Returns: string;
      };
      create_transfer_request: {
        Args: { p_ephemeral_public_key: string };
        Returns: string;
      };
      delete_channel: { Args: { p_channel_id: string }; Returns: undefined };
      delete_channel_post: { Args: { p_post_id: string }; Returns: undefined };
      delete_community: { Args: { p_community_id: string }; Returns: undefined };
      delete_group: { Args: { p_conversation_id: string }; Returns: undefined };
      delete_message: { Args: { p_message_id: string }; Returns: undefined };
      delete_story: { Args: { p_story_id: string }; Returns: undefined };
      deny_group_join_request: {
        Args: { p_request_id: string };
        Returns: undefined;
      };
      discovery_lookup: { Args: { p_prefixes: string[] }; Returns: Json };
      drop_from_call: {
        Args: { p_call_id: string; p_device_id: string };
        Returns: undefined;
      };
      end_call: {
        Args: { p_call_id: string; p_status: string };
        Returns: undefined;
      };
      end_channel: { Args: { p_channel_id: string }; Returns: undefined };
      end_lost_calls: { Args: Record<PropertyKey, never>; Returns: undefined };
      end_other_sign_ins: {
        Args: Record<PropertyKey, never>;
        Returns: undefined;
      };
      end_unused_sign_ins: { Args: { p_user_id: string }; Returns: undefined };
      finish_transfer_upload: {
        Args: { p_id: string; p_total_chunks: number };
        Returns: undefined;
      };
      follow_channel: { Args: { p_channel_id: string }; Returns: undefined };
      follow_channel_via_invite: { Args: { p_token: string }; Returns: Json };
      forward_media: {
        Args: { p_conversation_id: string; p_media_id: string };
        Returns: string;
      };
      /**
       * Input and output are both JSON, so the compiler checks neither. Their shape is an
       * agreement between the database function and its caller.
       */
      get_announcements: { Args: { p_seconds: Json }; Returns: Json };
      get_channel_details: {
        Args: { p_channel_id: string };
        Returns: Database['public']['CompositeTypes']['channel_summary'][];
        /**
         * Tells the client how to treat the result: `to` names the type of the rows, and
         * `isSetofReturn` says that there can be several. `from: '*'` means that the function is
         * not bound to the rows of a certain table.
         */
        SetofOptions: {
          from: '*';
          to: 'channel_summary';
          isOneToOne: false;
          isSetofReturn: true;
        };
      };
      get_channel_invite_token: {
        Args: { p_channel_id: string };
        Returns: string;
      };
      get_community_details: {
        Args: { p_community_id: string };
        Returns: Database['public']['CompositeTypes']['community_summary'][];
        SetofOptions: {
          from: '*';
          to: 'community_summary';
          isOneToOne: false;
          isSetofReturn: true;
        };
      };
      get_community_groups: {
        Args: { p_community_id: string };
        /**
         * For the columns of a returned table, Postgres does not record whether they can be null,
         * so they appear here without `| null`. `group_settings.description` is nullable, for
         * example, so treat `description` and `avatar_data` here as possibly null.
         */
        Returns: {
          avatar_data: string;
          conversation_id: string;
          description: string;
          group_name: string;
          has_pending_request: boolean;
          is_announcements: boolean;
          is_member: boolean;
          join_approval_required: boolean;
          member_count: number;
        }[];
      };
      get_conversation_devices: {
        Args: { p_conversation_id: string };
        Returns: Json;
      };
      get_conversation_mutes: {
        Args: Record<PropertyKey, never>;
        Returns: {
          conversation_id: string;
          /**
           * Typed as a string, although `conversation_prefs.muted_until` can be null. Compare it
           * with the current time before treating a conversation as muted.
           */
          muted_until: string;
        }[];
      };
      get_conversation_versions: { Args: { p_sum: number }; Returns: Json };
      get_device_keys: {
        Args: { p_device_ids: string[] };
        Returns: {
          device_id: string;
          identity_public_key: string;
          /**
           * `devices.revoked_at` is nullable, so null has to be expected here as well. A test for
           * truth is the right way to tell revoked devices, even though the type makes it look
           * needless.
           */
          revoked_at: string;
          user_id: string;
        }[];
      };
      get_device_signing_keys: {
        Args: { p_device_ids: string[] };
        Returns: {
          device_id: string;
          identity_public_key: string;
          identity_signature: string;
          signing_public_key: string;
        }[];
      };
      get_discoverability: { Args: Record<PropertyKey, never>; Returns: Json };
      get_last_seen: { Args: { p_user_id: string }; Returns: string };
      get_last_sent_message: {
        Args: { p_device_id: string };
        /**
         * A list with the message of one device. A device that has sent nothing can give an empty
         * list, so read the first element with care.
         */
        Returns: {
          conversation_id: string;
          created_at: string;
          id: string;
        }[];
      };
      get_media_file: { Args: { p_media_id: string }; Returns: string };
      get_new_messages: {
        Args: { p_marks: Json; p_since: string };
        Returns: Json;
      };
      get_prekey_status: {
        Args: { p_device_id: string };
        /**
         * Combines columns of `device_keys` with a count. The three columns of the signed prekey
         * are nullable in that table, so a device without one may give nulls here in spite of the
         * types.
         */
        Returns: {
          identity_signature: string;
          one_time_count: number;
          signed_prekey: string;
          signed_prekey_id: number;
          signed_prekey_signature: string;
          signing_public_key: string;
        }[];
      };
      get_profile: {
        Args: { p_user_id: string };
        /**
         * The public part of a profile as a list. An unknown id can show up as an empty list and
         * not as an error, so test the first element before using it.
         */
        Returns: {
          about: string;
          avatar_reference: string;
          display_name: string;
          id: string;
          username: string;
        }[];
      };
      get_ringing_call: { Args: Record<PropertyKey, never>; Returns: string };
      get_story_audience_devices: {
        Args: { p_user_ids: string[] };
        Returns: Json;
      };
      get_user_device_keys: {
        Args: { p_user_id: string };
        Returns: {
          device_id: string;
          identity_public_key: string;
        }[];
      };
      groups_of_community: {
        Args: { p_community_id: string };
        Returns: {
          community_id: string;
          conversation_id: string;
          is_announcements: boolean;
          linked_at: string;
        }[];
        /**
         * This result is made of rows of an existing table, so its columns follow the types of
         * `community_groups`, and the client can embed related tables in the answer as it does in
         * a query.
         */
        SetofOptions: {
          from: '*';
          to: 'community_groups';
          isOneToOne: false;
          isSetofReturn: true;
        };
      };
      hand_spaces_on: { Args: { p_user: string }; Returns: undefined };
      has_been_in: {
        Args: { p_conversation_id: string; p_user_id: string };
        Returns: boolean;
      };
      hide_story_from: {
        Args: { p_story_id: string; p_user_ids: string[] };
        /**
         * Returns a number and takes the same arguments as `withdraw_story` further below. The two
         * are easy to swap, as a wrong call still compiles and still gives a number.
         */
        Returns: number;
      };
      identifier_hash: {
        Args: { p_identifier: string; p_kind: string };
        Returns: string;
      };
      insist: {
        /**
         * Takes a condition and a reason, and returns nothing. It can therefore report a condition
         * that does not hold only through an error, which ends the calling function as well.
         */
        Args: { p_holds: boolean; p_refusal: string };
        Returns: undefined;
      };
      inspect_device_link: {
        Args: { p_id: string };
        /**
         * A single column comes back, although the request has many. Whoever inspects a link gets
         * the label of the device and not the keys or the token.
         */
        Returns: {
          device_label: string;
        }[];
      };
      invoke_function: {
        Args: { p_body?: Json; p_name: string };
        Returns: undefined;
      };
      is_bot_address: { Args: { p_address: string }; Returns: boolean };
      is_contact: { Args: { p_user_id: string }; Returns: boolean };
      /**
       * `unknown` means that the type of this argument has no counterpart in TypeScript. The
       * compiler accepts anything here, so a mistake shows up in the database.
       */
      is_gone: { Args: { p_id: string; p_table: unknown }; Returns: boolean };
      is_my_space_topic: { Args: Record<PropertyKey, never>; Returns: boolean };
      is_name: { Args: { p_text: string }; Returns: boolean };
      is_picture: { Args: { p_data: string }; Returns: boolean };
      is_sealed_text: { Args: { p_text: string }; Returns: boolean };
      is_signed_in: { Args: { p_device_id: string }; Returns: boolean };
      /**
       * The source of the computed column `group_invites.is_working`. As the argument is a whole
       * row, a client gets the answer more easily by selecting that column.
       */
      is_working: {
        Args: { invite: Database['public']['Tables']['group_invites']['Row'] };
        Returns: boolean;
      };
      iso_time: { Args: { p_time: string }; Returns: string };
      join_community_group: {
        Args: { p_community_id: string; p_conversation_id: string };
        Returns: string;
      };
      join_group_call: {
        Args: { p_call_id: string; p_device_id: string };
        Returns: Json;
      };
      join_group_via_invite: { Args: { p_token: string }; Returns: Json };
      judge_invite: {
        Args: { invite: Database['public']['Tables']['group_invites']['Row'] };
        Returns: string;
      };
      keep_link_token: {
        Args: { p_id: string; p_sealed_token: string };
        Returns: boolean;
      };
      keep_receipt: {
        Args: { p_conversation_id: string; p_kind: string; p_until: string };
        Returns: number;
      };
      kept_refusal: { Args: { p_refusal: string }; Returns: Json };
      keys_among: { Args: { p_keys: string[]; p_patch: Json }; Returns: string };
      knows: {
        Args: { p_other_id: string; p_user_id: string };
        Returns: boolean;
      };
      leave_call: {
        Args: { p_call_id: string; p_device_id: string };
        Returns: undefined;
      };
      leave_community: { Args: { p_community_id: string }; Returns: undefined };
      leave_group: { Args: { p_conversation_id: string }; Returns: undefined };
      link_group_to_community: {
        Args: { p_community_id: string; p_conversation_id: string };
        Returns: undefined;
      };
      list_community_members: {
        Args: { p_community_id: string };
        Returns: Json;
      };
      list_for_discovery: { Args: { p_user_id: string }; Returns: undefined };
      /**
       * The rows come from `group_invites`, so nullable columns are marked as such here, unlike in
       * functions that define their own columns. The computed columns are not part of the result.
       */
      list_group_invites: {
        Args: { p_conversation_id: string };
        Returns: {
          conversation_id: string;
          created_at: string;
          expires_at: string | null;
          id: string;
          max_uses: number | null;
          requires_approval: boolean;
          revoked_at: string | null;
          token: string;
          uses: number;
        }[];
        SetofOptions: {
          from: '*';
          to: 'group_invites';
          isOneToOne: false;
          isSetofReturn: true;
        };
      };
      listening_devices: {
        /**
         * The speaker can be left out. Whether the speaker's own devices are to be left out of the
         * answer can then not be decided by the function, so pass the id where it is known.
         */
        Args: { p_conversation_id: string; p_speaker_id?: string };
        Returns: {
          device_id: string;
          shows_names: boolean;
          token: string;
          user_id: string;
        }[];
      };
      log_out_bot: { Args: { p_bot_id: string }; Returns: undefined };
      mark_conversation_receipt: {
        /**
         * One receipt for one conversation, with an optional time. `mark_conversation_receipts`
         * takes several as JSON and saves requests, but the compiler does not check its entries.
         */
        Args: { p_conversation_id: string; p_kind: string; p_until?: string };
        Returns: undefined;
      };
      mark_conversation_receipts: {
        Args: { p_receipts: Json };
        Returns: undefined;
      };
      mark_story_viewed: { Args: { p_story_id: string }; Returns: undefined };
      max_members: { Args: Record<PropertyKey, never>; Returns: number };
      may_hear_view: { Args: Record<PropertyKey, never>; Returns: boolean };
      may_reach: { Args: { p_user_ids: string[] }; Returns: boolean };
      may_read_channel: { Args: { p_channel_id: string }; Returns: boolean };
      may_see_channel_image: { Args: { p_path: string }; Returns: boolean };
      may_see_online: { Args: { p_user_id: string }; Returns: boolean };
      may_try_invite: { Args: Record<PropertyKey, never>; Returns: boolean };
      may_upload_channel_image: { Args: { p_path: string }; Returns: boolean };
      may_use_channel_topic: { Args: { p_to_type: boolean }; Returns: boolean };
      member_topics: { Args: { p_conversation_id: string }; Returns: string[] };
      message_pushes: { Args: { p_message_id: string }; Returns: Json };
      message_webhooks: {
        Args: { p_message_id: string };
        Returns: {
          bot_id: string;
          conversation_id: string;
          url: string;
        }[];
      };
      mute_conversation: {
        Args: { p_conversation_id: string; p_until: string };
        Returns: string;
      };
      my_bots: {
        Args: Record<PropertyKey, never>;
        /**
         * Covers the columns of `bots` plus the username. The description and the two URLs are
         * nullable in the table, so they can be null here too, in spite of `string`.
         */
        Returns: {
          commands: Json;
          description: string;
          is_public: boolean;
          mini_app_url: string;
          name: string;
          owner_id: string;
          user_id: string;
          username: string;
          webhook_url: string;
        }[];
      };
      my_channels: {
        Args: Record<PropertyKey, never>;
        Returns: Database['public']['CompositeTypes']['channel_summary'][];
        SetofOptions: {
          from: '*';
          to: 'channel_summary';
          isOneToOne: false;
          isSetofReturn: true;
        };
      };
      my_communities: {
        Args: Record<PropertyKey, never>;
        Returns: Database['public']['CompositeTypes']['community_summary'][];
        SetofOptions: {
          from: '*';
          to: 'community_summary';
          isOneToOne: false;
          isSetofReturn: true;
        };
      };
      my_conversation_ids: {
        Args: Record<PropertyKey, never>;
        /**
         * A function that returns a set of single values gives a plain array of strings, without
         * objects around them. It can be empty.
         */
        Returns: string[];
      };
      my_device_ids: { Args: Record<PropertyKey, never>; Returns: string[] };
      /**
       * `findCaller` in `backend.ts` uses this to learn who is calling. The type promises a
       * string, but a database function can also return null, which is not visible here; that is
       * why `findCaller` tests `data` first and answers 401 if there is neither an id nor trouble
       * with the database.
       */
      my_id: { Args: Record<PropertyKey, never>; Returns: string };
      my_run_channel_ids: {
        Args: Record<PropertyKey, never>;
        Returns: string[];
      };
      my_space_ids: { Args: Record<PropertyKey, never>; Returns: string[] };
      my_space_ids_with: { Args: { p_permission: string }; Returns: string[] };
      my_story_ids: { Args: Record<PropertyKey, never>; Returns: string[] };
      needs_approval: {
        Args: { invite: Database['public']['Tables']['group_invites']['Row'] };
        Returns: boolean;
      };
      new_invite_token: { Args: Record<PropertyKey, never>; Returns: string };
      next_moment: { Args: { p_conversation_id: string }; Returns: string };
      pay_gif_search: { Args: Record<PropertyKey, never>; Returns: undefined };
      pin_conversation: {
        Args: { p_conversation_id: string; p_pinned: boolean };
        Returns: string;
      };
      post_story: {
        Args: {
          p_ciphertext: string;
          p_device_id: string;
          p_media_path: string;
          /**
           * Recipients come with the story in the same call, so that a story and its rows in
           * `story_recipients` can be written in one transaction. As JSON, the entries are not
           * checked by the compiler.
           */
          p_recipients: Json;
          p_story_id: string;
          p_story_type: string;
        };
        Returns: number;
      };
      preview_channel_invite: { Args: { p_token: string }; Returns: Json };
      preview_group_invite: { Args: { p_token: string }; Returns: Json };
      publish_channel_post: {
        Args: {
          p_body: string;
          p_channel_id: string;
          /**
           * The id is required here, while `create_media` returns one of its own making. Repeating
           * a call with the same id lets the database recognise the post.
           */
          p_id: string;
          /**
           * The type and the path of the media can be left out independently as far as the
           * compiler knows. Pass both or neither.
           */
          p_media_mime?: string;
          p_media_path?: string;
        };
        Returns: string;
      };
      publish_device_signing_key: {
        Args: {
          p_device_id: string;
          p_identity_signature: string;
          p_signing_key: string;
        };
        Returns: undefined;
      };
      react_to_channel_post: {
        Args: { p_emoji: string; p_post_id: string };
        Returns: undefined;
      };
      received_story_ids: {
        Args: Record<PropertyKey, never>;
        Returns: string[];
      };
      record_group_event: {
        Args: {
          p_conversation_id: string;
          p_details?: Json;
          p_event_type: string;
          p_target_id?: string;
        };
        Returns: undefined;
      };
      refusal_to_write: {
        Args: { p_conversation_id: string; p_message_type: string };
        /**
         * Returns the reason as a string instead of raising an error, so a caller can decide what
         * to do with it. The type does not show what comes back when writing is allowed.
         */
        Returns: string;
      };
      refuse_parts: { Args: Record<PropertyKey, never>; Returns: undefined };
      remove_channel_admin: {
        Args: { p_channel_id: string; p_user_id: string };
        Returns: undefined;
      };
      remove_community_member: {
        Args: { p_community_id: string; p_user_id: string };
        Returns: undefined;
      };
      remove_ended_channels: {
        Args: Record<PropertyKey, never>;
        Returns: undefined;
      };
      remove_ended_conversations: {
        Args: Record<PropertyKey, never>;
        Returns: undefined;
      };
      remove_files: {
        Args: { p_bucket: string; p_names: string[] };
        Returns: undefined;
      };
      remove_group_member: {
        Args: { p_conversation_id: string; p_user_id: string };
        Returns: undefined;
      };
      remove_member: {
        Args: { p_conversation_id: string; p_user_id: string };
        Returns: undefined;
      };
      remove_messages_of: { Args: { p_user: string }; Returns: number };
      require_addable: { Args: { p_user_ids: string[] }; Returns: undefined };
      /**
       * The functions whose names start with `require_` return nothing. They can refuse only by
       * raising an error, so they are of use inside other functions, which then stop.
       */
      require_member: {
        Args: { p_conversation_id: string };
        Returns: undefined;
      };
      require_own_device: { Args: { p_device_id: string }; Returns: undefined };
      require_own_story: { Args: { p_story_id: string }; Returns: undefined };
      require_room_for_bot: { Args: { p_owner_id: string }; Returns: undefined };
      require_this_device: { Args: { p_device_id: string }; Returns: undefined };
      require_writer: {
        Args: { p_conversation_id: string };
        Returns: undefined;
      };
      resolve_username: { Args: { p_username: string }; Returns: Json };
      resume_phone_request: { Args: { p_phone: string }; Returns: undefined };
      revoke_group_invite: { Args: { p_invite_id: string }; Returns: undefined };
      role_in: {
        Args: { p_conversation_id: string; p_user_id: string };
        Returns: string;
      };
      role_in_community: { Args: { p_community_id: string }; Returns: string };
      rotate_channel_invite: { Args: { p_channel_id: string }; Returns: string };
      rung_by: {
        Args: { p_call: Database['public']['Tables']['call_sessions']['Row'] };
        /**
         * Feeds the computed key `rung_by` of `call_sessions` and takes a whole row of that table.
         */
        Returns: string[];
      };
      search_channels: {
        Args: { p_limit: number; p_query: string };
        Returns: Json;
      };
      search_profiles: { Args: { p_query: string }; Returns: Json };
      send_message: {
        /**
         * Two ids identify a message's origin, the conversation and the sending device. The person
         * is no argument, although `messages.sender_user_id` is required, so the database has to
         * find it out itself.
         */
        Args: {
          p_ciphertext: string;
          p_conversation_id: string;
          /**
           * The five optional arguments match nullable columns of `messages`. Leave out those that
           * do not apply, because `undefined` keys are dropped when the object becomes JSON.
           */
          p_expires_at?: string;
          p_id: string;
          p_media_id?: string;
          p_message_type: string;
          p_only_for?: string;
          p_reply_to_message_id?: string;
          p_sender_device_id: string;
          p_timer_seconds?: number;
        };
        Returns: string;
      };
      set_call_media_state: {
        /**
         * Both switches of the camera and the screen and the one for the microphone are required
         * together. A caller that changes one has to send the current state of the others too, or
         * it resets them.
         */
        Args: {
          p_audio_muted: boolean;
          p_call_id: string;
          p_device_id: string;
          p_screen_sharing: boolean;
          p_video_enabled: boolean;
        };
        Returns: undefined;
      };
      set_channel_muted: {
        Args: { p_channel_id: string; p_muted: boolean };
        Returns: undefined;
      };
      set_community_member_role: {
        Args: { p_community_id: string; p_role: string; p_user_id: string };
        Returns: undefined;
      };
      set_discoverability: {
        Args: { p_by_email: boolean; p_by_phone: boolean };
        Returns: Json;
      };
      set_group_member_role: {
        Args: { p_conversation_id: string; p_role: string; p_user_id: string };
        Returns: undefined;
      };
      set_group_permissions: {
        /**
         * As with the media state of a call, the three permissions are sent together. Start from
         * the latest known values, because a stale one would undo somebody else's change.
         */
        Args: {
          p_conversation_id: string;
          p_join_approval_required: boolean;
          p_only_admins_edit_info: boolean;
          p_only_admins_send: boolean;
        };
        Returns: undefined;
      };
      set_story_replies: {
        Args: { p_allow: boolean; p_story_id: string };
        Returns: undefined;
      };
      settle_pushes: {
        /**
         * Handles both results of sending in one call: the tokens that no longer work and the
         * tickets to keep. `push_tickets` has an id and a token per row.
         */
        Args: { p_dead_tokens: Json; p_tickets: Json };
        Returns: undefined;
      };
      space_accept_invite: { Args: { p_code: string }; Returns: Json };
      /**
       * Takes the message up to which a channel was read. `space_mark_read` is similar but wants a
       * whole channel row, so it fits calls inside the database.
       */
      space_ack_channel: {
        Args: { p_channel: string; p_message: string };
        Returns: undefined;
      };
      space_add_channels: {
        Args: { p_channels: Json; p_space: string };
        Returns: undefined;
      };
      space_add_file: {
        Args: {
          p_id?: string;
          p_mime: string;
          p_name: string;
          p_parent: string;
          /**
           * Name and sealed name are both required, although either can be null in `space_files`.
           * The types can't express that a null is allowed for the one that does not apply.
           */
          p_sealed: string;
          p_size: number;
          p_space: string;
          p_url: string;
        };
        Returns: Json;
      };
      space_add_roles: {
        Args: { p_roles: Json; p_space: string };
        Returns: undefined;
      };
      space_admit: { Args: { p_space: string }; Returns: boolean };
      space_all_bits: { Args: Record<PropertyKey, never>; Returns: number };
      space_announce: {
        Args: {
          p_fields: Json;
          p_space: string;
          /**
           * The caller names the topics itself here. `space_tell` and `space_tell_viewers` take a
           * space or a channel instead, so the recipients need not be worked out first.
           */
          p_topics: string[];
          p_type: string;
        };
        Returns: undefined;
      };
      space_audit: {
        Args: {
          /**
           * Text here, an enum in `space_audit_log.action`. Use one of the values under
           * `space_audit_log_action`, because the compiler won't notice another one.
           */
          p_action: string;
          p_is_routine?: boolean;
          p_reason?: string;
          p_space: string;
          p_summary: string;
          p_target?: string;
        };
        Returns: undefined;
      };
      space_ban_member: {
        Args: {
          /**
           * A length of time in seconds and not a moment: 3600 reaches one hour back.
           * `space_purge_files` below takes its limit as `p_since`, a string.
           */
          p_purge_seconds: number;
          p_reason: string;
          p_space: string;
          p_user: string;
        };
        Returns: undefined;
      };
      /**
       * Serves the computed column of the same name in `space_members`. It looks at a membership
       * alone, so it knows nothing of the overwrites of a channel; `space_channel_permissions`
       * takes a channel.
       */
      space_base_permissions: {
        Args: { p_member: Database['public']['Tables']['space_members']['Row'] };
        Returns: number;
      };
      space_begin: {
        /**
         * Both switches have defaults, so an ordinary call names just the space. `space_begin_in`
         * does without `p_joins` and takes a channel in place of the space.
         */
        Args: { p_alone?: boolean; p_joins?: boolean; p_space: string };
        Returns: undefined;
      };
      space_begin_in: {
        Args: { p_alone?: boolean; p_channel: string };
        /**
         * One channel row comes back, so that the calling function need not read it again. The
         * computed keys of `space_channels` are not part of it.
         */
        Returns: {
          applied_tags: string[];
          bitrate: number;
          created_at: string;
          id: string;
          is_thread: boolean | null;
          last_activity_at: string;
          last_message_id: string | null;
          locked: boolean;
          message_count: number;
          name: string;
          nsfw: boolean;
          overwrites: Database['public']['CompositeTypes']['space_overwrite'][];
          owner_id: string | null;
          parent_id: string | null;
          position: number;
          require_tag: boolean;
          revision: number;
          slowmode_sec: number;
          space_id: string;
          starter_message_id: string | null;
          synced: boolean;
          tags: NonNullable<Json>;
          topic: string | null;
          type: Database['public']['Enums']['space_channels_type'];
          user_limit: number;
          view_id: string | null;
        };
        SetofOptions: {
          from: '*';
          to: 'space_channels';
          isOneToOne: true;
          /**
           * False together with `isOneToOne: true` means that a single object is returned and no
           * list. Reading `data[0]` would be wrong here, unlike for `get_channel_details`.
           */
          isSetofReturn: false;
        };
      };
      space_begin_moderating: {
        Args: {
          p_permission: string;
          p_space: string;
          p_user: string;
          p_verb: string;
        };
        Returns: undefined;
      };
      space_begin_upload: {
        Args: { p_name: string; p_size: number };
        Returns: undefined;
      };
      space_begin_with_file: {
        /**
         * Begins from the id of a file and returns its row, from which the space is known. The
         * caller therefore does not pass the space and can't pass a wrong one.
         */
        Args: { p_file: string };
        Returns: {
          channel_id: string | null;
          created_at: string;
          id: string;
          is_folder: boolean;
          message_id: string | null;
          mime: string | null;
          name: string | null;
          object: string | null;
          parent_id: string | null;
          sealed: string | null;
          size: number | null;
          space_id: string;
          uploader_id: string;
          url: string | null;
        };
        SetofOptions: {
          from: '*';
          to: 'space_files';
          isOneToOne: true;
          isSetofReturn: false;
        };
      };
      space_begin_with_message: {
        /**
         * Starts from a message but returns a row of `space_channels`, not of `space_messages`.
         * Someone who needs the message has to read it separately.
         */
        Args: { p_message: string };
        Returns: {
          applied_tags: string[];
          bitrate: number;
          created_at: string;
          id: string;
          is_thread: boolean | null;
          last_activity_at: string;
          last_message_id: string | null;
          locked: boolean;
          message_count: number;
          name: string;
          nsfw: boolean;
          overwrites: Database['public']['CompositeTypes']['space_overwrite'][];
          owner_id: string | null;
          parent_id: string | null;
          position: number;
          require_tag: boolean;
          revision: number;
          slowmode_sec: number;
          space_id: string;
          starter_message_id: string | null;
          synced: boolean;
          tags: NonNullable<Json>;
          topic: string | null;
          type: Database['public']['Enums']['space_channels_type'];
          user_limit: number;
          view_id: string | null;
        };
        SetofOptions: {
          from: '*';
          to: 'space_channels';
          isOneToOne: true;
          isSetofReturn: false;
        };
      };
      space_begin_with_role: {
        /**
         * The same pattern for a role: an id goes in and the stored row comes out, without
         * `space_may_manage` and `space_role_json`.
         */
        Args: { p_role: string };
        Returns: {
          color: number;
          hoist: boolean;
          icon: string | null;
          id: string;
          mentionable: boolean;
          name: string;
          permissions: number;
          position: number;
          self_assignable: boolean;
          space_id: string;
        };
        SetofOptions: {
          from: '*';
          to: 'space_roles';
          isOneToOne: true;
          isSetofReturn: false;
        };
      };
      /**
       * Turns the name of one permission into a number, and `space_bits` does so for a list of
       * names. Names are ordinary strings, so a misspelt permission is not caught while compiling.
       */
      space_bit: { Args: { p_permission: string }; Returns: number };
      space_bits: { Args: { p_permissions: string[] }; Returns: number };
      space_category_for: {
        /**
         * Besides the parent, it takes the space and the type of channel, so it can judge whether
         * the parent fits. The result is typed as one row of `space_channels`.
         */
        Args: { p_parent: string; p_space: string; p_type: string };
        Returns: {
          applied_tags: string[];
          bitrate: number;
          created_at: string;
          id: string;
          is_thread: boolean | null;
          last_activity_at: string;
          last_message_id: string | null;
          locked: boolean;
          message_count: number;
          name: string;
          nsfw: boolean;
          overwrites: Database['public']['CompositeTypes']['space_overwrite'][];
          owner_id: string | null;
          parent_id: string | null;
          position: number;
          require_tag: boolean;
          revision: number;
          slowmode_sec: number;
          space_id: string;
          starter_message_id: string | null;
          synced: boolean;
          tags: NonNullable<Json>;
          topic: string | null;
          type: Database['public']['Enums']['space_channels_type'];
          user_limit: number;
          view_id: string | null;
        };
        SetofOptions: {
          from: '*';
          to: 'space_channels';
          isOneToOne: true;
          isSetofReturn: false;
        };
      };
      /**
       * The argument is called `c` and takes a channel row. Because it is the only argument,
       * PostgREST offers the function as a computed column of `space_channels`.
       */
      space_channel_json: {
        Args: { c: Database['public']['Tables']['space_channels']['Row'] };
        Returns: Json;
      };
      space_channel_permissions: {
        Args: {
          p_channel: Database['public']['Tables']['space_channels']['Row'];
          /**
           * With a second argument, even an optional one, a function is not listed as a computed
           * column; `space_channels` therefore has no key for it. Without `p_user`, the default of
           * the database applies.
           */
          p_user?: string;
        };
        Returns: number;
      };
      space_checked_content: {
        /**
         * Gets the readable and the encrypted form side by side, together with the version of the
         * key. It returns a string, which is why its result and not the raw input is what a caller
         * should go on with.
         */
        Args: {
          p_ciphertext: string;
          p_content: string;
          p_has_attachments: boolean;
          p_key_version: number;
          p_space: string;
        };
        Returns: string;
      };
      space_counts: {
        Args: { s: Database['public']['Tables']['spaces']['Row'] };
        Returns: Json;
      };
      space_create: { Args: { p_payload: Json }; Returns: Json };
      space_create_channel: {
        Args: {
          /**
           * Roles that may enter come as ids next to the flag `p_private`. The types accept roles
           * for a channel that is not private, too.
           */
          p_allow_roles: string[];
          p_id?: string;
          p_name: string;
          p_parent: string;
          p_private: boolean;
          p_space: string;
          p_topic: string;
          p_type: string;
          p_user_limit: number;
        };
        Returns: Json;
      };
      space_create_invite: {
        Args: {
          p_channel: string;
          /**
           * Two plain numbers, as in the table `space_invites`. There, `max_age_sec` counts
           * seconds, so a day is 86400.
           */
          p_max_age: number;
          p_max_uses: number;
          p_space: string;
        };
        Returns: Json;
      };
      space_create_role: {
        Args: { p_id?: string; p_patch: Json; p_space: string };
        Returns: Json;
      };
      space_create_thread: {
        Args: {
          /**
           * Text, encrypted text and the version of the key are all optional, so the compiler
           * accepts a thread with none of them. `p_ciphertext` and `p_key_version` belong together
           * and should be passed together.
           */
          p_ciphertext?: string;
          p_content?: string;
          p_from: string;
          p_id?: string;
          p_key_version?: number;
          p_mention_everyone?: boolean;
          p_mention_roles?: string[];
          p_mentions?: string[];
          p_name: string;
          p_parent: string;
          p_private: boolean;
          p_tags: string[];
        };
        Returns: Json;
      };
      space_delete: { Args: { p_space: string }; Returns: undefined };
      space_delete_channel: { Args: { p_channel: string }; Returns: undefined };
      space_delete_guardian_rule: {
        Args: { p_rule: string; p_space: string };
        Returns: undefined;
      };
      space_delete_message: { Args: { p_message: string }; Returns: undefined };
      space_delete_role: { Args: { p_role: string }; Returns: undefined };
      space_devices: {
        /**
         * Asks about one version of the key. `has_key` in the answer then tells which devices
         * still need an envelope for it, and `identity_public_key` is there for making one.
         */
        Args: { p_key_version: number; p_space: string };
        Returns: {
          device_id: string;
          has_key: boolean;
          identity_public_key: string;
          user_id: string;
        }[];
      };
      space_drop_objects: {
        Args: { p_maker: string; p_names: string[] };
        Returns: undefined;
      };
      space_edit_message: {
        Args: {
          /**
           * Here both forms of the text are required, while they are optional in
           * `space_send_message`. An edit has to pass each of them, including the one that does
           * not apply.
           */
          p_ciphertext: string;
          p_content: string;
          p_key_version: number;
          p_message: string;
        };
        Returns: Json;
      };
      space_end_stage: { Args: { p_channel: string }; Returns: undefined };
      /**
       * Starts at one file and returns a list, so a folder can bring its contents along.
       * `parent_id` in the rows allows the tree to be put together again.
       */
      space_files_from: {
        Args: { p_file: string };
        Returns: {
          channel_id: string | null;
          created_at: string;
          id: string;
          is_folder: boolean;
          message_id: string | null;
          mime: string | null;
          name: string | null;
          object: string | null;
          parent_id: string | null;
          sealed: string | null;
          size: number | null;
          space_id: string;
          uploader_id: string;
          url: string | null;
        }[];
        SetofOptions: {
          from: '*';
          to: 'space_files';
          isOneToOne: false;
          isSetofReturn: true;
        };
      };
      space_get_channels: { Args: { p_channels: string[] }; Returns: Json };
      space_get_messages: {
        /**
         * Pages go backwards: `p_before` marks the end of the page and `p_limit` its size. To get
         * the next page, pass the mark of the oldest message received so far.
         */
        Args: { p_before: string; p_channel: string; p_limit: number };
        Returns: Json;
      };
      space_get_named_messages: {
        Args: { p_channel: string; p_ids: string[] };
        Returns: Json;
      };
      space_get_read_states: { Args: Record<PropertyKey, never>; Returns: Json };
      space_get_snapshot: { Args: { p_space: string }; Returns: Json };
      space_governing: {
        Args: {
          p_channel: Database['public']['Tables']['space_channels']['Row'];
        };
        Returns: {
          applied_tags: string[];
          bitrate: number;
          created_at: string;
          id: string;
          is_thread: boolean | null;
          last_activity_at: string;
          last_message_id: string | null;
          locked: boolean;
          message_count: number;
          name: string;
          nsfw: boolean;
          overwrites: Database['public']['CompositeTypes']['space_overwrite'][];
          owner_id: string | null;
          parent_id: string | null;
          position: number;
          require_tag: boolean;
          revision: number;
          slowmode_sec: number;
          space_id: string;
          starter_message_id: string | null;
          synced: boolean;
          tags: NonNullable<Json>;
          topic: string | null;
          type: Database['public']['Enums']['space_channels_type'];
          user_limit: number;
          view_id: string | null;
        };
        SetofOptions: {
          /**
           * Names a table instead of '*', because this function takes a channel row and returns a
           * related one. The client can therefore use it inside a query for `space_channels`, like
           * a link to another table.
           */
          from: 'space_channels';
          to: 'space_channels';
          isOneToOne: true;
          isSetofReturn: false;
        };
      };
      space_guardian_refusal: {
        Args: {
          p_channel: Database['public']['Tables']['space_channels']['Row'];
          /**
           * The number of mentions is passed in and not counted from `p_text`. A rule of the kind
           * 'mention_spam' can thus work even if the text does not show the mentions.
           */
          p_mention_count: number;
          p_text: string;
        };
        Returns: Json;
      };
      space_has: {
        /**
         * Three functions test a permission on different grounds: this one in a space, `space_may`
         * in a channel row, and `space_holds` in a number of bits that the caller already has.
         */
        Args: { p_permission: string; p_space: string };
        Returns: boolean;
      };
      space_hint: {
        Args: { p_channel: string; p_messages: string[] };
        Returns: undefined;
      };
      space_holds: {
        Args: { p_bits: number; p_permission: string };
        Returns: boolean;
      };
      space_invite_works: {
        Args: { i: Database['public']['Tables']['space_invites']['Row'] };
        Returns: boolean;
      };
      /**
       * One of several yes-or-no answers about a channel row that can also be selected as computed
       * columns. `space_is_open` and `space_moderates_stage` have the same form.
       */
      space_is_for_all: {
        Args: {
          p_channel: Database['public']['Tables']['space_channels']['Row'];
        };
        Returns: boolean;
      };
      space_is_open: {
        Args: {
          p_channel: Database['public']['Tables']['space_channels']['Row'];
        };
        Returns: boolean;
      };
      space_join_discoverable: { Args: { p_space: string }; Returns: Json };
      space_join_voice: { Args: { p_channel: string }; Returns: Json };
      space_json: {
        Args: { s: Database['public']['Tables']['spaces']['Row'] };
        Returns: Json;
      };
      space_key_version: { Args: { p_space: string }; Returns: number };
      space_kick_member: {
        Args: { p_reason: string; p_space: string; p_user: string };
        Returns: undefined;
      };
      space_label: { Args: { p_permission: string }; Returns: string };
      space_leave: { Args: { p_space: string }; Returns: undefined };
      space_leave_voice: {
        Args: Record<PropertyKey, never>;
        Returns: undefined;
      };
      space_list_discoverable: { Args: { p_query: string }; Returns: Json };
      space_list_files: {
        Args: { p_space: string };
        Returns: {
          channel_id: string | null;
          created_at: string;
          id: string;
          is_folder: boolean;
          message_id: string | null;
          mime: string | null;
          name: string | null;
          object: string | null;
          parent_id: string | null;
          sealed: string | null;
          size: number | null;
          space_id: string;
          uploader_id: string;
          url: string | null;
        }[];
        SetofOptions: {
          from: '*';
          to: 'space_files';
          isOneToOne: false;
          isSetofReturn: true;
        };
      };
      space_list_folder: {
        /**
         * Lists one folder with a limit in `p_until`, whereas `space_list_files` takes the space
         * alone. The rows have the same type, so the same code can show both.
         */
        Args: { p_folder: string; p_space: string; p_until: string };
        Returns: {
          channel_id: string | null;
          created_at: string;
          id: string;
          is_folder: boolean;
          message_id: string | null;
          mime: string | null;
          name: string | null;
          object: string | null;
          parent_id: string | null;
          sealed: string | null;
          size: number | null;
          space_id: string;
          uploader_id: string;
          url: string | null;
        }[];
        SetofOptions: {
          from: '*';
          to: 'space_files';
          isOneToOne: false;
          isSetofReturn: true;
        };
      };
      space_list_mine: { Args: Record<PropertyKey, never>; Returns: Json };
      space_listing: {
        Args: { s: Database['public']['Tables']['spaces']['Row'] };
        Returns: Json;
      };
      space_mark_read: {
        Args: {
          p_channel: Database['public']['Tables']['space_channels']['Row'];
          p_message: string;
        };
        Returns: undefined;
      };
      space_marked_ids: {
        /**
         * Finds ids in a text by a mark and returns them as strings. They come from what somebody
         * wrote, so they need not exist; `space_members_among` and `space_roles_among` take a list
         * of ids and a space and also return a list.
         */
        Args: { p_mark: string; p_text: string };
        Returns: string[];
      };
      space_may: {
        Args: {
          p_channel: Database['public']['Tables']['space_channels']['Row'];
          p_permission: string;
        };
        Returns: boolean;
      };
      space_may_grant: {
        /**
         * Asks about bits that somebody wants to hand on and not about a named permission.
         */
        Args: { p_bits: number; p_space: string };
        Returns: boolean;
      };
      space_may_manage: {
        Args: { p_role: Database['public']['Tables']['space_roles']['Row'] };
        Returns: boolean;
      };
      space_may_moderate: {
        Args: { p_permission: string; p_space: string; p_user: string };
        Returns: boolean;
      };
      space_member: {
        /**
         * Without `p_user`, the database chooses the person. The result is typed as one row, but a
         * person may not be a member, so test it before reading `role_ids`.
         */
        Args: { p_space: string; p_user?: string };
        Returns: {
          joined_at: string;
          nickname: string | null;
          role_ids: string[];
          space_id: string;
          timed_out_until: string | null;
          user_id: string;
        };
        SetofOptions: {
          from: '*';
          to: 'space_members';
          isOneToOne: true;
          isSetofReturn: false;
        };
      };
      space_member_devices: {
        Args: { p_device: string; p_space: string };
        Returns: Json;
      };
      space_member_json: {
        Args: { m: Database['public']['Tables']['space_members']['Row'] };
        Returns: Json;
      };
      space_members_among: {
        Args: { p_ids: string[]; p_space: string };
        Returns: string[];
      };
      space_message_json: {
        Args: { m: Database['public']['Tables']['space_messages']['Row'] };
        Returns: Json;
      };
      space_moderate_voice: {
        Args: { p_action: Json; p_space: string; p_user: string };
        Returns: undefined;
      };
      space_moderates_stage: {
        Args: {
          p_channel: Database['public']['Tables']['space_channels']['Row'];
        };
        Returns: boolean;
      };
      space_move_file: {
        Args: { p_file: string; p_parent: string };
        Returns: undefined;
      };
      space_my_channels: {
        Args: { p_space: string };
        /**
         * Channels as pairs of bits and a time, which is enough to judge rights in the client
         * without a request per channel. Channels that are not in the list have to be treated as
         * not available.
         */
        Returns: {
          bits: number;
          channel_id: string;
          since: string;
        }[];
      };
      space_my_views: { Args: { p_space: string }; Returns: string[] };
      space_name_of: { Args: { p_user: string }; Returns: string };
      space_object_of: { Args: { p_url: string }; Returns: string };
      space_of_channel: { Args: { p_channel: string }; Returns: Json };
      space_overwritten: {
        /**
         * Starts from bits, a channel and a member, and returns bits again. It is thus a step
         * between `space_base_permissions` and the final answer for a channel.
         */
        Args: {
          p_bits: number;
          p_channel: Database['public']['Tables']['space_channels']['Row'];
          p_member: Database['public']['Tables']['space_members']['Row'];
        };
        Returns: number;
      };
      space_pass_slowmode: {
        Args: {
          p_bits: number;
          p_channel: Database['public']['Tables']['space_channels']['Row'];
        };
        Returns: undefined;
      };
      space_post: {
        Args: {
          p_channel: Database['public']['Tables']['space_channels']['Row'];
          /**
           * Takes a finished row of `space_messages` and returns a row of the same table. Go on
           * with the returned one, as the database may have changed or filled in columns.
           */
          p_message: Database['public']['Tables']['space_messages']['Row'];
        };
        Returns: {
          attachments: NonNullable<Json>;
          author_id: string;
          channel_id: string;
          ciphertext: string | null;
          content: string | null;
          created_at: string;
          edited_at: string | null;
          id: string;
          key_version: number | null;
          kind: Database['public']['Enums']['space_messages_kind'];
          mention_everyone: boolean;
          mention_roles: string[];
          mentions: string[];
          nonce: string | null;
          normalized_content: string | null;
          objects: string[];
          pinned: boolean;
          reply_to_id: string | null;
          space_id: string;
          thread_id: string | null;
        };
        SetofOptions: {
          from: '*';
          to: 'space_messages';
          isOneToOne: true;
          isSetofReturn: false;
        };
      };
      space_post_notice: {
        Args: { p_content: string; p_kind: string; p_space: string };
        Returns: undefined;
      };
      space_preview_invite: { Args: { p_code: string }; Returns: Json };
      space_purge_files: {
        Args: { p_since: string; p_space: string; p_user: string };
        Returns: undefined;
      };
      space_put_key_envelopes: {
        /**
         * Several envelopes travel in one call, as JSON. `p_is_new_key` separates the start of a
         * new version from sending envelopes for one that already exists, which matters as
         * envelopes refer to `space_keys`.
         */
        Args: {
          p_envelopes: Json;
          p_is_new_key: boolean;
          p_key_version: number;
          p_space: string;
        };
        Returns: undefined;
      };
      space_rank: {
        Args: { p_space: string; p_user?: string };
        Returns: number;
      };
      space_read_since: {
        Args: {
          p_bits: number;
          p_member: Database['public']['Tables']['space_members']['Row'];
        };
        Returns: string;
      };
      /**
       * Differs from `space_read_since` by one letter. This one takes the id of a channel; the
       * other takes bits and a row of `space_members`.
       */
      space_reads_since: { Args: { p_channel: string }; Returns: string };
      space_refresh: { Args: { p_space: string }; Returns: undefined };
      space_release: {
        Args: { p_space: string; p_user: string };
        Returns: boolean;
      };
      space_remove_file: { Args: { p_file: string }; Returns: undefined };
      space_remove_objects: { Args: { p_names: string[] }; Returns: undefined };
      space_rename_file: {
        /**
         * A new name in both forms, readable and sealed, as in `space_add_file`. Pass both, or the
         * old one could stay beside the new one.
         */
        Args: { p_file: string; p_name: string; p_sealed: string };
        Returns: undefined;
      };
      space_reorder_channels: {
        Args: { p_order: Json; p_space: string };
        Returns: undefined;
      };
      space_reorder_roles: {
        /**
         * The whole order is sent as a list of ids, and the place in the list counts. A role that
         * was added meanwhile is not in it, so start from fresh data.
         */
        Args: { p_ids: string[]; p_space: string };
        Returns: undefined;
      };
      space_require: {
        Args: { p_permission: string; p_space: string };
        Returns: undefined;
      };
      space_require_channel_of: {
        Args: { p_channel: string; p_space: string };
        Returns: undefined;
      };
      space_require_in: {
        Args: {
          p_channel: Database['public']['Tables']['space_channels']['Row'];
          /**
           * Optional, since the database has a default for it. It lets a caller describe the
           * refused action in words that differ from the name of the permission.
           */
          p_label?: string;
          p_permission: string;
        };
        Returns: undefined;
      };
      space_require_managing: {
        Args: {
          /**
           * The channel row is the only argument, so the function also turns up as a key in the
           * `Row` of `space_channels`, even though it returns nothing.
           */
          p_channel: Database['public']['Tables']['space_channels']['Row'];
        };
        Returns: undefined;
      };
      space_require_member_of: {
        Args: { p_space: string; p_user: string };
        Returns: undefined;
      };
      space_require_no_timeout: {
        Args: { p_space: string };
        Returns: undefined;
      };
      space_require_role_of: {
        Args: { p_role: string; p_space: string };
        Returns: undefined;
      };
      space_require_sending: {
        Args: {
          p_bits: number;
          p_channel: Database['public']['Tables']['space_channels']['Row'];
        };
        Returns: undefined;
      };
      space_require_voice_moderation: {
        Args: {
          /**
           * Compares a requested action with the present state of a person in voice. Different
           * parts of the JSON can need different permissions, which a single name could not
           * express.
           */
          p_action: Json;
          p_state: Database['public']['Tables']['space_voice_states']['Row'];
        };
        Returns: undefined;
      };
      space_revise: {
        Args: { p_channel: string; p_messages: string[] };
        Returns: undefined;
      };
      space_revoke_invite: { Args: { p_code: string }; Returns: undefined };
      space_role_json: {
        Args: { r: Database['public']['Tables']['space_roles']['Row'] };
        Returns: Json;
      };
      space_roles_among: {
        Args: { p_ids: string[]; p_space: string };
        Returns: string[];
      };
      /**
       * The one argument carries the whole rule. The space and the id have to be inside the JSON,
       * as both are required columns of `space_guardian_rules`.
       */
      space_save_guardian_rule: { Args: { p_rule: Json }; Returns: undefined };
      space_search_messages: {
        Args: { p_from: string; p_query: string; p_space: string };
        Returns: Json;
      };
      space_send_message: {
        Args: {
          p_attachments?: Json;
          p_channel: string;
          p_ciphertext?: string;
          p_content?: string;
          p_key_version?: number;
          p_mention_everyone?: boolean;
          p_mention_roles?: string[];
          p_mentions?: string[];
          /**
           * Required, in contrast to most arguments here. It lets the sender recognise its own
           * message when it comes back, and `space_messages.nonce` keeps it.
           */
          p_nonce: string;
          p_reply_to?: string;
          p_sealed_urls?: string[];
        };
        Returns: Json;
      };
      space_set_member_roles: {
        Args: {
          /**
           * Optionally says which roles the caller believed the member had. With it, a change made
           * by somebody else in between can be told apart from the caller's own.
           */
          p_known?: string[];
          p_roles: string[];
          p_space: string;
          p_user: string;
        };
        Returns: undefined;
      };
      space_set_nickname: {
        Args: { p_nick: string; p_space: string; p_user: string };
        Returns: undefined;
      };
      space_set_notification: {
        Args: {
          p_channel: string;
          p_level: string;
          p_muted_until: string;
          p_space: string;
        };
        Returns: undefined;
      };
      space_set_overwrite: {
        Args: {
          /**
           * Bits travel as strings here, while `space_overwrite` stores them as numbers. Convert
           * before the call, for example with `String(8)`, because a number does not compile.
           */
          p_allow: string;
          p_channel: string;
          p_deny: string;
          /**
           * The values that the caller saw before the change. They serve the same purpose as
           * `p_known` in `space_set_member_roles` and can be left out.
           */
          p_known_allow?: string;
          p_known_deny?: string;
          p_target: string;
          p_type: number;
        };
        Returns: undefined;
      };
      space_set_pinned: {
        Args: { p_message: string; p_pinned: boolean };
        Returns: undefined;
      };
      space_share_files: {
        Args: { p_files: Json; p_message: string };
        Returns: undefined;
      };
      space_shared_rules: {
        Args: {
          /**
           * Works on an array of overwrites alone, without a channel or a space. The result has
           * the same type as the input, so it can be passed on to functions such as
           * `space_view_of`.
           */
          p_overwrites: Database['public']['CompositeTypes']['space_overwrite'][];
        };
        Returns: Database['public']['CompositeTypes']['space_overwrite'][];
      };
      space_shares_view: {
        Args: {
          p_channel: Database['public']['Tables']['space_channels']['Row'];
          p_member: Database['public']['Tables']['space_members']['Row'];
        };
        Returns: boolean;
      };
      space_shows: {
        Args: { p_object: string; p_uploader: string };
        Returns: boolean;
      };
      space_shut_out: {
        Args: { p_space: string; p_user: string };
        Returns: undefined;
      };
      space_stage_json: {
        Args: { s: Database['public']['Tables']['space_stages']['Row'] };
        Returns: Json;
      };
      space_start_stage: {
        Args: { p_channel: string; p_topic: string };
        Returns: undefined;
      };
      space_stay_in_voice: {
        Args: Record<PropertyKey, never>;
        Returns: boolean;
      };
      space_sweep_channel: {
        /**
         * Clears at most a given number and returns a number, so a large channel can be worked off
         * in several calls instead of one long transaction.
         */
        Args: { p_channel: string; p_most: number };
        Returns: number;
      };
      space_sweep_channels: {
        Args: Record<PropertyKey, never>;
        Returns: undefined;
      };
      space_sweep_objects: {
        Args: Record<PropertyKey, never>;
        Returns: undefined;
      };
      space_sync_channel: { Args: { p_channel: string }; Returns: undefined };
      space_takes_files: { Args: { p_space: string }; Returns: boolean };
      /**
       * The simplest of the functions that pass news on: it takes a space and a type.
       * `space_tell_people` adds a list of people, and `space_tell_viewers` takes a channel to
       * find those concerned.
       */
      space_tell: {
        Args: { p_fields?: Json; p_space: string; p_type: string };
        Returns: undefined;
      };
      space_tell_member: {
        Args: { p_space: string; p_user: string };
        Returns: undefined;
      };
      space_tell_people: {
        Args: {
          p_fields?: Json;
          p_people: string[];
          p_space: string;
          p_type: string;
        };
        Returns: undefined;
      };
      space_tell_record: {
        Args: {
          p_channel: Database['public']['Tables']['space_channels']['Row'];
          /**
           * Optional, beside the full record in `p_record`. The hint is separate, so listeners can
           * be told that something changed without being sent the record.
           */
          p_hint?: Json;
          p_record: Json;
          p_type: string;
        };
        Returns: undefined;
      };
      space_tell_viewers: {
        Args: {
          p_about?: string;
          p_channel: Database['public']['Tables']['space_channels']['Row'];
          p_fields: Json;
          p_type: string;
        };
        Returns: undefined;
      };
      space_timeout_member: {
        Args: {
          p_reason: string;
          p_space: string;
          p_until: string;
          p_user: string;
        };
        Returns: undefined;
      };
      space_toggle_reaction: {
        Args: { p_emoji: string; p_message: string };
        Returns: undefined;
      };
      space_topics_of: { Args: { p_people: string[] }; Returns: string[] };
      space_unban_member: {
        Args: { p_space: string; p_user: string };
        Returns: undefined;
      };
      space_unlink_thread: {
        Args: {
          p_thread: Database['public']['Tables']['space_channels']['Row'];
        };
        Returns: undefined;
      };
      space_update: {
        Args: { p_patch: Json; p_space: string };
        Returns: undefined;
      };
      space_update_channel: {
        Args: { p_channel: string; p_patch: Json };
        Returns: undefined;
      };
      space_update_role: {
        Args: { p_known?: string; p_patch: Json; p_role: string };
        Returns: undefined;
      };
      space_update_voice: { Args: { p_patch: Json }; Returns: undefined };
      space_user_json: {
        Args: {
          /**
           * A profile row plus a flag. Because of the second argument, this is not listed as a
           * computed column of `profiles`.
           */
          p: Database['public']['Tables']['profiles']['Row'];
          p_is_bot: boolean;
        };
        Returns: Json;
      };
      space_view_of: {
        Args: {
          p_overwrites: Database['public']['CompositeTypes']['space_overwrite'][];
          p_space: string;
        };
        Returns: string;
      };
      space_view_rules: {
        Args: {
          p_overwrites: Database['public']['CompositeTypes']['space_overwrite'][];
        };
        Returns: string[];
      };
      space_viewer_topics: {
        Args: {
          p_channel: Database['public']['Tables']['space_channels']['Row'];
        };
        Returns: string[];
      };
      space_viewers: {
        Args: {
          p_channel: Database['public']['Tables']['space_channels']['Row'];
        };
        Returns: string[];
      };
      space_voice_json: {
        Args: { v: Database['public']['Tables']['space_voice_states']['Row'] };
        Returns: Json;
      };
      space_with_changed: {
        /**
         * Three numbers of bits: those that were changed, those that are stored and those that are
         * wanted. If the stored bits are 6, the wanted ones 3 and the changed ones 1, taking over
         * just the changed bit gives 7.
         */
        Args: { p_changed: number; p_stored: number; p_wanted: number };
        Returns: number;
      };
      space_with_overwrite: {
        /**
         * An array goes in and a new one comes out; the stored overwrites change only if the
         * caller writes the result back to the channel.
         */
        Args: {
          p_allow: number;
          p_deny: number;
          p_id: string;
          p_overwrites: Database['public']['CompositeTypes']['space_overwrite'][];
          p_type: number;
        };
        Returns: Database['public']['CompositeTypes']['space_overwrite'][];
      };
      space_with_view: {
        Args: {
          p_id: string;
          p_overwrites: Database['public']['CompositeTypes']['space_overwrite'][];
          p_type: number;
        };
        Returns: Database['public']['CompositeTypes']['space_overwrite'][];
      };
      /**
       * Uses up some of the allowance of a kind; without an amount, the default applies. It
       * returns nothing, so an allowance that is used up can show only as an error.
       */
      spend: { Args: { p_amount?: number; p_kind: string }; Returns: undefined };
      start_direct_call: {
        Args: {
          /**
           * Ordinary text here, although `call_sessions.call_type` allows just 'voice' and
           * 'video'.
           */
          p_call_type: string;
          p_conversation_id: string;
          p_device_id: string;
        };
        Returns: string;
      };
      start_group_call: {
        Args: {
          p_call_type: string;
          p_conversation_id: string;
          p_device_id: string;
        };
        Returns: string;
      };
      story_audience: { Args: { p_user_ids: string[] }; Returns: string[] };
      story_topics: { Args: { p_story_id: string }; Returns: string[] };
      summarize_channels: {
        /**
         * Summaries for many channels in one request. Match them to the input by their `id`,
         * because neither the order nor the number of the rows is promised.
         */
        Args: { p_channel_ids: string[] };
        Returns: Database['public']['CompositeTypes']['channel_summary'][];
        SetofOptions: {
          from: '*';
          to: 'channel_summary';
          isOneToOne: false;
          isSetofReturn: true;
        };
      };
      take_file_removal: { Args: { p_id: string }; Returns: boolean };
      take_join_request: {
        Args: { p_request_id: string };
        /**
         * Returns the request itself, so the caller learns the person and the conversation from
         * the same step that takes it.
         */
        Returns: {
          conversation_id: string;
          created_at: string;
          id: string;
          status: string;
          user_id: string;
          via: Database['public']['Enums']['group_join_requests_via'];
        };
        SetofOptions: {
          from: '*';
          to: 'group_join_requests';
          isOneToOne: true;
          isSetofReturn: false;
        };
      };
      take_out_of_calls: { Args: { p_user: string }; Returns: undefined };
      take_out_of_spaces: { Args: { p_user: string }; Returns: undefined };
      take_place: { Args: Record<PropertyKey, never>; Returns: undefined };
      take_post_pushes: { Args: { p_post_id: string }; Returns: Json };
      tied_device_ids: { Args: Record<PropertyKey, never>; Returns: string[] };
      /**
       * Here the argument is `kind`, without the usual `p_`. Calling it with `p_kind` does not
       * compile.
       */
      topic_id: { Args: { kind: string }; Returns: string };
      touch_last_seen: { Args: Record<PropertyKey, never>; Returns: undefined };
      transfer_group_ownership: {
        Args: { p_conversation_id: string; p_new_owner_id: string };
        Returns: undefined;
      };
      trimmed: { Args: { p_text: string }; Returns: string };
      unfollow_channel: { Args: { p_channel_id: string }; Returns: undefined };
      unlink_group_from_community: {
        Args: { p_community_id: string; p_conversation_id: string };
        Returns: undefined;
      };
      update_call_status: {
        Args: { p_call_id: string; p_status: string };
        Returns: undefined;
      };
      update_channel: {
        Args: {
          p_avatar_data: string;
          p_channel_id: string;
          /**
           * A flag of its own for removing the picture. With `p_avatar_data` alone, a caller could
           * not tell 'leave it as it is' from 'take it away'. `update_community` and
           * `update_group_info` work with the same pair.
           */
          p_clear_avatar: boolean;
          p_description: string;
          p_name: string;
          p_visibility: string;
        };
        Returns: undefined;
      };
      update_community: {
        Args: {
          p_avatar_data: string;
          p_clear_avatar: boolean;
          p_community_id: string;
          p_description: string;
          p_name: string;
        };
        Returns: undefined;
      };
      update_group_info: {
        Args: {
          p_avatar_data: string;
          p_clear_avatar: boolean;
          p_conversation_id: string;
          p_description: string;
          p_name: string;
        };
        Returns: undefined;
      };
      upload_prekeys: {
        Args: {
          p_device_id: string;
          p_one_time_prekeys: Json;
          p_signed_prekey: Json;
        };
        /**
         * A number comes back after the upload, so the device need not ask again for it with
         * `count_one_time_prekeys`, if it is the number of keys.
         */
        Returns: number;
      };
      username_available: { Args: { p_username: string }; Returns: boolean };
      uuids_among: { Args: { p_texts: string[] }; Returns: string[] };
      valid_group_name: { Args: { p_name: string }; Returns: string };
      verified_identifiers: {
        Args: { p_user_id: string };
        /**
         * The function declares no columns, so the values are `unknown` and have to be tested for
         * their type before use.
         */
        Returns: Record<string, unknown>;
      };
      was_removed: {
        Args: { p_conversation_id: string; p_user_id: string };
        Returns: boolean;
      };
      was_there: {
        /**
         * Asks about a moment and not about now, which the row in `conversation_members` alone
         * could not answer once somebody has left and joined again. `conversation_stays` has the
         * columns for that.
         */
        Args: { p_conversation_id: string; p_moment: string; p_user_id: string };
        Returns: boolean;
      };
      withdraw_story: {
        Args: { p_story_id: string; p_user_ids: string[] };
        Returns: number;
      };
    };
    /**
     * The values are checked while compiling when a table is read or written. Most functions take
     * the same values as ordinary strings, so a wrong one gets past the compiler there.
     */
    Enums: {
      call_sessions_call_type: 'voice' | 'video';
      /**
       * Two statuses belong to a running call, 'ringing' and 'active'. The other six describe how
       * it came to an end, so code that looks for open calls should test for these two.
       */
      call_sessions_status:
        | 'ringing'
        | 'active'
        | 'ended'
        | 'missed'
        | 'rejected'
        | 'busy'
        | 'cancelled'
        | 'failed';
      /**
       * Has no 'member', unlike `conversation_members_role`, because people without a special role
       * are in `channel_followers`.
       */
      channel_admins_role: 'owner' | 'admin';
      channel_post_reactions_emoji: '👍' | '❤️' | '😂' | '😮' | '😢' | '🙏';
      channel_posts_media_mime: 'image/jpeg' | 'image/png' | 'image/webp' | 'image/gif';
      channels_visibility: 'public' | 'private';
      conversation_members_role: 'owner' | 'admin' | 'member';
      conversations_conversation_type: 'direct' | 'group';
      device_link_requests_kind: 'link' | 'transfer';
      /**
       * Shared by links and transfers. There is no value for an expired request, so its end has to
       * be read from `expires_at`.
       */
      device_link_requests_status: 'pending' | 'approved' | 'completed' | 'cancelled';
      discovery_index_kind: 'email' | 'phone';
      /**
       * A new kind of event needs a text wherever events are shown. A `switch` over this type lets
       * the compiler point out the places that lack one.
       */
      group_events_event_type:
        | 'created'
        | 'added'
        | 'joined'
        | 'left'
        | 'removed'
        | 'promoted'
        | 'demoted'
        | 'owner_changed'
        | 'renamed'
        | 'description_changed'
        | 'avatar_changed'
        | 'settings_changed';
      group_join_requests_via: 'invite' | 'community';
      /**
       * The type can be read without decrypting the message, as it is a column beside the
       * ciphertext.
       */
      messages_message_type: 'text' | 'media' | 'reaction' | 'system' | 'control';
      reports_reason: 'spam' | 'harassment' | 'impersonation';
      /**
       * In capitals, unlike the other enums here. Values must match exactly, so 'member_kick' is
       * not accepted.
       */
      space_audit_log_action:
        | 'SPACE_UPDATE'
        | 'CHANNEL_CREATE'
        | 'CHANNEL_UPDATE'
        | 'CHANNEL_DELETE'
        | 'OVERWRITE_UPDATE'
        | 'ROLE_CREATE'
        | 'ROLE_UPDATE'
        | 'ROLE_DELETE'
        | 'MEMBER_ROLE_UPDATE'
        | 'MEMBER_KICK'
        | 'MEMBER_BAN_ADD'
        | 'MEMBER_BAN_REMOVE'
        | 'MEMBER_TIMEOUT'
        | 'MEMBER_VOICE_MUTE'
        | 'MEMBER_MOVE'
        | 'MEMBER_DISCONNECT'
        | 'MESSAGE_DELETE'
        | 'MESSAGE_PIN'
        | 'THREAD_CREATE'
        | 'INVITE_CREATE'
        | 'INVITE_DELETE'
        | 'STAGE_START'
        | 'STAGE_END'
        | 'GUARDIAN_RULE_UPDATE'
        | 'GUARDIAN_BLOCK';
      /**
       * Both kinds of thread are types of channel, so a list of channels contains them unless it
       * filters by type or by `is_thread`.
       */
      space_channels_type:
        | 'category'
        | 'text'
        | 'announcement'
        | 'forum'
        | 'voice'
        | 'stage'
        | 'public_thread'
        | 'private_thread';
      space_guardian_rules_kind: 'keyword' | 'invites' | 'links' | 'mention_spam';
      space_messages_kind: 'default' | 'reply' | 'system' | 'join';
      space_notification_settings_level: 'all' | 'mentions' | 'nothing';
      spaces_mode: 'private' | 'community';
      stories_story_type: 'text' | 'media';
      /**
       * Only 'contacts_except' and 'only' need a list of people. The matching arrays are in
       * `story_privacy`.
       */
      story_privacy_audience: 'contacts' | 'contacts_except' | 'only';
      user_settings_last_seen: 'everyone' | 'contacts' | 'nobody';
    };
    /**
     * Shapes that database functions return or that columns contain. Postgres can't mark the
     * fields of such a type as not null, so each field is nullable here, even an `id`.
     */
    CompositeTypes: {
      channel_summary: {
        id: string | null;
        handle: string | null;
        name: string | null;
        description: string | null;
        avatar_data: string | null;
        /**
         * Text in this summary, although the column in `channels` is an enum. Narrow it to
         * 'public' or 'private' before passing it to code that expects the enum.
         */
        visibility: string | null;
        follower_count: number | null;
        /**
         * The role and the two flags that follow depend on who asks, while the rest describes the
         * channel. A summary fetched for one account must not be shown to another.
         */
        my_role: string | null;
        is_following: boolean | null;
        muted: boolean | null;
        last_post_at: string | null;
      };
      community_summary: {
        id: string | null;
        name: string | null;
        description: string | null;
        avatar_data: string | null;
        /**
         * Named `announcements_id` in the table `communities`. Code that handles both a row and a
         * summary has to map one name to the other.
         */
        announcements_conversation_id: string | null;
        member_count: number | null;
        group_count: number | null;
        my_role: string | null;
      };
      /**
       * One exception to the permissions in a channel. `allow` and `deny` are separate sets of
       * bits, so a permission has three states: allowed, denied, or in neither and therefore left
       * as it was.
       */
      space_overwrite: {
        /**
         * Says to what `id` belongs. It is a bare number without an enum, so the compiler accepts
         * any number here and in the `p_type` of `space_set_overwrite`.
         */
        type: number | null;
        id: string | null;
        allow: number | null;
        deny: number | null;
      };
    };
  };
};
