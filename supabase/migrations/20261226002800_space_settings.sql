-- Creating, loading, changing and deleting whole spaces, and the notification settings of each member.

insert into public.limits values ('spaces', 20, '1 day');

-- Add the roles and channels of a new space. The app has created these records from a template, with
-- their ids. Only the fields that a template sets are used.
create function public.space_add_roles(p_space uuid, p_roles jsonb) returns void
language sql set search_path = '' as $$
  insert into public.space_roles (
    id, space_id, position, name, color, icon, permissions, hoist, mentionable, self_assignable
  )
  select id, p_space, row_number() over (order by id <> p_space, position) - 1,
    case when id = p_space then '@everyone' else name end, color, icon,
    permissions & public.space_all_bits(), hoist, mentionable, "selfAssignable" is true
  from jsonb_to_recordset(p_roles) role (
    id uuid, position integer, name text, color integer, icon text, permissions bigint,
    hoist boolean, mentionable boolean, "selfAssignable" boolean
  )
$$;

create function public.space_add_channels(p_space uuid, p_channels jsonb) returns void
language sql set search_path = '' as $$
  with given as (
    select * from jsonb_to_recordset(p_channels) channel (
      id uuid, type text, "parentId" uuid, name text, topic text, position integer, overwrites jsonb,
      synced boolean, "userLimit" integer, tags jsonb
    )
    where type not like '%thread'
  )
  insert into public.space_channels (
    id, space_id, type, parent_id, name, topic, position, synced, user_limit, overwrites, tags
  )
  select id, p_space, type,
    (
      select category.id from given category
      where category.id = given."parentId" and category.type = 'category' and given.type <> 'category'
    ),
    name, topic, position, synced is true, coalesce("userLimit", 0),
    array(
      select (0, id, allow, deny & ~allow)::public.space_overwrite from (
        select id, min(place) as place, bit_or(allow) & public.space_all_bits() as allow,
          bit_or(deny) & public.space_all_bits() as deny
        from rows from (jsonb_to_recordset(overwrites) as (id uuid, allow bigint, deny bigint))
          with ordinality overwrite (id, allow, deny, place)
        group by id
      ) merged
      where id in (select id from public.space_roles where space_id = p_space) and allow | deny <> 0
      order by place
    ),
    to_jsonb(array(
      select tag from jsonb_to_recordset(tags) tag (id uuid, name text, emoji text)
      where tag.id is not null and tag.name is not null
    ))
  from given
$$;

create function public.space_create(p_payload public.sent_json) returns json
language plpgsql security definer set search_path = '' as $$
declare
  v_given jsonb := p_payload -> 'space';
  v_id uuid := v_given ->> 'id';
  v_name text := public.trimmed(v_given ->> 'name');
  v_made json;
begin
  perform public.space_begin(v_id);
  perform public.insist(v_name is not null, 'Give your Space a name.');
  perform public.insist(jsonb_array_length(p_payload -> 'roles') <= 250, 'Role limit reached (250).');
  perform public.insist(
    jsonb_array_length(p_payload -> 'channels') <= 100 and octet_length(p_payload::text) <= 200000,
    'Something went wrong'
  );

  insert into public.spaces (id, owner_id, name, icon_url, accent, mode)
  values (
    v_id, public.my_id(), v_name, substring(v_given ->> 'iconUrl' from '^https?://.*'),
    v_given ->> 'accent', v_given ->> 'mode'
  ) on conflict (id) do nothing;
  if not found then
    -- A repeated request: return the existing space, if it belongs to the caller.
    select public.space_json(space) into v_made from public.spaces space
    where id = v_id and owner_id = public.my_id();
    perform public.insist(found, 'Something went wrong');
    return v_made;
  end if;
  perform public.spend('spaces');
  perform public.space_add_roles(v_id, p_payload -> 'roles');
  perform public.space_require_role_of(v_id, v_id);
  perform public.space_add_channels(v_id, p_payload -> 'channels');
  update public.spaces set
    system_channel_id = (v_given ->> 'systemChannelId')::uuid,
    afk_channel_id = (v_given ->> 'afkChannelId')::uuid
  where id = v_id;

  insert into public.space_members (space_id, user_id, role_ids)
  values (v_id, public.my_id(), public.space_roles_among(
    v_id, array(select jsonb_array_elements_text(p_payload -> 'creatorRoleIds')::uuid)
  ));
  perform public.space_post_notice(v_id, 'system', format(
    'Welcome to **%s**! This is the beginning of your Space. Invite friends to get started.', v_name
  ));
  perform public.space_audit(v_id, 'SPACE_UPDATE', 'created the Space ' || v_name);
  return (select public.space_json(space) from public.spaces space where id = v_id);
end $$;
grant execute on function public.space_create to authenticated;

-- Returns the caller's spaces, oldest first. Each has its views, because an app joins their topics before
-- it loads the space.
create function public.space_list_mine() returns json
language sql stable security definer set search_path = '' as $$
  select coalesce(json_agg(
    public.space_json(space)::jsonb || jsonb_build_object('views', public.space_my_views(id))
    order by created_at
  ), '[]')
  from public.spaces space where id = any (array(select public.my_space_ids()))
$$;
grant execute on function public.space_list_mine to authenticated;

