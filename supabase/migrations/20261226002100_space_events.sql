-- Events for the members of spaces, and the topics that carry them.
--
--   spuser:<person>   events for this person, which not all members may receive. Only the server sends.
--   space:<space>     events for all members. Only the server sends, but members share their presence.
--   spview:<view>     events of channels that only some members may view. Only the server sends.
--   spch:<channel>    the ids of changed messages. Members also send here that they are typing, so they
--                     could send false events. The app therefore loads each named message itself.
--
-- Members who lose access keep receiving a topic's events until their token is renewed. So no event
-- carries a message's content, and events on "spview" carry only ids, numbers and switches.

create policy "own spaces topic" on realtime.messages for select to authenticated
  using (extension = 'broadcast' and public.topic_id('spuser') = (select public.my_id()));

create function public.is_my_space_topic() returns boolean
language plpgsql stable security definer set search_path = '' as $$
begin
  return public.topic_id('space') is not null
    and (public.space_member(public.topic_id('space'))).user_id is not null;
end $$;
grant execute on function public.is_my_space_topic to authenticated;

create policy "members hear their spaces" on realtime.messages for select to authenticated
  using ((select public.is_my_space_topic()));
create policy "members are present in their spaces" on realtime.messages for insert to authenticated
  with check (extension = 'presence' and (select public.is_my_space_topic()));

-- The overwrites that decide who sees a channel, each as a text.
create function public.space_view_rules(p_overwrites public.space_overwrite[]) returns text[]
language sql immutable
return array(
  select concat_ws(' ', type, id, public.space_holds(allow, 'VIEW_CHANNEL')) from unnest(p_overwrites)
  where public.space_holds(allow | deny, 'VIEW_CHANNEL') order by type, id
);

-- A connection can join only a hundred topics, but a space can have hundreds of channels that only few
-- members may view, such as one for each request to its staff. So channels that are hidden by the same
-- rules share one view, and each view has one topic. Members who see a channel only through an overwrite
-- of their own get its events on their "spuser" topic.

create function public.space_shared_rules(p_overwrites public.space_overwrite[])
returns public.space_overwrite[]
language sql immutable
return array(
  select rule from unnest(p_overwrites) rule
  where type = 0 or not public.space_holds(allow, 'VIEW_CHANNEL')
);

create function public.space_view_of(p_space uuid, p_overwrites public.space_overwrite[]) returns uuid
language sql immutable
return left(encode(sha256(array_to_string(
  p_space::text || public.space_view_rules(public.space_shared_rules(p_overwrites)), ','
)::bytea), 'hex'), 32)::uuid;

alter table public.space_channels add view_id uuid generated always as (
  case when type in ('text', 'announcement', 'forum', 'voice', 'stage') then
    public.space_view_of(space_id, overwrites)
  end
) stored;
create index space_channels_view_id on public.space_channels (view_id);

-- Whether the member sees the channel without an overwrite that allows it only to them. The result is the
-- same for all channels of a view.
create function public.space_shares_view(
  p_member public.space_members, p_channel public.space_channels
) returns boolean
language plpgsql stable set search_path = '' as $$
begin
  p_channel.overwrites := public.space_shared_rules(p_channel.overwrites);
  return public.space_holds(public.space_overwritten(
    public.space_base_permissions(p_member), p_member, p_channel
  ), 'VIEW_CHANNEL');
end $$;

create function public.may_hear_view() returns boolean
language plpgsql stable security definer set search_path = '' as $$
begin
  return (
    select public.space_shares_view(public.space_member(space_id), channel)
    from public.space_channels channel where view_id = (select public.topic_id('spview')) limit 1
  ) is true;
end $$;
grant execute on function public.may_hear_view to authenticated;

create policy "viewers hear of hidden channels" on realtime.messages for select to authenticated
  using (extension = 'broadcast' and (select public.may_hear_view()));

-- The views whose topics the caller's devices join.
create function public.space_my_views(p_space uuid) returns uuid[]
language plpgsql stable set search_path = '' as $$
declare
  v_member public.space_members := public.space_member(p_space);
begin
  return array(
    select view_id from (
      select distinct on (view_id) * from public.space_channels
      where space_id = p_space and view_id is not null
    ) channel
    where not public.space_is_open(channel) and public.space_shares_view(v_member, channel)
  );
end $$;

