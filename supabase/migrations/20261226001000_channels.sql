-- Channels: a few admins post, and any number of people read. Posts are stored unencrypted, once for all
-- followers, and don't name their author.

insert into public.limits values
  ('new channels', 10, '1 day'),
  ('channel posts', 120, '10 minutes'),
  ('channel images', 60, '1 hour'),
  -- Searching, following, reacting and changing a channel.
  ('channel requests', 600, '10 minutes');

-- Clients read channels only through the procedures below, because the row contains the invite token.
create table public.channels (
  id uuid primary key default gen_random_uuid(),
  handle text not null unique check (handle ~ '^[a-z0-9_]{3,32}$'),
  name text not null check (char_length(name) <= 64 and public.is_name(name)),
  description text check (char_length(description) <= 1024),
  avatar_data text check (public.is_picture(avatar_data)),
  visibility text not null check (visibility in ('public', 'private')),
  invite_token text not null unique default public.new_invite_token(),
  follower_count integer not null default 0,
  created_at timestamptz not null default now(),
  last_post_at timestamptz,
  -- Set when the channel is deleted. Nobody can see it from then on, and remove_ended_channels deletes its
  -- data.
  has_ended boolean not null default false
);
create index channels_ended on public.channels (id) where has_ended;
create index channels_by_size on public.channels (follower_count desc) where visibility = 'public';
create index channels_names on public.channels
  using gin (lower(handle || ' ' || name) extensions.gin_trgm_ops) where visibility = 'public';
alter table public.channels enable row level security;
-- Deletes posts in portions, like the messages of ended conversations, and a channel once it has no posts
-- left. The portions are small, because a post can have 20,000 reactions. The followers are deleted together
-- with their channel, because then no follower count is updated for each of them.
create function public.remove_ended_channels() returns void
language plpgsql set search_path = '' as $$
begin
  delete from public.channel_posts where id = any (array(
    select post.id from public.channels join public.channel_posts post on channel_id = channels.id
    where has_ended limit 50
  ));
  delete from public.channels
  where has_ended and not exists (select from public.channel_posts where channel_id = channels.id);
end $$;
select cron.schedule('ended channels', '* * * * *', 'select public.remove_ended_channels()');

-- Clients can't read this table. Even admins only learn how many people follow their channel, not who they
-- are.
create table public.channel_followers (
  channel_id uuid not null references public.channels on delete cascade,
  user_id uuid not null references public.profiles on delete cascade,
  muted boolean not null default false,
  primary key (channel_id, user_id)
);
create index channel_followers_user_id on public.channel_followers (user_id);
alter table public.channel_followers enable row level security;

create function public.count_follower() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  channel uuid := coalesce(new.channel_id, old.channel_id);
  total integer;
begin
  update public.channels
  set follower_count = follower_count + case tg_op when 'INSERT' then 1 else -1 end
  where id = channel returning follower_count into total;
  -- Screens show 1234 followers as "1.2K", so announce only every hundredth change from 1000 on.
  if total < 1000 or total % 100 = 0 then
    perform public.announce_in_channel(channel, 'channel.followers', jsonb_build_object('count', total));
  end if;
  return null;
end $$;
create trigger count_follower after insert or delete on public.channel_followers
  for each row execute function public.count_follower();

create table public.channel_admins (
  channel_id uuid not null references public.channels on delete cascade,
  user_id uuid not null references public.profiles on delete cascade,
  role text not null check (role in ('owner', 'admin')),
  added_at timestamptz not null default now(),
  primary key (channel_id, user_id)
);
create index channel_admins_user_id on public.channel_admins (user_id);

-- The channels that the current user owns or administers.
create function public.my_run_channel_ids() returns setof uuid
language plpgsql stable security definer set search_path = '' as $$
begin
  return query select channel_id from public.channel_admins where user_id = public.my_id();
end $$;
grant execute on function public.my_run_channel_ids to authenticated;

