-- Stories: a few words, a photo or a video, shown for a day. The encrypted body is stored once. Each
-- recipient has a row with the key slots of their devices.

insert into public.limits values
  ('stories', 100, '1 day'),
  -- Files of up to 50 MB each. They count even if their story is never posted.
  ('story files', 100, '1 day');

create table public.stories (
  id uuid primary key,
  author_id uuid not null references public.profiles on delete cascade,
  author_device_id uuid not null references public.devices on delete cascade,
  -- Includes the key slots of the author's other devices.
  ciphertext text not null check (octet_length(ciphertext) <= 32768),
  story_type text not null check (story_type in ('text', 'media')),
  media_path text unique check ((media_path is null) = (story_type = 'text')),
  created_at timestamptz not null default now(),
  expires_at timestamptz not null default now() + interval '24 hours',
  allow_replies boolean not null default true
);
create index stories_author_id on public.stories (author_id);
create index stories_author_device_id on public.stories (author_device_id);
create index stories_expires_at on public.stories (expires_at);

create table public.story_recipients (
  story_id uuid not null references public.stories on delete cascade,
  recipient_id uuid not null references public.profiles on delete cascade,
  -- The key slots of the recipient's devices, by device id.
  key_slots jsonb not null check (octet_length(key_slots::text) <= 16384),
  primary key (story_id, recipient_id)
);
create index story_recipients_recipient_id on public.story_recipients (recipient_id);

create table public.story_views (
  story_id uuid not null references public.stories on delete cascade,
  viewer_id uuid not null references public.profiles on delete cascade,
  viewed_at timestamptz not null default now(),
  primary key (story_id, viewer_id)
);
create index story_views_viewer_id on public.story_views (viewer_id);

-- The stories that the current user has posted or received, and that have not expired. The policies of the
-- tables call these functions, because two tables' policies can't query each other's table.
create function public.my_story_ids() returns setof uuid
language plpgsql stable security definer set search_path = '' as $$
begin
  return query select id from public.stories where author_id = public.my_id() and expires_at > now();
end $$;
grant execute on function public.my_story_ids to authenticated;

create function public.received_story_ids() returns setof uuid
language plpgsql stable security definer set search_path = '' as $$
begin
  return query select id from public.story_recipients join public.stories on id = story_id
  where recipient_id = public.my_id() and expires_at > now();
end $$;
grant execute on function public.received_story_ids to authenticated;

-- Clients can't write to these three tables. They make changes through the procedures below.
alter table public.stories enable row level security;
grant select on public.stories to authenticated;
create policy "author and recipients read" on public.stories for select to authenticated
  using (id = any (array(select public.my_story_ids() union all select public.received_story_ids())));

alter table public.story_recipients enable row level security;
grant select on public.story_recipients to authenticated;
create policy "the author reads all, a recipient their own" on public.story_recipients
  for select to authenticated using (
    story_id = any (array(select public.my_story_ids())) or
    recipient_id = (select public.my_id()) and story_id in (select public.received_story_ids())
  );

alter table public.story_views enable row level security;
grant select on public.story_views to authenticated;
create policy "the author reads" on public.story_views for select to authenticated
  using (story_id = any (array(select public.my_story_ids())));

-- The people whom somebody wants to reach with their stories, and those whose stories they have muted. Only
-- their own devices apply these settings.
create table public.story_privacy (
  user_id uuid primary key references public.profiles on delete cascade,
  audience text not null default 'contacts' check (audience in ('contacts', 'contacts_except', 'only')),
  except_user_ids uuid[] not null default '{}' check (cardinality(except_user_ids) <= 5000),
  only_user_ids uuid[] not null default '{}' check (cardinality(only_user_ids) <= 5000),
  muted_user_ids uuid[] not null default '{}' check (cardinality(muted_user_ids) <= 5000)
);
alter table public.story_privacy enable row level security;
grant select, insert, update on public.story_privacy to authenticated;
create policy "own settings" on public.story_privacy to authenticated
  using (user_id = (select public.my_id()));

-- Photos and videos, encrypted on the device. A file is uploaded before its story is posted, so the app
-- announces it first, and that is charged. A policy couldn't charge for an upload, because the storage
-- service only tries the upload against the policies and then rolls that back.
insert into storage.buckets (id, name, public, file_size_limit)
values ('halu-stories', 'halu-stories', false, 52428800);

create table public.story_uploads (
  path text primary key,
  author_id uuid not null references public.profiles on delete cascade,
  created_at timestamptz not null default now()
);
create index story_uploads_author_id on public.story_uploads (author_id);
alter table public.story_uploads enable row level security;
grant select on public.story_uploads to authenticated;
create policy "own uploads" on public.story_uploads for select to authenticated
  using (author_id = (select public.my_id()));

