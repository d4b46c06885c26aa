-- A new device shows a code. A device of the account approves it and sends it the history. The code contains
-- a secret that the server never gets, so the server can't read the chunks that it passes on.

-- A 'link' signs a new device in, and belongs to no account until it is approved. A 'transfer' is requested
-- by a device that is already signed in.
create table public.device_link_requests (
  id uuid primary key default gen_random_uuid(),
  kind text not null check (kind in ('link', 'transfer')),
  user_id uuid references public.profiles on delete cascade,
  status text not null default 'pending'
    check (status in ('pending', 'approved', 'completed', 'cancelled')),
  receiver_public_key text not null check (receiver_public_key ~ '^[A-Za-z0-9_-]{43}$'),
  sender_public_key text check (sender_public_key ~ '^[A-Za-z0-9_-]{43}$'),
  sender_device_id uuid references public.devices on delete cascade,
  total_chunks integer check (total_chunks between 1 and 1024),
  uploaded_at timestamptz,
  -- The code can be used until then.
  expires_at timestamptz not null,
  -- The row and its chunks are deleted then.
  data_expires_at timestamptz not null,

  -- The columns from here on are only used for links.
  device_label text check (char_length(device_label) <= 64),
  -- Hash of the new device's network address, for the limit of links per address. Deleted when the link is
  -- approved.
  asked_from text,
  claim_hash text check (claim_hash ~ '^[0-9a-f]{64}$'),
  claimed_at timestamptz,
  -- The link's only sign-in token, encrypted with the claim key.
  sealed_token text
);
create index device_link_requests_user_id on public.device_link_requests (user_id);
create index device_link_requests_sender on public.device_link_requests (sender_device_id);

alter table public.device_link_requests enable row level security;
grant select (id, status, sender_public_key, total_chunks, uploaded_at, expires_at, data_expires_at)
  on public.device_link_requests to authenticated;
create policy "own requests" on public.device_link_requests for select to authenticated
  using (user_id = (select public.my_id()));

create table public.device_transfer_chunks (
  request_id uuid references public.device_link_requests on delete cascade,
  idx integer check (idx between 0 and 1023),
  ciphertext text not null check (octet_length(ciphertext) <= 262198),
  primary key (request_id, idx)
);

alter table public.device_transfer_chunks enable row level security;
grant select, insert on public.device_transfer_chunks to authenticated;
create policy "read while it lasts" on public.device_transfer_chunks for select to authenticated
  using (request_id in (select id from public.device_link_requests where data_expires_at > now()));
create policy "upload once approved" on public.device_transfer_chunks for insert to authenticated
  with check (request_id in (
    select id from public.device_link_requests
    where status = 'approved' and uploaded_at is null and data_expires_at > now()
  ));

-- Bytes of chunks, enough to send the largest history once. Each transfer request counts as a megabyte.
insert into public.limits values ('transfers', 300000000, '1 hour');
create trigger one_row_per_request before insert on public.device_transfer_chunks
  for each row execute function public.one_row_per_request();

create function public.pay_for_chunk() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.spend('transfers', greatest(octet_length(new.ciphertext), 10000));
  return null;
end $$;
create trigger pay_for_chunk after insert on public.device_transfer_chunks
  for each row execute function public.pay_for_chunk();

select cron.schedule('links and transfers that are over', '* * * * *', $$
  delete from public.device_link_requests where data_expires_at < now()
$$);

create function public.create_transfer_request(p_ephemeral_public_key public.sent_text) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  ends_at constant timestamptz := now() + interval '10 minutes';
  request uuid;
begin
  if public.my_id() is null then raise 'Not signed in' using errcode = '42501'; end if;
  perform public.spend('transfers', 1000000);
  insert into public.device_link_requests
    (kind, user_id, receiver_public_key, expires_at, data_expires_at)
  values ('transfer', public.my_id(), p_ephemeral_public_key, ends_at, ends_at)
  returning id into request;
  return request;
end $$;
grant execute on function public.create_transfer_request to authenticated;

