-- The channels of a space, their categories and their overwrites.

-- Threads count, too, because every member loads all of them.
insert into public.limits values ('space channels', 100, '1 hour');

-- Adds an overwrite in place of the old one for the same role or member. A permission that is both
-- allowed and denied is allowed. Without any permissions, the old overwrite is only removed.
create function public.space_with_overwrite(
  p_overwrites public.space_overwrite[], p_type integer, p_id uuid, p_allow bigint, p_deny bigint
) returns public.space_overwrite[]
language sql immutable set search_path = '' as $$
  select array(select other from unnest(p_overwrites) other where (type, id) <> (p_type, p_id))
    || array(
      select (p_type, p_id, p_allow, p_deny & ~p_allow)::public.space_overwrite
      where p_allow | p_deny <> 0
    )
$$;

-- Takes the permissions in `p_changed` from `p_wanted`, and all others from `p_stored`.
create function public.space_with_changed(p_stored bigint, p_wanted bigint, p_changed bigint) returns bigint
language sql immutable
return (p_stored & ~p_changed) | (p_wanted & p_changed);

-- Allows a role or member to view the channel, in addition to their existing overwrite.
create function public.space_with_view(
  p_overwrites public.space_overwrite[], p_type integer, p_id uuid
) returns public.space_overwrite[]
language sql immutable set search_path = '' as $$
  select public.space_with_overwrite(
    p_overwrites, p_type, p_id,
    coalesce(bit_or(allow), 0) | public.space_bit('VIEW_CHANNEL'), coalesce(bit_or(deny), 0)
  )
  from unnest(p_overwrites) where type = p_type and id = p_id
$$;

-- Returns the category in which a channel is to be placed, or an empty record for none. A category can't
-- be inside another.
create function public.space_category_for(p_space uuid, p_type text, p_parent uuid)
returns public.space_channels
language plpgsql set search_path = '' as $$
declare
  v_category public.space_channels;
begin
  if p_parent is null or p_type = 'category' then return v_category; end if;
  select * into v_category from public.space_channels
  where space_id = p_space and id = p_parent and type = 'category';
  perform public.insist(found, 'Channel not found');
  return v_category;
end $$;

create function public.space_require_role_of(p_space uuid, p_role uuid) returns void
language sql set search_path = '' as $$
  select public.insist(
    exists (select from public.space_roles where space_id = p_space and id = p_role), 'Role not found'
  )
$$;

create function public.space_require_member_of(p_space uuid, p_user uuid) returns void
language sql set search_path = '' as $$
  -- Non-members always get this refusal, so that they can't find out who is a member.
  select public.insist(
    public.space_rank(p_space) >= 0 and public.space_rank(p_space, p_user) >= 0, 'Member not found'
  )
$$;

create trigger use_id_once after insert or delete on public.space_channels
  for each row execute function public.use_id_once();

create function public.space_create_channel(
  p_space uuid, p_type public.sent_text, p_name public.sent_text, p_parent uuid,
  p_topic public.sent_text, p_private boolean, p_allow_roles public.sent_ids, p_user_limit integer,
  p_id uuid default gen_random_uuid()
) returns json
language plpgsql security definer set search_path = '' as $$
declare
  v_parent public.space_channels;
  v_channel public.space_channels;
  v_name text := public.trimmed(p_name);
  v_overwrites public.space_overwrite[];
  v_role uuid;
