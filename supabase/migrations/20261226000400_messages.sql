-- Messages. The server sees who writes to whom and when. The content is in an envelope that only the members'
-- devices can decrypt.

create table public.messages (
  id uuid primary key,
  conversation_id uuid not null references public.conversations on delete cascade,
  sender_device_id uuid not null,
  sender_user_id uuid not null references public.profiles on delete cascade,
  -- Enough for 256 people with ten devices each.
  ciphertext text not null check (octet_length(ciphertext) <= 1000000),
  message_type text not null
    check (message_type in ('text', 'media', 'reaction', 'system', 'control')),
  media_id uuid,
  -- Not a foreign key, because the answered message may already be deleted.
  reply_to_message_id uuid,
  -- For a notice that changes after how many seconds messages disappear. Not encrypted, because the expiry of
  -- the next message would reveal it anyway.
  timer_seconds integer
    check (timer_seconds is null or timer_seconds between 0 and 31536000 and message_type = 'system'),
  -- The only member who can read the message, and so the only one who is notified.
  only_for uuid check (only_for is null or message_type in ('reaction', 'control')),
  created_at timestamptz not null default now(),
  expires_at timestamptz,
  deleted_at timestamptz
);
create index messages_by_time on public.messages (conversation_id, created_at desc);
create index messages_by_deletion on public.messages (conversation_id, deleted_at)
  where deleted_at is not null;
create index messages_by_expiry on public.messages (expires_at) where expires_at is not null;
create index messages_by_sender on public.messages (sender_user_id, sender_device_id, created_at);

alter table public.messages enable row level security;
grant select on public.messages to authenticated;
create policy "members read what was written in their time" on public.messages
  for select to authenticated using (
    conversation_id = any (array(select public.my_conversation_ids()))
    -- The next condition implies this one, but an index can use this one. It spares people who are new to
    -- Halu a search through the long past of a group.
    and created_at >= (select min(joined_at) from public.conversation_stays)
    and exists (
      select from public.conversation_stays stay
      where stay.conversation_id = messages.conversation_id
        and messages.created_at >= stay.joined_at
        and (stay.left_at is null or messages.created_at < stay.left_at)
    )
    and (expires_at is null or expires_at > now())
  );

-- Returns only the time at which the server accepted the message, because the conversation stays locked until
-- the response is ready. With a direct insert, callers could request a whole tree of related rows, and block
-- the other members.
create function public.send_message(
  p_id uuid, p_conversation_id uuid, p_sender_device_id uuid, p_ciphertext public.sent_envelope,
  p_message_type public.sent_text, p_media_id uuid default null,
  p_reply_to_message_id uuid default null, p_timer_seconds integer default null,
  p_only_for uuid default null, p_expires_at timestamptz default null
) returns timestamptz
language plpgsql security definer set search_path = '' as $$
declare
  taken_at timestamptz;
begin
  perform public.require_own_device(p_sender_device_id);
  -- receive_message checks whether the sender may write into this conversation.
  insert into public.messages (
    id, conversation_id, sender_device_id, sender_user_id, ciphertext, message_type, media_id,
    reply_to_message_id, timer_seconds, only_for, expires_at
  ) values (
    p_id, p_conversation_id, p_sender_device_id, public.my_id(), p_ciphertext, p_message_type,
    p_media_id, p_reply_to_message_id, p_timer_seconds, p_only_for, p_expires_at
  )
  returning created_at into taken_at;
  return taken_at;
end $$;
grant execute on function public.send_message to authenticated;

-- Returns the devices for which a message to this conversation is encrypted. They are in one JSON value,
-- because the API cuts off rows after the first thousand. The remaining devices could not read the message.
create function public.get_conversation_devices(p_conversation_id uuid) returns json
language plpgsql stable security definer set search_path = '' as $$
begin
  perform public.require_member(p_conversation_id);
  return (
    select json_agg(json_build_object(
      'device_id', device.id, 'user_id', device.user_id,
      'identity_public_key', device.identity_public_key
    ))
    from public.conversation_members member
    join public.devices device on device.user_id = member.user_id
    where member.conversation_id = p_conversation_id and member.left_at is null
      and device.revoked_at is null
  );
