-- The roles of a space, their members, and nicknames.

-- Whether the caller may edit, delete, assign and remove a role. Rank also limits administrators.
create function public.space_may_manage(p_role public.space_roles) returns boolean
language sql stable
return public.space_has((p_role).space_id, 'MANAGE_ROLES')
  and (p_role).position < public.space_rank((p_role).space_id);

create function public.space_may_grant(p_space uuid, p_bits bigint) returns boolean
language sql stable
return p_bits & ~public.space_base_permissions(public.space_member(p_space)) = 0;

create function public.space_begin_with_role(p_role uuid) returns public.space_roles
language plpgsql set search_path = '' as $$
declare
  v_role public.space_roles;
begin
  perform public.space_begin((select space_id from public.space_roles where id = p_role));
  select * into v_role from public.space_roles where id = p_role;
  perform public.insist(found, 'Role not found');
  return v_role;
end $$;

create trigger use_id_once after insert or delete on public.space_roles
  for each row execute function public.use_id_once();

-- Adds a role right below the caller's highest role.
create function public.space_create_role(
  p_space uuid, p_patch public.sent_json, p_id uuid default gen_random_uuid()
) returns json
language plpgsql security definer set search_path = '' as $$
declare
  v_bits bigint := coalesce((p_patch ->> 'permissions')::bigint, 0);
  v_count integer;
  v_position integer;
  v_role public.space_roles;
begin
  perform public.space_begin(p_space);
  perform public.space_require(p_space, 'MANAGE_ROLES');
  -- A repeated request: the role already exists.
  select * into v_role from public.space_roles where id = p_id and space_id = p_space;
  if found then return public.space_role_json(v_role); end if;
  select count(*) into v_count from public.space_roles where space_id = p_space;
  perform public.insist(v_count < 250, 'Role limit reached (250).');

  v_position := least(greatest(1, public.space_rank(p_space)), v_count);
  update public.space_roles set position = position + 1 where space_id = p_space and position >= v_position;
  insert into public.space_roles (
    id, space_id, position, name, color, icon, permissions, hoist, mentionable, self_assignable
  ) values (
    p_id, p_space, v_position, coalesce(public.trimmed(p_patch ->> 'name'), 'new role'),
    coalesce((p_patch ->> 'color')::integer, 0), p_patch ->> 'icon',
    case when public.space_may_grant(p_space, v_bits) then v_bits else 0 end,
    (p_patch ->> 'hoist')::boolean is true, (p_patch ->> 'mentionable')::boolean is true,
    (p_patch ->> 'selfAssignable')::boolean is true
  ) returning * into v_role;
  perform public.space_audit(p_space, 'ROLE_CREATE', 'created role ' || v_role.name, p_id);
  return public.space_role_json(v_role);
end $$;
grant execute on function public.space_create_role to authenticated;

