-- Extensions that a hosted project can switch on, as far as our migrations use them: pg_cron runs commands
-- at set times, pg_net sends HTTP requests, and the vault stores secrets.
create schema if not exists cron;
create table if not exists cron.job (
  jobname text primary key,
  -- "15 seconds", or minute, hour, day, month and weekday in UTC, such as "*/5 * * * *" or "0 3 * * *".
  schedule text not null
    check (schedule ~ '^[1-5]?\d seconds$|^(\*(/\d+)?|\d+(,\d+)*)( (\*(/\d+)?|\d+(,\d+)*)){4}$'),
  command text not null
);
create or replace function cron.schedule(job_name text, schedule text, command text) returns void
language sql as $$
  insert into cron.job values (job_name, schedule, command)
  on conflict (jobname) do update set schedule = excluded.schedule, command = excluded.command
$$;

-- Only the hosted service logs its runs here.
create table if not exists cron.job_run_details (
  runid bigint generated always as identity primary key,
  command text,
  start_time timestamptz
);

create schema if not exists net;
create table if not exists net.http_request_queue (
  id bigint generated always as identity primary key,
  url text not null,
  headers jsonb not null,
  body jsonb not null,
  timeout_milliseconds integer not null
);
create or replace function net.http_post(
  url text,
  body jsonb default '{}',
  params jsonb default '{}',
  headers jsonb default '{"Content-Type": "application/json"}',
  timeout_milliseconds integer default 5000
) returns bigint language plpgsql as $$
declare
  request_id bigint;
begin
  insert into net.http_request_queue (url, headers, body, timeout_milliseconds)
  values (url, headers, body, timeout_milliseconds) returning id into request_id;
  notify http_requests;
  return request_id;
end $$;

create schema if not exists vault;
create table if not exists vault.decrypted_secrets (
  name text primary key,
  decrypted_secret text not null
);

grant usage on schema cron, net, vault to postgres;
grant all on cron.job, cron.job_run_details, net.http_request_queue, vault.decrypted_secrets to postgres;
