/**
 * Tells whether all that follows a signed revision only keeps it checkable: validation data and document time stamps.
 * It lists what may change and takes everything else for a change, a file that readers could differ about included.
 */

import { PDFDict, type PDFDocument, PDFName, type PDFObject } from '@cantoo/pdf-lib';
import { indexOfText } from '../../formats/bytes.ts';
import { demand } from '../../pdf/library/cross-references.ts';
import { encryptionOf } from '../../pdf/library/decryption-repairs.ts';
import { resolveDict, resolveItems, resolveText } from '../../pdf/object-readers.ts';
import { type FormField, formFields, widgetSize } from '../signature-fields.ts';
import { isBlank, onlyBlanksFollow } from '../signed-range.ts';
import { demandPlainUpdate } from './plain-update.ts';
import { type Revision, RevisionReader } from './revision.ts';
import { Comparison, type Exception, libraryView } from './same-objects.ts';
import { itemsOf } from './view-entries.ts';

/** A document time stamp that fits its bytes, and where these end. */
export interface ValidStamp {
  field: FormField;
  end: number;
}

/** What may differ in the catalog. Extensions and Version only name the standards that the file follows. */
const VALIDATION_DATA = ['DSS', 'Extensions', 'Version'];
const WITH_STAMP = [...VALIDATION_DATA, 'Metadata'];
/** Programs add these to a form that lacks them. They decide how fields look, so only signatures may be among those. */
const FIELD_DEFAULTS = ['DA', 'DR', 'NeedAppearances'];

/** A widget with an area could cover the page, one with an action could change it. */
function isHarmless(doc: PDFDocument, field: FormField): boolean {
  const acts = (dict: PDFDict) => ['A', 'AA', 'Popup'].some((key) => dict.has(PDFName.of(key)));
  const isUnseen = (widget: PDFDict) => {
    const size = widgetSize(doc, widget);
    const isWidget = widget.get(PDFName.of('Subtype')) === PDFName.of('Widget');
    return isWidget && size !== undefined && (size.includes(0) || Math.max(...size) <= 1);
  };
  return (
    field.terminal &&
    !acts(field.dict) &&
    field.widgets.every(({ dict }) => !acts(dict) && (isUnseen(dict) || !dict.has(PDFName.of('Subtype')))) &&
    formFields(doc).filter(({ name }) => name === field.name).length === 1
  );
}

/** Whether a page has an annotation that viewers may draw with the form's fonts, listed in the form or not. */
function showsTextByForm(doc: PDFDocument): boolean {
  const signatures = formFields(doc).flatMap(({ type, widgets }) =>
    type === 'Sig' ? widgets.map(({ dict }) => dict) : [],
  );
  return doc
    .getPages()
    .flatMap(({ node }) => resolveItems(doc, node.get(PDFName.of('Annots'))))
    .map((item) => resolveDict(doc, item))
    .some(
      (dict) =>
        dict &&
        !signatures.includes(dict) &&
        ['Widget', 'FreeText'].includes(resolveText(doc, dict.get(PDFName.of('Subtype'))) ?? ''),
    );
}

/** Lets the stamp's field into the form and its widget onto a page, or its value into a field that stood empty. */
function allowStamp(comparison: Comparison, doc: PDFDocument, field: FormField): Exception {
  const { before, after } = comparison;
  const harmless = isHarmless(doc, field);
  const listsWith = (a: PDFObject | undefined, b: PDFObject | undefined, added: (PDFObject | undefined)[]) => {
    const old = itemsOf(before, a);
    const isAdded = (item: PDFObject) => harmless && added.includes(item) && !old.includes(item);
    comparison.lists(
      old,
      itemsOf(after, b).filter((item) => !isAdded(item)),
    );
    return true;
  };
  const widgets = field.widgets.filter(({ dict }) => dict.has(PDFName.of('Subtype'))).map(({ ref }) => ref);
  const emptyField = before.resolve(field.ref);
  comparison.anywhere = (key, a, b, owner) => {
    if (key === 'V') return owner === emptyField && a === undefined;
    return key === 'Annots' && listsWith(a, b, widgets);
  };

  const onlySignatures = !showsTextByForm(doc);
  const inForm: Exception = (key, a, b) => {
    if (key === 'Fields') return listsWith(a, b, [field.ref]);
    return key === 'SigFlags' || (onlySignatures && FIELD_DEFAULTS.includes(key));
  };
  return (key, a, b) => {
    if (key !== 'AcroForm') return WITH_STAMP.includes(key);
    const [oldForm, form] = [before.resolve(a), after.resolve(b)];
    demand(oldForm instanceof PDFDict && form instanceof PDFDict, 'no form');
    comparison.dicts(oldForm, form, inForm);
    return true;
  };
}

