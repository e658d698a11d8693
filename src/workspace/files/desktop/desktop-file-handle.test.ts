import { expect, test, vi } from 'vitest';
import { requestAccess, writeToHandle } from '../file-handle.ts';
import { desktopFileHandle } from './desktop-file-handle.ts';

const bytes = (content: string) => new TextEncoder().encode(content);

test('a file of the host is read and written by the host, and a refusal is put into words', async () => {
  const disk = new Map([['/x/a.pdf', 'old']]);
  let problem = '';
  const bridge = {
    async save(path: string, content: Uint8Array): Promise<true> {
      if (problem) throw new Error(problem);
      disk.set(path, new TextDecoder().decode(content));
      return true;
    },
    reread: async ({ path, ticket }: { path: string; ticket: string }) => ({
      ...{ name: 'a.pdf', path, ticket, modified: 1, place: path },
      bytes: bytes(disk.get(path)!),
    }),
    look: async ({ path }: { path: string }) => ({ modified: 1, size: disk.get(path)!.length }),
  };
  const at = (path: string) => desktopFileHandle(bridge, { path, ticket: 't' });
  const handle = at('/x/a.pdf');
  const writer = await handle.openWriter();
  await writer.write(bytes('ne'));
  await writer.write(bytes('w'));
  expect(disk.get('/x/a.pdf')).toBe('old');
  await writer.close();
  const file = await handle.readFile();
  expect([await file.text(), file.name, file.type]).toEqual(['new', 'a.pdf', 'application/pdf']);
  expect(await handle.look?.()).toEqual({ lastModified: 1, size: 3 });

  for (const [message, words] of [
    ["EACCES: permission denied, access '/x/a.pdf'", 'schreibgeschützt'],
    ['ENOSPC: no space left on device, write', 'Der Speicherplatz reicht nicht.'],
    ['EIO: i/o error, write', 'Die Datei ließ sich nicht schreiben.'],
  ]) {
    problem = message;
    await expect(writeToHandle(handle, bytes('newer'))).rejects.toThrow(words);
  }
  expect(disk.get('/x/a.pdf')).toBe('new');

  expect(await handle.sameFileAs(at('/x/a.pdf'))).toBe(true);
  expect(await handle.sameFileAs(at('/y/a.pdf'))).toBe(false);
});

test('a question for access that the platform does not allow is a refusal in words', async () => {
  const handle = desktopFileHandle(
    { save: async () => true, reread: vi.fn(), look: vi.fn() },
    { path: '/x/a.pdf', ticket: 't' },
  );
  const refuse = async () => {
    throw new DOMException('', 'SecurityError');
  };
  const asking = requestAccess({ ...handle, queryAccess: async () => 'prompt', requestAccess: refuse });
  await expect(asking).rejects.toThrow('Parvela darf diese Datei nicht ändern.');
});