begin
  perform public.space_begin(p_space);
  v_parent := public.space_category_for(p_space, p_type, p_parent);
  if v_parent.id is null then
    perform public.space_require(p_space, 'MANAGE_CHANNELS');
  else
    perform public.space_require_in(v_parent, 'MANAGE_CHANNELS');
  end if;
  -- A repeated request: the channel already exists.
  select * into v_channel from public.space_channels where id = p_id and space_id = p_space;
  if found then
    perform public.space_require_in(v_channel, 'VIEW_CHANNEL');
    return public.space_channel_json(v_channel);
  end if;
  perform public.insist(p_type not like '%thread', 'You can’t create threads here.');
  -- Text channels get names like "looking-for-group", in any script.
  if p_type in ('text', 'announcement', 'forum') then
    v_name := regexp_replace(
      regexp_replace(lower(v_name), '\s+', '-', 'g'), '[^a-z0-9_\u00c0-\U0010ffff-]', '', 'g'
    );
  end if;
  perform public.insist(v_name <> '', 'Channel name is required.');

  v_overwrites := coalesce(v_parent.overwrites, '{}');
  if p_private then
    v_overwrites := public.space_with_overwrite(v_overwrites, 0, p_space, 0, public.space_bit('VIEW_CHANNEL'));
    foreach v_role in array coalesce(p_allow_roles[:250], '{}') loop
      perform public.space_require_role_of(p_space, v_role);
      v_overwrites := public.space_with_view(v_overwrites, 0, v_role);
    end loop;
    v_overwrites := public.space_with_view(v_overwrites, 1, public.my_id());
  end if;

  perform public.spend('space channels');
  insert into public.space_channels (
    id, space_id, type, parent_id, name, topic, position, overwrites, synced, user_limit, tags
  ) values (
    p_id, p_space, p_type, v_parent.id, v_name, p_topic,
    (
      -- Stay within the integer range, because the highest position may already be in use.
      select coalesce(least(max(position), 2147483646) + 1, 0) from public.space_channels
      where space_id = p_space and parent_id is not distinct from v_parent.id
    ),
    v_overwrites, v_parent.id is not null and p_private is not true, coalesce(p_user_limit, 0),
    case when p_type = 'forum' then jsonb_build_array(
      jsonb_build_object('id', gen_random_uuid(), 'name', 'Question', 'emoji', '❓'),
      jsonb_build_object('id', gen_random_uuid(), 'name', 'Discussion', 'emoji', '💬')
    ) else '[]' end
  ) returning * into v_channel;
  perform public.space_audit(
    p_space, 'CHANNEL_CREATE', format('created %s channel %s', p_type, v_name), p_id
  );
  return public.space_channel_json(v_channel);
end $$;
grant execute on function public.space_create_channel to authenticated;

create function public.space_require_managing(p_channel public.space_channels) returns void
language sql set search_path = '' as $$
  select public.space_require_in(
    p_channel, case when p_channel.is_thread then 'MANAGE_THREADS' else 'MANAGE_CHANNELS' end
  )
$$;

create function public.space_update_channel(p_channel uuid, p_patch public.sent_json) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_channel public.space_channels := public.space_begin_in(p_channel);
  v_keys text[] := case
    when v_channel.is_thread then array['name', 'topic', 'locked']
    else array['name', 'topic', 'slowmodeSec', 'nsfw', 'requireTag', 'userLimit', 'bitrate']
  end;
  v_patch jsonb := coalesce(
    (select jsonb_object_agg(key, value) from jsonb_each(p_patch) where key = any (v_keys)), '{}'
  );
  -- Members may rename threads that they started. Locking one needs the right to manage it.
  v_is_own boolean := coalesce(v_channel.owner_id = public.my_id(), false) and not v_patch ? 'locked'
    and public.space_may(v_channel, 'VIEW_CHANNEL');
begin
  if not v_is_own then perform public.space_require_managing(v_channel); end if;
  perform public.space_require_no_timeout(v_channel.space_id);
  perform public.insist(
    not v_patch ? 'name' or public.trimmed(v_patch ->> 'name') is not null, 'Channel name is required.'
  );

  update public.space_channels set
    name = coalesce(public.trimmed(v_patch ->> 'name'), name),
    topic = case when v_patch ? 'topic' then v_patch ->> 'topic' else topic end,
    slowmode_sec = coalesce((v_patch ->> 'slowmodeSec')::integer, slowmode_sec),
    nsfw = coalesce((v_patch ->> 'nsfw')::boolean, nsfw),
    require_tag = coalesce((v_patch ->> 'requireTag')::boolean, require_tag),
    user_limit = coalesce((v_patch ->> 'userLimit')::integer, user_limit),
    bitrate = coalesce((v_patch ->> 'bitrate')::integer, bitrate),
    locked = coalesce((v_patch ->> 'locked')::boolean, locked)
  where id = p_channel returning * into v_channel;
  perform public.space_audit(
    v_channel.space_id, 'CHANNEL_UPDATE',
    format('updated #%s (%s)', v_channel.name, public.keys_among(v_patch, variadic v_keys)), p_channel,
    p_is_routine => v_is_own
  );
end $$;
grant execute on function public.space_update_channel to authenticated;

-- Removes the link to a deleted thread from the message that started it. Otherwise nobody could start another
-- thread from that message.
create function public.space_unlink_thread(p_thread public.space_channels) returns void
language plpgsql set search_path = '' as $$
begin
  update public.space_messages set thread_id = null
  where id = p_thread.starter_message_id and thread_id = p_thread.id;
  if found then perform public.space_hint(p_thread.parent_id, array[p_thread.starter_message_id]); end if;
end $$;

