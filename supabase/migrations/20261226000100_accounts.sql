-- Accounts: the public profile that every account has, and its privacy settings.

-- Whether a text can be used as a name. It has to be on one line, without characters that change the text
-- direction, and with at least one visible character besides blanks, joiners and fillers. Letters are in
-- Unicode's form C, because searches compare them in that form. The app's cleanName turns typed text into
-- such a name.
create function public.is_name(p_text text) returns boolean
language sql immutable set search_path = '' as $$
  select p_text is normalized
    and p_text !~ '[\u0001-\u001f\u007f-\u009f\u061c\u200e\u200f\u2028-\u202e\u2066-\u2069]'
    and p_text ~ concat(
      '[^\u0020\u00a0\u00ad\u034f\u115f\u1160\u1680\u17b4\u17b5\u180b-\u180f\u2000-\u200f\u2028-\u202f',
      '\u205f-\u206f\u2800\u3000\u3164\ufe00-\ufe0f\ufeff\uffa0\ufff0-\ufff8',
      '\U0001bca0-\U0001bca3\U0001d173-\U0001d17a\U000e0000-\U000e0fff]'
    )
$$;
grant execute on function public.is_name to authenticated;

create table public.profiles (
  id uuid primary key references auth.users on delete cascade,
  -- Null for people who came through another sign-in service, until they choose one.
  username text unique check (username ~ '^[a-z0-9_]{3,30}$'),
  display_name text check (char_length(display_name) <= 64 and public.is_name(display_name)),
  avatar_reference text,
  about text check (char_length(about) <= 280)
);

alter table public.profiles enable row level security;
-- Nobody can list all people. Other areas add policies for the profiles that they show, such as those of
-- members and of people who ask to join. Strangers' profiles are returned only by procedures, a few at a
-- time. Email addresses are never stored here.
grant select, update (display_name, about) on public.profiles to authenticated;
create policy "own profile" on public.profiles for select to authenticated
  using (id = (select public.my_id()));
create policy "own changes" on public.profiles for update to authenticated
  using (id = (select public.my_id()));

-- The app calls this before the person has an account.
create function public.username_available(p_username text) returns boolean
language plpgsql stable security definer set search_path = '' as $$
begin
  perform public.refuse_parts();
  return not exists (select from public.profiles where username = p_username);
end $$;
grant execute on function public.username_available to anon, authenticated;

create function public.create_profile() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  chosen jsonb := new.raw_user_meta_data;
  name text := left(normalize(trim(coalesce(chosen ->> 'display_name', chosen ->> 'full_name'))), 64);
begin
  insert into public.profiles (id, username, display_name)
  values (
    new.id,
    nullif(lower(trim(chosen ->> 'username')), ''),
    case when public.is_name(name) then name end
  );
  return new;
end $$;
create trigger create_profile after insert on auth.users
  for each row execute function public.create_profile();

-- Refuses a sign-up with a message that the person can read. An error in the trigger above would reach the
-- app only as a general database error. config.toml registers this function with the sign-in service.
create function public.before_user_created(event jsonb) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  wanted text := lower(trim(event -> 'user' -> 'user_metadata' ->> 'username'));
  refusal text;
begin
  if wanted <> '' and wanted !~ '^[a-z0-9_]{3,30}$' then
    refusal := 'Usernames have 3 to 30 letters, digits and underscores.';
  elsif not public.username_available(wanted) then
    refusal := 'That username is already taken.';
  end if;
  if refusal is null then return '{}'; end if;
  return jsonb_build_object('error', jsonb_build_object('http_code', 400, 'message', refusal));
end $$;
do $$
begin
  -- The hosted sign-in service calls the function with this role.
  if to_regrole('supabase_auth_admin') is not null then
    grant usage on schema public to supabase_auth_admin;
    grant execute on function public.before_user_created to supabase_auth_admin;
  end if;
end $$;

