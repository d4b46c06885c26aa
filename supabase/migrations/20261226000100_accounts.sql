-- Accounts: the public profile that every account has, and its privacy settings.

-- Whether a text can stand as a name: on one line, in its own direction, and with something to see
-- beside blanks, joiners and fillers. Letters are spelled in Unicode's form C, because searches compare
-- them like that. The app's cleanName makes one of what people type.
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
  -- Null until someone who came through another sign-in service has chosen one.
  username text unique check (username ~ '^[a-z0-9_]{3,30}$'),
  display_name text check (char_length(display_name) <= 64 and public.is_name(display_name)),
  avatar_reference text,
  about text check (char_length(about) <= 280)
);

alter table public.profiles enable row level security;
-- Nobody can list people. Each area lets its own be read (members, those who ask to join); a
-- stranger's profile is given by procedures, one at a time. Addresses are never in here.
grant select, update (display_name, about) on public.profiles to authenticated;
create policy "own profile" on public.profiles for select to authenticated
  using (id = (select public.my_id()));
create policy "own changes" on public.profiles for update to authenticated
  using (id = (select public.my_id()));

-- Asked before anybody is signed in.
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

-- Refuses a sign-up in words that the person can read; what fails in the trigger above reaches the
-- app only as a general database error. config.toml names this function.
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
  -- The account under which the hosted sign-in service calls it.
  if to_regrole('supabase_auth_admin') is not null then
    grant usage on schema public to supabase_auth_admin;
    grant execute on function public.before_user_created to supabase_auth_admin;
  end if;
end $$;

-- Ways in that somebody has made ready and not used yet: the sign-in of a device link, a phone's code, a
-- visit to Google. Mailed links go on: people ask for them while they log an intruder out.
create function public.end_unused_sign_ins(p_user_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  -- First the links, so that none of them makes one more sign-in. Their status stays, because a device
  -- that has signed in by one may still be receiving history.
  update public.device_link_requests set claim_hash = null, sealed_token = null
  where user_id = p_user_id and claim_hash is not null;
  delete from auth.one_time_tokens where user_id = p_user_id and token_hash !~ '^pkce_';
  update auth.users set phone_change = '', phone_change_token = ''
  where id = p_user_id and phone_change_token <> '';
  begin
    delete from auth.flow_state where user_id = p_user_id and authentication_method = 'oauth';
  exception when insufficient_privilege then
    -- It is worth nothing after five minutes anyway: logging a device out must not fail for it.
    raise warning 'Visits to Google were not ended: %', sqlerrm;
  end;
end $$;

-- For "Log out all other devices". The app then logs out the devices themselves.
create function public.end_other_sign_ins() returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := public.my_id();
  this_one uuid := (auth.jwt() ->> 'session_id')::uuid;
begin
  -- In the same order as where a device is logged out. Otherwise each could wait for the other.
  delete from auth.sessions where user_id = me and id <> this_one;
  perform public.end_unused_sign_ins(me);
  -- One of them may have been used until now.
  delete from auth.sessions where user_id = me and id <> this_one;
end $$;
grant execute on function public.end_other_sign_ins to authenticated;

-- A minute with somebody's sign-in must not be enough to keep their account. So only the link that is
-- mailed to the account's address leads to a new password. That takes away the Google accounts of other
-- addresses, which would still sign in; whoever has the link has a way in.
create function public.check_new_password() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- By now the service has ended all sign-ins but the one that asks. There is none when a bot gets a new
  -- token; for a person, that only means that somebody has logged out at the same moment.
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
-- The service forgets these tokens with each new password. When it only encrypts what is stored, it
-- writes encrypted_password alone.
create constraint trigger check_new_password
  after update of confirmation_token, recovery_token, reauthentication_token on auth.users
  deferrable initially deferred for each row
  when (new.encrypted_password <> '' and new.encrypted_password is distinct from old.encrypted_password)
  execute function public.check_new_password();

-- The service notes who asks for that link before it looks whether a mail is due, and a link works only
-- for whoever was noted last. So a second press, or a stranger's, would make the mail useless. The time
-- is that of max_frequency in config.toml.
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

-- The service also leads sign-ins back to any address on the person's own device, whatever its list of
-- allowed addresses says. Another app on a phone could wait there, open the browser at our sign-in address,
-- and get the account of anybody who uses Google with Halu. For a mailed link, the address is empty.
create function public.lead_back_to_halu() returns trigger
language plpgsql set search_path = '' as $$
begin
  -- Versions of the service from before 2026 lack the column.
  if to_jsonb(new) ->> 'referrer' !~ '^(https:|halu:|$)' then
    raise 'Sign-ins lead back only to Halu.';
  end if;
  return new;
end $$;
create trigger lead_back_to_halu before insert on auth.flow_state
  for each row execute function public.lead_back_to_halu();

-- Whoever has mistyped their address gets their username back.
select cron.schedule('unconfirmed accounts', '30 * * * *', $$
  delete from auth.users
  where confirmation_sent_at < now() - interval '1 day'
    and email_confirmed_at is null and last_sign_in_at is null
$$);

-- The choices of the privacy screen, the same on all devices of the account. The first device
-- makes the row from what is chosen there.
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