create function public.may_use_channel_topic(p_to_type boolean) returns boolean
language plpgsql stable security definer set search_path = '' as $$
begin
  return public.topic_id('spch') is not null and exists (
    select from public.space_channels channel
    where id = (select public.topic_id('spch')) and public.space_may(channel, case
      when not p_to_type then 'VIEW_CHANNEL'
      when is_thread then 'SEND_MESSAGES_IN_THREADS'
      else 'SEND_MESSAGES'
    end)
  );
end $$;
grant execute on function public.may_use_channel_topic to authenticated;

create policy "viewers hear a channel of a space" on realtime.messages for select to authenticated
  using (extension = 'broadcast' and (select public.may_use_channel_topic(false)));
create policy "writers type in a channel of a space" on realtime.messages for insert to authenticated
  with check (extension = 'broadcast' and (select public.may_use_channel_topic(true)));

-- The records in the app's format. Most of these functions have SQL-standard bodies (`return …`), so that
-- the planner can inline them into a query over thousands of rows.

-- A time as text in UTC, with milliseconds. The app sorts by these texts.
create function public.iso_time(p_time timestamptz) returns text
language sql stable return to_char(p_time at time zone 'utc', 'YYYY-MM-DD"T"HH24:MI:SS.MS"Z"');

create function public.space_json(s public.spaces) returns json
language sql stable
return json_build_object(
  'id', s.id, 'ownerId', s.owner_id, 'name', s.name, 'description', s.description,
  'iconUrl', s.icon_url, 'bannerUrl', s.banner_url, 'accent', s.accent, 'mode', s.mode,
  'isDiscoverable', s.is_discoverable, 'verificationLevel', s.verification_level,
  'defaultNotifications', s.default_notifications, 'systemChannelId', s.system_channel_id,
  'rulesChannelId', s.rules_channel_id, 'afkChannelId', s.afk_channel_id,
  'memberCount', s.member_count, 'createdAt', public.iso_time(s.created_at), 'keyVersion', s.key_version
);

create function public.space_role_json(r public.space_roles) returns json
language sql stable
return json_build_object(
  'id', r.id, 'spaceId', r.space_id, 'name', r.name, 'color', r.color, 'icon', r.icon,
  'position', r.position, 'permissions', r.permissions::text, 'hoist', r.hoist,
  'mentionable', r.mentionable, 'selfAssignable', r.self_assignable
);

create function public.space_member_json(m public.space_members) returns json
language sql stable
return json_build_object(
  'spaceId', m.space_id, 'userId', m.user_id, 'nickname', m.nickname, 'roleIds', m.role_ids,
  'joinedAt', public.iso_time(m.joined_at), 'timedOutUntil', public.iso_time(m.timed_out_until)
);

-- Without the online status, which members get from the space's presence instead.
create function public.space_user_json(p public.profiles, p_is_bot boolean) returns json
language sql stable
return json_build_object(
  'id', p.id, 'username', coalesce(p.username, ''),
  'displayName', coalesce(nullif(p.display_name, ''), p.username, ''),
  'avatarUrl', case when p.avatar_reference like 'http%' then p.avatar_reference end, 'isBot', p_is_bot
);

create function public.space_channel_json(c public.space_channels) returns json
language plpgsql stable set search_path = '' as $$
begin
  return json_build_object(
    'id', c.id, 'spaceId', c.space_id, 'type', c.type, 'parentId', c.parent_id, 'name', c.name,
    'topic', c.topic, 'position', c.position, 'synced', c.synced, 'userLimit', c.user_limit,
    'bitrate', c.bitrate, 'slowmodeSec', c.slowmode_sec, 'nsfw', c.nsfw, 'tags', c.tags,
    'requireTag', c.require_tag, 'ownerId', c.owner_id, 'appliedTags', c.applied_tags,
    'messageCount', c.message_count, 'starterMessageId', c.starter_message_id, 'locked', c.locked,
    'createdAt', public.iso_time(c.created_at), 'lastActivityAt', public.iso_time(c.last_activity_at),
    'lastMessageId', c.last_message_id, 'revision', c.revision,
    'overwrites', array(
      select json_build_object('type', type, 'id', id, 'allow', allow::text, 'deny', deny::text)
      from unnest(c.overwrites)
    )
  );
end $$;

-- Sending events. Nothing is sent about a space that is still being created, or about the parts of a
-- deleted one. Each event counts against the caller's allowance.

