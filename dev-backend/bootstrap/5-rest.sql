-- Notifies the service of tables and procedures that the schema has changed.
create or replace function dev.announce_schema() returns event_trigger language plpgsql as $$
begin
  notify schema;
end $$;
drop event trigger if exists announce_schema;
create event trigger announce_schema on ddl_command_end execute function dev.announce_schema();