-- Ends sign-ins that somebody has prepared but not completed: through a device link, a code sent to a phone,
-- or a visit to Google. Emailed links stay valid, because people ask for them while they log out an intruder.
create function public.end_unused_sign_ins(p_user_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  -- Device links come first, so that none of them creates another sign-in. Their status stays, because a
  -- device that has signed in with one may still be receiving history.
  update public.device_link_requests set claim_hash = null, sealed_token = null
  where user_id = p_user_id and claim_hash is not null;
  delete from auth.one_time_tokens where user_id = p_user_id and token_hash !~ '^pkce_';
  update auth.users set phone_change = '', phone_change_token = ''
  where id = p_user_id and phone_change_token <> '';
  begin
    delete from auth.flow_state where user_id = p_user_id and authentication_method = 'oauth';
  exception when insufficient_privilege then
    -- Logging out a device must not fail because of this. These visits expire after five minutes anyway.
    raise warning 'Visits to Google were not ended: %', sqlerrm;
  end;
end $$;

-- For "Log out all other devices". This ends only the sign-ins. The app then logs out the devices themselves.
create function public.end_other_sign_ins() returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  this_one uuid := (auth.jwt() ->> 'session_id')::uuid;
begin
  -- Use the same order as keep_device, which logs out one device. Otherwise the two could wait for each
  -- other.
  delete from auth.sessions where user_id = me and id <> this_one;
  perform public.end_unused_sign_ins(me);
  -- Delete again, because a prepared sign-in may have been completed just before it was ended.
  delete from auth.sessions where user_id = me and id <> this_one;
end $$;
grant execute on function public.end_other_sign_ins to authenticated;

-- Somebody who uses another person's sign-in for a minute must not be able to take over the account. So a new
-- password needs the link that is emailed to the account's address. A new password also removes Google
-- accounts with other email addresses, because an intruder could still sign in with them. This locks nobody
-- out, because people who get that link can always set a password.
create function public.check_new_password() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- The sign-in service has already ended all sign-ins except the caller's. A bot that gets a new token has
  -- none. A person has none only if they were logged out at the same moment, and is refused below.
  if not exists (select from auth.sessions where user_id = new.id)
    and exists (select from public.bots where user_id = new.id)
  then
    return null;
  end if;
  if not exists (
    select from auth.sessions session
    join auth.mfa_amr_claims claim on claim.session_id = session.id
    where session.user_id = new.id and session.created_at > now() - interval '1 hour'
      and claim.authentication_method = 'recovery'
  ) then
    raise 'A new password needs the link that is mailed to you.';
  end if;
  delete from auth.identities
  where user_id = new.id and provider = 'google' and email is distinct from lower(new.email);
  perform public.end_unused_sign_ins(new.id);
  return null;
end $$;
-- The sign-in service clears these tokens with each new password. When it only encrypts a stored password, it
-- changes encrypted_password alone.
create constraint trigger check_new_password
  after update of confirmation_token, recovery_token, reauthentication_token on auth.users
  deferrable initially deferred for each row
  when (new.encrypted_password <> '' and new.encrypted_password is distinct from old.encrypted_password)
  execute function public.check_new_password();

-- The sign-in service records each request for that link before it checks whether it may send another email.
-- The link works only for the latest recorded request. So a second tap, or a request by a stranger, would
-- make the email useless. This ignores such requests for as long as max_frequency in config.toml.
create function public.keep_first_request() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (
    select from auth.users
    where id = new.user_id and recovery_sent_at > now() - interval '60 seconds'
  ) then
    return null;
  end if;
  return new;
end $$;
create trigger keep_first_request before insert on auth.flow_state
  for each row when (new.authentication_method = 'recovery')
  execute function public.keep_first_request();

-- After a sign-in, the service also redirects to any address on the person's own device, whatever its list of
-- allowed addresses says. Another app on a phone could listen there, open our sign-in address in the browser,
-- and get the account of anybody who uses Google with Halu. For an emailed link, the address is empty.
create function public.lead_back_to_halu() returns trigger
language plpgsql set search_path = '' as $$
begin
  -- Versions of the sign-in service from before 2026 lack the column.
  if to_jsonb(new) ->> 'referrer' !~ '^(https:|halu:|$)' then
    raise 'Sign-ins lead back only to Halu.';
  end if;
  return new;
end $$;
create trigger lead_back_to_halu before insert on auth.flow_state
  for each row execute function public.lead_back_to_halu();

-- Deletes accounts that were never confirmed, so that people who mistyped their email address can use their
-- username again.
select cron.schedule('unconfirmed accounts', '30 * * * *', $$
  delete from auth.users
  where confirmation_sent_at < now() - interval '1 day'
    and email_confirmed_at is null and last_sign_in_at is null
$$);

-- The settings of the privacy screen, shared by all devices of the account. The first device creates the row
-- from the settings that are chosen there.
create table public.user_settings (
  user_id uuid primary key references public.profiles on delete cascade,
  read_receipts boolean not null default true,
  typing_indicators boolean not null default true,
  last_seen text not null default 'everyone' check (last_seen in ('everyone', 'contacts', 'nobody')),
  show_online boolean not null default true,
  default_disappearing_seconds integer not null default 0
    check (default_disappearing_seconds between 0 and 31536000),
  notification_previews boolean not null default false
);

alter table public.user_settings enable row level security;
grant select, insert, update on public.user_settings to authenticated;
create policy "own settings" on public.user_settings to authenticated
  using (user_id = (select public.my_id()));
