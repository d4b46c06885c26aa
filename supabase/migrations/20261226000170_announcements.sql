-- What the backend tells at once. An announcement is a hint, and the realtime service drops it without
-- a word when the project's rate is used up, or while its own connection to the database is broken:
-- all topics stay joined, and hear nothing. Devices therefore ask every half minute what was said.

create table public.announcements (
  topic text not null,
  at timestamptz not null default clock_timestamp(),
  -- Of the row in realtime.messages. The announcement carries it, too.
  id uuid not null,
  primary key (topic, at, id)
);
alter table public.announcements enable row level security;
grant select on public.announcements to authenticated;
-- A topic is set only below, where its rights are asked for.
create policy "of the topic that is asked for" on public.announcements for select to authenticated
  using (topic = realtime.topic());

-- Broadcasts on several topics at once, which realtime.send does one by one. As there, a failure
-- undoes nothing: whoever missed it finds out at the next look.
create function public.announce(p_topics text[], p_event text, p_payload jsonb) returns void
language plpgsql set search_path = '' as $$
begin
  with said as (
    insert into realtime.messages (id, topic, event, payload, private, extension)
    select id, topic, p_event, p_payload || jsonb_build_object('announcement', id), true, 'broadcast'
    from (select gen_random_uuid() as id, topic from unnest(p_topics) topic) each_topic
    returning id, topic
  )
  insert into public.announcements (topic, id) select topic, id from said;
exception when others then
  raise warning '% was not announced: %', p_event, sqlerrm;
end $$;

-- The ids of what was announced, by topic. The device says for each topic how many seconds it looks
-- back. The latest are left out: they may still be on their way.
create function public.get_announcements(p_seconds public.sent_json) returns jsonb
language plpgsql set search_path = '' as $$
declare
  v_any uuid;
  v_topic text;
  v_seconds float8;
  v_ids uuid[];
  found_ids jsonb := '{}';
begin
  -- The rights on a topic are the same for all messages, so any will do to try them. On their own topic
  -- people hear each.
  perform set_config('realtime.topic', 'user:' || public.my_id(), true);
  select id into v_any from realtime.messages limit 1;
  for v_topic, v_seconds in select key, value from jsonb_each_text(p_seconds) limit 100 loop
    perform set_config('realtime.topic', v_topic, true);
    -- First, or the time that it takes would tell strangers whether there is something.
    continue when not exists (select from realtime.messages where id = v_any);
    v_ids := array(
      select id from public.announcements
      where topic = v_topic and at > now() - least(v_seconds, 3600) * interval '1 second'
        and at < now() - interval '3 seconds'
      order by at desc limit 200
    );
    if v_ids <> '{}' then found_ids := found_ids || jsonb_build_object(v_topic, v_ids); end if;
  end loop;
  return found_ids;
end $$;
grant execute on function public.get_announcements to authenticated;

select cron.schedule('old announcements', '*/5 * * * *', $$
  delete from public.announcements where at < now() - interval '10 minutes'
$$);
