-- Joining and leaving a space: invites, discovery, kicks, bans and timeouts.

create table public.space_invites (
  code text primary key,
  space_id uuid not null references public.spaces on delete cascade,
  channel_id uuid,
  inviter_id uuid not null references public.profiles on delete cascade,
  -- 0 means unlimited, for both columns.
  max_uses integer not null check (max_uses >= 0),
  max_age_sec integer not null check (max_age_sec >= 0),
  uses integer not null default 0,
  created_at timestamptz not null default now(),
  foreign key (space_id, channel_id) references public.space_channels (space_id, id)
    on delete set null (channel_id)
);
create index space_invites_space_id on public.space_invites (space_id);
create index space_invites_inviter_id on public.space_invites (inviter_id);

create function public.space_invite_works(i public.space_invites) returns boolean
language sql stable
return (i.max_uses = 0 or i.uses < i.max_uses)
  and (i.max_age_sec = 0 or now() < i.created_at + i.max_age_sec * interval '1 second');
grant execute on function public.space_invite_works to authenticated;

alter table public.space_invites enable row level security;
grant select on public.space_invites to authenticated;
-- Other members can't read the codes, because anybody with a code can join.
create policy "their makers and managers read" on public.space_invites for select to authenticated using (
  space_id = any (array(select public.my_space_ids()))
  and public.space_invite_works(space_invites)
  and (
    inviter_id = (select public.my_id())
    or space_id in (select public.my_space_ids_with('MANAGE_SPACE'))
  )
);

select cron.schedule('spent invites to spaces', '20 3 * * *', $$
  delete from public.space_invites invite where not public.space_invite_works(invite)
$$);

-- The people who have used an invite. Somebody who leaves and joins again with it counts only once.
create table public.space_invite_uses (
  code text references public.space_invites on delete cascade,
  user_id uuid references public.profiles on delete cascade,
  primary key (code, user_id)
);
create index space_invite_uses_user_id on public.space_invite_uses (user_id);
alter table public.space_invite_uses enable row level security;

create table public.space_bans (
  space_id uuid references public.spaces on delete cascade,
  user_id uuid references public.profiles on delete cascade,
  reason text,
  banned_by uuid not null,
  created_at timestamptz not null default now(),
  primary key (space_id, user_id)
);
create index space_bans_user_id on public.space_bans (user_id);
alter table public.space_bans enable row level security;
grant select on public.space_bans to authenticated;
create policy "who bans reads" on public.space_bans for select to authenticated
  using (space_id = any (array(select public.my_space_ids_with('BAN_MEMBERS'))));

-- Timeouts of members who have left. Otherwise they could end a timeout by leaving and joining again.
create table public.space_left_timeouts (
  space_id uuid references public.spaces on delete cascade,
  user_id uuid references public.profiles on delete cascade,
  timed_out_until timestamptz not null,
  primary key (space_id, user_id)
);
create index space_left_timeouts_user_id on public.space_left_timeouts (user_id);
alter table public.space_left_timeouts enable row level security;

select cron.schedule('timeouts that are over', '25 3 * * *', $$
  delete from public.space_left_timeouts where timed_out_until < now()
$$);

insert into public.limits values ('space invites', 100, '1 hour');

create function public.space_create_invite(
  p_space uuid, p_channel uuid, p_max_uses integer, p_max_age integer
) returns json
language plpgsql security definer set search_path = '' as $$
declare
  -- Without characters that look alike, such as 0 and O.
  v_signs constant text := 'ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnpqrstuvwxyz23456789';
  v_chance bytea := extensions.gen_random_bytes(16);
  v_invite public.space_invites;
