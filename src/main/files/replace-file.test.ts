/*
 * Saves real files and looks at what stands on the disk afterwards, also when the saving process
 * is killed, lacks permission or hits a size limit. Those cases need a process of their own, so
 * beforeAll turns replace-file.ts into a plain script with a small program at its end, and the
 * tests start it with a file and perhaps a letter. Its content is one letter repeated, by which a
 * mixture of two saves can be told from a whole one. The tests share one folder.
 */
import { spawn, spawnSync } from 'node:child_process';
import {
  chmodSync,
  chownSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { transformWithOxc } from 'vite';
import { beforeAll, expect, test } from 'vitest';
import { replaceFile } from './replace-file.ts';

const folder = mkdtempSync(join(tmpdir(), 'parvela-replace-'));
const script = join(folder, 'save.mjs');
const size = 3_000_000;

/** Root may write everywhere, which would hide what a refusing folder does. */
const person = process.getuid?.() === 0 ? { uid: 65534, gid: 65534 } : {};

/** A host of its own that saves a file over and over: all A, all B, all A … or once, with the letter given. */
beforeAll(async () => {
  const source = new URL('./replace-file.ts', import.meta.url).pathname;
  // The script stands alone in a temporary folder: this works as long as replace-file.ts imports
  // nothing but Node's own modules.
  const { code } = await transformWithOxc(readFileSync(source, 'utf8'), source, {});
  const host = `
const [file, letter] = process.argv.slice(2);
if (letter) await replaceFile(file, Buffer.alloc(${size}, letter));
else for (let turn = 0; ; turn++) {
  await replaceFile(file, Buffer.alloc(${size}, turn % 2 ? 'A' : 'B'));
  if (turn === 0) process.stdout.write('saving');
}`;
  writeFileSync(script, code + host);
  // mkdtemp makes a folder for its owner alone; children that run as another user have to reach
  // the script in it.
  chmodSync(folder, 0o755);
});

const letters = (file: string) => {
  const bytes = readFileSync(file);
  // An empty file counts as whole too, so the tests compare the length as well.
  return { length: bytes.length, whole: bytes.equals(Buffer.alloc(bytes.length, bytes[0])) };
};

test('a host killed at any moment of a save leaves the old or the new file, whole', async () => {
  const kill = async (file: string) => {
    const host = spawn(process.execPath, [script, file], { stdio: ['ignore', 'pipe', 'inherit'] });
    // The word comes after the first full save, so from here on the file exists and the kill meets
    // a later turn.
    await new Promise((resolve) => host.stdout.once('data', resolve));
    await wait(Math.random() * 60);
    host.kill('SIGKILL');
    await new Promise((resolve) => host.once('exit', resolve));
    expect(letters(file)).toEqual({ length: size, whole: true });
  };
  const files = ['a', 'b', 'c', 'd', 'e'].map((name) => join(folder, `${name}.pdf`));
  for (let round = 0; round < 6; round++) await Promise.all(files.map(kill));
  // What the killed hosts began is cleared by the next save.
  for (const file of files) await replaceFile(file, Buffer.from('done'));
  expect(readdirSync(folder).filter((name) => name.startsWith('.parvela'))).toEqual([]);
});

test.skipIf(process.platform === 'win32')('mode and owner stay, links keep pointing to the file', async () => {
  const file = join(folder, 'contract.pdf');
  const link = join(folder, 'link.pdf');
  writeFileSync(file, 'old');
  chmodSync(file, 0o640);
  if (person.uid) chownSync(file, person.uid, person.gid);
  const { uid, gid } = statSync(file);
  symlinkSync('contract.pdf', link);
  // The later of two saves at once wins, also by another name.
  await Promise.all([replaceFile(file, Buffer.from('first')), replaceFile(link, Buffer.from('second'))]);
  expect(readFileSync(file, 'utf8')).toBe('second');
  expect(readFileSync(link, 'utf8')).toBe('second');
  expect(statSync(file)).toMatchObject({ uid, gid, mode: 0o100640 });
});

test.skipIf(process.platform === 'win32')('a folder without new files and a protected file', () => {
  const closed = join(folder, 'closed');
  mkdirSync(closed);
  const put = (name: string, mode: number) => {
    writeFileSync(join(closed, name), 'old');
    if (person.uid) chownSync(join(closed, name), person.uid, person.gid);
    chmodSync(join(closed, name), mode);
    return join(closed, name);
  };
  const writable = put('writable.pdf', 0o644);
  const readOnly = put('read-only.pdf', 0o444);
  // Only now, as put has to make files in it. The temporary file is then refused, and the save
  // writes into the file itself.
  chmodSync(closed, 0o555);
  const save = (file: string) =>
    spawnSync(process.execPath, [script, file, 'N'], { ...person, encoding: 'utf8', stdio: 'pipe' });
  expect(save(writable)).toMatchObject({ status: 0, stderr: '' });
  expect(letters(writable)).toEqual({ length: size, whole: true });
  expect(save(readOnly).stderr).toContain('EACCES');
  expect(readFileSync(readOnly, 'utf8')).toBe('old');
  chmodSync(closed, 0o755);
});

test.skipIf(process.platform === 'win32')('a disk that fills up halfway leaves the old file', () => {
  const place = join(folder, 'full');
  mkdirSync(place);
  const file = join(place, 'a.pdf');
  writeFileSync(file, 'old');
  // A limit on the size of files ends the write at the same point as a full disk.
  const limited = 'trap "" XFSZ; ulimit -f 1000; exec "$0" "$@"';
  const save = spawnSync('sh', ['-c', limited, process.execPath, script, file, 'N'], { encoding: 'utf8' });
  expect(save.stderr).toContain('EFBIG');
  expect(readFileSync(file, 'utf8')).toBe('old');
  expect(readdirSync(place)).toEqual(['a.pdf']);
});
