-- Devices of an account and the public keys with which others open encrypted sessions with them.

create table public.devices (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default public.my_id() references public.profiles on delete cascade,
  -- The sign-in that the device used last: logging the device out ends it.
  session_id uuid,
  identity_public_key text not null check (identity_public_key ~ '^[A-Za-z0-9_-]{43}$'),
  device_label text check (char_length(device_label) <= 64),
  created_at timestamptz not null default now(),
  last_seen_at timestamptz not null default now(),
  revoked_at timestamptz,
  unique (user_id, identity_public_key)
);

alter table public.devices enable row level security;
grant select,
  insert (identity_public_key, device_label),
  update (last_seen_at, revoked_at) on public.devices to authenticated;
create policy "own devices" on public.devices to authenticated
  using (user_id = (select public.my_id()));

insert into public.limits values ('devices', 100, '1 day');
-- Changes too: one request could tie all devices of the account to the sign-in that asks.
create trigger one_row_per_request before insert or update on public.devices
  for each row execute function public.one_row_per_request();

create function public.keep_device() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'UPDATE' and old.revoked_at is not null then return old; end if;
  if new.revoked_at is null then
    -- What the server changes ties it to no other.
    new.session_id := coalesce((auth.jwt() ->> 'session_id')::uuid, old.session_id);
    if tg_op = 'INSERT' then return new; end if;
    -- The device's own clock may be wrong by years.
    new.last_seen_at := now();
    if new.session_id = old.session_id then return new; end if;
    -- A device has one sign-in. So nobody takes a phone over unnoticed, and who signs in on their
    -- phone again ends the sign-in of an intruder. One that has ended meanwhile comes too late.
    perform public.my_id();
    delete from auth.sessions where id = old.session_id and user_id = old.user_id;
    if found then
      perform public.announce(array['user:' || old.user_id], 'device.revoked', '{}');
    end if;
  else
    delete from auth.sessions where id = old.session_id and user_id = old.user_id;
    -- Not while the account is being deleted: that fails once something has changed the account's row.
    if current_setting('halu.ending_account', true) is distinct from old.user_id::text then
      perform public.end_unused_sign_ins(old.user_id);
    end if;
    delete from public.push_tokens where device_id = old.id;
    delete from public.one_time_prekeys where device_id = old.id;
    perform public.announce(array['user:' || old.user_id], 'device.revoked', '{}');
  end if;
  return new;
end $$;
create trigger keep_device before insert or update on public.devices
  for each row execute function public.keep_device();

-- The app registers its device at once. A sign-in that never does would show in no list.
select cron.schedule('sign-ins without a device', '50 * * * *', $$
  delete from auth.sessions
  where created_at < now() - interval '1 day' and not exists (
    select from public.devices where session_id = sessions.id and revoked_at is null
  )
$$);

-- Whoever writes to a person encrypts for each of their devices. So there are ten at most: one more
-- logs out the one that was away for longest.
create function public.limit_devices() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- Registrations take turns, so that each counts those before it.
  perform from public.profiles where id = new.user_id for no key update;
  perform public.spend('devices');
  update public.devices set revoked_at = now() where id in (
    select id from public.devices
    where user_id = new.user_id and revoked_at is null
    order by id = new.id desc, last_seen_at desc offset 10
  );
  return null;
end $$;
create trigger limit_devices after insert on public.devices
  for each row execute function public.limit_devices();

-- The asking person's devices that may still send and receive.
create function public.my_device_ids() returns setof uuid
language plpgsql stable security definer set search_path = '' as $$
begin
  return query
  select id from public.devices where user_id = public.my_id() and revoked_at is null;
end $$;
grant execute on function public.my_device_ids to authenticated;

-- Those of them that use this very sign-in. Only a device itself changes its keys and where its pushes go,
-- and lets a new one in: a sign-in that is in no list could otherwise stay for ever, or cut phones off.
create function public.tied_device_ids() returns setof uuid
language plpgsql stable security definer set search_path = '' as $$
begin
  return query
  select id from public.devices
  where user_id = public.my_id() and revoked_at is null
    and session_id = (auth.jwt() ->> 'session_id')::uuid;
end $$;
grant execute on function public.tied_device_ids to authenticated;

