/*
 * Opens a document of two pages in the real viewer, selects text and reads what a copy event hands
 * to the clipboard. One layer is off at first and one line lies beneath a white rectangle, so the
 * same selection tells apart what is hidden from what is covered. The steps build on each other:
 * the layer is switched on only at the end.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { savePdf } from '../../pdf/document.ts';
import { rawDocument } from '../../protection/secrets-fixture.ts';
import { toastStore } from '../../ui/notify.ts';
import { pageElementsOf } from '../../viewer/registry.ts';
import { setLayerVisibility } from '../../viewer/view-commands.ts';
import { openTestDocument, type ShownView, showDocument, until } from '../../viewer/view-fixture.tsx';
import { contribute } from '../../workspace/tools/contributed.ts';
import { exporting } from '../contributions.ts';

contribute(exporting);

/**
 * Set by the test and closed after it, so that no viewer is left over.
 */
let shown: ShownView;
afterEach(() => shown.close());

/**
 * The text goes into a PDF string as it is, so it must not contain unbalanced brackets or
 * backslashes.
 */
const line = (text: string, y: number) => `BT /Helv 12 Tf 40 ${y} Td (${text}) Tj ET `;

/**
 * Clears the spy, since a second call gets the same one with its earlier calls. The handler has to
 * call `write` during the event itself; only the text may arrive later.
 */
async function copied(): Promise<string[]> {
  const write = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue();
  write.mockClear();
  document.dispatchEvent(new ClipboardEvent('copy'));
  expect(write).toHaveBeenCalledOnce();
  const text = await (await write.mock.lastCall![0][0].getType('text/plain')).text();
  return text.split(/\s*\n\s*/).filter(Boolean);
}

test('copied text has only the layers that are shown, and tells what is merely covered', async () => {
  const { doc, add, text, page, fonts, set } = await rawDocument();
  const layer = add({ Type: 'OCG', Name: text('Intern') });
  set(doc.catalog, { OCProperties: { OCGs: [layer], D: { OFF: [layer], Order: [layer] } } });
  const inner = `/OC /L BDC ${line('Marge', 300)}${line('Einkauf', 280)}EMC `;
  // White fill from 90 to 120 points in height covers the line at 100. The text itself stays in
  // the content.
  const covered = `${line('Frau Wolf', 100)}1 g 30 90 90 30 re f 0 g `;
  const Resources = { Font: fonts, Properties: { L: layer } };
  page(line('Angebot', 300) + inner + line('Summe', 260) + covered, { Resources });
  page(line('Anhang', 300) + inner, { Resources });
  const { id } = await openTestDocument(await savePdf(doc));
  shown = await showDocument({ id } as Parameters<typeof showDocument>[0]);

  const [first] = pageElementsOf(shown.entry);
  // The viewer adds this element once the text layer is complete.
  await until(() => first.querySelector('.endOfContent'));
  const words = [...first.querySelectorAll('.textLayer span[role=presentation]')];
  const [from, to] = ['Einkauf', 'Summe'].map((word) => words.find((span) => span.textContent === word)!.firstChild!);
  // Starts inside "Einkauf", which is on the hidden layer, and ends after "Sum". Only the latter
  // may be copied.
  getSelection()!.setBaseAndExtent(from, 2, to, 3);
  expect(await copied()).toEqual(['Sum']);
  expect(toastStore.getState().toasts.map(({ text }) => text)).toEqual(['Kopiert.']);

  getSelection()!.selectAllChildren(document.body);
  expect(await copied()).toEqual(['Angebot', 'Summe', 'Frau Wolf', 'Anhang']);
  await until(() => toastStore.getState().toasts.some(({ text }) => text.includes('unter deckenden Flächen')));

  const [[group]] = [...(await shown.entry.viewer.optionalContentConfigPromise)!];
  await setLayerVisibility(id, group, true);
  await until(() => first.querySelector('.endOfContent'));
  getSelection()!.selectAllChildren(document.body);
  expect((await copied()).join()).toContain('Marge');
});
