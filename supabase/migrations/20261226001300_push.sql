-- Pushes, for phones on which Halu is closed. The database only reports that something has happened, after
-- the transaction has ended. The function send-push then reads whom to notify, and sends the pushes. So a
-- slow push service doesn't delay people who write or call.

-- Chats for which a device has a separate notification channel, and so a separate sound.
create table public.push_chat_channels (
  device_id uuid not null references public.devices on delete cascade,
  conversation_id uuid not null references public.conversations on delete cascade,
  primary key (device_id, conversation_id)
);
create index push_chat_channels_conversation_id on public.push_chat_channels (conversation_id);

alter table public.push_chat_channels enable row level security;
grant select, insert, update, delete on public.push_chat_channels to authenticated;
create policy "devices themselves, in own chats" on public.push_chat_channels to authenticated
  using (device_id in (select public.tied_device_ids()))
  with check (
    device_id in (select public.tied_device_ids())
    and conversation_id in (select public.my_conversation_ids())
  );

-- The phones on which somebody is still signed in.
create view public.push_devices with (security_invoker) as
  select device.user_id, device.id as device_id, token.token
  from public.push_tokens token
  join public.devices device on device.id = token.device_id and device.revoked_at is null
  where exists (select from auth.sessions where id = device.session_id);

-- The phones to notify of an event in a conversation. Skips members who have muted it. For an event that a
-- member caused (p_speaker_id), also skips that member and people who have blocked them.
create function public.listening_devices(p_conversation_id uuid, p_speaker_id uuid default null)
returns table (user_id uuid, device_id uuid, token text, shows_names boolean)
language sql stable set search_path = '' as $$
  select device.*, coalesce(settings.notification_previews, false)
  from public.conversation_members member
  join public.push_devices device using (user_id)
  left join public.user_settings settings using (user_id)
  left join public.conversation_prefs prefs using (user_id, conversation_id)
  where member.conversation_id = p_conversation_id and member.left_at is null
    and (prefs.muted_until > now()) is not true
    and member.user_id is distinct from p_speaker_id
    and not exists (
      select from public.blocks
      where blocks.user_id = member.user_id and blocked_user_id = p_speaker_id
    )
$$;

create function public.push_message() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.listening_devices(new.conversation_id, new.sender_user_id)) then
    perform public.invoke_function(
      'send-push', jsonb_build_object('type', 'message', 'message_id', new.id)
    );
  end if;
  return null;
end $$;
create trigger push_message after insert on public.messages
  for each row when (new.message_type in ('text', 'media')) execute function public.push_message();

-- The last ten times at which a sender's messages made a phone buzz, the latest first. A sender can do that
-- at most ten times a minute. The limit is meant for strangers, so direct chats that the receiver has taken
-- part in don't count.
--
-- Rows are deleted after minutes, and have no foreign keys. Checking those for each phone of a full group
-- would take longer than the rest, and one phone that was just deleted would make the push fail for all
-- others.
create table public.message_buzzes (
  sender_id uuid,
  device_id uuid,
  latest timestamptz[] not null,
  primary key (sender_id, device_id)
);
alter table public.message_buzzes enable row level security;
select cron.schedule('past buzzes', '*/5 * * * *', $$
  delete from public.message_buzzes where latest[1] < now() - interval '1 minute'
$$);

-- These return one JSON value, because the API cuts off rows after the first thousand.
create function public.message_pushes(p_message_id uuid) returns json
language sql security definer set search_path = '' as $$
  with listening as materialized (
    select message.conversation_id, sender.id as sender_id, sender.display_name, device.*,
      conversation.conversation_type = 'group' or not member.has_taken_part as is_limited
    from public.messages message
    join public.conversations conversation on conversation.id = message.conversation_id
    join public.profiles sender on sender.id = message.sender_user_id
    cross join public.listening_devices(message.conversation_id, sender.id) device
    join public.conversation_members member
      on member.conversation_id = message.conversation_id and member.user_id = device.user_id
    where message.id = p_message_id and message.deleted_at is null
  ), buzzing as (
    insert into public.message_buzzes as earlier
    select sender_id, device_id, array[now()] from listening where is_limited order by device_id
    on conflict (sender_id, device_id) do update set latest = (now() || earlier.latest)[:10]
    where earlier.latest[10] is null or earlier.latest[10] <= now() - interval '1 minute'
    returning device_id
  )
  select coalesce(json_agg(json_build_object(
    'token', token,
    'conversation_id', conversation_id,
    'sender_name', case when shows_names then display_name end,
    'has_own_channel', own.device_id is not null
  )), '[]')
  from listening
  left join buzzing using (device_id)
  left join public.push_chat_channels own using (device_id, conversation_id)
  where not is_limited or buzzing.device_id is not null
