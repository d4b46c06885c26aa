-- Communities: groups under one announcements chat. The members of that chat are the members of the
-- community, with the same roles, so there is no second list that could get out of step.
--
-- A change to both a group and its community locks the group first. In different orders, two changes could
-- wait for each other.

create table public.communities (
  id uuid primary key default gen_random_uuid(),
  announcements_id uuid not null unique references public.conversations on delete cascade,
  name text not null check (char_length(name) <= 48 and public.is_name(name)),
  description text check (char_length(description) <= 1024),
  avatar_data text check (public.is_picture(avatar_data))
);
alter table public.communities enable row level security;

alter table public.community_groups
  add foreign key (community_id) references public.communities on delete cascade,
  add linked_at timestamptz not null default now();
create index community_groups_community_id on public.community_groups (community_id);

-- The current user's role, or null if they are not in the community.
create function public.role_in_community(p_community_id uuid) returns text
language sql stable set search_path = '' as $$
  select public.role_in(announcements_id, public.my_id()) from public.communities
  where id = p_community_id
$$;

-- Does for a community what begin_change does for a group. Returns the id of the announcements chat.
create function public.begin_community_change(p_community_id uuid, p_role text) returns uuid
language plpgsql set search_path = '' as $$
declare
  announcements uuid := (select announcements_id from public.communities where id = p_community_id);
  my_role text;
begin
  perform from public.conversations where id = announcements for no key update;
  my_role := public.role_in_community(p_community_id);
  if my_role is null then
    raise exception 'You are not a member of this community.' using errcode = '42501';
  elsif p_role = 'owner' and my_role <> 'owner' then
    raise exception 'Only the owner of the community can do this.' using errcode = '42501';
  elsif p_role = 'admin' and my_role = 'member' then
    raise exception 'Only admins of the community can do this.' using errcode = '42501';
  end if;
  return announcements;
end $$;

-- A community as the current user sees it.
create type public.community_summary as (
  id uuid, name text, description text, avatar_data text, announcements_conversation_id uuid,
  member_count integer, group_count integer, my_role text
);

-- The community's chats that can still be joined, including the announcements chat.
create function public.groups_of_community(p_community_id uuid) returns setof public.community_groups
language sql stable set search_path = '' as $$
  select link.* from public.community_groups link
  join public.conversations conversation on conversation.id = link.conversation_id
  where link.community_id = p_community_id and not conversation.has_ended
$$;

create function public.get_community_details(p_community_id uuid)
returns setof public.community_summary
language sql stable security definer set search_path = '' as $$
  select
    id, name, description, avatar_data, announcements_id, public.count_members(announcements_id),
    (select count(*)::integer from public.groups_of_community(id) where not is_announcements),
    my_role
  from public.communities, public.role_in_community(p_community_id) my_role
  where id = p_community_id and my_role is not null
$$;
grant execute on function public.get_community_details to authenticated;

create function public.my_communities() returns setof public.community_summary
language sql stable security definer set search_path = '' as $$
  select summary.* from public.communities community, public.get_community_details(community.id) summary
  where community.announcements_id = any (array(select public.my_conversation_ids()))
  order by lower(summary.name), summary.id
$$;
grant execute on function public.my_communities to authenticated;

-- Whether an admin has removed the person from the group since they last joined it.
create function public.was_removed(p_conversation_id uuid, p_user_id uuid) returns boolean
language sql stable set search_path = '' as $$
  select exists (
    select from public.conversation_members member
    join public.group_events event
      on event.conversation_id = member.conversation_id and event.target_id = member.user_id
    where member.conversation_id = p_conversation_id and member.user_id = p_user_id
      and event.event_type = 'removed' and event.created_at > member.joined_at
  )
$$;

-- People who were removed from a group must ask to join it. Otherwise they would be back with one tap. A
-- request counts as pending only while joining needs approval.
create function public.get_community_groups(p_community_id uuid)
returns table (
  conversation_id uuid, group_name text, description text, avatar_data text, member_count integer,
  is_announcements boolean, is_member boolean, join_approval_required boolean,
  has_pending_request boolean
)
language sql stable security definer set search_path = '' as $$
  select
    conversation.id, conversation.group_name, settings.description, settings.avatar_data,
    public.count_members(conversation.id), link.is_announcements,
    public.role_in(conversation.id, me) is not null,
    needs_approval,
    needs_approval and exists (
      select from public.group_join_requests request
      where request.conversation_id = conversation.id and request.user_id = me
    )
  from public.my_id() me, public.groups_of_community(p_community_id) link
  join public.conversations conversation on conversation.id = link.conversation_id
  join public.group_settings settings on settings.conversation_id = conversation.id
  cross join lateral (
    select settings.join_approval_required or public.was_removed(conversation.id, me) needs_approval
  ) rule
  where public.role_in_community(p_community_id) is not null
  order by link.linked_at
$$;
grant execute on function public.get_community_groups to authenticated;

create function public.list_community_members(p_community_id uuid) returns json
language plpgsql security definer set search_path = '' as $$
declare
  announcements uuid := public.begin_community_change(p_community_id, 'admin');
