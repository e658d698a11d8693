/** Recognised words as invisible text on their pages, in place of what an earlier recognition wrote, a scanner's too. */

import { type PDFDocument, type PDFObject, type PDFPage, type PDFRef, PDFStream } from '@cantoo/pdf-lib';
import { parseContentOps } from '../pdf/content/content-ops.ts';
import { formatPdfNumber } from '../pdf/content/content-write.ts';
import { preparePageDrawing, readPageContent, spliceContent } from '../pdf/content/page-content.ts';
import { readPageRuns } from '../pdf/content/page-runs.ts';
import { coveredAreas } from '../pdf/content/redacted-point.ts';
import { interpretTextRuns } from '../pdf/content/text-runs.ts';
import { dropUnusedResourcesBreathing } from '../pdf/content/unused-resources.ts';
import { embedAppFont } from '../pdf/fonts/app-font.ts';
import { dictAt, hasName } from '../pdf/objects/dict-entries.ts';
import { breathe } from '../pdf/pause.ts';
import { pageResources, tryDecodeStream } from '../pdf/resources/stream-content.ts';
import { oppositeTurn, type PageTurn, TURN_MATRICES, turnPoint } from '../pdf/text/page-turn.ts';
import { InvisibleFonts } from '../pdf/typesetting/invisible-fonts.ts';
import type { OcrPageResult, OcrWord } from './words/words.ts';

/** By the name of its fonts the layer is known again. */
const FONT_PREFIX = 'OcrF';
const INVISIBLE = 3;
/** Horizontal scaling in per cent. */
const [MIN_STRETCH, MAX_STRETCH] = [10, 500];

const isWritable = ({ text, x0, x1, size }: OcrWord) => text.trim() !== '' && x1 > x0 && size > 0;

/** From the baseline to the middle of its letters, as a share of a word's size. */
const MIDDLE = 0.35;

/** Recognised before they were redacted, or while they were: the black areas hold nothing that may be read. */
function withoutRedacted(page: PDFPage, { words, turn }: OcrPageResult): readonly OcrWord[] {
  const areas = coveredAreas(readPageContent(page.doc, page));
  if (areas.length === 0) return words;
  const isCovered = ({ text, x0, x1, baseline, size }: OcrWord) =>
    Array.from(text).some((_, index, { length }) => {
      const middle = [x0 + ((index + 0.5) / length) * (x1 - x0), baseline + MIDDLE * size] as const;
      const [x, y] = turnPoint(middle, oppositeTurn(turn));
      return areas.some(([x1, y1, x2, y2]) => x > x1 && x < x2 && y > y1 && y < y2);
    });
  return words.filter((word) => !isCovered(word));
}

function layerFonts(page: PDFPage) {
  const entries = dictAt(page.node.Resources(), 'Font')?.entries() ?? [];
  return entries.filter(([name]) => name.decodeText().startsWith(FONT_PREFIX));
}