create function public.space_announce(p_space uuid, p_topics text[], p_type text, p_fields jsonb)
returns void
language plpgsql set search_path = '' as $$
begin
  if p_topics = '{}' or not exists (select from public.spaces where id = p_space and member_count > 0) then
    return;
  end if;
  perform public.spend('deliveries', cardinality(p_topics));
  perform public.announce(
    p_topics, 'ev', p_fields || jsonb_build_object('type', p_type, 'spaceId', p_space)
  );
end $$;

create function public.space_tell(p_space uuid, p_type text, p_fields jsonb default '{}') returns void
language sql set search_path = '' as $$
  select public.space_announce(p_space, array['space:' || p_space], p_type, p_fields)
$$;

create function public.space_topics_of(p_people uuid[]) returns text[]
language sql immutable set search_path = '' as $$
  select array(select distinct 'spuser:' || person from unnest(p_people) person where person is not null)
$$;

create function public.space_tell_people(
  p_space uuid, p_people uuid[], p_type text, p_fields jsonb default '{}'
) returns void
language sql set search_path = '' as $$
  select public.space_announce(p_space, public.space_topics_of(p_people), p_type, p_fields)
$$;

-- Whether all members see the channel. Every member sees every category.
create function public.space_is_for_all(p_channel public.space_channels) returns boolean
language sql stable
return p_channel.type = 'category' or public.space_is_open(p_channel);

-- The topics that reach all members who may view the channel, and nobody else.
create function public.space_viewer_topics(p_channel public.space_channels) returns text[]
language plpgsql stable set search_path = '' as $$
declare
  v_hidden public.space_channels := public.space_governing(p_channel);
begin
  if public.space_is_for_all(p_channel) then return array['space:' || p_channel.space_id]; end if;
  return ('spview:' || v_hidden.view_id) || public.space_topics_of(array(
    select user_id from public.space_members member
    where space_id = p_channel.space_id
      and user_id in (
        select id from unnest(v_hidden.overwrites)
        where type = 1 and public.space_holds(allow, 'VIEW_CHANNEL')
      )
      and not public.space_shares_view(member, v_hidden)
  ));
end $$;

-- `p_fields` may contain only ids, numbers and switches, because the channel may be hidden. The person
-- whom the event is about (`p_about`) always receives it, even if they can't view the channel.
create function public.space_tell_viewers(
  p_channel public.space_channels, p_type text, p_fields jsonb, p_about uuid default null
) returns void
language sql set search_path = '' as $$
  select public.space_announce(p_channel.space_id, public.space_viewer_topics(p_channel) || array(
    select 'spuser:' || p_about where p_about is not null
      and not public.space_holds(public.space_channel_permissions(p_channel, p_about), 'VIEW_CHANNEL')
  ), p_type, p_fields)
$$;

-- Sends a record that contains a name or a topic. For a hidden channel, the event has only its id, and
-- members who may view it load the record with space_get_channels.
create function public.space_tell_record(
  p_channel public.space_channels, p_type text, p_record jsonb, p_hint jsonb default '{}'
) returns void
language plpgsql set search_path = '' as $$
begin
  if public.space_is_for_all(p_channel) then
    perform public.space_tell(p_channel.space_id, p_type, p_record);
  else
    perform public.space_tell_viewers(
      p_channel, 'channel.changed', p_hint || jsonb_build_object('channelId', p_channel.id)
    );
  end if;
end $$;

-- Tells all members to load the space again, because they may now see other channels. Sent only once per
-- request.
create function public.space_refresh(p_space uuid) returns void
language plpgsql set search_path = '' as $$
begin
  if current_setting('halu.refreshed_space', true) = p_space::text then return; end if;
  perform set_config('halu.refreshed_space', p_space::text, true);
  perform public.space_tell(p_space, 'refresh');
end $$;

create function public.space_hint(p_channel uuid, p_messages uuid[]) returns void
language plpgsql set search_path = '' as $$
begin
  for start in 1 .. cardinality(p_messages) by 100 loop
    perform public.spend('deliveries');
    perform public.announce(array['spch:' || p_channel], 'ev', jsonb_build_object(
      'type', 'messages.changed', 'messageIds', p_messages[start : start + 99]
    ));
  end loop;
end $$;