-- Also deletes the channel's threads. The channels of a deleted category move to the top level.
create function public.space_delete_channel(p_channel uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_channel public.space_channels;
begin
  if public.is_gone('public.space_channels', p_channel) then return; end if;
  v_channel := public.space_begin_in(p_channel);
  perform public.space_require_managing(v_channel);
  update public.space_channels set parent_id = null where parent_id = p_channel and not is_thread;
  delete from public.space_channels where id = p_channel;
  perform public.space_unlink_thread(v_channel);
  perform public.space_audit(v_channel.space_id, 'CHANNEL_DELETE', 'deleted #' || v_channel.name, p_channel);
end $$;
grant execute on function public.space_delete_channel to authenticated;

-- Channels that the caller may not view stay where they are, because other members might see them in the
-- new category.
create function public.space_reorder_channels(p_space uuid, p_order public.sent_json) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_move record;
  v_parent public.space_channels;
begin
  perform public.space_begin(p_space);
  perform public.space_require(p_space, 'MANAGE_CHANNELS');
  for v_move in
    select distinct on (id) id, type, wanted."parentId" as parent_id, wanted.position
    from jsonb_to_recordset(p_order) wanted (id uuid, "parentId" uuid, position integer)
    join public.space_channels using (id)
    where space_id = p_space and not is_thread
      and (type = 'category' or id in (select channel_id from public.space_my_channels(p_space)))
  loop
    v_parent := public.space_category_for(p_space, v_move.type, v_move.parent_id);
    update public.space_channels set
      parent_id = v_parent.id,
      position = v_move.position,
      overwrites = case
        when synced and v_parent.id is not null and v_parent.id is distinct from parent_id
        then v_parent.overwrites else overwrites
      end
    where id = v_move.id and (parent_id, position) is distinct from (v_parent.id, v_move.position);
  end loop;
end $$;
grant execute on function public.space_reorder_channels to authenticated;

-- Sets the permissions of a role or member in a channel. Without any permissions, removes the overwrite,
-- even if the member has left. `p_known_allow` and `p_known_deny` are what the caller saw before the
-- change. Permissions that others have switched since then stay as they are. Without them, the overwrite
-- is replaced.
create function public.space_set_overwrite(
  p_channel uuid, p_type integer, p_target uuid, p_allow public.sent_text, p_deny public.sent_text,
  p_known_allow public.sent_text default null, p_known_deny public.sent_text default null
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_channel public.space_channels := public.space_begin_in(p_channel);
  v_changed bigint := coalesce(
    (p_allow::bigint # p_known_allow::bigint) | (p_deny::bigint # p_known_deny::bigint), -1
  );
  v_allow bigint;
  v_deny bigint;
  v_bits bigint;
begin
  select
    public.space_with_changed(coalesce(bit_or(allow), 0), p_allow::bigint, v_changed),
    public.space_with_changed(coalesce(bit_or(deny), 0), p_deny::bigint, v_changed)
  into v_allow, v_deny
  from unnest(v_channel.overwrites) where type = p_type and id = p_target;
  v_bits := v_allow | v_deny;
  perform public.space_require_in(v_channel, 'MANAGE_ROLES', 'Manage Permissions');
  perform public.insist(not v_channel.is_thread, 'Channel not found');
  perform public.insist(
    v_bits & ~public.space_base_permissions(public.space_member(v_channel.space_id)) = 0,
    'You can''t allow or deny permissions you don''t have yourself.'
  );
  perform public.insist(p_type in (0, 1) and p_target is not null, 'Role not found');
  if v_bits <> 0 and p_type = 0 then
    perform public.space_require_role_of(v_channel.space_id, p_target);
  elsif v_bits <> 0 then
    perform public.space_require_member_of(v_channel.space_id, p_target);
  end if;

  update public.space_channels set
    overwrites = public.space_with_overwrite(
      v_channel.overwrites, p_type, p_target, v_allow, v_deny
    ),
    synced = synced and v_channel.type = 'category'
  where id = p_channel or parent_id = p_channel and synced;
  perform public.space_audit(
    v_channel.space_id, 'OVERWRITE_UPDATE', 'changed permissions on #' || v_channel.name, p_channel
  );
end $$;
grant execute on function public.space_set_overwrite to authenticated;

create function public.space_sync_channel(p_channel uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_channel public.space_channels := public.space_begin_in(p_channel);
begin
  perform public.space_require_in(v_channel, 'MANAGE_ROLES', 'Manage Permissions');
  update public.space_channels channel set overwrites = category.overwrites, synced = true
  from public.space_channels category
  where channel.id = p_channel and category.id = channel.parent_id and category.type = 'category';
  perform public.insist(found, 'This channel is not in a category.');
end $$;
grant execute on function public.space_sync_channel to authenticated;
