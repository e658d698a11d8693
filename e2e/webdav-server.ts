/**
 * A real WebDAV server for walks: Apache with mod_dav on a free port of this machine, with its own temporary
 * configuration. In front of it stands a relay that lets browsers ask, and that can cut requests off like a bad line.
 */

import { type ChildProcess, spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { chownSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import { type AddressInfo, createServer as createSocketServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const PROGRAM = '/usr/sbin/apache2';
const MODULE_FOLDER = '/usr/lib/apache2/modules';
const MODULES = ['mpm_event', 'authn_core', 'authn_file', 'authz_core', 'authz_user', 'auth_basic', 'dav', 'dav_fs'];

/** In CI a missing server fails the tests that need it. */
export const hasApache = !!process.env.CI || (existsSync(PROGRAM) && existsSync(join(MODULE_FOLDER, 'mod_dav_fs.so')));

/** Ends the names of tests that use the server, so that a skipped one says why. */
export const needsApache = hasApache ? '' : ' (skipped: needs Apache with mod_dav, package "apache2")';

export const LOGIN = { user: 'ada@example.org', password: 'Äpfel:birnen' };

export interface WebDavServer {
  /** What a person types into the program. */
  address: string;
  /** The files, as they lie on the disk. */
  folder: string;
  /** Of all requests, how many are cut off, 0 to 1. */
  badLine: number;
  /** Takes every question and answers none. */
  silent: boolean;
  /** What was asked: "PUT /a.pdf 204", or "PUT /a.pdf cut". */
  log: string[];
  /** Gives the new folder's place on the disk. */
  makeFolder(name: string): string;
  close(): Promise<void>;
}

const pause = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

async function freePort(): Promise<number> {
  const socket = createSocketServer();
  await new Promise<void>((resolve) => socket.listen(0, '127.0.0.1', resolve));
  const { port } = socket.address() as AddressInfo;
  await new Promise((resolve) => socket.close(resolve));
  return port;
}

const isRoot = () => process.getuid?.() === 0;

/** Started as root, Apache works as a user of its own, who has to be able to write here. */
function giveToServer(path: string): void {
  if (!isRoot()) return;
  const [, uid, gid] = readFileSync('/etc/passwd', 'utf8').match(/^www-data:[^:]*:(\d+):(\d+):/m)!;
  chownSync(path, Number(uid), Number(gid));
}

async function startApache(home: string, folder: string): Promise<{ port: number; process: ChildProcess }> {
  const port = await freePort();
  const password = createHash('sha1').update(LOGIN.password).digest('base64');
  writeFileSync(join(home, 'users'), `${LOGIN.user}:{SHA}${password}\n`);
  for (const path of [home, folder]) giveToServer(path);
  const lines = [
    `ServerRoot "${home}"`,
    'ServerName localhost',
    `Listen 127.0.0.1:${port}`,
    `PidFile "${home}/pid"`,
    `ErrorLog "${home}/errors"`,
    ...MODULES.map((name) => `LoadModule ${name}_module ${MODULE_FOLDER}/mod_${name}.so`),
    ...(isRoot() ? ['User www-data', 'Group www-data'] : []),
    `DocumentRoot "${folder}"`,
    `DavLockDB "${home}/locks"`,
    '<Location />',
    '  Dav On',
    '  AuthType Basic',
    '  AuthName Files',
    `  AuthUserFile "${home}/users"`,
    '  Require valid-user',
    '</Location>',
  ];
  writeFileSync(join(home, 'apache.conf'), lines.join('\n'));
  const server = spawn(PROGRAM, ['-f', join(home, 'apache.conf'), '-D', 'FOREGROUND'], { stdio: 'inherit' });
  process.once('exit', () => server.kill());
  for (let attempt = 0; attempt < 100; attempt++) {
    if (server.exitCode !== null) break;
    if (await fetch(`http://127.0.0.1:${port}/`).catch(() => null)) return { port, process: server };
    await pause(100);
  }
  server.kill();
  throw new Error('Apache did not start.');
}

const CORS = {
  'access-control-allow-origin': '*',
  'access-control-allow-methods': 'GET, PUT, PROPFIND, LOCK, UNLOCK',
  'access-control-allow-headers':
    'authorization, content-type, depth, if, if-match, if-none-match, lock-token, timeout',
  'access-control-max-age': '600',
};

async function readAll(message: IncomingMessage): Promise<Buffer> {
  const chunks: Buffer[] = [];
  for await (const chunk of message) chunks.push(chunk as Buffer);
  return Buffer.concat(chunks);
}

/** Where a bad line breaks. After the last two the server has done what was asked, and nobody learns of it. */
const BREAKS = ['before it arrives', 'inside the question', 'before the answer', 'inside the answer'] as const;

export async function startWebDav(seed = 1): Promise<WebDavServer> {
  const home = mkdtempSync(join(tmpdir(), 'parvela-webdav-'));
  const folder = join(home, 'files');
  mkdirSync(folder);
  const apache = await startApache(home, folder);

  let state = seed;
  const random = () => {
    state = (state * 16807) % 2147483647;
    return state / 2147483647;
  };

  const relay = async (asked: IncomingMessage, answer: ServerResponse) => {
    if (asked.method === 'OPTIONS') {
      answer.writeHead(204, CORS).end();
      return;
    }
    const broken = random() < server.badLine ? BREAKS[Math.floor(random() * BREAKS.length)] : null;
    const note = (result: number | string) => server.log.push(`${asked.method} ${asked.url} ${result}`);
    const cut = () => {
      note('cut');
      asked.socket.destroy();
    };
    const body = await readAll(asked);
    if (server.silent) {
      note('silent');
      return;
    }
    if (broken === 'before it arrives') return cut();
    const { method, url: path } = asked;
    const headers = { ...asked.headers, 'content-length': String(body.length), connection: 'close' };
    const forward = request({ host: '127.0.0.1', port: apache.port, method, path, headers });
    if (broken === 'inside the question') {
      forward.on('error', () => {});
      forward.write(body.subarray(0, body.length / 2), () => {
        forward.destroy();
        cut();
      });
      return;
    }
    const answered = new Promise<IncomingMessage>((resolve, reject) => {
      forward.on('response', resolve).on('error', reject);
    });
    // A slow line: others can come in between while a file arrives.
    forward.write(body.subarray(0, body.length / 2));
    if (server.badLine > 0 && method === 'PUT') await pause(random() * 400);
    forward.end(body.subarray(body.length / 2));
    const result = await answered;
    const bytes = await readAll(result);
    if (broken === 'before the answer') return cut();
    // Long lists come in pieces; here they go on whole.
    const { 'transfer-encoding': _, ...described } = result.headers;
    answer.writeHead(result.statusCode!, { ...described, ...CORS, 'content-length': bytes.length });
    if (broken === 'inside the answer' && bytes.length > 0) {
      answer.write(bytes.subarray(0, bytes.length / 2), cut);
      return;
    }
    note(result.statusCode!);
    answer.end(bytes);
  };

  const front = createServer((asked, answer) => {
    relay(asked, answer).catch(() => asked.socket.destroy());
  });
  await new Promise<void>((resolve) => front.listen(0, '127.0.0.1', resolve));

  const server: WebDavServer = {
    address: `http://localhost:${(front.address() as AddressInfo).port}/dav`,
    folder: join(folder, 'dav'),
    badLine: 0,
    silent: false,
    log: [],
    makeFolder(name) {
      const path = join(server.folder, name);
      mkdirSync(path);
      giveToServer(path);
      return path;
    },
    async close() {
      front.closeAllConnections();
      front.close();
      const ended = new Promise((resolve) => apache.process.once('exit', resolve));
      apache.process.kill();
      await ended;
      rmSync(home, { recursive: true, force: true });
    },
  };
  server.makeFolder('');
  return server;
}
