/** What the picture of an annotation says, such as that of a stamp or a signature: nothing else in the file need repeat it. */

import { type PDFDict, type PDFDocument, type PDFPage, PDFStream } from '@cantoo/pdf-lib';
import { parseContentOps } from '../content/content-ops.ts';
import { readPageContent } from '../content/page-content.ts';
import { type Glyph, glyphOrigin, isBlankGlyph, pageGlyphs } from '../content/page-glyphs.ts';
import { interpretTextRuns } from '../content/text-runs.ts';
import { pageFontResolver } from '../fonts/font-lookup.ts';
import { normalizeRect } from '../geometry/rect.ts';
import { dictAt, entryAt, numberArray } from '../objects/dict-entries.ts';
import { pageResources, resourcesOf, tryDecodeStream } from '../resources/stream-content.ts';

/** As shares of the text size: how far a letter may stand from the one before it in a word, and in a line. */
const IN_WORD = 0.15;
const IN_LINE = 0.3;

/** Whether `next` goes on in the same word, only in the same line, or elsewhere. */
function nearness(last: Glyph, next: Glyph): 'word' | 'line' | undefined {
  const { run, width } = last;
  const [[x, y], [nextX, nextY]] = [glyphOrigin(last), glyphOrigin(next)];
  const [dx, dy] = [nextX - x, nextY - y];
  const size = run.userSize || 1;
  const gap = (dx * run.dir[0] + dy * run.dir[1] - width) / size;
  const beside = Math.abs(dy * run.dir[0] - dx * run.dir[1]) / size;
  if (beside > IN_LINE || gap < -IN_LINE) return undefined;
  return gap > IN_WORD ? 'line' : 'word';
}

interface Drawing {
  doc: PDFDocument;
  /** Each form is read once, however often it is drawn. */
  seen: Set<PDFStream>;
}

function glyphsOfContent(doc: PDFDocument, content: Uint8Array, resources: PDFDict | undefined) {
  const ops = parseContentOps(content);
  const runs = interpretTextRuns(ops, pageFontResolver(doc, doc.getPage(0), resources));
  return { ops, glyphs: pageGlyphs({ content, ops, runs }) };
}

function textOfContent(drawing: Drawing, content: Uint8Array, resources: PDFDict | undefined): string {
  const { ops, glyphs } = glyphsOfContent(drawing.doc, content, resources);
  let text = '';
  let last: Glyph | undefined;
  for (const glyph of glyphs) {
    const near = last && nearness(last, glyph);
    if (last && near !== 'word') text += near ? ' ' : '\n';
    text += glyph.text ?? String.fromCharCode(glyph.code);
    last = glyph;
  }
  const inner = ops.flatMap(({ operator, operands: [name] }) => {
    const object = operator === 'Do' && name?.type === 'name' && entryAt(dictAt(resources, 'XObject'), name.value);
    return object instanceof PDFStream ? textOfForm(drawing, object, resources) : [];
  });
  return [text, ...inner].filter((part) => part.trim()).join('\n');
}

function textOfForm(drawing: Drawing, form: PDFStream, resources: PDFDict | undefined): string {
  const content = drawing.seen.has(form) ? undefined : tryDecodeStream(drawing.doc, form);
  drawing.seen.add(form);
  return content ? textOfContent(drawing, content, resourcesOf(form.dict, resources)) : '';
}

/** All that the page's content writes, also beyond its visible edge and on hidden layers. */
export function writtenText(page: PDFPage): string {
  const { doc } = page;
  return textOfContent({ doc, seen: new Set() }, readPageContent(doc, page), pageResources(page));
}

const formFonts = (doc: PDFDocument) => dictAt(dictAt(doc.catalog, 'AcroForm'), 'DR');

/** Whether letters start above the drawing's box or to the right of it, where nobody sees them. */
export function hasTextOutside(doc: PDFDocument, form: PDFStream): boolean {
  const box = numberArray(entryAt(form.dict, 'BBox'), 4);
  const content = tryDecodeStream(doc, form);
  if (!box || !content) return false;
  const [, , right, top] = normalizeRect(box);
  const { glyphs } = glyphsOfContent(doc, content, resourcesOf(form.dict, formFonts(doc)));
  return glyphs.some((glyph) => {
    const [x, y] = glyphOrigin(glyph);
    return !isBlankGlyph(glyph) && (x > right || y > top);
  });
}

/** Of all its states, since a button shows another while it is pressed. */
export function drawnText(doc: PDFDocument, annot: PDFDict): string {
  const fallback = formFonts(doc);
  const looks = dictAt(annot, 'AP');
  const pictures = (looks?.keys() ?? []).flatMap((kind) => {
    const look = looks?.lookup(kind);
    return look instanceof PDFStream ? look : (dictAt(looks, kind.decodeText())?.values() ?? []);
  });
  const drawing = { doc, seen: new Set<PDFStream>() };
  const texts = pictures.map((picture) => {
    const form = doc.context.lookup(picture);
    return form instanceof PDFStream ? textOfForm(drawing, form, fallback) : '';
  });
  return texts.filter(Boolean).join('\n');
}
