-- Work that the server does without a request. Scheduled jobs are declared next to what they are for, and run
-- with all rights:
--   select cron.schedule('lost calls', '15 seconds', 'select public.end_lost_calls()');
do $$
begin
  if to_regnamespace('cron') is null then create extension pg_cron; end if;
  if to_regnamespace('net') is null then create extension pg_net with schema extensions; end if;
end $$;

-- pg_cron records every run with its command, some 50,000 a day, and never deletes these records.
select cron.schedule('notes of past runs', '15 * * * *', $$
  delete from cron.job_run_details where start_time < now() - interval '1 day'
$$);

-- Calls a serverless function after the transaction is committed. The secret proves to the function that the
-- database calls it. In a project without these secrets, this does nothing.
create function public.invoke_function(p_name text, p_body jsonb default '{}') returns void
language sql security definer set search_path = '' as $$
  select net.http_post(
    url := project.decrypted_secret || '/functions/v1/' || p_name,
    headers := jsonb_build_object(
      'Content-Type', 'application/json', 'Authorization', 'Bearer ' || own.decrypted_secret
    ),
    body := p_body,
    timeout_milliseconds := 60000
  )
  from vault.decrypted_secrets project, vault.decrypted_secrets own
  where project.name = 'project_url' and own.name = 'server_secret'
$$;

-- Requests to remove files that the function remove-files has not handled yet. A copy of this database, such
-- as one in a test project, also has the address and the secret of this project. But the function asks this
-- database whether it knows the request, so a copy removes no files here.
create table public.file_removals (
  id uuid primary key default gen_random_uuid(),
  requested_at timestamptz not null default now()
);
alter table public.file_removals enable row level security;

create function public.remove_files(p_bucket text, p_names text[]) returns void
language sql security definer set search_path = '' as $$
  with removal as (insert into public.file_removals default values returning id)
  select public.invoke_function(
    'remove-files', jsonb_build_object('removal', id, 'bucket', p_bucket, 'names', p_names)
  )
  from removal
$$;

create function public.take_file_removal(p_id uuid) returns boolean
language sql security definer set search_path = '' as $$
  with taken as (delete from public.file_removals where id = p_id returning id)
  select exists (select from taken)
$$;
grant execute on function public.take_file_removal to service_role;

select cron.schedule('lost file removals', '20 * * * *', $$
  delete from public.file_removals where requested_at < now() - interval '1 hour'
$$);