create function public.approve_request(
  p_kind text, p_id uuid, p_receiver_key text, p_device_id uuid, p_sender_key text
) returns void
language plpgsql set search_path = '' as $$
begin
  update public.device_link_requests set
    status = 'approved', user_id = public.my_id(), asked_from = null,
    sender_device_id = p_device_id, sender_public_key = p_sender_key,
    data_expires_at = now() + interval '1 hour'
  where id = p_id and kind = p_kind and status = 'pending' and expires_at > now()
    and (kind = 'link' or user_id = public.my_id())
    and receiver_public_key = p_receiver_key and p_sender_key is not null
    and p_device_id in (select public.tied_device_ids());
  if found then return; end if;
  -- A retry after a lost response.
  perform from public.device_link_requests
  where id = p_id and kind = p_kind and status = 'approved' and user_id = public.my_id()
    and receiver_public_key = p_receiver_key
    and sender_device_id = p_device_id and sender_public_key = p_sender_key;
  if not found then
    raise 'This QR code has expired or was already used, or it belongs to another account.'
      using errcode = 'P0002';
  end if;
end $$;

create function public.approve_transfer_request(
  p_id uuid, p_ephemeral_public_key public.sent_text, p_device_id uuid,
  p_sender_public_key public.sent_text
) returns void
language sql security definer set search_path = '' as $$
  select public.approve_request(
    'transfer', p_id, p_ephemeral_public_key, p_device_id, p_sender_public_key
  )
$$;
grant execute on function public.approve_transfer_request to authenticated;

create function public.finish_transfer_upload(p_id uuid, p_total_chunks integer) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.device_link_requests set total_chunks = p_total_chunks, uploaded_at = now()
  where id = p_id and user_id = public.my_id() and status = 'approved' and data_expires_at > now()
    and uploaded_at is null
    and p_total_chunks = (select count(*) from public.device_transfer_chunks where request_id = p_id);
  -- A retry after a lost response.
  perform from public.device_link_requests
  where id = p_id and user_id = public.my_id() and total_chunks = p_total_chunks
    and status <> 'cancelled';
  if not found then
    raise 'The transfer was cancelled on the other device.' using errcode = '42501';
  end if;
end $$;
grant execute on function public.finish_transfer_upload to authenticated;

create function public.drop_chunks() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.device_transfer_chunks where request_id = new.id;
  return null;
end $$;
create trigger drop_chunks after update of status on public.device_link_requests
  for each row when (new.status in ('completed', 'cancelled')) execute function public.drop_chunks();

