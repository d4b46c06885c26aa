-- Bots. A bot is an ordinary account whose devices are programs, so the server has neither its private keys
-- nor the text of its messages. The table here only stores who owns a bot and how it presents itself. The
-- function bot-admin creates and deletes bots.

create function public.is_bot_address(p_address text) returns boolean
language sql immutable set search_path = '' as $$
  select char_length(p_address) <= 512
    and p_address ~ '^https://([a-z0-9-]+\.)+[a-z]{2,63}(:[0-9]{2,5})?(/\S*)?$'
$$;
grant execute on function public.is_bot_address to authenticated;

create function public.are_bot_commands(p_commands jsonb) returns boolean
language sql immutable set search_path = '' as $$
  select case when jsonb_typeof(p_commands) <> 'array' then false else (
    select count(*) <= 50 and count(*) = count(distinct entry ->> 'command') filter (
      where entry ->> 'command' ~ '^[a-z0-9_]{1,32}$'
        and char_length(entry ->> 'description') <= 128
        and entry = jsonb_build_object(
          'command', entry ->> 'command', 'description', entry ->> 'description'
        )
    )
    from jsonb_array_elements(p_commands) entry
  ) end
$$;
grant execute on function public.are_bot_commands to authenticated;

create table public.bots (
  user_id uuid primary key references public.profiles on delete cascade,
  owner_id uuid not null references public.profiles on delete cascade,
  name text not null check (char_length(name) <= 64 and public.is_name(name)),
  description text check (char_length(description) <= 512),
  commands jsonb not null default '[]' check (public.are_bot_commands(commands)),
  mini_app_url text check (public.is_bot_address(mini_app_url)),
  -- May contain a secret of the owner, so clients can read it only through my_bots.
  webhook_url text check (public.is_bot_address(webhook_url)),
  is_public boolean not null default false
);
create index bots_owner_id on public.bots (owner_id);
create index bots_directory on public.bots (name) where is_public;

alter table public.bots enable row level security;
grant select (user_id, owner_id, name, description, commands, mini_app_url, is_public),
  update (description, commands, mini_app_url, webhook_url, is_public)
  on public.bots to authenticated;
-- People who have a chat with a bot must be able to see that it is a bot.
create policy "listed, own and met bots" on public.bots for select to authenticated using (
  (select public.my_id()) is not null and (
    is_public or owner_id = (select public.my_id()) or exists (
      select from public.conversation_members member where member.user_id = bots.user_id
    )
  )
);
-- For the function bot-admin. The table's checks call these functions.
grant insert on public.bots to service_role;
grant execute on function public.is_name, public.is_bot_address, public.are_bot_commands
  to service_role;
create policy "owners change" on public.bots for update to authenticated
  using (owner_id = (select public.my_id()));

create policy "listed bots" on public.profiles for select to authenticated
  using (exists (select from public.bots where user_id = profiles.id and is_public));

create function public.my_bots() returns table (
  user_id uuid, owner_id uuid, name text, username text, description text, commands jsonb,
  mini_app_url text, is_public boolean, webhook_url text
)
language sql stable security definer set search_path = '' as $$
  select user_id, owner_id, name, username, description, commands, mini_app_url, is_public,
    webhook_url
  from public.bots join public.profiles on profiles.id = bots.user_id
  where owner_id = public.my_id()
  order by name
$$;
grant execute on function public.my_bots to authenticated;

-- Each bot is an account with its own allowances, so there must be a limit to creating and deleting bots in
-- turn.
insert into public.limits values ('bots', 20, '1 day');

create function public.require_room_for_bot(p_owner_id uuid) returns void
language plpgsql set search_path = '' as $$
begin
  -- Locks the owner's profile, so that bots created at the same moment can't exceed the limit.
  perform from public.profiles where id = p_owner_id for no key update;
  if exists (select from public.bots where user_id = p_owner_id) then
    raise 'A bot can’t own bots.' using errcode = '42501';
  end if;
  if (select count(*) from public.bots where owner_id = p_owner_id) >= 10 then
    raise 'You can have at most 10 bots.';
  end if;
