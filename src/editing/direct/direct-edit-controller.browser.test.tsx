import { expect, test } from 'vitest';
import { attachToViews } from '../../viewer/overlays/view-attachments.ts';
import { setZoom } from '../../viewer/view-commands.ts';
import { A5, makePages, openTestDocument, pageDrawn, showDocument, until } from '../../viewer/view-fixture.tsx';
import { DirectEditController } from './direct-edit-controller.tsx';

test('the frame around the text under the pointer goes when the view is zoomed', async () => {
  attachToViews('direct-edit', async () => DirectEditController);
  const doc = await openTestDocument(await makePages([A5]));
  const { entry, close } = await showDocument(doc);
  await until(() => entry.container.matches('.pv-direct'));
  const text = (await pageDrawn(entry, 1)).div.querySelector('.textLayer span')!;
  const { left, top } = text.getBoundingClientRect();
  text.dispatchEvent(new PointerEvent('pointermove', { bubbles: true, clientX: left + 5, clientY: top + 5 }));
  const frame = () => entry.container.querySelector('.pv-hover-box');
  await until(frame);
  setZoom(doc.id, '2');
  await until(() => !frame());
  expect(frame()).toBeNull();
  close();
});