alter table public.channel_admins enable row level security;
grant select on public.channel_admins to authenticated;
create policy "admins read" on public.channel_admins for select to authenticated
  using (channel_id = any (array(select public.my_run_channel_ids())));
create policy "admins of a channel read each other" on public.profiles for select to authenticated
  using (exists (select from public.channel_admins where user_id = profiles.id));

create function public.may_read_channel(p_channel_id uuid) returns boolean
language plpgsql stable security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
begin
  return me is not null and exists (
    select from public.channels
    where id = p_channel_id and not has_ended and (
      visibility = 'public'
      or exists (select from public.channel_followers where channel_id = id and user_id = me)
      or exists (select from public.channel_admins where channel_id = id and user_id = me)
    )
  );
end $$;
grant execute on function public.may_read_channel to authenticated;

-- Only the server sends events here, and they never contain the text or image of a post. People who have lost
-- access still receive events until their app joins the topic again, and the realtime service stores events
-- for days.
create policy "readers hear their channel" on realtime.messages for select to authenticated
  using (extension = 'broadcast' and public.may_read_channel(public.topic_id('channel')));

create function public.announce_in_channel(p_channel_id uuid, p_event text, p_payload jsonb default '{}')
returns void
language sql set search_path = '' as $$
  select public.announce(array['channel:' || p_channel_id], p_event, p_payload)
$$;

-- Starts a change to a channel, and refuses it if the current user has less than the role p_role: 'reader',
-- 'admin' or 'owner'. Locks the channel, so that changes to it run one after another. People who may not read
-- the channel get the same error as for one that doesn't exist.
create function public.begin_channel_change(p_channel_id uuid, p_role text) returns void
language plpgsql set search_path = '' as $$
declare
  my_role text;
begin
  perform from public.channels where id = p_channel_id for no key update;
  if not public.may_read_channel(p_channel_id) then
    raise exception 'This channel isn’t available.' using errcode = '42501';
  end if;
  select role into my_role from public.channel_admins
  where channel_id = p_channel_id and user_id = public.my_id();
  if p_role = 'owner' and my_role is distinct from 'owner' then
    raise exception 'Only the owner of the channel can do this.' using errcode = '42501';
  elsif p_role = 'admin' and my_role is null then
    raise exception 'Only admins of the channel can do this.' using errcode = '42501';
  end if;
  perform public.spend('channel requests');
end $$;

-- A channel as the current user sees it.
create type public.channel_summary as (
  id uuid, handle text, name text, description text, avatar_data text, visibility text,
  follower_count integer, my_role text, is_following boolean, muted boolean, last_post_at timestamptz
);

-- Returns the channels that the current user may read, in the order of the ids.
create function public.summarize_channels(p_channel_ids uuid[]) returns setof public.channel_summary
language sql stable set search_path = '' as $$
  select
    id, handle, name, description, avatar_data, visibility, follower_count,
    admin.role, follower.user_id is not null, coalesce(follower.muted, false), last_post_at
  from unnest(p_channel_ids) with ordinality asked (id, place)
  join public.channels using (id)
  left join public.channel_admins admin
    on admin.channel_id = id and admin.user_id = (select public.my_id())
  left join public.channel_followers follower
    on follower.channel_id = id and follower.user_id = (select public.my_id())
  where public.may_read_channel(id)
  order by place
$$;

create function public.my_channels() returns setof public.channel_summary
language sql stable security definer set search_path = '' as $$
  select * from public.summarize_channels(array(
    select id from public.channels
    where id in (
      select channel_id from public.channel_followers where user_id = (select public.my_id())
      union select public.my_run_channel_ids()
    )
    order by coalesce(last_post_at, created_at) desc
  ))
$$;
grant execute on function public.my_channels to authenticated;

create function public.get_channel_details(p_channel_id uuid) returns setof public.channel_summary
language sql stable security definer set search_path = '' as $$
  select * from public.summarize_channels(array[p_channel_id])
$$;
grant execute on function public.get_channel_details to authenticated;

