-- The tables of spaces, and the permissions of their members. Clients can't write to any table of spaces:
-- every change goes through a procedure of the next files, which refuses with a sentence for the user.

create table public.spaces (
  -- Also the id of the space's @everyone role.
  id uuid primary key,
  owner_id uuid not null references public.profiles on delete cascade,
  name text not null check (char_length(name) <= 100 and public.is_name(name)),
  description text check (char_length(description) <= 1000),
  icon_url text check (char_length(icon_url) <= 2000),
  banner_url text,
  accent text not null check (accent ~ '^#[0-9A-Fa-f]{6}$'),
  -- Never changes. A private space accepts only encrypted messages and files.
  mode text not null check (mode in ('private', 'community')),
  is_discoverable boolean not null default false,
  verification_level integer not null default 0,
  default_notifications integer not null default 1 check (default_notifications between 0 and 1),
  system_channel_id uuid,
  rules_channel_id uuid,
  afk_channel_id uuid,
  member_count integer not null default 0,
  key_version integer not null default 1,
  created_at timestamptz not null default now()
);
create index spaces_owner_id on public.spaces (owner_id);
create index spaces_discoverable on public.spaces (member_count desc) where is_discoverable;

create table public.space_roles (
  id uuid primary key default gen_random_uuid(),
  space_id uuid not null references public.spaces on delete cascade,
  name text not null check (char_length(name) <= 100),
  color integer not null default 0 check (color between 0 and 16777215),
  icon text check (char_length(icon) <= 16),
  -- 0 for @everyone, then 1, 2, 3 … without gaps. A higher position is a higher rank.
  position integer not null,
  permissions bigint not null default 0,
  hoist boolean not null default false,
  mentionable boolean not null default false,
  self_assignable boolean not null default false
);
create index space_roles_space_id on public.space_roles (space_id);

create table public.space_members (
  space_id uuid references public.spaces on delete cascade,
  user_id uuid references public.profiles on delete cascade,
  nickname text check (char_length(nickname) <= 32 and public.is_name(nickname)),
  -- Without the @everyone role, which every member has.
  role_ids uuid[] not null default '{}',
  joined_at timestamptz not null default date_trunc('milliseconds', clock_timestamp()),
  timed_out_until timestamptz,
  primary key (space_id, user_id)
);
create index space_members_user_id on public.space_members (user_id);

-- Permissions of a role (type 0) or a member (type 1) in one channel. A channel has at most one overwrite
-- for each of them.
create type public.space_overwrite as (type integer, id uuid, allow bigint, deny bigint);

-- Categories and threads are channels, too.
create table public.space_channels (
  id uuid primary key default gen_random_uuid(),
  space_id uuid not null references public.spaces on delete cascade,
  type text not null check (type in (
    'category', 'text', 'announcement', 'forum', 'voice', 'stage', 'public_thread', 'private_thread'
  )),
  is_thread boolean generated always as (type in ('public_thread', 'private_thread')) stored,
  parent_id uuid,
  name text not null check (char_length(name) <= 100),
  topic text check (char_length(topic) <= 1024),
  position integer not null default 0,
  overwrites public.space_overwrite[] not null default '{}' check (cardinality(overwrites) <= 500),
  synced boolean not null default false,
  user_limit integer not null default 0 check (user_limit >= 0),
  bitrate integer not null default 64000 check (bitrate > 0),
  slowmode_sec integer not null default 0 check (slowmode_sec >= 0),
  nsfw boolean not null default false,
  tags jsonb not null default '[]' check (octet_length(tags::text) <= 4000),
  require_tag boolean not null default false,
  owner_id uuid,
  applied_tags text[] not null default '{}',
  message_count integer not null default 0,
  revision integer not null default 0,
  starter_message_id uuid,
  locked boolean not null default false,
  last_message_id uuid,
  created_at timestamptz not null default now(),
  last_activity_at timestamptz not null default date_trunc('milliseconds', now()),
  unique (space_id, id),
  foreign key (space_id, parent_id) references public.space_channels (space_id, id) on delete cascade
);
create index space_channels_parent_id on public.space_channels (parent_id);

alter table public.spaces
  add foreign key (id, system_channel_id) references public.space_channels (space_id, id)
    on delete set null (system_channel_id),
  add foreign key (id, afk_channel_id) references public.space_channels (space_id, id)
    on delete set null (afk_channel_id);

