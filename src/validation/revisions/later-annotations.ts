/**
 * Judges what came onto the pages after a signature. Some of it makes the signed text read differently: a white box with
 * another price on it, or zeros behind the price. Some may well be meant so, and is noted for people to judge.
 */

import { PDFDict, type PDFDocument, type PDFPage, PDFRawStream, PDFRef } from '@cantoo/pdf-lib';
import { hasFlag } from '../../forms/fields/form-fields.ts';
import { ANNOT_FLAGS, annotFlags, appearanceStreamOf } from '../../pdf/annotations/annotation-look.ts';
import { isScanWithoutText } from '../../pdf/content/stamped-scans.ts';
import { boundingRect, cornersOf, growRect, normalizeRect, type Rect } from '../../pdf/geometry/rect.ts';
import { resolveItems } from '../../pdf/object-readers.ts';
import { dictAt, entryAt, itemsOf, nameAt, numberArray, pdfName } from '../../pdf/objects/dict-entries.ts';
import { annotationGlyphs, type PlacedGlyph } from './annotation-glyphs.ts';
import { drawnBoxes } from './annotation-shapes.ts';
import type { ScanCover } from './covered-scans.ts';
import { areasOfLook, coveredAreas } from './covering-annotations.ts';
import { type IsLater, laterLooks } from './drawn-later.ts';
import { drawsDigits, extendsNumber, numberBeside, replacesDigit } from './extended-numbers.ts';
import { signatureOf, signerNames, statementIn } from './signature-pictures.ts';
import { isHint, isSigningLabel } from './signed-entries.ts';
import {
  hiddenGlyphs,
  readWords,
  SMALLEST_COVER,
  signedGlyphs,
  type Word,
  withoutBlankLines,
  wordsOf,
} from './signed-letters.ts';
import { STATEMENTS } from './statements.ts';
import { turnsSentence } from './turned-sentences.ts';

export interface FormerField {
  hidText: boolean;
  isRefilled: boolean;
  /** What a text or a choice said then and says now. */
  signedText: string;
  text: string;
}

export interface SignedState {
  /** The object came or changed after the signature. */
  isLater: IsLater;
  /** A comment may have lain in the signed file without being on this page. */
  wasOn(page: PDFRef, annotation: PDFRef): boolean;
  /** What it was then, if it was a field on a page. */
  formerField(ref: PDFRef): FormerField | undefined;
}

/** What came later and changes how the document reads, in the words of the page. */
export interface LaterNote {
  /**
   * An entry right before or behind a signed number or in place of one, a text of its own, a line through signed text, a
   * picture or drawing, or what the picture of a signature says beside who signed, if that could be read.
   */
  kind: 'before' | 'behind' | 'instead' | 'written' | 'struck' | 'drawn' | 'pictured' | 'unread';
  /** Empty for a drawing and what couldn't be read. */
  text: string;
  /** What was signed there. */
  signedText?: string;
  pageNumber: number;
  /** People take it for what was signed. */
  misleads?: boolean;
}

/** On the screen or on paper. */
function mayBeSeen(annotation: PDFDict): boolean {
  const flags = annotFlags(annotation);
  const { hidden, noView, print, toggleNoView } = ANNOT_FLAGS;
  return (flags & hidden) === 0 && ((flags & noView) === 0 || (flags & (print | toggleNoView)) !== 0);
}

/** Of a date that is to be written on, such as "__.__.20__". */
const OPEN_YEAR = /^\D*(19|20)\D*$/;
/** So many words are a sentence, and no label or hint. */
const SENTENCE = 4;

/** Filled in, a field may hide dots and hints beneath it. A price or a "nicht" there was put under it to be replaced. */
function entryHidesText(doc: PDFDocument, widget: PDFDict, telling: readonly PlacedGlyph[]): boolean {
  const rect = numberArray(entryAt(widget, 'Rect'), 4);
  const look = appearanceStreamOf(doc, widget)?.stream;
  const hasGround = itemsOf(entryAt(dictAt(widget, 'MK'), 'BG')).length > 0;
  const letters = annotationGlyphs(doc, widget, 'Widget');
  const hidden = new Set(
    hiddenGlyphs(telling, [
      ...(rect && hasGround ? [normalizeRect(rect)] : []),
      ...(look instanceof PDFRawStream ? areasOfLook(doc, widget, look, letters) : []),
    ]),
  );
  if (hidden.size === 0) return false;
  const text = [...hidden].map((glyph) => glyph.text).join('');
  if (/[1-9]/.test(text)) return !OPEN_YEAR.test(text);
  const words = wordsOf(telling).filter(({ glyphs }) => glyphs.some((glyph) => hidden.has(glyph)));
  if (isHint(readWords(words))) return false;
  // Signatures are drawn across the names and labels of their line.
  const isSignature = nameAt(widget, 'FT') === 'Sig';
  const isInSentence = (first: Word, last: Word) =>
    isSignature ? first.isLed && last.isFollowed : first.isLed || last.isFollowed;
  const isSentence = words.length >= SENTENCE && (!isSignature || /[.;!]$/.test(readWords(words)));
  return isSentence || isInSentence(words[0], words.at(-1)!);
}

