/*
 * Copies, extracts, merges and deletes pages of small generated documents and checks what goes
 * along with them. The common thread is names: when two forms meet, the fields of the later one
 * get a suffix, and formulas, scripts, buttons and conditions have to follow, as they have to when
 * a form stands alone again. Other cases cover what is left behind, such as links, totals and
 * comments, and the German notes that tell the user so. Most cases save and load again, or work on
 * bytes, so that they judge the stored file and not just the objects in memory. Expected lists are
 * compared in order, so a changed order fails too.
 */
import { PDFBool, PDFDict, type PDFDocument, PDFName, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { expectQpdfAccepts } from '../../../scripts/judges/pdf-judges.ts';
import { addLink } from '../../annotations/links/links.ts';
import { collectFieldValues } from '../../forms/exchange/field-values.ts';
import { fillForm } from '../../forms/exchange/fill-form.ts';
import { createFields } from '../../forms/fields/create-field.ts';
import { readActionScript, setActionScript } from '../../forms/fields/field-scripts.ts';
import { fieldValueText, setFieldText } from '../../forms/fields/field-value.ts';
import { fieldNamed, formula, makeForm } from '../../forms/fields/fields-fixture.ts';
import { allFields } from '../../forms/fields/form-fields.ts';
import type { FieldRules } from '../../forms/rules/field-rules.ts';
import { readAllRules, recalculateForm } from '../../forms/rules/stored-rules.ts';
import { ANNOT_FLAGS, annotFlags } from '../../pdf/annotations/annotation-look.ts';
import { drawnText } from '../../pdf/annotations/drawn-text.ts';
import { linkedPages, marksIn } from '../../pdf/copying/linked-pages-fixture.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { deleteEntries, dictAt, dictsAt, entryAt, flagAt, itemsOf, numberAt } from '../../pdf/objects/dict-entries.ts';
import { readOutline, writeOutline } from '../../pdf/outline/outline.ts';
import { decodePdfText, pdfText } from '../../pdf/pdf-strings.ts';
import { ONLY_FIELDS } from '../../pdf/xfa/hidden-pages.ts';
import { deletedCommentsNote, deletionNote, missingNote, replacementNote } from '../copy-notes.ts';
import { mergePdfs } from '../merge/merge-pdfs.ts';
import { bookmark, numberedPages, pageOrder, reopened } from '../pages-fixture.ts';
import { deletePages } from './delete-pages.ts';
import { duplicatePages, extractPages, insertPagesFrom, pagesToNewPdf } from './insert-pages.ts';

/**
 * Full names in the order of the form, so that the comparisons also notice fields that have
 * changed places.
 */
const fieldNames = (doc: PDFDocument) =>
  doc
    .getForm()
    .getFields()
    .map((field) => field.getName());

test('extracted pages bring their fields, bookmarks and title, and nothing else', async () => {
  const source = await linkedPages();
  source.setTitle('Akte');
  source.setLanguage('de-AT');
  // Its target is only the name of a destination, which the extracted file must turn into a page
  // of its own.
  const named = { ...bookmark('benannt', 0), target: { kind: 'keep', dest: PDFString.of('zwei') } } as const;
  // Each entry tries another rule: one whose page stays behind but whose child comes along, one
  // that leads nowhere and holds nothing, and a folder that is worth keeping only for its child.
  writeOutline(source, [
    bookmark('eins', 0, [named]),
    bookmark('leer', undefined),
    bookmark('Ordner', undefined, [bookmark('drei', 2)]),
  ]);
  // The order counts: source page 2 becomes page 0 and source page 1 becomes page 1.
  const bytes = await extractPages(await savePdf(source), [2, 1]);
  const doc = await loadPdf(bytes);
  expect(await marksIn(bytes)).toEqual(['FORM-2', 'FORM-3', 'TEXT-2', 'TEXT-3', 'WERT-2', 'WERT-3']);
  // "eins" led to the page left out, so its child moves up to the top level. "leer" is gone, while
  // "Ordner" stays as the parent of "drei", which now leads to page 0.
  expect(readOutline(doc)).toEqual([
    { ...named, target: { kind: 'page', page: 1, top: 150 } },
    bookmark('Ordner', undefined, [bookmark('drei', 0)]),
  ]);
  expect(fieldNames(doc)).toEqual(['Person.Feld2', 'Person.Feld3']);
  // Fields without a font setting of their own inherit this one from the form, so without it they
  // could not be drawn anew as before.
  expect(`${entryAt(dictAt(doc.catalog, 'AcroForm'), 'DA')}`).toBe('(/F1 9 Tf 0 g)');
  expect([doc.getTitle(), doc.getLanguage()]).toEqual(['Akte', 'de-AT']);
  await expectQpdfAccepts(bytes);
});

// The copies go in at the highest chosen index plus one, here 3 + 1 = 4, and keep the order of the
// choice: 3, then 1, before the old last page.
test('copies follow the last chosen page, and their fields get free names', async () => {
  const numbered = await numberedPages(5);
  await duplicatePages(numbered, [3, 1]);
  expect(pageOrder(await reopened(numbered))).toEqual([0, 1, 2, 3, 3, 1, 4]);

  const form = await linkedPages();
  await duplicatePages(form, [0]);
  await duplicatePages(form, [0]);
  // The suffix goes to the topmost part of the name, since that is what clashes. The second round
  // finds Person_2 taken and moves on to Person_3.
  expect(fieldNames(await reopened(form)).slice(2)).toEqual(['Person.Feld3', 'Person_2.Feld1', 'Person_3.Feld1']);
});

test('options that the form lists as fields of one name stay one field in the copy', async () => {
  const doc = await loadPdf(await makeForm([{ name: 'art' }, { name: 'neu' }]));
  // Now two separate entries of the form have the same name, and they count as one field with two
  // widgets.
  fieldNamed(doc, 'neu').dict.set(PDFName.of('T'), pdfText('art'));
  // Renaming each entry by itself would give art_2 and art_3 and tear the options apart.
  await duplicatePages(doc, [0]);
  expect(allFields(doc).map(({ name, widgets }) => [name, widgets.length])).toEqual([
    ['art', 2],
    ['art_2', 2],
  ]);
});

/** `hours` times 20; a foreign script, a button and a condition go by names as well. */
const timesheet = (hours: string) =>
  makeForm(
    [
      { name: 'menge', value: hours },
      { name: 'summe', rules: formula('menge * 20') },
      { name: 'doppelt' },
      { name: 'hinweis', rules: { showWhen: { field: 'menge', value: 'menge' } } },
    ],
    (doc) => {
      const field = fieldNamed(doc, 'doppelt');
      // The word stands here twice, once as the name of a field and once as plain text. Only the
      // first may change with the field, so a blunt search and replace would fail.
      setActionScript(field.dict, 'C', 'event.value = this.getField("menge").value + "menge";');
      // "menge" is a field of this form and has to be renamed in the list, whereas "anders" is the
      // name of none.
      const action = { S: 'Hide', T: ['menge', 'anders'].map((name) => PDFString.of(name)) };
      field.dict.set(PDFName.of('A'), doc.context.obj(action));
    },
  );

test('rules, scripts and buttons of inserted and duplicated forms go by the new names', async () => {
  const doc = await loadPdf(await timesheet('9'));
  // Without a position the page goes to the end, so it is page 1 that the next call duplicates.
  // Its fields already end in _2, which is why their copies end in _2_2.
  await insertPagesFrom(doc, await loadPdf(await timesheet('29')), [0]);
  await duplicatePages(doc, [1]);
  await recalculateForm(doc);
  const totals = ['summe', 'summe_2', 'summe_2_2'].map((name) => fieldValueText(doc, fieldNamed(doc, name)));
  // 9 * 20 = 180 and 29 * 20 = 580. A copied formula that still went by the first form's "menge"
  // would give 180 as well.
  expect(totals).toEqual(['180', '580', '580']);
  const { dict } = fieldNamed(doc, 'doppelt_2');
  expect(readActionScript(doc, dict, 'C')).toBe('event.value = this.getField("menge_2").value + "menge";');
  expect(`${entryAt(dictAt(dict, 'A'), 'T')}`).toContain(`${pdfText('menge_2')}`);
  // The condition compares the field with a value that happens to read like its name. The field
  // follows the renaming, the value does not.
  expect(readAllRules(doc).get('hinweis_2')?.showWhen).toEqual({ field: 'menge_2', value: 'menge' });
  // The calculation order of the form has to take up the copied totals too, behind the one that
  // was there first.
  const calculated = dictsAt(dictAt(doc.catalog, 'AcroForm'), 'CO').map((field) => decodePdfText(entryAt(field, 'T')));
  expect(calculated.filter((name) => name.startsWith('summe'))).toEqual(['summe', 'summe_2', 'summe_2_2']);
});

test('a button that empties or sends a form leaves the others of the file alone', async () => {
  const order = () =>
    makeForm([{ name: 'ware' }, { name: 'leeren' }], (doc) => {
      const Next = { S: 'SubmitForm', Flags: 35 };
      // Neither action lists any fields, which in a PDF means the whole form. That was right while
      // the form was alone, but would take in the others' entries once it shares a file.
      fieldNamed(doc, 'leeren').dict.set(PDFName.of('A'), doc.context.obj({ S: 'ResetForm', Next }));
    });
  const doc = await loadPdf(await order());
  // Gives the fields listed by the button's action and by the one chained to it, as both have to
  // be limited.
  const means = (name: string) => {
    const action = dictAt(fieldNamed(doc, name).dict, 'A');
    return [action, dictAt(action, 'Next')].map((one) => itemsOf(entryAt(one, 'Fields')).map(decodePdfText).join());
  };
  // A second order on a copy of the page, then somebody else's.
  await duplicatePages(doc, [0]);
  await insertPagesFrom(doc, await loadPdf(await order()), [0]);
  // The button that was there first has to change as well: it gets an explicit list of its own
  // form's fields.
  expect(means('leeren')).toEqual(['ware,leeren', 'ware,leeren']);
  expect(means('leeren_2')).toEqual(['ware_2,leeren_2', 'ware_2,leeren_2']);
  expect(means('leeren_3')).toEqual(['ware_3,leeren_3', 'ware_3,leeren_3']);
  // From 35 to 34 only the lowest bit goes. With it set, the list would name the fields to leave
  // out of the sending instead of those to send.
  expect(numberAt(dictAt(dictAt(fieldNamed(doc, 'leeren').dict, 'A'), 'Next'), 'Flags')).toBe(34);
  // One more page of the same form belongs to it.
  const form = await loadPdf(await order());
  form.addPage();
  await createFields(form, [{ kind: 'text', name: 'ort', page: 1, rect: [50, 50, 150, 70] }]);
  // Only the page with "ort" is copied, not the one with the button. The copy still counts as the
  // same form, so the button goes on without a list and covers the new field too.
  await duplicatePages(form, [1]);
  expect(dictAt(fieldNamed(form, 'leeren').dict, 'A')?.has(PDFName.of('Fields'))).toBe(false);
});

test('a form that leaves a merged file alone has its names again, and whatever goes by them follows', async () => {
  const files = [await timesheet('9'), await timesheet('29'), await timesheet('8')];
  const merged = await mergePdfs(files.map((bytes) => ({ bytes })));
  // In the merged file this form's fields end in _2. Alone, nothing clashes with them any more.
  const alone = await loadPdf(await extractPages(merged, [1]));
  expect(fieldNames(alone)).toEqual(['menge', 'summe', 'doppelt', 'hinweis']);
  expect(readActionScript(alone, fieldNamed(alone, 'doppelt').dict, 'C')).toContain('getField("menge")');
  setFieldText(fieldNamed(alone, 'menge'), '10');
  await recalculateForm(alone);
  // 10 * 20 = 200 comes out only if the formula reads the field under its regained name.
  expect(fieldValueText(alone, fieldNamed(alone, 'summe'))).toBe('200');

  const hoursIn = async (pages: number[]) =>
    fieldNames(await loadPdf(await extractPages(merged, pages))).filter((name) => name.startsWith('menge'));
  // The first form comes along and holds the plain name, so the third keeps its suffix. The names
  // follow the order of the chosen pages.
  expect(await hoursIn([2, 0])).toEqual(['menge_3', 'menge']);
  // Without the first form the plain name is free. The earlier of the two gets it, and the other
  // stays as it is, since both cannot have it.
  expect(await hoursIn([1, 2])).toEqual(['menge', 'menge_3']);

  // What somebody has named or pointed elsewhere since is theirs.
  const changed = await loadPdf(merged);
  // The new name ends in _2 like those given by merging, but it is not one of them and must not be
  // shortened.
  fieldNamed(changed, 'doppelt_2').dict.set(PDFName.of('T'), pdfText('stunden_2'));
  // This script of the second form reads a field of the first, which stays behind.
  setActionScript(fieldNamed(changed, 'hinweis_2').dict, 'C', 'event.value = this.getField("menge").value;');
  const page = await loadPdf(await pagesToNewPdf(changed, [1]));
  expect(fieldNames(page)).toEqual(['menge', 'summe', 'stunden_2', 'hinweis']);
  // The second form's own field is called "menge" again by now. Had the script kept that name, it
  // would silently read the wrong field.
  expect(readActionScript(page, fieldNamed(page, 'hinweis').dict, 'C')).not.toContain('"menge"');
});

test('the last copy of a form in a merged file has its names again once the pages of the others are deleted', async () => {
  const files = [await timesheet('9'), await timesheet('29'), await timesheet('8')];
  const merged = await loadPdf(await mergePdfs(files.map((bytes) => ({ bytes }))));
  deletePages(merged, [0]);
  // Two copies are left, and neither may calculate with the other's entries.
  expect(fieldNames(merged).filter((name) => name.startsWith('menge'))).toEqual(['menge_2', 'menge_3']);
  // The indices have moved up after the first deletion, so this removes the third form and leaves
  // the second, whose names ended in _2.
  deletePages(merged, [1]);
  const last = await reopened(merged);
  expect(fieldNames(last)).toEqual(['menge', 'summe', 'doppelt', 'hinweis']);
  expect(readActionScript(last, fieldNamed(last, 'doppelt').dict, 'C')).toContain('getField("menge")');
  setFieldText(fieldNamed(last, 'menge'), '10');
  await recalculateForm(last);
  expect(fieldValueText(last, fieldNamed(last, 'summe'))).toBe('200');
});

test('a form that leaves its drawing to readers doesn’t have them draw the fields it comes together with', async () => {
  // The stored value becomes 1234.5 while the drawing still shows the formatted amount. A reader
  // that draws the field anew from its value would lose the format.
  const drawn = await makeForm([{ name: 'betrag', value: '1.234,50 €' }], (doc) =>
    setFieldText(fieldNamed(doc, 'betrag'), '1234.5'),
  );
  const undrawn = await makeForm([{ name: 'ort', value: 'Köln' }], (doc) => {
    // The reverse case: there is no drawing at all, only the flag that asks readers to make one
    // for the whole form.
    deleteEntries(fieldNamed(doc, 'ort').dict, 'AP');
    doc.catalog.lookup(PDFName.of('AcroForm'), PDFDict).set(PDFName.of('NeedAppearances'), PDFBool.True);
  });
  // Either form may come first, and the result must not depend on which one does.
  for (const files of [
    [drawn, undrawn],
    [undrawn, drawn],
  ]) {
    const doc = await loadPdf(await mergePdfs(files.map((bytes) => ({ bytes }))));
    // The flag holds for all fields of a file, so it cannot be kept for one of them. Instead "ort"
    // has to bring a drawing by now, as the next check shows.
    expect(flagAt(dictAt(doc.catalog, 'AcroForm'), 'NeedAppearances')).not.toBe(true);
    const shown = ['betrag', 'ort'].map((name) => drawnText(doc, fieldNamed(doc, name).dict));
    expect(shown).toEqual(['1.234,50 €', 'Köln']);
  }
});

// One language for the whole file is right only if all files agree. A file that states none counts
// as disagreement, since its text might be in another.
test.each([
  [['de-DE', 'de-DE'], 'de-DE'],
  [['de-DE', 'en-GB'], ''],
  [['de-DE', ''], ''],
])('files without tags in the languages %j become one in "%s"', async (languages, expected) => {
  const files = languages.map(async (language) => {
    const doc = await numberedPages(1);
    if (language) doc.setLanguage(language);
    return { bytes: await savePdf(doc) };
  });
  const merged = await loadPdf(await mergePdfs(await Promise.all(files)));
  expect(decodePdfText(entryAt(merged.catalog, 'Lang'))).toBe(expected);
});

test('an entry that another program has stored without drawing it is shown by all programs once its form is merged', async () => {
  // Ł and ź are missing from the usual Western encoding of PDF fonts, so drawing them takes a font
  // that has them.
  const form = await makeForm([{ name: 'ort' }], (doc) => setFieldText(fieldNamed(doc, 'ort'), 'Łódź'));
  const merged = await loadPdf(await mergePdfs([form, form].map((bytes) => ({ bytes }))));
  expect(['ort', 'ort_2'].map((name) => drawnText(merged, fieldNamed(merged, name).dict))).toEqual(['Łódź', 'Łódź']);
});

test('a total whose fields are gone stays, also where the other file has fields of their names', async () => {
  const source = await loadPdf(await timesheet('29'));
  const [hours, total] = ['menge', 'summe'].map((name) => fieldNamed(source, name));
  const second = source.addPage();
  const annots = source.getPage(0).node.Annots()!;
  // Moves the total to a page of its own, away from the hours that it is calculated from. The
  // object stays the same and only changes the page that lists it.
  annots.remove(annots.indexOf(total.ref!)!);
  second.node.addAnnot(total.ref!);
  expect(fieldValueText(source, hours)).toBe('29');
  const alone = await loadPdf(await extractPages(await savePdf(source), [1]));
  const other = await loadPdf(await timesheet('9'));
  // The target has a "menge" of its own with the value 9, which the incoming total must not pick
  // up.
  await insertPagesFrom(other, source, [1]);
  for (const [doc, name] of [
    [alone, 'summe'],
    [other, 'summe_2'],
  ] as const) {
    await recalculateForm(doc);
    // 29 * 20 = 580 is the value from the source. Reading the target's field would give 9 * 20 =
    // 180.
    expect(fieldValueText(doc, fieldNamed(doc, name))).toBe('580');
  }
});

test('links between pages that are parted are named, and only those', async () => {
  const doc = await numberedPages(3);
  // Pairs of the page a link is on and the page it leads to. The last one stays within its page
  // and can never be parted.
  const links = [
    [0, 1],
    [0, 2],
    [1, 0],
    [2, 2],
  ];
  for (const [from, page] of links) addLink(doc, from, [0, 0, 9, 9], { kind: 'page', page });
  // With 0 and 1 together only the link from 0 to 2 breaks. With all three apart 0 to 1, 0 to 2
  // and 1 to 0 break. Taking page 2 alone breaks none, as links on pages that aren't taken don't
  // count.
  expect([[[0, 1, 2]], [[0, 1], [2]], [[0], [1], [2]], [[2]]].map((parts) => missingNote(doc, parts))).toEqual([
    '',
    'Nur im Original: ein Link auf eine andere Seite.',
    'Nur im Original: 3 Links auf andere Seiten.',
    '',
  ]);
});

test('a total that leaves some of its fields behind keeps its value, and is named', async () => {
  // The sum spans both pages, 60 + 90 = 150, so page 1 alone can't work it out. "steuer" needs
  // only "hotel", which is on its own page.
  const sum: FieldRules = { calculation: { kind: 'aggregate', op: 'SUM', fields: ['fahrt', 'hotel'] } };
  const bytes = await makeForm(
    [
      { name: 'fahrt', value: '60' },
      { name: 'hotel', value: '90', page: 1 },
      { name: 'gesamt', page: 1, rules: { ...sum, showWhen: { field: 'fahrt', value: null } } },
      { name: 'steuer', page: 1, rules: formula('hotel * 0.07') },
    ],
    undefined,
    2,
  );
  const source = await loadPdf(bytes);
  expect([[0, 1], [1]].map((part) => missingNote(source, [part]))).toEqual([
    '',
    'Nur im Original: die Berechnung von gesamt.',
  ]);
  // Deleting page 0 takes "fahrt" from the sum that remains. Deleting page 1 takes the sum itself,
  // so there is nothing left to check.
  expect([[0], [1]].map((leaving) => deletionNote(source, leaving))).toEqual([
    ' Bitte gesamt prüfen: Gelöschte Felder zählten darin mit.',
    '',
  ]);
  const corrected = await loadPdf(bytes);
  expect(replacementNote(await numberedPages(1), 0)).toBe('');
  // The link is there to be left out of the count: three annotations are added, but the notes
  // speak of two comments.
  const notes = ['Text', 'Highlight', 'Link'].map((Subtype) => corrected.context.obj({ Subtype, Rect: [0, 0, 9, 9] }));
  for (const note of notes) corrected.getPage(0).node.addAnnot(corrected.context.register(note));
  expect(replacementNote(corrected, 0)).toBe(
    ' Mit der alten Seite weg: 2 Kommentare und 1 Formularfeld. Bitte gesamt prüfen: Gelöschte Felder zählten darin mit.',
  );
  expect([[0, 1], [1]].map((leaving) => deletedCommentsNote(corrected, leaving))).toEqual([
    ' Damit weg: 2 Kommentare.',
    '',
  ]);
  const part = await loadPdf(await extractPages(bytes, [1]));
  await fillForm(part, new Map([['hotel', '100']]));
  // "gesamt" stays at 150 although "hotel" has changed, because a sum of what is left would be
  // wrong without notice. "steuer" has all it needs and is recalculated: 100 * 0.07 = 7.
  expect([...collectFieldValues(part)]).toEqual([
    ['hotel', '100'],
    ['gesamt', '150'],
    ['steuer', '7'],
  ]);
  // The condition of "gesamt" goes by "fahrt", which stayed behind. The field must not end up
  // hidden for want of it.
  expect(annotFlags(fieldNamed(part, 'gesamt').dict) & ANNOT_FLAGS.hidden).toBe(0);
});

test('the placeholder pages of a dynamic form are not copied', async () => {
  const doc = await numberedPages(1);
  doc.catalog.set(PDFName.of('NeedsRendering'), doc.context.obj(true));
  // The page itself is an ordinary one. It is this flag, an XFA entry and the lack of normal
  // fields together that make the form a dynamic one.
  doc.catalog.set(PDFName.of('AcroForm'), doc.context.obj({ XFA: [] }));
  await expect(pagesToNewPdf(doc, [0])).rejects.toThrow(ONLY_FIELDS);
});

test('a whole file brings the bookmarks that lead to no page of it, a part of it does not', async () => {
  const file = await numberedPages(2);
  // Registered as an object of its own in the source file, so keeping such a target means copying
  // the action across to the other document.
  const action = (entries: Record<string, unknown>) =>
    ({ kind: 'keep', action: file.context.register(file.context.obj(entries as never)) }) as const;
  writeOutline(file, [
    bookmark('eins', 0),
    { ...bookmark('im Netz', undefined), target: action({ S: 'URI', URI: PDFString.of('https://example.org') }) },
    bookmark('Zwischentitel', undefined),
    { ...bookmark('letzte Seite', undefined), target: action({ S: 'Named', N: 'LastPage' }) },
  ]);
  const bytes = await savePdf(file);
  // Without a list of pages the whole file is merged.
  const titlesOf = async (pages?: number[]) =>
    readOutline(await loadPdf(await mergePdfs([{ bytes, pages }]))).map(({ title, target }) => [title, target.kind]);
  // The web link and the heading mean the same anywhere. "LastPage" would lead to the end of the
  // merged file and not of this one, so that bookmark is dropped.
  expect(await titlesOf()).toEqual([
    ['eins', 'page'],
    ['im Netz', 'keep'],
    ['Zwischentitel', 'none'],
  ]);
  expect(await titlesOf([0])).toEqual([['eins', 'page']]);
});

test('merged files each get a bookmark that holds their own', async () => {
  const first = await numberedPages(3);
  writeOutline(first, [bookmark('Schluss', 2)]);
  // The first file gives only part of its pages and has two dots in its name, the second has no
  // name at all.
  const files = [
    { bytes: await savePdf(first), name: 'a.b.pdf', pages: [1, 2] },
    { bytes: await savePdf(await numberedPages(1)) },
  ];
  const merged = await loadPdf(await mergePdfs(files, { bookmarkPerFile: true }));
  expect(pageOrder(merged)).toEqual([1, 2, 0]);
  // Only the last ending is cut off, and a nameless file becomes "Dokument". "Schluss" led to
  // source page 2, which is at index 1 now, and the second file starts at index 2.
  expect(readOutline(merged)).toEqual([bookmark('a.b', 0, [bookmark('Schluss', 1)]), bookmark('Dokument', 2)]);
});
