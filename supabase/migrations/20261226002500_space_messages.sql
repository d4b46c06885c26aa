-- The messages of spaces: sending, changing and reading them, and how far each member has read.

create table public.space_messages (
  id uuid primary key default gen_random_uuid(),
  -- No foreign keys: see space_sweep_channel.
  channel_id uuid not null,
  space_id uuid not null,
  author_id uuid not null references public.profiles on delete cascade,
  -- The same for every attempt to send this message.
  nonce text check (char_length(nonce) <= 64),
  kind text not null check (kind in ('default', 'reply', 'system', 'join')),
  -- In a private space, only the server's own messages have a plain text. All others are encrypted.
  content text,
  -- The text in Unicode's form C, for searching. Only set where it differs from `content`, because some
  -- keyboards combine letters and accents in another way.
  normalized_content text generated always as (
    case when content is not normalized then normalize(content) end
  ) stored,
  ciphertext text,
  key_version integer,
  reply_to_id uuid,
  thread_id uuid,
  mentions uuid[] not null default '{}',
  mention_roles uuid[] not null default '{}',
  mention_everyone boolean not null default false,
  attachments jsonb not null default '[]' check (octet_length(attachments::text) <= 20000),
  -- The names of its files in the bucket `space-media`.
  objects text[] not null default '{}' check (octet_length(objects::text) <= 10000),
  pinned boolean not null default false,
  edited_at timestamptz,
  created_at timestamptz not null,
  unique (channel_id, created_at),
  unique (author_id, nonce)
);
create index space_messages_objects on public.space_messages using gin (objects) where objects <> '{}';
create index space_messages_newest on public.space_messages (space_id, created_at);
create extension if not exists btree_gin with schema extensions;
create index space_messages_words on public.space_messages
  using gin (
    space_id, author_id, lower(coalesce(normalized_content, content)) extensions.gin_trgm_ops
  ) where content is not null;

create table public.space_message_reactions (
  message_id uuid references public.space_messages on delete cascade,
  emoji text check (char_length(emoji) between 1 and 64),
  user_id uuid references public.profiles on delete cascade,
  created_at timestamptz not null default clock_timestamp(),
  primary key (message_id, emoji, user_id)
);
create index space_message_reactions_user_id on public.space_message_reactions (user_id);

-- A member without a row has read everything from before they joined.
create table public.space_read_states (
  user_id uuid,
  channel_id uuid references public.space_channels on delete cascade,
  space_id uuid not null,
  last_read_message_id text check (char_length(last_read_message_id) <= 64),
  mention_count integer not null default 0,
  -- When the member last wrote. Slow mode counts from here.
  wrote_at timestamptz,
  primary key (user_id, channel_id),
  foreign key (space_id, user_id) references public.space_members on delete cascade
);
create index space_read_states_channel_id on public.space_read_states (channel_id);

-- No policies: clients read these three tables through procedures. A row policy would be checked for each
-- row, and for a non-member it would scan a whole channel to find nothing.
alter table public.space_messages enable row level security;
alter table public.space_message_reactions enable row level security;
alter table public.space_read_states enable row level security;

-- Deleted channels that still have messages. One request can't delete a million messages, so the rest is
-- deleted in the next minutes. Without their channel, nobody can read them.
create table public.space_dropped_channels (id uuid primary key);
alter table public.space_dropped_channels enable row level security;

-- Returns how many messages were deleted.
create function public.space_sweep_channel(p_channel uuid, p_most integer) returns integer
language plpgsql set search_path = '' as $$
declare
  v_count integer;
begin
  delete from public.space_messages where id = any (array(
    select id from public.space_messages where channel_id = p_channel order by created_at desc limit p_most
  ));
  -- Don't query whether any are left. If none are, that could scan the messages of all spaces.
  get diagnostics v_count = row_count;
  if v_count = p_most then
    insert into public.space_dropped_channels values (p_channel) on conflict do nothing;
  else
    delete from public.space_dropped_channels where id = p_channel;
  end if;
  return v_count;
end $$;