-- Returns everything that the caller may see of a space, except messages. Null for non-members.
create function public.space_get_snapshot(p_space uuid) returns json
language plpgsql stable security definer set search_path = '' as $$
declare
  v_viewed uuid[] := array(select channel_id from public.space_my_channels(p_space));
  v_people uuid[];
begin
  if public.space_rank(p_space) < 0 then return null; end if;
  -- Includes banned people for members who may ban, because the list of bans shows names.
  v_people := array(
    select user_id from public.space_members where space_id = p_space
    union all
    select user_id from public.space_bans
    where space_id = p_space and (select public.space_has(p_space, 'BAN_MEMBERS'))
  );
  return json_build_object(
    'space', (select public.space_json(space) from public.spaces space where id = p_space),
    'roles', array(
      select public.space_role_json(role) from public.space_roles role
      where space_id = p_space order by position
    ),
    'members', array(
      select public.space_member_json(member) from public.space_members member where space_id = p_space
    ),
    'channels', array(
      select public.space_channel_json(channel) from public.space_channels channel
      where space_id = p_space and (type = 'category' or id in (select unnest(v_viewed)))
      order by position, created_at
    ),
    'voiceStates', array(
      select public.space_voice_json(state) from public.space_voice_states state
      where space_id = p_space and (channel_id = any (v_viewed) or user_id = (select public.my_id()))
      order by joined_at
    ),
    'stages', array(
      select public.space_stage_json(stage) from public.space_stages stage where channel_id = any (v_viewed)
    ),
    'users', array(
      select public.space_user_json(profile, bot.user_id is not null)
      from public.profiles profile left join public.bots bot on bot.user_id = profile.id
      where profile.id = any (v_people)
    ),
    'views', public.space_my_views(p_space)
  );
end $$;
grant execute on function public.space_get_snapshot to authenticated;

-- Returns those of the channels that the caller may view, with their stages.
create function public.space_get_channels(p_channels uuid[]) returns json
language sql stable security definer set search_path = '' as $$
  select json_build_object(
    'channels', coalesce(json_agg(public.space_channel_json(channel)), '[]'),
    'stages', coalesce(
      json_agg(public.space_stage_json(stage)) filter (where stage.channel_id is not null), '[]'
    )
  )
  from public.space_channels channel left join public.space_stages stage on channel_id = channel.id
  where channel.id = any (p_channels[:500]) and public.space_may(channel, 'VIEW_CHANNEL')
$$;
grant execute on function public.space_get_channels to authenticated;

create function public.space_update(p_space uuid, p_patch public.sent_json) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_system_channel uuid := p_patch ->> 'systemChannelId';
begin
  perform public.space_begin(p_space);
  perform public.space_require(p_space, 'MANAGE_SPACE');
  perform public.insist(
    not p_patch ? 'name' or public.trimmed(p_patch ->> 'name') is not null, 'Give your Space a name.'
  );
  perform public.space_require_channel_of(p_space, v_system_channel);
  update public.spaces set
    name = coalesce(public.trimmed(p_patch ->> 'name'), name),
    -- Normalized, because searches compare normalized texts.
    description = case
      when p_patch ? 'description' then normalize(p_patch ->> 'description') else description
    end,
    accent = coalesce(p_patch ->> 'accent', accent),
    is_discoverable = coalesce((p_patch ->> 'isDiscoverable')::boolean, is_discoverable),
    system_channel_id = case when p_patch ? 'systemChannelId' then v_system_channel else system_channel_id end,
    default_notifications = coalesce((p_patch ->> 'defaultNotifications')::integer, default_notifications)
  where id = p_space;
  perform public.space_audit(p_space, 'SPACE_UPDATE', 'updated ' || public.keys_among(
    p_patch, 'name', 'description', 'accent', 'isDiscoverable', 'systemChannelId', 'defaultNotifications'
  ));
end $$;
grant execute on function public.space_update to authenticated;

create function public.space_delete(p_space uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform public.space_begin(p_space);
  if public.is_gone('public.spaces', p_space) then return; end if;
  delete from public.spaces where id = p_space and owner_id = public.my_id();
  perform public.insist(found, 'Only the owner can delete a Space.');
end $$;
grant execute on function public.space_delete to authenticated;

create table public.space_notification_settings (
  user_id uuid not null,
  space_id uuid not null,
  -- Null for the settings of the whole space.
  channel_id uuid references public.space_channels on delete cascade,
  level text check (level in ('all', 'mentions', 'nothing')),
  muted_until timestamptz check (isfinite(muted_until)),
  unique nulls not distinct (user_id, space_id, channel_id),
  foreign key (space_id, user_id) references public.space_members on delete cascade
);
create index space_notification_settings_channel_id on public.space_notification_settings (channel_id);
alter table public.space_notification_settings enable row level security;
grant select on public.space_notification_settings to authenticated;
create policy "own settings" on public.space_notification_settings for select to authenticated
  using (user_id = (select public.my_id()));

create function public.space_set_notification(
  p_space uuid, p_channel uuid, p_level public.sent_text, p_muted_until timestamptz
) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform public.insist(public.space_rank(p_space) >= 0, 'Space not found');
  perform public.space_require_channel_of(p_space, p_channel);
  insert into public.space_notification_settings
  values (public.my_id(), p_space, p_channel, p_level, p_muted_until)
  on conflict (user_id, space_id, channel_id) do update set level = p_level, muted_until = p_muted_until;
end $$;
grant execute on function public.space_set_notification to authenticated;
