-- Calls. The server knows who calls whom and for how long. Audio and video go from device to device, and the
-- signals that set up their connections are encrypted.

insert into public.limits values
  ('calls', 30, '10 minutes'),
  -- People whose phones ring although they have neither written in that chat nor know the caller. The limit
  -- is enough to call one full group of them.
  ('strangers rung', 300, '1 day');

create table public.call_sessions (
  id uuid primary key default gen_random_uuid(),
  conversation_id uuid not null references public.conversations on delete cascade,
  caller_id uuid not null references public.profiles on delete cascade,
  callee_id uuid references public.profiles on delete cascade,
  caller_device_id uuid not null,
  answered_device_id uuid,
  call_type text not null check (call_type in ('voice', 'video')),
  status text not null check (
    status in ('ringing', 'active', 'ended', 'missed', 'rejected', 'busy', 'cancelled', 'failed')
  ),
  is_group boolean not null check (is_group = (callee_id is null)),
  -- Whether phones ring for the call. A group call is active from its start, and rings for a minute.
  rings boolean not null default true,
  created_at timestamptz not null default now(),
  answered_at timestamptz,
  ended_at timestamptz,
  push_sent_at timestamptz
);
create index call_sessions_caller_id on public.call_sessions (caller_id, created_at desc);
create index call_sessions_callee_id on public.call_sessions (callee_id, created_at desc);
create index call_sessions_conversation_id on public.call_sessions (conversation_id);
create index call_sessions_open on public.call_sessions (created_at) where ended_at is null;
create unique index call_sessions_one_per_group on public.call_sessions (conversation_id)
  where is_group and status = 'active';

alter table public.call_sessions enable row level security;
grant select on public.call_sessions to authenticated;
-- People who join a group can't see who called there before.
create policy "both people of a direct call, and the members of a group" on public.call_sessions
  for select to authenticated using (
    caller_id = (select public.my_id()) and not is_group
    or callee_id = (select public.my_id())
    or is_group and conversation_id = any (array(select public.my_conversation_ids())) and exists (
      select from public.conversation_stays stay
      where stay.conversation_id = call_sessions.conversation_id
        and (ended_at is null or ended_at >= stay.joined_at)
        and (stay.left_at is null or created_at < stay.left_at)
    )
  );

-- The devices of a call. A device connects only to devices that are listed here.
create table public.call_participants (
  call_id uuid not null references public.call_sessions on delete cascade,
  device_id uuid not null references public.devices on delete cascade,
  user_id uuid not null references public.profiles on delete cascade,
  -- Each device that joins a call gets a later time. Of two devices, the later one dials the other.
  joined_at timestamptz not null default clock_timestamp(),
  left_at timestamptz,
  heard_at timestamptz not null default now(),
  audio_muted boolean not null default false,
  video_enabled boolean not null,
  screen_sharing boolean not null default false,
  primary key (call_id, device_id)
);
create index call_participants_device_id on public.call_participants (device_id);
create index call_participants_user_id on public.call_participants (user_id);

alter table public.call_participants enable row level security;
grant select on public.call_participants to authenticated;
create policy "who may read the call, as long as they are in it" on public.call_participants
  for select to authenticated
  using (left_at is null and exists (select from public.call_sessions where id = call_id));

-- The topic of a call. Permissions cover a whole topic, so everybody in the call could send events that look
-- like the server's. Therefore devices trust only encrypted signals and what they read from the tables.
create policy "people hear their calls" on realtime.messages for select to authenticated using (
  extension = 'broadcast'
  and exists (select from public.call_sessions call where call.id = public.topic_id('call'))
);
create policy "people signal in their calls" on realtime.messages for insert to authenticated
  with check (
    extension = 'broadcast' and exists (
      select from public.call_sessions call
      where call.id = public.topic_id('call') and call.ended_at is null
    )
  );

-- The people whom a call rings. Skips people who have blocked the caller or are blocked by them. Also skips
-- members who joined after the call began, because the caller's allowance was not charged for them.
create function public.rung_by(p_call public.call_sessions) returns setof uuid
language sql stable set search_path = '' as $$
  select member.user_id from public.conversation_members member
  where conversation_id = p_call.conversation_id and left_at is null
    and joined_at <= p_call.created_at and member.user_id <> p_call.caller_id
    and not public.block_between(member.user_id, p_call.caller_id)
$$;

