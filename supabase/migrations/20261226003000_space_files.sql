-- The files of spaces: the bucket, the file tree of each space, and the deletion of unused files.
--
-- Anybody with the URL of a stored file can load it, but nobody can list the bucket. In a private space,
-- the files are encrypted, and so are the name, type and key in each entry of the tree.

-- 50 MB, plus the 16 bytes that encryption adds.
insert into storage.buckets (id, name, public, file_size_limit)
values ('space-media', 'space-media', true, 52428816);

-- Announced uploads. Every upload has to be announced first, as for stories, so that it counts against
-- the allowance. Rows are kept for as long as a file may wait to be sent.
create table public.space_uploads (
  name text primary key,
  user_id uuid not null references public.profiles on delete cascade,
  size bigint not null,
  created_at timestamptz not null default now()
);
create index space_uploads_user_id on public.space_uploads (user_id);
create index space_uploads_created_at on public.space_uploads (created_at);
alter table public.space_uploads enable row level security;
grant select on public.space_uploads to authenticated;
create policy "own uploads" on public.space_uploads for select to authenticated
  using (user_id = (select public.my_id()));

-- Whether the caller may attach files anywhere in the space.
create function public.space_takes_files(p_space uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select public.space_has(p_space, 'ATTACH_FILES')
    or exists (select from public.space_my_channels(p_space) where public.space_holds(bits, 'ATTACH_FILES'))
$$;
grant execute on function public.space_takes_files to authenticated;

-- Announces an upload. Its name starts with "<space>/". In a private space, the rest is "e/" or "f/" and
-- a random id, which reveals nothing.
create function public.space_begin_upload(p_name public.sent_text, p_size bigint) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_space uuid := (public.uuids_among(array[split_part(p_name, '/', 1)]))[1];
begin
  perform public.insist(public.space_takes_files(v_space), 'You need the Attach Files permission.');
  perform public.insist(
    p_name ~ '^[^/]+/[ef]/[0-9a-f-]{36}$' or (select mode from public.spaces where id = v_space) = 'community',
    'This Space takes only encrypted messages and files.'
  );
  perform public.spend('uploads', greatest(p_size, 1000000));
  -- The same request may arrive twice. If somebody else has announced this name, the bucket refuses the
  -- caller's upload.
  insert into public.space_uploads values (p_name, public.my_id(), p_size) on conflict do nothing;
end $$;
grant execute on function public.space_begin_upload to authenticated;

create policy "members upload to their spaces" on storage.objects for insert to authenticated with check (
  bucket_id = 'space-media' and exists (
    select from public.space_uploads upload
    where upload.name = objects.name and created_at > now() - interval '1 hour'
      and public.space_takes_files(left(name, 36)::uuid)
  )
);

create table public.space_files (
  id uuid primary key default gen_random_uuid(),
  space_id uuid not null references public.spaces on delete cascade,
  parent_id uuid references public.space_files on delete cascade,
  is_folder boolean not null,
  name text check (char_length(name) <= 200),
  mime text check (char_length(mime) <= 200),
  sealed text check (octet_length(sealed) <= 4000),
  -- The size in bytes, before encryption.
  size bigint check (size >= 0),
  url text check (url ~ '^https?://' and char_length(url) <= 2000),
  object text generated always as (public.space_object_of(url)) stored,
  -- The channel and message in which the file was shared, if any.
  channel_id uuid references public.space_channels on delete cascade,
  message_id uuid references public.space_messages on delete cascade,
  uploader_id uuid not null default public.my_id(),
  created_at timestamptz not null default clock_timestamp(),
  check (is_folder = (url is null)),
  unique (message_id, url)
);
create index space_files_newest on public.space_files (space_id, created_at);
create index space_files_parent_id on public.space_files (parent_id);
create index space_files_channel_id on public.space_files (channel_id);
create index space_files_object on public.space_files (object);
alter table public.space_files enable row level security;

-- Returns at most 1,000 files and folders. If there are more, each member's newest ones come first, so that
-- nobody can hide the files of others behind their own. Files that were shared in a channel are listed only
-- for members who can read them there, and are left out first.
create function public.space_list_files(p_space uuid) returns setof public.space_files
language sql stable security definer set search_path = '' as $$
  select * from (
    select file.* from public.space_files file
    left join public.space_my_channels(p_space) mine using (channel_id)
    where (select public.space_rank(p_space) >= 0) and space_id = p_space
      and (channel_id is null or created_at >= mine.since)
    order by
      channel_id is null desc,
      row_number() over (
        partition by channel_id is null, uploader_id, is_folder order by created_at desc
      ),
      created_at desc
    limit 1000
  ) listed
  order by created_at desc
$$;
grant execute on function public.space_list_files to authenticated;

-- Returns the contents of a folder, or the top level if `p_folder` is null: the newest 500 entries until
-- `p_until`, then the folder itself and its parent folders. They are included because space_list_files
-- may have left out any of them.
create function public.space_list_folder(p_space uuid, p_folder uuid, p_until timestamptz)
returns setof public.space_files
language sql stable security definer set search_path = '' as $$
  with recursive path as (
    select * from public.space_files where space_id = p_space and id = p_folder and is_folder
    union
    select file.* from public.space_files file join path on file.id = path.parent_id
  ), page as (
    select file.* from public.space_files file
    left join public.space_my_channels(p_space) mine using (channel_id)
    where space_id = p_space and (parent_id = p_folder or p_folder is null and parent_id is null)
      and (channel_id is null or created_at >= mine.since) and created_at <= p_until
    order by created_at desc limit 500
  )
  select listed.* from (select * from page union all select * from path) listed
  where (select public.space_rank(p_space) >= 0)
$$;
grant execute on function public.space_list_folder to authenticated;

create function public.check_space_file() returns trigger
language plpgsql set search_path = '' as $$
begin
  if (select mode from public.spaces where id = new.space_id) = 'private' then
    perform public.insist(
      new.name is null and new.mime is null and public.is_sealed_text(new.sealed),
      'This Space takes only encrypted messages and files.'
    );
  else
    perform public.insist(public.trimmed(new.name) is not null and new.sealed is null, 'Name can’t be empty.');
  end if;
  perform public.insist(
    new.parent_id is null or exists (
      select from public.space_files where id = new.parent_id and space_id = new.space_id and is_folder
    ),
    'This folder is no longer there.'
  );
  perform public.spend('bytes', octet_length(new::text));
  return new;
end $$;
create trigger check_entry before insert or update on public.space_files
  for each row execute function public.check_space_file();

-- Folders cost no upload, so without this limit one member could fill the file tree with them.
insert into public.limits values ('space folders', 100, '1 day');

-- Adds a file, or a folder if `p_url` is null.
create function public.space_add_file(
  p_space uuid, p_parent uuid, p_url public.sent_text, p_size bigint, p_name public.sent_text,
  p_mime public.sent_text, p_sealed public.sent_text, p_id uuid default gen_random_uuid()
) returns json
language plpgsql security definer set search_path = '' as $$
declare
  v_file public.space_files;
begin
  perform public.space_begin(p_space, false);
  perform public.space_require(p_space, 'ATTACH_FILES');
  insert into public.space_files (id, space_id, parent_id, is_folder, url, size, name, mime, sealed)
  values (p_id, p_space, p_parent, p_url is null, p_url, p_size, p_name, p_mime, p_sealed)
  on conflict (id) do nothing returning * into v_file;
  if found then
    if v_file.is_folder then perform public.spend('space folders'); end if;
  else
    -- A repeated request: the entry already exists.
    select * into v_file from public.space_files
    where id = p_id and space_id = p_space and uploader_id = public.my_id();
    perform public.insist(found, 'Something went wrong');
  end if;
  return to_json(v_file);
end $$;
grant execute on function public.space_add_file to authenticated;

-- Adds the files of the caller's message to the file tree. Files that the message doesn't contain are
-- ignored.
create function public.space_share_files(p_message uuid, p_files public.sent_json) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_channel public.space_channels := public.space_begin_with_message(p_message);
begin
  perform public.space_require_in(v_channel, 'ATTACH_FILES');
  insert into public.space_files (
    space_id, channel_id, message_id, created_at, is_folder, url, size, name, mime, sealed
  )
  select space_id, channel_id, id, created_at, false, url, size, name, mime, sealed
  from public.space_messages,
    jsonb_to_recordset(p_files) file (url text, size bigint, name text, mime text, sealed text)
  where id = p_message and author_id = public.my_id() and (
    public.space_object_of(url) = any (objects)
    or attachments @> jsonb_build_array(jsonb_build_object('url', url))
  )
  limit 20
  on conflict do nothing;
end $$;
grant execute on function public.space_share_files to authenticated;

-- Starts a change of a file or folder. Only its uploader and moderators may change it.
create function public.space_begin_with_file(p_file uuid) returns public.space_files
language plpgsql set search_path = '' as $$
declare
  v_file public.space_files;
begin
  perform public.space_begin((select space_id from public.space_files where id = p_file));
  select * into v_file from public.space_files where id = p_file;
  perform public.insist(
    public.space_rank(v_file.space_id) >= 0
      and (v_file.channel_id is null or v_file.created_at >= public.space_reads_since(v_file.channel_id)),
    'This file is no longer available.'
  );
  if v_file.uploader_id <> public.my_id() then
    perform public.space_require(v_file.space_id, 'MANAGE_MESSAGES');
  end if;
  return v_file;
end $$;

create function public.space_rename_file(
  p_file uuid, p_name public.sent_text, p_sealed public.sent_text
) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform public.insist(
    (public.space_begin_with_file(p_file)).channel_id is null,
    'A file that was shared in a channel can’t be renamed or moved.'
  );
  update public.space_files set name = p_name, sealed = p_sealed where id = p_file;
end $$;
grant execute on function public.space_rename_file to authenticated;

-- Returns an entry and everything below it.
create function public.space_files_from(p_file uuid) returns setof public.space_files
language sql stable set search_path = '' as $$
  with recursive below as (
    select * from public.space_files where id = p_file
    union all
    select file.* from public.space_files file join below on file.parent_id = below.id
  )
  select * from below
$$;

create function public.space_move_file(p_file uuid, p_parent uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform public.insist(
    (public.space_begin_with_file(p_file)).channel_id is null,
    'A file that was shared in a channel can’t be renamed or moved.'
  );
  perform public.insist(
    not exists (select from public.space_files_from(p_file) where id = p_parent),
    'A folder can’t be moved into itself.'
  );
  update public.space_files set parent_id = p_parent where id = p_file;
end $$;
grant execute on function public.space_move_file to authenticated;

-- Deletes a file, or a folder with everything in it. The caller must be allowed to delete all of that.
create function public.space_remove_file(p_file uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_file public.space_files;
begin
  if public.is_gone('public.space_files', p_file) then return; end if;
  v_file := public.space_begin_with_file(p_file);
  perform public.insist(
    public.space_has(v_file.space_id, 'MANAGE_MESSAGES')
      or not exists (select from public.space_files_from(p_file) where uploader_id <> public.my_id()),
    'This folder holds files of other members.'
  );
  delete from public.space_files where id in (select id from public.space_files_from(p_file));
end $$;
grant execute on function public.space_remove_file to authenticated;

-- For a ban: deletes the files and folders that the person has added since `p_since`. Folders that
-- contain anything else are kept.
create function public.space_purge_files(p_space uuid, p_user uuid, p_since timestamptz) returns void
language sql set search_path = '' as $$
  with recursive kept as (
    select parent_id as id from public.space_files
    where space_id = p_space and parent_id is not null
      and (uploader_id <> p_user or created_at < p_since)
    union
    select parent_id from public.space_files join kept using (id) where parent_id is not null
  )
  delete from public.space_files
  where space_id = p_space and uploader_id = p_user and created_at >= p_since
    and id not in (select id from kept)
$$;

-- Stored files that may have to be deleted. Only the storage service can delete them, through a function
-- that may fail, so they stay in this list until that has succeeded.
create table public.space_dropped_objects (name text primary key);
alter table public.space_dropped_objects enable row level security;

-- Lists files of a deleted row for deletion. Members choose the URLs in their rows, so only files that
-- the row's author has uploaded are listed.
create function public.space_drop_objects(p_names text[], p_maker uuid) returns void
language sql set search_path = '' as $$
  insert into public.space_dropped_objects
  select name from storage.objects
  where bucket_id = 'space-media' and name = any (p_names) and owner_id = p_maker::text
  on conflict do nothing
$$;

create function public.drop_space_objects() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_table_name = 'space_messages' then
    perform public.space_drop_objects(old.objects, old.author_id);
  elsif tg_table_name = 'space_files' then
    perform public.space_drop_objects(array[old.object], old.uploader_id);
  else
    insert into public.space_dropped_objects
    select name from storage.objects
    where bucket_id = 'space-media' and name collate "C" between old.id || '/' and old.id || '0'
    on conflict do nothing;
  end if;
  return null;
end $$;
create trigger drop_objects after delete on public.space_messages
  for each row when (old.objects <> '{}') execute function public.drop_space_objects();
create trigger drop_objects after delete on public.space_files
  for each row when (old.object is not null) execute function public.drop_space_objects();
create trigger drop_objects after delete on public.spaces
  for each row execute function public.drop_space_objects();

-- Whether a file is still used by its uploader. Others don't count, because they could keep any file by
-- linking to it.
create function public.space_shows(p_object text, p_uploader uuid) returns boolean
language sql stable set search_path = '' as $$
  select exists (select from public.space_files where object = p_object and uploader_id = p_uploader)
    or exists (
      select from public.space_messages
      where objects <> '{}' and objects @> array[p_object] and author_id = p_uploader
    )
    or exists (
      select from public.spaces where owner_id = p_uploader and public.space_object_of(icon_url) = p_object
    )
$$;

create function public.space_remove_objects(p_names text[]) returns void
language sql set search_path = '' as $$
  select public.remove_files('space-media', p_names) where p_names <> '{}'
$$;

-- This is one statement, because a file that is still used elsewhere could be added to the list between
-- two.
create function public.space_sweep_objects() returns void
language sql set search_path = '' as $$
  with done as (
    delete from public.space_dropped_objects dropped
    where not exists (
      select from storage.objects object
      where bucket_id = 'space-media' and name = dropped.name and not (
        public.space_shows(name, owner_id::uuid)
        and exists (select from public.spaces where id = left(dropped.name, 36)::uuid)
      )
    )
    returning name
  )
  select public.space_remove_objects(array(
    select name from public.space_dropped_objects where name not in (select name from done) limit 1000
  ))
$$;
select cron.schedule('files of spaces that nothing shows', '* * * * *', 'select public.space_sweep_objects()');

-- A failed message can be sent again for 30 days, and needs its files until then.
select cron.schedule('files of spaces that were never sent', '0 * * * *', $$
  with waiting as (
    delete from public.space_uploads where created_at < now() - interval '30 days' returning *
  )
  select public.space_drop_objects(array_agg(name), user_id) from waiting group by user_id
$$);

-- An upload URL can't be limited to a size, so larger files are deleted afterwards. The URL is valid for
-- two hours, and a slow upload may start at their end.
select cron.schedule('files of spaces larger than announced', '* * * * *', $$
  select public.space_remove_objects(array(
    select upload.name from public.space_uploads upload
    join storage.objects object on bucket_id = 'space-media' and object.name = upload.name
    where upload.created_at > now() - interval '6 hours'
      and owner_id = user_id::text and (metadata ->> 'size')::bigint > size
    limit 1000
  ))
$$);
