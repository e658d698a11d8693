/*
 * Runs in a real browser, where a stored file can change after a Blob was taken from it.
 * downloadBytes hands out the first state and refuses the outdated one, without another click on a
 * link.
 */
import { expect, test, vi } from 'vitest';
import { downloadBytes } from './files.ts';

test('a file that the browser can no longer read isn’t handed out', async () => {
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  const folder = await navigator.storage.getDirectory();
  const handle = await folder.getFileHandle('Serie.zip', { create: true });
  const write = async (text: string) => {
    const writer = await handle.createWritable();
    await writer.write(text);
    await writer.close();
  };
  await write('alt');
  // Only the state of this moment can be read through it. Writing again makes even the one-byte
  // read in downloadBytes fail.
  const blob: Blob = await handle.getFile();
  await downloadBytes('Serie.zip', blob);
  expect(click).toHaveBeenCalledOnce();
  await write('neu und länger');
  await expect(downloadBytes('Serie.zip', blob)).rejects.toThrow('ließ sich nicht herunterladen');
  expect(click).toHaveBeenCalledOnce();
});