create function public.complete_transfer(p_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.device_link_requests set status = 'completed', claim_hash = null, sealed_token = null
  where id = p_id and user_id = public.my_id() and status = 'approved'
$$;
grant execute on function public.complete_transfer to authenticated;

-- An approved link still signs its device in. That device then continues without the history.
create function public.cancel_transfer(p_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.device_link_requests set status = 'cancelled'
  where id = p_id and user_id = public.my_id() and status in ('pending', 'approved')
$$;
grant execute on function public.cancel_transfer to authenticated;

-- The rest is for the function device-link.

-- The callers are not signed in, so they have no allowance. Instead, the number of open links is limited: in
-- all, and for each network address, which a whole mobile network may share.
create function public.create_device_link(
  p_claim_hash text, p_public_key text, p_label text, p_asked_from text
) returns table (id uuid, expires_at timestamptz)
language plpgsql security definer set search_path = '' as $$
declare
  ends_at constant timestamptz := now() + interval '2 minutes';
begin
  perform pg_advisory_xact_lock(hashtext('device links'));
  if (
    select count(*) >= 10000 or count(*) filter (where asked_from = p_asked_from) >= 50
    from public.device_link_requests request where user_id is null and request.expires_at > now()
  ) then
    raise 'You are doing that too fast. Wait a moment and try again.' using errcode = 'PT429';
  end if;
  return query
  insert into public.device_link_requests as request
    (kind, claim_hash, receiver_public_key, device_label, asked_from, expires_at, data_expires_at)
  values ('link', p_claim_hash, p_public_key, p_label, p_asked_from, ends_at, ends_at)
  returning request.id, request.expires_at;
end $$;
grant execute on function public.create_device_link to service_role;

create function public.inspect_device_link(p_id uuid) returns table (device_label text)
language sql stable security definer set search_path = '' as $$
  select device_label from public.device_link_requests
  where id = p_id and kind = 'link' and status = 'pending' and expires_at > now()
    and public.my_id() is not null
$$;
grant execute on function public.inspect_device_link to authenticated;

create function public.approve_device_link(
  p_id uuid, p_public_key public.sent_text, p_device_id uuid, p_sender_public_key public.sent_text
) returns void
language sql security definer set search_path = '' as $$
  select public.approve_request('link', p_id, p_public_key, p_device_id, p_sender_public_key)
$$;
grant execute on function public.approve_device_link to authenticated;

-- A device can vouch for a new one only while it is signed in itself. Waits for a sign-out that is just
-- happening.
create function public.is_signed_in(p_device_id uuid) returns boolean
language plpgsql set search_path = '' as $$
begin
  perform from public.devices device join auth.sessions session on session.id = device.session_id
  where device.id = p_device_id and device.revoked_at is null
  for key share of session;
  return found;
end $$;

-- The first caller gets the status 'make'. It must create the sign-in token and store it with
-- keep_link_token. Later callers get that same token, which works once. A second token would let a second
-- device in.
create function public.claim_device_link(p_id uuid, p_claim_hash text) returns json
language plpgsql security definer set search_path = '' as $$
declare
  link public.device_link_requests;
begin
  select * into link from public.device_link_requests
  where id = p_id and claim_hash = p_claim_hash;
  if link.status = 'pending' and link.expires_at > now() then
    return json_build_object('status', 'pending');
  end if;
  if not public.is_signed_in(link.sender_device_id)
    or link.expires_at + interval '5 minutes' < now()
  then
    return json_build_object('status', 'expired');
  end if;
  -- Locked after the sign-in, as when a device is logged out. Otherwise each could wait for the other.
  select * into link from public.device_link_requests
  where id = p_id and claim_hash = p_claim_hash for update;
  if not found then return json_build_object('status', 'expired'); end if;
  if link.sealed_token is not null then
    return json_build_object('status', 'made', 'sealed_token', link.sealed_token);
  end if;
  if link.claimed_at > now() - interval '20 seconds' then
    return json_build_object('status', 'busy');
  end if;
  update public.device_link_requests set claimed_at = now() where id = p_id;
  return json_build_object('status', 'make', 'user_id', link.user_id);
end $$;
grant execute on function public.claim_device_link to service_role;

-- Returns false when the link already has a token, or when the approving device was logged out in between.
-- The new token must then not be handed out.
create function public.keep_link_token(p_id uuid, p_sealed_token text) returns boolean
language plpgsql security definer set search_path = '' as $$
begin
  -- The sign-in service also accepts the ten digits of which the link's key is a hash. Somebody who has the
  -- key can quickly find them, so clear recovery_token, which turns off the digits but not the link. The time
  -- goes back by max_frequency in config.toml, so that an email for a new password can be sent at once.
  update auth.users
  set recovery_token = '', recovery_sent_at = recovery_sent_at - interval '60 seconds'
  where id = (select user_id from public.device_link_requests where id = p_id);
  update public.device_link_requests set sealed_token = p_sealed_token
  where id = p_id and sealed_token is null and claim_hash is not null
    and public.is_signed_in(sender_device_id);
  return found;
end $$;
grant execute on function public.keep_link_token to service_role;

create function public.cancel_device_link(p_id uuid, p_claim_hash text) returns void
language sql security definer set search_path = '' as $$
  update public.device_link_requests set status = 'cancelled', claim_hash = null, sealed_token = null
  where id = p_id and claim_hash = p_claim_hash
$$;
grant execute on function public.cancel_device_link to service_role;
