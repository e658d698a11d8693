/** Fills a form once for every row of a table. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { saveWithTrueClaims } from '../../checks/true-claims.ts';
import { createZipCollector } from '../../formats/zip.ts';
import { insertPagesFrom } from '../../pages/operations/insert-pages.ts';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { loadPdfForChange, pdfDocumentCache } from '../../pdf/document-cache.ts';
import { borrowFonts } from '../../pdf/fonts/embed-subset.ts';
import { breathe } from '../../pdf/pause.ts';
import { fillForm } from '../exchange/fill-form.ts';
import type { FormValues } from '../exchange/form-values.ts';
import { drawFields, isCutOff } from '../fields/draw-field.ts';
import { listFields } from '../fields/field-info.ts';
import { setFieldText } from '../fields/field-value.ts';
import { allFields } from '../fields/form-fields.ts';
import { flattenForm } from '../fields/remove-fields.ts';
import { unfitEntries } from '../rules/entry-checks.ts';
import { outdatedInDocument } from '../rules/foreign-calculations.ts';
import { foreignScripts } from '../rules/foreign-scripts.ts';
import { numberFields, withStoredNumbers } from '../rules/number-fields.ts';
import { totalsLeftOpen } from '../rules/stored-rules.ts';
import { removeXfa } from '../xfa/xfa-template.ts';
import { FormPlaces } from './form-places.ts';
import { type ColumnMapping, mergeFileNames, rowValues } from './merge-columns.ts';
import { resourceSharer } from './share-resources.ts';

export interface MailMergeOptions {
  /** The one PDF is always flattened. */
  flatten: boolean;
  output: 'zip' | 'pdf';
  /** -1 for running numbers. */
  nameColumn: number;
  /** What every file name begins with. */
  base: string;
  password?: string;
  signal?: AbortSignal;
  onProgress?: (done: number, all: number) => void;
}

/** Values that are missing in their form or wrong there, as "Ort (Formulare 3, 17)". */
export interface FaultyEntries {
  /** Their fields couldn't take them. */
  skipped: string[];
  /** Flattening couldn't write their letters into the page. */
  undrawn: string[];
  /** Only a part of them is seen: they are too long even in small type. */
  cut: string[];
  /** They stand there, but are no number, no date or nothing else that their fields ask for. */
  unfit: string[];
  /** Field names: other programs would calculate them from the values of each row. */
  outdated: string[];
  /** Further totals, where a row lacks what such a program would have calculated. */
  open: string[];
}

interface Output {
  /** Before the copy is filled. */
  prepare?(copy: PDFDocument): void;
  add(copy: PDFDocument, name: string): Promise<void>;
  finish(): Blob | Promise<Blob>;
}

/** `form` is what the copies were made from. */
function archive(form: Uint8Array, password: string | undefined): Output {
  const zip = createZipCollector();
  return {
    add: async (copy, name) => zip.add({ name, bytes: (await saveWithTrueClaims(copy, form, password)).bytes }),
    finish: zip.finish,
  };
}

async function fileToPrint(): Promise<Output> {
  const target = await createPdf();
  const share = resourceSharer(target);
  return {
    prepare: (copy) => borrowFonts(copy, target),
    async add(copy) {
      const count = await insertPagesFrom(target, copy, copy.getPageIndices());
      share(target.getPages().slice(-count));
    },
    finish: async () => new Blob([(await savePdf(target)) as BlobPart]),
  };
}

/** The form may hold the total of an earlier letter. Gives the names of the totals that nobody has given or calculated. */
async function emptyOpenTotals(copy: PDFDocument, values: FormValues): Promise<string[]> {
  const open = totalsLeftOpen(copy, new Set(values.keys()));
  const fields = allFields(copy).filter(({ name }) => open.has(name) && !values.get(name));
  for (const field of fields) setFieldText(field, '');
  await drawFields(copy, fields);
  return fields.map(({ name }) => name);
}

/** Gives the archive or the one PDF. No single value ends the run. */
export async function runMailMerge(
  bytes: Uint8Array,
  mapping: ColumnMapping,
  rows: readonly (readonly string[])[],
  { flatten, output, nameColumn, base, password, signal, onProgress }: MailMergeOptions,
): Promise<{ file: Blob } & FaultyEntries> {
  const form = await pdfDocumentCache(bytes, password);
  const fields = listFields(form);
  const numbers = numberFields(form);
  const findUnfit = unfitEntries(form);
  const names = mergeFileNames(base, rows, nameColumn);
  const result = output === 'pdf' ? await fileToPrint() : archive(bytes, password);
  const filled = [...mapping].flatMap(([name, column]) => (column < 0 ? [] : name));
  const outdated = outdatedInDocument(form, filled);
  const hasScripts = foreignScripts(form, allFields(form)).size > 0;
  const [skipped, undrawn, cut, unfit, open] = Array.from({ length: 5 }, () => new FormPlaces());
  for (const [index, row] of rows.entries()) {
    await breathe();
    signal?.throwIfAborted();
    const number = index + 1;
    const copy = await loadPdfForChange(bytes, password);
    result.prepare?.(copy);
    // Programs that prefer the XFA twin would show the unfilled form.
    removeXfa(copy);
    const values = withStoredNumbers(rowValues(fields, mapping, row), numbers);
    const { skipped: refused } = await fillForm(copy, values);
    const isTaken = (name: string) => !refused.includes(name);
    skipped.add(refused, number);
    unfit.add(findUnfit(values).filter(isTaken), number);
    if (hasScripts) {
      const uncalculated = await emptyOpenTotals(copy, values);
      open.add(
        uncalculated.filter((name) => !outdated.includes(name)),
        number,
      );
    }
    for (const field of allFields(copy)) {
      const { name } = field;
      if (values.has(name) && isTaken(name) && (await isCutOff(copy, field))) cut.add([name], number);
    }
    if (flatten || output === 'pdf') await flattenForm(copy, (name) => undrawn.add([name], number));
    await result.add(copy, names[index]);
    onProgress?.(number, rows.length);
  }
  return {
    file: await result.finish(),
    skipped: skipped.texts,
    undrawn: undrawn.texts,
    cut: cut.texts,
    unfit: unfit.texts,
    outdated,
    open: open.texts,
  };
}
