/** Files inside the file: the second part takes only archive files, the third any that say what they are. */

import { type PDFDict, type PDFDocument, PDFStream } from '@cantoo/pdf-lib';
import { dictAt, dictsAt, entryAt, nameAt } from '../../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../../pdf/objects/walk-dicts.ts';
import { tryDecodeStream } from '../../../pdf/resources/stream-content.ts';
import type { Report } from './further-rules.ts';

const MEDIA_TYPE = /^[-\w+.]+\/[-\w+.]+$/;

/** `isArchive` judges a file by itself. */
export async function judgeEmbeddedFiles(
  doc: PDFDocument,
  part: number,
  isArchive: (bytes: Uint8Array) => Promise<boolean>,
  report: Report,
): Promise<void> {
  const specs: PDFDict[] = [];
  const associated = new Set<PDFDict>();
  walkDicts(doc, (dict) => {
    if (dictAt(dict, 'EF')) specs.push(dict);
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
    if (part === 2 && !(await isArchive(tryDecodeStream(doc, stream) ?? new Uint8Array())))
      report('further-entries', 'Anlage, die nicht selbst PDF/A-1 oder PDF/A-2 ist');
    if (part === 3 && !MEDIA_TYPE.test(nameAt(stream.dict, 'Subtype') ?? ''))
      report('further-entries', 'Anlage ohne Angabe ihrer Art');
  }
  if (part !== 3) return;
  if (specs.some((spec) => !entryAt(spec, 'AFRelationship'))) report('further-entries', 'Anlage ohne Beziehung');
  if (specs.some((spec) => !associated.has(spec))) report('further-entries', 'Anlage, die nirgends dazugehört');
}
