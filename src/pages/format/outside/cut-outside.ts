/** Takes out of pages what was cropped away, for good: readers show it again, and search and exports find it. */

import { type PDFDict, type PDFDocument, type PDFObject, type PDFPage, PDFRawStream } from '@cantoo/pdf-lib';
import { parseContentOps } from '../../../pdf/content/content-ops.ts';
import { readPageContent, spliceContent, writePageContent } from '../../../pdf/content/page-content.ts';
import type { PlacedForm } from '../../../pdf/content/placed-forms.ts';
import { dropUnusedResourcesBreathing, listedResources } from '../../../pdf/content/unused-resources.ts';
import { pageFontResolver } from '../../../pdf/fonts/font-lookup.ts';
import { cropRect } from '../../../pdf/geometry/crop-rect.ts';
import { cmOperator, invertMatrix, type Matrix, transformPoint } from '../../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf, type Rect } from '../../../pdf/geometry/rect.ts';
import { deleteEntries, dictAt, entryAt, numberArray, pdfName } from '../../../pdf/objects/dict-entries.ts';
import { breathe } from '../../../pdf/pause.ts';
import {
  MAX_FORM_DEPTH,
  pageResources,
  resourcesOf,
  tryDecodeStream,
  uniqueResourceName,
} from '../../../pdf/resources/stream-content.ts';
import { isCropped } from '../../../protection/sanitising/cropped-text.ts';
import type { Resample } from '../../compress/compress-document.ts';
import { eraseAnnotationsOutside } from './annotations-outside.ts';
import { headingsOutside } from './bookmarks-outside.ts';
import { contentOutside, isApart } from './content-outside.ts';
import { canCut, cutPictures, type PictureCut, seenArea } from './picture-outside.ts';
import { dropLostTags, type Loss } from './tags-outside.ts';

interface Narrowed {
  content: Uint8Array;
  /** Those of the old content, and what takes the place of forms in it. */
  resources: PDFDict | undefined;
  fates: Loss['fates'];
}

interface Findings {
  losses: Map<PDFObject | undefined, Loss>;
  /** The pictures that are still to be made. */
  cuts: PictureCut[];
  /** Those that stay whole. */
  uncut: Set<PDFObject>;
  /** Photos can be made anew. */
  hasResample: boolean;
}

/** Gives nothing for content that draws nothing beyond the part. */
function narrowContent(
  page: PDFPage,
  content: Uint8Array,
  stored: PDFDict | undefined,
  part: Rect,
  findings: Findings,
  depth = 0,
): Narrowed | undefined {
  const { doc } = page;
  const { losses, cuts, uncut, hasResample } = findings;
  const ops = parseContentOps(content);
  const objects = dictAt(stored, 'XObject')?.clone();

  const narrowForm = ({ entry, form, matrix }: PlacedForm): string | undefined => {
    const box = numberArray(entryAt(form.dict, 'BBox'), 4);
    if (
      box &&
      isApart(
        cornersOf(box).map((corner) => transformPoint(matrix, corner)),
        part,
      )
    ) {
      losses.set(entry, { fates: new Map(), form: null });
      return '';
    }
    const inner = depth < MAX_FORM_DEPTH ? tryDecodeStream(doc, form) : undefined;
    const corners = cornersOf(part).map((corner) => transformPoint(invertMatrix(matrix), corner));
    const narrowed =
      inner && narrowContent(page, inner, resourcesOf(form.dict, stored), boundingRect(corners), findings, depth + 1);
    if (!narrowed || !objects) return undefined;
    const dict = form.dict.clone();
    deleteEntries(dict, 'Filter', 'DecodeParms', 'Length', 'DL', 'PieceInfo', 'Metadata');
    if (narrowed.resources) dict.set(pdfName('Resources'), narrowed.resources);
    const packed = doc.context.flateStream(narrowed.content);
    for (const [key, value] of packed.dict.entries()) dict.set(key, value);
    const ref = doc.context.register(PDFRawStream.of(dict, packed.contents));
    losses.set(entry, { fates: narrowed.fates, form: ref });
    const name = uniqueResourceName(objects, 'Seen');
    objects.set(pdfName(name), ref);
    return name;
  };

  const narrowPicture = (name: string, matrix: Matrix): string | undefined => {
    const entry = objects?.get(pdfName(name));
    const stream = doc.context.lookup(entry);
    const seen = stream instanceof PDFRawStream ? seenArea(stream, matrix, part) : undefined;
    if (!objects || !entry || !(stream instanceof PDFRawStream) || !seen) return undefined;
    if (!canCut(stream, hasResample)) {
      uncut.add(entry);
      return undefined;
    }
    const ref = doc.context.nextRef();
    cuts.push({ ref, entry, stream, ...seen });
    const made = uniqueResourceName(objects, 'Seen');
    objects.set(pdfName(made), ref);
    return `q ${cmOperator(seen.placing)} /${made} Do Q`;
  };

  const drawing = { ops, resources: stored, font: pageFontResolver(doc, page, stored) };
  const { edits, lost } = contentOutside(drawing, part, { narrowForm, narrowPicture });
  if (edits.length === 0) return undefined;
  const resources = stored?.clone();
  if (objects) resources?.set(pdfName('XObject'), objects);
  return {
    content: spliceContent(content, edits),
    resources,
    fates: new Map(lost.map(({ id, isEmpty }) => [id, isEmpty ? 'gone' : 'part'])),
  };
}

export interface CutResult {
  /** The names of the totals in which removed fields counted. */
  totals: string[];
  /** How many pictures still have what was cropped away of them. */
  wholePictures: number;
  /** The titles of bookmarks to headings that are gone. */
  bookmarks: string[];
}

/** Changes the pages that were cropped. Without `resample`, photos stay whole. */
export async function cutOutside(
  doc: PDFDocument,
  chosen: readonly PDFPage[],
  resample?: Resample,
): Promise<CutResult> {
  const pages = chosen.filter(isCropped);
  if (pages.length === 0) return { totals: [], wholePictures: 0, bookmarks: [] };
  const losses = new Map<PDFObject | undefined, Loss>();
  const findings: Findings = { losses, cuts: [], uncut: new Set(), hasResample: !!resample };
  const listed = new Set<PDFObject>();
  for (const page of pages) {
    await breathe();
    const part = cropRect(page);
    for (const resource of listedResources(doc, page)) listed.add(resource);
    const narrowed = narrowContent(page, readPageContent(doc, page), pageResources(page), part, findings);
    losses.set(page.ref, { fates: narrowed?.fates ?? new Map(), part });
    // Small pictures of the page and the notes of layout programs show all of it.
    deleteEntries(page.node, 'Thumb', 'PieceInfo', 'Metadata');
    if (!narrowed) continue;
    writePageContent(doc, page, narrowed.content);
    if (narrowed.resources) page.node.set(pdfName('Resources'), narrowed.resources);
  }
  const wholePictures = findings.uncut.size + (await cutPictures(doc, findings.cuts, resample));
  dropLostTags(doc, losses);
  const totals = eraseAnnotationsOutside(doc, pages);
  await dropUnusedResourcesBreathing(doc, listed);
  return { totals, wholePictures, bookmarks: headingsOutside(doc, pages) };
}
