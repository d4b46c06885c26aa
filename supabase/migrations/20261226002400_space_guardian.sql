-- Guardian: a space's rules for blocking messages.

create table public.space_guardian_rules (
  space_id uuid references public.spaces on delete cascade,
  id uuid,
  name text not null check (char_length(name) <= 100),
  kind text not null check (kind in ('keyword', 'invites', 'links', 'mention_spam')),
  keywords text[] not null check (octet_length(keywords::text) <= 20000),
  -- The beginnings of invite links. The app sends them, because it knows its own address and those of
  -- other services.
  invite_links text[] not null check (octet_length(invite_links::text) <= 2000),
  mention_limit integer,
  enabled boolean not null,
  exempt_role_ids uuid[] not null,
  -- The rules are checked in this order.
  saved_at timestamptz not null default clock_timestamp(),
  primary key (space_id, id)
);
alter table public.space_guardian_rules enable row level security;
grant select on public.space_guardian_rules to authenticated;
-- Other members don't get the rules, because they could avoid the blocked words.
create policy "managers read" on public.space_guardian_rules for select to authenticated
  using (space_id = any (array(select public.my_space_ids_with('MANAGE_SPACE'))));

create function public.space_save_guardian_rule(p_rule public.sent_json) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_rule record;
begin
  select * into v_rule from jsonb_to_record(p_rule) as given (
    id uuid, "spaceId" uuid, name text, kind text, keywords text[], "inviteLinks" text[],
    "mentionLimit" integer, enabled boolean, "exemptRoleIds" uuid[]
  );
  perform public.space_begin(v_rule."spaceId");
  perform public.space_require(v_rule."spaceId", 'MANAGE_SPACE');
  perform public.spend('bytes', octet_length(p_rule::text));

  delete from public.space_guardian_rules where space_id = v_rule."spaceId" and id = v_rule.id;
  insert into public.space_guardian_rules values (
    v_rule."spaceId", v_rule.id, v_rule.name, v_rule.kind,
    array(select word from unnest(v_rule.keywords) word where word is not null),
    coalesce(v_rule."inviteLinks", '{}'), v_rule."mentionLimit", v_rule.enabled,
    public.space_roles_among(v_rule."spaceId", v_rule."exemptRoleIds")
  );
  perform public.space_audit(v_rule."spaceId", 'GUARDIAN_RULE_UPDATE', 'saved Guardian rule ' || v_rule.name);
end $$;
grant execute on function public.space_save_guardian_rule to authenticated;

create function public.space_delete_guardian_rule(p_space uuid, p_rule uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform public.space_begin(p_space);
  perform public.space_require(p_space, 'MANAGE_SPACE');
  delete from public.space_guardian_rules where space_id = p_space and id = p_rule;
end $$;
grant execute on function public.space_delete_guardian_rule to authenticated;

-- Returns null if the caller's message is allowed. Otherwise adds an entry to the audit log and returns
-- the refusal. In an encrypted message, only the number of mentions can be checked.
create function public.space_guardian_refusal(
  p_channel public.space_channels, p_text text, p_mention_count integer
) returns json
language plpgsql set search_path = '' as $$
declare
  v_member public.space_members := public.space_member(p_channel.space_id);
  v_folded text := lower(normalize(p_text));
  v_rule public.space_guardian_rules;
begin
  select * into v_rule from public.space_guardian_rules
  where space_id = p_channel.space_id and enabled and not exempt_role_ids && v_member.role_ids
    and case when kind = 'mention_spam' then p_mention_count > coalesce(mention_limit, 5) else exists (
      select from unnest(case kind
        when 'keyword' then keywords
        when 'invites' then invite_links
        else array['http://', 'https://']
      end) part
      where part <> '' and strpos(v_folded, lower(normalize(part))) > 0
    ) end
  order by saved_at limit 1;
  if not found or public.space_has(p_channel.space_id, 'ADMINISTRATOR') then return null; end if;

  -- One entry for each member, rule and hour. Otherwise one member could push everything else out of
  -- the newest entries, which the app shows.
  insert into public.space_audit_log (id, space_id, actor_id, action, summary)
  values (
    md5(concat_ws(' ', v_member.space_id, v_member.user_id, v_rule.id, date_trunc('hour', now())))::uuid,
    v_member.space_id, v_member.user_id, 'GUARDIAN_BLOCK',
    format('Guardian blocked a message in #%s (rule: %s)', p_channel.name, v_rule.name)
  ) on conflict do nothing;
  return public.kept_refusal(format('🛡️ Blocked by Guardian: “%s”.', v_rule.name));
end $$;