-- Announces edited and deleted messages. A forum shows the start of its posts without joining their
-- topics, so a post also gets a new revision.
create function public.space_revise(p_channel uuid, p_messages uuid[]) returns void
language plpgsql set search_path = '' as $$
begin
  perform public.space_hint(p_channel, p_messages);
  update public.space_channels post set revision = revision + 1
  where id = p_channel
    and exists (select from public.space_channels where id = post.parent_id and type = 'forum');
end $$;

-- Triggers announce every change of these tables, also when an account is deleted.

create function public.tell_of_space() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    perform public.space_tell(old.id, 'space.remove');
    return old;
  end if;
  perform public.space_tell(new.id, 'space.upsert', jsonb_build_object('space', public.space_json(new)));
  return null;
end $$;
create trigger tell_of_change after update on public.spaces
  for each row execute function public.tell_of_space();
create trigger tell_of_end before delete on public.spaces
  for each row execute function public.tell_of_space();

create function public.tell_of_space_role() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    perform public.space_tell(old.space_id, 'role.remove', jsonb_build_object('roleId', old.id));
    perform public.space_refresh(old.space_id);
    return null;
  end if;
  perform public.space_tell(
    new.space_id, 'role.upsert', jsonb_build_object('role', public.space_role_json(new))
  );
  if (old.permissions # new.permissions) & public.space_bits('VIEW_CHANNEL', 'ADMINISTRATOR') <> 0 then
    perform public.space_refresh(new.space_id);
  end if;
  return null;
end $$;
create trigger tell after insert or update or delete on public.space_roles
  for each row execute function public.tell_of_space_role();

create function public.tell_of_space_channel() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_viewers uuid[];
begin
  if tg_op = 'DELETE' then
    -- A thread that is deleted with its channel needs no event of its own, and a forum can have
    -- thousands.
    if (public.space_governing(old)).id is null then return null; end if;
    perform public.space_tell_viewers(old, 'channel.remove', jsonb_build_object('channelId', old.id));
  elsif tg_op = 'UPDATE' and public.space_view_rules(old.overwrites) <> public.space_view_rules(new.overwrites) then
    perform public.space_refresh(new.space_id);
  elsif tg_op = 'INSERT' and not public.space_is_for_all(new) and not exists (
    select from public.space_channels where id <> new.id and view_id = (public.space_governing(new)).view_id
  ) then
    -- The view is new, so nobody has joined its topic yet. Above 100 viewers, send one event to the whole
    -- space: one for each viewer could exceed the caller's allowance.
    v_viewers := public.space_viewers(new);
    if cardinality(v_viewers) > 100 then
      perform public.space_refresh(new.space_id);
    else
      perform public.space_tell_people(new.space_id, v_viewers, 'refresh');
    end if;
  else
    perform public.space_tell_record(
      new, 'channel.upsert', jsonb_build_object('channel', public.space_channel_json(new)),
      case when new.revision > old.revision then jsonb_build_object('revision', new.revision) else '{}' end
    );
  end if;
  return null;
end $$;
create trigger tell after insert or delete on public.space_channels
  for each row execute function public.tell_of_space_channel();
-- Without new messages, for which space_post sends a smaller event.
create trigger tell_of_change after update on public.space_channels
  for each row when (old.last_message_id is not distinct from new.last_message_id)
  execute function public.tell_of_space_channel();

create function public.tell_of_space_member() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    perform public.space_tell(old.space_id, 'member.remove', jsonb_build_object('userId', old.user_id));
    update public.spaces set member_count = member_count - 1 where id = old.space_id;
    return null;
  end if;
  update public.spaces set member_count = member_count + 1 where id = new.space_id;
  perform public.space_tell(new.space_id, 'member.upsert', jsonb_build_object(
    'member', public.space_member_json(new),
    'user', public.space_user_json(profile, exists (select from public.bots where user_id = profile.id))
  ))
  from public.profiles profile where id = new.user_id;
  -- So that the new member's other devices show the space.
  perform public.space_tell_people(new.space_id, array[new.user_id], 'space.joined');
  return null;
end $$;
create trigger tell after insert or delete on public.space_members
  for each row execute function public.tell_of_space_member();

-- Announces a changed member. Not a trigger, because deleting a role changes thousands of members, and a
-- single refresh covers that.
create function public.space_tell_member(p_space uuid, p_user uuid) returns void
language sql set search_path = '' as $$
  select public.space_tell(p_space, 'member.upsert', jsonb_build_object(
    'member', public.space_member_json(public.space_member(p_space, p_user))
  ))
$$;
