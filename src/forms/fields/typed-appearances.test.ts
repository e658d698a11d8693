/*
 * Builds small forms in memory, saves them through withTypedAppearances and reads the result back,
 * as text that popplerText finds on the page and as entries of the reloaded dictionaries. Where
 * the engine's writing matters, appendToPdf plays its part: it puts values or states on top of the
 * form, and the form, the longer bytes and the ids of the typed widgets then go in together. Where
 * nothing was written in between, the same bytes stand for both. An id is the widget's object
 * number followed by R, so it is looked up in a freshly loaded document. The list that scrolls is
 * tested on drawFields directly.
 */
import { PDFArray, PDFBool, PDFDict, type PDFDocument, PDFHexString, PDFRef, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { loadPdf } from '../../pdf/document.ts';
import { appendToPdf } from '../../pdf/incremental-save.ts';
import { deleteEntries, dictAt, entryAt, flagAt, itemsOf, pdfName } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { collectFieldValues } from '../exchange/field-values.ts';
import { drawFields } from './draw-field.ts';
import { setFieldText } from './field-value.ts';
import { fieldNamed, makeForm } from './fields-fixture.ts';
import { acroFormOf, inherited, setFlag } from './form-fields.ts';
import { withTypedAppearances } from './typed-appearances.ts';

/** As the engine leaves a typed value whose letters the font of the field lacks. Gives the form, and what is saved. */
async function saveTyped(value: string, isLeftToReaders = false) {
  const form = await makeForm(
    [
      { name: 'Ort', rect: [50, 700, 250, 716] },
      { name: 'Telefon', rect: [50, 660, 250, 676] },
    ],
    async (doc) => {
      const phone = fieldNamed(doc, 'Telefon');
      setFieldText(phone, '(123) 456-7890');
      await drawFields(doc, [phone]);
      // Its drawing carries a format.
      setFieldText(phone, '1234567890');
      // Size 0 leaves the size to whoever draws. For this field, 16 high, the test expects about
      // 10.
      fieldNamed(doc, 'Ort').dict.set(pdfName('DA'), PDFString.of('/Helv 0 Tf 0 g'));
      // Only this flag, in the form itself, makes isStale true. The one set while typing doesn't
      // count, since withTypedAppearances reads it from the original.
      if (isLeftToReaders) acroFormOf(doc)!.set(pdfName('NeedAppearances'), PDFBool.True);
    },
  );
  const typed = await appendToPdf(form, (doc) => {
    const field = fieldNamed(doc, 'Ort');
    setFieldText(field, value);
    // A formatted copy with an older text. If it stayed, it would contradict the typed value, so
    // drawValues deletes it from the nodes and widgets of a typed field.
    field.dict.set(pdfName('RV'), PDFString.of('<p>alt</p>'));
    deleteEntries(field.dict, 'AP');
    acroFormOf(doc)!.set(pdfName('NeedAppearances'), PDFBool.True);
    const fonts = dictAt(dictAt(acroFormOf(doc), 'DR'), 'Font')!;
    // The reference points one past the highest number, where nothing stands yet. The next object
    // to be registered would get that number and be taken for a font, which is why the name has to
    // go before anything is drawn.
    fonts.set(pdfName('InvalidPDFjsFont_sans-serif_1'), PDFRef.of(doc.context.largestObjectNumber + 1));
  });
  const { ref } = fieldNamed(await loadPdf(typed), 'Ort');
  return { form, saved: await withTypedAppearances(form, typed, [{ id: `${ref!.objectNumber}R` }]) };
}

/**
 * Without a stream to decode, this gives an empty text, so a search in it finds nothing instead of
 * throwing.
 */
const lookOf = (doc: PDFDocument, name: string) =>
  new TextDecoder().decode(tryDecodeStream(doc, entryAt(dictAt(fieldNamed(doc, name).dict, 'AP'), 'N')));

test.each([
  ['Łódź', false],
  ['Jürgen Größe', false],
  ['Österreich', true],
])('"%s" is drawn whatever the font of its field has, and other fields keep their look', async (value, left) => {
  const { form, saved } = await saveTyped(value, left);
  const text = await popplerText(saved);
  expect(text).toContain(value);
  expect(text).toContain('(123) 456-7890');
  const doc = await loadPdf(saved);
  // Were the flag still true, readers would draw all fields again with fonts of their own, and the
  // new drawing would be lost.
  expect(flagAt(acroFormOf(doc), 'NeedAppearances')).toBe(false);
  const fonts = dictAt(dictAt(acroFormOf(doc), 'DR'), 'Font')!;
  // Names every font entry that doesn't lead to a dictionary with a BaseFont. This catches a
  // dangling reference as well as one whose number went to some other object.
  expect(fonts.keys().filter((name) => !dictAt(fonts, name.decodeText())?.has(pdfName('BaseFont')))).toEqual([]);
  expect(fieldNamed(doc, 'Ort').dict.has(pdfName('RV'))).toBe(false);
  expect(Number(/([\d.]+) Tf/.exec(lookOf(doc, 'Ort'))?.[1])).toBeCloseTo(10);
  expect(lookOf(doc, 'Telefon')).toBe(lookOf(await loadPdf(form), 'Telefon'));
});

test('an amount that is saved in the middle of its entry shows its format, and without one it stays as typed', async () => {
  const form = await makeForm([
    { name: 'Betrag', kind: 'number', value: '1234.5' },
    { name: 'Menge', value: '1234.5' },
  ]);
  const doc = await loadPdf(form);
  // Both get the same value and the same shown text. Betrag has a number format, so `shown` is
  // passed over and 1234.5 is drawn as 1.234,50; Menge has none, so its text goes into shownTexts
  // and is drawn as 1.234,5.
  const typed = ['Betrag', 'Menge'].map((name) => ({
    id: `${fieldNamed(doc, name).ref!.objectNumber}R`,
    ...{ value: '1234.5', shown: '1.234,5' },
  }));
  const text = await popplerText(await withTypedAppearances(form, form, typed));
  expect(text.trim().split(/\s+/)).toEqual(['1.234,50', '1.234,5']);
});

test('options of one name count as one group with a frame each, also where the form lists only the first', async () => {
  const form = await makeForm(
    [
      { name: 'Essen', kind: 'radio', options: ['Fisch'] },
      { name: 'Ort', rect: [50, 700, 250, 716] },
    ],
    (doc) => {
      const [group] = acroFormOf(doc)!.lookup(pdfName('Fields'), PDFArray).asArray();
      const mark = doc.context.register(doc.context.stream('0 0 9 9 re f', { Subtype: 'Form', BBox: [0, 0, 9, 9] }));
      const option = (state: string) => {
        const one = fieldNamed(doc, 'Essen').widgets[0].clone();
        // The clone loses its Parent below, so what it had inherited from there is written into it
        // first; otherwise it would have neither name nor type.
        for (const key of ['T', 'FT', 'Ff'])
          one.set(pdfName(key), inherited(fieldNamed(doc, 'Essen').widgets[0], key)!);
        deleteEntries(one, 'Parent', 'AS');
        // Both options name Vegan as the value and neither has a state, so the saved states have
        // to be worked out from V.
        one.set(pdfName('V'), pdfName('Vegan'));
        one.set(pdfName('AP'), doc.context.obj({ N: { [state]: mark } }));
        return one;
      };
      const [fish, vegan] = ['Fisch', 'Vegan'].map(option);
      // The new dictionary takes over the number of the old group, so the form's list now leads to
      // Fisch alone. Vegan can be reached only through the annotations of the page.
      doc.context.assign(group as PDFRef, fish);
      doc.getPage(0).node.set(pdfName('Annots'), doc.context.obj([group, doc.context.register(vegan)]));
      acroFormOf(doc)!.set(pdfName('NeedAppearances'), PDFBool.True);
    },
  );
  expect(collectFieldValues(await loadPdf(form)).get('Essen')).toBe('Vegan');
  const doc = await loadPdf(await withTypedAppearances(form, form, []));
  const { widgets } = fieldNamed(doc, 'Essen');
  // Nobody touched them: the one that isn't chosen keeps the form's own mark.
  const mark = entryAt(dictAt(dictAt(widgets[0], 'AP'), 'N'), 'Fisch');
  expect(new TextDecoder().decode(tryDecodeStream(doc, mark))).toBe('0 0 9 9 re f');
  // Fisch isn't what V names and becomes Off; Vegan is and gets its own name as state.
  expect(widgets.map((widget) => `${entryAt(widget, 'AS')}`)).toEqual(['/Off', '/Vegan']);
  for (const widget of widgets) expect(dictAt(dictAt(widget, 'AP'), 'N')?.has(pdfName('Off'))).toBe(true);
});

test('a box that is ticked from the start, by another name than its state has, stays ticked in all readers', async () => {
  const form = await makeForm([{ name: 'Newsletter', kind: 'checkbox' }], (doc) => {
    const { dict } = fieldNamed(doc, 'Newsletter');
    const look = entryAt(dictAt(dictAt(dict, 'AP'), 'N'), 'Yes')!;
    // The appearances now know Off and an, but V and AS are set to Yes, for which there is no
    // drawing. storeShownStates has to write the name that exists into both.
    dict.set(pdfName('AP'), doc.context.obj({ N: { Off: look, an: look } }));
    for (const key of ['V', 'AS']) dict.set(pdfName(key), pdfName('Yes'));
    acroFormOf(doc)!.set(pdfName('NeedAppearances'), PDFBool.True);
  });
  expect(collectFieldValues(await loadPdf(form)).get('Newsletter')).toBe(true);
  const { dict } = fieldNamed(await loadPdf(await withTypedAppearances(form, form, [])), 'Newsletter');
  expect([entryAt(dict, 'V'), entryAt(dict, 'AS')].map(String)).toEqual(['/an', '/an']);
});

test('the preset entry of a TeX list, which is encoded twice, is stored so that other programs can read it', async () => {
  const form = await makeForm([{ name: 'Ort', kind: 'dropdown', options: ['Köln', 'Ulm'] }], (doc) => {
    fieldNamed(doc, 'Ort').dict.set(pdfName('V'), PDFHexString.of('FEFFFEFF00004B00F600006C00006E'));
    // Without this flag stopReadersDrawing returns at once and the preset stays as it was stored,
    // since nothing here was typed.
    acroFormOf(doc)!.set(pdfName('NeedAppearances'), PDFBool.True);
  });
  const { dict } = fieldNamed(await loadPdf(await withTypedAppearances(form, form, [])), 'Ort');
  expect(decodePdfText(entryAt(dict, 'V'))).toBe('Köln');
});

test.each([
  ['Ulm', 'Ulm'],
  ['Kiel', 'Jena Kiel'],
])('a list that is too long for its field shows the chosen entry: %s', async (town, visible) => {
  const towns = ['Ulm', 'Bonn', 'Jena', 'Kiel', 'Hof'];
  const form = await makeForm([{ name: 'Ort', kind: 'dropdown', options: towns, rect: [50, 700, 250, 732] }]);
  const doc = await loadPdf(form);
  const field = fieldNamed(doc, 'Ort');
  // Clearing the flags also clears the one for a combo box, so the field becomes a list that shows
  // several rows.
  field.dict.set(pdfName('Ff'), doc.context.obj(0));
  setFieldText(field, town);
  await drawFields(doc, [fieldNamed(doc, 'Ort')]);
  // The last number before Tm is the height of the text, so this gives one height per drawn row,
  // in the order of the drawing.
  const heights = [...lookOf(doc, 'Ort').matchAll(/([\d.-]+) Tm/g)].map(([, y]) => Number(y));
  // A row counts as visible when it starts above 0 and below 22 in a field 32 high. Kiel is fourth
  // of five, so the list must have scrolled: Jena and Kiel are in view next to each other.
  expect(towns.filter((_, row) => heights[row] > 0 && heights[row] < 22).join(' ')).toContain(visible);
});

const widgetsOn = (doc: PDFDocument) => itemsOf(doc.getPage(0).node.Annots()) as PDFDict[];

test('a ticked box is drawn when the form only names its state, and boxes of one field agree on its value', async () => {
  const form = await makeForm(
    [
      { name: 'AGB', kind: 'checkbox' },
      { name: 'Tiere', kind: 'checkbox' },
    ],
    (doc) => {
      // Yes is an empty dictionary and no stream: the state has a name, but there is nothing to
      // show for it.
      fieldNamed(doc, 'AGB').dict.set(pdfName('AP'), doc.context.obj({ N: { Yes: {} } }));
      // Two dictionaries of one name, of which the form lists the first, as TeX writes options.
      const yes = fieldNamed(doc, 'Tiere').dict;
      const no = yes.clone();
      const look = entryAt(dictAt(dictAt(yes, 'AP'), 'N'), 'Yes')!;
      yes.set(pdfName('AP'), doc.context.obj({ N: { Ja: look } }));
      no.set(pdfName('AP'), doc.context.obj({ N: { Nein: look } }));
      deleteEntries(yes, 'AS');
      // The clone goes to the end of the page's annotations, after AGB and the first Tiere, hence
      // index 2 below.
      doc.getPage(0).node.addAnnot(doc.context.register(no));
    },
  );
  const typed = await appendToPdf(form, (doc) => {
    for (const key of ['V', 'AS']) fieldNamed(doc, 'AGB').dict.set(pdfName(key), pdfName('Yes'));
    const no = widgetsOn(doc)[2];
    no.set(pdfName('AS'), pdfName('Nein'));
    no.set(pdfName('V'), pdfName('Nein'));
  });
  const { context } = await loadPdf(typed);
  // Finds AGB and the Nein box by their states. The Ja box has lost its AS and so isn't among the
  // typed ones.
  const isTyped = (object: unknown) => object instanceof PDFDict && `${entryAt(object, 'AS')}`.match(/Yes|Nein/);
  const ids = context.enumerateIndirectObjects().filter(([, object]) => isTyped(object));
  const doc = await loadPdf(
    await withTypedAppearances(
      form,
      typed,
      ids.map(([ref]) => ({ id: `${ref.objectNumber}R` })),
    ),
  );
  const states = dictAt(dictAt(fieldNamed(doc, 'AGB').dict, 'AP'), 'N');
  expect(tryDecodeStream(doc, entryAt(states, 'Yes'))?.length).toBeGreaterThan(20);
  const boxes = widgetsOn(doc).slice(1);
  // Nein is the one box of Tiere that is on, so storeTicks writes it as V into both dictionaries,
  // and the box without a state gets Off.
  expect(boxes.map((box) => `${entryAt(box, 'V')} ${entryAt(box, 'AS')}`)).toEqual(['/Nein /Off', '/Nein /Nein']);
});

test.each([
  [false, '/Off'],
  [true, '/1'],
])(
  'an option chosen anew takes the place of the old one; those of its state join only in unison: %s',
  async (unison, twin) => {
    const options = ['0', '1', '2'].map((one) => ({ name: 'Weise', kind: 'radio' as const, options: [one] }));
    const form = await makeForm(options, (doc) => {
      const field = fieldNamed(doc, 'Weise');
      setFlag(field, 'unison', unison);
      const [first, , last] = field.widgets;
      // The third option takes over the appearances of the second, so both are called 1. In unison
      // it is switched on with the second; otherwise it stays Off.
      dictAt(last, 'AP')!.set(pdfName('N'), entryAt(dictAt(field.widgets[1], 'AP'), 'N')!);
      first.set(pdfName('AS'), pdfName('0'));
    });
    const typed = await appendToPdf(form, (doc) =>
      fieldNamed(doc, 'Weise').widgets[1].set(pdfName('AS'), pdfName('1')),
    );
    const { context } = await loadPdf(typed);
    const chosen = fieldNamed(await loadPdf(typed), 'Weise').widgets[1];
    // The widget comes from another load than this context, so the two are never the same object
    // and are matched by their printed form.
    const [ref] = context.enumerateIndirectObjects().find(([, object]) => String(object) === String(chosen))!;
    // Option 0 is still on as well and comes first. `value: true` tells storeTicks which of the
    // two was chosen last.
    const saved = await withTypedAppearances(form, typed, [{ id: `${ref.objectNumber}R`, value: true }]);
    const { widgets } = fieldNamed(await loadPdf(saved), 'Weise');
    expect(widgets.map((widget) => `${entryAt(widget, 'AS')}`)).toEqual(['/Off', '/1', twin]);
  },
);

test('a word that may be parted is drawn without a gap', async () => {
  expect(await popplerText((await saveTyped('Groß\u00adstadt')).saved)).toContain('Großstadt');
});

test('what was typed into a field for a password is stored, though the engine leaves the old text', async () => {
  const form = await makeForm([{ name: 'PIN', value: 'alt' }], (doc) =>
    setFlag(fieldNamed(doc, 'PIN'), 'password', true),
  );
  const { ref } = fieldNamed(await loadPdf(form), 'PIN');
  // The same bytes go in twice because the file still says "alt"; the new text comes from `value`
  // alone.
  const saved = await withTypedAppearances(form, form, [{ id: `${ref!.objectNumber}R`, value: 'neu' }]);
  const doc = await loadPdf(saved);
  expect(collectFieldValues(doc).get('PIN')).toBe('neu');
  expect(await popplerText(saved)).toContain('***');
});

test('what is typed also replaces the entry in a copy of its field that stands on no page', async () => {
  const form = await makeForm([{ name: 'Ort', value: 'Köln' }], (doc) => {
    const { dict } = fieldNamed(doc, 'Ort');
    // The copy stands first in the form's list but on no page, so its old Köln would win over what
    // is typed.
    (entryAt(acroFormOf(doc), 'Fields') as PDFArray).insert(0, doc.context.register(dict.clone()));
  });
  const onPage = (doc: PDFDocument) => pageAnnots(doc.getPage(0))[0];
  const typed = await appendToPdf(form, (doc) => onPage(doc).set(pdfName('V'), PDFString.of('Bonn')));
  const doc = await loadPdf(typed);
  // Collects the copy's id too. drawValues leaves it out, as it isn't on a page, and
  // takeTypedForAll then brings Bonn to it.
  const ids = doc.context
    .enumerateIndirectObjects()
    .flatMap(([ref, object]) => (object instanceof PDFDict && object.has(pdfName('FT')) ? `${ref.objectNumber}R` : []));
  const saved = await withTypedAppearances(
    form,
    typed,
    ids.map((id) => ({ id, value: 'Bonn' })),
  );
  expect([...collectFieldValues(await loadPdf(saved)).values()]).toEqual(['Bonn']);
  expect(await popplerText(saved)).toContain('Bonn');
});

test.each([
  [false, 'Köln'],
  [true, ''],
])(
  'an entry that another program has stored without drawing it is drawn on saving, unless signed: %s',
  async (isSigned, drawn) => {
    const form = await makeForm([{ name: 'Ort' }], (doc) => setFieldText(fieldNamed(doc, 'Ort'), 'Köln'));
    const doc = await loadPdf(form);
    if (isSigned) doc.context.register(doc.context.obj({ Type: 'Sig', ByteRange: [0, 10, 20, 30] }));
    // isSigned is given bare bytes; without object streams the signature dictionary stands in them
    // uncompressed.
    const bytes = await doc.save({ useObjectStreams: false });
    // Nothing is typed and the flag isn't set, so the field can be due only through isDrawnShort,
    // which isn't asked for a signed file.
    expect((await popplerText(await withTypedAppearances(bytes, bytes, []))).trim()).toBe(drawn);
  },
);