begin
  perform public.space_begin(p_space, false);
  perform public.space_require(p_space, 'CREATE_INVITE');
  perform public.space_require_channel_of(p_space, p_channel);
  perform public.spend('space invites');
  insert into public.space_invites (code, space_id, channel_id, inviter_id, max_uses, max_age_sec)
  select
    string_agg(substr(v_signs, (get_byte(v_chance, n) * 256 + get_byte(v_chance, n + 8)) % 56 + 1, 1), ''),
    p_space, p_channel, public.my_id(), p_max_uses, p_max_age
  from generate_series(0, 7) n
  returning * into v_invite;
  perform public.space_audit(p_space, 'INVITE_CREATE', 'created invite ' || v_invite.code, p_is_routine => true);
  return to_json(v_invite);
end $$;
grant execute on function public.space_create_invite to authenticated;

create function public.space_revoke_invite(p_code public.sent_text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_invite public.space_invites;
begin
  -- The response reveals whether the code exists, so limit the attempts.
  perform public.spend('space searches');
  delete from public.space_invites where code = p_code returning * into v_invite;
  if not found then return; end if;
  if v_invite.inviter_id is distinct from public.my_id() then
    perform public.space_require(v_invite.space_id, 'MANAGE_SPACE');
  end if;
  perform public.space_audit(
    v_invite.space_id, 'INVITE_DELETE', 'revoked invite ' || p_code,
    p_is_routine => v_invite.inviter_id = public.my_id()
  );
end $$;
grant execute on function public.space_revoke_invite to authenticated;

-- What people see of a space before they join.
create function public.space_listing(s public.spaces) returns jsonb
language sql stable
return jsonb_build_object(
  'id', s.id, 'name', s.name, 'iconUrl', s.icon_url, 'accent', s.accent, 'mode', s.mode,
  'description', s.description
);

-- The database doesn't know who is present. So members count as online if they used the app in the last
-- five minutes and let everybody see that. The number is estimated from at most 300 members, who are a
-- random sample because ids are random.
create function public.space_counts(s public.spaces) returns jsonb
language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'memberCount', s.member_count,
    'onlineCount', coalesce(round(s.member_count::float8 * count(*) filter (
      where seen.at > now() - interval '5 minutes'
        and (settings.show_online and settings.last_seen = 'everyone') is not false
    ) / nullif(count(*), 0)), 0)
  )
  from (select user_id from public.space_members where space_id = s.id order by user_id limit 300) member
  left join public.last_seen seen using (user_id)
  left join public.user_settings settings using (user_id)
$$;

create function public.space_preview_invite(p_code public.sent_text) returns jsonb
language plpgsql security definer set search_path = '' as $$
begin
  perform public.insist(public.my_id() is not null, 'Not signed in');
  perform public.spend('space searches');
  return (
    select public.space_counts(space) || jsonb_build_object(
      'code', code, 'space', public.space_listing(space), 'alreadyMember', public.space_rank(space.id) >= 0
    )
    from public.space_invites invite join public.spaces space on space.id = invite.space_id
    where code = p_code and public.space_invite_works(invite)
  );
end $$;
grant execute on function public.space_preview_invite to authenticated;