$$;
grant execute on function public.message_pushes to service_role;

-- Posts that not all followers were notified of yet. A function is ended before it has reached the phones of a
-- large channel, so each call notifies some followers, in the order of their ids, and starts the next call.
create table public.unfinished_post_pushes (
  post_id uuid primary key references public.channel_posts on delete cascade,
  -- A post does not name its author, who gets no notification of it.
  author_id uuid,
  last_follower_id uuid not null default '00000000-0000-0000-0000-000000000000',
  continued_at timestamptz not null default now()
);
alter table public.unfinished_post_pushes enable row level security;

create function public.continue_post_pushes(p_post_id uuid) returns void
language sql security definer set search_path = '' as $$
  select public.invoke_function('send-push', jsonb_build_object('type', 'post', 'post_id', post_id))
  from public.unfinished_post_pushes where post_id = p_post_id
$$;
grant execute on function public.continue_post_pushes to service_role;

create function public.push_post() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (
    select from public.channel_followers join public.push_devices using (user_id)
    where channel_id = new.channel_id
  ) then
    insert into public.unfinished_post_pushes (post_id, author_id) values (new.id, auth.uid());
    perform public.continue_post_pushes(new.id);
  end if;
  return null;
end $$;
create trigger push_post after insert on public.channel_posts
  for each row execute function public.push_post();

-- Returns the phones of the next thousand followers. Each follower is returned once, also when two functions
-- ask for the same post.
create function public.take_post_pushes(p_post_id uuid) returns json
language plpgsql security definer set search_path = '' as $$
declare
  v_unfinished public.unfinished_post_pushes;
  v_channel public.channels;
  v_followers uuid[];
begin
  select * into v_unfinished from public.unfinished_post_pushes where post_id = p_post_id for update;
  if not found then return null; end if;
  select channel.* into v_channel
  from public.channel_posts post join public.channels channel on channel.id = post.channel_id
  where post.id = p_post_id and not has_ended;
  v_followers := array(
    select user_id from public.channel_followers
    where channel_id = v_channel.id and user_id > v_unfinished.last_follower_id
      and not muted and user_id is distinct from v_unfinished.author_id
    order by user_id limit 1000
  );
  if cardinality(v_followers) < 1000 then
    delete from public.unfinished_post_pushes where post_id = p_post_id;
  else
    update public.unfinished_post_pushes set last_follower_id = v_followers[1000], continued_at = now()
    where post_id = p_post_id;
  end if;
  return json_build_object('channel_id', v_channel.id, 'name', v_channel.name, 'phones', (
    select coalesce(json_agg(json_build_object(
      'token', token, 'shows_names', coalesce(notification_previews, false)
    )), '[]')
    from public.push_devices left join public.user_settings using (user_id)
    where user_id = any (v_followers)
  ));
end $$;
grant execute on function public.take_post_pushes to service_role;

-- Continues after a call that was lost or ended early, for up to an hour.
select cron.schedule('unfinished post pushes', '* * * * *', $$
  with abandoned as (
    delete from public.unfinished_post_pushes where continued_at < now() - interval '1 hour'
  )
  select public.continue_post_pushes(post_id) from public.unfinished_post_pushes
  where continued_at < now() - interval '2 minutes'
$$);

create function public.push_call() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.invoke_function('send-push', jsonb_build_object(
    'type', case when new.rings then 'call' else 'call_over' end, 'call_id', new.id
  ));
  return null;
end $$;
create trigger push_call after insert on public.call_sessions
  for each row execute function public.push_call();
