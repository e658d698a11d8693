/** Form data finds its way back into a cleared form, and dynamic forms convert with their entries. */

import { type PDFDocument, PDFStream } from '@cantoo/pdf-lib';
import { collectFieldValues } from '../../../src/forms/exchange/field-values.ts';
import { fillForm } from '../../../src/forms/exchange/fill-form.ts';
import { type FormValue, type FormValues, formValueText } from '../../../src/forms/exchange/form-values.ts';
import { parseFormData } from '../../../src/forms/exchange/parse-form-data.ts';
import { writeFormData } from '../../../src/forms/exchange/write-form-data.ts';
import { listFields } from '../../../src/forms/fields/field-info.ts';
import { clearForm } from '../../../src/forms/fields/whole-form.ts';
import { runMailMerge } from '../../../src/forms/mail-merge/run-mail-merge.ts';
import { recalculateForm } from '../../../src/forms/rules/stored-rules.ts';
import { xfaToAcroForm } from '../../../src/forms/xfa/convert-xfa.ts';
import { removeXfa } from '../../../src/forms/xfa/xfa-template.ts';
import { loadPdf, savePdf } from '../../../src/pdf/document.ts';
import { dictOf, entryAt, hasName } from '../../../src/pdf/objects/dict-entries.ts';
import { openRenderDocument } from '../../../src/pdf/render-document.ts';
import { xfaInputs } from '../../../src/pdf/xfa/xfa-inputs.ts';
import { runJudge } from '../../judges/judge.ts';
import { expectQpdfAccepts } from '../../judges/pdf-judges.ts';
import { lookAtOriginal } from '../document-look.ts';
import { NotApplicable, type SweepStep } from '../step.ts';

/**
 * Compares one way only: each expected field must show the same text in the document, while fields
 * that only the document has are ignored. Both sides go through formValueText, so values of
 * different shape count as equal when their text is. A field that is missing is compared as
 * undefined.
 */
function expectValues(doc: PDFDocument, expected: FormValues, way: string): void {
  const found = collectFieldValues(doc);
  const lost = [...expected].find(([field, value]) => formValueText(value) !== formValueText(found.get(field)));
  if (lost) throw new Error(`${way} loses ${JSON.stringify(lost)}, and has ${JSON.stringify(found.get(lost[0]))}`);
}

export const formDataStep: SweepStep = {
  name: 'filling: export, clear and import form data',
  endings: ['pdf'],
  share: 0.2,
  async run({ bytes, name }) {
    await lookAtOriginal(bytes);
    const doc = await loadPdf(bytes);
    // The values to compare with are read after the recalculation, so they are what the form's
    // rules yield and not what the file happened to store.
    await recalculateForm(doc);
    const before = collectFieldValues(doc);
    if (before.size === 0) throw new NotApplicable('no fields');
    // All four formats pass through the same document in turn. A round starts from what the
    // previous import left, which is sound because expectValues has just found the values of
    // `before` there.
    for (const format of ['xfdf', 'fdf', 'xml', 'json'] as const) {
      // The export has to come before clearForm, or it would write an emptied form. The parser
      // gets bytes and no format, so it must recognise each format by its content.
      const file = new TextEncoder().encode(writeFormData(doc, format, name));
      await clearForm(doc);
      await fillForm(doc, parseFormData(file));
      expectValues(doc, before, format);
    }
  },
};

/** Gives every field a value that it didn't have, as far as it takes one. */
async function fillEverything(doc: PDFDocument): Promise<void> {
  const before = collectFieldValues(doc);
  // The index makes the texts differ from field to field: a text field in third place gets "ä2€".
  // A mix-up between two fields therefore shows, and so does an encoding that drops characters
  // outside ASCII.
  const entries = listFields(doc).map(({ name, type, optionValues }, index): [string, FormValue] => {
    // A missing or false value turns into true, and true into false.
    if (type === 'checkbox') return [name, !before.get(name)];
    return [name, type === 'text' ? `ä${index}€` : (optionValues?.at(-1) ?? '')];
  });
  await fillForm(doc, new Map(entries));
}

/**
 * The keys of `files` are the file names that the arguments use, such as "form" and "data", and
 * the result is read back under the name "out". A zero status isn't enough: without a written file
 * it fails as well. The message names the operation, which must be the second argument.
 */
async function pdftk(args: string[], files: Record<string, Uint8Array | string>): Promise<Uint8Array> {
  const { status, stderr, files: written } = await runJudge('pdftk', [...args, 'output', 'out'], files);
  if (status !== 0 || !written.out) throw new Error(`pdftk ${args[1]}: ${stderr.slice(0, 200)}`);
  return written.out;
}