-- `p_known` are the permissions that the caller saw before the change. Permissions that others have
-- switched since then stay as they are.
create function public.space_update_role(
  p_role uuid, p_patch public.sent_json, p_known public.sent_text default null
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_role public.space_roles := public.space_begin_with_role(p_role);
  v_wanted bigint := (p_patch ->> 'permissions')::bigint;
  v_bits bigint := coalesce(
    public.space_with_changed(v_role.permissions, v_wanted, coalesce(v_wanted # p_known::bigint, -1)),
    v_role.permissions
  );
begin
  if p_role = v_role.space_id then
    perform public.space_require(p_role, 'MANAGE_ROLES');
    p_patch := p_patch - array['name', 'color', 'hoist'];
  else
    perform public.insist(
      public.space_may_manage(v_role), 'You can only edit roles below your highest role.'
    );
  end if;
  perform public.insist(
    public.space_may_grant(v_role.space_id, v_bits # v_role.permissions),
    'You can''t change permissions you don''t have yourself.'
  );

  update public.space_roles set
    name = coalesce(public.trimmed(coalesce(p_patch ->> 'name', name)), 'new role'),
    color = coalesce((p_patch ->> 'color')::integer, color),
    icon = case when p_patch ? 'icon' then p_patch ->> 'icon' else icon end,
    permissions = v_bits,
    hoist = coalesce((p_patch ->> 'hoist')::boolean, hoist),
    mentionable = coalesce((p_patch ->> 'mentionable')::boolean, mentionable),
    self_assignable = coalesce((p_patch ->> 'selfAssignable')::boolean, self_assignable)
  where id = p_role returning * into v_role;
  perform public.space_audit(v_role.space_id, 'ROLE_UPDATE', 'updated role ' || v_role.name, p_role);
end $$;
grant execute on function public.space_update_role to authenticated;

create function public.space_delete_role(p_role uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_role public.space_roles;
begin
  if public.is_gone('public.space_roles', p_role) then return; end if;
  v_role := public.space_begin_with_role(p_role);
  perform public.insist(p_role <> v_role.space_id, '@everyone can''t be deleted.');
  perform public.insist(
    public.space_may_manage(v_role), 'You can only delete roles below your highest role.'
  );
  update public.space_members set role_ids = array_remove(role_ids, p_role)
  where space_id = v_role.space_id and p_role = any (role_ids);
  update public.space_channels set overwrites = public.space_with_overwrite(overwrites, 0, p_role, 0, 0)
  where space_id = v_role.space_id and p_role in (select id from unnest(overwrites));
  delete from public.space_roles where id = p_role;
  update public.space_roles set position = position - 1
  where space_id = v_role.space_id and position > v_role.position;
  perform public.space_audit(v_role.space_id, 'ROLE_DELETE', 'deleted role ' || v_role.name, p_role);
end $$;
grant execute on function public.space_delete_role to authenticated;

-- Returns the ids that are roles of this space, without @everyone and duplicates, in the given order.
create function public.space_roles_among(p_space uuid, p_ids uuid[]) returns uuid[]
language sql stable set search_path = '' as $$
  select array(
    select id from public.space_roles
    where space_id = p_space and id = any (p_ids) and id <> p_space
    order by array_position(p_ids, id)
  )
$$;

-- `p_ids` starts with the highest role. The listed roles only swap their positions with each other, and
-- all others keep theirs.
create function public.space_reorder_roles(p_space uuid, p_ids public.sent_ids) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_places integer[];
  v_rank integer;
  v_highest integer;
begin
  perform public.space_begin(p_space);
  perform public.space_require(p_space, 'MANAGE_ROLES');
  v_rank := public.space_rank(p_space);
  p_ids := public.space_roles_among(p_space, p_ids);
  v_places := array(select position from public.space_roles where id = any (p_ids) order by 1 desc);

  -- The highest new position is also the highest old one, because the moved roles only swap positions. So
  -- one check covers both.
  with moved as (
    update public.space_roles set position = v_places[array_position(p_ids, id)]
    where id = any (p_ids) and position <> v_places[array_position(p_ids, id)]
    returning position
  )
  select max(position) into v_highest from moved;
  perform public.insist(
    v_highest is null or v_highest < v_rank, 'You can''t move roles at or above your highest role.'
  );
  perform public.space_audit(p_space, 'ROLE_UPDATE', 'reordered roles');
end $$;
grant execute on function public.space_reorder_roles to authenticated;

-- Sets all roles of a member. `p_known` are the roles that the caller saw before the change. Roles that
-- others have assigned or removed since then stay as they are.
create function public.space_set_member_roles(
  p_space uuid, p_user uuid, p_roles public.sent_ids, p_known public.sent_ids default null
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_held uuid[];
  v_role public.space_roles;
  v_is_routine boolean := p_user = public.my_id();
begin
  perform public.space_begin(p_space);
  perform public.space_require_member_of(p_space, p_user);
  v_held := (public.space_member(p_space, p_user)).role_ids;
  p_known := coalesce(p_known, v_held);
  p_roles := public.space_roles_among(p_space, array(
    select id from unnest(p_roles) id where id <> all (p_known) or id = any (v_held)
    union all
    select id from unnest(v_held) id where id <> all (p_known)
  ));
  for v_role in
    select * from public.space_roles
    where space_id = p_space and (id = any (v_held)) <> (id = any (p_roles))
    order by array_position(v_held || p_roles, id)
  loop
    perform public.insist(
      v_role.self_assignable and p_user = public.my_id() or public.space_may_manage(v_role),
      format('You can''t assign or remove %s.', v_role.name)
    );
    v_is_routine := v_is_routine and v_role.self_assignable;
  end loop;
  if not found then return; end if;

  update public.space_members set role_ids = p_roles where space_id = p_space and user_id = p_user;
  perform public.space_audit(
    p_space, 'MEMBER_ROLE_UPDATE', 'updated roles for ' || public.space_name_of(p_user), p_user,
    p_is_routine => v_is_routine
  );
  perform public.space_tell_member(p_space, p_user);
  perform public.space_tell_people(p_space, array[p_user], 'refresh');
end $$;
grant execute on function public.space_set_member_roles to authenticated;

create function public.space_set_nickname(p_space uuid, p_user uuid, p_nick public.sent_text)
returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform public.space_begin(p_space);
  perform public.space_require_member_of(p_space, p_user);
  if p_user = public.my_id() then
    perform public.space_require(p_space, 'CHANGE_NICKNAME');
  else
    perform public.insist(
      public.space_may_moderate(p_space, p_user, 'MANAGE_NICKNAMES'),
      'You can''t change this member''s nickname.'
    );
  end if;
  update public.space_members set nickname = public.trimmed(p_nick)
  where space_id = p_space and user_id = p_user;
  perform public.space_tell_member(p_space, p_user);
end $$;
grant execute on function public.space_set_nickname to authenticated;