-- Returns the channel with exactly this handle first, then the largest matches. Without a query, returns the
-- largest public channels.
create function public.search_channels(p_query public.sent_text, p_limit integer) returns json
language plpgsql security definer set search_path = '' set plan_cache_mode = force_custom_plan as $$
declare
  wanted text := left(lower(normalize(ltrim(trim(coalesce(p_query, '')), '@'))), 64);
  pattern text := '%' || public.as_pattern(wanted) || '%';
  most integer := least(greatest(p_limit, 1), 30);
begin
  perform public.spend('channel requests');
  return (
    select coalesce(json_agg(channel), '[]') from public.summarize_channels((
      array(select id from public.channels where visibility = 'public' and handle = wanted) || array(
        select id from public.channels
        where visibility = 'public' and handle <> wanted and lower(handle || ' ' || name) like pattern
        order by follower_count desc limit most
      )
    )[:most]) channel
  );
end $$;
grant execute on function public.search_channels to authenticated;

create function public.channel_handle_available(p_handle text) returns boolean
language sql stable security definer set search_path = '' as $$
  select p_handle ~ '^[a-z0-9_]{3,32}$'
    and not exists (select from public.channels where handle = p_handle)
$$;
grant execute on function public.channel_handle_available to authenticated;

create function public.create_channel(
  p_name public.sent_text, p_handle public.sent_text, p_description public.sent_text,
  p_visibility public.sent_text
) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  channel uuid;
begin
  if me is null then raise exception 'Not signed in' using errcode = '42501'; end if;
  insert into public.channels (name, handle, description, visibility)
  values (trim(p_name), p_handle, nullif(trim(p_description), ''), p_visibility)
  on conflict (handle) do nothing returning id into channel;
  if channel is null then
    -- The same request may have succeeded before, with only its response lost.
    select id into channel from public.channels join public.channel_admins on channel_id = id
    where handle = p_handle and user_id = me and role = 'owner' and visibility = p_visibility
      and (name, description) is not distinct from (trim(p_name), nullif(trim(p_description), ''));
    if not found then raise exception 'This handle is taken.'; end if;
    return channel;
  end if;

  perform public.spend('new channels');
  insert into public.channel_admins (channel_id, user_id, role) values (channel, me, 'owner');
  insert into public.channel_followers (channel_id, user_id) values (channel, me);
  return channel;
end $$;
grant execute on function public.create_channel to authenticated;

-- Arguments that are null change nothing. An empty description removes the old one.
create function public.update_channel(
  p_channel_id uuid, p_name public.sent_text, p_description public.sent_text,
  p_avatar_data public.sent_text, p_clear_avatar boolean, p_visibility public.sent_text
) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform public.begin_channel_change(p_channel_id, 'admin');
  perform public.spend('bytes', coalesce(octet_length(p_avatar_data), 0));
  update public.channels set
    name = coalesce(trim(p_name), name),
    description = nullif(trim(coalesce(p_description, description)), ''),
    avatar_data = case when p_clear_avatar then null else coalesce(p_avatar_data, avatar_data) end,
    visibility = coalesce(p_visibility, visibility)
  where id = p_channel_id;
  perform public.announce_in_channel(p_channel_id, 'channel.updated');
end $$;
grant execute on function public.update_channel to authenticated;

create function public.end_channel(p_channel_id uuid) returns void
language plpgsql set search_path = '' as $$
begin
  -- Deleting the posts can take hours, but others can use the handle at once.
  update public.channels set has_ended = true, handle = replace(gen_random_uuid()::text, '-', '')
  where id = p_channel_id;
  delete from public.channel_admins where channel_id = p_channel_id;
  perform public.announce_in_channel(p_channel_id, 'channel.deleted');
end $$;