create trigger push_call_over after update of rings on public.call_sessions
  for each row when (old.rings and not new.rings and new.push_sent_at is not null)
  execute function public.push_call();

-- When somebody joins a group call, their other phones stop ringing. The phones of other members continue.
create function public.push_call_joined() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.invoke_function('send-push', jsonb_build_object(
    'type', 'call_over', 'call_id', id, 'user_id', new.user_id
  ))
  from public.call_sessions
  where id = new.call_id and is_group and rings and caller_id <> new.user_id;
  return null;
end $$;
create trigger push_call_joined after insert on public.call_participants
  for each row execute function public.push_call_joined();

-- The phones that a call has rung. They are notified when the call is over, even if their owner has muted or
-- left the chat since, or blocked the caller.
create table public.rung_phones (
  call_id uuid primary key references public.call_sessions on delete cascade,
  device_ids uuid[] not null,
  rung_at timestamptz not null default now()
);
alter table public.rung_phones enable row level security;
-- No call rings for longer than about a minute.
select cron.schedule('past rings', '*/5 * * * *', $$
  delete from public.rung_phones where rung_at < now() - interval '5 minutes'
$$);

-- Returns the pushes only to the first request for a call. The caller's device also sends one when the server
-- doesn't seem to have done it.
create function public.claim_call_pushes(p_call_id uuid) returns json
language plpgsql security definer set search_path = '' as $$
declare
  call public.call_sessions;
  pushes json;
begin
  update public.call_sessions set push_sent_at = now()
  where id = p_call_id and rings and push_sent_at is null returning * into call;
  with rung as materialized (
    select * from public.listening_devices(call.conversation_id)
    where user_id in (select public.rung_by(call))
      and user_id not in (select user_id from public.call_participants where call_id = call.id)
  ), noted as (
    insert into public.rung_phones (call_id, device_ids)
    select call.id, array_agg(device_id) from rung having count(*) > 0
  )
  select coalesce(json_agg(json_build_object(
    'token', rung.token,
    'call_type', call.call_type,
    'caller_name', case when rung.shows_names then caller.display_name end
  )), '[]') into pushes
  from rung join public.profiles caller on caller.id = call.caller_id;
  return pushes;
end $$;
grant execute on function public.claim_call_pushes to service_role;

-- The tokens of all phones that were rung, or of one person's.
create function public.call_over_tokens(p_call_id uuid, p_user_id uuid) returns json
language sql stable security definer set search_path = '' as $$
  select coalesce(json_agg(device.token), '[]')
  from public.rung_phones rung join public.push_devices device on device_id = any (device_ids)
  where call_id = p_call_id and user_id = coalesce(p_user_id, user_id)
$$;
grant execute on function public.call_over_tokens to service_role;

-- Tickets of sent pushes. The push service usually reports only in a push's receipt that the app was removed
-- from the phone. A ticket is needed to ask for the receipt, and one for each token is enough.
create table public.push_tickets (
  token text primary key,
  id text not null,
  sent_at timestamptz not null default now()
);
alter table public.push_tickets enable row level security;

create function public.settle_pushes(p_tickets jsonb, p_dead_tokens jsonb) returns void
language sql security definer set search_path = '' as $$
  -- A phone that has registered again since the push keeps its token.
  delete from public.push_tokens
  using jsonb_to_recordset(p_dead_tokens) as dead (token text, sent_at timestamptz)
  where push_tokens.token = dead.token and updated_at <= coalesce(dead.sent_at, now());
  insert into public.push_tickets (token, id)
  select token, id from jsonb_to_recordset(p_tickets) as ticket (token text, id text) order by token
  on conflict do nothing;
$$;
grant execute on function public.settle_pushes to service_role;

-- Each ticket is used once. If its token is dead after all, the next push to it brings a new ticket.
select cron.schedule('push receipts', '* * * * *', $$
  with due as (
    delete from public.push_tickets where token in (
      select token from public.push_tickets where sent_at < now() - interval '15 minutes' limit 1000
    ) returning token, id, sent_at
  )
  select public.invoke_function(
    'send-push', jsonb_build_object('type', 'receipts', 'tickets', jsonb_agg(due))
  )
  from due having count(*) > 0
$$);