/** In points: a line that is drawn by hand, and how far from a word's middle it still strikes it out. */
const FLATTEST = 4;
const AROUND_LINE = 2;

function struckText({ annotation, subtype }: Drawn, boxes: readonly Rect[], telling: readonly PlacedGlyph[]): string {
  const ends = numberArray(entryAt(annotation, 'L'), 4);
  const lines = [...boxes, ...(subtype === 'Line' && ends ? [normalizeRect(ends)] : [])]
    .filter(([x1, y1, x2, y2]) => y2 - y1 <= FLATTEST && x2 - x1 > FLATTEST)
    .map((line) => growRect(line, AROUND_LINE));
  if (subtype !== 'StrikeOut') return readWords(wordsOf(hiddenGlyphs(telling, lines)));
  const quads = itemsOf(entryAt(annotation, 'QuadPoints')).length;
  const numbers = numberArray(entryAt(annotation, 'QuadPoints'), quads) ?? [];
  const areas = numbers.flatMap((_, at): Rect[] => {
    const corners = [0, 2, 4, 6].map((next): [number, number] => [numbers[at + next], numbers[at + next + 1]]);
    return at % 8 === 0 && at + 8 <= quads ? [boundingRect(corners)] : [];
  });
  return readWords(wordsOf(hiddenGlyphs(telling, areas)));
}

const STRIKING = ['StrikeOut', 'Line', 'PolyLine', 'Ink', 'Stamp'];

interface Drawn {
  annotation: PDFDict;
  subtype: string;
  letters: PlacedGlyph[];
}

/** New fields can't be anything else. */
const isSignature = ({ annotation, subtype }: Drawn) => subtype === 'Widget' && !!entryAt(annotation, 'V');

/** The picture of a signature may lie on the names and labels of its line. */
function hidesSignedText(drawn: Drawn, areas: readonly Rect[], telling: readonly PlacedGlyph[]): boolean {
  const hidden = new Set(hiddenGlyphs(telling, areas));
  if (hidden.size === 0 || !isSignature(drawn)) return hidden.size > 0;
  const words = wordsOf(telling).filter(({ glyphs }) => glyphs.some((glyph) => hidden.has(glyph)));
  return !isSigningLabel(readWords(words), signerNames(drawn.annotation));
}

function notesOn(
  doc: PDFDocument,
  pageNumber: number,
  signed: readonly PlacedGlyph[],
  entries: readonly (Drawn & FormerField)[],
  added: readonly Drawn[],
): LaterNote[] {
  const refilled = entries.flatMap(({ letters, signedText, text }): LaterNote[] => {
    // A form may change its sums and proposals itself.
    if (/[1-9]/.test(signedText) && signedText !== text) return [{ kind: 'instead', text, signedText, pageNumber }];
    const found = numberBeside(signed, letters) ?? turnsSentence(signed, letters);
    return found ? [{ ...found, pageNumber }] : [];
  });
  const telling = withoutBlankLines(signed);
  const others = added.flatMap((drawn): LaterNote[] => {
    const { annotation, subtype, letters } = drawn;
    // A signature is told by its card.
    if (isSignature(drawn)) return [];
    const boxes = drawnBoxes(doc, annotation);
    const written = readWords(wordsOf(letters));
    const struck = STRIKING.includes(subtype) ? struckText(drawn, boxes, telling) : '';
    const isDrawing = !written && !struck && boxes.length > 0 && STATEMENTS.includes(subtype);
    return [
      ...(written ? [{ kind: 'written' as const, text: written, pageNumber }] : []),
      ...(struck ? [{ kind: 'struck' as const, text: struck, pageNumber }] : []),
      ...(isDrawing ? [{ kind: 'drawn' as const, text: '', pageNumber }] : []),
    ];
  });
  return [...refilled, ...others];
}

/** A signature whose pixels or outlines may say something, or hide it. */
export interface PicturedSignature {
  pageNumber: number;
  widget: PDFDict;
  /** Those that are text. */
  letters: readonly PlacedGlyph[];
  /** On a scan whose text nobody has recognised: what it paints over. */
  hidden: readonly Rect[];
}

/** In points: the bar beside the text of a stamp is narrower, and no letter is smaller. */
const LEAST_PICTURE = 5;