end $$;

-- Called before the bot's account is created. Returns the owner's id.
create function public.begin_bot(p_username public.sent_text) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
begin
  if me is null then raise 'Not signed in' using errcode = '42501'; end if;
  if p_username is null or p_username !~ '^[a-z0-9_]{0,27}bot$' then
    raise 'Bot usernames must end in “bot” (e.g. weather_bot).';
  end if;
  if not public.username_available(p_username) then raise 'That username is already taken.'; end if;
  perform public.require_room_for_bot(me);
  perform public.spend('bots');
  return me;
end $$;
grant execute on function public.begin_bot to authenticated;

create function public.limit_bots() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.require_room_for_bot(new.owner_id);
  return new;
end $$;
create trigger limit_bots before insert on public.bots
  for each row execute function public.limit_bots();

-- Signs out every program that runs as this bot. Also removes other ways to sign in, which somebody who had
-- the bot's token may have added to the account.
create function public.log_out_bot(p_bot_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from public.bots where user_id = p_bot_id and owner_id = public.my_id()) then
    raise 'This is not one of your bots.' using errcode = '42501';
  end if;
  delete from auth.identities where user_id = p_bot_id and provider <> 'email';
  update auth.users set phone = null, phone_confirmed_at = null where id = p_bot_id;
  delete from auth.one_time_tokens where user_id = p_bot_id;
  delete from auth.sessions where user_id = p_bot_id;
  perform public.end_unused_sign_ins(p_bot_id);
  update public.devices set revoked_at = now() where user_id = p_bot_id and revoked_at is null;
end $$;
grant execute on function public.log_out_bot to authenticated;

-- When its owner's account is deleted, a bot must not stay behind as an account that looks like a person's.
create function public.delete_bot_account() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from auth.users where id = old.user_id;
  return null;
end $$;
create trigger delete_bot_account after delete on public.bots
  for each row execute function public.delete_bot_account();

-- A message is encrypted for the devices that exist. If a bot has none yet or was deleted, a message to it
-- would show as sent, but could never be read.
create function public.require_reader() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  other uuid := (
    select (array_remove(direct_pair, new.sender_user_id))[1] from public.conversations
    where id = new.conversation_id
  );
begin
  if other is null then return new; end if;
  if not exists (select from public.profiles where id = other) then
    raise 'This account no longer exists.';
  end if;
  if exists (select from public.bots where user_id = other)
    and not exists (select from public.devices where user_id = other and revoked_at is null)
  then
    raise 'This bot isn’t running yet. Try again later.';
  end if;
  return new;
end $$;
-- Triggers run in the order of their names, so this one runs after receive_message, which refuses strangers.
create trigger require_reader before insert on public.messages
  for each row when (new.message_type in ('text', 'media')) execute function public.require_reader();

-- A bot's webhook does what a push does for a phone: once a message is stored, it reports that there is
-- something to read.
create function public.message_webhooks(p_message_id uuid)
returns table (url text, bot_id uuid, conversation_id uuid)
language sql stable security definer set search_path = '' as $$
  select bots.webhook_url, bots.user_id, message.conversation_id
  from public.messages message
  join public.conversation_members member using (conversation_id)
  join public.bots on bots.user_id = member.user_id
  where message.id = p_message_id and member.left_at is null
    and bots.user_id <> message.sender_user_id and bots.webhook_url is not null
$$;
grant execute on function public.message_webhooks to service_role;

create function public.push_to_bots() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.message_webhooks(new.id)) then
    perform public.invoke_function(
      'send-push', jsonb_build_object('type', 'webhooks', 'message_id', new.id)
    );
  end if;
  return null;
end $$;
create trigger push_to_bots after insert on public.messages
  for each row when (new.message_type in ('text', 'media')) execute function public.push_to_bots();
