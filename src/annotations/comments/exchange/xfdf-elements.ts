/** Makes an annotation of one XFDF element. Kinds that aren't listed here, and elements without their geometry, give none. */

import { PDFDict, type PDFDocument, type PDFRef, PDFString } from '@cantoo/pdf-lib';
import { textsBelow } from '../../../formats/xml.ts';
import { ANNOT_FLAGS } from '../../../pdf/annotations/annotation-look.ts';
import { growRect, normalizeRect } from '../../../pdf/geometry/rect.ts';
import { escapePdfString, pdfText } from '../../../pdf/pdf-strings.ts';
import { type AnnotationEntries, groupsOf, pointsOf, setEntries } from '../../appearances/annotation-entries.ts';
import { BLACK } from '../../appearances/drawing.ts';
import { defaultAppearance, drawFreeText } from '../../appearances/free-text.ts';
import { drawLikeReaders } from '../../appearances/left-to-readers.ts';
import { drawCaret } from '../../appearances/note-and-caret.ts';
import { redrawAnnotation } from '../../appearances/redraw.ts';
import { drawInk } from '../../appearances/text-markup.ts';
import {
  addLineAnnotation,
  addShapeAnnotation,
  addStickyNote,
  addTextMarkupAnnotation,
  type MarkupSubtype,
  NOTE_COLOR,
} from '../../builders/add-annotations.ts';
import { addAnnotation, annotationFields } from '../../builders/annotation-fields.ts';
import { colorOf, contentsOf, parseNumberList, takeLook } from './xfdf-look.ts';
import { takeMeasure } from './xfdf-measure.ts';

/**
 * Keys are element names in small letters. A squiggly line comes in as a plain underline.
 */
const MARKUP_BY_KIND = new Map<string, MarkupSubtype>([
  ['highlight', 'Highlight'],
  ['underline', 'Underline'],
  ['squiggly', 'Underline'],
  ['strikeout', 'StrikeOut'],
]);

const AREAS = ['square', 'circle', 'polygon'];

function styleOf(element: Element) {
  // The default steps in when the attribute is missing or holds no number; a written "0" stays 0.
  const [opacity = 1] = parseNumberList(element.getAttribute('opacity'));
  const [width = 1] = parseNumberList(element.getAttribute('width'));
  // Without a frame, only a filled area can be seen.
  const isFilled = AREAS.includes(element.localName.toLowerCase()) && !!colorOf(element, 'interior-color');
  // Negative widths become 1. A width of 0 stays for a square, circle or polygon that has an
  // interior colour, and becomes 1 for everything else, which would vanish without its line.
  return {
    color: colorOf(element, 'color') ?? NOTE_COLOR,
    author: element.getAttribute('title') ?? '',
    contents: contentsOf(element),
    opacity: Math.max(0, opacity),
    width: width > 0 || (width === 0 && isFilled) ? width : 1,
  };
}

/**
 * An answer is a hidden note at the top left corner of its rectangle, tied to its parent by IRT. A
 * missing rectangle puts it at 0, 0.
 */
export function addReplyElement(doc: PDFDocument, pageIndex: number, element: Element, parent: PDFRef): PDFRef {
  const [left = 0, , , top = 0] = parseNumberList(element.getAttribute('rect'));
  const ref = addStickyNote(doc, pageIndex, [left, top], styleOf(element));
  const annot = doc.context.lookup(ref, PDFDict);
  takeLook(annot, element);
  // Has to come after takeLook, which may write F from the element's own flags: set earlier, the
  // hidden flag could be lost and the answer would show on the page as a note.
  setEntries(annot, { IRT: parent, RT: 'R', F: ANNOT_FLAGS.hidden | ANNOT_FLAGS.print });
  return ref;
}

/** Beside a default appearance the element's colour is the background; without one it is that of the text. */
function freeTextEntries(element: Element): AnnotationEntries {
  const color = colorOf(element, 'color');
  const given = textsBelow(element, 'defaultappearance')[0]?.trim();
  // Here a missing width means 0, no frame, while styleOf takes 1 for the other kinds.
  const [width = 0] = parseNumberList(element.getAttribute('width'));
  const sheet = textsBelow(element, 'defaultstyle')[0]?.trim();
  // Whatever isn't printable ASCII, line breaks included, turns into a space, so the appearance
  // string stays on one line.
  return {
    DA: PDFString.of(escapePdfString(given || defaultAppearance(color ?? BLACK)).replace(/[^\x20-\x7e]/g, ' ')),
    DS: sheet ? pdfText(sheet) : undefined,
    C: given ? color : undefined,
    BS: { W: Math.max(0, width) },
  };
}