create function public.drop_space_channel() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- A deleted space can have hundreds of channels, so all its messages are deleted later.
  perform public.space_sweep_channel(
    old.id, case when exists (select from public.spaces where id = old.space_id) then 1000 else 0 end
  );
  return null;
end $$;
create trigger drop_messages after delete on public.space_channels
  for each row execute function public.drop_space_channel();

create function public.space_sweep_channels() returns void
language plpgsql set search_path = '' as $$
declare
  v_left integer := 200000;
  v_channel uuid;
begin
  for v_channel in select id from public.space_dropped_channels loop
    v_left := v_left - public.space_sweep_channel(v_channel, least(v_left, 20000));
    exit when v_left = 0;
  end loop;
end $$;
select cron.schedule('messages of deleted channels', '* * * * *', 'select public.space_sweep_channels()');

-- A message in the app's format. `formerMembers` are the author and mentioned people if they have left,
-- because the space's snapshot doesn't contain them. By the nonce, the author's devices recognise a
-- message that was sent although the response was lost.
create function public.space_message_json(m public.space_messages) returns json
language plpgsql stable set search_path = '' as $$
begin
  return json_build_object(
    'id', m.id, 'channelId', m.channel_id, 'spaceId', m.space_id, 'authorId', m.author_id,
    'kind', m.kind, 'content', m.content, 'ciphertext', m.ciphertext, 'keyVersion', m.key_version,
    'replyToId', m.reply_to_id, 'threadId', m.thread_id, 'mentions', m.mentions,
    'mentionRoles', m.mention_roles, 'mentionEveryone', m.mention_everyone,
    'attachments', m.attachments, 'pinned', m.pinned, 'editedAt', public.iso_time(m.edited_at),
    'createdAt', public.iso_time(m.created_at),
    'nonce', case when m.author_id = public.my_id() then m.nonce end,
    'reactions', array(
      select json_build_object('emoji', emoji, 'userIds', array_agg(user_id order by created_at))
      from public.space_message_reactions where message_id = m.id
      group by emoji order by min(created_at)
    ),
    'formerMembers', array(
      select public.space_user_json(profile, exists (select from public.bots where user_id = profile.id))
      from public.profiles profile
      where id = any (m.mentions || m.author_id)
        and not exists (
          select from public.space_members where space_id = m.space_id and user_id = profile.id
        )
    )
  );
end $$;

-- Reading.

-- From when on the caller can read the channel's messages. Null if not at all.
create function public.space_reads_since(p_channel uuid) returns timestamptz
language plpgsql stable set search_path = '' as $$
begin
  return (
    select public.space_read_since(public.space_channel_permissions(channel), public.space_member(space_id))
    from public.space_channels channel where id = p_channel
  );
end $$;

-- Returns the newest messages before `p_before`, oldest first.
create function public.space_get_messages(p_channel uuid, p_before uuid, p_limit integer) returns json
language plpgsql stable security definer set search_path = '' as $$
declare
  v_since timestamptz := public.space_reads_since(p_channel);
  v_before timestamptz := coalesce(
    (select created_at from public.space_messages where id = p_before and channel_id = p_channel),
    'infinity'
  );
begin
  perform public.insist(v_since is not null, 'You do not have access to this channel.');
  return (
    select coalesce(json_agg(public.space_message_json(page) order by created_at), '[]') from (
      select * from public.space_messages
      where channel_id = p_channel and created_at >= v_since and created_at < v_before
      order by created_at desc limit least(p_limit, 500)
    ) page
  );
end $$;
grant execute on function public.space_get_messages to authenticated;

-- Returns those of the messages that exist and that the caller can read.
create function public.space_get_named_messages(p_channel uuid, p_ids uuid[]) returns json
language plpgsql stable security definer set search_path = '' as $$
declare
  v_since timestamptz := public.space_reads_since(p_channel);
begin
  return (
    select coalesce(json_agg(public.space_message_json(message) order by created_at), '[]')
    from public.space_messages message
    where id = any (p_ids[:500]) and channel_id = p_channel and created_at >= v_since
  );
end $$;
grant execute on function public.space_get_named_messages to authenticated;

-- Also limits searching for spaces and previewing invites, which the app does with every key.
insert into public.limits values ('space searches', 600, '10 minutes');

