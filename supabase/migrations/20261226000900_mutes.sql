-- Muted chats. Their messages still arrive, but without notifications.

alter table public.conversation_prefs add column muted_until timestamptz;

-- Returns until when the chat is muted now, or null if that time has already passed.
create function public.mute_conversation(p_conversation_id uuid, p_until timestamptz)
returns timestamptz
language plpgsql security definer set search_path = '' as $$
declare
  muted timestamptz := case when p_until > now() then p_until end;
begin
  perform public.require_member(p_conversation_id);
  insert into public.conversation_prefs (user_id, conversation_id, muted_until)
  values (public.my_id(), p_conversation_id, muted)
  on conflict (user_id, conversation_id) do update set muted_until = excluded.muted_until;
  return muted;
end $$;
grant execute on function public.mute_conversation to authenticated;

create function public.get_conversation_mutes()
returns table (conversation_id uuid, muted_until timestamptz)
language sql stable set search_path = '' as $$
  select conversation_id, muted_until from public.conversation_prefs where muted_until > now()
$$;
grant execute on function public.get_conversation_mutes to authenticated;