begin
  return (
    select json_agg(person) from (
      select user_id, username, display_name, role, joined_at
      from public.conversation_members join public.profiles on id = user_id
      where conversation_id = announcements and left_at is null
      order by array_position(array['owner', 'admin'], role), lower(display_name)
    ) person
  );
end $$;
grant execute on function public.list_community_members to authenticated;

create trigger use_id_once after insert or delete on public.communities
  for each row execute function public.use_id_once();

create function public.create_community(
  p_name public.sent_text, p_description public.sent_text, p_id uuid default gen_random_uuid()
) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  announcements uuid;
  about text := nullif(trim(p_description), '');
begin
  announcements := public.create_group_conversation(p_name, '{}');
  update public.group_settings set only_admins_send = true, description = left(about, 512)
  where conversation_id = announcements;
  insert into public.communities (id, announcements_id, name, description)
  values (p_id, announcements, public.valid_group_name(p_name), about);
  insert into public.community_groups values (announcements, p_id, true);
  return p_id;
exception when unique_violation then
  -- A repeated request. The exception has undone the second announcements chat.
  perform public.begin_community_change(p_id, 'owner');
  return p_id;
end $$;
grant execute on function public.create_community to authenticated;

-- Arguments that are null change nothing. The announcements chat gets the same changes, because invites show
-- that chat.
create function public.update_community(
  p_community_id uuid, p_name public.sent_text, p_description public.sent_text,
  p_avatar_data public.sent_text, p_clear_avatar boolean
) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform public.update_group_info(
    public.begin_community_change(p_community_id, 'admin'),
    p_name, left(p_description, 512), p_avatar_data, p_clear_avatar
  );
  update public.communities set
    name = coalesce(trim(p_name), name),
    description = nullif(trim(coalesce(p_description, description)), ''),
    avatar_data = case when p_clear_avatar then null else coalesce(p_avatar_data, avatar_data) end
  where id = p_community_id;
end $$;
grant execute on function public.update_community to authenticated;

