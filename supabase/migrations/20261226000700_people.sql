-- Finding people, seeing whether they are online, and reporting them.

create extension if not exists pg_trgm with schema extensions;

-- People are searched by username and display name. With a blank in front, the beginning of each word can be
-- found.
create index profiles_names on public.profiles using gin (
  lower(' ' || coalesce(username, '') || ' ' || coalesce(display_name, '')) extensions.gin_trgm_ops
);

-- Searches by name. They are limited, so that nobody can list all people letter by letter.
insert into public.limits values ('searches', 200, '20 minutes');

-- Returns any person's profile, because ids cannot be guessed. A caller who has the id has met the person
-- somewhere.
create function public.get_profile(p_user_id uuid)
returns table (id uuid, username text, display_name text, avatar_reference text, about text)
language sql stable security definer set search_path = '' as $$
  select id, username, display_name, avatar_reference, about from public.profiles
  where id = p_user_id and public.my_id() is not null
$$;
grant execute on function public.get_profile to authenticated;

-- New people can be found as soon as they have published the keys that others need to write to them. People
-- who have blocked the caller are left out. People whom the caller has blocked are included, so that they can
-- be unblocked.
create function public.search_profiles(p_query public.sent_text) returns json
language plpgsql security definer set search_path = '' set plan_cache_mode = force_custom_plan as $$
declare
  me uuid := public.my_id();
  wanted text := lower(normalize(ltrim(trim(p_query), '@')));
  pattern text := '% ' || public.as_pattern(wanted) || '%';
begin
  -- The index contains only letters and digits. A search without any would read every profile.
  if char_length(wanted) < 2 or wanted !~ '[[:alnum:]]' then return '[]'; end if;
  perform public.spend('searches');
  return (
    select coalesce(json_agg(person), '[]') from (
      select id, username, display_name, avatar_reference, about from (
        select * from public.profiles where username = wanted
        union all (
          select * from public.profiles
          -- The same expression as in the index profiles_names. Otherwise, the index would not be used.
          where lower(' ' || coalesce(username, '') || ' ' || coalesce(display_name, '')) like pattern
            and username is distinct from wanted
          -- If thousands of people share a name, search only some of them.
          limit 1000
        )
      ) found
      where id <> me and
        id not in (select user_id from public.blocks where blocked_user_id = me) and
        exists (
          select from public.devices device join public.device_keys key on key.device_id = device.id
          where device.user_id = found.id and revoked_at is null and signed_prekey is not null
        )
      order by username = wanted desc, display_name
      limit 30
    ) person
  );
end $$;
grant execute on function public.search_profiles to authenticated;

-- Whether a person has a direct chat with the other one, and has opened it or written there. Without the
-- second condition, strangers could become contacts just by starting a chat.
create function public.knows(p_user_id uuid, p_other_id uuid) returns boolean
language sql stable set search_path = '' as $$
  select exists (
    select from public.conversations conversation
    join public.conversation_members member on member.conversation_id = conversation.id
    where direct_pair = array[least(p_user_id, p_other_id), greatest(p_user_id, p_other_id)]
      and member.user_id = p_user_id and member.has_taken_part
  )
$$;

create function public.is_contact(p_user_id uuid) returns boolean
language sql stable set search_path = '' as $$
  select public.may_reach(array[p_user_id]) and public.knows(p_user_id, public.my_id())
$$;

create table public.last_seen (
  user_id uuid primary key references public.profiles on delete cascade,
  at timestamptz not null
);
alter table public.last_seen enable row level security;

create function public.touch_last_seen() returns void
language sql security definer set search_path = '' as $$
  insert into public.last_seen values (public.my_id(), now())
  on conflict (user_id) do update set at = excluded.at
$$;
grant execute on function public.touch_last_seen to authenticated;

-- Null if the person hides the time from the caller. People who hide theirs from everybody cannot see anybody
-- else's.
create function public.get_last_seen(p_user_id uuid) returns timestamptz
language plpgsql stable security definer set search_path = '' as $$
declare
  audience text := (select last_seen from public.user_settings where user_id = p_user_id);
begin
  if not public.may_reach(array[p_user_id])
    or audience = 'contacts' and not public.is_contact(p_user_id)
    or exists (
      select from public.user_settings
      where user_id in (public.my_id(), p_user_id) and last_seen = 'nobody'
    )
  then
    return null;
  end if;
  return (select at from public.last_seen where user_id = p_user_id);
end $$;
grant execute on function public.get_last_seen to authenticated;

-- People see whether their contacts are online, if both sides show it.
create function public.may_see_online(p_user_id uuid) returns boolean
language plpgsql stable security definer set search_path = '' as $$
begin
  return p_user_id = public.my_id() or public.is_contact(p_user_id) and not exists (
    select from public.user_settings
    where user_id in (public.my_id(), p_user_id) and not show_online
  );
end $$;
grant execute on function public.may_see_online to authenticated;

-- Not limited to presence, because the realtime service may refuse people who have no right to receive
-- broadcasts.
create policy "contacts see who is online" on realtime.messages for select to authenticated
  using (public.may_see_online(public.topic_id('presence')));
create policy "only oneself is online" on realtime.messages for insert to authenticated
  with check (extension = 'presence' and public.topic_id('presence') = (select public.my_id()));

-- Reports for the people who run the service. A report is kept when the account that wrote it is deleted.
create table public.reports (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default public.my_id(),
  reported_user_id uuid not null references public.profiles on delete cascade,
  reason text not null check (reason in ('spam', 'harassment', 'impersonation')),
  conversation_id uuid,
  created_at timestamptz not null default now()
);
create index reports_reported_user_id on public.reports (reported_user_id);
alter table public.reports enable row level security;
grant insert (reported_user_id, reason, conversation_id) on public.reports to authenticated;
create policy "people report" on public.reports for insert to authenticated with check (true);
create trigger one_row_per_request before insert on public.reports
  for each row execute function public.one_row_per_request();

insert into public.limits values ('reports', 20, '1 day');
create function public.count_report() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.spend('reports');
  return null;
end $$;
create trigger count_report after insert on public.reports
  for each row execute function public.count_report();