create function public.delete_channel(p_channel_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if public.is_gone('public.channels', p_channel_id)
    or (select has_ended from public.channels where id = p_channel_id)
  then
    return;
  end if;
  perform public.begin_channel_change(p_channel_id, 'owner');
  perform public.end_channel(p_channel_id);
end $$;
grant execute on function public.delete_channel to authenticated;

-- When the owner's account is deleted, the longest-serving admin who is not a bot becomes the owner. Without
-- such an admin, the channel ends.
create function public.name_next_channel_owner() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.channels where id = old.channel_id and not has_ended for no key update;
  if not found then return null; end if;
  update public.channel_admins set role = 'owner'
  where channel_id = old.channel_id and user_id = (
    select user_id from public.channel_admins
    where channel_id = old.channel_id and user_id not in (select user_id from public.bots)
    order by added_at limit 1
  );
  if found then
    perform public.announce_in_channel(old.channel_id, 'channel.updated');
  else
    perform public.end_channel(old.channel_id);
  end if;
  return null;
end $$;
create trigger name_next_channel_owner after delete on public.channel_admins
  for each row when (old.role = 'owner') execute function public.name_next_channel_owner();

-- A channel appears in the list of each of its admins. So an owner can't add strangers who don't follow it.
create function public.add_channel_admin(p_channel_id uuid, p_user_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform public.begin_channel_change(p_channel_id, 'owner');
  if not public.may_reach(array[p_user_id]) or not public.knows(p_user_id, public.my_id()) and not exists (
    select from public.channel_followers where channel_id = p_channel_id and user_id = p_user_id
  ) then
    raise exception 'To become an admin, this person has to follow the channel first.';
  end if;
  insert into public.channel_admins (channel_id, user_id, role)
  values (p_channel_id, p_user_id, 'admin') on conflict do nothing;
  perform public.announce_in_channel(p_channel_id, 'channel.updated');
end $$;
grant execute on function public.add_channel_admin to authenticated;

create function public.remove_channel_admin(p_channel_id uuid, p_user_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  their_role text;
begin
  if p_user_id = public.my_id() and p_channel_id not in (select public.my_run_channel_ids()) then
    return; -- Has stepped down already.
  end if;
  perform public.begin_channel_change(
    p_channel_id, case p_user_id when public.my_id() then 'admin' else 'owner' end
  );
  delete from public.channel_admins where channel_id = p_channel_id and user_id = p_user_id
    and role = 'admin' returning role into their_role;
  if their_role is null and p_user_id = public.my_id() then
    raise exception 'The owner of a channel cannot step down.' using errcode = '42501';
  end if;
  perform public.announce_in_channel(p_channel_id, 'channel.updated');
end $$;
grant execute on function public.remove_channel_admin to authenticated;

-- For people who may already read the channel. Following a private channel needs an invite.
create function public.follow_channel(p_channel_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform public.begin_channel_change(p_channel_id, 'reader');
  insert into public.channel_followers (channel_id, user_id) values (p_channel_id, public.my_id())
  on conflict do nothing;
end $$;
grant execute on function public.follow_channel to authenticated;

-- Not charged against a limit, so that people can always unfollow.
create function public.unfollow_channel(p_channel_id uuid) returns void
language sql security definer set search_path = '' as $$
  select from public.channels where id = p_channel_id for no key update;
  delete from public.channel_followers where channel_id = p_channel_id and user_id = public.my_id()
$$;
grant execute on function public.unfollow_channel to authenticated;

create function public.set_channel_muted(p_channel_id uuid, p_muted boolean) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.channel_followers set muted = p_muted
  where channel_id = p_channel_id and user_id = public.my_id();
  if not found then raise exception 'You don’t follow this channel.'; end if;
end $$;
grant execute on function public.set_channel_muted to authenticated;

-- Returns null to people who are not admins of the channel.
create function public.get_channel_invite_token(p_channel_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select invite_token from public.channels
  where id = p_channel_id and id in (select public.my_run_channel_ids())
$$;
grant execute on function public.get_channel_invite_token to authenticated;

create function public.rotate_channel_invite(p_channel_id uuid) returns text
language sql security definer set search_path = '' as $$
  select public.begin_channel_change(p_channel_id, 'admin');
  update public.channels set invite_token = public.new_invite_token() where id = p_channel_id
  returning invite_token
$$;
grant execute on function public.rotate_channel_invite to authenticated;

create function public.preview_channel_invite(p_token public.sent_text) returns json
language plpgsql security definer set search_path = '' as $$
begin
  if not public.may_try_invite() then return '{"status": "rate_limited"}'; end if;
  return (
    select json_build_object(
      'status', 'valid', 'channel_id', id, 'name', name, 'handle', handle,
      'description', description, 'avatar_data', avatar_data, 'follower_count', follower_count,
      'is_following', follower.user_id is not null
    )
    from public.channels
    left join public.channel_followers follower
      on follower.channel_id = id and follower.user_id = (select public.my_id())
    where invite_token = p_token and not has_ended
  );
end $$;
grant execute on function public.preview_channel_invite to authenticated;

create function public.follow_channel_via_invite(p_token public.sent_text) returns json
language plpgsql security definer set search_path = '' as $$
declare
  channel uuid;
begin
  if not public.may_try_invite() then return '{"status": "rate_limited"}'; end if;
  select id into channel from public.channels
  where invite_token = p_token and not has_ended for no key update;
  if channel is null then return null; end if;
  perform public.spend('channel requests');
  insert into public.channel_followers values (channel, public.my_id()) on conflict do nothing;
  return json_build_object('status', 'following', 'channel_id', channel);
end $$;
grant execute on function public.follow_channel_via_invite to authenticated;

-- Images. The app announces each image before it uploads it, because storage itself can't limit how many a
-- person uploads, and can't tell which images no post uses.
insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types)
values (
  'halu-channel-media', 'halu-channel-media', false, 10485760,
  array['image/jpeg', 'image/png', 'image/webp', 'image/gif']
);

create table public.channel_images (
  path text primary key,
  -- No foreign key, because the row is kept after its channel was deleted, until the file is deleted too.
  channel_id uuid not null,
  -- When the file can be deleted. Null while a post shows it.
  remove_at timestamptz default now() + interval '1 hour',
  check (path ~ ('^' || channel_id || '/[A-Za-z0-9_-]{1,64}\.(jpg|png|webp|gif)$'))
);
create index channel_images_to_remove on public.channel_images (remove_at)
  where remove_at is not null;
alter table public.channel_images enable row level security;

create function public.announce_channel_image(p_channel_id uuid, p_path public.sent_text)
returns void
language sql security definer set search_path = '' as $$
  select public.begin_channel_change(p_channel_id, 'admin');
  select public.spend('channel images');
  insert into public.channel_images (path, channel_id) values (p_path, p_channel_id)
  on conflict do nothing
$$;
grant execute on function public.announce_channel_image to authenticated;

create function public.may_upload_channel_image(p_path text) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.channel_images
    where path = p_path and remove_at > now() and channel_id in (select public.my_run_channel_ids())
  )
$$;
grant execute on function public.may_upload_channel_image to authenticated;

create function public.may_see_channel_image(p_path text) returns boolean
language sql stable security definer set search_path = '' as $$
  select public.may_upload_channel_image(p_path) or exists (
    select from public.channel_images
    where path = p_path and remove_at is null and public.may_read_channel(channel_id)
  )
$$;
grant execute on function public.may_see_channel_image to authenticated;

-- Only the server replaces or deletes images, so clients have no policies for that.
create policy "admins upload channel images" on storage.objects for insert to authenticated
  with check (bucket_id = 'halu-channel-media' and public.may_upload_channel_image(name));
create policy "readers see channel images" on storage.objects for select to authenticated
  using (bucket_id = 'halu-channel-media' and public.may_see_channel_image(name));

select cron.schedule('channel images without a post', '* * * * *', $$
  select public.remove_files('halu-channel-media', array_agg(path))
  from (
    select path from public.channel_images
    join storage.objects on bucket_id = 'halu-channel-media' and name = path
    where remove_at <= now() limit 1000
  ) unused
  having count(*) > 0
$$);
-- Rows are kept for another day, because an upload that began in time can finish late.
select cron.schedule('removed channel images', '0 * * * *', $$
  delete from public.channel_images
  where remove_at < now() - interval '1 day'
    and not exists (select from storage.objects where bucket_id = 'halu-channel-media' and name = path)
$$);

create table public.channel_posts (
  id uuid primary key default gen_random_uuid(),
  channel_id uuid not null references public.channels on delete cascade,
  body text check (char_length(body) <= 4096 and body ~ '\S'),
  media_path text,
  media_mime text check (media_mime in ('image/jpeg', 'image/png', 'image/webp', 'image/gif')),
  -- Number of reactions by emoji.
  reaction_counts jsonb not null default '{}',
  has_new_counts boolean not null default false,
  counts_announced_at timestamptz not null default '-infinity',
  created_at timestamptz not null default now(),
  edited_at timestamptz,
  check (body is not null or media_path is not null),
  check ((media_path is null) = (media_mime is null))
);
create index channel_posts_by_time on public.channel_posts (channel_id, created_at);
create index channel_posts_with_new_counts on public.channel_posts (id) where has_new_counts;
alter table public.channel_posts enable row level security;
grant select on public.channel_posts to authenticated;
create policy "readers read" on public.channel_posts for select to authenticated
  using (public.may_read_channel(channel_id));

-- The app chooses the post's id, so that a retry after a lost response doesn't post twice. Returns the time
-- of the post.
create function public.publish_channel_post(
  p_id uuid, p_channel_id uuid, p_body public.sent_text, p_media_path public.sent_text default null,
  p_media_mime public.sent_text default null
) returns timestamptz
language sql security definer set search_path = '' as $$
  insert into public.channel_posts (id, channel_id, body, media_path, media_mime)
  values (p_id, p_channel_id, p_body, p_media_path, p_media_mime)
  returning created_at
$$;
grant execute on function public.publish_channel_post to authenticated;

create function public.delete_channel_post(p_post_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  channel uuid := (
    select channel_id from public.channel_posts
    where id = p_post_id and channel_id in (select public.my_run_channel_ids())
  );
begin
  if public.is_gone('public.channel_posts', p_post_id) then return; end if;
  if channel is null then
    raise exception 'This update is gone already, or you may not delete it.' using errcode = '42501';
  end if;
  perform public.begin_channel_change(channel, 'admin');
  delete from public.channel_posts where id = p_post_id;
end $$;
grant execute on function public.delete_channel_post to authenticated;

create function public.receive_post() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.begin_channel_change(new.channel_id, 'admin');
  -- A repeated request. The primary key refuses the insert, and the app then loads the existing post.
  if exists (select from public.channel_posts where id = new.id) then return new; end if;
  perform public.spend('channel posts');
  if new.media_path is not null then
    update public.channel_images set remove_at = null
    where path = new.media_path and channel_id = new.channel_id and remove_at > now()
      and exists (select from storage.objects where bucket_id = 'halu-channel-media' and name = path);
    if not found then raise exception 'The file has not arrived yet.'; end if;
  end if;
  -- Apps load posts in pages that end at a time, so no two posts of a channel may have the same time.
  update public.channels
  set last_post_at = greatest(clock_timestamp(), last_post_at + interval '1 microsecond')
  where id = new.channel_id returning last_post_at into new.created_at;
  perform public.announce_in_channel(new.channel_id, 'post.new', jsonb_build_object('id', new.id));
  return new;
end $$;
create trigger receive_post before insert on public.channel_posts
  for each row execute function public.receive_post();

-- Clients can't edit posts. Only the operator can, in the database.
create function public.announce_changed_post() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.announce_in_channel(new.channel_id, 'post.updated', jsonb_build_object('id', new.id));
  return null;
end $$;
create trigger announce_changed_post after update of body, edited_at on public.channel_posts
  for each row execute function public.announce_changed_post();

create function public.drop_post() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.channel_images set remove_at = now() where path = old.media_path;
  -- When a whole channel is deleted, its posts are not announced one by one.
  if exists (select from public.channels where id = old.channel_id and not has_ended) then
    perform public.announce_in_channel(old.channel_id, 'post.deleted', jsonb_build_object('id', old.id));
  end if;
  return null;
end $$;
create trigger drop_post after delete on public.channel_posts
  for each row execute function public.drop_post();

create table public.channel_post_reactions (
  post_id uuid not null references public.channel_posts on delete cascade,
  user_id uuid not null references public.profiles on delete cascade,
  emoji text not null check (emoji in ('👍', '❤️', '😂', '😮', '😢', '🙏')),
  primary key (post_id, user_id)
);
create index channel_post_reactions_user_id on public.channel_post_reactions (user_id);
alter table public.channel_post_reactions enable row level security;
grant select on public.channel_post_reactions to authenticated;
create policy "own reactions" on public.channel_post_reactions for select to authenticated
  using (user_id = (select public.my_id()));

create function public.count_reaction() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  emoji text := coalesce(new.emoji, old.emoji);
  step integer := case tg_op when 'INSERT' then 1 else -1 end;
begin
  update public.channel_posts set reaction_counts = jsonb_strip_nulls(
    reaction_counts
    || jsonb_build_object(emoji, nullif(coalesce((reaction_counts ->> emoji)::integer, 0) + step, 0))
  )
  where id = coalesce(new.post_id, old.post_id);
  return null;
end $$;
create trigger count_reaction after insert or delete on public.channel_post_reactions
  for each row execute function public.count_reaction();

-- Each announcement goes to everybody who has the channel open, and all of them together can use up the
-- project's broadcasts. So a post's counts are announced once a second at most, and in a channel of 100,000
-- followers every ten seconds.
create function public.announce_reaction_counts(p_post_ids uuid[]) returns void
language sql set search_path = '' as $$
  with due as (
    update public.channel_posts post
    set has_new_counts = false, counts_announced_at = clock_timestamp()
    from public.channels channel
    where post.id = any (p_post_ids) and has_new_counts and channel.id = post.channel_id
      and counts_announced_at
        <= clock_timestamp() - greatest(1, follower_count / 10000) * interval '1 second'
    returning post.id, channel_id, reaction_counts
  )
  select public.announce_in_channel(
    channel_id, 'post.reactions', jsonb_build_object('id', id, 'reaction_counts', reaction_counts)
  )
  from due
$$;
-- Announces the last reactions before a pause, which no later reaction would announce. Skips locked posts until
-- the next run. Otherwise, this job and the deletion of an account with reactions could wait for each other.
select cron.schedule('reaction counts', '5 seconds', $$
  select public.announce_reaction_counts(array(
    select id from public.channel_posts where has_new_counts for no key update skip locked
  ))
$$);

-- Sets the current user's only reaction to the post. Null removes it.
create function public.react_to_channel_post(p_post_id uuid, p_emoji public.sent_text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  channel uuid;
begin
  -- Locks the post, so that its counts are announced in the order of the reactions.
  select channel_id into channel from public.channel_posts where id = p_post_id for no key update;
  if not public.may_read_channel(channel) then
    raise exception 'This update is no longer available.' using errcode = '42501';
  end if;
  perform public.spend('channel requests');
  -- The new counts are sent to everybody who has the channel open. In a large channel, only few followers
  -- have it open at once, so at most 100 are charged.
  perform public.spend('deliveries', least(follower_count, 100)) from public.channels where id = channel;
  delete from public.channel_post_reactions where post_id = p_post_id and user_id = me;
  if p_emoji is not null then
    insert into public.channel_post_reactions values (p_post_id, me, p_emoji);
  end if;
  update public.channel_posts set has_new_counts = true where id = p_post_id and not has_new_counts;
  perform public.announce_reaction_counts(array[p_post_id]);
end $$;
grant execute on function public.react_to_channel_post to authenticated;
