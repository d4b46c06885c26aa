-- Groups: their settings, their events, and how people join them.

-- Avatars of groups are stored in their rows. Every device that shows the group displays them, so only small
-- JPEGs are allowed. A web address would reveal who has looked at the avatar, and an SVG could run code.
create function public.is_picture(p_data text) returns boolean
language sql immutable set search_path = '' as $$
  select char_length(p_data) <= 131072
    and p_data ~ '^data:image/jpeg;base64,/9j/[A-Za-z0-9+/]+={0,2}$'
$$;

alter table public.group_settings
  add description text check (char_length(description) <= 512),
  add avatar_data text check (public.is_picture(avatar_data)),
  add only_admins_edit_info boolean not null default true,
  add join_approval_required boolean not null default false;

-- A group belongs to one community at most.
create table public.community_groups (
  conversation_id uuid primary key references public.conversations on delete cascade,
  community_id uuid not null,
  is_announcements boolean not null default false
);
alter table public.community_groups enable row level security;
grant select on public.community_groups to authenticated;
create policy "members read" on public.community_groups for select to authenticated
  using (conversation_id in (select public.my_conversation_ids()));

-- Events of a group, such as a new member or a new name. Devices show them between the messages.
create table public.group_events (
  id uuid primary key default gen_random_uuid(),
  conversation_id uuid not null references public.conversations on delete cascade,
  actor_id uuid references public.profiles on delete set null,
  target_id uuid references public.profiles on delete set null,
  event_type text not null check (event_type in (
    'created', 'added', 'joined', 'left', 'removed', 'promoted', 'demoted', 'owner_changed',
    'renamed', 'description_changed', 'avatar_changed', 'settings_changed'
  )),
  details jsonb not null,
  created_at timestamptz not null
);
create index group_events_by_time on public.group_events (conversation_id, created_at);
create index group_events_actor_id on public.group_events (actor_id);
create index group_events_target_id on public.group_events (target_id);
alter table public.group_events enable row level security;
grant select on public.group_events to authenticated;
-- People can read these events even after leaving, because removed members have to find out that they were
-- removed.
create policy "members read what happened in their time" on public.group_events
  for select to authenticated using (
    conversation_id = any (array(select conversation_id from public.conversation_stays))
    and exists (
      select from public.conversation_stays stay
      where stay.conversation_id = group_events.conversation_id
        and group_events.created_at >= stay.joined_at
        and (stay.left_at is null or group_events.created_at < stay.left_at)
    )
  );
create policy "who has done something in one's groups" on public.profiles
  for select to authenticated
  using (exists (
    select from public.group_events where actor_id = profiles.id
      and conversation_id in (select public.my_conversation_ids())
  ));
create policy "members hear what happens in their groups" on realtime.messages
  for select to authenticated using (
    extension = 'broadcast' and public.topic_id('group') in (select public.my_conversation_ids())
  );

create function public.record_group_event(
  p_conversation_id uuid, p_event_type text, p_target_id uuid default null,
  p_details jsonb default '{}'
) returns void
language plpgsql set search_path = '' as $$
declare
  event uuid;
begin
  insert into public.group_events
    (conversation_id, actor_id, target_id, event_type, details, created_at)
  values (
    -- The actor is null if this happens because an account is deleted.
    p_conversation_id, public.my_id(), p_target_id, p_event_type, p_details,
    public.next_moment(p_conversation_id)
  )
  returning id into event;
  perform public.announce(
    array['group:' || p_conversation_id], 'group.event', jsonb_build_object('id', event)
  );
end $$;

-- Returns null for people who are not members.
create function public.role_in(p_conversation_id uuid, p_user_id uuid) returns text
language plpgsql stable set search_path = '' as $$
begin
  return (
    select role from public.conversation_members
    where conversation_id = p_conversation_id and user_id = p_user_id and left_at is null
  );
end $$;

insert into public.limits values
  ('group changes', 600, '10 minutes'),
  ('new groups', 100, '1 day');

-- Starts a change to a group. Fails unless the caller has at least the given role. The group stays locked
-- until the change is done, so that the next change is checked against the result. If two admins remove each
-- other at the same moment, one of them stays.
create function public.begin_change(p_conversation_id uuid, p_role text) returns void
language plpgsql set search_path = '' as $$
declare
  my_role text;
