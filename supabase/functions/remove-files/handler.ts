import { asServer, isFromDatabase, refuse, type Settings } from '../_shared/backend.ts';

/** Removes stored files for the database, which cannot do it itself. */
export async function handle(request: Request, settings: Settings): Promise<Response> {
  if (!isFromDatabase(request, settings)) return refuse(403, 'Only the database may call this.');

  const { bucket, names } = await request.json();
  const { error } = await asServer(settings).storage.from(bucket).remove(names);
  return error ? refuse(503, error.message) : new Response(null, { status: 204 });
}
