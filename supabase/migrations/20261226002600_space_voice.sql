-- The members in the voice and stage channels of spaces. No sound passes through the database.

-- A person can be in only one channel at a time, across all spaces.
create table public.space_voice_states (
  user_id uuid primary key,
  space_id uuid not null,
  channel_id uuid not null references public.space_channels on delete cascade,
  self_mute boolean not null,
  self_deaf boolean not null default false,
  server_mute boolean not null default false,
  server_deaf boolean not null default false,
  self_video boolean not null default false,
  self_stream boolean not null default false,
  -- Whether the person is in the audience of a stage, and can't speak.
  suppress boolean not null,
  request_to_speak_at timestamptz,
  joined_at timestamptz not null default now(),
  alive_at timestamptz not null default now(),
  foreign key (space_id, user_id) references public.space_members on delete cascade
);
create index space_voice_states_space_id on public.space_voice_states (space_id);
create index space_voice_states_channel_id on public.space_voice_states (channel_id);

create table public.space_stages (
  channel_id uuid primary key references public.space_channels on delete cascade,
  topic text not null check (char_length(topic) <= 120),
  started_by uuid not null,
  started_at timestamptz not null default now()
);

-- No policies: clients read both tables through space_get_snapshot.
alter table public.space_voice_states enable row level security;
alter table public.space_stages enable row level security;

create function public.space_voice_json(v public.space_voice_states) returns json
language sql stable
return json_build_object(
  'userId', v.user_id, 'spaceId', v.space_id, 'channelId', v.channel_id, 'selfMute', v.self_mute,
  'selfDeaf', v.self_deaf, 'serverMute', v.server_mute, 'serverDeaf', v.server_deaf,
  'selfVideo', v.self_video, 'selfStream', v.self_stream, 'suppress', v.suppress,
  'joinedAt', public.iso_time(v.joined_at), 'requestToSpeakAt', public.iso_time(v.request_to_speak_at)
);

create function public.space_stage_json(s public.space_stages) returns json
language sql stable
return json_build_object(
  'channelId', s.channel_id, 'topic', s.topic, 'startedBy', s.started_by,
  'startedAt', public.iso_time(s.started_at)
);

-- The person also receives the events, because they may have been moved to a channel that they can't
-- view. The new channel is announced first, because their device hangs up when it learns that they have
-- left.
create function public.tell_of_voice() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.space_tell_viewers(
    channel, 'voice.upsert', jsonb_build_object('state', public.space_voice_json(new)), new.user_id
  )
  from public.space_channels channel where id = new.channel_id;
  perform public.space_tell_viewers(
    channel, 'voice.remove',
    jsonb_build_object('userId', old.user_id, 'channelId', id, 'joinedAt', public.iso_time(old.joined_at)),
    old.user_id
  )
  from public.space_channels channel where id = old.channel_id and id is distinct from new.channel_id;
  return null;
end $$;
create trigger tell after insert or delete on public.space_voice_states
  for each row execute function public.tell_of_voice();
create trigger tell_of_change after update on public.space_voice_states
  for each row when (old.alive_at = new.alive_at) execute function public.tell_of_voice();

create function public.space_moderates_stage(p_channel public.space_channels) returns boolean
language sql stable
return public.space_may(p_channel, 'MUTE_MEMBERS') and public.space_may(p_channel, 'MOVE_MEMBERS');

create function public.space_join_voice(p_channel uuid) returns json
language plpgsql security definer set search_path = '' as $$
declare
  v_channel public.space_channels := public.space_begin_in(p_channel, false);
  v_is_stage boolean := v_channel.type = 'stage';
  v_state public.space_voice_states;
begin
  perform public.insist(v_channel.type in ('voice', 'stage'), 'Channel not found');
  perform public.insist(
    public.space_may(v_channel, 'CONNECT'), 'You don’t have permission to connect to this channel.'
  );
  delete from public.space_voice_states where user_id = public.my_id();
  perform public.insist(
    v_is_stage or v_channel.user_limit = 0 or public.space_may(v_channel, 'MOVE_MEMBERS')
      or v_channel.user_limit > (select count(*) from public.space_voice_states where channel_id = p_channel),
    format('This channel is full (%1$s/%1$s).', v_channel.user_limit)
  );

  insert into public.space_voice_states (user_id, space_id, channel_id, self_mute, suppress)
  values (
    public.my_id(), v_channel.space_id, p_channel,
    v_is_stage or not public.space_may(v_channel, 'SPEAK'),
    -- A moderator joins another moderator's stage as a listener.
    v_is_stage and (not public.space_moderates_stage(v_channel) or exists (
      select from public.space_stages where channel_id = p_channel and started_by <> public.my_id()
    ))
  ) returning * into v_state;
  return json_build_object('state', public.space_voice_json(v_state));
