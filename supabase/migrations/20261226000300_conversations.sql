-- Conversations, their members, and who has blocked whom.

create table public.blocks (
  user_id uuid not null default public.my_id() references public.profiles on delete cascade,
  blocked_user_id uuid not null references public.profiles on delete cascade,
  primary key (user_id, blocked_user_id)
);
create index blocks_blocked_user_id on public.blocks (blocked_user_id);
alter table public.blocks enable row level security;
grant select, insert (blocked_user_id), delete on public.blocks to authenticated;
create policy "own blocks" on public.blocks to authenticated
  using (user_id = (select public.my_id()));

-- Whether the caller may contact all of these people: each has an account and has not blocked the caller.
-- Refusals do not say which of the two is missing, so that nobody finds out that they are blocked.
create function public.may_reach(p_user_ids uuid[]) returns boolean
language sql stable set search_path = '' as $$
  select public.my_id() is not null
    and (select count(*) from public.profiles where id = any (p_user_ids)) = cardinality(p_user_ids)
    and not exists (
      select from public.blocks
      where user_id = any (p_user_ids) and blocked_user_id = public.my_id()
    )
$$;

-- Whether one of the two has blocked the other.
create function public.block_between(p_one uuid, p_other uuid) returns boolean
language sql stable set search_path = '' as $$
  select exists (
    select from public.blocks
    where (user_id, blocked_user_id) in ((p_one, p_other), (p_other, p_one))
  )
$$;

create table public.conversations (
  id uuid primary key default gen_random_uuid(),
  conversation_type text not null check (conversation_type in ('direct', 'group')),
  group_name text check (char_length(group_name) <= 64 and public.is_name(group_name)),
  -- Both people of a direct chat. Unique, so that two people never have more than one chat.
  direct_pair uuid[] unique check ((direct_pair is null) = (conversation_type = 'group')),
  created_at timestamptz not null default now(),
  -- When something was last written, or the members or the group last changed.
  updated_at timestamptz not null default now(),
  -- After how many seconds new messages disappear, 0 for never. The latest notice about it sets this, but
  -- people who join later cannot read that notice.
  timer_seconds integer not null default 0,
  -- True when all members have left. The conversation is then deleted.
  has_ended boolean not null default false
);
create index conversations_ended on public.conversations (id) where has_ended;

create table public.conversation_members (
  conversation_id uuid not null references public.conversations on delete cascade,
  user_id uuid not null references public.profiles on delete cascade,
  role text not null default 'member' check (role in ('owner', 'admin', 'member')),
  -- Whether this person has opened the chat or written there. Being a member is not enough, because anybody
  -- can start a chat with them.
  has_taken_part boolean not null default false,
  joined_at timestamptz not null,
  -- The row is kept when a member leaves, and used again when they come back.
  left_at timestamptz,
  last_delivered_at timestamptz not null,
  last_read_at timestamptz not null,
  primary key (conversation_id, user_id)
);
create index conversation_members_user_id on public.conversation_members (user_id);

-- Each time from joining until leaving. A person can have several, and may read what was written in them.
create table public.conversation_stays (
  user_id uuid not null references public.profiles on delete cascade,
  conversation_id uuid not null references public.conversations on delete cascade,
  joined_at timestamptz not null,
  left_at timestamptz,
  primary key (user_id, conversation_id, joined_at)
);
create index conversation_stays_conversation_id on public.conversation_stays (conversation_id);

-- Whether only admins may write in a group. The migration for groups adds the other settings that admins
-- choose.
create table public.group_settings (
  conversation_id uuid primary key references public.conversations on delete cascade,
  only_admins_send boolean not null default false,
  -- When the group was deleted. Since then, members can only read.
  deleted_at timestamptz
);

-- The caller's chats. Each policy that needs them reads them once per query. Policies use "in" where the
-- query names the conversation, and an array where an index has to find the rows by conversation.
create function public.my_conversation_ids() returns setof uuid
language plpgsql stable security definer set search_path = '' as $$
begin
  return query select conversation_id from public.conversation_members
  where user_id = public.my_id() and left_at is null;
end $$;
grant execute on function public.my_conversation_ids to authenticated;

alter table public.conversations enable row level security;
grant select on public.conversations to authenticated;
create policy "members read" on public.conversations for select to authenticated
  using (id = any (array(select public.my_conversation_ids())));

alter table public.conversation_members enable row level security;
grant select on public.conversation_members to authenticated;
-- Members do not see people who left before they joined. Otherwise, anybody with an invite link could join
-- for a moment and find out who was there before.
create policy "members read" on public.conversation_members for select to authenticated using (
  conversation_id in (select public.my_conversation_ids()) and (
    left_at is null or exists (
      select from public.conversation_stays stay
      where stay.conversation_id = conversation_members.conversation_id
        and stay.joined_at < conversation_members.left_at
    )
  )
);

create policy "people in one's conversations" on public.profiles for select to authenticated
  using (exists (select from public.conversation_members where user_id = profiles.id));

alter table public.conversation_stays enable row level security;
grant select on public.conversation_stays to authenticated;
create policy "own stays" on public.conversation_stays for select to authenticated
  using (user_id = (select public.my_id()));

