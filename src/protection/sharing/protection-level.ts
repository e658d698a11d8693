/** A document's protection level, kept in its information under "Schutzstufe". */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { resolveDict } from '../../pdf/object-readers.ts';
import { deleteEntries, entryAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText, pdfText } from '../../pdf/pdf-strings.ts';
import { type LevelId, levelLabel, PROTECTION_LEVELS } from './sharing-policy.ts';

const KEY = 'Schutzstufe';

const infoOf = (doc: PDFDocument) => resolveDict(doc, doc.context.trailerInfo.Info);

/** By its label or its id, in any case. */
function levelNamed(text: unknown): LevelId | undefined {
  const name = typeof text === 'string' && text.trim().toLowerCase();
  return PROTECTION_LEVELS.find(({ id, label }) => name === id || name === label.toLowerCase())?.id;
}

export function readProtectionLevel(doc: PDFDocument): LevelId | undefined {
  return levelNamed(decodePdfText(entryAt(infoOf(doc), KEY)));
}

/** Without a level the document has none of its own. */
export function writeProtectionLevel(doc: PDFDocument, level: LevelId | undefined): void {
  // Also makes the information dictionary where there is none.
  doc.setModificationDate(new Date());
  if (level) infoOf(doc)?.set(pdfName(KEY), pdfText(levelLabel(level)));
  else deleteEntries(infoOf(doc), KEY);
}

export async function readViewerProtectionLevel(proxy: PDFDocumentProxy): Promise<LevelId | undefined> {
  const metadata = await proxy.getMetadata().catch(() => undefined);
  const custom = (metadata?.info as { Custom?: Map<string, unknown> } | undefined)?.Custom;
  return levelNamed(custom?.get(KEY));
}
