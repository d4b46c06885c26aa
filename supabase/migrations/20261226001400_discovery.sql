-- Finding friends by username, or by the email addresses and phone numbers in an address book, which stays on
-- the phone. The app sends the first four characters of their hashes, gets everybody whose hash begins with
-- them, and picks out the friends itself.

-- For a link or a QR code. People who have blocked the caller look like an unknown username.
create function public.resolve_username(p_username public.sent_text) returns json
language sql security definer set search_path = '' as $$
  select public.spend('searches');
  select json_build_object(
    'id', id, 'username', username, 'display_name', coalesce(nullif(display_name, ''), username),
    'avatar_reference', avatar_reference, 'about', about
  )
  from public.profiles where username = p_username and public.may_reach(array[id])
$$;
grant execute on function public.resolve_username to authenticated;

-- People without a row have chosen neither.
create table public.discovery_choices (
  user_id uuid primary key references public.profiles on delete cascade,
  by_email boolean not null,
  by_phone boolean not null
);
alter table public.discovery_choices enable row level security;

-- Hashes of the email addresses and phone numbers that their owners have verified and want to be found by.
create table public.discovery_index (
  user_id uuid references public.profiles on delete cascade,
  kind text check (kind in ('email', 'phone')),
  identifier_hash text collate "C" not null,
  primary key (user_id, kind)
);
create index discovery_index_prefix on public.discovery_index (left(identifier_hash, 4));
alter table public.discovery_index enable row level security;

-- The app computes the same hash.
create function public.identifier_hash(p_kind text, p_identifier text) returns text
language sql stable set search_path = '' as $$
  select encode(sha256(convert_to('halu-discovery-v1|' || p_kind || '|' || p_identifier, 'UTF8')), 'hex')
$$;

-- Verified email address and phone number of a person, in the form in which the app hashes them. The sign-in
-- service stores numbers without their plus.
create function public.verified_identifiers(p_user_id uuid, out email text, out phone text)
language sql stable set search_path = '' as $$
  select
    case when email_confirmed_at is not null then nullif(lower(trim(email)), '') end,
    case when phone_confirmed_at is not null then '+' || nullif(phone, '') end
  from auth.users where id = p_user_id
$$;

create function public.list_for_discovery(p_user_id uuid) returns void
language plpgsql set search_path = '' as $$
declare
  chosen public.discovery_choices;
  verified record;
begin
  -- Locked, so that a new choice and a new number at the same moment are handled one after the other.
  select * into chosen from public.discovery_choices where user_id = p_user_id for update;
  if not found then return; end if;
  verified := public.verified_identifiers(p_user_id);

  delete from public.discovery_index where user_id = p_user_id;
  insert into public.discovery_index
  select p_user_id, kind, public.identifier_hash(kind, identifier)
  from (
    values ('email', verified.email, chosen.by_email), ('phone', verified.phone, chosen.by_phone)
  ) own (kind, identifier, is_chosen)
  where is_chosen and identifier is not null;
end $$;

create function public.follow_identifiers() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.list_for_discovery(new.id);
  return null;
end $$;
create trigger follow_identifiers
  after update of email, email_confirmed_at, phone, phone_confirmed_at on auth.users
  for each row execute function public.follow_identifiers();

-- When several people want to verify the same number, the sign-in service checks only one of their requests,
-- whoever enters a code. So all other requests are put aside by a "~" before the number: when somebody makes
-- a new request, and when somebody is about to enter their code. Otherwise strangers could keep the owner
-- from verifying their number, or get it verified for themselves when the owner enters a code.
create function public.put_other_requests_aside() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update auth.users set phone_change = '~' || phone_change
  where phone_change = new.phone_change and id <> new.id;
  return new;
end $$;
create trigger put_other_requests_aside before update of phone_change on auth.users
  for each row when (new.phone_change ~ '^\d') execute function public.put_other_requests_aside();

insert into public.limits values ('phone codes', 20, '10 minutes');