end $$;
grant execute on function public.get_conversation_devices to authenticated;

-- Returns why the caller may not write this kind of message here, or null if they may.
create function public.refusal_to_write(p_conversation_id uuid, p_message_type text) returns text
language plpgsql stable security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  my_role text;
  settings record;
begin
  select role into my_role from public.conversation_members
  where conversation_id = p_conversation_id and user_id = me and left_at is null;
  if my_role is null then return 'You are not a member of this conversation.'; end if;

  if exists (
    select from public.conversations conversation
    join public.blocks on blocks.user_id = any (conversation.direct_pair)
    where conversation.id = p_conversation_id and blocks.blocked_user_id = me
  ) then
    return 'You cannot send messages to this person.';
  end if;

  select only_admins_send, deleted_at into settings from public.group_settings
  where conversation_id = p_conversation_id;
  if settings.deleted_at is not null then return 'This group has been deleted.'; end if;
  -- All members may still react and vote, and devices may still send each other control messages.
  if settings.only_admins_send and my_role = 'member'
    and p_message_type not in ('reaction', 'control')
  then
    return 'Only admins can send messages in this group.';
  end if;
  return null;
end $$;
grant execute on function public.refusal_to_write to authenticated;

-- To catch up, devices load "everything after my newest message". They miss nothing, because times from
-- next_moment only increase.
create function public.receive_message() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  refusal text;
begin
  new.created_at := public.next_moment(new.conversation_id);
  refusal := public.refusal_to_write(new.conversation_id, new.message_type);
  if refusal is not null then raise exception '%', refusal using errcode = '42501'; end if;
  -- Devices store group events among the messages. A message with the id of an event would hide that event.
  if exists (select from public.group_events where id = new.id) then
    raise exception 'This id is taken.' using errcode = '42501';
  end if;
  if new.expires_at <= new.created_at then raise exception 'This message has expired.'; end if;
  if new.expires_at > new.created_at + interval '366 days' then
    raise exception 'A message cannot disappear later than in a year.';
  end if;
  if new.timer_seconds is not null then
    update public.conversations set timer_seconds = new.timer_seconds where id = new.conversation_id;
  end if;
  -- Other kinds do not count, because devices also send them on their own.
  if new.message_type in ('text', 'media') then
    update public.conversation_members set has_taken_part = true
    where conversation_id = new.conversation_id and user_id = new.sender_user_id
      and not has_taken_part;
  end if;
  return new;
end $$;
create trigger receive_message before insert on public.messages
  for each row execute function public.receive_message();

create function public.member_topics(p_conversation_id uuid) returns text[]
language plpgsql stable set search_path = '' as $$
begin
  return array(
    select 'user:' || user_id from public.conversation_members
    where conversation_id = p_conversation_id and left_at is null
  );
end $$;

create function public.announce_message() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  members text[] := public.member_topics(new.conversation_id);
begin
  -- Charge for all members, even if only one is notified, because all of them load the message.
  perform public.spend('deliveries', cardinality(members) + 1);
  perform public.spend('bytes', octet_length(new.ciphertext));
  if new.only_for is null then
    -- Leave out the envelope, because the realtime service keeps for days what it has sent.
    perform public.announce(
      array['conversation:' || new.conversation_id], 'message.new',
      jsonb_build_object('id', new.id, 'created_at', new.created_at)
    );
  else
    members := array(select unnest(members) intersect select 'user:' || new.only_for);
  end if;
  perform public.announce(
    members, 'inbox.message',
    jsonb_build_object('conversation_id', new.conversation_id, 'message_id', new.id)
  );
  return null;
end $$;
create trigger announce_message after insert on public.messages
  for each row execute function public.announce_message();