create function public.my_space_ids() returns setof uuid
language plpgsql stable security definer set search_path = '' as $$
begin
  return query select space_id from public.space_members where user_id = (select public.my_id());
end $$;
grant execute on function public.my_space_ids to authenticated;

-- No policies: clients read these tables through space_list_mine and space_get_snapshot.
alter table public.spaces enable row level security;
alter table public.space_roles enable row level security;
alter table public.space_members enable row level security;
alter table public.space_channels enable row level security;

-- Permissions. The app computes them in the same way, to decide what it shows.

create function public.space_bit(p_permission text) returns bigint
language sql immutable
return 1::bigint << (array_position(array[
  'CREATE_INVITE', 'KICK_MEMBERS', 'BAN_MEMBERS', 'ADMINISTRATOR', 'MANAGE_CHANNELS',
  'MANAGE_SPACE', 'ADD_REACTIONS', 'VIEW_AUDIT_LOG', 'PRIORITY_SPEAKER', 'STREAM',
  'VIEW_CHANNEL', 'SEND_MESSAGES', 'SEND_TTS_MESSAGES', 'MANAGE_MESSAGES', 'EMBED_LINKS',
  'ATTACH_FILES', 'READ_MESSAGE_HISTORY', 'MENTION_EVERYONE', 'USE_EXTERNAL_EMOJIS', 'VIEW_INSIGHTS',
  'CONNECT', 'SPEAK', 'MUTE_MEMBERS', 'DEAFEN_MEMBERS', 'MOVE_MEMBERS',
  'USE_VAD', 'CHANGE_NICKNAME', 'MANAGE_NICKNAMES', 'MANAGE_ROLES', 'MANAGE_WEBHOOKS',
  'MANAGE_EXPRESSIONS', 'USE_APP_COMMANDS', 'REQUEST_TO_SPEAK', 'MANAGE_EVENTS', 'MANAGE_THREADS',
  'CREATE_PUBLIC_THREADS', 'CREATE_PRIVATE_THREADS', 'USE_EXTERNAL_STICKERS',
  'SEND_MESSAGES_IN_THREADS', 'USE_SOUNDBOARD',
  'MODERATE_MEMBERS', 'SEND_VOICE_MESSAGES', 'CREATE_POLLS', 'PIN_MESSAGES', 'BYPASS_SLOWMODE'
], p_permission) - 1);

create function public.space_bits(variadic p_permissions text[]) returns bigint
language sql immutable
return (select bit_or(public.space_bit(name)) from unnest(p_permissions) name);

create function public.space_all_bits() returns bigint
language sql immutable return (1::bigint << 45) - 1;

create function public.space_holds(p_bits bigint, p_permission text) returns boolean
language sql immutable return coalesce(p_bits & public.space_bit(p_permission) <> 0, false);

-- Returns an empty record for people who are not members.
create function public.space_member(p_space uuid, p_user uuid default public.my_id())
returns public.space_members
language plpgsql stable set search_path = '' as $$
begin
  return (select member from public.space_members member where space_id = p_space and user_id = p_user);
end $$;

-- A member's permissions in the whole space. A timeout reduces them only in channels.
create function public.space_base_permissions(p_member public.space_members) returns bigint
language plpgsql stable set search_path = '' as $$
declare
  v_bits bigint;
begin
  if p_member.user_id is null then return 0; end if;
  select bit_or(permissions) into v_bits from public.space_roles
  where id = any (p_member.role_ids || p_member.space_id);
  if public.space_holds(v_bits, 'ADMINISTRATOR')
    or exists (select from public.spaces where id = p_member.space_id and owner_id = p_member.user_id)
  then
    return public.space_all_bits();
  end if;
  return v_bits;
end $$;

-- The member's permissions in a channel: `p_bits`, changed by the channel's overwrites. The channel can't
-- be a thread, because threads have no overwrites.
create function public.space_overwritten(
  p_bits bigint, p_member public.space_members, p_channel public.space_channels
) returns bigint
language plpgsql stable set search_path = '' as $$
declare
  v_layer record;
