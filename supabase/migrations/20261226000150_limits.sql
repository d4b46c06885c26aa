-- Limits how much of the shared server each person can use. Everything that a person makes the server store,
-- broadcast or search is counted against an allowance, which refills over time.

-- Settings for the operator: how much a person can use at once, and how long an empty allowance takes to
-- refill. Each area adds its own kinds in its own migration.
create table public.limits (
  kind text primary key,
  amount bigint not null check (amount > 0),
  refilled_in interval not null check (refilled_in > '0')
);
alter table public.limits enable row level security;

insert into public.limits values
  -- Rows × people who are notified of them.
  ('deliveries', 20000, '10 minutes'),
  -- Bytes stored in tables.
  ('bytes', 10000000, '10 minutes');

-- When each allowance is full again. People without a row have a full allowance.
create table public.allowances (
  user_id uuid references auth.users on delete cascade,
  kind text references public.limits on delete cascade,
  whole_at timestamptz not null,
  primary key (user_id, kind)
);
alter table public.allowances enable row level security;

-- For procedures and triggers: charges the caller's allowance, or fails the whole request if too little is
-- left. Work that the server does by itself is free. From here until the transaction ends, the caller's other
-- requests wait. So call this after locking a conversation, never before.
--
-- Procedures that change or charge something return one value, never rows. For rows, the API lets callers
-- demand that there is exactly one. If there are more, the error says how many, and the charge is rolled
-- back. If the rows are those of a table, callers can also request a whole tree of related rows, which blocks
-- others while it is built.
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

-- Types of the parameters that procedures accept from people. Sizes are checked before the procedure starts,
-- because reading megabytes while holding a lock would block everybody else. The largest text is an avatar,
-- apart from the envelope of a message.
create domain public.sent_text as text constraint "too long" check (octet_length(value) <= 200000);
create domain public.sent_envelope as text
  constraint "too long" check (octet_length(value) <= 1000000);
create domain public.sent_json as jsonb constraint "too long" check (pg_column_size(value) <= 1000000);
create domain public.sent_ids as uuid[] constraint "too long" check (cardinality(value) <= 10000);
create domain public.sent_texts as text[] constraint "too long" check (pg_column_size(value) <= 200000);

-- For tables into which people insert directly. Otherwise, a request with thousands of rows would be
-- processed before the allowance refuses it, and the rollback would make it free.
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

-- Allows each account ten requests at a time. Otherwise, a few slow requests could use up all database
-- connections. The API runs this before each request, in the same transaction. A refused request has changed
-- nothing, and the app retries it after a moment. Requests without an account and those of the server are not
-- counted.
create function public.take_place() returns void
language plpgsql security definer set search_path = '' as $$
declare
  me text := auth.uid();
begin
  perform public.refuse_parts(); -- People can also call this function directly.
  if me is null then return; end if;
  for place in 1..10 loop
    -- Fails if the sign-in has ended. Otherwise, a logged-out device could occupy all ten places until its
    -- token expires.
    if place = 4 then perform public.my_id(); end if;
    if pg_try_advisory_xact_lock(hashtextextended(me, place)) then return; end if;
  end loop;
  raise 'You are doing that too fast. Wait a moment and try again.' using errcode = 'PT423';
end $$;
grant execute on function public.take_place to anon, authenticated, service_role;
alter role authenticator set pgrst.db_pre_request = 'public.take_place';
notify pgrst, 'reload config';