begin
  perform from public.conversations where id = p_conversation_id for no key update;
  my_role := public.role_in(p_conversation_id, public.my_id());
  if my_role is null then
    raise exception 'You are not a member of this group.' using errcode = '42501';
  elsif p_role = 'owner' and my_role <> 'owner' then
    raise exception 'Only the owner of the group can do this.' using errcode = '42501';
  elsif p_role = 'admin' and my_role = 'member' then
    raise exception 'Only admins of the group can do this.' using errcode = '42501';
  elsif exists (
    select from public.group_settings
    where conversation_id = p_conversation_id and deleted_at is not null
  ) then
    raise exception 'This group has been deleted.' using errcode = '42501';
  end if;
  perform public.spend('group changes');
end $$;

create function public.valid_group_name(p_name text) returns text
language plpgsql immutable set search_path = '' as $$
declare
  name text := regexp_replace(coalesce(p_name, ''), '^\s+|\s+$', '', 'g');
begin
  if char_length(name) between 1 and 64 then return name; end if;
  raise exception 'Group names have 1 to 64 characters.';
end $$;

-- Fails if one of these people has no account, has blocked the caller or is blocked by the caller.
create function public.require_addable(p_user_ids uuid[]) returns void
language plpgsql stable set search_path = '' as $$
begin
  if not public.may_reach(p_user_ids) or exists (
    select from public.blocks where user_id = public.my_id() and blocked_user_id = any (p_user_ids)
  ) then
    raise exception 'Some of these people cannot be added to a group.';
  end if;
end $$;

create trigger use_id_once after insert or delete on public.conversations
  for each row execute function public.use_id_once();

create function public.create_group_conversation(
  p_name public.sent_text, p_member_ids public.sent_ids, p_id uuid default gen_random_uuid()
) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  people uuid[] := array(select distinct unnest(p_member_ids || me));
begin
  if me is null then raise exception 'Not signed in' using errcode = '42501'; end if;
  perform public.require_addable(people);

  insert into public.conversations (id, conversation_type, group_name)
  values (p_id, 'group', public.valid_group_name(p_name)) on conflict (id) do nothing;
  if not found then
    -- This is a repeated request. begin_change checks that the caller owns the existing group.
    perform public.begin_change(p_id, 'owner');
    return p_id;
  end if;
  perform public.spend('new groups');
  insert into public.group_settings (conversation_id) values (p_id);
  perform public.add_members(p_id, people);
  update public.conversation_members set role = 'owner'
  where conversation_id = p_id and user_id = me;
  perform public.record_group_event(p_id, 'created');
  perform public.announce(public.member_topics(p_id), 'chats.changed', '{}');
  return p_id;
end $$;
grant execute on function public.create_group_conversation to authenticated;

-- Somebody who blocks a person also leaves the groups that this person has created for only the two of them,
-- unless they have written there. Otherwise, a stranger could fill their list of chats with such groups.
-- Nothing of these groups stays for them, as if they had never been members.
create function public.drop_groups_on_block() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  dropped uuid[];
begin
  -- Lock the conversations before changing them, in the same order as other changes. Otherwise, two changes
  -- could wait for each other.
  dropped := array(
    select id from public.conversations
    where id in (
      select conversation_id from public.conversation_members
      where user_id = new.user_id and not has_taken_part
    )
    -- The first event is the creation of the group.
    and new.blocked_user_id = (
      select actor_id from public.group_events
      where conversation_id = conversations.id order by created_at limit 1
    )
    and not exists (
      select from public.conversation_members
      where conversation_id = conversations.id and left_at is null
        and user_id not in (new.user_id, new.blocked_user_id)
    )
    order by id for no key update
  );
  delete from public.conversation_stays
  where user_id = new.user_id and conversation_id = any (dropped);
  delete from public.conversation_members
  where user_id = new.user_id and conversation_id = any (dropped);
  perform public.announce(array['user:' || new.user_id], 'chats.changed', '{}')
  where dropped <> '{}';
  return null;
end $$;
create trigger drop_groups after insert on public.blocks
  for each row execute function public.drop_groups_on_block();

