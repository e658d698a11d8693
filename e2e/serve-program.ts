/** Serves the built program for all walks; `PARVELA_URL` takes one that already runs. */

import type { TestProject } from 'vitest/node';
import { serveDist } from '../scripts/serve.mjs';

declare module 'vitest' {
  export interface ProvidedContext {
    address: string;
  }
}

export default async function setup(project: TestProject) {
  if (process.env.PARVELA_URL) {
    project.provide('address', process.env.PARVELA_URL);
    return;
  }
  const { server, address } = await serveDist();
  project.provide('address', address);
  return () => {
    server.closeAllConnections();
    server.close();
  };
}