-- Searches the newest 50,000 messages, and up to 5,000 older ones that the index finds: by a word of
-- three letters or more, by author, or by both. So a search stays fast in a space of any size.
create function public.space_search_messages(
  p_space uuid, p_query public.sent_text, p_from public.sent_text
) returns json
language plpgsql security definer set search_path = '' set plan_cache_mode = force_custom_plan as $$
declare
  v_wanted text := lower(normalize(p_query));
  v_from text := lower(normalize(p_from));
  v_has_word boolean := v_wanted ~ '[[:alnum:]]{3}';
  v_pattern text := '%' || public.as_pattern(v_wanted) || '%';
  v_since timestamptz;
  v_authors uuid[];
begin
  perform public.spend('space searches');
  v_since := coalesce((
    select created_at from public.space_messages where space_id = p_space
    order by created_at desc offset 50000 limit 1
  ), '-infinity');
  if p_from is not null then
    v_authors := array(
      select id from public.profiles
      where id = any (array(
        select user_id from public.space_members where space_id = p_space
        -- Authors who have left the space.
        union select author_id from public.space_messages where space_id = p_space and created_at > v_since
      )) and (strpos(username, v_from) > 0 or strpos(lower(display_name), v_from) > 0)
    );
  end if;
  return (
    -- Materialized. Otherwise the planner may scan without the index, expecting to find a rare word soon.
    with older as materialized (
      select * from public.space_messages
      where space_id = p_space and created_at <= v_since and (v_has_word or p_from is not null)
        and content is not null -- Without this condition, the planner can't use the index.
        and (not v_has_word or lower(coalesce(normalized_content, content)) like v_pattern)
        and (p_from is null or author_id = any (v_authors))
    )
    select coalesce(json_agg(public.space_message_json(hit) order by created_at desc), '[]') from (
      select message.* from (
        select * from public.space_messages where space_id = p_space and created_at > v_since
        union all (select * from older limit 5000)
      ) message
      join public.space_my_channels(p_space) mine using (channel_id)
      where created_at >= mine.since
        and strpos(lower(coalesce(normalized_content, content)), v_wanted) > 0
        and (p_from is null or author_id = any (v_authors))
      order by created_at desc limit 50
    ) hit
  );
end $$;
grant execute on function public.space_search_messages to authenticated;

-- How far the caller has read, for every channel that they may view.
create function public.space_get_read_states() returns json
language sql stable security definer set search_path = '' as $$
  select coalesce(json_agg(json_build_object(
    'channelId', mine.channel_id,
    'mentionCount', coalesce(state.mention_count, 0),
    'countedUntil', public.iso_time(channel.last_activity_at),
    'lastReadMessageId', coalesce(state.last_read_message_id, (
      -- Works even if the last message has been deleted.
      select channel.last_message_id::text where channel.last_activity_at < member.joined_at
    ), (
      select id::text from public.space_messages
      where channel_id = mine.channel_id and created_at < member.joined_at
      order by created_at desc limit 1
    ))
  )), '[]')
  from public.space_members member
  cross join public.space_my_channels(member.space_id) mine
  join public.space_channels channel on channel.id = mine.channel_id
  left join public.space_read_states state
    on state.user_id = member.user_id and state.channel_id = mine.channel_id
  where member.user_id = (select public.my_id())
$$;
grant execute on function public.space_get_read_states to authenticated;

create function public.space_mark_read(p_channel public.space_channels, p_message text) returns void
language plpgsql set search_path = '' as $$
begin
  insert into public.space_read_states (user_id, channel_id, space_id, last_read_message_id)
  values (public.my_id(), p_channel.id, p_channel.space_id, p_message)
  on conflict (user_id, channel_id) do update set last_read_message_id = p_message;
  -- Keep the mentions in messages that are newer than `p_message`. This is a separate statement, so that
  -- it also sees a message whose sender had this row locked.
  update public.space_read_states set mention_count = least(mention_count, (
    select count(*) from (
      select * from public.space_messages
      where channel_id = p_channel.id and created_at > (
        select created_at from public.space_messages where id = any (public.uuids_among(array[p_message]))
      )
      order by created_at desc limit 1000
    ) newer
    where author_id <> user_id and (mention_everyone or user_id = any (mentions))
  ))
  where user_id = public.my_id() and channel_id = p_channel.id and mention_count > 0;