-- Returns the path under which the app then uploads the file.
create function public.begin_story_upload(p_story_id uuid) returns text
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  new_path text := me || '/' || p_story_id || '/' || gen_random_uuid() || '.bin';
begin
  if me is null then raise exception 'Not signed in' using errcode = '42501'; end if;
  perform public.spend('story files');
  insert into public.story_uploads (path, author_id) values (new_path, me);
  return new_path;
end $$;
grant execute on function public.begin_story_upload to authenticated;

create policy "announced story files" on storage.objects for insert to authenticated
  with check (bucket_id = 'halu-stories' and name in (select path from public.story_uploads));
create policy "who reads a story reads its file" on storage.objects for select to authenticated
  using (bucket_id = 'halu-stories' and exists (select from public.stories where media_path = name));

-- Returns those of the given people whom the current user's stories may reach. Both must have opened their
-- chat or written there. Otherwise strangers could add themselves to "my contacts", or show their stories to
-- anybody.
create function public.story_audience(p_user_ids uuid[]) returns setof uuid
language plpgsql stable set search_path = '' as $$
declare
  me uuid := public.my_id();
begin
  return query
  select person from (select distinct unnest(p_user_ids) person) asked
  join public.conversations chat on direct_pair = array[least(me, person), greatest(me, person)]
  join public.conversation_members author on author.conversation_id = chat.id and author.user_id = me
  join public.conversation_members reader
    on reader.conversation_id = chat.id and reader.user_id = person
  where author.has_taken_part and reader.has_taken_part
    and not exists (select from public.bots where user_id = person)
    and not exists (select from public.blocks where user_id = me and blocked_user_id = person)
    and not exists (select from public.blocks where user_id = person and blocked_user_id = me);
end $$;

-- The devices that a story is encrypted for, including the author's own. Returns one JSON value, because the
-- API cuts off rows after the first thousand.
create function public.get_story_audience_devices(p_user_ids uuid[]) returns json
language plpgsql stable security definer set search_path = '' as $$
declare
  people uuid[] := array(select public.story_audience(p_user_ids)) || public.my_id();
begin
  return (
    select coalesce(json_agg(json_build_object(
      'device_id', id, 'user_id', user_id, 'identity_public_key', identity_public_key
    )), '[]')
    from public.devices where user_id = any (people) and revoked_at is null
  );
end $$;
grant execute on function public.get_story_audience_devices to authenticated;

-- The topics of a story's author and recipients.
create function public.story_topics(p_story_id uuid) returns text[]
language sql stable set search_path = '' as $$
  select array(
    select 'user:' || author_id from public.stories where id = p_story_id
    union all select 'user:' || recipient_id from public.story_recipients where story_id = p_story_id
  )
$$;

-- Returns the number of recipients. People who may not receive the story are skipped.
create function public.post_story(
  p_story_id uuid, p_device_id uuid, p_story_type public.sent_text, p_ciphertext public.sent_text,
  p_media_path public.sent_text, p_recipients jsonb
) returns integer
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  audience uuid[];
  recipients integer;
begin
  perform public.require_own_device(p_device_id);
  -- A repeated request. People who are no longer among its recipients lose the story.
  if exists (select from public.stories where id = p_story_id and author_id = me) then
    perform public.withdraw_story(p_story_id, array(
      select recipient_id from public.story_recipients where story_id = p_story_id
      except select user_id from jsonb_to_recordset(p_recipients) as entry (user_id uuid)
    ));
    return (select count(*) from public.story_recipients where story_id = p_story_id);
  end if;
  perform public.spend('stories');
  if p_media_path is not null then
    delete from public.story_uploads
    where path = p_media_path and author_id = me and split_part(path, '/', 2) = p_story_id::text
      and exists (select from storage.objects where bucket_id = 'halu-stories' and name = path);
    if not found then raise exception 'The file has not arrived yet.'; end if;
  end if;
  insert into public.stories (id, author_id, author_device_id, ciphertext, story_type, media_path)
  values (p_story_id, me, p_device_id, p_ciphertext, p_story_type, p_media_path);

  audience := array(select public.story_audience(
    array(select user_id from jsonb_to_recordset(p_recipients) as entry (user_id uuid))
  ));
  insert into public.story_recipients (story_id, recipient_id, key_slots)
  select p_story_id, user_id, key_slots
  from jsonb_to_recordset(p_recipients) as entry (user_id uuid, key_slots jsonb)
  where user_id in (select unnest(audience));
  get diagnostics recipients = row_count;

  perform public.spend('deliveries', recipients + 1);
  perform public.spend('bytes', octet_length(p_ciphertext) + octet_length(p_recipients::text));
  perform public.announce(public.story_topics(p_story_id), 'story.new', '{}');
  return recipients;
