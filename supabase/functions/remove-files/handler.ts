/*
 * Deletes objects from a storage bucket with the server's rights, once the database has both
 * called and confirmed the removal by its id.
 */
import { asServer, isFromDatabase, refuse, type Settings } from '../_shared/backend.ts';

/** Removes stored files for the database, which cannot do it itself. */
export async function handle(request: Request, settings: Settings): Promise<Response> {
  if (!isFromDatabase(request, settings)) return refuse(403, 'Only the database may call this.');

  const { removal, bucket, names } = await request.json();
  const server = asServer(settings);
  const known = await server.rpc('take_file_removal', { p_id: removal });
  // A failed lookup gives 503, while an unknown removal gives 403, so the two can be told apart.
  if (known.error) return refuse(503, known.error.message);
  if (!known.data) return refuse(403, 'This database has not asked for it.');

  const { error } = await server.storage.from(bucket).remove(names);
  return error ? refuse(503, error.message) : new Response(null, { status: 204 });
}
