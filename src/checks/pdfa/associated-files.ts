/** PDF/A-3 keeps attachments when each says what it is and how it belongs to the document. */

import { PDFDict, type PDFDocument, PDFName, type PDFObject, PDFRef, PDFStream } from '@cantoo/pdf-lib';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { asciiFileEntry, listEmbeddedFiles, registerFileSpecs } from '../../pdf/attachments/embedded-files.ts';
import { mimeTypeFor } from '../../pdf/attachments/mime-types.ts';
import { resolveItems } from '../../pdf/object-readers.ts';
import {
  deleteEntries,
  dictAt,
  ensureDict,
  entryAt,
  hasName,
  nameAt,
  pdfName,
} from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { decodePdfText, pdfDate, pdfText } from '../../pdf/pdf-strings.ts';

/** An entry of another type counts as missing. */
function setIfMissing(dict: PDFDict, key: string, value: PDFObject): void {
  const known = entryAt(dict, key);
  const isRight = value instanceof PDFName ? known instanceof PDFName : decodePdfText(known) !== '';
  if (!isRight) dict.set(pdfName(key), value);
}

/** Gives the specification's reference. */
function complete(doc: PDFDocument, value: PDFObject | undefined): PDFRef | undefined {
  const spec = doc.context.lookup(value);
  if (!(spec instanceof PDFDict)) return undefined;
  const name = decodePdfText(entryAt(spec, 'UF')) || decodePdfText(entryAt(spec, 'F')) || 'Anlage';
  setIfMissing(spec, 'F', asciiFileEntry(name));
  setIfMissing(spec, 'UF', pdfText(name));
  setIfMissing(spec, 'AFRelationship', pdfName('Unspecified'));
  const stream = entryAt(dictAt(spec, 'EF'), 'F') ?? entryAt(dictAt(spec, 'EF'), 'UF');
  if (stream instanceof PDFStream) {
    if (!nameAt(stream.dict, 'Subtype')?.includes('/')) stream.dict.set(pdfName('Subtype'), pdfName(mimeTypeFor(name)));
    setIfMissing(ensureDict(stream.dict, 'Params'), 'ModDate', pdfDate());
  }
  return value instanceof PDFRef ? value : doc.context.register(spec);
}

function associate(doc: PDFDocument, owner: PDFDict, specs: readonly (PDFObject | undefined)[]): void {
  const refs = specs.flatMap((spec) => complete(doc, spec) ?? []);
  const all = new Set([...resolveItems(doc, owner.get(pdfName('AF'))), ...refs]);
  if (refs.length > 0) owner.set(pdfName('AF'), doc.context.obj([...all]));
}

export function markAssociatedFiles(doc: PDFDocument): void {
  registerFileSpecs(doc);
  // With its type, the address in a link to another file would count as an attachment.
  walkDicts(doc, (dict) => {
    if (hasName(dict, 'Type', 'Filespec') && !dictAt(dict, 'EF')) deleteEntries(dict, 'Type');
  });
  associate(
    doc,
    doc.catalog,
    listEmbeddedFiles(doc).map(({ spec }) => spec),
  );
  for (const annot of doc.getPages().flatMap(pageAnnots)) {
    const spec = dictAt(annot, 'FS');
    if (!dictAt(spec, 'EF')) continue;
    // Written inside the annotation it would be another one than the list of associated files names.
    if (!(annot.get(pdfName('FS')) instanceof PDFRef)) annot.set(pdfName('FS'), doc.context.register(spec!));
    associate(doc, annot, [annot.get(pdfName('FS'))]);
  }
}