-- Returns the next page of messages that a device has not loaded, from all its chats together, in the order
-- in which they were sent. Two devices use one chain of keys for all their chats. A device that reads
-- messages in another order loses keys.
--
-- p_marks has the time up to which the device has loaded each conversation, by its id. The device includes
-- only conversations in which it expects new messages. p_since is when the device last had everything. If
-- other conversations have changed since then, the result has only their ids, as "unmarked".
create function public.get_new_messages(p_marks jsonb, p_since timestamptz) returns json
language plpgsql stable set search_path = '' as $$
declare
  max_rows constant integer := 1000;
  max_bytes constant integer := 1000000;
  unmarked uuid[] := array(
    select id from public.conversations where updated_at > p_since and not p_marks ? id::text
  );
begin
  if unmarked <> '{}' then return json_build_object('unmarked', unmarked); end if;
  return (
    with marked as (
      select id, updated_at, (p_marks ->> id::text)::timestamptz as until
      from public.conversations where p_marks ? id::text
    ), waiting as (
      select next.* from marked cross join lateral (
        select id, conversation_id, sender_device_id, sender_user_id, ciphertext, message_type,
          media_id, reply_to_message_id, created_at, expires_at, deleted_at
        from public.messages where conversation_id = marked.id and created_at > marked.until
        order by created_at limit max_rows + 1
      ) next
      where marked.updated_at > marked.until
      order by created_at limit max_rows + 1
    ), page as (
      select * from waiting where id in (
        select id from (
          select id, sum(octet_length(ciphertext)) over (order by created_at, id) as bytes
          from waiting order by created_at, id limit max_rows
        ) counted
        where bytes <= max_bytes
      )
    )
    select json_build_object(
      'rows', (select coalesce(json_agg(page order by created_at), '[]') from page),
      'names', (
        select coalesce(json_object_agg(id, coalesce(nullif(display_name, ''), username)), '{}')
        from public.profiles
        where id in (select sender_user_id from page) and concat(display_name, username) <> ''
      ),
      -- Only on the last page: up to which time each chat is now loaded, and the next p_since.
      'end', case when (select count(*) from page) = (select count(*) from waiting) then
        json_build_object(
          'marks', (select coalesce(json_object_agg(id, updated_at), '{}') from marked),
          'at', now()
        )
      end
    )
  );
end $$;
grant execute on function public.get_new_messages to authenticated;

-- With this, a device finds out whether its data was restored from a backup. A normal query under the table's
-- policies would read all messages of all the person's chats.
create function public.get_last_sent_message(p_device_id uuid)
returns table (id uuid, conversation_id uuid, created_at timestamptz)
language plpgsql stable security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
begin
  return query
  select message.id, message.conversation_id, message.created_at from public.messages message
  where message.sender_user_id = me and message.sender_device_id = p_device_id
    -- Skip chats that the person has left, because their devices no longer load those.
    and public.role_in(message.conversation_id, me) is not null
  order by message.created_at desc limit 1;
end $$;
grant execute on function public.get_last_sent_message to authenticated;

