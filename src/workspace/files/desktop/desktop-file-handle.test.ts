import { expect, test } from 'vitest';
import { desktopFileHandle } from './desktop-file-handle.ts';

const text = (handle: ReturnType<typeof desktopFileHandle>) => handle.readFile().then((file) => file.text());
const bytes = (content: string) => new TextEncoder().encode(content);

test('a file of the host is written by the host, and keeps its content when that refuses', async () => {
  const written: [string, string][] = [];
  let refuse = false;
  const save = async (path: string, content: Uint8Array): Promise<true> => {
    if (refuse) throw new Error('Diese Datei hat Parvela nicht geöffnet.');
    written.push([path, new TextDecoder().decode(content)]);
    return true;
  };
  const handle = desktopFileHandle({ save }, { name: 'a.pdf', path: '/x/a.pdf', bytes: bytes('old') });
  const writer = await handle.openWriter();
  await writer.write(bytes('ne'));
  await writer.write(bytes('w'));
  expect(await text(handle)).toBe('old');
  await writer.close();
  expect([written, await text(handle)]).toEqual([[['/x/a.pdf', 'new']], 'new']);

  refuse = true;
  const refused = await handle.openWriter();
  await refused.write(bytes('newer'));
  await expect(refused.close()).rejects.toThrow('nicht geöffnet');
  expect(await text(handle)).toBe('new');

  const other = (path: string) => desktopFileHandle({ save }, { name: 'a.pdf', path, bytes: bytes('') });
  expect(await handle.sameFileAs(other('/x/a.pdf'))).toBe(true);
  expect(await handle.sameFileAs(other('/y/a.pdf'))).toBe(false);
});