-- Adds people who are not members yet.
create function public.admit(
  p_conversation_id uuid, p_user_ids uuid[], p_event_type text, p_details jsonb default '{}'
) returns void
language plpgsql set search_path = '' as $$
declare
  newcomer uuid;
begin
  perform public.add_members(p_conversation_id, p_user_ids);
  delete from public.group_join_requests
  where conversation_id = p_conversation_id and user_id = any (p_user_ids);
  foreach newcomer in array p_user_ids loop
    perform public.record_group_event(p_conversation_id, p_event_type, newcomer, p_details);
  end loop;
  perform public.announce(
    array(select 'user:' || id from unnest(p_user_ids) id), 'chats.changed', '{}'
  );
end $$;

create function public.add_group_members(p_conversation_id uuid, p_member_ids public.sent_ids)
returns void
language plpgsql security definer set search_path = '' as $$
declare
  newcomers uuid[];
begin
  perform public.begin_change(p_conversation_id, 'admin');
  newcomers := array(
    select unnest(p_member_ids)
    except
    select user_id from public.conversation_members
    where conversation_id = p_conversation_id and left_at is null
  );
  perform public.require_addable(newcomers);
  perform public.admit(p_conversation_id, newcomers, 'added');
end $$;
grant execute on function public.add_group_members to authenticated;