end $$;

create function public.space_ack_channel(p_channel uuid, p_message public.sent_text) returns void
language sql security definer set search_path = '' as $$
  select public.space_mark_read(channel, p_message) from public.space_channels channel
  where id = p_channel and public.space_may(channel, 'VIEW_CHANNEL')
$$;
grant execute on function public.space_ack_channel to authenticated;

-- Writing.

-- The file's name in the bucket `space-media`. Null for any other URL.
create function public.space_object_of(p_url text) returns text
language sql immutable
return substring(p_url from '^https?://[^?#]+/storage/v1/object/public/space-media/([^?#]+)');

create function public.is_sealed_text(p_text text) returns boolean
language sql immutable
return octet_length(p_text) <= 40000
  and p_text ~ '^\{"v":1,"n":"[A-Za-z0-9_-]{32}","c":"[A-Za-z0-9_-]+"\}$';

-- Checks that a message is encrypted if its space is private, and otherwise plain. Returns its text, or
-- null for an encrypted one.
create function public.space_checked_content(
  p_space uuid, p_content text, p_ciphertext text, p_key_version integer, p_has_attachments boolean
) returns text
language plpgsql set search_path = '' as $$
declare
  v_space public.spaces := (select space from public.spaces space where id = p_space);
  v_text text := coalesce(public.trimmed(p_content), '');
begin
  if v_space.mode = 'private' then
    perform public.insist(
      p_content is null and not p_has_attachments and public.is_sealed_text(p_ciphertext),
      'This Space takes only encrypted messages and files.'
    );
    perform public.insist(
      p_key_version = v_space.key_version,
      '🔒 Waiting for another member to share this Space’s key with your device. Try again in a moment.'
    );
    return null;
  end if;
  perform public.insist(p_ciphertext is null and (v_text <> '' or p_has_attachments), 'Message is empty.');
  -- Count like the app, in UTF-16 units: an emoji counts as two.
  perform public.insist(
    char_length(v_text) + regexp_count(left(v_text, 4000), '[\U00010000-\U0010ffff]') <= 4000,
    'Message is too long (4000 max).'
  );
  return v_text;
end $$;

create function public.space_require_no_timeout(p_space uuid) returns void
language plpgsql set search_path = '' as $$
begin
  if (public.space_member(p_space)).timed_out_until > now() then
    raise 'You are timed out and can’t send messages right now.';
  end if;
end $$;

create function public.space_require_sending(p_channel public.space_channels, p_bits bigint) returns void
language plpgsql set search_path = '' as $$
begin
  perform public.space_require_no_timeout(p_channel.space_id);
  if p_channel.is_thread then
    perform public.insist(
      public.space_holds(p_bits, 'SEND_MESSAGES_IN_THREADS'), 'You can’t send messages in threads here.'
    );
    perform public.insist(
      not p_channel.locked or public.space_holds(p_bits, 'MANAGE_THREADS'), 'This thread is locked.'
    );
  else
    perform public.insist(
      p_channel.type <> 'category' and public.space_holds(p_bits, 'SEND_MESSAGES'),
      'You do not have permission to send messages in this channel.'
    );
  end if;
end $$;

-- Refuses if the caller still has to wait. Otherwise the next wait starts now, even if Guardian then
-- refuses the message.
create function public.space_pass_slowmode(p_channel public.space_channels, p_bits bigint) returns void
language plpgsql set search_path = '' as $$
declare
  v_left numeric;
begin
  if p_channel.slowmode_sec = 0 or p_bits & public.space_bits('BYPASS_SLOWMODE', 'MANAGE_MESSAGES') <> 0 then
    return;
  end if;
  select p_channel.slowmode_sec - extract(epoch from clock_timestamp() - wrote_at) into v_left
  from public.space_read_states where user_id = public.my_id() and channel_id = p_channel.id;
  if v_left > 0 then raise 'Slowmode is on. Wait %s.', ceil(v_left); end if;

  insert into public.space_read_states (user_id, channel_id, space_id, wrote_at)
  values (public.my_id(), p_channel.id, p_channel.space_id, clock_timestamp())
  on conflict (user_id, channel_id) do update set wrote_at = excluded.wrote_at;
