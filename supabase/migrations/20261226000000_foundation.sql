-- What all other migrations rely on: nothing is open unless it is granted.
--
-- Each table says who may do what; each function says who may call it. A table that is not
-- granted to signed-out callers answers them with an error instead of an empty list.
alter default privileges in schema public revoke all on tables from anon, authenticated;
alter default privileges in schema public revoke all on sequences from anon, authenticated;
alter default privileges in schema public revoke all on functions from anon, authenticated;
alter default privileges revoke execute on functions from public;

-- The API lets a caller put a choice of columns, a test, an order or a cast behind the answer of a
-- procedure. A slow test would keep the procedure's locks for seconds, and a cast that fails quotes the
-- answer and gives back what was paid for it. Both show only in the API's own statement, so whatever a
-- procedure asks first asks this. Where the API words it otherwise, calls go through.
create function public.refuse_parts() returns void
language plpgsql stable set search_path = '' as $$
begin
  if strpos(current_query(), 'pgrst_call') > 0 and current_query()
    ~ '(, "[^"]+"\.\*|[^* ]) FROM "pgrst_source"|"pgrst_source" AS "[^"]+" *(WHERE|ORDER)'
  then
    raise 'The answer of a procedure is given whole.';
  end if;
end $$;

-- The signed-in person. The access token of a device that was logged out stays valid for up to an
-- hour, so this refuses once the sign-in has ended: empty answers would tell the device that its
-- chats are gone. Only the realtime service, which expects no errors, is given null.
--
-- Asked with every request: in PL/pgSQL its plan is kept, in SQL it would be made anew.
create function public.my_id() returns uuid
language plpgsql stable security definer set search_path = '' as $$
declare
  me uuid := (
    select user_id from auth.sessions
    where id = (auth.jwt() ->> 'session_id')::uuid and user_id = auth.uid()
  );
begin
  perform public.refuse_parts();
  if me is null and auth.uid() is not null and realtime.topic() is null then
    raise 'Not signed in' using errcode = '42501';
  end if;
  return me;
end $$;
grant execute on function public.my_id to authenticated;

-- For procedures that delete something by its id. When an answer is lost, the request can come again:
-- then it has succeeded.
create function public.is_gone(p_table regclass, p_id uuid) returns boolean
language plpgsql stable set search_path = '' as $$
declare
  is_there boolean;
begin
  if public.my_id() is null then return false; end if;
  execute format('select exists (select from %s where id = $1)', p_table) into is_there using p_id;
  return not is_there;
end $$;

-- The app names what it makes, so that a request that arrives twice makes one thing. An id that
-- something deleted has had is refused: devices and messages go on knowing that by it.
create table public.former_ids (id uuid primary key);
alter table public.former_ids enable row level security;

-- After the insert, which has waited for whoever is deleting the last one with this id.
create function public.use_id_once() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    insert into public.former_ids values (old.id) on conflict do nothing;
  elsif exists (select from public.former_ids where id = new.id) then
    raise exception 'Something went wrong';
  end if;
  return null;
end $$;

-- For "like": finds the text as it stands, also the characters that mean something in a pattern.
create function public.as_pattern(p_text text) returns text
language sql immutable
return regexp_replace(p_text, '([\\%_])', '\\\1', 'g');

-- The id in the private topic that is being joined, such as "user:<id>"; null for a topic of
-- another kind or with a malformed id, so that one rule never breaks the joining of other topics.
create function public.topic_id(kind text) returns uuid
language sql stable set search_path = '' as $$
  select case
    when realtime.topic() ~ ('^' || kind || ':[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$')
    then split_part(realtime.topic(), ':', 2)::uuid
  end
$$;
grant execute on function public.topic_id to authenticated;

-- A person's own topic: everybody signed in hears their own, and only the server speaks there.
create policy "own user topic" on realtime.messages for select to authenticated
  using (extension = 'broadcast' and public.topic_id('user') = (select public.my_id()));