begin
  if p_member.user_id is null or p_channel.id is null then return 0; end if;
  if p_bits = public.space_all_bits() then return p_bits; end if;

  -- Each layer overrides the ones before it: first @everyone, then the member's roles together, then the
  -- member.
  for v_layer in
    select type, id <> p_member.space_id, bit_or(allow) as allow, bit_or(deny) as deny
    from unnest(p_channel.overwrites)
    where type = 0 and id = any (p_member.role_ids || p_member.space_id)
      or type = 1 and id = p_member.user_id
    group by 1, 2 order by 1, 2
  loop
    p_bits := (p_bits & ~v_layer.deny) | v_layer.allow;
  end loop;

  if not public.space_holds(p_bits, 'VIEW_CHANNEL') then return 0; end if;
  if p_channel.type in ('voice', 'stage') then
    if not public.space_holds(p_bits, 'CONNECT') then
      p_bits := p_bits & ~public.space_bits(
        'SPEAK', 'STREAM', 'MUTE_MEMBERS', 'DEAFEN_MEMBERS', 'MOVE_MEMBERS', 'USE_VAD',
        'PRIORITY_SPEAKER', 'USE_SOUNDBOARD', 'REQUEST_TO_SPEAK'
      );
    end if;
  elsif p_channel.type <> 'category' and not public.space_holds(p_bits, 'SEND_MESSAGES') then
    p_bits := p_bits & ~public.space_bits(
      'MENTION_EVERYONE', 'ATTACH_FILES', 'EMBED_LINKS', 'SEND_TTS_MESSAGES', 'CREATE_POLLS',
      'SEND_VOICE_MESSAGES'
    );
  end if;
  if p_member.timed_out_until > now() then
    return p_bits & public.space_bits('VIEW_CHANNEL', 'READ_MESSAGE_HISTORY');
  end if;
  return p_bits;
end $$;

-- The channel whose overwrites apply: for a thread, its parent.
create function public.space_governing(p_channel public.space_channels) returns public.space_channels
language plpgsql stable set search_path = '' as $$
begin
  if not p_channel.is_thread then return p_channel; end if;
  return (select parent from public.space_channels parent where id = p_channel.parent_id);
end $$;

create function public.space_channel_permissions(
  p_channel public.space_channels, p_user uuid default public.my_id()
) returns bigint
language plpgsql stable set search_path = '' as $$
declare
  v_member public.space_members := public.space_member(p_channel.space_id, p_user);
begin
  return public.space_overwritten(
    public.space_base_permissions(v_member), v_member, public.space_governing(p_channel)
  );
end $$;

-- Whether the caller has a permission: in the whole space, and in one channel.
create function public.space_has(p_space uuid, p_permission text) returns boolean
language sql stable
return public.space_holds(public.space_base_permissions(public.space_member(p_space)), p_permission);

create function public.space_may(p_channel public.space_channels, p_permission text) returns boolean
language sql stable
return public.space_holds(public.space_channel_permissions(p_channel), p_permission);

-- The caller's spaces in which they have a permission. For row policies.
create function public.my_space_ids_with(p_permission text) returns setof uuid
language sql stable security definer set search_path = '' as $$
  select id from public.my_space_ids() id where public.space_has(id, p_permission)
$$;
grant execute on function public.my_space_ids_with to authenticated;

-- From when on a member with these permissions can read a channel's messages. Null if not at all.
create function public.space_read_since(p_bits bigint, p_member public.space_members)
returns timestamptz
language sql immutable
return case
  when not public.space_holds(p_bits, 'VIEW_CHANNEL') then null
  when public.space_holds(p_bits, 'READ_MESSAGE_HISTORY') then '-infinity'
  else (p_member).joined_at
end;

-- All channels and threads of a space that the caller may view, computed together. `since` is the time
-- from which on they can read the messages.
create function public.space_my_channels(p_space uuid)
returns table (channel_id uuid, bits bigint, since timestamptz)
language plpgsql stable rows 30 set search_path = '' as $$
declare
  v_member public.space_members := public.space_member(p_space);
  v_base bigint := public.space_base_permissions(v_member);
begin
  return query
  with governing as materialized (
    select id, public.space_overwritten(v_base, v_member, channel) as bits
    from public.space_channels channel where space_id = p_space and not is_thread
  )
  select channel.id, governing.bits, public.space_read_since(governing.bits, v_member)
  from public.space_channels channel
  join governing on governing.id = case when is_thread then parent_id else channel.id end
  where space_id = p_space and public.space_holds(governing.bits, 'VIEW_CHANNEL');
end $$;

-- All members who may view a channel. Computed only once for members with the same roles.
create function public.space_viewers(p_channel public.space_channels) returns uuid[]
language plpgsql stable set search_path = '' as $$
declare
  v_special uuid[] := array(
    select id from unnest((public.space_governing(p_channel)).overwrites) where type = 1
    union select owner_id from public.spaces where id = p_channel.space_id
  );