end $$;

-- Finds the ids that follow a mark such as "<@" in a text. Returns each once, in the order of their first
-- appearance.
create function public.space_marked_ids(p_text text, p_mark text) returns text[]
language sql immutable set search_path = '' as $$
  select array(
    select found[1] from regexp_matches(p_text, p_mark || '([A-Za-z0-9_-]+)>', 'g')
      with ordinality as marked (found, place)
    group by 1 order by min(place)
  )
$$;

create function public.uuids_among(p_texts text[]) returns uuid[]
language sql immutable set search_path = '' as $$
  select array(select id::uuid from unnest(p_texts) id where id ~ '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$')
$$;

create function public.space_members_among(p_space uuid, p_ids text[]) returns uuid[]
language plpgsql stable set search_path = '' as $$
declare
  v_ids uuid[] := public.uuids_among(p_ids[:100]);
begin
  return array(
    select user_id from public.space_members where space_id = p_space and user_id = any (v_ids)
    order by array_position(v_ids, user_id)
  );
end $$;

-- Stores a message of the caller as the newest of its channel, and announces it.
create function public.space_post(p_channel public.space_channels, p_message public.space_messages)
returns public.space_messages
language plpgsql set search_path = '' as $$
declare
  v_message public.space_messages;
  v_count integer;
begin
  p_message.id := gen_random_uuid();
  -- Each message of a channel gets its own time, because pages are loaded by time.
  update public.space_channels set
    last_message_id = p_message.id,
    last_activity_at = greatest(
      date_trunc('milliseconds', clock_timestamp()), last_activity_at + interval '1 millisecond'
    ),
    message_count = message_count + is_thread::integer
  where id = p_channel.id returning last_activity_at, message_count into p_message.created_at, v_count;

  insert into public.space_messages (
    id, channel_id, space_id, author_id, nonce, kind, content, ciphertext, key_version, reply_to_id,
    mentions, mention_roles, mention_everyone, attachments, objects, created_at
  ) values (
    p_message.id, p_channel.id, p_channel.space_id, public.my_id(), p_message.nonce, p_message.kind,
    p_message.content, p_message.ciphertext, p_message.key_version, p_message.reply_to_id,
    coalesce(p_message.mentions, '{}'), coalesce(p_message.mention_roles, '{}'),
    p_message.mention_everyone is true, coalesce(p_message.attachments, '[]'),
    coalesce(p_message.objects, '{}'), p_message.created_at
  ) returning * into v_message;
  perform public.space_mark_read(p_channel, v_message.id::text);

  if v_message.mention_everyone or v_message.mentions <> '{}' then
    insert into public.space_read_states as state (user_id, channel_id, space_id, mention_count)
    select person, p_channel.id, p_channel.space_id, 1
    from unnest(case when v_message.mention_everyone then public.space_viewers(p_channel) else array(
      select id from unnest(v_message.mentions) id
      where public.space_holds(public.space_channel_permissions(p_channel, id), 'VIEW_CHANNEL')
    ) end) person
    where person <> v_message.author_id
    on conflict (user_id, channel_id) do update set mention_count = state.mention_count + 1;
  end if;

  perform public.space_hint(p_channel.id, array[v_message.id]);
  perform public.space_tell_viewers(p_channel, 'channel.bump', jsonb_build_object(
    'channelId', p_channel.id, 'lastMessageId', v_message.id, 'authorId', v_message.author_id,
    'mentions', v_message.mentions, 'mentionEveryone', v_message.mention_everyone,
    'createdAt', public.iso_time(v_message.created_at), 'messageCount', v_count
  ));
  return v_message;
end $$;

