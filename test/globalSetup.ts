import { chmodSync, mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { TestProject } from 'vitest/node';
import { SERVICES_ADDRESS } from './askService.ts';
import type { createServices, Services } from './services.ts';

/**
 * Offers the shared services by HTTP, because test files run in their own processes. They start
 * only when a test asks for them, so simple tests don't wait.
 */
export async function setup(project?: TestProject) {
  // The files that tests leave behind are deleted after the run.
  const folder = mkdtempSync(path.join(tmpdir(), 'halu-run-'));
  chmodSync(folder, 0o755); // PostgreSQL may run as another user.
  process.env.TMPDIR = folder;

  let loading: Promise<ReturnType<typeof createServices>> | undefined;
  const load = () => {
    loading ??= import('./services.ts').then((module) => module.createServices());
    return loading;
  };
  const endServices = async () => {
    const ending = loading;
    loading = undefined;
    await (await ending)?.end();
  };
  // The app or the migrations may have changed, so the next test starts the services again.
  project?.onTestsRerun(endServices);

  const server = createServer(async (request, response) => {
    // On a busy machine, a reused connection can time out during the next request.
    response.setHeader('connection', 'close');
    try {
      const { services } = await load();
      const service = services[request.url?.slice(1) as keyof Services];
      response.end(JSON.stringify(await service()));
    } catch (error) {
      response.writeHead(500).end(String(error));
    }
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  process.env[SERVICES_ADDRESS] = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  return async () => {
    server.close();
    await endServices();
    rmSync(folder, { recursive: true, force: true });
  };
}
