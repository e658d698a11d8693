import { afterEach, beforeAll, expect, test } from 'vitest';
import { cdp } from 'vitest/browser';
import { toastStore } from '../../ui/notify.ts';
import { A5, makePages, openTestDocument, type ShownView, showDocument, until } from '../../viewer/view-fixture.tsx';
import { contribute } from '../../workspace/tools/contributed.ts';
import { LiveLetterCells } from './live-letter-cells.ts';

let shown: ShownView;
beforeAll(() => contribute({ everyViewParts: [async () => LiveLetterCells] }));
afterEach(() => {
  shown.close();
  toastStore.setState({ toasts: [] });
});

async function fieldWithCells(cells: number, hasLines = false): Promise<HTMLInputElement> {
  const bytes = await makePages([A5], (pdf) => {
    const field = pdf.getForm().createTextField('Feld');
    field.setMaxLength(cells);
    if (!hasLines) field.enableCombing();
    if (hasLines) field.enableMultiline();
    field.addToPage(pdf.getPage(0), { x: 40, y: 400, width: 300, height: 20 });
  });
  shown = await showDocument(await openTestDocument(bytes));
  const input = await until(() => shown.entry.container.querySelector<HTMLInputElement>('[name=Feld]'));
  input.focus();
  return input;
}

test.each([
  { cells: 22, value: 'DE89 3704 0044 0532 01', typed: '3', kept: 'DE89370400440532013' },
  { cells: 22, value: '', typed: 'DE89 3704 0044 0532 0130 00', kept: 'DE89370400440532013000' },
  { cells: 8, value: '03.07.19', typed: '5', kept: '0307195' },
  { cells: 8, value: '3.2.199', typed: '0', kept: '03021990' },
  { cells: 8, value: '13.2.199', typed: '0', kept: '13021990' },
  { cells: 10, value: '3.2.199', typed: '0', kept: '3.2.199' },
  { cells: 8, value: 'Anna Lun', typed: 'd', kept: 'Anna Lun' },
])('$typed after $value in $cells cells', async ({ cells, value, typed, kept }) => {
  const input = await fieldWithCells(cells);
  input.value = value;
  const event = new InputEvent('beforeinput', { data: typed, bubbles: true, cancelable: true });
  expect(input.dispatchEvent(event)).toBe(kept === value);
  expect(input.value).toBe(kept);
});

test('a word that a phone hands over whole keeps what the browser cuts off it', async () => {
  const input = await fieldWithCells(22);
  const session = cdp() as unknown as { send: (method: string, options: object) => Promise<unknown> };
  for (const word of ['DE89 ', '3704 ', '0044 ', '0532 ', '0130 ', '00']) {
    const text = word.trimEnd();
    const selection = { selectionStart: text.length, selectionEnd: text.length };
    await session.send('Input.imeSetComposition', { text, ...selection });
    await session.send('Input.insertText', { text: word });
  }
  expect(input.value).toBe('DE89370400440532013000');
});

test.each([false, true])('what of a pasted text finds no room is told, with several lines: %s', async (hasLines) => {
  const field = await fieldWithCells(20, hasLines);
  const toasts = () => toastStore.getState().toasts.map(({ text }) => text);
  const paste = (data: string) =>
    field.dispatchEvent(
      new InputEvent('beforeinput', { data, inputType: 'insertFromPaste', bubbles: true, cancelable: true }),
    );
  paste('Seit Dezember.');
  expect(toasts()).toEqual([]);
  paste('Seit Dezember zahle ich mehr Miete.');
  expect(toasts().join()).toContain('nur 20 Zeichen');
});