-- The community's groups continue to exist.
create function public.delete_community(p_community_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  announcements uuid;
begin
  if public.is_gone('public.communities', p_community_id) then return; end if;
  announcements := public.begin_community_change(p_community_id, 'owner');
  delete from public.communities where id = p_community_id;
  perform public.delete_group(announcements);
end $$;
grant execute on function public.delete_community to authenticated;

-- Whether the person is in the conversation, has left it or was removed from it.
create function public.has_been_in(p_conversation_id uuid, p_user_id uuid) returns boolean
language sql stable set search_path = '' as $$
  select exists (
    select from public.conversation_members
    where conversation_id = p_conversation_id and user_id = p_user_id
  )
$$;

create function public.link_group_to_community(p_community_id uuid, p_conversation_id uuid)
returns void
language plpgsql security definer set search_path = '' as $$
declare
  announcements uuid;
  newcomers uuid[];
begin
  perform public.begin_change(p_conversation_id, 'admin');
  announcements := public.begin_community_change(p_community_id, 'admin');
  insert into public.community_groups values (p_conversation_id, p_community_id)
  on conflict do nothing;
  if not found and not exists (
    select from public.community_groups
    where conversation_id = p_conversation_id and community_id = p_community_id
  ) then
    raise exception 'This group already belongs to a community.';
  end if;

  -- Skips members who have blocked the caller, because the caller can write to everybody there.
  newcomers := array(
    select user_id from public.conversation_members
    where conversation_id = p_conversation_id and left_at is null
      and public.may_reach(array[user_id]) and not public.has_been_in(announcements, user_id)
  );
  if cardinality(newcomers) = 0 then return; end if;
  if public.count_members(announcements) + cardinality(newcomers) > public.max_members() then
    raise exception 'The members of this group don’t fit: a community has at most 256 people.';
  end if;
  perform public.admit(announcements, newcomers, 'joined', '{"via": "community"}');
end $$;
grant execute on function public.link_group_to_community to authenticated;

create function public.unlink_group_from_community(p_community_id uuid, p_conversation_id uuid)
returns void
language plpgsql security definer set search_path = '' as $$
begin
  if public.begin_community_change(p_community_id, 'admin') = p_conversation_id then
    raise exception 'This isn’t possible in the announcements chat of a community.';
  end if;
  delete from public.community_groups
  where community_id = p_community_id and conversation_id = p_conversation_id;
end $$;
grant execute on function public.unlink_group_from_community to authenticated;

create function public.create_community_group(
  p_community_id uuid, p_name public.sent_text, p_description public.sent_text,
  p_id uuid default gen_random_uuid()
) returns uuid
language plpgsql security definer set search_path = '' as $$
begin
  -- In a repeated request, the group exists already. Lock it before the community, as people who join it do.
  -- In another order, each could wait for the other.
  perform from public.conversations where id = p_id for no key update;
  perform public.begin_community_change(p_community_id, 'admin');
  perform public.create_group_conversation(p_name, '{}', p_id);
  update public.group_settings set description = nullif(trim(p_description), '')
  where conversation_id = p_id;
  insert into public.community_groups values (p_id, p_community_id)
  on conflict (conversation_id) do nothing;
  return p_id;
end $$;
grant execute on function public.create_community_group to authenticated;

-- Returns null to people outside the community, and for a group that is not in it.
create function public.join_community_group(p_community_id uuid, p_conversation_id uuid) returns text
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  listed record;
  status text;
begin
  perform from public.conversations where id = p_conversation_id for no key update;
  select * into listed from public.get_community_groups(p_community_id)
  where conversation_id = p_conversation_id;
  if not found then return null; end if;

  status := case
    when listed.is_member then 'already_member'
    when listed.has_pending_request then 'already_requested'
    when listed.member_count >= public.max_members() then 'group_full'
    when listed.join_approval_required then 'requested'
    else 'joined'
  end;
  if status = 'joined' then
    -- Each join is announced to all members, and no other limit stops people from leaving and joining again.
    perform public.spend('deliveries', listed.member_count);
    perform public.admit(p_conversation_id, array[me], 'joined', '{"via": "community"}');
  elsif status = 'requested' then
    insert into public.group_join_requests (conversation_id, user_id, via)
    values (p_conversation_id, me, 'community');
  end if;
  return status;
end $$;
grant execute on function public.join_community_group to authenticated;

-- People who join one of the community's groups also join the community while it has room, unless they left
-- it or were removed from it.
create function public.bring_into_community() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  announcements uuid;
begin
  select announcements_id into announcements
  from public.community_groups link join public.communities on id = link.community_id
  where link.conversation_id = new.conversation_id and not link.is_announcements;
  if not found then return null; end if;

  perform from public.conversations where id = announcements and not has_ended for no key update;
  -- The community can have been deleted while this waited for the lock.
  if found and exists (select from public.communities where announcements_id = announcements)
    and not public.has_been_in(announcements, new.user_id)
    and public.count_members(announcements) < public.max_members()
  then
    perform public.admit(announcements, array[new.user_id], 'joined', '{"via": "community"}');
  end if;
  return null;
end $$;
create trigger bring_into_community after insert on public.conversation_stays
  for each row execute function public.bring_into_community();

create function public.set_community_member_role(
  p_community_id uuid, p_user_id uuid, p_role public.sent_text
) returns void
language sql security definer set search_path = '' as $$
  select public.set_group_member_role(
    public.begin_community_change(p_community_id, case p_role when 'admin' then 'admin' else 'owner' end),
    p_user_id, p_role
  )
$$;
grant execute on function public.set_community_member_role to authenticated;

create function public.remove_community_member(p_community_id uuid, p_user_id uuid) returns void
language sql security definer set search_path = '' as $$
  select public.remove_group_member(public.begin_community_change(p_community_id, 'admin'), p_user_id)
$$;
grant execute on function public.remove_community_member to authenticated;

create function public.leave_community(p_community_id uuid) returns void
language sql security definer set search_path = '' as $$
  select public.leave_group(announcements_id) from public.communities where id = p_community_id
$$;
grant execute on function public.leave_community to authenticated;

-- Rules that only communities have: the owner can't leave, and only the owner can remove admins. A trigger
-- checks them, because the procedures for groups also work on the announcements chat.
create function public.guard_community_admins() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  community uuid := (select id from public.communities where announcements_id = old.conversation_id);
begin
  if community is null then return new; end if;
  if old.role = 'owner' then
    raise exception 'The owner can’t leave the community. Transfer ownership, or delete the community.'
      using errcode = '42501';
  elsif old.user_id <> public.my_id() then
    perform public.begin_community_change(community, 'owner');
  end if;
  return new;
end $$;
create trigger guard_community_admins before update of left_at on public.conversation_members
  for each row when (old.role <> 'member' and new.left_at is not null)
  execute function public.guard_community_admins();

create function public.guard_community_chats() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.communities where announcements_id = new.conversation_id) then
    raise exception 'This isn’t possible in the announcements chat of a community.'
      using errcode = '42501';
  end if;
  if new.deleted_at is not null then
    delete from public.community_groups where conversation_id = new.conversation_id;
  end if;
  return new;
end $$;
create trigger guard_community_chats before update on public.group_settings
  for each row
  when (new.deleted_at is not null or not (new.only_admins_send and new.only_admins_edit_info))
  execute function public.guard_community_chats();

-- The community follows when its announcements chat gets another name, description or photo.
create function public.follow_announcements() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.communities community set
    name = left(conversation.group_name, 48),
    description = case new.event_type
      when 'description_changed' then settings.description else community.description
    end,
    avatar_data = settings.avatar_data
  from public.conversations conversation
  join public.group_settings settings on settings.conversation_id = conversation.id
  where community.announcements_id = new.conversation_id and conversation.id = new.conversation_id;
  return null;
end $$;
create trigger follow_announcements after insert on public.group_events
  for each row when (new.event_type in ('renamed', 'description_changed', 'avatar_changed'))
  execute function public.follow_announcements();