-- The mentions of a plain text are read from it. With an encrypted one, the sender also sends its
-- mentions, and the URLs of its files, so that these can be deleted with the message.
create function public.space_send_message(
  p_channel uuid, p_nonce public.sent_text, p_content public.sent_text default null,
  p_ciphertext public.sent_text default null, p_key_version integer default null,
  p_reply_to uuid default null, p_attachments public.sent_json default '[]',
  p_mentions public.sent_texts default '{}', p_mention_roles public.sent_texts default '{}',
  p_mention_everyone boolean default false, p_sealed_urls public.sent_texts default '{}'
) returns json
language plpgsql security definer set search_path = '' as $$
declare
  v_channel public.space_channels := public.space_begin_in(p_channel, false);
  v_bits bigint := public.space_channel_permissions(v_channel);
  v_urls text[] := array(select file ->> 'url' from jsonb_array_elements(p_attachments) file);
  v_message public.space_messages;
  v_refusal json;
begin
  select * into v_message from public.space_messages
  where author_id = (select public.my_id()) and nonce = p_nonce;
  if found and v_message.channel_id = p_channel and public.space_holds(v_bits, 'VIEW_CHANNEL') then
    return public.space_message_json(v_message);
  end if;

  perform public.space_require_sending(v_channel, v_bits);
  v_message := null;
  v_message.nonce := p_nonce;
  v_message.content := public.space_checked_content(
    v_channel.space_id, p_content, p_ciphertext, p_key_version, v_urls <> '{}'
  );
  if v_message.content is null then
    v_message.ciphertext := p_ciphertext;
    v_message.key_version := p_key_version;
    v_urls := p_sealed_urls;
  else
    p_mentions := public.space_marked_ids(v_message.content, '<@');
    p_mention_roles := public.space_marked_ids(v_message.content, '<@&');
    p_mention_everyone := v_message.content ~ '(^|\s)@(everyone|here)(?![A-Za-z0-9_])';
  end if;

  -- Without the permission to attach files, a plain text is sent without its files. An encrypted text
  -- can't be separated from them, so it is refused.
  if v_urls <> '{}' and (coalesce(v_message.content, '') = '' or public.space_holds(v_bits, 'ATTACH_FILES')) then
    perform public.space_require_in(v_channel, 'ATTACH_FILES');
    perform public.insist(
      (select bool_and(coalesce(url ~ '^https?://', false)) from unnest(v_urls) url),
      'This file is no longer available.'
    );
    v_message.attachments := p_attachments;
    v_message.objects := array_remove(array(select public.space_object_of(unnest(v_urls))), null);
  end if;

  perform public.space_pass_slowmode(v_channel, v_bits);
  v_refusal := public.space_guardian_refusal(v_channel, v_message.content, cardinality(p_mentions));
  if v_refusal is not null then return v_refusal; end if;

  -- The message that this one replies to may have been deleted.
  select id into v_message.reply_to_id from public.space_messages
  where id = p_reply_to and channel_id = p_channel;
  v_message.kind := case when found then 'reply' else 'default' end;
  v_message.mentions := public.space_members_among(v_channel.space_id, p_mentions);
  v_message.mention_everyone := p_mention_everyone and public.space_holds(v_bits, 'MENTION_EVERYONE');
  v_message.mention_roles := array(
    select id from public.space_roles
    where space_id = v_channel.space_id and id::text = any (p_mention_roles)
      and (mentionable or public.space_holds(v_bits, 'MENTION_EVERYONE'))
    order by array_position(p_mention_roles, id::text)
  );
  perform public.spend('bytes', octet_length(v_message::text));
  return public.space_message_json(public.space_post(v_channel, v_message));
end $$;
grant execute on function public.space_send_message to authenticated;

-- For procedures that change a message. Returns its channel.
create function public.space_begin_with_message(p_message uuid) returns public.space_channels
language plpgsql set search_path = '' as $$
declare
  v_channel_id uuid := (select channel_id from public.space_messages where id = p_message);
begin
  perform public.insist(v_channel_id is not null, 'Message not found');
  return public.space_begin_in(v_channel_id, false);
end $$;

create function public.space_edit_message(
  p_message uuid, p_content public.sent_text, p_ciphertext public.sent_text, p_key_version integer
) returns json
language plpgsql security definer set search_path = '' as $$
declare
  v_channel public.space_channels := public.space_begin_with_message(p_message);
  v_message public.space_messages := (select message from public.space_messages message where id = p_message);
  v_text text;
  v_mentions text[];
  v_refusal json;
