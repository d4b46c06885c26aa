-- Broadcasts. Each row is a message to send, and its row rules decide who may use private topics.
create schema if not exists realtime;

create table if not exists realtime.messages (
  id uuid primary key default gen_random_uuid(),
  topic text not null,
  extension text not null,
  event text,
  payload jsonb,
  private boolean not null default false,
  inserted_at timestamp not null default now()
);
-- These columns exist only here. The service uses them to find each message once, in order.
alter table realtime.messages
  add column if not exists transaction xid8 not null default pg_current_xact_id(),
  add column if not exists ordinal bigint generated always as identity;
create index if not exists messages_transaction on realtime.messages (transaction);

alter table realtime.messages enable row level security;
alter table realtime.messages owner to postgres;

create or replace function realtime.topic() returns text language sql stable as $$
  select nullif(current_setting('realtime.topic', true), '')
$$;

-- Runs with the caller's rights, and only logs a warning if they are insufficient. So call it from
-- functions and triggers that are security definer.
create or replace function realtime.send(
  payload jsonb, event text, topic text, private boolean default true
) returns void language plpgsql as $$
begin
  insert into realtime.messages (payload, event, topic, private, extension)
  values (jsonb_build_object('id', gen_random_uuid()) || payload, event, topic, private, 'broadcast');
exception when others then
  raise warning 'ErrorSendingBroadcastMessage: %', sqlerrm;
end $$;

-- Notifies the service after the transaction is committed that there are messages to deliver.
create or replace function realtime.announce() returns trigger language plpgsql as $$
begin
  notify realtime_messages;
  return null;
end $$;
create or replace trigger announce after insert on realtime.messages
  for each statement execute function realtime.announce();

-- What a caller may receive and send on a topic. Tries the row rules on rows that are never kept.
create or replace function realtime.rights(
  claims jsonb, topic text, out receives text[], out sends text[]
) language plpgsql as $$
declare
  kinds constant text[] := array['broadcast', 'presence'];
  kind text;
  probes uuid[];
begin
  sends := '{}';
  with made as (
    insert into realtime.messages (topic, extension, private)
    select rights.topic, unnest(kinds), true returning id
  )
  select array_agg(id) into probes from made;

  perform set_config('role', claims ->> 'role', true),
    set_config('request.jwt.claims', claims::text, true),
    set_config('realtime.topic', topic, true);
  select coalesce(array_agg(extension), '{}') into receives
  from realtime.messages where id = any (probes);
  foreach kind in array kinds loop
    begin
      insert into realtime.messages (topic, extension, private) values (topic, kind, true);
      sends := sends || kind;
    exception when insufficient_privilege then null; -- The caller may not send this kind.
    end;
  end loop;

  -- Undoes the inserted rows and the change of role. Variables keep their values.
  raise exception using errcode = 'UNDO0';
exception when sqlstate 'UNDO0' then null;
end $$;

grant usage on schema realtime to postgres, anon, authenticated, service_role;
grant select, insert on realtime.messages to anon, authenticated, service_role;
grant execute on all functions in schema realtime to postgres, anon, authenticated, service_role;
