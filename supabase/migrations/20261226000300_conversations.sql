-- Conversations, their members and their messages. The server sees who writes to whom and when;
-- what is written is an envelope that only the members' devices can open.

create table public.conversations (
  id uuid primary key default gen_random_uuid(),
  conversation_type text not null check (conversation_type in ('direct', 'group')),
  group_name text check (char_length(group_name) between 1 and 64),
  -- Both people of a direct chat, so that two never have more than one.
  direct_pair uuid[] unique check ((direct_pair is null) = (conversation_type = 'group')),
  created_at timestamptz not null default now(),
  -- The time of the latest message; see the trigger on messages.
  updated_at timestamptz not null default now()
);

create table public.conversation_members (
  conversation_id uuid not null references public.conversations on delete cascade,
  user_id uuid not null references public.profiles on delete cascade,
  role text not null default 'member' check (role in ('owner', 'admin', 'member')),
  joined_at timestamptz not null default now(),
  -- Who left keeps the row, and gets it back on joining again.
  left_at timestamptz,
  last_delivered_at timestamptz,
  last_read_at timestamptz,
  primary key (conversation_id, user_id)
);
create index conversation_members_user_id on public.conversation_members (user_id);

-- The asking person's chats: read once per query by every policy that needs them.
create function public.my_conversation_ids() returns setof uuid
language sql stable security definer set search_path = '' as $$
  select conversation_id from public.conversation_members
  where user_id = public.my_id() and left_at is null
$$;
grant execute on function public.my_conversation_ids to authenticated;

alter table public.conversations enable row level security;
grant select on public.conversations to authenticated;
create policy "members read" on public.conversations for select to authenticated
  using (id in (select public.my_conversation_ids()));

alter table public.conversation_members enable row level security;
grant select on public.conversation_members to authenticated;
create policy "members read" on public.conversation_members for select to authenticated
  using (conversation_id in (select public.my_conversation_ids()));

create table public.messages (
  id uuid primary key,
  conversation_id uuid not null references public.conversations on delete cascade,
  sender_device_id uuid not null references public.devices on delete cascade,
  sender_user_id uuid not null references public.profiles on delete cascade,
  ciphertext text not null,
  message_type text not null
    check (message_type in ('text', 'media', 'reaction', 'system', 'control')),
  media_id uuid,
  -- The answered message may be gone already.
  reply_to_message_id uuid,
  created_at timestamptz not null,
  expires_at timestamptz,
  deleted_at timestamptz
);
create index messages_by_time on public.messages (conversation_id, created_at desc);

alter table public.messages enable row level security;
grant select, insert (
  id, conversation_id, sender_device_id, sender_user_id, ciphertext, message_type, media_id,
  reply_to_message_id, expires_at
) on public.messages to authenticated;
create policy "members read what has not expired" on public.messages for select to authenticated
  using (
    conversation_id in (select public.my_conversation_ids())
    and (expires_at is null or expires_at > now())
  );
create policy "members send from their own devices" on public.messages for insert to authenticated
  with check (
    conversation_id in (select public.my_conversation_ids())
    and sender_user_id = (select public.my_id())
    and sender_device_id in (select public.my_device_ids())
  );

-- Devices catch up with "everything after the newest that I have", so a message that can be read
-- later must have a later time. The lock on the conversation makes its messages take turns.
create function public.set_message_time() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.conversations
  set updated_at = greatest(clock_timestamp(), updated_at + interval '1 microsecond')
  where id = new.conversation_id
  returning updated_at into new.created_at;
  return new;
end $$;
create trigger set_message_time before insert on public.messages
  for each row execute function public.set_message_time();

create function public.create_direct_conversation(p_other_user_id uuid) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  pair uuid[] := array[least(me, p_other_user_id), greatest(me, p_other_user_id)];
  conversation uuid;
begin
  if me is null then raise exception 'Not signed in' using errcode = '42501'; end if;
  if p_other_user_id = me then raise exception 'You cannot start a chat with yourself.'; end if;
  if not exists (select from public.profiles where id = p_other_user_id) then
    raise exception 'This account does not exist any more.';
  end if;

  insert into public.conversations (conversation_type, direct_pair) values ('direct', pair)
  on conflict (direct_pair) do nothing returning id into conversation;
  if conversation is null then
    select id into conversation from public.conversations where direct_pair = pair;
  end if;
  insert into public.conversation_members (conversation_id, user_id)
  select conversation, unnest(pair)
  on conflict (conversation_id, user_id) do update set left_at = null
    where excluded.user_id = me;
  return conversation;
end $$;
grant execute on function public.create_direct_conversation to authenticated;

-- The devices that a message to this conversation is encrypted for.
create function public.get_conversation_devices(p_conversation_id uuid)
returns table (device_id uuid, user_id uuid, identity_public_key text)
language plpgsql stable security definer set search_path = '' as $$
begin
  if p_conversation_id not in (select public.my_conversation_ids()) then
    raise exception 'You are not a member of this conversation.' using errcode = '42501';
  end if;
  return query
  select device.id, device.user_id, device.identity_public_key
  from public.conversation_members member join public.devices device on device.user_id = member.user_id
  where member.conversation_id = p_conversation_id and member.left_at is null
    and device.revoked_at is null;
end $$;
grant execute on function public.get_conversation_devices to authenticated;
