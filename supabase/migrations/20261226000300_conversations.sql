-- Conversations, who is in them, and who wants nothing to do with whom.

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

-- Whether the asking person can turn to all of these: each has an account and has not blocked them.
-- Refusals do not say which of the two it is, so that nobody learns of a block.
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
  -- Both people of a direct chat, so that two never have more than one.
  direct_pair uuid[] unique check ((direct_pair is null) = (conversation_type = 'group')),
  created_at timestamptz not null default now(),
  -- The latest moment at which something was written or somebody came or went.
  updated_at timestamptz not null default now(),
  -- As the latest notice has set it: who comes later cannot read that one.
  timer_seconds integer not null default 0,
  -- Nobody is there any more.
  has_ended boolean not null default false
);
create index conversations_ended on public.conversations (id) where has_ended;

create table public.conversation_members (
  conversation_id uuid not null references public.conversations on delete cascade,
  user_id uuid not null references public.profiles on delete cascade,
  role text not null default 'member' check (role in ('owner', 'admin', 'member')),
  -- Whether they have opened the chat themselves or written there: anybody can open one with them.
  has_taken_part boolean not null default false,
  joined_at timestamptz not null,
  -- Who left keeps the row, and gets it back on joining again.
  left_at timestamptz,
  last_delivered_at timestamptz not null,
  last_read_at timestamptz not null,
  primary key (conversation_id, user_id)
);
create index conversation_members_user_id on public.conversation_members (user_id);

-- When each person was a member, once or several times: what was written then is theirs to read.
create table public.conversation_stays (
  user_id uuid not null references public.profiles on delete cascade,
  conversation_id uuid not null references public.conversations on delete cascade,
  joined_at timestamptz not null,
  left_at timestamptz,
  primary key (user_id, conversation_id, joined_at)
);
create index conversation_stays_conversation_id on public.conversation_stays (conversation_id);

-- Who may write into a group. What else its admins choose is added where groups are changed.
create table public.group_settings (
  conversation_id uuid primary key references public.conversations on delete cascade,
  only_admins_send boolean not null default false,
  -- From then on members only read.
  deleted_at timestamptz
);

-- The asking person's chats, read once per query by every policy that needs them: with "in" where
-- the query names the conversation, as an array where an index has to find the rows by it.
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
-- Whoever has an invite link is a member in a moment: they do not learn who was there before them.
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

-- The next moment of a conversation, later than all before it. Who asks has the conversation to
-- themselves until the transaction ends, so times rise in the order in which others see them.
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

-- Of a group, and of a community.
create function public.max_members() returns integer
language sql immutable set search_path = '' return 256;

-- People whom somebody brings into chats and groups.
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

-- Everything in a conversation is for those who are in it now.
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

-- However somebody has gone, by leaving or with their account: a conversation ends with its last
-- person.
create function public.settle_conversation() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.conversations where id = old.conversation_id for no key update;
  if not found then return null; end if; -- Is being deleted.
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
-- A conversation can have more messages than one statement can delete in its time. What a statement that is
-- cut off has deleted comes back, so each run deletes only some of them.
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
