/** A page's text as its editors need it, read once for each version of the document. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { loadPageSlots, type ShownDocument } from '../../forms/slots/page-slots.ts';
import { findImagePlacements, imageXObjectSizes } from '../../pdf/content/image-placements.ts';
import { type Glyph, pageGlyphs } from '../../pdf/content/page-glyphs.ts';
import { loadPageRuns } from '../../pdf/content/page-runs.ts';
import { readPageScene } from '../../pdf/content/page-scene.ts';
import { findPlacedForms, formCorners } from '../../pdf/content/placed-forms.ts';
import { allStampSpans } from '../../pdf/content/stamp-markers.ts';
import type { TextRun } from '../../pdf/content/text-runs.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { plainFontName } from '../../pdf/fonts/subset-tag.ts';
import { type Box, boundingBox } from '../../pdf/geometry/rect.ts';
import { pageResources } from '../../pdf/resources/stream-content.ts';
import { joinBrokenLines } from '../../pdf/text/broken-lines.ts';
import { withItemStarts } from '../../pdf/text/item-starts.ts';
import { type PageTextItem, pageTextContent } from '../../pdf/text/page-text-items.ts';
import type { Rulings } from '../../pdf/text/tables/rulings.ts';
import { groupTextLines, type TextLine } from '../../pdf/text/text-lines.ts';
import { isDrawnBy, loadOwnTexts, type PlacedOwnText, runsInSpan } from '../own-text/own-text-hits.ts';
import { splitAtBorders, splitAtClips, splitAtColumns, splitAtMarkers } from './cell-texts.ts';
import { hiddenLayers, hiddenTexts } from './shown-layers.ts';
import { withWholeWords } from './spaced-letters.ts';

export interface PageTextLines {
  /** Without the program's own texts. Its watermarks and footers come last: a pointer means the text beneath them. */
  lines: TextLine[];
  /** What the lines' item numbers count. Those of own texts and hidden layers are blank. */
  items: PageTextItem[];
  /** The number of the item behind each text element of the page's text layer. */
  elements: number[];
  /** Borders between which a paragraph stays; none when they weren't found. */
  barriers?: Rulings;
  ownTexts: PlacedOwnText[];
}

/** By page and the layers that are switched off. */
const pagesOfDocument = new WeakMap<PDFDocumentProxy, Map<string, Promise<PageTextLines>>>();

export async function loadPageTextLines(document: ShownDocument, page: number): Promise<PageTextLines> {
  const layers = await hiddenLayers(document.proxy);
  const pages = pagesOfDocument.get(document.proxy) ?? new Map<string, Promise<PageTextLines>>();
  pagesOfDocument.set(document.proxy, pages);
  const key = [page, ...layers].join();
  const known = pages.get(key) ?? readPageTextLines(document, page, layers);
  pages.set(key, known);
  return known;
}

/** Where the page draws objects: bullets of slides and pictures in front of lines are some. */
async function objectBoxes({ bytes, password }: ShownDocument, pageIndex: number): Promise<Box[]> {
  const { ops } = await loadPageRuns(bytes, pageIndex, password);
  const page = (await pdfDocumentCache(bytes, password)).getPage(pageIndex);
  const pictures = findImagePlacements(ops, imageXObjectSizes(page)).map(({ corners }) => corners);
  return [...pictures, ...findPlacedForms(pageResources(page), ops).map(formCorners)].map(boundingBox);
}

async function readPageTextLines(
  document: ShownDocument,
  page: number,
  layers: readonly string[],
): Promise<PageTextLines> {
  const [content, barriers, ownTexts, pageRuns, objects] = await Promise.all([
    document.proxy.getPage(page).then(pageTextContent),
    loadPageSlots(document, page).then(
      ({ rules }) => rules,
      () => undefined,
    ),
    loadOwnTexts(document, page).catch(() => []),
    loadPageRuns(document.bytes, page - 1, document.password).catch(() => undefined),
    objectBoxes(document, page - 1).catch(() => []),
  ]);
  const stamped = pageRuns ? allStampSpans(pageRuns.ops).flatMap((span) => runsInSpan(pageRuns, span)) : [];
  const ownRuns = ownTexts.flatMap(({ runs }) => runs);
  const blanked = (item: PageTextItem) => ({ ...item, str: '' });
  const scene = readPageScene(pageRuns?.ops ?? []);
  const isHidden =
    pageRuns && layers.length > 0
      ? hiddenTexts(
          (await pdfDocumentCache(document.bytes, document.password)).getPage(page - 1),
          pageRuns,
          scene,
          layers,
        )
      : () => false;
  const items = content.items.map((item) => (isDrawnBy(ownRuns, item) || isHidden(item) ? blanked(item) : item));
  const [body, stamps] = [false, true].map((isStamp) =>
    items.map((item) => (isDrawnBy(stamped, item) === isStamp ? item : blanked(item))),
  );
  const elements = content.items.flatMap(({ str }, index) => (str ? [index] : []));
  let glyphs: Glyph[] | undefined;
  const readGlyphs = () => {
    glyphs ??= pageRuns ? pageGlyphs(pageRuns) : [];
    return glyphs;
  };
  const lines = withWholeWords(joinBrokenLines(groupTextLines(body, barriers), barriers), readGlyphs, items);
  const clips = new Map([...scene.settings].flatMap(([index, { clip }]) => (clip ? [[index, clip]] : [])));
  const cells = splitAtBorders(
    splitAtClips(splitAtColumns(lines, items, readGlyphs), clips, readGlyphs),
    barriers,
    readGlyphs,
  );
  const drawn = scene.shapes
    .filter(({ filled, isBlank }) => filled && !isBlank)
    .map(({ points }) => boundingBox(points));
  const starts = withItemStarts(splitAtMarkers(cells, readGlyphs), [...drawn, ...objects]);
  const named = withTypefaces(starts, items, pageRuns?.runs ?? []);
  return {
    lines: [...named, ...groupTextLines(stamps)],
    items,
    elements,
    barriers,
    ownTexts,
  };
}

/** The engine has names of its own for fonts; the run that begins where one of their texts does knows the file's. */
function withTypefaces(
  lines: readonly TextLine[],
  items: readonly PageTextItem[],
  runs: readonly TextRun[],
): TextLine[] {
  const names = new Map<string, string>();
  for (const { fontName, transform, str } of items) {
    if (names.has(fontName) || !str.trim()) continue;
    const run = runs.find(({ origin: [x, y] }) => Math.hypot(x - transform[4], y - transform[5]) < 0.5);
    if (run?.info?.baseFont) names.set(fontName, plainFontName(run.info.baseFont));
  }
  return lines.map((line) => ({
    ...line,
    typefaces: (line.fonts ?? [line.fontName]).map((font) => names.get(font) ?? ''),
  }));
}