-- The row is kept for 90 days without its content, so that devices that are offline notice the deletion
-- later.
create function public.delete_message(p_message_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  message public.messages;
  members text[];
begin
  select * into message from public.messages
  where id = p_message_id and sender_user_id = public.my_id() for update;
  if message.id is null then
    raise exception 'Only your own messages can be deleted for everyone.' using errcode = '42501';
  end if;
  if message.deleted_at is not null or message.expires_at <= now() then return; end if;
  if message.created_at < now() - interval '48 hours' then
    raise exception 'Messages can only be deleted for everyone within 48 hours of sending.';
  end if;

  members := public.member_topics(message.conversation_id);
  perform public.spend('deliveries', cardinality(members) + 1);
  delete from public.media where message_id = message.id;
  perform public.announce(
    array['conversation:' || message.conversation_id], 'message.deleted',
    jsonb_build_object('id', message.id)
  );
  perform public.announce(
    members, 'inbox.deleted',
    jsonb_build_object('conversation_id', message.conversation_id, 'message_id', message.id)
  );
  -- All deletions wait for each other here, so that one that becomes visible later also has a later time.
  -- Devices rely on that when they load "everything deleted since" for all their chats at once. This comes
  -- last, because other deletions are blocked from here on.
  perform pg_advisory_xact_lock(hashtext('deletions'));
  update public.messages set deleted_at = clock_timestamp(), ciphertext = '', media_id = null
  where id = message.id;
end $$;
grant execute on function public.delete_message to authenticated;

-- Stores that messages up to p_until were delivered to the caller, or that the caller has read them. Returns
-- the number of broadcasts. They are charged at the end, when no more rows have to be locked.
create function public.keep_receipt(p_conversation_id uuid, p_kind text, p_until timestamptz)
returns integer
language plpgsql set search_path = '' as $$
declare
  me uuid := public.my_id();
  -- Use the time of a message. If each microsecond counted as a new receipt, one request could send thousands
  -- of receipts to all members.
  moment timestamptz := (
    select max(created_at) from public.messages
    where conversation_id = p_conversation_id and created_at <= coalesce(p_until, 'infinity')
  );
begin
  if p_kind not in ('delivered', 'read') then
    raise exception 'There is no receipt of the kind "%".', p_kind;
  end if;
  -- Check the setting here, too, because a new device loads it only after a moment.
  if exists (select from public.user_settings where user_id = me and not read_receipts) then
    p_kind := 'delivered';
  end if;
  update public.conversation_members set
    last_delivered_at = greatest(last_delivered_at, moment),
    last_read_at = case p_kind when 'read' then moment else last_read_at end
  where conversation_id = p_conversation_id and user_id = me and left_at is null
    and moment > case p_kind when 'read' then last_read_at else last_delivered_at end;
  if not found then return 0; end if; -- This receipt is not new.
  perform public.announce(
    array['conversation:' || p_conversation_id], 'receipt',
    jsonb_build_object('user_id', me, 'kind', p_kind, 'at', moment)
  );
  return 1;
end $$;

create function public.mark_conversation_receipt(
  p_conversation_id uuid, p_kind public.sent_text, p_until timestamptz default null
) returns void
language sql security definer set search_path = '' as $$
  select public.spend('deliveries', public.keep_receipt(p_conversation_id, p_kind, p_until))
$$;
grant execute on function public.mark_conversation_receipt to authenticated;

-- Stores receipts of many chats at once. The order is always the same, so that two devices of a person cannot
-- wait for each other.
create function public.mark_conversation_receipts(p_receipts public.sent_json) returns void
language sql security definer set search_path = '' as $$
  select public.spend('deliveries', sum(public.keep_receipt(conversation_id, kind, until)))
  from (
    select * from jsonb_to_recordset(p_receipts)
      as receipt (conversation_id uuid, kind text, until timestamptz)
    order by conversation_id, kind
  ) receipts
$$;
grant execute on function public.mark_conversation_receipts to authenticated;

-- The topic of a conversation. All members can listen to it. Members who may write also send there that they
-- are typing. They could send other events, too, because a right covers a whole topic. So devices trust only
-- what they read from the tables.
create policy "members hear their conversations" on realtime.messages for select to authenticated
  using (
    extension = 'broadcast'
    and public.topic_id('conversation') in (select public.my_conversation_ids())
  );
create policy "members tell that they are typing" on realtime.messages for insert to authenticated
  with check (
    extension = 'broadcast'
    and public.refusal_to_write(public.topic_id('conversation'), 'text') is null
  );

select cron.schedule('expired messages', '*/5 * * * *', $$
  delete from public.messages where expires_at <= now()
$$);
-- After 90 days, every device that is still in use has noticed the deletion.
select cron.schedule('deleted messages', '0 3 * * *', $$
  delete from public.messages where deleted_at < now() - interval '90 days'
$$);