/** What sets up text or marks it, but paints nothing by itself. */
const PAINTS_NOTHING = /^(?:[qQgGkKn'"]|cm|gs|BT|ET|T[A-Za-z*]|[BE]MC|BDC|rg|RG|cs|CS|scn?|SCN?|re|W\*?)$/;

/** Many programs keep what they recognised in forms of its own, by the names under which the page draws them. */
function hiddenForms(page: PDFPage): Map<string, PDFObject> {
  const entries = dictAt(pageResources(page), 'XObject')?.entries() ?? [];
  const hidden = entries.filter(([, ref]) => {
    const form = page.doc.context.lookup(ref);
    if (!(form instanceof PDFStream) || !hasName(form.dict, 'Subtype', 'Form')) return false;
    const ops = parseContentOps(tryDecodeStream(page.doc, form) ?? new Uint8Array());
    if (!ops.every(({ operator }) => PAINTS_NOTHING.test(operator))) return false;
    const runs = interpretTextRuns(ops, () => null);
    return runs.length > 0 && runs.every(({ renderMode }) => renderMode === INVISIBLE);
  });
  return new Map(hidden.map(([name, ref]) => [name.decodeText(), ref]));
}

/** What a scanner recognised lies in the same place and goes as well. `undefined` when there is nothing hidden. */
function contentWithoutLayer(page: PDFPage, forms: ReadonlyMap<string, PDFObject>): Uint8Array | undefined {
  const { content, ops, runs: all } = readPageRuns(page.doc, page);
  const runs = new Map(all.map((run) => [run.index, run]));
  const edits: { start: number; end: number; text: string }[] = [];
  let block = { start: 0, own: [] as typeof edits, foreign: [] as typeof edits, hasShown: false };
  for (const [index, op] of ops.entries()) {
    const run = runs.get(index);
    if (op.operator === 'BT') block = { start: op.start, own: [], foreign: [], hasShown: false };
    else if (run) {
      const isHidden = run.renderMode === INVISIBLE;
      const isOwn = isHidden && run.font.startsWith(FONT_PREFIX);
      // The next line of text counts from this one.
      const text = op.operator === "'" ? 'T*' : '';
      if (!isHidden) block.hasShown = true;
      else block[isOwn ? 'own' : 'foreign'].push({ start: op.start, end: op.end, text });
    } else if (op.operator === 'ET') {
      const { start, own, foreign, hasShown } = block;
      if (own.length > 0 && foreign.length === 0 && !hasShown) edits.push({ start, end: op.end, text: '' });
      // Other programs may rely on the state that such a block leaves, and text behind a hidden word on its width.
      else edits.push(...(hasShown ? own : [...own, ...foreign].sort((one, other) => one.start - other.start)));
    } else if (op.operator === 'Do' && op.operands[0]?.type === 'name' && forms.has(op.operands[0].value)) {
      edits.push({ start: op.start, end: op.end, text: '' });
    }
  }
  return edits.length > 0 ? spliceContent(content, edits) : undefined;
}

/** Gives the forms that the page no longer draws. */
function addOcrTextLayer(page: PDFPage, words: readonly OcrWord[], turn: PageTurn, fonts: InvisibleFonts): PDFObject[] {
  const forms = hiddenForms(page);
  preparePageDrawing(page.doc, page, contentWithoutLayer(page, forms));
  // Pages often share their resources: one entry serves them all.
  const names = new Map(layerFonts(page).map(([name, ref]) => [ref, name]));
  const nameOf = (ref: PDFRef) => {
    if (!names.has(ref)) names.set(ref, page.node.newFontDictionary(FONT_PREFIX, ref));
    return names.get(ref);
  };
  const blank = fonts.encode(' ');
  const shown = words.map(({ text, x0, x1, baseline, size }) => {
    const { name, codes, width } = fonts.encode(text.trim());
    const stretch = Math.min(MAX_STRETCH, Math.max(MIN_STRETCH, (100 * (x1 - x0)) / (width * size || 1)));
    const font = (which: typeof name) => `${nameOf(fonts.ref(which))} ${formatPdfNumber(size)} Tf `;
    const place = `${formatPdfNumber(stretch)} Tz 1 0 0 1 ${formatPdfNumber(x0)} ${formatPdfNumber(baseline)} Tm`;
    return `${font(name)}${place} <${codes}> Tj 100 Tz ${name === blank.name ? '' : font(blank.name)}<${blank.codes}> Tj`;
  });
  const upright = turn ? [`${TURN_MATRICES[oppositeTurn(turn)].join(' ')} cm`] : [];
  const layer = ['q', ...upright, 'BT', `${INVISIBLE} Tr`, ...shown, 'ET', 'Q', ''].join('\n');
  const { context } = page.doc;
  page.node.addContentStream(context.register(context.flateStream(`\n${layer}`)));
  return [...forms.values()];
}

/** Gives the words written, and on how many pages. Pages that are gone, or have no usable word, stay untouched. */
export async function addOcrTextLayers(
  doc: PDFDocument,
  results: readonly OcrPageResult[],
): Promise<{ words: number; pages: number }> {
  const pages = doc.getPages();
  const byObjectNumber = new Map(pages.map((page) => [page.ref.objectNumber, page]));
  const earlier = new Set<PDFObject>(pages.flatMap((page) => layerFonts(page).map(([, ref]) => ref)));
  const written = { words: 0, pages: 0 };
  let fonts: InvisibleFonts | undefined;
  for (const result of results) {
    const page = result.objectNumber === undefined ? pages[result.page - 1] : byObjectNumber.get(result.objectNumber);
    if (!page) continue;
    const words = withoutRedacted(page, result).filter(isWritable);
    if (words.length === 0) continue;
    fonts ??= new InvisibleFonts(doc, await embedAppFont(doc));
    for (const form of addOcrTextLayer(page, words, result.turn, fonts)) earlier.add(form);
    written.words += words.length;
    written.pages++;
    await breathe();
  }
  if (fonts && earlier.size > 0) await dropUnusedResourcesBreathing(doc, earlier);
  return written;
}
