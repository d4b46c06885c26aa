-- Backups: one file for each person, encrypted on their device with a key that the server never has.

insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types)
values ('halu-backups', 'halu-backups', false, 52428800, array['application/octet-stream']);

create policy "own backup" on storage.objects to authenticated
  using (bucket_id = 'halu-backups' and name = (select public.my_id())::text || '/backup.bin');

select cron.schedule('backups of ended accounts', '30 * * * *', $$
  select public.remove_files('halu-backups', array_agg(name))
  from (
    select name from storage.objects
    where bucket_id = 'halu-backups'
      and not exists (select from auth.users where users.id::text = split_part(name, '/', 1))
    limit 1000
  ) orphaned
  having count(*) > 0
$$);