begin
  perform public.insist(
    v_message.author_id = public.my_id() and v_message.kind in ('default', 'reply'),
    'You can only edit your own messages.'
  );
  perform public.space_require_in(v_channel, 'VIEW_CHANNEL');
  perform public.space_require_no_timeout(v_channel.space_id);
  v_text := public.space_checked_content(
    v_channel.space_id, p_content, p_ciphertext, p_key_version, v_message.attachments <> '[]'
  );
  v_mentions := public.space_marked_ids(v_text, '<@');
  v_refusal := public.space_guardian_refusal(v_channel, v_text, cardinality(v_mentions));
  if v_refusal is not null then return v_refusal; end if;

  perform public.spend('bytes', octet_length(coalesce(v_text, p_ciphertext)));
  if v_text is null then
    update public.space_messages set ciphertext = p_ciphertext, key_version = p_key_version, edited_at = now()
    where id = p_message;
  else
    update public.space_messages set
      content = v_text, mentions = public.space_members_among(space_id, v_mentions), edited_at = now()
    where id = p_message;
  end if;
  perform public.space_revise(v_channel.id, array[p_message]);
  return null;
end $$;
grant execute on function public.space_edit_message to authenticated;

create function public.space_delete_message(p_message uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_channel public.space_channels;
  v_author uuid;
begin
  if public.is_gone('public.space_messages', p_message) then return; end if;
  v_channel := public.space_begin_with_message(p_message);
  perform public.space_require_in(v_channel, 'VIEW_CHANNEL');
  delete from public.space_messages where id = p_message returning author_id into v_author;
  if v_author <> public.my_id() then
    perform public.space_require_in(v_channel, 'MANAGE_MESSAGES');
    perform public.space_audit(
      v_channel.space_id, 'MESSAGE_DELETE',
      format('deleted a message by %s in #%s', public.space_name_of(v_author), v_channel.name), v_author
    );
  end if;
  perform public.space_revise(v_channel.id, array[p_message]);
end $$;
grant execute on function public.space_delete_message to authenticated;

-- Only adding a new emoji needs the permission. Members with a timeout can't react at all.
create function public.space_toggle_reaction(p_message uuid, p_emoji public.sent_text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_channel public.space_channels := public.space_begin_with_message(p_message);
  v_count integer;
begin
  perform public.space_require_in(v_channel, 'VIEW_CHANNEL');
  if (public.space_member(v_channel.space_id)).timed_out_until > now() or not exists (
    select from public.space_message_reactions where message_id = p_message and emoji = p_emoji
  ) then
    perform public.space_require_in(v_channel, 'ADD_REACTIONS');
  end if;

  delete from public.space_message_reactions
  where message_id = p_message and emoji = p_emoji and user_id = public.my_id();
  if not found then
    -- Limited, because everybody who reads the message loads all of its reactions.
    select count(*) into v_count from public.space_message_reactions
    where message_id = p_message and user_id = public.my_id();
    perform public.insist(v_count < 20, 'Reaction limit reached (20).');
    insert into public.space_message_reactions values (p_message, p_emoji, public.my_id());
  end if;
  perform public.space_hint(v_channel.id, array[p_message]);
end $$;
grant execute on function public.space_toggle_reaction to authenticated;

create function public.space_set_pinned(p_message uuid, p_pinned boolean) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_channel public.space_channels := public.space_begin_with_message(p_message);
begin
  perform public.insist(
    public.space_may(v_channel, 'PIN_MESSAGES') or public.space_may(v_channel, 'MANAGE_MESSAGES'),
    'You need the Pin Messages permission.'
  );
  update public.space_messages set pinned = p_pinned where id = p_message;
  perform public.space_audit(
    v_channel.space_id, 'MESSAGE_PIN',
    format('%s a message in #%s', case when p_pinned then 'pinned' else 'unpinned' end, v_channel.name),
    p_message
  );
  perform public.space_hint(v_channel.id, array[p_message]);
end $$;
grant execute on function public.space_set_pinned to authenticated;

-- `p_content` to `p_mention_everyone` are the thread's first message, as in `space_send_message`. Either
-- both the thread and the message are created, or neither.
create function public.space_create_thread(
  p_parent uuid, p_name public.sent_text, p_from uuid, p_private boolean, p_tags public.sent_texts,
  p_content public.sent_text default null, p_ciphertext public.sent_text default null,
  p_key_version integer default null, p_mentions public.sent_texts default '{}',
  p_mention_roles public.sent_texts default '{}', p_mention_everyone boolean default false,
  p_id uuid default gen_random_uuid()
) returns json
language plpgsql security definer set search_path = '' as $$
declare
  v_parent public.space_channels := public.space_begin_in(p_parent, false);
  v_thread public.space_channels;
  v_tags text[] := array(
    select tag ->> 'id' from jsonb_array_elements(v_parent.tags) tag
    where tag ->> 'id' = any (p_tags) order by array_position(p_tags, tag ->> 'id')
  );
  v_text text;
  v_refusal json;
begin
  -- A repeated request: the thread already exists.
  select * into v_thread from public.space_channels
  where id = p_id and parent_id = p_parent and owner_id = public.my_id();
  if found and public.space_may(v_parent, 'VIEW_CHANNEL') then return public.space_channel_json(v_thread); end if;

  if v_parent.type = 'forum' then
    perform public.insist(public.space_may(v_parent, 'SEND_MESSAGES'), 'You can’t create posts in this forum.');
    perform public.insist(not v_parent.require_tag or v_tags <> '{}', 'This forum requires at least one tag.');
  else
    perform public.insist(
      v_parent.type in ('text', 'announcement') and public.space_may(
        v_parent, case when p_private then 'CREATE_PRIVATE_THREADS' else 'CREATE_PUBLIC_THREADS' end
      ),
      'You can’t create threads here.'
    );
  end if;
  perform public.insist(public.trimmed(p_name) is not null, 'Give it a title.');
  -- A refusal by Guardian is logged and rolls nothing back, so check the message before creating the
  -- thread.
  if coalesce(p_content, p_ciphertext) is not null then
    v_text := public.space_checked_content(v_parent.space_id, p_content, p_ciphertext, p_key_version, false);
    v_refusal := public.space_guardian_refusal(
      v_parent, v_text,
      cardinality(case when v_text is null then p_mentions else public.space_marked_ids(v_text, '<@') end)
    );
    if v_refusal is not null then return v_refusal; end if;
  end if;

  perform public.spend('space channels');
  insert into public.space_channels (
    id, space_id, type, parent_id, name, owner_id, applied_tags, starter_message_id
  ) values (
    p_id, v_parent.space_id, case when p_private then 'private_thread' else 'public_thread' end, p_parent,
    public.trimmed(p_name), public.my_id(), v_tags,
    (select id from public.space_messages where id = p_from and channel_id = p_parent)
  ) returning * into v_thread;
  update public.space_messages set thread_id = v_thread.id where id = v_thread.starter_message_id;
  if found then perform public.space_hint(p_parent, array[p_from]); end if;
  perform public.space_audit(
    v_parent.space_id, 'THREAD_CREATE',
    format('created thread %s in #%s', v_thread.name, v_parent.name), v_thread.id, p_is_routine => true
  );
  if coalesce(p_content, p_ciphertext) is not null then
    perform public.space_send_message(
      v_thread.id, p_id::text, p_content, p_ciphertext, p_key_version, p_mentions => p_mentions,
      p_mention_roles => p_mention_roles, p_mention_everyone => p_mention_everyone
    );
    select * into v_thread from public.space_channels where id = v_thread.id;
  end if;
  return public.space_channel_json(v_thread);
end $$;
grant execute on function public.space_create_thread to authenticated;

-- Returns a channel's space, for a device that doesn't know yet whether it has to encrypt messages there.
-- Null for non-members.
create function public.space_of_channel(p_channel uuid) returns json
language sql stable security definer set search_path = '' as $$
  select public.space_json(space) from public.spaces space
  where id = (select space_id from public.space_channels where id = p_channel)
    and id in (select public.my_space_ids())
$$;
grant execute on function public.space_of_channel to authenticated;