async function demandArchival(doc: PDFDocument, before: Revision, after: Revision, stamp?: FormField): Promise<void> {
  const comparison = new Comparison(before, after, 'place');
  comparison.values(before.trailer('Encrypt'), after.trailer('Encrypt'));
  if (stamp) comparison.catalogs(allowStamp(comparison, doc, stamp));
  else {
    const catalog = after.resolve(after.trailer('Root'));
    demand(catalog instanceof PDFDict && catalog.has(PDFName.of('DSS')), 'no validation data');
    comparison.catalogs((key) => VALIDATION_DATA.includes(key));
    comparison.values(before.trailer('Info'), after.trailer('Info'));
  }
  await comparison.finish();
}

/** Of two objects with one number a viewer shows the listed one, or the last one once it has stumbled. */
async function demandOneReading(doc: PDFDocument, last: Revision): Promise<void> {
  const comparison = new Comparison(last, libraryView(doc), 'content');
  comparison.catalogs((key) => WITH_STAMP.includes(key));
  await comparison.finish();
}

/** Behind the blanks that follow: signed ranges end before or after the last line break. */
function skipBlanks(bytes: Uint8Array, offset: number): number {
  let end = offset;
  while (isBlank(bytes[end])) end++;
  return end;
}

function revisionEnds(bytes: Uint8Array, from: number): number[] {
  const ends: number[] = [];
  for (let at = indexOfText(bytes, '%%EOF', from); at >= 0; at = indexOfText(bytes, '%%EOF', at + 1)) ends.push(at + 5);
  return ends;
}

/** Which of these signed lengths are followed by archival revisions only. `doc` is the whole file. */
export async function findArchivedLengths(
  bytes: Uint8Array,
  doc: PDFDocument,
  signedLengths: readonly number[],
  stamps: readonly ValidStamp[],
): Promise<Set<number>> {
  const archived = new Set<number>();
  const first = Math.min(...signedLengths);
  const ends = revisionEnds(bytes, Math.max(0, first - 1024));
  if (ends.length < 2 || !onlyBlanksFollow(bytes, ends.at(-1)!)) return archived;
  const endsWith = (length: number, end: number) => length >= end && length <= skipBlanks(bytes, end);
  const reader = new RevisionReader(bytes, encryptionOf(doc.context)?.cipher);
  const revisionAt = (end: number) => reader.revision(skipBlanks(bytes, end));
  try {
    // From the last revision backwards: the first that changes something settles it for all before.
    let after = revisionAt(ends.at(-1)!);
    for (let index = ends.length - 1; index > 0 && ends[index] > first; index--) {
      const stamp = stamps.find(({ end }) => endsWith(end, ends[index]));
      if (!stamp && signedLengths.some((length) => endsWith(length, ends[index]))) break;
      const before = revisionAt(ends[index - 1]);
      demandPlainUpdate(bytes, before, after);
      await demandArchival(doc, before, after, stamp?.field);
      if (index === ends.length - 1) await demandOneReading(doc, after);
      for (const length of signedLengths) if (endsWith(length, ends[index - 1])) archived.add(length);
      after = before;
    }
  } catch {
    // A difference, or a revision that can't be read: both leave the earlier signatures with something appended.
  }
  return archived;
}
