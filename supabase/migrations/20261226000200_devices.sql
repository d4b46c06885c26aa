-- Devices of an account and the public keys with which others open encrypted sessions with them.

create table public.devices (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default public.my_id() references public.profiles on delete cascade,
  -- The sign-in that the device used last. It ends when the device is logged out.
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
-- Also for updates. Otherwise, one request could tie all devices of the account to the caller's sign-in.
create trigger one_row_per_request before insert or update on public.devices
  for each row execute function public.one_row_per_request();

create function public.keep_device() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'UPDATE' and old.revoked_at is not null then return old; end if;
  if new.revoked_at is null then
    -- Changes by the server come without a sign-in, so the device keeps its own.
    new.session_id := coalesce((auth.jwt() ->> 'session_id')::uuid, old.session_id);
    if tg_op = 'INSERT' then return new; end if;
    -- Ignore the time that the device sent, because its clock may be wrong by years.
    new.last_seen_at := now();
    if new.session_id = old.session_id then return new; end if;
    -- Each device has only one sign-in, so a new one ends the old one. That way nobody can take over a phone
    -- unnoticed, and people who sign in on their phone again end an intruder's sign-in. If the new sign-in
    -- has ended already, my_id fails.
    perform public.my_id();
    delete from auth.sessions where id = old.session_id and user_id = old.user_id;
    if found then
      perform public.announce(array['user:' || old.user_id], 'device.revoked', '{}');
    end if;
  else
    delete from auth.sessions where id = old.session_id and user_id = old.user_id;
    -- Skip this while the account is being deleted. The deletion fails after anything has changed the
    -- account's row.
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

-- Ends sign-ins that still have no device after a day. The app registers its device right after signing in. A
-- sign-in without a device would be missing from the person's list of devices.
select cron.schedule('sign-ins without a device', '50 * * * *', $$
  delete from auth.sessions
  where created_at < now() - interval '1 day' and not exists (
    select from public.devices where session_id = sessions.id and revoked_at is null
  )
$$);

-- Allows each person ten devices, because senders encrypt each message for all of them. An eleventh device
-- logs out the one that has been away for longest.
create function public.limit_devices() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- Registrations run one after the other, so that each one counts the earlier ones.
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

-- The caller's devices that are not logged out. They may still send and receive.
create function public.my_device_ids() returns setof uuid
language plpgsql stable security definer set search_path = '' as $$
begin
  return query
  select id from public.devices where user_id = public.my_id() and revoked_at is null;
end $$;
grant execute on function public.my_device_ids to authenticated;

-- The caller's devices that use the sign-in of this request. Only the device itself may change its keys and
-- its push token, and approve a new device. Otherwise, a sign-in that is in no list of devices could stay
-- forever, or cut off the person's phones.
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

-- Claimed prekeys are kept for 30 days, so that a repeated upload does not make them available again.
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

-- Also deletes unclaimed one-time prekeys. A device publishes its signing key again when it has lost its
-- stored data, and with it the secret keys of these prekeys.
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

-- Also returns the keys themselves. A device publishes them again if somebody with its sign-in has replaced
-- them.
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

-- Returns everything needed to open a session with each of these devices. Each one-time prekey is returned to
-- only one caller, even if many ask at once. If a device has none left, the session is opened without one. A
-- person gets at most ten one-time prekeys of the same device in a day, so that nobody can use them up.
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
  -- Requests of one person run one after the other, so that each one counts the earlier claims.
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

-- Also returns the keys of revoked devices and of people who have left, because their old messages can still
-- be read.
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

-- Returns the active devices of a person. They are the same for every caller, because both people compute the
-- safety number from them.
create function public.get_user_device_keys(p_user_id uuid)
returns table (device_id uuid, identity_public_key text)
language sql stable security definer set search_path = '' as $$
  select id, identity_public_key from public.devices
  where user_id = p_user_id and revoked_at is null and public.my_id() is not null
$$;
grant execute on function public.get_user_device_keys to authenticated;

-- The address of each device at the push service.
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

-- A push token belongs to the last account on the phone. The previous one may have signed out offline.
create function public.take_over_push_token() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.push_tokens where token = new.token and device_id <> new.device_id;
  return null;
end $$;
create trigger take_over_push_token after insert or update on public.push_tokens
  for each row execute function public.take_over_push_token();