create function public.resume_phone_request(p_phone public.sent_text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform public.spend('phone codes');
  update auth.users set phone_change = ltrim(phone_change, '~')
  where id = public.my_id() and ltrim(phone_change, '~') = ltrim(p_phone, '+');
  if not found then raise 'Token has expired or is invalid'; end if;
end $$;
grant execute on function public.resume_phone_request to authenticated;

create function public.get_discoverability() returns json
language sql stable security definer set search_path = '' as $$
  select json_build_object(
    'discoverable_by_email', coalesce(chosen.by_email, false),
    'discoverable_by_phone', coalesce(chosen.by_phone, false),
    'email_listed', 'email' = any (listed.kinds),
    'phone_listed', 'phone' = any (listed.kinds),
    'email_verified', verified.email is not null,
    'phone_verified', verified.phone is not null,
    'phone_hint', verified.phone,
    -- Lets the app ask for the code again if it was closed while the person looked for the code.
    'phone_asked', (
      select '+' || nullif(ltrim(phone_change, '~'), '') from auth.users
      where id = me and phone_change_sent_at > now() - interval '5 minutes'
    )
  )
  from public.my_id() me
  cross join public.verified_identifiers(me) verified
  cross join lateral (
    select array(select kind from public.discovery_index where user_id = me) kinds
  ) listed
  left join public.discovery_choices chosen on chosen.user_id = me
$$;
grant execute on function public.get_discoverability to authenticated;

-- Both can be chosen before any address or number is verified.
create function public.set_discoverability(p_by_email boolean, p_by_phone boolean) returns json
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
begin
  if me is null then raise exception 'Not signed in' using errcode = '42501'; end if;
  insert into public.discovery_choices values (me, p_by_email, p_by_phone)
  on conflict (user_id) do update set by_email = excluded.by_email, by_phone = excluded.by_phone;
  perform public.list_for_discovery(me);
  return public.get_discoverability();
end $$;
grant execute on function public.set_discoverability to authenticated;

-- The prefixes that a person has looked up today. With all 65,536 prefixes, somebody would get every hash.
create table public.discovery_lookups (
  user_id uuid primary key references public.profiles on delete cascade,
  day date not null,
  prefixes text[] collate "C" not null
);
alter table public.discovery_lookups enable row level security;

select cron.schedule('lookups of past days', '10 * * * *', $$
  delete from public.discovery_lookups where day < (now() at time zone 'utc')::date
$$);

-- Number of lookup requests. The largest address book needs five, so this only stops programs that never
-- pause.
insert into public.limits values ('lookups', 100, '10 minutes');

-- Returns one JSON list, because the API cuts off rows after the first thousand.
create function public.discovery_lookup(p_prefixes public.sent_texts) returns json
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  asked_today integer;
begin
  if me is null then raise exception 'Not signed in' using errcode = '42501'; end if;
  -- One person can create seven bots in a minute, and together they could look up every prefix in a day.
  if exists (select from public.bots where user_id = me) then
    raise exception 'Bots can’t look people up by address or number.' using errcode = '42501';
  end if;
  if coalesce(cardinality(p_prefixes), 0) not between 1 and 2000 or exists (
    select from unnest(p_prefixes) prefix where prefix is null or prefix !~ '^[0-9a-f]{4}$'
  ) then
    raise exception 'Ask for 1 to 2000 prefixes of four hexadecimal characters.';
  end if;
  perform public.spend('lookups');

  insert into public.discovery_lookups as earlier
  values (me, (now() at time zone 'utc')::date, array(select distinct unnest(p_prefixes)))
  on conflict (user_id) do update set day = excluded.day, prefixes = array(
    select unnest(excluded.prefixes)
    union select unnest(earlier.prefixes) where earlier.day = excluded.day
  )
  returning cardinality(prefixes) into asked_today;
  if asked_today > 10000 then
    raise 'You have checked your contacts too often today. Try again tomorrow.' using errcode = 'PT429';
  end if;

  return (
    select coalesce(json_agg(person), '[]') from (
      select listed.identifier_hash, listed.user_id, profile.username, profile.display_name
      from public.discovery_index listed join public.profiles profile on profile.id = listed.user_id
      where left(listed.identifier_hash, 4) = any (p_prefixes) and listed.user_id <> me
        and listed.user_id not in (select user_id from public.blocks where blocked_user_id = me)
    ) person
  );
end $$;
grant execute on function public.discovery_lookup to authenticated;
