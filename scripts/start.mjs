/** `npm start`: builds the web app, serves it on localhost and opens it in the browser. */

import { spawn, spawnSync } from 'node:child_process';
import { build } from 'vite';
import { serveDist } from './serve.mjs';

const PORT = Number(process.env.PORT ?? 4173);

/**
 * Tries the wanted port once and lets the system choose another only when that one is taken. The
 * `await` inside the `try` is needed: without it the rejection would pass the `catch` by.
 */
async function serveOnFreePort() {
  try {
    return await serveDist(PORT);
  } catch (error) {
    if (error.code !== 'EADDRINUSE') throw error;
    return serveDist(0);
  }
}

function openInBrowser(address) {
  const [command, args] =
    process.platform === 'darwin'
      ? ['open', [address]]
      : process.platform === 'win32'
        ? ['cmd', ['/c', 'start', '', address]]
        : ['xdg-open', [address]];
  if (process.platform === 'linux' && spawnSync('which', [command]).status !== 0) return;
  const child = spawn(command, args, { stdio: 'ignore', detached: true });
  // An `error` event without a listener would end this process, and the server with it, just
  // because no browser could be started.
  child.on('error', () => {});
  child.unref();
}

await build({ logLevel: 'warn' });
const { address } = await serveOnFreePort();
console.log(`Parvela läuft unter ${address} (Strg+C beendet)`);
if (!process.env.CI && process.env.BROWSER !== 'none') openInBrowser(address);