-- Keys that a device publishes: its signing key, bound to the identity key by a signature, and the
-- prekeys with which others open sessions while it is offline.
create table public.device_keys (
  device_id uuid primary key references public.devices on delete cascade,
  signing_public_key text not null check (signing_public_key ~ '^[A-Za-z0-9_-]{43}$'),
  identity_signature text not null check (identity_signature ~ '^[A-Za-z0-9_-]{86}$'),
  signed_prekey_id integer check (signed_prekey_id >= 0),
  signed_prekey text check (signed_prekey ~ '^[A-Za-z0-9_-]{43}$'),
  signed_prekey_signature text check (signed_prekey_signature ~ '^[A-Za-z0-9_-]{86}$')
);
alter table public.device_keys enable row level security;

-- Claimed ones stay for 30 days: an upload that is repeated must not bring them back.
create table public.one_time_prekeys (
  device_id uuid not null references public.devices on delete cascade,
  id integer not null check (id >= 0),
  public_key text not null check (public_key ~ '^[A-Za-z0-9_-]{43}$'),
  claimed_at timestamptz,
  claimed_by uuid,
  primary key (device_id, id)
);
create index one_time_prekeys_unclaimed on public.one_time_prekeys (device_id, id)
  where claimed_at is null;
alter table public.one_time_prekeys enable row level security;

create function public.require_own_device(p_device_id uuid) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if p_device_id in (select public.my_device_ids()) then return; end if;
  raise exception 'This device is not signed in to your account.' using errcode = '42501';
end $$;

create function public.require_this_device(p_device_id uuid) returns void
language plpgsql stable set search_path = '' as $$
begin
  if p_device_id in (select public.tied_device_ids()) then return; end if;
  raise exception 'This device is not signed in to your account.' using errcode = '42501';
end $$;

-- Unclaimed one-time prekeys are dropped: a device publishes its signing key again only when it has
-- lost its store, and with it the secret halves.
create function public.publish_device_signing_key(
  p_device_id uuid, p_signing_key public.sent_text, p_identity_signature public.sent_text
) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform public.require_this_device(p_device_id);
  insert into public.device_keys (device_id, signing_public_key, identity_signature)
  values (p_device_id, p_signing_key, p_identity_signature)
  on conflict (device_id) do update set
    signing_public_key = excluded.signing_public_key,
    identity_signature = excluded.identity_signature;
  delete from public.one_time_prekeys where device_id = p_device_id and claimed_at is null;
end $$;
grant execute on function public.publish_device_signing_key to authenticated;

create function public.count_one_time_prekeys(p_device_id uuid) returns integer
language sql stable set search_path = '' as $$
  select count(*)::integer from public.one_time_prekeys
  where device_id = p_device_id and claimed_at is null
$$;

create function public.upload_prekeys(
  p_device_id uuid, p_signed_prekey public.sent_json, p_one_time_prekeys public.sent_json
) returns integer
language plpgsql security definer set search_path = '' as $$
begin
  perform public.require_this_device(p_device_id);
  if jsonb_array_length(p_one_time_prekeys) > 100 then
    raise exception 'At most 100 one-time prekeys can be uploaded at once.';
  end if;
  if jsonb_typeof(p_signed_prekey) = 'object' then
    update public.device_keys set
      signed_prekey_id = (p_signed_prekey ->> 'id')::integer,
      signed_prekey = p_signed_prekey ->> 'public_key',
      signed_prekey_signature = p_signed_prekey ->> 'signature'
    where device_id = p_device_id;
    if not found then raise exception 'Publish the signing key first.'; end if;
  end if;
  delete from public.one_time_prekeys
  where device_id = p_device_id and claimed_at < now() - interval '30 days';
  insert into public.one_time_prekeys (device_id, id, public_key)
  select p_device_id, id, public_key
  from jsonb_to_recordset(p_one_time_prekeys) as key (id integer, public_key text)
  on conflict do nothing;
  perform public.spend('bytes', 200 * jsonb_array_length(p_one_time_prekeys));
  return public.count_one_time_prekeys(p_device_id);
end $$;
grant execute on function public.upload_prekeys to authenticated;

-- Also the keys themselves: a device publishes them again when somebody with its sign-in has replaced them.
create function public.get_prekey_status(p_device_id uuid)
returns table (
  one_time_count integer, signed_prekey_id integer, signing_public_key text, identity_signature text,
  signed_prekey text, signed_prekey_signature text
)
language plpgsql stable security definer set search_path = '' as $$
begin
  perform public.require_own_device(p_device_id);
  return query
  select public.count_one_time_prekeys(device.id), key.signed_prekey_id, key.signing_public_key,
    key.identity_signature, key.signed_prekey, key.signed_prekey_signature
  from public.devices device left join public.device_keys key on key.device_id = device.id
  where device.id = p_device_id;
