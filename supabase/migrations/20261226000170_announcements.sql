-- Announcements that the backend sends at once. An announcement is only a hint, which can get lost. The
-- realtime service silently drops announcements when the project's rate limit is reached, and while its own
-- connection to the database is broken. All topics stay joined, but receive nothing. So devices ask every
-- half minute what was announced.

create table public.announcements (
  topic text not null,
  at timestamptz not null default clock_timestamp(),
  -- Id of the row in realtime.messages. The announcement's payload contains it, too.
  id uuid not null,
  primary key (topic, at, id)
);
alter table public.announcements enable row level security;
grant select on public.announcements to authenticated;
-- In API requests, only get_announcements below sets a topic, and it checks the caller's right to that topic.
create policy "of the topic that is asked for" on public.announcements for select to authenticated
  using (topic = realtime.topic());

-- Broadcasts on several topics in one statement, while realtime.send needs one call for each topic. As with
-- realtime.send, a failure does not roll back the transaction. Devices that missed the announcement find the
-- change the next time they check.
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

-- Returns the ids of recent announcements by topic. For each topic, the device sends how many seconds to look
-- back. The latest announcements are left out, because they may still be arriving.
create function public.get_announcements(p_seconds public.sent_json) returns jsonb
language plpgsql set search_path = '' as $$
declare
  v_any uuid;
  v_topic text;
  v_seconds float8;
  v_ids uuid[];
  found_ids jsonb := '{}';
begin
  -- The right to a topic is the same for all messages, so any message can be used to check it. Find one
  -- through the caller's own topic, where the caller may read every message.
  perform set_config('realtime.topic', 'user:' || public.my_id(), true);
  select id into v_any from realtime.messages limit 1;
  for v_topic, v_seconds in select key, value from jsonb_each_text(p_seconds) limit 100 loop
    perform set_config('realtime.topic', v_topic, true);
    -- Check the right first. Otherwise, the response time would show strangers whether there is something.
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