begin
  return array(
    select unnest(array_agg(user_id)) from public.space_members
    where space_id = p_channel.space_id
    group by role_ids, case when user_id = any (v_special) then user_id end
    having public.space_holds(
      public.space_channel_permissions(p_channel, (array_agg(user_id))[1]), 'VIEW_CHANNEL'
    )
  );
end $$;

-- Whether every member may view the channel. Looks only at @everyone and the overwrites, not at any
-- member.
create function public.space_is_open(p_channel public.space_channels) returns boolean
language plpgsql stable set search_path = '' as $$
declare
  v_governing public.space_channels := public.space_governing(p_channel);
begin
  return v_governing.id is not null and (
    select not coalesce(bool_or(public.space_holds(overwrite.deny, 'VIEW_CHANNEL')), false)
      and bool_or(
        public.space_holds(everyone.permissions, 'VIEW_CHANNEL')
        or overwrite.id = everyone.id and public.space_holds(overwrite.allow, 'VIEW_CHANNEL')
      )
    from public.space_roles everyone left join unnest(v_governing.overwrites) overwrite on true
    where everyone.id = p_channel.space_id
  ) is true;
end $$;

-- The position of the person's highest role. The owner ranks above everybody, and people who are not
-- members rank below everybody.
create function public.space_rank(p_space uuid, p_user uuid default public.my_id()) returns integer
language sql stable set search_path = '' as $$
  select coalesce((
    select case when user_id = owner_id then 1000000 else (
      select coalesce(max(position), 0) from public.space_roles where id = any (role_ids)
    ) end
    from public.space_members join public.spaces on id = space_id
    where space_id = p_space and user_id = p_user
  ), -1)
$$;

-- Moderators can act only on members of a lower rank, so never on themselves or the owner.
create function public.space_may_moderate(p_space uuid, p_user uuid, p_permission text)
returns boolean
language sql stable
return public.space_has(p_space, p_permission)
  and public.space_rank(p_space, p_user) between 0 and public.space_rank(p_space) - 1;

-- Helpers of the procedures.

-- Raises the refusal unless `p_holds` is true. Null counts as false.
create function public.insist(p_holds boolean, p_refusal text) returns void
language plpgsql set search_path = '' as $$
begin
  if p_holds is not true then raise '%', p_refusal; end if;
end $$;

-- Returns a refusal as the response. Unlike an exception, it keeps what the procedure has written.
create function public.kept_refusal(p_refusal text) returns json
language plpgsql set search_path = '' as $$
begin
  perform set_config('response.status', '400', true);
  return json_build_object('code', 'P0001', 'message', p_refusal, 'details', null, 'hint', null);
end $$;

-- Turns 'MANAGE_SPACE' into "Manage Space".
create function public.space_label(p_permission text) returns text
language sql immutable return initcap(replace(p_permission, '_', ' '));

create function public.space_require(p_space uuid, p_permission text) returns void
language sql set search_path = '' as $$
  select public.insist(
    public.space_has(p_space, p_permission),
    format('You need the %s permission.', public.space_label(p_permission))
  )
$$;

-- The refusal names the channel only to members who may view it.
create function public.space_require_in(
  p_channel public.space_channels, p_permission text, p_label text default null
) returns void
language plpgsql set search_path = '' as $$
begin
  if public.space_may(p_channel, p_permission) then return; end if;
  perform public.insist(
    public.space_may(p_channel, 'VIEW_CHANNEL'), 'You do not have access to this channel.'
  );
  raise 'You need the % permission in #%.',
    coalesce(p_label, public.space_label(p_permission)), p_channel.name;
end $$;

-- Every change starts here. Changes of permissions lock the space alone (`p_alone`), so that nothing is
-- checked against permissions that have just changed. Messages and voice share the lock, so they wait
-- only for those changes.
create function public.space_begin(p_space uuid, p_alone boolean default true, p_joins boolean default false)
returns void
language plpgsql set search_path = '' as $$
begin
  perform public.insist(public.my_id() is not null, 'Not signed in');
  -- Non-members get no lock unless they are joining. Their request is refused later and costs them
  -- nothing, so they could block the space for free.
  if not p_joins and (public.space_member(p_space)).user_id is null then return; end if;
  if p_alone then
    perform pg_advisory_xact_lock(hashtextextended(p_space::text, 0));
  else
    perform pg_advisory_xact_lock_shared(hashtextextended(p_space::text, 0));
  end if;
  -- Count at most 100 deliveries. Only few members of a large space are online at once, and at the full
  -- price nobody could write there.
  perform public.spend(
    'deliveries', least((select member_count from public.spaces where id = p_space), 100)
  );
