import { chmodSync, mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { TestProject } from 'vitest/node';
import { SERVICES_ADDRESS } from './askService.ts';
import type { createServices, Services } from './services.ts';

/** Test files run in processes of their own and ask by HTTP; plain ones never do and start at once. */
export async function setup(project?: TestProject) {
  // Whatever a test leaves behind goes with the run.
  const folder = mkdtempSync(path.join(tmpdir(), 'halu-run-'));
  chmodSync(folder, 0o755); // PostgreSQL may run under another account.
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
  // The app or the migrations may have changed.
  project?.onTestsRerun(endServices);

  const server = createServer(async (request, response) => {
    // On a busy machine, a kept connection can time out under the next question.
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