export const foreignDataStep: SweepStep = {
  name: 'filling: exchange form data with pdftk',
  endings: ['pdf'],
  share: 0.02,
  // Goes both ways. First pdftk fills the form from our export and we read its result, then we
  // import what pdftk exports from the filled document.
  async run({ bytes }) {
    await lookAtOriginal(bytes);
    const doc = await loadPdf(bytes);
    if (collectFieldValues(doc).size === 0) throw new NotApplicable('no fields');
    removeXfa(doc);
    // This copy must be saved before the fields are filled. It keeps the old values, so new ones
    // found in it later can only have come through the exchanged data.
    const form = await savePdf(doc);
    await fillEverything(doc);
    // Read back from the document instead of reusing the entries, because a field may not have
    // taken the value it was offered.
    const filled = collectFieldValues(doc);
    for (const format of ['xfdf', 'fdf'] as const) {
      const taken = await pdftk(['form', 'fill_form', 'data'], { form, data: writeFormData(doc, format, 'form') });
      expectValues(await loadPdf(taken), filled, `pdftk with our ${format}`);
    }
    const data = await pdftk(['form', 'generate_fdf'], { form: await savePdf(doc) });
    // Loaded afresh from the unfilled copy, since `doc` already holds the values that the import
    // has to bring.
    const original = await loadPdf(form);
    await fillForm(original, parseFormData(data));
    expectValues(original, filled, 'the fdf of pdftk');
  },
};

export const dataFileStep: SweepStep = {
  name: 'filling: import a data file into its form',
  endings: ['xfdf', 'fdf'],
  async run({ bytes, name, readNeighbour }) {
    const values = parseFormData(bytes);
    // Swaps the ending for that of the form beside it: "order.xfdf" asks for "order.pdf".
    const form = await readNeighbour(name.replace(/\w+$/, 'pdf'));
    // A file without values is reported as such whether or not there is a form. Only one with
    // values can be "read, without a form".
    if (!form || values.size === 0) return values.size > 0 ? 'read, without a form' : 'without values';
    const doc = await loadPdf(form);
    // Changes the fields first, so that an import that does nothing is noticed even where the form
    // already held the values of the data file.
    await fillEverything(doc);
    // pdftk must get its copy before fillForm runs on the same document, or it would start from
    // our import.
    const taken = await pdftk(['form', 'fill_form', 'data'], { form: await savePdf(doc), data: bytes });
    await fillForm(doc, values);
    expectValues(doc, collectFieldValues(await loadPdf(taken)), 'compared with pdftk, the import');
    return 'as pdftk fills it';
  },
};

/** Of pictures and embedded fonts. */
async function countHeavyStreams(file: Blob): Promise<number> {
  const objects = (await loadPdf(new Uint8Array(await file.arrayBuffer()))).context.enumerateIndirectObjects();
  const pictures = objects.filter(([, one]) => one instanceof PDFStream && hasName(one.dict, 'Subtype', 'Image'));
  // A font descriptor names its program under FontFile, FontFile2 or FontFile3, depending on the
  // kind of font. Entries that are absent become empty lists and vanish in the flatMap.
  const fonts = objects.flatMap(([, one]) =>
    ['', '2', '3'].flatMap((kind) => entryAt(dictOf(one), `FontFile${kind}`) ?? []),
  );
  // The set counts a font program once when several descriptors have the same entry: two pictures
  // and one font that two descriptors share make 3.
  return pictures.length + new Set(fonts).size;
}

export const mailMergeStep: SweepStep = {
  name: 'filling: one file to print from a table',
  endings: ['pdf'],
  share: 0.05,
  async run({ bytes }) {
    await lookAtOriginal(bytes);
    const field = listFields(await loadPdf(bytes)).find(({ type, at }) => type === 'text' && at);
    if (!field) throw new NotApplicable('no text field');
    const options = { flatten: true, output: 'pdf', nameColumn: -1, base: '' } as const;
    // Column 0 of each row goes into the chosen field, so a row is a list with a single cell.
    const merge = async (...rows: string[][]) =>
      (await runMailMerge(bytes, new Map([[field.name, 0]]), rows, options)).file;
    const three = await merge(['Ä'], ['B'], ['Ł']);
    await expectQpdfAccepts(new Uint8Array(await three.arrayBuffer()), { original: bytes });
    // The merge of one row is the measure for that of three. With 2 pictures and 3 fonts it counts
    // 5, and if each row brought its own copies, three rows would come to 15.
    const [once, thrice] = [await countHeavyStreams(await merge(['Ä'])), await countHeavyStreams(three)];
    if (thrice > once) throw new Error(`${thrice} pictures and fonts for three rows, ${once} for one`);
  },
};

export const convertXfaStep: SweepStep = {
  name: 'filling: convert a dynamic form',
  endings: ['pdf'],
  share: 0.2,
  async run({ bytes }) {
    await lookAtOriginal(bytes);
    const proxy = await openRenderDocument(bytes);
    try {
      if (!proxy.isPureXfa) throw new NotApplicable('no dynamic form');
      const typed = xfaInputs(proxy).find(({ name, attributes }) => name === 'textarea' || attributes?.type === 'text');
      // The entry is stored under the data id of the field in the engine's storage, and before the
      // conversion, which gets nothing but this proxy to read it from.
      if (typed) proxy.annotationStorage.setValue(typed.attributes!.dataId!, { value: 'Łódź' });
      const saved = await xfaToAcroForm(proxy, 'Formular');
      await expectQpdfAccepts(saved);
      // Comes after the conversion and qpdf's check, so forms without text fields still go through
      // both and skip only the search for the entry.
      if (!typed) return 'without text fields';
      // A value can be a list, hence the flat. The whole value must equal the entry; a longer text
      // that contains it doesn't count.
      if (![...collectFieldValues(await loadPdf(saved)).values()].flat().includes('Łódź'))
        throw new Error('an entry is lost');
    } finally {
      await proxy.loadingTask.destroy();
    }
  },
};
