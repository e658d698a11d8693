/** Takes along the tags of content that left a page: their alternative and replacement texts repeat it. */

import { PDFDict, type PDFDocument, PDFNumber, type PDFObject, type PDFRef } from '@cantoo/pdf-lib';
import { intersection, shortSide } from '../../../pdf/geometry/crop-rect.ts';
import type { Rect } from '../../../pdf/geometry/rect.ts';
import { resolveObject } from '../../../pdf/object-readers.ts';
import {
  deleteEntries,
  dictAt,
  dictsAt,
  entryAt,
  hasName,
  numberArray,
  numberAt,
  pdfName,
} from '../../../pdf/objects/dict-entries.ts';
import { DEEPEST_TAG, tagKids } from '../../../pdf/objects/tag-tree.ts';
import { eraseObjects } from '../../../protection/sanitising/erase-objects.ts';

type Fate = 'stays' | 'part' | 'gone';

/** What a page or a form lost. */
export interface Loss {
  /** By the numbers under which tags know the content. */
  fates: Map<number, Fate>;
  /** What is still seen of a page. */
  part?: Rect;
  /** What is drawn instead of the form; null when nothing of it is left. */
  form?: PDFRef | null;
}

const [KIDS, PAGE, STREAM] = ['K', 'Pg', 'Stm'].map(pdfName);
/** What repeats all words of a tag. */
const REPEATING = ['ActualText', 'E'];

/** Office programs tag pictures that stand in the line by their place alone. */
function isFigureBeyond(tag: PDFDict, part: Rect | undefined): boolean {
  const layout = [dictAt(tag, 'A'), ...dictsAt(tag, 'A')].find((entry) => entryAt(entry, 'BBox'));
  const box = numberArray(entryAt(layout, 'BBox'), 4) as Rect | undefined;
  return hasName(tag, 'S', 'Figure') && !!part && !!box && shortSide(intersection(box, part)) < 0;
}

/** `losses` are listed by the references of pages and forms. */
export function dropLostTags(doc: PDFDocument, losses: ReadonlyMap<PDFObject | undefined, Loss>): void {
  const gone: PDFDict[] = [];
  const seen = new Set<PDFDict>();

  function fateOfContent(id: number, reference: PDFDict | undefined, page: PDFObject | undefined): Fate {
    const stream = reference?.get(STREAM);
    const loss = losses.get(stream ?? page);
    if (stream && loss?.form) reference?.set(STREAM, loss.form);
    return loss?.form === null ? 'gone' : (loss?.fates.get(id) ?? 'stays');
  }

  function follow(entry: PDFObject, pageAbove: PDFObject | undefined, depth: number): Fate {
    const tag = resolveObject(doc, entry);
    if (tag instanceof PDFNumber) return fateOfContent(tag.asNumber(), undefined, pageAbove);
    if (!(tag instanceof PDFDict) || seen.has(tag) || depth > DEEPEST_TAG) return 'stays';
    seen.add(tag);
    const page = tag.get(PAGE) ?? pageAbove;
    const id = numberAt(tag, 'MCID');
    if (id !== undefined) return fateOfContent(id, tag, page);
    const kids = tagKids(doc, tag);
    const fates = kids.map((kid) => follow(kid, page, depth + 1));
    const kept = kids.filter((_, index) => fates[index] !== 'gone');
    const isGone = kids.length > 0 ? kept.length === 0 : isFigureBeyond(tag, losses.get(page)?.part);
    if (isGone && depth > 0) {
      gone.push(tag);
      return 'gone';
    }
    if (fates.every((fate) => fate === 'stays')) return 'stays';
    if (kept.length < kids.length) tag.set(KIDS, doc.context.obj(kept));
    deleteEntries(tag, ...REPEATING);
    return 'part';
  }

  const root = dictAt(doc.catalog, 'StructTreeRoot');
  if (root) follow(root, undefined, 0);
  eraseObjects(doc, gone);
}
