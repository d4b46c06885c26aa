-- The keys of private spaces. One device creates a key, and devices that have it encrypt it for devices
-- that don't. The server stores these encrypted copies (envelopes), and makes sure that each version has
-- only one key.

-- The versions for which a key has been created.
create table public.space_keys (
  space_id uuid references public.spaces on delete cascade,
  key_version integer,
  primary key (space_id, key_version)
);
alter table public.space_keys enable row level security;

create table public.space_key_envelopes (
  space_id uuid,
  key_version integer,
  device_id uuid references public.devices on delete cascade,
  envelope jsonb not null check (envelope::text ~ '^\{"v": 1, "sealed": "[A-Za-z0-9_-]{107}"\}$'),
  primary key (space_id, key_version, device_id),
  foreign key (space_id, key_version) references public.space_keys on delete cascade
);
create index space_key_envelopes_device_id on public.space_key_envelopes (device_id);
alter table public.space_key_envelopes enable row level security;
grant select on public.space_key_envelopes to authenticated;
create policy "members read their own" on public.space_key_envelopes for select to authenticated using (
  device_id = any (array(select public.my_device_ids())) and space_id in (select public.my_space_ids())
);

-- The active devices of all members, and whether each has the key.
create function public.space_devices(p_space uuid, p_key_version integer)
returns table (device_id uuid, user_id uuid, identity_public_key text, has_key boolean)
language sql stable
begin atomic
  select device.id, device.user_id, device.identity_public_key, envelope.device_id is not null
  from public.space_members member
  join public.devices device on device.user_id = member.user_id and device.revoked_at is null
  left join public.space_key_envelopes envelope
    on (envelope.space_id, envelope.key_version, envelope.device_id) = (p_space, p_key_version, device.id)
  where member.space_id = p_space;
end;

-- Returns the current key version. Refuses unless the caller is a member of a private space.
create function public.space_key_version(p_space uuid) returns integer
language plpgsql set search_path = '' as $$
declare
  v_version integer;
begin
  select key_version into v_version from public.spaces
  where id = p_space and mode = 'private' and public.space_rank(p_space) >= 0;
  perform public.insist(found, 'Space not found');
  return v_version;
end $$;

-- Returns what a device has to do: create the key, wait for it, or share it with the devices in
-- `lacking`. If many devices lack the key, these are chosen at random, so that devices that have the key
-- share the work. The calling device comes first.
create function public.space_member_devices(p_space uuid, p_device uuid) returns json
language plpgsql security definer set search_path = '' as $$
declare
  v_version integer := public.space_key_version(p_space);
  v_is_only_mine boolean;
begin
  perform public.require_own_device(p_device);
  if not exists (
    select from public.space_key_envelopes
    where space_id = p_space and key_version = v_version and device_id = p_device
  ) then
    perform public.space_begin(p_space);
    v_version := public.space_key_version(p_space);
    select bool_and(user_id = (select public.my_id())) into v_is_only_mine
    from public.space_devices(p_space, v_version) where has_key;
    if v_is_only_mine is not null then
      perform public.space_tell(p_space, 'key.wanted');
      -- Also notify the caller's other devices directly. The one that this device replaces may not have
      -- joined the space's topic.
      perform public.space_tell_people(p_space, array[public.my_id()], 'key.wanted', '{"isMine": true}');
    elsif exists (select from public.space_keys where space_id = p_space and key_version = v_version) then
      -- No device has the key any more, so the space continues with a new one.
      update public.spaces set key_version = key_version + 1 where id = p_space
      returning key_version into v_version;
    end if;
  end if;

  return json_build_object(
    'keyVersion', v_version,
    'isMade', exists (select from public.space_keys where space_id = p_space and key_version = v_version),
    'isOnlyMine', v_is_only_mine is true,
    'lacking', array(
      select json_build_object('deviceId', device_id, 'userId', user_id, 'publicKey', identity_public_key)
      from public.space_devices(p_space, v_version) where not has_key
      order by device_id <> p_device, random() limit 200
    )
  );
end $$;
grant execute on function public.space_member_devices to authenticated;

-- Stores envelopes. Those of a new key are stored only if their version has no key yet, so the device
-- that created the key reads its own envelope back to find out. No envelope is ever replaced.
create function public.space_put_key_envelopes(
  p_space uuid, p_key_version integer, p_is_new_key boolean, p_envelopes public.sent_json
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_receivers uuid[];
begin
  perform public.space_begin(p_space, p_is_new_key);
  if p_key_version is distinct from public.space_key_version(p_space) then return; end if;
  if p_is_new_key then
    insert into public.space_keys values (p_space, p_key_version) on conflict do nothing;
    if not found then return; end if;
  end if;
  perform public.insist(
    exists (
      select from public.my_device_ids() mine where case
        when p_is_new_key then p_envelopes @> jsonb_build_array(jsonb_build_object('deviceId', mine))
        else exists (
          select from public.space_key_envelopes
          where space_id = p_space and key_version = p_key_version and device_id = mine
        )
      end
    ),
    '🔒 Waiting for another member to share this Space’s key with your device. Try again in a moment.'
  );

  with added as (
    insert into public.space_key_envelopes
    select p_space, p_key_version, device_id, envelope
    from jsonb_to_recordset(p_envelopes) given ("deviceId" uuid, envelope jsonb)
    join public.space_devices(p_space, p_key_version) on device_id = "deviceId"
    -- Insert in a fixed order. Otherwise two devices that share the key at the same time could block each
    -- other.
    order by device_id
    on conflict do nothing returning device_id
  )
  select array_agg(user_id) into v_receivers from added join public.devices on id = device_id;
  perform public.space_tell_people(p_space, v_receivers, 'key.shared');
end $$;
grant execute on function public.space_put_key_envelopes to authenticated;