end $$;
grant execute on function public.get_prekey_status to authenticated;

-- Everything needed to open a session with each of these devices. A one-time prekey goes to one
-- caller only, however many ask at once; a device that has run out is opened without. A person gets
-- ten of the same device in a day at most, so that nobody uses them up.
create function public.claim_prekey_bundle(p_device_ids public.sent_ids) returns json
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  bundles json;
begin
  if me is null then raise exception 'Not signed in' using errcode = '42501'; end if;
  if cardinality(p_device_ids) > 200 then
    raise exception 'At most 200 devices can be asked for at once.';
  end if;
  -- Questions of one person take turns.
  perform from public.profiles where id = me for no key update;
  with reachable as (
    select device.id, device.user_id, device.identity_public_key, key.*
    from public.devices device join public.device_keys key on key.device_id = device.id
    where device.id = any (p_device_ids) and device.revoked_at is null
      and key.signed_prekey is not null
  ), free as materialized (
    select prekey.* from reachable cross join lateral (
      select device_id, id from public.one_time_prekeys
      where device_id = reachable.device_id and claimed_at is null
      order by id limit 1 for update skip locked
    ) prekey
    where 10 > (
      select count(*) from public.one_time_prekeys earlier
      where earlier.device_id = reachable.device_id and earlier.claimed_by = me
        and earlier.claimed_at > now() - interval '1 day'
    )
  ), claimed as (
    update public.one_time_prekeys prekey set claimed_at = now(), claimed_by = me from free
    where prekey.device_id = free.device_id and prekey.id = free.id
    returning prekey.*
  )
  select coalesce(json_agg(bundle), '[]') into bundles from (
    select reachable.device_id, reachable.user_id, reachable.identity_public_key,
      reachable.signing_public_key, reachable.identity_signature,
      reachable.signed_prekey_id, reachable.signed_prekey, reachable.signed_prekey_signature,
      claimed.id as one_time_prekey_id, claimed.public_key as one_time_prekey
    from reachable left join claimed on claimed.device_id = reachable.device_id
  ) bundle;
  return bundles;
end $$;
grant execute on function public.claim_prekey_bundle to authenticated;

-- Also for revoked devices, and for those of people who have left: their old messages can still be
-- read.
create function public.get_device_keys(p_device_ids uuid[])
returns table (device_id uuid, user_id uuid, identity_public_key text, revoked_at timestamptz)
language sql stable security definer set search_path = '' as $$
  select id, user_id, identity_public_key, revoked_at from public.devices
  where id = any (p_device_ids) and public.my_id() is not null
$$;
grant execute on function public.get_device_keys to authenticated;

create function public.get_device_signing_keys(p_device_ids uuid[])
returns table (
  device_id uuid, identity_public_key text, signing_public_key text, identity_signature text
)
language sql stable security definer set search_path = '' as $$
  select device.id, device.identity_public_key, key.signing_public_key, key.identity_signature
  from public.devices device join public.device_keys key on key.device_id = device.id
  where device.id = any (p_device_ids) and public.my_id() is not null
$$;
grant execute on function public.get_device_signing_keys to authenticated;

-- The active devices of a person, the same for everybody who asks: both sides work out the safety
-- number from them.
create function public.get_user_device_keys(p_user_id uuid)
returns table (device_id uuid, identity_public_key text)
language sql stable security definer set search_path = '' as $$
  select id, identity_public_key from public.devices
  where user_id = p_user_id and revoked_at is null and public.my_id() is not null
$$;
grant execute on function public.get_user_device_keys to authenticated;

-- Where the push service finds a device.
create table public.push_tokens (
  device_id uuid primary key references public.devices on delete cascade,
  token text not null check (char_length(token) <= 512),
  platform text not null check (char_length(platform) <= 16),
  updated_at timestamptz not null default now()
);
create index push_tokens_token on public.push_tokens (token);

alter table public.push_tokens enable row level security;
grant select, insert, update, delete on public.push_tokens to authenticated;
create policy "devices themselves" on public.push_tokens to authenticated
  using (device_id in (select public.tied_device_ids()));

-- An installation belongs to who used it last: the one before may have signed out without a line.
create function public.take_over_push_token() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.push_tokens where token = new.token and device_id <> new.device_id;
  return null;
end $$;
create trigger take_over_push_token after insert or update on public.push_tokens
  for each row execute function public.take_over_push_token();