-- For a device that has missed the invite to a call that still rings. Returns null when there is no such
-- call, or when the person has joined it on any device.
create function public.get_ringing_call() returns uuid
language sql stable security definer set search_path = '' as $$
  select call.id from public.my_id() me
  join public.conversation_members member on member.user_id = me and member.left_at is null
  join public.call_sessions call using (conversation_id)
  where call.rings and call.created_at > now() - interval '45 seconds'
    and me in (select public.rung_by(call))
    and not exists (select from public.call_participants where call_id = call.id and user_id = me)
  order by call.created_at desc limit 1
$$;
grant execute on function public.get_ringing_call to authenticated;

create function public.announce_call() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.spend('calls');
  perform public.spend('strangers rung', (
    select count(*) from public.rung_by(new) id
    join public.conversation_members member
      on member.conversation_id = new.conversation_id and member.user_id = id
    where not has_taken_part and not public.knows(id, new.caller_id)
  ));
  perform public.spend('deliveries', 2 * public.count_members(new.conversation_id));
  perform public.announce(
    array(select 'user:' || id from public.rung_by(new) id), 'call.invite',
    jsonb_build_object(
      'call_id', new.id, 'conversation_id', new.conversation_id, 'call_type', new.call_type,
      'caller_id', new.caller_id, 'caller_device_id', new.caller_device_id,
      'caller_name', (select display_name from public.profiles where id = new.caller_id),
      'is_group', new.is_group,
      'group_name', (select group_name from public.conversations where id = new.conversation_id)
    )
  );
  return null;
end $$;
create trigger announce_call after insert on public.call_sessions
  for each row execute function public.announce_call();

create function public.announce_call_status() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.announce(
    public.member_topics(new.conversation_id) || ('call:' || new.id), 'call.status',
    jsonb_build_object(
      'call_id', new.id, 'status', new.status, 'answered_device_id', new.answered_device_id
    )
  );
  return null;
end $$;
create trigger announce_call_status after update of status on public.call_sessions
  for each row when (new.status <> old.status) execute function public.announce_call_status();

create function public.announce_participant(p_device public.call_participants, p_action text)
returns void language sql set search_path = '' as $$
  select public.announce(
    array['call:' || p_device.call_id], 'call.participant',
    to_jsonb(p_device) - 'left_at' - 'heard_at' || jsonb_build_object('action', p_action)
  )
$$;

create function public.end_call(p_call_id uuid, p_status text) returns void
language sql set search_path = '' as $$
  update public.call_sessions set status = p_status, rings = false, ended_at = now()
  where id = p_call_id and ended_at is null;
  update public.call_participants set left_at = now() where call_id = p_call_id and left_at is null;
$$;

-- Removes a device from a call. A direct call ends when one of its two devices leaves, a group call when the
-- last one leaves.
create function public.drop_from_call(p_call_id uuid, p_device_id uuid) returns void
language plpgsql set search_path = '' as $$
declare
  call public.call_sessions;
  device public.call_participants;
begin
  select * into call from public.call_sessions where id = p_call_id for update;
  update public.call_participants set left_at = now()
  where call_id = p_call_id and device_id = p_device_id and left_at is null returning * into device;
  if not found then return; end if;

  perform public.announce_participant(device, 'left');
  if not call.is_group or not exists (
    select from public.call_participants where call_id = p_call_id and left_at is null
  ) then
    perform public.end_call(
      p_call_id, case call.status when 'ringing' then 'cancelled' else 'ended' end
    );
  end if;
end $$;

