-- Accounts and their sign-ins. Migrations and row rules may use only the columns of `users` and `sessions`
-- that the hosted service has too. The rest exists only here.
create schema if not exists auth;

-- This role creates and changes accounts, so triggers on `users` run with its rights: none outside `auth`.
do $$
begin
  if to_regrole('supabase_auth_admin') is null then create role supabase_auth_admin nologin noinherit; end if;
end $$;
grant supabase_auth_admin to postgres;

create table if not exists auth.users (
  id uuid primary key default gen_random_uuid(),
  aud text not null default 'authenticated',
  role text not null default 'authenticated',
  email text unique,
  phone text unique,
  encrypted_password text,
  raw_app_meta_data jsonb not null default '{}',
  raw_user_meta_data jsonb not null default '{}',
  email_confirmed_at timestamptz,
  phone_confirmed_at timestamptz,
  last_sign_in_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
alter table auth.users add column if not exists confirmation_sent_at timestamptz;
alter table auth.users add column if not exists recovery_sent_at timestamptz;
-- These are emptied with each new password.
alter table auth.users add column if not exists confirmation_token text default '';
alter table auth.users add column if not exists recovery_token text default '';
alter table auth.users add column if not exists reauthentication_token text default '';
-- A phone number that is not confirmed yet, and the hash of the code that was sent to it.
alter table auth.users add column if not exists phone_change text default '';
alter table auth.users add column if not exists phone_change_token text default '';
alter table auth.users add column if not exists phone_change_sent_at timestamptz;

-- The ways to sign in to an account: with its own password or with Google.
create table if not exists auth.identities (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users on delete cascade,
  provider text not null,
  provider_id text not null,
  created_at timestamptz not null default now(),
  unique (provider, provider_id)
);
-- Profile data from the provider.
alter table auth.identities add column if not exists identity_data jsonb not null default '{}';
alter table auth.identities add column if not exists email text
  generated always as (lower(identity_data ->> 'email')) stored;
create index if not exists identities_user_id on auth.identities (user_id);

-- A signed-in device. Deleting its row signs it out.
create table if not exists auth.sessions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users on delete cascade,
  -- Number of refreshes. Only the newest refresh token and the previous one are valid.
  refreshes int not null default 0,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index if not exists sessions_user_id on auth.sessions (user_id);

-- How the person has proved who they are: "password", "oauth", "recovery" for the link of a reset mail, or
-- "otp" for a code or a link token that the app itself has sent.
create table if not exists auth.mfa_amr_claims (
  id uuid primary key default gen_random_uuid(),
  session_id uuid not null references auth.sessions on delete cascade,
  authentication_method text not null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (session_id, authentication_method)
);

-- The tokens in links, each valid for one sign-in. Mailed ones begin with "pkce_".
create table if not exists auth.one_time_tokens (
  token_hash text primary key,
  user_id uuid not null references auth.users on delete cascade,
  purpose text not null,
  expires_at timestamptz not null
);
create index if not exists one_time_tokens_user_id on auth.one_time_tokens (user_id);

-- Sign-ins that lead through a browser, with their account and the code that the app receives.
create table if not exists auth.flow_state (
  id uuid primary key default gen_random_uuid(),
  user_id uuid references auth.users on delete cascade,
  auth_code text not null,
  authentication_method text not null,
  code_challenge text not null,
  provider_access_token text,
  provider_refresh_token text,
  created_at timestamptz not null default now()
);
create index if not exists flow_state_user_id on auth.flow_state (user_id);
create index if not exists flow_state_auth_code on auth.flow_state (auth_code);

create or replace function auth.jwt() returns jsonb language sql stable as $$
  select nullif(current_setting('request.jwt.claims', true), '')::jsonb
$$;
create or replace function auth.uid() returns uuid language sql stable as $$
  select (auth.jwt() ->> 'sub')::uuid
$$;
create or replace function auth.role() returns text language sql stable as $$
  select auth.jwt() ->> 'role'
$$;

grant usage on schema auth to postgres, anon, authenticated, service_role, supabase_auth_admin;
grant all on all tables in schema auth to postgres with grant option;
grant all on all tables in schema auth to supabase_auth_admin;
grant execute on all functions in schema auth
  to postgres, anon, authenticated, service_role, supabase_auth_admin;
