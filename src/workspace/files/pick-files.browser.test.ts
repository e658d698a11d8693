import { expect, test } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { pickFiles } from './pick-files.ts';

interface DevTools {
  send(method: string, params?: object): Promise<unknown>;
  on(event: string, listener: (details: { backendNodeId: number }) => void): void;
}

test('a choice arrives after the browser has tidied its memory', async () => {
  Reflect.deleteProperty(window, 'showOpenFilePicker');
  const tools = cdp() as unknown as DevTools;
  await tools.send('Page.enable');
  await tools.send('DOM.enable');
  await tools.send('Page.setInterceptFileChooserDialog', { enabled: true });
  const button = document.body.appendChild(document.createElement('button'));
  const picked = new Promise<string[]>((resolve) => {
    button.onclick = async () => resolve((await pickFiles()).map(({ file }) => file.name));
  });
  const opened = new Promise<{ backendNodeId: number }>((resolve) => tools.on('Page.fileChooserOpened', resolve));
  await userEvent.click(button);
  const { backendNodeId } = await opened;
  await tools.send('HeapProfiler.collectGarbage');
  await tools.send('DOM.setFileInputFiles', { backendNodeId, files: ['/brief.pdf'] });
  expect(await picked).toEqual(['brief.pdf']);
  await tools.send('Page.setInterceptFileChooserDialog', { enabled: false });
  button.remove();
});