create function public.start_direct_call(
  p_conversation_id uuid, p_call_type public.sent_text, p_device_id uuid
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  callee uuid;
  call uuid;
begin
  perform public.require_own_device(p_device_id);
  perform public.require_member(p_conversation_id);
  select user_id into callee from public.conversation_members
  join public.conversations on id = conversation_id and conversation_type = 'direct'
  where conversation_id = p_conversation_id and user_id <> me and left_at is null;
  if callee is null or public.refusal_to_write(p_conversation_id, 'text') is not null then
    raise exception 'You cannot call this person.' using errcode = '42501';
  end if;
  if public.block_between(me, callee) then
    raise exception 'Unblock this person to call them.' using errcode = '42501';
  end if;
  -- Leave the call that this device was in when its app was killed. Otherwise the other person stays busy.
  perform public.drop_from_call(call_id, device_id) from public.call_participants
  where device_id = p_device_id and left_at is null;

  insert into public.call_sessions
    (conversation_id, caller_id, callee_id, caller_device_id, call_type, status, is_group)
  values (p_conversation_id, me, callee, p_device_id, p_call_type, 'ringing', false)
  returning id into call;
  insert into public.call_participants (call_id, device_id, user_id, video_enabled)
  values (call, p_device_id, me, p_call_type = 'video');
  return call;
end $$;
grant execute on function public.start_direct_call to authenticated;

-- When several devices answer at once, only one gets the call. The others get false.
create function public.answer_call(p_call_id uuid, p_device_id uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  call public.call_sessions;
begin
  perform public.require_own_device(p_device_id);
  update public.call_sessions
  set status = 'active', rings = false, answered_device_id = p_device_id, answered_at = now()
  where id = p_call_id and callee_id = public.my_id() and status = 'ringing' returning * into call;
  if not found then return false; end if;

  insert into public.call_participants (call_id, device_id, user_id, video_enabled)
  values (p_call_id, p_device_id, call.callee_id, call.call_type = 'video');
  return true;
end $$;
grant execute on function public.answer_call to authenticated;

-- Reports how a direct call has ended for one of its devices. A report that arrives too late changes nothing.
create function public.update_call_status(p_call_id uuid, p_status public.sent_text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  call public.call_sessions;
begin
  if p_status not in ('rejected', 'busy', 'cancelled', 'ended', 'missed', 'failed') then
    raise exception 'A call cannot end as "%".', p_status;
  end if;
  select * into call from public.call_sessions
  where id = p_call_id and not is_group and me in (caller_id, callee_id) for update;
  if not found then raise exception 'This call is over.' using errcode = '42501'; end if;

  if call.status = 'ringing' then
    perform public.end_call(p_call_id, case
      when me = call.caller_id and p_status not in ('missed', 'failed') then 'cancelled'
      else p_status
    end);
  -- Of the callee's devices, only the one that answered can end the call. The others may still ring for a
  -- moment, or fail to open their microphone.
  elsif me = call.caller_id or p_status in ('ended', 'failed') and exists (
    select from public.devices
    where id = call.answered_device_id and session_id = (auth.jwt() ->> 'session_id')::uuid
  ) then
    perform public.end_call(p_call_id, case p_status when 'failed' then 'failed' else 'ended' end);
  end if;
end $$;
grant execute on function public.update_call_status to authenticated;

-- Returns the group's running call, or starts one.
create function public.start_group_call(
  p_conversation_id uuid, p_call_type public.sent_text, p_device_id uuid
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  refusal text := public.refusal_to_write(p_conversation_id, 'text');
  call uuid;
begin
  perform public.require_own_device(p_device_id);
  perform public.require_member(p_conversation_id);
  -- Locks the group, so that people who start a call at the same moment get the same one.
  perform from public.conversations
  where id = p_conversation_id and conversation_type = 'group' for no key update;
  if not found then raise exception 'You cannot call this person.' using errcode = '42501'; end if;

  select id into call from public.call_sessions
  where conversation_id = p_conversation_id and is_group and status = 'active';
  if found then return call; end if;
  if refusal is not null then raise exception '%', refusal using errcode = '42501'; end if;

  insert into public.call_sessions
    (conversation_id, caller_id, caller_device_id, call_type, status, is_group)
  values (p_conversation_id, public.my_id(), p_device_id, p_call_type, 'active', true)
  returning id into call;
  return call;
end $$;
grant execute on function public.start_group_call to authenticated;

-- Returns all devices of the call. Several devices of one person count as one person.
create function public.join_group_call(p_call_id uuid, p_device_id uuid) returns json
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  call public.call_sessions;
  device public.call_participants;
begin
  perform public.require_own_device(p_device_id);
  select * into call from public.call_sessions
  where id = p_call_id and is_group and status = 'active'
    and conversation_id in (select public.my_conversation_ids())
  for update;
  if not found then raise exception 'This call is over.'; end if;
  if 8 <= (
    select count(distinct user_id) from public.call_participants
    where call_id = p_call_id and left_at is null and user_id <> me
  ) then
    raise exception 'This call is full.' using errcode = '53400';
  end if;
  -- The device's joining and leaving are both announced to up to 8 people.
  perform public.spend('deliveries', 16);

  insert into public.call_participants (call_id, device_id, user_id, video_enabled)
  values (p_call_id, p_device_id, me, call.call_type = 'video')
  on conflict (call_id, device_id) do update set
    joined_at = excluded.joined_at, left_at = null, heard_at = now(),
    audio_muted = false, video_enabled = excluded.video_enabled, screen_sharing = false
  returning * into device;
  perform public.announce_participant(device, 'joined');
  return (
    select json_agg(participant) from public.call_participants participant
    where call_id = p_call_id and left_at is null
  );
end $$;
grant execute on function public.join_group_call to authenticated;

create function public.leave_call(p_call_id uuid, p_device_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform public.require_own_device(p_device_id);
  perform public.drop_from_call(p_call_id, p_device_id);
end $$;
grant execute on function public.leave_call to authenticated;

-- Returns false when the device is no longer in the call.
create function public.call_heartbeat(p_call_id uuid, p_device_id uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
begin
  update public.call_participants set heard_at = now()
  where call_id = p_call_id and device_id = p_device_id and left_at is null
    and device_id in (select public.my_device_ids());
  return found;
end $$;
grant execute on function public.call_heartbeat to authenticated;

create function public.set_call_media_state(
  p_call_id uuid, p_device_id uuid,
  p_audio_muted boolean, p_video_enabled boolean, p_screen_sharing boolean
) returns void language plpgsql security definer set search_path = '' as $$
declare
  device public.call_participants;
begin
  perform public.require_own_device(p_device_id);
  perform public.spend('deliveries', 8);
  update public.call_participants set
    audio_muted = p_audio_muted, video_enabled = p_video_enabled, screen_sharing = p_screen_sharing
  where call_id = p_call_id and device_id = p_device_id and left_at is null
    and (audio_muted, video_enabled, screen_sharing)
      <> (p_audio_muted, p_video_enabled, p_screen_sharing)
  returning * into device;
  if found then perform public.announce_participant(device, 'media'); end if;
end $$;
grant execute on function public.set_call_media_state to authenticated;

-- People who are no longer in a group are removed from its call, and logged-out devices from any call.
create function public.drop_former_member() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.drop_from_call(call_id, device_id) from public.call_participants
  join public.call_sessions call on call.id = call_id
  where call.conversation_id = old.conversation_id and user_id = old.user_id and left_at is null;
  return null;
end $$;
-- This also runs when somebody rejoins the group, but then they are in no call yet.
create trigger drop_former_member after update of left_at or delete on public.conversation_members
  for each row execute function public.drop_former_member();

create function public.drop_revoked_device() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.drop_from_call(call_id, device_id) from public.call_participants
  where device_id = new.id and left_at is null;
  return null;
end $$;
create trigger drop_revoked_device after update of revoked_at on public.devices
  for each row when (new.revoked_at is not null) execute function public.drop_revoked_device();

-- A block ends the direct call between the two people, as if nobody had answered or one had hung up. In a
-- group call both stay, as they do in the group's chat.
create function public.end_call_on_block() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.end_call(id, case status when 'ringing' then 'missed' else 'ended' end)
  from public.call_sessions
  where ended_at is null and (caller_id, callee_id) in (
    (new.user_id, new.blocked_user_id), (new.blocked_user_id, new.user_id)
  );
  return null;
end $$;
create trigger end_call after insert on public.blocks
  for each row execute function public.end_call_on_block();

-- Removes devices that disappeared without leaving their call. Devices in a call send a heartbeat every 20
-- seconds.
create function public.end_lost_calls() returns void
language plpgsql set search_path = '' as $$
declare
  long_ago constant timestamptz := now() - interval '60 seconds';
  call public.call_sessions;
begin
  for call in
    select * from public.call_sessions where ended_at is null and created_at < long_ago
    for update skip locked
  loop
    if call.status = 'ringing' then perform public.end_call(call.id, 'missed'); end if;
    perform public.drop_from_call(call_id, device_id) from public.call_participants
    where call_id = call.id and left_at is null and heard_at < long_ago;
    if not exists (select from public.call_participants where call_id = call.id and left_at is null)
    then
      perform public.end_call(call.id, 'ended');
    end if;
    update public.call_sessions set rings = false where id = call.id and rings;
  end loop;
end $$;
select cron.schedule('lost calls', '15 seconds', 'select public.end_lost_calls()');

-- Calls are kept for 30 days, so that a device that was off can still show its missed calls.
select cron.schedule('old calls', '0 3 * * *', $$
  delete from public.call_sessions where ended_at < now() - interval '30 days'
$$);
