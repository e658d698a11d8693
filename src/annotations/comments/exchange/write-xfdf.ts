/** Writes comments as XFDF for other programs. Names and exact geometry come from the dictionaries: the engine drops both. */

import { type PDFDict, type PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import { escapeXml, escapeXmlText, parseXml } from '../../../formats/xml.ts';
import { commentWords } from '../../../pdf/annotations/comment-words.ts';
import { formatPdfNumber } from '../../../pdf/content/content-write.ts';
import { rgbToHex } from '../../../pdf/geometry/colors.ts';
import type { Point } from '../../../pdf/geometry/matrix.ts';
import { entryAt, hasName, nameAt, pdfName } from '../../../pdf/objects/dict-entries.ts';
import { parsePdfDate, pdfDate } from '../../../pdf/pdf-strings.ts';
import {
  borderWidthOf,
  colorAt,
  numbersOf,
  opacityOf,
  pointsOf,
  textOf,
} from '../../appearances/annotation-entries.ts';
import { defaultAppearance, freeTextStyle } from '../../appearances/free-text.ts';
import { inkPathsOf } from '../../appearances/text-markup.ts';
import { type NamedAnnotation, namedAnnotations } from '../../builders/annotation-names.ts';
import { annotationId } from '../../builders/find-annotation.ts';
import { SUGGESTION_ANCHORS } from '../../review/suggestions.ts';
import { type CommentItem, inThreadOrder } from '../comment-item.ts';
import type { PageLook } from './match-pages.ts';
import { lookAttributes } from './xfdf-look.ts';
import { measureElement } from './xfdf-measure.ts';
import { pageMarksElement } from './xfdf-pages.ts';

/** By comment id. Those that have no object number are told apart by their order on the page. */
function findStored(doc: PDFDocument, comments: readonly CommentItem[]): Map<string, NamedAnnotation> {
  const stored = new Map<string, NamedAnnotation>();
  const direct = new Map<number, NamedAnnotation[]>();
  for (const page of new Set(comments.map((comment) => comment.page))) {
    const named = namedAnnotations(doc, page - 1);
    for (const annot of named) if (annot.ref) stored.set(annotationId(annot.ref), annot);
    direct.set(
      page,
      named.filter(({ ref }) => !ref),
    );
  }
  for (const { id, page, subtype } of comments) {
    const left = stored.has(id) ? [] : direct.get(page)!;
    const index = left.findIndex(({ dict }) => nameAt(dict, 'Subtype') === subtype);
    if (index >= 0) stored.set(id, left.splice(index, 1)[0]);
  }
  return stored;
}

const numberList = (numbers: readonly number[]) => numbers.map((value) => value.toFixed(2)).join(',');
const pointList = (points: readonly Point[]) => points.map(numberList).join(';');
const element = (name: string, content: string) => (content ? `<${name}>${content}</${name}>` : '');

/** By which other programs know an answer for what a reviewer decided. */
export const STATE_ENTRIES = ['State', 'StateModel'] as const;

const LINED: readonly CommentItem['subtype'][] = ['Square', 'Circle', 'Line', 'Ink', 'Polygon', 'PolyLine', 'FreeText'];

/** What a drawing, a polygon or a text box can't be shown without. */
function shapeElements(subtype: CommentItem['subtype'], dict: PDFDict): string {
  if (subtype === 'Ink')
    return element(
      'inklist',
      inkPathsOf(dict)
        .map((path) => element('gesture', pointList(path)))
        .join(''),
    );
  if (subtype !== 'FreeText') return element('vertices', pointList(pointsOf(numbersOf(dict, 'Vertices'))));
  const { color, size } = freeTextStyle(dict);
  const stored = textOf(dict, 'DA');
  const appearance = /\sTf\b/.test(stored) ? stored : defaultAppearance(color, size);
  return (
    element('defaultappearance', escapeXmlText(appearance)) + element('defaultstyle', escapeXmlText(textOf(dict, 'DS')))
  );
}

/** Only what differs from what readers take anyway. */
function strokeAttributes(subtype: CommentItem['subtype'], dict: PDFDict): Record<string, string | undefined> {
  // Text boxes have a frame only where they name its width.
  const usual = subtype === 'FreeText' ? 0 : 1;
  const width = LINED.includes(subtype) ? borderWidthOf(dict, usual) : usual;
  return {
    width: width === usual ? undefined : formatPdfNumber(width),
    opacity: opacityOf(dict) < 1 ? formatPdfNumber(opacityOf(dict)) : undefined,
  };
}

/** The engine gives members of a group what its leader says. */
function ownWords(dict: PDFDict): Pick<CommentItem, 'author' | 'contents' | 'color' | 'date'> {
  const color = colorAt(dict, 'C');
  return {
    author: textOf(dict, 'T'),
    contents: commentWords(dict),
    color: color ? rgbToHex(color) : null,
    date: parsePdfDate(textOf(dict, 'M')) ?? null,
  };
}

/** As markup of its own; what isn't well-formed would break the file. */
function richTextElement(dict: PDFDict): string {
  const body = parseXml(textOf(dict, 'RC'));
  return element('contents-richtext', body ? new XMLSerializer().serializeToString(body) : '');
}

function commentElement(comment: CommentItem, stored: Map<string, NamedAnnotation>): string {
  const { id, page, subtype, rect, inReplyTo, quadPoints } = comment;
  const { dict, name = id } = stored.get(id) ?? {};
  const line = dict ? numbersOf(dict, 'L') : (comment.lineCoordinates ?? []);
  const grouped = dict && hasName(dict, 'RT', 'Group') ? dict.get(pdfName('IRT')) : undefined;
  const leader = grouped instanceof PDFRef ? annotationId(grouped) : undefined;
  const { author, contents, color, date } = dict && leader ? ownWords(dict) : comment;
  const quads = dict ? numbersOf(dict, 'QuadPoints') : (quadPoints ?? []);
  const attributes = {
    page: String(page - 1),
    rect: numberList(rect),
    name,
    date: date ? pdfDate(date).asString() : '',
    title: author || undefined,
    color: color?.toUpperCase(),
    inreplyto: stored.get(inReplyTo ?? leader ?? '')?.name,
    replyType: leader && 'group',
    coords: numberList(quads) || undefined,
    start: numberList(line.slice(0, 2)) || undefined,
    end: numberList(line.slice(2, 4)) || undefined,
    ...(dict && { ...strokeAttributes(subtype, dict), ...lookAttributes(dict) }),
    ...(dict && Object.fromEntries(STATE_ENTRIES.map((key) => [key.toLowerCase(), textOf(dict, key) || undefined]))),
    // Other programs leave these out, and show an ordinary comment.
    ...(dict && Object.fromEntries(SUGGESTION_ANCHORS.map((key) => [key, entryAt(dict, key) && textOf(dict, key)]))),
  };
  const written = Object.entries(attributes).map(([key, value]) =>
    value === undefined ? '' : ` ${key}="${escapeXmlText(value).replaceAll('\n', '&#10;')}"`,
  );
  const tag = subtype.toLowerCase();
  const further = dict ? richTextElement(dict) + shapeElements(subtype, dict) + measureElement(dict) : '';
  return `    <${tag}${written.join('')}>${element('contents', escapeXmlText(contents))}${further}</${tag}>`;
}

/** Their elements are written without what they carry. */
const CARRIED: Partial<Record<CommentItem['subtype'], string>> = {
  Stamp: 'das Aussehen der Stempel',
  FileAttachment: 'angehängte Dateien',
  Sound: 'Tonaufnahmen',
};

/** What of the comments stays in the document alone. */
export function notInXfdf(threads: readonly CommentItem[]): string[] {
  return [...new Set(inThreadOrder(threads).flatMap(({ subtype }) => CARRIED[subtype] ?? []))];
}

/** `doc` is the document that the threads were listed from, and `looks` those of its pages. */
export function writeCommentsXfdf(
  threads: readonly CommentItem[],
  fileName: string,
  doc: PDFDocument,
  looks: readonly PageLook[] = [],
): string {
  const comments = inThreadOrder(threads);
  const stored = findStored(doc, comments);
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<xfdf xmlns="http://ns.adobe.com/xfdf/" xml:space="preserve">',
    '  <annots>',
    ...comments.map((comment) => commentElement(comment, stored)),
    '  </annots>',
    ...pageMarksElement(looks),
    `  <f href="${escapeXml(fileName)}"/>`,
    '</xfdf>',
    '',
  ].join('\n');
}
