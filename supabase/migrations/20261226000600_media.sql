-- Attachments. Files are encrypted on the device and stored in a bucket that nobody can open. The functions
-- media-upload and media-download return addresses for single files.

insert into storage.buckets (id, name, public, file_size_limit)
values ('halu-media', 'halu-media', false, 52428800);

create table public.media (
  id uuid primary key default gen_random_uuid(),
  conversation_id uuid not null references public.conversations on delete cascade,
  -- The sender.
  user_id uuid not null references public.profiles on delete cascade,
  -- The file's name in the bucket. Forwarded copies share one file.
  file text not null,
  size integer not null,
  created_at timestamptz not null default now(),
  arrived_at timestamptz,
  -- The message with which it was sent.
  message_id uuid references public.messages on delete cascade
);
create index media_file on public.media (file);
create index media_message_id on public.media (message_id);
create index media_not_sent on public.media (created_at) where message_id is null;
create index media_conversation_id on public.media (conversation_id);
create index media_user_id on public.media (user_id);
alter table public.media enable row level security;

create function public.require_writer(p_conversation_id uuid) returns void
language plpgsql stable set search_path = '' as $$
declare
  refusal text := public.refusal_to_write(p_conversation_id, 'media');
begin
  if refusal is not null then raise exception '%', refusal using errcode = '42501'; end if;
end $$;

-- Bytes of uploaded files. Each file counts as at least one megabyte.
insert into public.limits values ('uploads', 2000000000, '1 hour');

-- Returns the id under which the file is then uploaded.
create function public.create_media(p_conversation_id uuid, p_size integer) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  new_id uuid := gen_random_uuid();
begin
  perform public.require_writer(p_conversation_id);
  if p_size > 52428800 then
    raise exception 'Halu can send files up to 50 MB.' using errcode = 'PT413';
  end if;
  insert into public.media (id, conversation_id, user_id, file, size)
  values (new_id, p_conversation_id, public.my_id(), new_id, p_size);
  perform public.spend('uploads', greatest(p_size, 1000000));
  return new_id;
end $$;
grant execute on function public.create_media to authenticated;

-- Returns the id of the stored file. Only the size is checked here, because the storage knows it. The
-- recipients check the hash.
create function public.confirm_media(p_media_id uuid) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  stored record;
begin
  select object.id, (object.metadata ->> 'size')::bigint = media.size as is_whole into stored
  from public.media
  join storage.objects object on object.bucket_id = 'halu-media' and object.name = media.file
  where media.id = p_media_id and media.user_id = public.my_id();

  if stored.id is null then raise exception 'The file has not arrived yet.'; end if;
  if not stored.is_whole then raise exception 'The file was damaged on its way.'; end if;
  update public.media set arrived_at = now() where id = p_media_id;
  return stored.id;
end $$;
grant execute on function public.confirm_media to authenticated;

-- Whether the person was in the conversation at that moment, or joined it later. People who have left can
-- still open what was sent before.
create function public.was_there(p_user_id uuid, p_conversation_id uuid, p_moment timestamptz)
returns boolean
language sql stable set search_path = '' as $$
  select exists (
    select from public.conversation_stays
    where user_id = p_user_id and conversation_id = p_conversation_id
      and (left_at is null or p_moment < left_at)
  )
$$;

-- Returns the file of an attachment, or null if the caller may not open it.
create function public.get_media_file(p_media_id uuid) returns text
language plpgsql stable security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
begin
  return (
    select file from public.media
    where id = p_media_id and arrived_at is not null
      and public.was_there(me, conversation_id, created_at)
  );
end $$;
grant execute on function public.get_media_file to authenticated;

-- Returns the id of a copy that belongs to the given conversation.
create function public.forward_media(p_media_id uuid, p_conversation_id uuid) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  original public.media;
  copy_id uuid;
begin
  perform public.require_writer(p_conversation_id);
  -- Lock the original, so that its file is not deleted while the copy is made.
  select * into original from public.media
  where id = p_media_id and arrived_at is not null
    and public.was_there(public.my_id(), conversation_id, created_at)
  for key share;
  if original.id is null then raise exception 'This file is no longer available.'; end if;

  insert into public.media (conversation_id, user_id, file, size, arrived_at)
  values (p_conversation_id, public.my_id(), original.file, original.size, now())
  returning id into copy_id;
  perform public.spend('bytes', 1000);
  return copy_id;
end $$;
grant execute on function public.forward_media to authenticated;

-- Ties an attachment to its message. From then on, it is kept as long as the message.
create function public.send_media() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.media set message_id = new.id
  where id = new.media_id and user_id = new.sender_user_id and message_id is null
    and arrived_at is not null;
  return null;
end $$;
create trigger send_media after insert on public.messages
  for each row when (new.media_id is not null) execute function public.send_media();

-- Unsent attachments are kept for 30 days, because a failed message can be sent again until then.
select cron.schedule('attachments that were never sent', '0 * * * *', $$
  delete from public.media where message_id is null and created_at < now() - interval '30 days'
$$);

-- Checked afterwards, because the address for an upload cannot limit the file's size.
select cron.schedule('files larger than announced', '* * * * *', $$
  delete from public.media using storage.objects object
  where message_id is null and arrived_at is null
    and object.bucket_id = 'halu-media' and object.name = media.file
    and (object.metadata ->> 'size')::bigint > media.size
$$);

-- Files of deleted attachments. Only the storage can delete files, through a function that may fail, so files
-- stay in this list until that has worked. They also stay for at least three hours, because the address for
-- their upload is valid for two hours and could create them again.
create table public.dropped_files (
  file text not null,
  dropped_at timestamptz not null default now()
);
alter table public.dropped_files enable row level security;

create function public.drop_file() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.dropped_files values (old.file);
  return null;
end $$;
create trigger drop_file after delete on public.media
  for each row execute function public.drop_file();

select cron.schedule('files without an attachment', '* * * * *', $$
  select public.remove_files('halu-media', array_agg(file))
  from (
    select file from public.dropped_files dropped
    where not exists (select from public.media where media.file = dropped.file)
      and exists (select from storage.objects where bucket_id = 'halu-media' and name = dropped.file)
    limit 1000
  ) unused
  having count(*) > 0
$$);
select cron.schedule('removed files', '* * * * *', $$
  delete from public.dropped_files dropped
  where exists (select from public.media where media.file = dropped.file)
    or dropped_at < now() - interval '3 hours' and not exists (
      select from storage.objects where bucket_id = 'halu-media' and name = dropped.file
    )
$$);

-- Pages of GIFs and stickers. The function that loads them calls pay_gif_search.
insert into public.limits values ('gif searches', 300, '10 minutes');

create function public.pay_gif_search() returns void
language sql security definer set search_path = '' as $$
  select public.spend('gif searches')
$$;
grant execute on function public.pay_gif_search to authenticated;
