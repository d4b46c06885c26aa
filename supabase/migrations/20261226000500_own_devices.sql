-- Data that the devices of one person share: which chats are pinned or archived, and encrypted events such as
-- stars.

create table public.conversation_prefs (
  user_id uuid not null references public.profiles on delete cascade,
  conversation_id uuid not null references public.conversations on delete cascade,
  pinned_at timestamptz,
  archived_at timestamptz,
  primary key (user_id, conversation_id),
  check (pinned_at is null or archived_at is null)
);
create index conversation_prefs_conversation_id on public.conversation_prefs (conversation_id);
alter table public.conversation_prefs enable row level security;
grant select on public.conversation_prefs to authenticated;
create policy "own marks" on public.conversation_prefs for select to authenticated
  using (user_id = (select public.my_id()));

create function public.announce_prefs() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.spend('deliveries');
  perform public.announce(array['user:' || new.user_id], 'prefs.changed', to_jsonb(new));
  return null;
end $$;
create trigger announce_prefs after insert or update on public.conversation_prefs
  for each row execute function public.announce_prefs();

-- Returns when the chat was pinned, or null after unpinning it. A chat that is already pinned keeps its time.
create function public.pin_conversation(p_conversation_id uuid, p_pinned boolean)
returns timestamptz
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  pinned timestamptz;
begin
  perform public.require_member(p_conversation_id);
  -- Requests of one person run one after the other, so that two devices cannot pin too many chats together.
  perform from public.profiles where id = me for no key update;
  if p_pinned and (
    select count(*) >= 3 from public.conversation_prefs
    where user_id = me and pinned_at is not null and conversation_id <> p_conversation_id
      and conversation_id in (select public.my_conversation_ids())
  ) then
    raise exception 'You can only pin up to 3 chats.';
  end if;

  insert into public.conversation_prefs as mark (user_id, conversation_id, pinned_at)
  values (me, p_conversation_id, case when p_pinned then now() end)
  on conflict (user_id, conversation_id) do update set
    pinned_at = case when p_pinned then coalesce(mark.pinned_at, now()) end,
    archived_at = case when not p_pinned then mark.archived_at end
  returning pinned_at into pinned;
  return pinned;
end $$;
grant execute on function public.pin_conversation to authenticated;

create function public.archive_conversation(p_conversation_id uuid, p_archived boolean)
returns timestamptz
language plpgsql security definer set search_path = '' as $$
declare
  archived timestamptz;
begin
  perform public.require_member(p_conversation_id);
  insert into public.conversation_prefs as mark (user_id, conversation_id, archived_at)
  values (public.my_id(), p_conversation_id, case when p_archived then now() end)
  on conflict (user_id, conversation_id) do update set
    archived_at = case when p_archived then coalesce(mark.archived_at, now()) end,
    pinned_at = case when not p_archived then mark.pinned_at end
  returning archived_at into archived;
  return archived;
end $$;
grant execute on function public.archive_conversation to authenticated;

-- Returns a version number for each of the caller's chats. It changes with every row that the list of chats
-- shows. Returns null if the sum of all versions is p_sum, because the device is up to date then.
create function public.get_conversation_versions(p_sum bigint) returns json
language sql stable security definer set search_path = '' as $$
  -- Materialized, so that each version is computed only once for the sum and the list.
  with versions as materialized (
    -- xmin is the transaction that last wrote a row. Versions have 40 bits, so that JavaScript can add them
    -- exactly.
    select id, hashtextextended(concat_ws(
      ' ', id, xmin,
      (
        select string_agg(concat(member.xmin, ':', profile.xmin), ',' order by member.user_id)
        from public.conversation_members member
        join public.profiles profile on profile.id = member.user_id
        where member.conversation_id = conversations.id
      ),
      (select xmin from public.group_settings where conversation_id = conversations.id),
      (
        select xmin from public.conversation_prefs
        where user_id = (select public.my_id()) and conversation_id = conversations.id
      )
    ), 0) >> 24 as version
    from public.conversations where id = any (array(select public.my_conversation_ids()))
  )
  select case when coalesce(sum(version), 0) <> p_sum then
    coalesce(json_object_agg(id, version), '{}')
  end
  from versions
$$;
grant execute on function public.get_conversation_versions to authenticated;

create table public.self_sync_events (
  id uuid primary key,
  user_id uuid not null default public.my_id() references public.profiles on delete cascade,
  sender_device_id uuid not null,
  -- Enough for 200 stars, encrypted for nine devices.
  ciphertext text not null check (octet_length(ciphertext) <= 100000),
  created_at timestamptz not null default now()
);
create index self_sync_events_by_time on public.self_sync_events (user_id, created_at);
alter table public.self_sync_events enable row level security;
grant select, insert (id, sender_device_id, ciphertext) on public.self_sync_events to authenticated;
create policy "own events" on public.self_sync_events for select to authenticated
  using (user_id = (select public.my_id()));
create policy "own devices write" on public.self_sync_events for insert to authenticated
  with check (sender_device_id in (select public.my_device_ids()));
create trigger one_row_per_request before insert on public.self_sync_events
  for each row execute function public.one_row_per_request();

-- Devices load the events after the latest one that they know. So the events of a person are stored one after
-- the other, and an event that becomes visible later also has a later time. Events are deleted after 90 days.
-- A device that was offline for longer starts over with the next event that it receives.
create function public.receive_self_sync_event() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.profiles where id = new.user_id for no key update;
  delete from public.self_sync_events
  where user_id = new.user_id and created_at < now() - interval '90 days';
  select greatest(clock_timestamp(), max(created_at) + interval '1 microsecond')
  into new.created_at from public.self_sync_events where user_id = new.user_id;
  perform public.spend('deliveries');
  perform public.spend('bytes', octet_length(new.ciphertext));
  perform public.announce(array['user:' || new.user_id], 'self.sync', '{}');
  return new;
end $$;
create trigger receive_self_sync_event before insert on public.self_sync_events
  for each row execute function public.receive_self_sync_event();