function showsPicture(doc: PDFDocument, annotation: PDFDict): boolean {
  const boxes = drawnBoxes(doc, annotation);
  if (boxes.length === 0) return false;
  const [x1, y1, x2, y2] = boundingRect(boxes.flatMap((box) => cornersOf(box)));
  return Math.min(x2 - x1, y2 - y1) >= LEAST_PICTURE;
}

interface Judgement {
  misleads: boolean;
  notes: LaterNote[];
  /** What lies on scans whose text nobody has recognised. */
  scanCovers: ScanCover[];
  pictured: PicturedSignature[];
}

function judgePage(
  doc: PDFDocument,
  page: PDFPage,
  { isLater, wasOn, formerField }: SignedState,
  at: number,
): Judgement {
  const unchanged: PDFDict[] = [];
  const entries: (Drawn & FormerField)[] = [];
  const added: Drawn[] = [];
  for (const item of resolveItems(doc, page.node.get(pdfName('Annots')))) {
    const annotation = doc.context.lookup(item);
    if (!(item instanceof PDFRef && annotation instanceof PDFDict && mayBeSeen(annotation))) continue;
    const isNew = !wasOn(page.ref, item);
    const looks = laterLooks(doc, item, annotation, isNew ? () => true : isLater);
    const former = looks.length > 0 && !isNew ? formerField(item) : undefined;
    const subtype = nameAt(annotation, 'Subtype') ?? '';
    if (looks.length === 0) unchanged.push(annotation);
    for (const look of looks) {
      const drawn = { annotation: look, subtype, letters: annotationGlyphs(doc, look, subtype) };
      if (former) entries.push({ ...drawn, ...former });
      else added.push(drawn);
    }
  }
  if (entries.length + added.length === 0) return { misleads: false, notes: [], scanCovers: [], pictured: [] };
  const signed = signedGlyphs(doc, page, unchanged);
  const telling = withoutBlankLines(signed);
  const covers = added.map((drawn) => {
    const { annotation, letters } = drawn;
    return { drawn, areas: coveredAreas(doc, page, annotation, letters, SMALLEST_COVER) };
  });
  const hidesText =
    entries.some(
      ({ annotation, letters, hidText }) =>
        !hidText && (entryHidesText(doc, annotation, telling) || replacesDigit(signed, letters)),
    ) ||
    covers.some(({ drawn, areas }) => hidesSignedText(drawn, areas, telling)) ||
    added.some(
      ({ annotation, letters }) =>
        replacesDigit(signed, letters) ||
        extendsNumber(signed, letters) ||
        drawsDigits(signed, drawnBoxes(doc, annotation)),
    );
  const refilled = entries.filter(({ isRefilled }) => isRefilled);
  const pictures = entries.flatMap(({ annotation, letters }): LaterNote[] => {
    const isPicture =
      hasFlag(annotation, 'pushButton') && letters.length === 0 && drawnBoxes(doc, annotation).length > 0;
    return isPicture ? [{ kind: 'drawn', text: '', pageNumber: at + 1 }] : [];
  });
  // Also those in fields that were prepared for them.
  const signatures = [...added.filter(isSignature), ...entries.filter(({ annotation }) => !!signatureOf(annotation))];
  const statements = signatures.flatMap(({ annotation, letters }): LaterNote[] => {
    const found = statementIn(annotation, letters);
    return found ? [{ kind: 'pictured', text: found.text, misleads: found.readsAsContract, pageNumber: at + 1 }] : [];
  });
  const notes = [...notesOn(doc, at + 1, signed, refilled, added), ...pictures, ...statements];
  const isBare = covers.some(({ areas }) => areas.length > 0) && isScanWithoutText(doc, page);
  return {
    misleads: hidesText || notes.some(({ misleads }) => misleads),
    notes,
    // Signatures may lie on the labels of their line, which must be read first.
    scanCovers: isBare
      ? covers.flatMap(({ drawn, areas }) => (isSignature(drawn) ? [] : [{ pageNumber: at + 1, areas }]))
      : [],
    pictured: signatures.flatMap((drawn) => {
      const { annotation: widget, letters } = drawn;
      const hidden = (isBare && covers.find((cover) => cover.drawn === drawn)?.areas) || [];
      const isPictured = hidden.length > 0 || showsPicture(doc, widget);
      return isPictured ? [{ pageNumber: at + 1, widget, letters, hidden }] : [];
    }),
  };
}

export function judgeLaterAnnotations(doc: PDFDocument, state: SignedState): Judgement {
  const found = doc.getPages().map((page, index) => judgePage(doc, page, state, index));
  return {
    misleads: found.some(({ misleads }) => misleads),
    notes: found.flatMap(({ notes }) => notes),
    scanCovers: found.flatMap(({ scanCovers }) => scanCovers),
    pictured: found.flatMap(({ pictured }) => pictured),
  };
}
