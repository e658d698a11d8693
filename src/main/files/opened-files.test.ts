/*
 * Runs the reading and saving of opened files on real files in fresh temporary folders, then the
 * parsing of a command line. The first test shows that reading a path opens it for saving and that
 * its ticket still holds for a second instance with the same key file. The second fills the
 * reading slots with named pipes, which block until something is written to them, and expects
 * another file to be opened and saved meanwhile. The third touches no disk.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import { filesFromArgv } from './argv.ts';
import { openedFiles } from './opened-files.ts';

test('only files that the host read are written, also after they were deleted', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'parvela-files-'));
  const path = (name: string) => join(folder, name);
  writeFileSync(path('a.pdf'), 'old');
  const key = join(folder, 'data/key');
  const files = openedFiles(key);
  // The missing file fails at stat, the folder at being read as a file. Both are left out without
  // stopping the loop, so one entry remains.
  const read = await files.read([path('missing.pdf'), folder, path('a.pdf')]);
  const content = (text: string) => ({ name: 'a.pdf', path: path('a.pdf'), bytes: new Uint8Array(Buffer.from(text)) });
  const marks = { modified: expect.any(Number), ticket: expect.any(String), place: realpathSync(path('a.pdf')) };
  expect(read).toEqual([{ ...content('old'), ...marks }]);
  const { ticket } = read[0];

  rmSync(path('a.pdf'));
  expect(await files.save(`${folder}/./a.pdf`, Buffer.from('new'))).toBe(true);
  expect(readFileSync(path('a.pdf'), 'utf8')).toBe('new');
  // The next start knows them still.
  expect(await openedFiles(key).reread(path('a.pdf'), ticket)).toMatchObject(content('new'));

  expect(await files.look(path('a.pdf'), ticket)).toEqual({ modified: expect.any(Number), size: 3 });

  writeFileSync(path('missing.pdf'), 'since then');
  // The ticket is computed from the path of a.pdf, so it doesn't fit this one, though the file
  // exists by now.
  await expect(files.look(path('missing.pdf'), ticket)).rejects.toThrow('Diese Datei hat Parvela nicht geöffnet.');
  await expect(files.save(path('missing.pdf'), Buffer.from('x'))).rejects.toThrow(
    'Diese Datei hat Parvela nicht geöffnet.',
  );
  await expect(files.reread(path('missing.pdf'), ticket)).rejects.toThrow('Diese Datei hat Parvela nicht geöffnet.');
  await expect(files.save(path('a.pdf'), 'text')).rejects.toThrow('Ungültige Anfrage.');
  expect(readFileSync(path('missing.pdf'), 'utf8')).toBe('since then');
});

test.skipIf(process.platform === 'win32')(
  'drives that do not answer leave other files to be opened and saved',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'parvela-files-'));
    const [near, ...silent] = ['near.pdf', '1.pdf', '2.pdf', '3.pdf', '4.pdf', '5.pdf'].map((name) =>
      join(folder, name),
    );
    writeFileSync(near, 'old');
    execFileSync('mkfifo', silent);
    const files = openedFiles(join(folder, 'key'));
    // From the dialog or the list of recent files, and with a double-click. All are asked for in the order in which
    // the drives answer later: only two are read at a time.
    const chosen = await files.admit(silent);
    const reread = async (index: number) => [await files.reread(chosen[index].path, chosen[index].ticket)];
    // Impatient people click again.
    const waiting = [0, 0, 0, 0].map(reread);
    expect(await files.read([near])).toHaveLength(1);
    // The four clicks share one read and so one slot. The other slot went to near.pdf and now goes
    // to 2.pdf; 3.pdf, 4.pdf and 5.pdf queue.
    waiting.push(files.read([silent[1]]), reread(2), files.read([silent[3]]), reread(4));
    expect(await files.save(near, Buffer.from('new'))).toBe(true);
    // Writing to a pipe waits for its reader: starting with 3.pdf would hang, as both slots would
    // still be held.
    for (const path of silent) await writeFile(path, 'late');
    expect((await Promise.all(waiting)).map(([{ bytes }]) => Buffer.from(bytes).toString())).toEqual(
      Array(8).fill('late'),
    );
  },
);

test('files of a command line belong to the folder it was typed in', () => {
  const line = ['parvela', 'a.pdf', '--flag=b.pdf', '/z/C.PDF', 'letter.rtf', '../scan.jpeg'];
  expect(filesFromArgv(line, 1, '/x/y')).toEqual(['/x/y/a.pdf', '/z/C.PDF', '/x/scan.jpeg']);
  // The address ends in M%C3%BCller%2050%20%25.pdf. Its extension is readable before decoding, so
  // the filter can run first.
  const address = pathToFileURL('/z/Müller 50 %.pdf').href;
  expect(filesFromArgv([address], 0, '/x')).toEqual(['/z/Müller 50 %.pdf']);
});
