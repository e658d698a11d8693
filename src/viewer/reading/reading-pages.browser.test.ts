/*
 * Builds small files in memory, opens them with the engine and compares the blocks that the text
 * view would show. The cases go through `readFilledPage`, or through `loadReadingPages` where
 * several pages matter. Between them they cover a page that fails, form fields with saved and
 * unsaved values, a dynamic form, and a printed web page with drawn bullets. The last table needs
 * no file and checks the steps of the type size.
 */
import { StandardFonts } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { makeXfaForm, xfaField, xfaItems, xfaWith } from '../../pdf/xfa/xfa-fixture.ts';
import { A5, makePages } from '../view-fixture.tsx';
import { loadReadingPages, nextReaderSize, type ReadingPage, readFilledPage } from './reading-pages.ts';

test('a damaged page is named, and the text goes on after it', async () => {
  const proxy = await openRenderDocument(await makePages([A5, A5, A5]));
  // Bound to its document, as the replacement below calls it as a plain function.
  const getPage = proxy.getPage.bind(proxy);
  proxy.getPage = (page) => (page === 2 ? Promise.reject(new Error('damaged')) : getPage(page));
  let shown: ReadingPage[] = [];
  await loadReadingPages(proxy, new AbortController().signal, (pages) => {
    shown = pages;
  });
  // The failed page keeps its place with no blocks, so that the pages after it keep their numbers.
  expect(shown.map(({ blocks, damaged }) => [blocks[0]?.text, damaged])).toEqual([
    ['Seite 1', false],
    [undefined, true],
    ['Seite 3', false],
  ]);
});

// Places are given from the lower left corner of the page, so a larger y stands higher.
test('entries stand beside their labels, also those that are typed and not yet saved', async () => {
  const bytes = await makePages([A5], (pdf) => {
    const [page, form] = [pdf.getPage(0), pdf.getForm()];
    const write = (text: string, x: number, y: number) => page.drawText(text, { x, y, size: 10 });
    const field = (name: string, text: string, x: number, y: number) => {
      const made = form.createTextField(name);
      made.setText(text);
      made.addToPage(page, { x, y, width: 90, height: 18 });
      return made;
    };
    write('Name:', 40, 550);
    field('name', 'Jörg Groß', 90, 548);
    write('Lohn', 40, 520);
    field('lohn', '12,00', 90, 514);
    write('€ je Stunde', 183, 520);
    write('Kennwort:', 40, 490);
    // The label must stay in the text, but what the field holds must not appear.
    field('geheim', 'Birne', 100, 486).enablePassword();
    // This label stands below its field, and still comes first in the text.
    write('Ort, Datum', 40, 440);
    field('ort', 'Köln, 3. Mai', 40, 452);
    for (const [name, x] of [
      ['ledig', 40],
      ['verheiratet', 140],
    ] as const) {
      const box = form.createCheckBox(name);
      box.addToPage(page, { x, y: 400, width: 10, height: 10 });
      if (name === 'ledig') box.check();
      write(name, x + 14, 401);
    }
  });
  const proxy = await openRenderDocument(bytes);
  const fields: { id: string; fieldName?: string }[] = await (await proxy.getPage(1)).getAnnotations();
  const wage = fields.find(({ fieldName }) => fieldName === 'lohn')!;
  // Changes only the storage: the file still says 12,00, and the expected 13,50 shows that the
  // typed value wins.
  proxy.annotationStorage.setValue(wage.id, { value: '13,50' });
  const { blocks } = await readFilledPage(proxy, 1);
  expect(blocks.map(({ text }) => text)).toEqual([
    'Name: Jörg Groß',
    'Lohn 13,50 € je Stunde',
    'Kennwort:',
    'Ort, Datum Köln, 3. Mai',
    '☒ ledig',
    '☐ verheiratet',
    'Seite 1',
  ]);
});

test('a dynamic form is read with its entries', async () => {
  const caption = (text: string) => `<caption reserve="30mm"><value><text>${text}</text></value></caption>`;
  const text = '<draw name="hinweis" w="60mm" h="9mm"><value><text>Bitte ausfüllen</text></value></draw>';
  // Must be missing from the result, as it is invisible in the form.
  const hidden = '<draw w="60mm" h="9mm" presence="invisible"><value><text>Nur intern</text></value></draw>';
  // `replace` puts the choices inside the field, just before its closing tag.
  const fields = [
    xfaField('plz', caption('PLZ')),
    xfaField('art', caption('Wohnung'), '<choiceList/>').replace(
      '</field>',
      `${xfaItems(['Miete', 'Eigentum'])}</field>`,
    ),
    xfaField('hund', caption('Hund'), '<checkButton/>').replace('</field>', `${xfaItems(['1', '0'])}</field>`),
  ];
  // The value 1 is the first of the items of the check button, which stands for ticked.
  const data = '<plz>01067</plz><art>Eigentum</art><hund>1</hund>';
  const proxy = await openRenderDocument(await makeXfaForm(xfaWith(text + hidden + fields.join(''), data)));
  const { blocks } = await readFilledPage(proxy, 1);
  expect(blocks.map(({ text }) => text)).toEqual([
    'Köln',
    'Bitte ausfüllen',
    'PLZ 01067',
    'Wohnung Eigentum',
    'Hund ☒',
  ]);
});

test('printed web pages: the items of a list and bold titles don’t run into the text around them', async () => {
  const bytes = await makePages([A5], async (pdf) => {
    // Bullets are looked for only if the producer begins with a name such as Skia. Without this
    // line the circles would be passed over.
    pdf.setProducer('Skia/PDF m156');
    const [page, bold] = [pdf.getPage(0), await pdf.embedFont(StandardFonts.HelveticaBold)];
    const write = (text: string, x: number, y: number) => page.drawText(text, { x, y, size: 10 });
    // As large as the text below it, so that only the bold font can tell it apart.
    page.drawText('Sprechzeiten', { x: 40, y: 550, size: 10, font: bold });
    write('Das Amt hat am Montag geöffnet,', 40, 537);
    write('bringe bitte mit:', 40, 524);
    for (const [row, text] of ['Ausweis', 'Antrag'].entries()) {
      // Each circle is centred 3 above the baseline of its item, to the left of the text.
      page.drawCircle({ x: 47, y: 514 - 12 * row, size: 1.5 });
      write(text, 55, 511 - 12 * row);
    }
  });
  const { blocks } = await readFilledPage(await openRenderDocument(bytes), 1);
  // Only the first four blocks matter here; the page's own text may follow.
  expect(blocks.map(({ kind, text }) => `${kind} ${text}`).slice(0, 4)).toEqual([
    'paragraph Sprechzeiten',
    'paragraph Das Amt hat am Montag geöffnet, bringe bitte mit:',
    'item • Ausweis',
    'item • Antrag',
  ]);
});

// Between two steps, 17 counts as the next larger one, 18: up gives 20, down gives 16. The ends 15
// and 28 stay put. 30 is beyond the list, so it starts from the default step, 18, and goes down to
// 16.
test.each([
  [17, 1, 20],
  [17, -1, 16],
  [15, -1, 15],
  [28, 1, 28],
  [30, -1, 16],
] as const)('from %d px, step %i gives %d px', (size, direction, expected) => {
  expect(nextReaderSize(size, direction)).toBe(expected);
});
