/** Returned forms as one table: a row for each file, a column for each field. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { isDynamicXfa } from '../../checks/pdfa/fixed-looks.ts';
import { parseCellValue } from '../../export/sheets/cell-value.ts';
import type { ExportSheet } from '../../export/sheets/worksheet-xml.ts';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { loadPdf } from '../../pdf/document.ts';
import { entryAt, hasName } from '../../pdf/objects/dict-entries.ts';
import { PdfError } from '../../pdf/pdf-error.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { collectFieldValues } from '../exchange/field-values.ts';
import { type FormValue, type FormValues, formValueText } from '../exchange/form-values.ts';
import { parseFormData } from '../exchange/parse-form-data.ts';
import { boxesOfYesAndNo, isNoWord, isYesWord } from '../exchange/tick-words.ts';
import { readableFieldName } from '../fields/field-names.ts';
import { widgetRect } from '../fields/field-style.ts';
import { fieldValueText, isTickedUnseen } from '../fields/field-value.ts';
import { allFields, isTick } from '../fields/form-fields.ts';
import { type NumberFields, numberFields, withGermanNumbers } from '../rules/number-fields.ts';
import { uncalculatedInDocument } from '../rules/stored-rules.ts';

export interface FormResponse {
  /** The file's name, or its path in the chosen folder. */
  file: string;
  values: FormValues;
  /** What a PDF says about its fields. Data files hold values only. */
  numbers?: NumberFields;
  /** The calculated fields whose value doesn't fit the other entries. */
  uncalculated?: string[];
  /** The fields that are stored as ticked and look empty. */
  tickedUnseen?: string[];
  /** What stands in text boxes over empty fields: some programs can write only so. */
  writtenOver?: string[];
}

/** Its message is the sentence for the person. */
class ResponsesError extends Error {
  override name = 'ResponsesError';
}

/** What is taken from a folder. */
export const RESPONSE_FILE_PATTERN = /\.(pdf|xfdf|fdf|xml|json)$/i;

/** Programs may write a few bytes of their own before a PDF begins. */
const PDF_START = 1024;

function textsOverFields(doc: PDFDocument): string[] {
  const empty = allFields(doc).filter((field) => field.type === 'text' && !fieldValueText(doc, field).trim());
  const widgets = new Set(empty.flatMap((field) => field.widgets));
  return doc.getPages().flatMap((page) => {
    const annots = pageAnnots(page);
    const rects = annots.filter((annot) => widgets.has(annot)).map(widgetRect);
    // By their middle, as a text box reaches a little into the fields around.
    const isOverField = (annot: PDFDict) => {
      const [left, bottom, right, top] = widgetRect(annot);
      const [x, y] = [(left + right) / 2, (bottom + top) / 2];
      return rects.some(([x1, y1, x2, y2]) => x > x1 && x < x2 && y > y1 && y < y2);
    };
    const written = annots.filter((annot) => hasName(annot, 'Subtype', 'FreeText') && isOverField(annot));
    return written.map((annot) => decodePdfText(entryAt(annot, 'Contents')).trim()).filter(Boolean);
  });
}

export async function readResponseFile(name: string, bytes: Uint8Array): Promise<FormResponse> {
  if (new TextDecoder('latin1').decode(bytes.subarray(0, PDF_START)).includes('%PDF-')) {
    const doc = await loadPdf(bytes);
    const numbers = numberFields(doc);
    const values = collectFieldValues(doc);
    if (values.size === 0 && isDynamicXfa(doc)) {
      throw new ResponsesError(`${name} ist ein dynamisches XFA-Formular. Wandle es zuerst in ein PDF-Formular um.`);
    }
    if (values.size === 0) throw new ResponsesError(`${name} hat keine Formularfelder.`);
    const tickedUnseen = allFields(doc).filter((field) => isTick(field) && isTickedUnseen(doc, field));
    return {
      file: name,
      values,
      numbers,
      uncalculated: uncalculatedInDocument(doc),
      tickedUnseen: tickedUnseen.map((field) => field.name),
      writtenOver: textsOverFields(doc),
    };
  }
  try {
    return { file: name, values: parseFormData(bytes) };
  } catch (error) {
    throw new ResponsesError(`${name} enthält keine lesbaren Formulardaten.`, { cause: error });
  }
}

/** Why a file that `readResponseFile` refused is missing in the table. */
export function describeFailure(name: string, error: unknown): string {
  if (error instanceof ResponsesError) return error.message;
  const isLocked = error instanceof PdfError && (error.kind === 'password' || error.kind === 'encryption');
  return isLocked ? `${name} ist mit Kennwort geschützt.` : `${name} ließ sich nicht lesen.`;
}

/**
 * The header row first. Which values of data files are numbers is known from PDFs of the same form: from those in the list,
 * and from `openForms`.
 */
export function responsesTable(
  responses: readonly FormResponse[],
  openForms: readonly NumberFields[] = [],
): string[][] {
  const known: NumberFields = new Map(
    [...openForms, ...responses.map(({ numbers }) => numbers)].flatMap((one) => [...(one ?? [])]),
  );
  const fields = [...new Set(responses.flatMap(({ values }) => [...values.keys()]))];
  const boxes = new Set(
    fields.filter((field) => responses.some(({ values }) => typeof values.get(field) === 'boolean')),
  );
  const halves = boxesOfYesAndNo([...boxes]);
  // XFDF and XML write "Yes" and "Off" where a PDF of the same form says only whether the box is ticked.
  const textOf = (field: string, value: FormValue | undefined) => {
    const text = formValueText(value).trim();
    if (!text || !boxes.has(field)) return text;
    return isYesWord(text) ? 'ja' : !isNoWord(text) ? text : halves.has(field) ? '' : 'nein';
  };
  return [
    ['Datei', ...fields.map(readableFieldName)],
    ...responses.map(({ file, values, numbers = known }) => {
      const written = withGermanNumbers(values, numbers);
      return [file, ...fields.map((field) => textOf(field, written.get(field)))];
    }),
  ];
}

/** Not "Hotel" or "Skonto", which are amounts. */
const CODE_NAME =
  /(?:nummer|nr|plz|leitzahl|blz|telefon|(?<!\p{L})(?:tel|mobil|id)|handy|fax|(?<!(?<!\p{L})s)konto|iban)(?!\p{L})/iu;
/** As in "01067", "0351 4711" and "+49351 4711". So many digits are no amount either. */
const CODE = /^(?:(?:0\d{2}|\+ ?\d{2,})[\d /-]*|\d{11,})$/;

/** Postal codes, phone numbers and the like: nobody adds them up, and some begin with a zero. */
const holdsCodes = (name: string, answers: readonly string[]) =>
  CODE_NAME.test(name) || answers.some((answer) => CODE.test(answer));

export function responsesSheet([header, ...rows]: readonly string[][]): ExportSheet {
  const isText = header.map((name, column) => {
    const answers = rows.map((row) => row[column]);
    return column === 0 || holdsCodes(name, answers);
  });
  return {
    name: 'Antworten',
    rows: [header, ...rows.map((row) => row.map((cell, column) => (isText[column] ? cell : parseCellValue(cell))))],
  };
}
