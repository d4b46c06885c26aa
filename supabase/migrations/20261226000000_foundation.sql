-- What all other migrations rely on: callers have access only to what is granted.
--
-- Each table grants what callers may do with it, and each function grants who may call it. Signed-out callers
-- get an error from a table that is not granted to them, instead of an empty list.
alter default privileges in schema public revoke all on tables from anon, authenticated;
alter default privileges in schema public revoke all on sequences from anon, authenticated;
alter default privileges in schema public revoke all on functions from anon, authenticated;
alter default privileges revoke execute on functions from public;

-- The API lets callers add a column selection, a filter, an order or a cast to a procedure call. A slow
-- filter would hold the procedure's locks for seconds. A failing cast quotes the result in its error, and
-- rolls back what the caller was charged for it. Both can be seen only in the API's own statement. So the
-- functions that procedures call first, such as my_id, call this one. If a version of the API words its
-- statement differently, all calls are allowed.
create function public.refuse_parts() returns void
language plpgsql stable set search_path = '' as $$
begin
  if strpos(current_query(), 'pgrst_call') > 0 and current_query()
    ~ '(, "[^"]+"\.\*|[^* ]) FROM "pgrst_source"|"pgrst_source" AS "[^"]+" *(WHERE|ORDER)'
  then
    raise 'The answer of a procedure is given whole.';
  end if;
end $$;

-- Returns the id of the signed-in person. The access token of a device that was logged out stays valid for up
-- to an hour, so this fails once the sign-in has ended. Otherwise, empty results would make the device
-- believe that its chats were deleted. Only the realtime service gets null, because it expects no errors.
--
-- This runs with every request. It is in PL/pgSQL because that keeps the query plan, while an SQL function
-- would be planned each time.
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

-- For procedures that delete something by its id. If the response is lost, the app repeats the request. The
-- row is gone by then, and the procedure has to report success.
create function public.is_gone(p_table regclass, p_id uuid) returns boolean
language plpgsql stable set search_path = '' as $$
declare
  is_there boolean;
begin
  if public.my_id() is null then return false; end if;
  execute format('select exists (select from %s where id = $1)', p_table) into is_there using p_id;
  return not is_there;
end $$;

-- The app chooses the ids of what it creates, so that a repeated request creates only one thing. Ids of
-- deleted things cannot be used again, because devices and messages may still refer to them.
create table public.former_ids (id uuid primary key);
alter table public.former_ids enable row level security;

-- Runs after the insert, because the insert waits for a running deletion of the row with the same id.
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

-- For "like": escapes the characters that have a meaning in patterns, so that the text is found literally.
create function public.as_pattern(p_text text) returns text
language sql immutable
return regexp_replace(p_text, '([\\%_])', '\\\1', 'g');

-- The id in the private topic that is being joined, such as "user:<id>". Null for a topic of another kind or
-- with a malformed id, so that one policy never prevents joining other topics.
create function public.topic_id(kind text) returns uuid
language sql stable set search_path = '' as $$
  select case
    when realtime.topic() ~ ('^' || kind || ':[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$')
    then split_part(realtime.topic(), ':', 2)::uuid
  end
$$;
grant execute on function public.topic_id to authenticated;

-- Each person has a topic of their own. Only that person can listen to it, and only the server sends there.
create policy "own user topic" on realtime.messages for select to authenticated
  using (extension = 'broadcast' and public.topic_id('user') = (select public.my_id()));