-- Returns the 100 largest spaces that match.
create function public.space_list_discoverable(p_query public.sent_text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_wanted text := lower(normalize(p_query));
begin
  perform public.insist(public.my_id() is not null, 'Not signed in');
  perform public.spend('space searches');
  return to_jsonb(array(
    select public.space_listing(space) || public.space_counts(space) from public.spaces space
    where is_discoverable and mode = 'community'
      and (strpos(lower(name), v_wanted) > 0 or strpos(lower(description), v_wanted) > 0)
    order by member_count desc limit 100
  ));
end $$;
grant execute on function public.space_list_discoverable to authenticated;

-- Posts a message of the server, with the caller as its author, in the space's system channel.
create function public.space_post_notice(p_space uuid, p_kind text, p_content text) returns void
language plpgsql set search_path = '' as $$
declare
  v_message public.space_messages;
begin
  v_message.kind := p_kind;
  v_message.content := p_content;
  perform public.space_post(channel, v_message) from public.space_channels channel
  where id = (select system_channel_id from public.spaces where id = p_space);
end $$;

-- Adds the caller to the space. Returns false if they were already a member.
create function public.space_admit(p_space uuid) returns boolean
language plpgsql set search_path = '' as $$
begin
  perform public.insist(
    not exists (select from public.space_bans where space_id = p_space and user_id = public.my_id()),
    'You are banned from this Space.'
  );
  with kept as (
    delete from public.space_left_timeouts where space_id = p_space and user_id = public.my_id()
    returning timed_out_until
  )
  insert into public.space_members (space_id, user_id, timed_out_until)
  values (p_space, public.my_id(), (select timed_out_until from kept))
  on conflict do nothing;
  if not found then return false; end if;
  perform public.space_post_notice(p_space, 'join', '');
  return true;
end $$;

create function public.space_accept_invite(p_code public.sent_text) returns json
language plpgsql security definer set search_path = '' as $$
declare
  v_space uuid := (select space_id from public.space_invites where code = p_code);
begin
  perform public.space_begin(v_space, p_joins => true);
  perform public.spend('space searches');
  perform from public.space_invites invite
  where code = p_code and public.space_invite_works(invite) for update;
  -- Return the refusal instead of raising it, so that guessing codes still counts against the allowance.
  if not found then return public.kept_refusal('This invite is invalid or has expired.'); end if;

  if public.space_admit(v_space) then
    insert into public.space_invite_uses values (p_code, public.my_id()) on conflict do nothing;
    if found then update public.space_invites set uses = uses + 1 where code = p_code; end if;
  end if;
  return (select public.space_json(space) from public.spaces space where id = v_space);
end $$;
grant execute on function public.space_accept_invite to authenticated;

create function public.space_join_discoverable(p_space uuid) returns json
language plpgsql security definer set search_path = '' as $$
declare
  v_is_open boolean;
begin
  perform public.space_begin(p_space, p_joins => true);
  select is_discoverable and mode = 'community' into v_is_open from public.spaces where id = p_space;
  perform public.insist(found, 'Space not found');
  perform public.insist(v_is_open, 'This Space is invite-only.');
  perform public.space_admit(p_space);
  return (select public.space_json(space) from public.spaces space where id = p_space);
end $$;
grant execute on function public.space_join_discoverable to authenticated;

-- Removes a member and keeps their timeout. Returns false if they were not a member.
create function public.space_release(p_space uuid, p_user uuid) returns boolean
language sql set search_path = '' as $$
  with gone as (
    delete from public.space_members where space_id = p_space and user_id = p_user returning timed_out_until
  ), kept as (
    insert into public.space_left_timeouts
    select p_space, p_user, timed_out_until from gone where timed_out_until > now()
  )
  select exists (select from gone)
$$;

create function public.space_leave(p_space uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform public.space_begin(p_space);
  perform public.insist(
    not exists (select from public.spaces where id = p_space and owner_id = public.my_id()),
    'Transfer ownership or delete the Space before leaving.'
  );
  if public.space_release(p_space, public.my_id()) then
    perform public.space_tell_people(p_space, array[public.my_id()], 'space.remove');
  end if;
end $$;
grant execute on function public.space_leave to authenticated;

create function public.space_begin_moderating(p_space uuid, p_user uuid, p_permission text, p_verb text)
returns void
language plpgsql set search_path = '' as $$
begin
  perform public.space_begin(p_space);
  perform public.insist(
    public.space_may_moderate(p_space, p_user, p_permission)
      -- People who have left can be banned, too. Otherwise somebody could write and leave at once to
      -- avoid a ban. Their messages aren't checked, because they may have deleted them.
      or p_permission = 'BAN_MEMBERS' and public.space_has(p_space, p_permission)
        and public.space_rank(p_space, p_user) < 0
        and exists (select from public.profiles where id = p_user),
    format('You can''t %s this member (missing permission or they have an equal/higher role).', p_verb)
  );
end $$;

-- Removes a member and notifies their devices. People who were not members are not notified, because a
-- ban can name anybody.
create function public.space_shut_out(p_space uuid, p_user uuid) returns void
language sql set search_path = '' as $$
  select public.space_tell_people(p_space, array[p_user], 'member.remove', jsonb_build_object('userId', p_user))
  where public.space_release(p_space, p_user)
$$;

create function public.space_kick_member(p_space uuid, p_user uuid, p_reason public.sent_text)
returns void
language plpgsql security definer set search_path = '' as $$
begin
  if public.space_has(p_space, 'KICK_MEMBERS') and public.space_rank(p_space, p_user) < 0 then
    return; -- The person has already left.
  end if;
  perform public.space_begin_moderating(p_space, p_user, 'KICK_MEMBERS', 'kick');
  perform public.space_shut_out(p_space, p_user);
  perform public.space_audit(p_space, 'MEMBER_KICK', 'kicked ' || public.space_name_of(p_user), p_user, p_reason);
end $$;
grant execute on function public.space_kick_member to authenticated;

create function public.space_ban_member(
  p_space uuid, p_user uuid, p_reason public.sent_text, p_purge_seconds integer
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_thread public.space_channels;
  v_purged record;
begin
  perform public.space_begin_moderating(p_space, p_user, 'BAN_MEMBERS', 'ban');
  perform public.space_shut_out(p_space, p_user);
  insert into public.space_bans values (p_space, p_user, left(p_reason, 512), public.my_id())
  on conflict (space_id, user_id) do update set reason = excluded.reason, banned_by = excluded.banned_by;
  -- Otherwise the person could use one of them to come back with another account.
  delete from public.space_invites where space_id = p_space and inviter_id = p_user;
  for v_thread in
    delete from public.space_channels thread
    where p_purge_seconds > 0 and space_id = p_space and is_thread and owner_id = p_user
      and created_at >= now() - p_purge_seconds * interval '1 second'
      and not exists (
        select from public.space_messages where channel_id = thread.id and author_id <> p_user
      )
    returning *
  loop
    perform public.space_unlink_thread(v_thread);
  end loop;
  for v_purged in
    with gone as (
      delete from public.space_messages
      where p_purge_seconds > 0 and author_id = p_user and space_id = p_space
        and created_at >= now() - p_purge_seconds * interval '1 second'
      returning id, channel_id
    )
    select channel_id, array_agg(id) as ids from gone group by channel_id
  loop
    perform public.space_revise(v_purged.channel_id, v_purged.ids);
  end loop;
  if p_purge_seconds > 0 then
    perform public.space_purge_files(p_space, p_user, now() - p_purge_seconds * interval '1 second');
  end if;
  perform public.space_audit(p_space, 'MEMBER_BAN_ADD', 'banned ' || public.space_name_of(p_user), p_user, p_reason);
end $$;
grant execute on function public.space_ban_member to authenticated;

create function public.space_unban_member(p_space uuid, p_user uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform public.space_begin(p_space);
  perform public.space_require(p_space, 'BAN_MEMBERS');
  delete from public.space_bans where space_id = p_space and user_id = p_user;
  if not found then return; end if;
  perform public.space_audit(p_space, 'MEMBER_BAN_REMOVE', 'unbanned ' || public.space_name_of(p_user), p_user);
end $$;
grant execute on function public.space_unban_member to authenticated;

-- Null as `p_until` ends the timeout.
create function public.space_timeout_member(
  p_space uuid, p_user uuid, p_until timestamptz, p_reason public.sent_text
) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform public.space_begin_moderating(p_space, p_user, 'MODERATE_MEMBERS', 'timeout');
  update public.space_members
  set timed_out_until = case when p_until > now() then least(p_until, now() + interval '1 year') end
  where space_id = p_space and user_id = p_user;
  perform public.space_audit(
    p_space, 'MEMBER_TIMEOUT',
    case when p_until is null then 'removed timeout from ' else 'timed out ' end || public.space_name_of(p_user),
    p_user, p_reason
  );
  perform public.space_tell_member(p_space, p_user);
end $$;
grant execute on function public.space_timeout_member to authenticated;