end $$;

create function public.space_begin_in(p_channel uuid, p_alone boolean default true)
returns public.space_channels
language plpgsql set search_path = '' as $$
declare
  v_channel public.space_channels;
begin
  perform public.space_begin((select space_id from public.space_channels where id = p_channel), p_alone);
  select * into v_channel from public.space_channels
  where id = p_channel and (public.space_member(space_id)).user_id is not null for no key update;
  if not found then select * into v_channel from public.space_channels where id = p_channel; end if;
  perform public.insist(found, 'Channel not found');
  return v_channel;
end $$;

create function public.space_require_channel_of(p_space uuid, p_channel uuid) returns void
language sql set search_path = '' as $$
  select public.insist(
    p_channel is null
      or exists (select from public.space_channels where space_id = p_space and id = p_channel),
    'Channel not found'
  )
$$;

-- Removes white space at both ends. Returns null when nothing is left.
create function public.trimmed(p_text text) returns text
language sql immutable
return nullif(btrim(p_text, E' \t\n\r\f\u000b\u00a0\u2003\u2028\u2029\u3000\ufeff'), '');

-- Lists which of the keys a patch contains, for the audit log.
create function public.keys_among(p_patch jsonb, variadic p_keys text[]) returns text
language sql immutable
return array_to_string(array(select key from unnest(p_keys) key where p_patch ? key), ', ');

create table public.space_audit_log (
  id uuid primary key default gen_random_uuid(),
  space_id uuid not null references public.spaces on delete cascade,
  actor_id uuid not null,
  action text not null check (action in (
    'SPACE_UPDATE', 'CHANNEL_CREATE', 'CHANNEL_UPDATE', 'CHANNEL_DELETE', 'OVERWRITE_UPDATE',
    'ROLE_CREATE', 'ROLE_UPDATE', 'ROLE_DELETE', 'MEMBER_ROLE_UPDATE', 'MEMBER_KICK',
    'MEMBER_BAN_ADD', 'MEMBER_BAN_REMOVE', 'MEMBER_TIMEOUT', 'MEMBER_VOICE_MUTE', 'MEMBER_MOVE',
    'MEMBER_DISCONNECT', 'MESSAGE_DELETE', 'MESSAGE_PIN', 'THREAD_CREATE', 'INVITE_CREATE',
    'INVITE_DELETE', 'STAGE_START', 'STAGE_END', 'GUARDIAN_RULE_UPDATE', 'GUARDIAN_BLOCK'
  )),
  target_id uuid,
  -- Continues a sentence that starts with the actor's name, such as "kicked Ravi".
  summary text not null,
  reason text,
  created_at timestamptz not null default clock_timestamp()
);
create index space_audit_log_newest on public.space_audit_log (space_id, created_at);
alter table public.space_audit_log enable row level security;
grant select on public.space_audit_log to authenticated;
create policy "auditors read" on public.space_audit_log for select to authenticated
  using (space_id = any (array(select public.my_space_ids_with('VIEW_AUDIT_LOG'))));

-- `p_is_routine` is for actions that every member can repeat, such as creating an invite. Only ten entries an
-- hour are added for each person and action. Otherwise one member could push everything else out of the
-- newest 200 entries, which the app shows.
create function public.space_audit(
  p_space uuid, p_action text, p_summary text, p_target uuid default null, p_reason text default null,
  p_is_routine boolean default false
) returns void
language sql set search_path = '' as $$
  insert into public.space_audit_log (space_id, actor_id, action, summary, target_id, reason)
  select p_space, public.my_id(), p_action, p_summary, p_target, left(p_reason, 512)
  where not p_is_routine or 10 > (
    select count(*) from public.space_audit_log
    where space_id = p_space and created_at > now() - interval '1 hour'
      and actor_id = public.my_id() and action = p_action
  )
$$;

create function public.space_name_of(p_user uuid) returns text
language sql stable set search_path = '' as $$
  select coalesce(
    (select coalesce(nullif(display_name, ''), username) from public.profiles where id = p_user), 'member'
  )
$$;