end $$;
grant execute on function public.space_join_voice to authenticated;

create function public.space_leave_voice() returns void
language sql security definer set search_path = '' as $$
  -- Spend first, as when joining. Otherwise, leaving one channel and joining another at the same time
  -- would block each other.
  select public.spend('deliveries');
  delete from public.space_voice_states where user_id = public.my_id()
$$;
grant execute on function public.space_leave_voice to authenticated;

-- Called regularly by devices in voice. Without it, a person is removed after 90 seconds. Returns false
-- if the caller is no longer in voice.
create function public.space_stay_in_voice() returns boolean
language plpgsql security definer set search_path = '' as $$
begin
  update public.space_voice_states set alive_at = clock_timestamp() where user_id = public.my_id();
  return found;
end $$;
grant execute on function public.space_stay_in_voice to authenticated;

select cron.schedule('people who have vanished from voice', '10 seconds', $$
  delete from public.space_voice_states where alive_at < now() - interval '90 seconds'
$$);

create function public.space_update_voice(p_patch public.sent_json) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_mute boolean := p_patch ->> 'selfMute';
  v_deaf boolean := p_patch ->> 'selfDeaf';
  v_video boolean := p_patch ->> 'selfVideo';
  v_stream boolean := p_patch ->> 'selfStream';
  v_hand boolean := p_patch ->> 'requestToSpeak';
  v_state public.space_voice_states;
  v_channel public.space_channels;
begin
  perform public.space_begin(
    (select space_id from public.space_voice_states where user_id = public.my_id()), false
  );
  select * into v_state from public.space_voice_states where user_id = public.my_id() for update;
  if not found then return; end if;
  select * into v_channel from public.space_channels where id = v_state.channel_id;

  if not v_mute then
    perform public.insist(not v_state.server_mute, 'You were muted by a moderator.');
    perform public.insist(
      v_channel.type = 'stage' or public.space_may(v_channel, 'SPEAK'),
      'You don’t have permission to speak here.'
    );
  end if;
  if v_video or v_stream then
    perform public.insist(public.space_may(v_channel, 'STREAM'), 'You don’t have the Video permission here.');
  end if;
  if v_hand then
    perform public.insist(public.space_may(v_channel, 'REQUEST_TO_SPEAK'), 'You can’t request to speak here.');
  end if;

  update public.space_voice_states set
    self_mute = v_deaf is true or coalesce(v_mute, self_mute),
    self_deaf = coalesce(v_deaf, self_deaf),
    self_video = coalesce(v_video, self_video),
    self_stream = coalesce(v_stream, self_stream),
    request_to_speak_at = case when v_hand then now() when v_hand is null then request_to_speak_at end
  where user_id = v_state.user_id;
end $$;
grant execute on function public.space_update_voice to authenticated;

create function public.space_require_voice_moderation(p_state public.space_voice_states, p_action jsonb)
returns void
language plpgsql set search_path = '' as $$
declare
  v_channel public.space_channels;
  v_is_me boolean := p_state.user_id = public.my_id();
begin
  select * into v_channel from public.space_channels where id = p_state.channel_id;
  perform public.insist(
    v_is_me or public.space_may(v_channel, 'VIEW_CHANNEL'), 'That member is not in voice.'
  );
  perform public.insist(
    v_is_me or public.space_rank(p_state.space_id, p_state.user_id) < public.space_rank(p_state.space_id)
      or public.space_has(p_state.space_id, 'ADMINISTRATOR'),
    'They have an equal or higher role.'
  );
  perform public.insist(
    not p_action ? 'serverMute' or public.space_may(v_channel, 'MUTE_MEMBERS'), 'You need Mute Members.'
  );
  perform public.insist(
    not p_action ? 'serverDeaf' or public.space_may(v_channel, 'DEAFEN_MEMBERS'), 'You need Deafen Members.'
  );
  if p_action ? 'suppress' and not public.space_may(v_channel, 'MUTE_MEMBERS') then
    perform public.insist(v_is_me, 'Only stage moderators can do that.');
    perform public.insist((p_action ->> 'suppress')::boolean, 'Raise your hand to ask to speak.');
  end if;
  perform public.insist(
    not p_action ? 'moveTo' or public.space_may(v_channel, 'MOVE_MEMBERS'), 'You need Move Members.'
  );
