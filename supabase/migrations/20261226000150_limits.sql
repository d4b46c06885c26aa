-- Nobody spends what belongs to everybody. Whatever a person can make the server store, broadcast
-- or search is paid for from an allowance, which fills up again with time.

-- The operator's setting: how much a person can have at once, and how long all of it takes to come
-- back. An area adds its own kinds where it is declared.
create table public.limits (
  kind text primary key,
  amount bigint not null check (amount > 0),
  refilled_in interval not null check (refilled_in > '0')
);
alter table public.limits enable row level security;

insert into public.limits values
  -- Rows × the people who are told of them.
  ('deliveries', 20000, '10 minutes'),
  -- Of what is stored in tables.
  ('bytes', 10000000, '10 minutes');

-- When the allowance is whole again. Who has no row has all of it.
create table public.allowances (
  user_id uuid references auth.users on delete cascade,
  kind text references public.limits on delete cascade,
  whole_at timestamptz not null,
  primary key (user_id, kind)
);
alter table public.allowances enable row level security;

-- For procedures and triggers: takes from the caller's allowance, or refuses the whole request.
-- What the server does by itself is free. The caller's other requests wait from here on, so it
-- comes after a conversation is locked, never before.
--
-- A procedure that changes or charges anything answers with one value, never with rows. Of rows, a
-- caller can demand that there is exactly one: they are told how many there are, and what they have
-- paid is undone. And from the rows of a table they can have a whole tree built, while others wait.
create function public.spend(p_kind text, p_amount bigint default 1) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  v_limit public.limits;
  v_cost interval;
  v_whole_at timestamptz;
begin
  if me is null then return; end if;
  select * into strict v_limit from public.limits where kind = p_kind;
  v_cost := v_limit.refilled_in * (greatest(p_amount, 0)::float8 / v_limit.amount);

  insert into public.allowances as spent values (me, p_kind, now() + v_cost)
  on conflict (user_id, kind) do update set whole_at = greatest(spent.whole_at, now()) + v_cost
  returning whole_at into v_whole_at;

  if v_whole_at > now() + v_limit.refilled_in then
    raise 'You are doing that too fast. Wait a moment and try again.' using errcode = 'PT429';
  end if;
end $$;

-- What procedures take from people. It is measured before they begin: looking through megabytes
-- while holding a lock would keep everybody else waiting. The largest text is a picture, but for the
-- envelope of a message.
create domain public.sent_text as text constraint "too long" check (octet_length(value) <= 200000);
create domain public.sent_envelope as text
  constraint "too long" check (octet_length(value) <= 1000000);
create domain public.sent_json as jsonb constraint "too long" check (pg_column_size(value) <= 1000000);
create domain public.sent_ids as uuid[] constraint "too long" check (cardinality(value) <= 10000);
create domain public.sent_texts as text[] constraint "too long" check (pg_column_size(value) <= 200000);

-- For tables into which people insert by themselves. Thousands of rows in one request would be
-- worked through before the allowance refuses, and cost nothing then.
create function public.one_row_per_request() returns trigger
language plpgsql set search_path = '' as $$
begin
  if current_user <> 'authenticated' then return new; end if;
  if current_setting('halu.inserted_into', true) = tg_table_name then
    raise 'One request can carry only one row.';
  end if;
  perform set_config('halu.inserted_into', tg_table_name, true);
  return new;
end $$;

-- One account has ten requests under way at most, or a few slow ones would take every connection.
-- The API runs this before each request, in the same transaction: what is refused has done nothing,
-- and the app asks again after a moment. Who has no account is not counted, nor is the server.
create function public.take_place() returns void
language plpgsql security definer set search_path = '' as $$
declare
  me text := auth.uid();
begin
  perform public.refuse_parts(); -- It can be called like any other.
  if me is null then return; end if;
  for place in 1..10 loop
    -- Whoever was logged out would otherwise keep all of them taken until their token ends.
    if place = 4 then perform public.my_id(); end if;
    if pg_try_advisory_xact_lock(hashtextextended(me, place)) then return; end if;
  end loop;
  raise 'You are doing that too fast. Wait a moment and try again.' using errcode = 'PT423';
end $$;
grant execute on function public.take_place to anon, authenticated, service_role;
alter role authenticator set pgrst.db_pre_request = 'public.take_place';
notify pgrst, 'reload config';
