/** Writes into the fields what only the form as a whole knows, before pages are parted from it. */

import { PDFBool, type PDFDict, type PDFDocument, PDFName, type PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { childrenNamed, parseXml } from '../../formats/xml.ts';
import { resolveDict, resolveItems, resolveText } from '../../pdf/object-readers.ts';
import { dictAt, entryAt, nameAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText, pdfText } from '../../pdf/pdf-strings.ts';
import { tryDecodeStream } from '../../pdf/resources/stream-content.ts';

/** The data of the form's XFA twin. Programs that fill forms in bulk write their values only there. */
function xfaData(doc: PDFDocument, form: PDFDict): Element | undefined {
  const xfa = entryAt(form, 'XFA');
  const packets = resolveItems(doc, xfa);
  const named = packets.findIndex((packet) => resolveText(doc, packet) === 'datasets');
  const bytes = tryDecodeStream(doc, named < 0 ? xfa : packets[named + 1]);
  const root = bytes && parseXml(new TextDecoder().decode(bytes));
  const datasets = root?.localName === 'datasets' ? root : root && childrenNamed(root, 'datasets')[0];
  return datasets && childrenNamed(datasets, 'data')[0];
}

/** The element for a name such as "Zeile[2]". */
function dataOf(parent: Element | undefined, field: PDFDict): Element | undefined {
  const [, name, index] = /^(.*?)(?:\[(\d+)\])?$/s.exec(decodePdfText(entryAt(field, 'T')))!;
  return parent && childrenNamed(parent, name)[Number(index ?? 0)];
}

/** Every kid names its parent, and a text that stood only in the XFA data is the field's value. */
export function makeFieldsSelfContained(doc: PDFDocument): void {
  const form = dictAt(doc.catalog, 'AcroForm');
  if (!form) return;
  const seen = new Set<PDFDict>();
  const visit = (entry: PDFObject, parent: PDFObject | undefined, around: Element | undefined) => {
    const field = resolveDict(doc, entry);
    if (!field || seen.has(field)) return;
    seen.add(field);
    if (parent instanceof PDFRef && !entryAt(field, 'Parent')) field.set(PDFName.Parent, parent);
    const data = dataOf(around, field);
    const text = data?.childElementCount === 0 && data.textContent;
    if (text && ['Tx', 'Ch'].includes(nameAt(field, 'FT') ?? '') && !entryAt(field, 'V')) {
      field.set(pdfName('V'), pdfText(text));
      form.set(pdfName('NeedAppearances'), PDFBool.True);
    }
    // A subform that only lays out has no element of its own.
    for (const kid of resolveItems(doc, field.get(pdfName('Kids')))) visit(kid, entry, data ?? around);
  };
  const data = xfaData(doc, form);
  for (const field of resolveItems(doc, form.get(pdfName('Fields')))) visit(field, undefined, data);
}