/**
 * Markup and lines leave before the rectangle is looked at, since their geometry comes from
 * attributes of their own. An unlisted kind falls through the switch and gives undefined.
 */
async function addByKind(doc: PDFDocument, pageIndex: number, element: Element): Promise<PDFRef | undefined> {
  const kind = element.localName.toLowerCase();
  const style = styleOf(element);
  const numbers = (attribute: string) => parseNumberList(element.getAttribute(attribute));

  const markup = MARKUP_BY_KIND.get(kind);
  if (markup) {
    // Eight numbers, four corners, make one marked stretch.
    const quads = groupsOf(numbers('coords'), 8);
    return quads.length > 0 ? addTextMarkupAnnotation(doc, pageIndex, quads, markup, style) : undefined;
  }
  if (kind === 'line') {
    const [[start], [end]] = [pointsOf(numbers('start')), pointsOf(numbers('end'))];
    return start && end && addLineAnnotation(doc, pageIndex, start, end, style);
  }

  // Words that aren't numbers have been dropped by now, so "1,2,x,4" counts three and is refused.
  if (numbers('rect').length !== 4) return undefined;
  const rect = normalizeRect(numbers('rect'));
  // `extra` is spread last so that its BS replaces the one from the style. A text box without a
  // width relies on that: the style says 1, its own entry 0.
  const add = (subtype: string, extra: AnnotationEntries) =>
    addAnnotation(doc, pageIndex, annotationFields(subtype, rect, style, { BS: { W: style.width }, ...extra }));
  switch (kind) {
    case 'text':
      // Just the corner is handed on; the size of the file's rectangle isn't used.
      return addStickyNote(doc, pageIndex, [rect[0], rect[3]], style);
    case 'caret':
      return addAnnotation(doc, pageIndex, annotationFields('Caret', rect, style), drawCaret);
    case 'square':
    case 'circle':
      // The file's rectangle goes around the line, ours through its middle.
      return addShapeAnnotation(doc, pageIndex, growRect(rect, -style.width / 2), kind, style);
    case 'ink': {
      // One gesture is one path. The check for none stands before `add`, so nothing is left behind
      // in the document.
      const InkList = textsBelow(element, 'gesture').map(parseNumberList);
      if (InkList.length === 0) return undefined;
      const ref = add('Ink', { InkList });
      // Readers draw a stroke as thin as can be that is wider than half its rectangle.
      drawInk(doc, doc.context.lookup(ref, PDFDict));
      return ref;
    }
    case 'polygon':
    case 'polyline': {
      const Vertices = parseNumberList(textsBelow(element, 'vertices')[0]);
      const ref = add(kind === 'polygon' ? 'Polygon' : 'PolyLine', { Vertices });
      // Some readers leave its last side open.
      if (kind === 'polygon') drawLikeReaders(doc, doc.context.lookup(ref, PDFDict));
      return ref;
    }
    case 'freetext': {
      const ref = add('FreeText', freeTextEntries(element));
      // `add` returns a reference, but the look and the drawing need the dictionary behind it.
      const annot = doc.context.lookup(ref, PDFDict);
      // The margins of a callout and its turn decide how much room the text has.
      takeLook(annot, element);
      await drawFreeText(doc, annot, doc.getPage(pageIndex));
      return ref;
    }
  }
}

export async function addCommentElement(
  doc: PDFDocument,
  pageIndex: number,
  element: Element,
): Promise<PDFRef | undefined> {
  // Makes the annotation with its basic look, then adds what the element says beyond that. For a
  // kind that gave no reference, both steps below are skipped.
  const ref = await addByKind(doc, pageIndex, element);
  const annot = ref && doc.context.lookup(ref, PDFDict);
  // Comes before the redrawing, so that what it takes from the element is already in the
  // dictionary by then.
  if (annot) takeMeasure(annot, element);
  // takeLook runs for its entries in any case; its result decides whether the first appearance is
  // replaced.
  if (annot && takeLook(annot, element)) await redrawAnnotation(doc, annot, doc.getPage(pageIndex));
  return ref;
}
