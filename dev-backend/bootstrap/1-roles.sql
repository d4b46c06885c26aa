-- The roles of a hosted project, with their rights. Every statement in this folder can run again on a
-- database that already has its result.
do $$
begin
  if to_regrole('anon') is null then create role anon nologin noinherit; end if;
  if to_regrole('authenticated') is null then create role authenticated nologin noinherit; end if;
  if to_regrole('service_role') is null then create role service_role nologin noinherit bypassrls; end if;
  -- Runs the migrations and owns the tables and functions that they create.
  if to_regrole('postgres') is null then create role postgres login createrole createdb bypassrls; end if;
  -- Runs the requests. It can only switch to one of the first three roles.
  if to_regrole('authenticator') is null then create role authenticator login noinherit; end if;
end $$;
grant anon, authenticated, service_role to authenticator;
grant anon, authenticated, service_role to postgres with admin option;
-- The settings of this role are those of the API, and migrations may change them.
grant authenticator to postgres with admin option, inherit false, set false;
grant set on parameter pgrst.db_pre_request to postgres;

do $$
begin
  execute format('grant create, temporary on database %I to postgres', current_database());
end $$;
alter schema public owner to postgres;
grant usage on schema public to anon, authenticated, service_role;

-- Older hosted projects open every new table and function to everybody. Doing the same here shows that our
-- first migration revokes those rights. Newer projects open nothing, not even to `service_role`.
alter default privileges for role postgres in schema public
  grant all on tables to anon, authenticated;
alter default privileges for role postgres in schema public
  grant all on sequences to anon, authenticated;
alter default privileges for role postgres in schema public
  grant all on functions to anon, authenticated;

create schema if not exists extensions;
grant usage on schema extensions to postgres, anon, authenticated, service_role;
create extension if not exists pgcrypto with schema extensions;