end $$;

-- `moveTo` with the value null disconnects the member.
create function public.space_moderate_voice(p_space uuid, p_user uuid, p_action public.sent_json)
returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_mute boolean := p_action ->> 'serverMute';
  v_suppress boolean := p_action ->> 'suppress';
  v_name text := public.space_name_of(p_user);
  v_state public.space_voice_states;
  v_target public.space_channels;
begin
  perform public.space_begin(p_space);
  select * into v_state from public.space_voice_states where user_id = p_user and space_id = p_space for update;
  perform public.insist(found, 'That member is not in voice.');
  perform public.space_require_voice_moderation(v_state, p_action);

  if v_mute is not null then
    perform public.space_audit(
      p_space, 'MEMBER_VOICE_MUTE', case when v_mute then 'server muted ' else 'unmuted ' end || v_name, p_user
    );
  end if;
  if p_action -> 'moveTo' = 'null' then
    perform public.space_audit(p_space, 'MEMBER_DISCONNECT', format('disconnected %s from voice', v_name), p_user);
    delete from public.space_voice_states where user_id = p_user;
    return;
  elsif p_action ? 'moveTo' then
    select * into v_target from public.space_channels
    where id = (p_action ->> 'moveTo')::uuid and space_id = p_space and type in ('voice', 'stage');
    perform public.insist(found, 'Channel not found');
    perform public.insist(
      public.space_may(v_target, 'CONNECT'), 'You can’t move people to a channel you can’t join.'
    );
    perform public.space_audit(p_space, 'MEMBER_MOVE', format('moved %s to %s', v_name, v_target.name), p_user);
  end if;

  update public.space_voice_states set
    channel_id = coalesce(v_target.id, channel_id),
    server_mute = coalesce(v_mute, server_mute),
    server_deaf = coalesce((p_action ->> 'serverDeaf')::boolean, server_deaf),
    -- A voice channel has no audience, so members who are moved there can always speak. Nobody there
    -- could invite them to.
    suppress = coalesce(v_suppress, suppress and v_target.type is distinct from 'voice'),
    request_to_speak_at = case
      when v_suppress is null and v_target.type is distinct from 'voice' then request_to_speak_at
    end,
    -- A listener who has raised their hand is unmuted when a moderator lets them speak. All others have
    -- to unmute themselves.
    self_mute = case
      when v_suppress is false and suppress and p_user <> public.my_id() then request_to_speak_at is null
      else self_mute
    end
  where user_id = p_user;
end $$;
grant execute on function public.space_moderate_voice to authenticated;

create function public.space_start_stage(p_channel uuid, p_topic public.sent_text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_channel public.space_channels := public.space_begin_in(p_channel, false);
  v_stage public.space_stages;
begin
  perform public.insist(v_channel.type = 'stage', 'Channel not found');
  perform public.insist(public.space_moderates_stage(v_channel), 'Only stage moderators can start a stage.');
  perform public.insist(public.trimmed(p_topic) is not null, 'Add a topic for your stage.');

  delete from public.space_stages where channel_id = p_channel;
  insert into public.space_stages values (p_channel, public.trimmed(p_topic), public.my_id())
  returning * into v_stage;
  update public.space_voice_states set suppress = false
  where user_id = public.my_id() and channel_id = p_channel;
  perform public.space_audit(
    v_channel.space_id, 'STAGE_START', format('started stage “%s”', v_stage.topic), p_channel
  );
  perform public.space_tell_record(
    v_channel, 'stage.upsert', jsonb_build_object('stage', public.space_stage_json(v_stage))
  );
end $$;
grant execute on function public.space_start_stage to authenticated;

create function public.space_end_stage(p_channel uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_channel public.space_channels := public.space_begin_in(p_channel, false);
begin
  perform public.insist(v_channel.type = 'stage', 'Channel not found');
  perform public.insist(public.space_may(v_channel, 'MUTE_MEMBERS'), 'Only stage moderators can end a stage.');
  delete from public.space_stages where channel_id = p_channel;
  delete from public.space_voice_states where channel_id = p_channel and user_id <> public.my_id();
  perform public.space_audit(v_channel.space_id, 'STAGE_END', 'ended the stage', p_channel);
  perform public.space_tell_viewers(v_channel, 'stage.remove', jsonb_build_object('channelId', p_channel));
end $$;
grant execute on function public.space_end_stage to authenticated;
