/** Files inside the file: some parts and levels take only archive files, others any that say what they are. */

import { type PDFDict, type PDFDocument, PDFStream } from '@cantoo/pdf-lib';
import { dictAt, dictsAt, entryAt, hasName, nameAt } from '../../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../../pdf/objects/walk-dicts.ts';
import { tryDecodeStream } from '../../../pdf/resources/stream-content.ts';
import type { PdfaClaim, Report } from './further-rules.ts';

const MEDIA_TYPE = /^[-\w+.]+\/[-\w+.]+$/;

/** The parts that a file inside may follow; undefined where it may be of any kind. */
function partsInside({ part, conformance }: PdfaClaim): number[] | undefined {
  if (part === 2) return [1, 2];
  return part > 3 && !['E', 'F'].includes(conformance) ? [1, 2, 4] : undefined;
}

/** `readPart` judges a file by itself, and gives the part that it follows. */
export async function judgeEmbeddedFiles(
  doc: PDFDocument,
  claim: PdfaClaim,
  readPart: (bytes: Uint8Array) => Promise<number | undefined>,
  report: Report,
): Promise<void> {
  const { part } = claim;
  const parts = partsInside(claim);
  const specs: PDFDict[] = [];
  const associated = new Set<PDFDict>();
  let linksOut = false;
  walkDicts(doc, (dict) => {
    if (dictAt(dict, 'EF')) specs.push(dict);
    else if (hasName(dict, 'Type', 'Filespec')) linksOut = true;
    for (const spec of dictsAt(dict, 'AF')) associated.add(spec);
  });
  const streams = new Set(
    specs.flatMap((spec) => {
      const files = dictAt(spec, 'EF');
      return files!.keys().map((key) => files!.lookup(key));
    }),
  );
  for (const stream of streams) {
    if (!(stream instanceof PDFStream)) continue;
    if (parts && !parts.includes((await readPart(tryDecodeStream(doc, stream) ?? new Uint8Array())) ?? 0))
      report('further-entries', `Anlage, die nicht selbst ${parts.map((one) => `PDF/A-${one}`).join(' oder ')} ist`);
    if (part > 2 && !MEDIA_TYPE.test(nameAt(stream.dict, 'Subtype') ?? ''))
      report('further-entries', 'Anlage ohne Angabe ihrer Art');
  }
  if (part < 3) return;
  if (part > 3 && claim.conformance === 'F' && !entryAt(dictAt(doc.catalog, 'Names'), 'EmbeddedFiles'))
    report('further-entries', 'keine Anlagen, obwohl die Stufe F sie ankündigt');
  if (specs.some((spec) => !nameAt(spec, 'AFRelationship'))) report('further-entries', 'Anlage ohne Beziehung');
  // The third part takes each such entry for an attachment, unless it lacks its type.
  if (part === 3 && linksOut) report('further-entries', 'Verweis auf eine andere Datei');
  if (part === 3 && specs.some((spec) => !associated.has(spec)))
    report('further-entries', 'Anlage, die nirgends dazugehört');
}
