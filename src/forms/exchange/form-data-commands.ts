/** Saves the values of an open form as a file, and fills it from one. */

import { stripExtension } from '../../formats/file-names.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { errorMessage } from '../../ui/error-message.ts';
import { notify } from '../../ui/notify.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { currentBytes } from '../../workspace/documents/edit-document.ts';
import { lastingEdit } from '../../workspace/documents/lasting-edit.ts';
import { downloadBytes, readFileBytes } from '../../workspace/files/files.ts';
import { pickFiles } from '../../workspace/files/pick-files.ts';
import { editForm } from '../edit-form.ts';
import { listFieldNames } from '../fields/field-names.ts';
import { unfitEntries } from '../rules/entry-checks.ts';
import { outdatedInDocument, reportOutdated } from '../rules/foreign-calculations.ts';
import { reportHidden } from '../rules/hidden-entries.ts';
import { hiddenEntriesInDocument, totalsLeftOpen } from '../rules/stored-rules.ts';
import { collectFieldValues } from './field-values.ts';
import { type FillResult, fillForm } from './fill-form.ts';
import { type FormValues, formValueText } from './form-values.ts';
import { holdsComments, parseFormData } from './parse-form-data.ts';
import { FORM_DATA_FORMATS, type FormDataFormat, writeFormData } from './write-form-data.ts';

export async function exportFormData(doc: OpenDocument, format: FormDataFormat): Promise<void> {
  try {
    const text = writeFormData(await pdfDocumentCache(await currentBytes(doc), doc.password), format, doc.name);
    await downloadBytes(`${stripExtension(doc.name)}.${format}`, text, FORM_DATA_FORMATS[format].type);
  } catch (error) {
    notify.error(`Formulardaten exportieren hat nicht geklappt. ${errorMessage(error)}`);
  }
}

export function reportSkipped(names: readonly string[], say: (text: string) => unknown = notify.info): void {
  if (names.length === 0) return;
  say(`Nicht übernommen, weil der Wert zu lang ist oder nicht zur Auswahl steht: ${listFieldNames(names)}.`);
}

export function reportUnfit(names: readonly string[], say: (text: string) => unknown = notify.error): void {
  if (names.length === 0) return;
  say(
    `Bitte prüfen: keine Zahl, kein gültiges Datum, weder Ja noch Nein oder sonst nicht, was das Feld verlangt: ${listFieldNames(names)}.`,
  );
}

interface Filling {
  label: string;
  values: FormValues;
}

/** Nothing when the edit didn't go through. */
const writeValues = lastingEdit('formData', async (id, { label, values }: Filling): Promise<FillResult | undefined> => {
  let result: FillResult | undefined;
  let unfit: string[] = [];
  let outdated: string[] = [];
  let hidden: string[] = [];
  const isDone = await editForm(id, label, async (pdf) => {
    unfit = unfitEntries(pdf)(values);
    const knownHidden = new Set(hiddenEntriesInDocument(pdf));
    const before = collectFieldValues(pdf);
    result = await fillForm(pdf, values);
    const names = [...values.keys()];
    const now = collectFieldValues(pdf);
    hidden = hiddenEntriesInDocument(pdf).filter(
      (name) => !knownHidden.has(name) || formValueText(now.get(name)) !== formValueText(before.get(name)),
    );
    const open = [...totalsLeftOpen(pdf, new Set(names))].filter((name) => !values.has(name) || !now.get(name));
    outdated = [...new Set([...outdatedInDocument(pdf, names), ...open])];
  });
  if (!isDone || !result) return undefined;
  const { skipped } = result;
  reportSkipped(skipped);
  reportUnfit(unfit.filter((name) => !skipped.includes(name)));
  reportOutdated(outdated);
  reportHidden(hidden);
  return result;
});

/** Fills an open form as one edit, also when the program ended meanwhile. Nothing when the edit didn't go through. */
export const fillDocument = (id: string, label: string, values: FormValues) => writeValues(id, { label, values });

export async function importFormData(documentId: string): Promise<void> {
  const [picked] = await pickFiles({ multiple: false, kinds: ['formdata'] });
  if (!picked) return;
  let values: FormValues;
  let hasComments = false;
  try {
    const bytes = await readFileBytes(picked.file);
    values = parseFormData(bytes);
    hasComments = holdsComments(bytes);
  } catch {
    notify.error('Die Datei enthält keine lesbaren Formulardaten. Erwartet wird XFDF, FDF, XML oder JSON.');
    return;
  }
  const result = await fillDocument(documentId, 'Formulardaten einlesen', values);
  if (!result) return;
  const { set, unknown } = result;
  if (hasComments) notify.info('Die Kommentare aus der Datei wurden nicht übernommen.');
  notify.ok(`${set} Felder ausgefüllt${unknown.length > 0 ? `, ${unknown.length} unbekannt` : ''}.`);
}
