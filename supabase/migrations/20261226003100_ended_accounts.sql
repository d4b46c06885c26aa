-- When an account is deleted, its rows are deleted through foreign keys. The trigger `end_account` runs
-- before that. It hands over what other people still use, and notifies those who see a change. Groups and
-- channels get their next owner by themselves.

create function public.take_out_of_calls(p_user uuid) returns void
language sql set search_path = '' as $$
  select public.end_call(id, case status when 'ringing' then 'cancelled' else 'ended' end)
  from public.call_sessions where ended_at is null and not is_group and p_user in (caller_id, callee_id);
  -- A call is deleted with its caller. In a group call, another participant becomes the caller, so that
  -- the others can continue.
  update public.call_sessions call set caller_id = other.user_id, caller_device_id = other.device_id
  from public.call_participants other
  where call.caller_id = p_user and call.ended_at is null
    and other.call_id = call.id and other.left_at is null and other.user_id <> p_user;
$$;

-- Gives the person's spaces to the member with the highest rank, administrators first, and never to a
-- bot. A space without such a member is deleted with the account.
create function public.hand_spaces_on(p_user uuid) returns void
language sql set search_path = '' as $$
  update public.spaces space set owner_id = coalesce((
    select user_id from public.space_members member
    where space_id = space.id and user_id <> p_user and user_id not in (select user_id from public.bots)
    order by public.space_base_permissions(member) = public.space_all_bits() desc,
      public.space_rank(space_id, user_id) desc, joined_at
    limit 1
  ), owner_id)
  where owner_id = p_user
  returning public.space_refresh(id)
$$;

create index space_files_uploader_id on public.space_files (uploader_id);

-- Deletes the person's files from spaces. Their folders stay, because others may have put files into
-- them.
create function public.take_out_of_spaces(p_user uuid) returns void
language sql set search_path = '' as $$
  -- Announce the newest 500 messages of each channel as changed, because apps may be showing them.
  select public.space_revise(channel_id, (array_agg(id order by created_at desc))[:500])
  from public.space_messages where author_id = p_user group by channel_id;
  delete from public.space_files where uploader_id = p_user and not is_folder;
  -- Also delete files that were uploaded but never sent.
  select public.space_drop_objects(array_agg(name), p_user) from public.space_uploads where user_id = p_user;
$$;

-- Deletes some of the messages of an account and of its bots, and returns how many it has found. An account
-- with more than 100,000 messages can't be deleted in one statement, which would also block its chats. So this
-- is called until it returns 0, and then the account is deleted.
create function public.remove_messages_of(p_user uuid) returns integer
language plpgsql security definer set search_path = '' as $$
declare
  v_accounts uuid[] := p_user || array(select user_id from public.bots where owner_id = p_user);
  v_in_chats uuid[] := array(
    select id from public.messages where sender_user_id = any (v_accounts) limit 5000
  );
  v_in_spaces uuid[] := array(
    select id from public.space_messages where author_id = any (v_accounts) limit 5000
  );
begin
  delete from public.messages where id = any (v_in_chats);
  -- Announce the newest 500 messages of each channel as changed, because apps may be showing them.
  perform public.space_revise(channel_id, (array_agg(id order by created_at desc))[:500])
  from public.space_messages where id = any (v_in_spaces) group by channel_id;
  delete from public.space_messages where id = any (v_in_spaces);
  -- Don't count the deleted rows. Another call may have deleted the same ones, and there can be more.
  return cardinality(v_in_chats) + cardinality(v_in_spaces);
end $$;
grant execute on function public.remove_messages_of to service_role;

create function public.end_account() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- Lock everything that will change first, as all other changes do. Otherwise two changes could block
  -- each other.
  perform from public.conversations where id in (
    select conversation_id from public.conversation_members where user_id = old.id
  ) order by id for no key update;
  perform pg_advisory_xact_lock(hashtextextended(space_id::text, 0))
  from (select space_id from public.space_members where user_id = old.id order by 1) spaces;

  -- Delete the account's bots first, so that none of them inherits what it owns.
  delete from public.bots where owner_id = old.id;
  perform public.take_out_of_calls(old.id);
  -- Signs the account's open apps out. The setting is read by keep_device.
  perform set_config('halu.ending_account', old.id::text, true);
  update public.devices set revoked_at = now() where user_id = old.id and revoked_at is null;
  perform public.announce(public.story_topics(id), 'story.deleted', jsonb_build_object('story_id', id))
  from public.stories where author_id = old.id;
  -- In one statement, because a bot can have tens of thousands of chats.
  perform public.announce(array(
    select distinct 'user:' || person
    from public.conversation_members join public.conversations on id = conversation_id
    cross join unnest(direct_pair) person
    where user_id = old.id
  ), 'chats.changed', '{}');
  perform public.hand_spaces_on(old.id);
  perform public.take_out_of_spaces(old.id);
  return old;
end $$;
create trigger end_account before delete on auth.users
  for each row execute function public.end_account();