alter table public.group_settings enable row level security;
grant select on public.group_settings to authenticated;
create policy "members read" on public.group_settings for select to authenticated
  using (conversation_id in (select public.my_conversation_ids()));

-- Returns a time for something new in a conversation, later than all earlier ones. The conversation stays
-- locked until the transaction ends, so that times increase in the order in which others see the changes.
create function public.next_moment(p_conversation_id uuid) returns timestamptz
language plpgsql set search_path = '' as $$
declare
  moment timestamptz;
begin
  update public.conversations
  set updated_at = greatest(clock_timestamp(), updated_at + interval '1 microsecond')
  where id = p_conversation_id
  returning updated_at into moment;
  return moment;
end $$;

create function public.count_members(p_conversation_id uuid) returns integer
language sql stable set search_path = '' as $$
  select count(*)::integer from public.conversation_members
  where conversation_id = p_conversation_id and left_at is null
$$;

-- For groups and for communities.
create function public.max_members() returns integer
language sql immutable set search_path = '' return 256;

-- How many people each person can add to chats and groups.
insert into public.limits values ('memberships', 3000, '1 hour');

create function public.add_members(p_conversation_id uuid, p_user_ids uuid[]) returns void
language plpgsql set search_path = '' as $$
declare
  moment timestamptz := public.next_moment(p_conversation_id);
begin
  with added as (
    insert into public.conversation_members as member
      (conversation_id, user_id, joined_at, last_delivered_at, last_read_at)
    select p_conversation_id, id, moment, moment, moment from unnest(p_user_ids) id
    on conflict (conversation_id, user_id) do update
    set joined_at = moment, left_at = null, last_delivered_at = moment, last_read_at = moment
    where member.left_at is not null
    returning user_id
  )
  insert into public.conversation_stays (user_id, conversation_id, joined_at)
  select user_id, p_conversation_id, moment from added;

  if public.count_members(p_conversation_id) > public.max_members() then
    raise exception 'A group can have at most 256 people.';
  end if;
  perform public.spend('memberships', cardinality(p_user_ids));
  perform public.announce(array['conversation:' || p_conversation_id], 'members.changed', '{}');
end $$;

create function public.remove_member(p_conversation_id uuid, p_user_id uuid) returns void
language plpgsql set search_path = '' as $$
declare
  moment timestamptz := public.next_moment(p_conversation_id);
begin
  update public.conversation_stays set left_at = moment
  where conversation_id = p_conversation_id and user_id = p_user_id and left_at is null;
  update public.conversation_members set left_at = moment, role = 'member'
  where conversation_id = p_conversation_id and user_id = p_user_id and left_at is null;
  perform public.announce(array['user:' || p_user_id], 'chats.changed', '{}');
end $$;

-- Also fails for people who have left.
create function public.require_member(p_conversation_id uuid) returns void
language plpgsql stable set search_path = '' as $$
begin
  if p_conversation_id in (select public.my_conversation_ids()) then return; end if;
  raise exception 'You are not a member of this conversation.' using errcode = '42501';
end $$;

create function public.create_direct_conversation(p_other_user_id uuid) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  pair uuid[] := array[least(me, p_other_user_id), greatest(me, p_other_user_id)];
  conversation uuid;
begin
  if me is null then raise exception 'Not signed in' using errcode = '42501'; end if;
  if p_other_user_id = me then raise exception 'You cannot start a chat with yourself.'; end if;
  if not public.may_reach(array[p_other_user_id]) then
    raise exception 'You cannot start a chat with this person.';
  end if;

  insert into public.conversations (conversation_type, direct_pair) values ('direct', pair)
  on conflict (direct_pair) do nothing returning id into conversation;
  if conversation is null then
    select id into conversation from public.conversations where direct_pair = pair;
  else
    perform public.add_members(conversation, pair);
  end if;
  update public.conversation_members set has_taken_part = true
  where conversation_id = conversation and user_id = me and not has_taken_part;
  return conversation;
end $$;
grant execute on function public.create_direct_conversation to authenticated;

-- Runs when somebody leaves or their account is deleted. A conversation without members ends.
create function public.settle_conversation() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.conversations where id = old.conversation_id for no key update;
  if not found then return null; end if; -- The conversation is being deleted.
  if public.count_members(old.conversation_id) = 0 then
    update public.conversations set has_ended = true where id = old.conversation_id;
  else
    perform public.announce(array['conversation:' || old.conversation_id], 'members.changed', '{}');
  end if;
  return null;
end $$;
create trigger settle_after_leaving after update of left_at on public.conversation_members
  for each row when (new.left_at is not null) execute function public.settle_conversation();
create trigger settle_after_deletion after delete on public.conversation_members
  for each row execute function public.settle_conversation();
-- Each run deletes only some of the messages, because a conversation can have more than one statement can
-- delete before its timeout. After a timeout, all messages of the statement would be back.
create function public.remove_ended_conversations() returns void
language plpgsql set search_path = '' as $$
begin
  delete from public.messages where id = any (array(
    select message.id
    from public.conversations join public.messages message on conversation_id = conversations.id
    where has_ended limit 5000
  ));
  delete from public.conversations
  where has_ended and not exists (select from public.messages where conversation_id = conversations.id);
end $$;
select cron.schedule(
  'ended conversations', '* * * * *', 'select public.remove_ended_conversations()'
);
