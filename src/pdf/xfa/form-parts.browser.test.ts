/*
 * Draws XFA forms into real page elements, fills them in and looks at the result. `drawForm` opens
 * the bytes and draws the first page, `enter` types as a user would, and `entries` reads what the
 * controls show. For a round trip the saved document goes through `drawForm` again, so the second
 * reading comes from the file and not from the old page. The caller gets the document too, to save
 * and to destroy it.
 */
import { expect, test } from 'vitest';
import { openRenderDocument } from '../render-document.ts';
import { makeXfaForm, xfaField, xfaItems, xfaWith } from './xfa-fixture.ts';
import { drawXfaPage } from './xfa-layer.ts';

/**
 * Two parallel lists: the first is shown, the hidden second one holds what is saved. A stored `2`
 * therefore appears as `Blau`.
 */
const items = `${xfaItems(['Rot', 'Blau'])}${xfaItems(['1', '2'], 'save="1" presence="hidden"')}`;
const caption = (text: string, attributes = '') =>
  `<caption reserve="20mm" ${attributes}><value><text>${text}</text></value></caption>`;

async function drawForm(bytes: Uint8Array) {
  const doc = await openRenderDocument(bytes);
  const source = await doc.getPage(1);
  const page = drawXfaPage(doc, (await source.getXfa())!, source.getViewport({ scale: 1 }), 'display');
  return { doc, page };
}

/** Of all fields with this name. */
function entries(page: Element, name: string): string[] {
  // A list counts with the texts of its chosen options, joined by blanks, so two choices give the
  // single string `Rot Blau`.
  return [...page.querySelectorAll<HTMLInputElement | HTMLSelectElement>(`[xfaName=${name}] :is(input, select)`)].map(
    (field) =>
      field instanceof HTMLSelectElement ? [...field.selectedOptions].map(({ text }) => text).join(' ') : field.value,
  );
}

function enter(page: HTMLElement, name: string, value: string, index = 0): void {
  const fields = page.querySelectorAll<HTMLInputElement | HTMLSelectElement>(`[xfaName=${name}] :is(input, select)`);
  const field = fields[index];
  // Chooses each option whose text occurs in `value`, so `Rot, Blau` picks both entries of a list
  // with several choices.
  if (field instanceof HTMLSelectElement) for (const one of field.options) one.selected = value.includes(one.text);
  else field.value = value;
  // Setting a value by script fires no event. Without this one, listeners for `input` would not
  // hear of the change.
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

test('a form without a list of fonts is drawn', async () => {
  const label = '<caption><value><text>Weiter</text></value></caption>';
  const { page } = await drawForm(await makeXfaForm(xfaWith(xfaField('weiter', label, '<button/>'))));
  expect(page.querySelector('[xfaName=weiter]')?.textContent).toBe('Weiter');
});

test('a text is drawn in the typeface that the form names', async () => {
  const label = '<font typeface="Arial"/><caption><value><text>Weiter</text></value></caption>';
  const { page } = await drawForm(await makeXfaForm(xfaWith(xfaField('weiter', label, '<textEdit/>'))));
  const { fontFamily } = page.querySelector<HTMLElement>('[xfaName=weiter]')!.style;
  const context = document.createElement('canvas').getContext('2d')!;
  const widthIn = (family: string) => {
    context.font = `40px ${family}`;
    return context.measureText('Weiter').width;
  };
  // While the named typeface is not available, the text falls back to monospace and both widths
  // agree. Polling leaves time for a font that is still loading.
  await expect.poll(() => widthIn(`${fontFamily}, monospace`)).not.toBe(widthIn('monospace'));
});

// The columns after the name are the field, its stored data, what is typed, and what the controls
// show before typing and after saving. The date is typed as `2.3.2026` and comes back as
// `02.03.2026`.
test.each([
  ['a list without the entry', xfaField('f', items, '<choiceList/>'), '<f>9</f>', 'Blau', ['9'], ['Blau']],
  ['a list to write in', xfaField('f', items, '<choiceList textEntry="1"/>'), '<f>2</f>', 'Grün', ['Blau'], ['Grün']],
  [
    'several entries of a list',
    xfaField('f', items, '<choiceList open="multiSelect"/>'),
    '<f><value>2</value></f>',
    'Rot, Blau',
    ['Blau'],
    ['Rot Blau'],
  ],
  ['a field without a control', xfaField('f', '', '<defaultUi/>'), '<f>alt</f>', 'neu', ['alt'], ['neu']],
  [
    'a default date',
    xfaField('f', '<value><date>2026-03-01</date></value>', '<dateTimeEdit/>'),
    '',
    '2.3.2026',
    ['01.03.2026'],
    ['02.03.2026'],
  ],
  ['a barcode', xfaField('f', '', '<barcode type="code3Of9"/>'), '<f>A1</f>', 'A2', ['A1'], ['A2']],
])('an XFA form shows and keeps %s', async (_, field, data, typed, before, after) => {
  const { doc, page } = await drawForm(await makeXfaForm(xfaWith(field, data)));
  // Read before `enter`, which changes the same page.
  const shown = entries(page, 'f');
  enter(page, 'f', typed);
  const again = await drawForm(await doc.saveDocument());
  expect([shown, entries(again.page, 'f')]).toEqual([before, after]);
  for (const one of [doc, again.doc]) await one.loadingTask.destroy();
});

test('all rows that an empty XFA form starts with keep what is typed', async () => {
  const row = `<subform name="zeile" layout="tb"><occur min="1" max="-1" initial="3"/>${xfaField('f')}</subform>`;
  // Without data, only `initial="3"` tells how many rows there are. The dot does not match line
  // breaks, so the pattern needs the whole `datasets` element on one line.
  const form = xfaWith(row).replace(/<xfa:datasets>.*<\/xfa:datasets>/, '');
  const { doc, page } = await drawForm(await makeXfaForm(form));
  enter(page, 'f', 'dritte', 2);
  const again = await drawForm(await doc.saveDocument());
  expect(entries(again.page, 'f')).toEqual(['', '', 'dritte']);
  for (const one of [doc, again.doc]) await one.loadingTask.destroy();
});

test('signature fields keep their caption, hidden captions stay hidden, and protected fields are locked', async () => {
  const fields = [
    xfaField('s', caption('Unterschrift'), '<signature/>'),
    xfaField('f', caption('Intern', 'presence="hidden"')),
    xfaField('g').replace('<field', '<field access="readOnly"'),
  ];
  const { doc, page } = await drawForm(await makeXfaForm(xfaWith(fields.join(''))));
  expect(page.textContent).toContain('Unterschrift');
  // `textContent` includes text that styles merely hide, so the hidden caption must not be in the
  // page at all.
  expect(page.textContent).not.toContain('Intern');
  // The controls come in document order; the locked one at the end belongs to `g`, the last field
  // and the only one with `readOnly` access.
  expect([...page.querySelectorAll('input')].map(({ readOnly }) => readOnly)).toEqual([false, false, false, true]);
  await doc.loadingTask.destroy();
});