end $$;
grant execute on function public.post_story to authenticated;

create function public.require_own_story(p_story_id uuid) returns void
language plpgsql stable set search_path = '' as $$
begin
  if p_story_id in (select public.my_story_ids()) then return; end if;
  raise exception 'This story is no longer available.';
end $$;

-- Takes the story away from these people, for whom it then looks deleted. Returns how many of them had it.
create function public.withdraw_story(p_story_id uuid, p_user_ids uuid[]) returns integer
language plpgsql set search_path = '' as $$
declare
  topics text[];
begin
  with withdrawn as (
    delete from public.story_recipients
    where story_id = p_story_id and recipient_id = any (p_user_ids) returning recipient_id
  )
  select array(select 'user:' || recipient_id from withdrawn) into topics;
  perform public.announce(topics, 'story.deleted', jsonb_build_object('story_id', p_story_id));
  return cardinality(topics);
end $$;

create function public.hide_story_from(p_story_id uuid, p_user_ids public.sent_ids) returns integer
language plpgsql security definer set search_path = '' as $$
begin
  perform public.require_own_story(p_story_id);
  return public.withdraw_story(p_story_id, p_user_ids);
end $$;
grant execute on function public.hide_story_from to authenticated;

-- A block also takes away the stories that the two people have already received from each other.
create function public.withdraw_stories_on_block() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.withdraw_story(id, array[new.user_id, new.blocked_user_id])
  from public.stories where author_id in (new.user_id, new.blocked_user_id);
  return null;
end $$;
create trigger withdraw_stories after insert on public.blocks
  for each row execute function public.withdraw_stories_on_block();

create function public.set_story_replies(p_story_id uuid, p_allow boolean) returns void
language plpgsql security definer set search_path = '' as $$
declare
  topics text[];
begin
  perform public.require_own_story(p_story_id);
  update public.stories set allow_replies = p_allow where id = p_story_id and allow_replies <> p_allow;
  if not found then return; end if;
  topics := public.story_topics(p_story_id);
  perform public.spend('deliveries', cardinality(topics));
  -- Makes all devices load the story again.
  perform public.announce(topics, 'story.new', '{}');
end $$;
grant execute on function public.set_story_replies to authenticated;

-- Not charged against a limit, and succeeds if the current user has no such story.
create function public.delete_story(p_story_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  topics text[] := public.story_topics(p_story_id);
begin
  delete from public.stories where id = p_story_id and author_id = public.my_id();
  if not found then return; end if;
  perform public.announce(topics, 'story.deleted', jsonb_build_object('story_id', p_story_id));
end $$;
grant execute on function public.delete_story to authenticated;

-- The author is notified of each viewer once.
create function public.mark_story_viewed(p_story_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  author uuid;
begin
  -- The person may have switched read receipts off on another device a moment ago.
  if exists (
    select from public.user_settings where user_id = public.my_id() and not read_receipts
  ) then
    return;
  end if;
  select author_id into author from public.stories
  where id = p_story_id and id in (select public.received_story_ids()) for key share;
  if not found then return; end if;
  insert into public.story_views (story_id, viewer_id) values (p_story_id, public.my_id())
  on conflict do nothing;
  if not found then return; end if;
  perform public.spend('deliveries');
  perform public.announce(
    array['user:' || author], 'story.viewed', jsonb_build_object('story_id', p_story_id)
  );
end $$;
grant execute on function public.mark_story_viewed to authenticated;

-- Number of views of the current user's stories, by story id. Stories without views are missing.
create function public.count_story_views() returns json
language sql stable set search_path = '' as $$
  select coalesce(json_object_agg(story_id, views), '{}')
  from (select story_id, count(*) views from public.story_views group by story_id) counted
$$;
grant execute on function public.count_story_views to authenticated;

-- An upload URL is valid for two hours, and a slow upload may begin at the end of them. So announced files
-- are kept for six hours.
select cron.schedule('expired stories', '*/10 * * * *', $$
  with failed_posts as (
    delete from public.story_uploads where created_at < now() - interval '6 hours'
  )
  delete from public.stories where expires_at <= now()
$$);

-- Starts from the files in the bucket, so that it also finds files that arrived late and files that it failed
-- to delete before.
select cron.schedule('files without a story', '*/5 * * * *', $$
  select public.remove_files('halu-stories', array_agg(name))
  from (
    select name from storage.objects
    where bucket_id = 'halu-stories'
      and not exists (select from public.stories where media_path = name)
      and not exists (select from public.story_uploads where path = name)
    limit 1000
  ) unused
  having count(*) > 0
$$);