create function public.leave_group(p_conversation_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  kind text;
begin
  select conversation_type into kind from public.conversations
  where id = p_conversation_id for no key update;
  if kind = 'direct' then raise exception 'Only groups can be left.'; end if;
  if public.role_in(p_conversation_id, me) is null then return; end if; -- Has already left.
  perform public.record_group_event(p_conversation_id, 'left', me);
  perform public.remove_member(p_conversation_id, me);
end $$;
grant execute on function public.leave_group to authenticated;

create function public.remove_group_member(p_conversation_id uuid, p_user_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  their_role text;
begin
  if p_user_id = public.my_id() then
    perform public.leave_group(p_conversation_id);
    return;
  end if;
  perform public.begin_change(p_conversation_id, 'admin');
  their_role := public.role_in(p_conversation_id, p_user_id);
  if their_role is null then return; end if; -- Has already left.
  if their_role = 'owner' then
    raise exception 'The owner cannot be removed from a group.' using errcode = '42501';
  end if;
  perform public.record_group_event(p_conversation_id, 'removed', p_user_id);
  perform public.remove_member(p_conversation_id, p_user_id);
end $$;
grant execute on function public.remove_group_member to authenticated;

-- When the owner leaves or their account is deleted, the longest-serving admin becomes the owner, or else
-- the longest-serving member. Bots come last, because a bot acts for somebody who may not be in the group.
create function public.name_next_owner() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  next_owner uuid;
begin
  perform from public.conversations where id = old.conversation_id for no key update;
  select user_id into next_owner from public.conversation_members
  where conversation_id = old.conversation_id and left_at is null
  order by user_id in (select user_id from public.bots), role = 'admin' desc, joined_at limit 1;
  if next_owner is null then return null; end if; -- The group has ended.

  update public.conversation_members set role = 'owner'
  where conversation_id = old.conversation_id and user_id = next_owner;
  perform public.record_group_event(old.conversation_id, 'owner_changed', next_owner);
  return null;
end $$;
create trigger name_next_owner_after_leaving after update of left_at on public.conversation_members
  for each row when (old.role = 'owner' and new.left_at is not null)
  execute function public.name_next_owner();
create trigger name_next_owner_after_deletion after delete on public.conversation_members
  for each row when (old.role = 'owner') execute function public.name_next_owner();

create function public.set_group_member_role(
  p_conversation_id uuid, p_user_id uuid, p_role public.sent_text
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  their_role text;
begin
  perform public.begin_change(p_conversation_id, 'admin');
  their_role := public.role_in(p_conversation_id, p_user_id);
  if their_role = p_role then return; end if;
  if their_role is null then raise exception 'This person is not in the group.'; end if;
  if their_role = 'owner' or p_role not in ('admin', 'member') then
    raise exception 'The owner changes only when the group is handed over.' using errcode = '42501';
  end if;
  if p_role = 'member' and p_user_id <> me and public.role_in(p_conversation_id, me) <> 'owner' then
    raise exception 'Only the owner can dismiss other admins.' using errcode = '42501';
  end if;

  update public.conversation_members set role = p_role
  where conversation_id = p_conversation_id and user_id = p_user_id;
  perform public.record_group_event(
    p_conversation_id, case p_role when 'admin' then 'promoted' else 'demoted' end, p_user_id
  );
  perform public.announce(array['conversation:' || p_conversation_id], 'members.changed', '{}');
end $$;
grant execute on function public.set_group_member_role to authenticated;

-- The previous owner becomes an admin.
create function public.transfer_group_ownership(p_conversation_id uuid, p_new_owner_id uuid)
returns void
language plpgsql security definer set search_path = '' as $$
begin
  if public.role_in(p_conversation_id, public.my_id()) is not null
    and public.role_in(p_conversation_id, p_new_owner_id) = 'owner'
  then
    return; -- This person already owns the group.
  end if;
  perform public.begin_change(p_conversation_id, 'owner');
  if public.role_in(p_conversation_id, p_new_owner_id) is null then
    raise exception 'This person is not in the group.';
  end if;
  update public.conversation_members
  set role = case user_id when p_new_owner_id then 'owner' else 'admin' end
  where conversation_id = p_conversation_id and user_id in (p_new_owner_id, public.my_id());
  perform public.record_group_event(p_conversation_id, 'owner_changed', p_new_owner_id);
  perform public.announce(array['conversation:' || p_conversation_id], 'members.changed', '{}');
end $$;
grant execute on function public.transfer_group_ownership to authenticated;

-- Parameters that are null change nothing. An empty p_description removes the description.
create function public.update_group_info(
  p_conversation_id uuid, p_name public.sent_text, p_description public.sent_text,
  p_avatar_data public.sent_text, p_clear_avatar boolean
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  settings public.group_settings;
  new_name text;
  new_description text;
  new_picture text;
begin
  perform public.begin_change(p_conversation_id, 'member');
  select * into settings from public.group_settings where conversation_id = p_conversation_id;
  if settings.only_admins_edit_info is distinct from false then
    perform public.begin_change(p_conversation_id, 'admin');
  end if;

  if p_name is not null then new_name := public.valid_group_name(p_name); end if;
  update public.conversations set group_name = new_name
  where id = p_conversation_id and group_name <> new_name;
  if found then
    perform public.record_group_event(
      p_conversation_id, 'renamed', p_details => jsonb_build_object('name', new_name)
    );
    perform public.spend('deliveries', public.count_members(p_conversation_id));
    perform public.announce(public.member_topics(p_conversation_id), 'chats.changed', '{}');
    -- Open chats load the name again together with their members.
    perform public.announce(array['conversation:' || p_conversation_id], 'members.changed', '{}');
  end if;

  new_description := nullif(trim(coalesce(p_description, settings.description)), '');
  if char_length(new_description) > 512 then
    raise exception 'Group descriptions have up to 512 characters.';
  end if;
  if new_description is distinct from settings.description then
    update public.group_settings set description = new_description
    where conversation_id = p_conversation_id;
    perform public.record_group_event(p_conversation_id, 'description_changed');
  end if;

  new_picture := coalesce(p_avatar_data, settings.avatar_data);
  if p_clear_avatar then new_picture := null; end if;
  if not public.is_picture(new_picture) then
    raise exception 'Only photos can be used as the picture of a group.';
  end if;
  if new_picture is distinct from settings.avatar_data then
    perform public.spend('bytes', coalesce(octet_length(new_picture), 0));
    update public.group_settings set avatar_data = new_picture
    where conversation_id = p_conversation_id;
    perform public.record_group_event(
      p_conversation_id, 'avatar_changed',
      p_details => jsonb_build_object('removed', new_picture is null)
    );
  end if;
end $$;
grant execute on function public.update_group_info to authenticated;

create function public.set_group_permissions(
  p_conversation_id uuid,
  p_only_admins_send boolean, p_only_admins_edit_info boolean, p_join_approval_required boolean
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  earlier public.group_settings;
  changed public.group_settings;
begin
  perform public.begin_change(p_conversation_id, 'admin');
  select * into earlier from public.group_settings where conversation_id = p_conversation_id;
  update public.group_settings set
    only_admins_send = coalesce(p_only_admins_send, only_admins_send),
    only_admins_edit_info = coalesce(p_only_admins_edit_info, only_admins_edit_info),
    join_approval_required = coalesce(p_join_approval_required, join_approval_required)
  where conversation_id = p_conversation_id
  returning * into changed;

  if changed.only_admins_send <> earlier.only_admins_send then
    perform public.record_group_event(
      p_conversation_id, 'settings_changed',
      p_details => jsonb_build_object('only_admins_send', changed.only_admins_send)
    );
  elsif changed is distinct from earlier then
    perform public.record_group_event(p_conversation_id, 'settings_changed');
  end if;
end $$;
grant execute on function public.set_group_permissions to authenticated;

-- Members can still read the messages until they leave.
create function public.delete_group(p_conversation_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if public.role_in(p_conversation_id, public.my_id()) = 'owner' and exists (
    select from public.group_settings where conversation_id = p_conversation_id and deleted_at is not null
  ) then
    return; -- Deleted already.
  end if;
  perform public.begin_change(p_conversation_id, 'owner');
  update public.group_settings set deleted_at = now() where conversation_id = p_conversation_id;
  delete from public.group_join_requests where conversation_id = p_conversation_id;
  perform public.record_group_event(
    p_conversation_id, 'settings_changed', p_details => '{"deleted": true}'
  );
end $$;
grant execute on function public.delete_group to authenticated;

-- Anybody who knows an invite's token can join. It has 122 random bits, so it cannot be guessed.
create function public.new_invite_token() returns text
language sql volatile set search_path = '' as $$
  select translate(encode(uuid_send(gen_random_uuid()), 'base64'), '+/=', '-_')
$$;

create table public.group_invites (
  id uuid primary key default gen_random_uuid(),
  conversation_id uuid not null references public.conversations on delete cascade,
  token text not null unique default public.new_invite_token(),
  created_at timestamptz not null default now(),
  -- Null if the invite never expires.
  expires_at timestamptz,
  -- Null if any number of people can use the invite.
  max_uses integer check (max_uses > 0),
  uses integer not null default 0,
  requires_approval boolean not null,
  revoked_at timestamptz
);
create index group_invites_conversation_id on public.group_invites (conversation_id);
alter table public.group_invites enable row level security;

-- People who have used an invite. Each person counts only once. Otherwise, somebody could use up a link for
-- the others by repeatedly asking and cancelling, or joining and leaving.
create table public.group_invite_uses (
  invite_id uuid references public.group_invites on delete cascade,
  user_id uuid references public.profiles on delete cascade,
  primary key (invite_id, user_id)
);
create index group_invite_uses_user_id on public.group_invite_uses (user_id);
alter table public.group_invite_uses enable row level security;

-- People who have asked to join. The row is deleted when an admin answers.
create table public.group_join_requests (
  id uuid primary key default gen_random_uuid(),
  conversation_id uuid not null references public.conversations on delete cascade,
  user_id uuid not null references public.profiles on delete cascade,
  via text not null check (via in ('invite', 'community')),
  status text not null default 'pending' check (status = 'pending'),
  created_at timestamptz not null default now(),
  unique (conversation_id, user_id)
);
create index group_join_requests_user_id on public.group_join_requests (user_id);
alter table public.group_join_requests enable row level security;
grant select on public.group_join_requests to authenticated;
create policy "admins read" on public.group_join_requests for select to authenticated using (
  exists (
    select from public.conversation_members admin
    where admin.conversation_id = group_join_requests.conversation_id
      and admin.user_id = (select public.my_id()) and admin.left_at is null
      and admin.role in ('owner', 'admin')
  )
);

-- For admins who have the group's screen open. The event does not say what has changed.
create function public.announce_to_admins(p_conversation_id uuid) returns void
language sql set search_path = '' as $$
  select public.announce(array['group:' || p_conversation_id], 'group.event', '{}')
$$;

create function public.announce_join_request() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.spend('deliveries', public.count_members(new.conversation_id));
  perform public.announce_to_admins(new.conversation_id);
  return null;
end $$;
create trigger announce_join_request after insert on public.group_join_requests
  for each row execute function public.announce_join_request();

create policy "who asks to join one's groups" on public.profiles for select to authenticated
  using (exists (select from public.group_join_requests where user_id = profiles.id));

create function public.is_working(invite public.group_invites) returns boolean
language sql stable set search_path = '' as $$
  select (
    invite.revoked_at is not null or invite.expires_at <= now() or invite.uses >= invite.max_uses
  ) is not true
$$;

-- Returns a group's invites to admins, the newest first: all that work, and the latest ten that no longer do.
-- The list has to stay short, because admins can reset only links that they find in it.
create function public.list_group_invites(p_conversation_id uuid) returns setof public.group_invites
language sql stable security definer set search_path = '' as $$
  select * from public.group_invites invite
  where conversation_id = p_conversation_id
    and public.role_in(p_conversation_id, public.my_id()) in ('owner', 'admin')
    and (public.is_working(invite) or id in (
      select id from public.group_invites ended
      where conversation_id = p_conversation_id and not public.is_working(ended)
      order by coalesce(revoked_at, created_at) desc limit 10
    ))
  order by created_at desc
$$;
grant execute on function public.list_group_invites to authenticated;

create function public.create_group_invite(
  p_conversation_id uuid, p_expires_at timestamptz, p_max_uses integer, p_requires_approval boolean
) returns json
language plpgsql security definer set search_path = '' as $$
declare
  invite public.group_invites;
begin
  perform public.begin_change(p_conversation_id, 'admin');
  if (
    select count(*) from public.group_invites other
    where conversation_id = p_conversation_id and public.is_working(other)
  ) >= 100 then
    raise exception 'A group can have at most 100 invite links. Reset one first.';
  end if;
  insert into public.group_invites (conversation_id, expires_at, max_uses, requires_approval)
  values (p_conversation_id, p_expires_at, p_max_uses, p_requires_approval)
  returning * into invite;
  return to_json(invite);
end $$;
grant execute on function public.create_group_invite to authenticated;

create function public.revoke_group_invite(p_invite_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform public.begin_change(
    (select conversation_id from public.group_invites where id = p_invite_id), 'admin'
  );
  update public.group_invites set revoked_at = now()
  where id = p_invite_id and revoked_at is null;
end $$;
grant execute on function public.revoke_group_invite to authenticated;

-- When each person last opened invites, the latest time first. 30 times an hour are enough for people, but
-- too few for programs that guess tokens.
create table public.invite_attempts (
  user_id uuid primary key references public.profiles on delete cascade,
  latest timestamptz[] not null
);
alter table public.invite_attempts enable row level security;

create function public.may_try_invite() returns boolean
language plpgsql set search_path = '' as $$
declare
  me uuid := public.my_id();
begin
  if me is null then raise exception 'Not signed in' using errcode = '42501'; end if;
  insert into public.invite_attempts as attempts values (me, array[now()])
  on conflict (user_id) do update set latest = (now() || attempts.latest)[:30]
  where attempts.latest[30] is null or attempts.latest[30] <= now() - interval '1 hour';
  return found;
end $$;

create function public.needs_approval(invite public.group_invites) returns boolean
language sql stable set search_path = '' as $$
  select invite.requires_approval or join_approval_required
  from public.group_settings where conversation_id = invite.conversation_id
$$;

-- Returns what an invite does for the caller. "valid" means that they can join with it, or ask to join. An
-- invite that needs no approval is valid even if the caller's earlier request to join is still waiting.
create function public.judge_invite(invite public.group_invites) returns text
language plpgsql stable set search_path = '' as $$
begin
  return case
    when public.role_in(invite.conversation_id, public.my_id()) is not null then 'already_member'
    when exists (
      select from public.conversations conversation
      join public.group_settings settings on settings.conversation_id = conversation.id
      where conversation.id = invite.conversation_id and (has_ended or deleted_at is not null)
    ) then 'invalid'
    when exists (
      select from public.group_join_requests
      where conversation_id = invite.conversation_id and user_id = public.my_id()
    ) and (public.needs_approval(invite) or not public.is_working(invite)) then 'already_requested'
    when invite.revoked_at is not null then 'revoked'
    when invite.expires_at <= now() then 'expired'
    when invite.uses >= invite.max_uses then 'full'
    when public.count_members(invite.conversation_id) >= public.max_members() then 'group_full'
    else 'valid'
  end;
end $$;

-- Returns details of the group only to members, to people who have asked to join, and to people who can still
-- use the invite.
create function public.preview_group_invite(p_token public.sent_text) returns json
language plpgsql security definer set search_path = '' as $$
declare
  invite public.group_invites;
  verdict text;
begin
  if not public.may_try_invite() then return '{"status": "rate_limited"}'; end if;
  select * into invite from public.group_invites where token = p_token;
  if invite.id is null then return null; end if;

  verdict := public.judge_invite(invite);
  if verdict not in ('valid', 'already_member', 'already_requested') then
    return json_build_object('status', verdict);
  end if;
  return (
    select json_build_object(
      'status', 'valid', 'conversation_id', conversation.id, 'group_name', conversation.group_name,
      'description', settings.description, 'avatar_data', settings.avatar_data,
      'member_count', public.count_members(conversation.id),
      'requires_approval', public.needs_approval(invite),
      'is_member', verdict = 'already_member',
      'has_pending_request', verdict = 'already_requested'
    )
    from public.conversations conversation
    join public.group_settings settings on settings.conversation_id = conversation.id
    where conversation.id = invite.conversation_id
  );
end $$;
grant execute on function public.preview_group_invite to authenticated;

create function public.join_group_via_invite(p_token public.sent_text) returns json
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  invite public.group_invites;
  status text;
begin
  if not public.may_try_invite() then return '{"status": "rate_limited"}'; end if;
  -- People who join at the same moment have to take turns. Otherwise, two could get the last place.
  perform from public.conversations where id = (
    select conversation_id from public.group_invites where token = p_token
  ) for no key update;
  select * into invite from public.group_invites where token = p_token;
  if invite.id is null then return null; end if;

  status := public.judge_invite(invite);
  if status = 'valid' then
    insert into public.group_invite_uses values (invite.id, me) on conflict do nothing;
    if found then update public.group_invites set uses = uses + 1 where id = invite.id; end if;
    if public.needs_approval(invite) then
      insert into public.group_join_requests (conversation_id, user_id, via)
      values (invite.conversation_id, me, 'invite');
      status := 'requested';
    else
      perform public.admit(invite.conversation_id, array[me], 'joined', '{"via": "invite"}');
      status := 'joined';
    end if;
  end if;

  return json_build_object(
    'status', status,
    'conversation_id',
    case when status in ('joined', 'already_member') then invite.conversation_id end,
    'request_id', (
      select id from public.group_join_requests
      where conversation_id = invite.conversation_id and user_id = me
    )
  );
end $$;
grant execute on function public.join_group_via_invite to authenticated;

-- Deletes and returns a request to join, for an admin who answers it.
create function public.take_join_request(p_request_id uuid) returns public.group_join_requests
language plpgsql set search_path = '' as $$
declare
  request public.group_join_requests;
begin
  select * into request from public.group_join_requests where id = p_request_id;
  if request.id is not null then
    perform public.begin_change(request.conversation_id, 'admin');
    delete from public.group_join_requests where id = p_request_id returning * into request;
  end if;
  if request.id is null then raise exception 'This request is no longer waiting.'; end if;
  return request;
end $$;

create function public.approve_group_join_request(p_request_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  request public.group_join_requests := public.take_join_request(p_request_id);
begin
  perform public.admit(
    request.conversation_id, array[request.user_id], 'added', '{"via": "request"}'
  );
end $$;
grant execute on function public.approve_group_join_request to authenticated;

create function public.deny_group_join_request(p_request_id uuid) returns void
language sql security definer set search_path = '' as $$
  select public.announce_to_admins(conversation_id) from public.take_join_request(p_request_id)
$$;
grant execute on function public.deny_group_join_request to authenticated;

create function public.cancel_group_join_request(p_request_id uuid) returns void
language sql security definer set search_path = '' as $$
  delete from public.group_join_requests where id = p_request_id and user_id = public.my_id()
$$;
grant execute on function public.cancel_group_join_request to authenticated;
