/** What an XFDF element says of a comment beside its place, colour, text and dates: the same entries for both ways. */

import { PDFBool, type PDFDict, PDFName, type PDFObject } from '@cantoo/pdf-lib';
import { childrenNamed, richTextOf } from '../../../formats/xml.ts';
import { ANNOT_FLAGS, annotFlags } from '../../../pdf/annotations/annotation-look.ts';
import { formatPdfNumber } from '../../../pdf/content/content-write.ts';
import { hexToRgb, type Rgb, rgbToHex } from '../../../pdf/geometry/colors.ts';
import {
  dictAt,
  entryAt,
  hasName,
  itemsOf,
  nameAt,
  numberAt,
  pdfName,
  readNumberArray,
} from '../../../pdf/objects/dict-entries.ts';
import { decodePdfText, parsePdfDate, pdfDate, pdfText } from '../../../pdf/pdf-strings.ts';
import { type AnnotationEntries, colorOfParts, numbersOf, setEntries } from '../../appearances/annotation-entries.ts';

/**
 * Spaces, commas and semicolons all part numbers: "10, 20;30" gives 10, 20 and 30. What isn't a
 * finite number is dropped and the rest move up, so callers that need a fixed count must check the
 * length. Null gives an empty list.
 */
export function parseNumberList(text: string | null | undefined): number[] {
  return (text?.match(/[^\s,;]+/g) ?? []).map(Number).filter(Number.isFinite);
}

/** Many programs write only the rich text. */
export function contentsOf(element: Element): string {
  // An empty contents element counts as missing, so the rich text steps in; with neither the
  // result is an empty string.
  const plain = childrenNamed(element, 'contents')[0]?.textContent;
  const [rich] = childrenNamed(element, 'contents-richtext');
  return plain || !rich ? (plain ?? '') : richTextOf(rich);
}

/**
 * For comparing two wordings whose line breaks and indents may differ.
 */
const withoutSpace = (text: string) => text.replace(/\s+/g, '');

/**
 * Takes exactly six hex digits, with or without "#". "#F00" gives undefined, and the caller picks
 * the default.
 */
export function colorOf(element: Element, attribute: string): Rgb | undefined {
  const text = element.getAttribute(attribute)?.trim() ?? '';
  return /^#?[0-9a-f]{6}$/i.test(text) ? hexToRgb(text) : undefined;
}

/**
 * How one entry goes from attribute to dictionary and back. Undefined leaves it out in either
 * direction. The two needn't mirror each other: "Paragraph" is read as P and written as "P".
 */
interface Way {
  /** Undefined for what the entry can't hold, and where it would say what readers take anyway. */
  read(text: string): AnnotationEntries[string];
  write(value: PDFObject): string | undefined;
}

const writeText = (value: PDFObject) => decodePdfText(value) || undefined;
/**
 * Zero and what isn't a number both give undefined, so no attribute is written.
 */
const writeNumber = (value: PDFObject) => (Number(String(value)) ? String(value) : undefined);

const TEXT: Way = { read: pdfText, write: writeText };
/**
 * Names of letters, digits and underscores pass. One with an escape, such as /A#20B, is left out
 * when written.
 */
const NAME: Way = {
  read: (text) => (/^\w+$/.test(text) ? pdfName(text) : undefined),
  write: (value) => /^\/(\w+)$/.exec(String(value))?.[1],
};
/**
 * Takes the first number and drops a 0.
 */
const NUMBER: Way = { read: (text) => parseNumberList(text)[0] || undefined, write: writeNumber };
/**
 * Zeros stay here, unlike in NUMBER, because each number counts by its place in the list.
 */
const NUMBERS: Way = {
  read: (text) => (parseNumberList(text).length > 0 ? parseNumberList(text) : undefined),
  write: (value) => readNumberArray(value)?.map(formatPdfNumber).join(',') || undefined,
};
/**
 * The date is parsed and formatted anew, so one that can't be parsed never reaches the dictionary.
 */
const DATE: Way = {
  read: (text) => {
    const date = parsePdfDate(text);
    return date && pdfDate(date);
  },
  write: writeText,
};
/**
 * "no" isn't stored as false but left out.
 */
const YES: Way = {
  read: (text) => (/^(yes|true)$/i.test(text) ? PDFBool.True : undefined),
  write: (value) => (value === PDFBool.True ? 'yes' : undefined),
};
/** Some write "paragraph". */
const PARAGRAPH_SIGN: Way = { read: (text) => (/^p/i.test(text) ? pdfName('P') : undefined), write: NAME.write };
/**
 * The place in this list is the number that Q holds, so the order must stay.
 */
const ALIGNMENTS = ['left', 'centered', 'right'];
/**
 * "left" is read as 0 and kept, as takeLook drops just undefined. On the way back, 0 gives no
 * attribute, while 2 gives "right".
 */
const ALIGNMENT: Way = {
  read: (text) => (ALIGNMENTS.includes(text) ? ALIGNMENTS.indexOf(text) : undefined),
  write: (value) => ALIGNMENTS[Number(writeNumber(value))],
};

/** By their attributes. */
const ENTRIES: [attribute: string, key: string, way: Way][] = [
  ['subject', 'Subj', TEXT],
  ['creationdate', 'CreationDate', DATE],
  ['icon', 'Name', NAME],
  // Programs don't agree on what to call it.
  ['IT', 'IT', NAME],
  ['intent', 'IT', NAME],
  ['fringe', 'RD', NUMBERS],
  ['rotation', 'Rotate', NUMBER],
  ['justification', 'Q', ALIGNMENT],
  ['callout', 'CL', NUMBERS],
  ['symbol', 'Sy', PARAGRAPH_SIGN],
  ['leaderLength', 'LL', NUMBER],
  ['leaderExtend', 'LLE', NUMBER],
  ['leaderOffset', 'LLO', NUMBER],
  ['caption', 'Cap', YES],
  ['caption-style', 'CP', NAME],
];
/** Frames that readers may draw raised, sunken or as a line below. */
const RELIEFS: Record<string, string> = { B: 'bevelled', I: 'inset', U: 'underline' };
/**
 * In the order of the two numbers in CO, which are read and written by index.
 */
const CAPTION_OFFSET = ['caption-offset-h', 'caption-offset-v'];
const writeOffset = (value = 0) => (value ? formatPdfNumber(value) : undefined);

/** The others change nothing in how the program draws a comment. */
const DRAWN = ['IT', 'RD', 'Rotate', 'Q', 'CL', 'IC', 'LE', 'BS', 'BE'];

/**
 * "print,hidden" gives both bits joined. Without the attribute the result is undefined and F stays
 * as it is; with no known name in it, F becomes 0.
 */
function flagsOf(element: Element): number | undefined {
  const names = element.getAttribute('flags')?.toLowerCase().split(/\W+/);
  const bits = Object.entries(ANNOT_FLAGS).map(([name, bit]) => (names?.includes(name.toLowerCase()) ? bit : 0));
  return names && bits.reduce((sum, bit) => sum | bit, 0);
}

/**
 * A text box holds a single name, that of its head. Others need a pair: a head "OpenArrow" alone
 * gives OpenArrow and None.
 */
function endingsOf(element: Element, isTextBox: boolean): AnnotationEntries[string] {
  const [head, tail] = ['head', 'tail'].map((name) => /^[a-z]+$/i.exec(element.getAttribute(name) ?? '')?.[0]);
  if (isTextBox) return head;
  return head || tail ? [head ?? 'None', tail ?? 'None'] : undefined;
}

function borderOf(element: Element, annot: PDFDict): AnnotationEntries {
  const style = element.getAttribute('style');
  const D = parseNumberList(element.getAttribute('dashes'));
  // A cloudy border has its own entry, BE, and leaves BS alone. Without an intensity it gets 1.
  if (style === 'cloudy') return { BE: { S: 'C', I: parseNumberList(element.getAttribute('intensity'))[0] ?? 1 } };
  // The entries returned below replace BS as a whole, so the width that the builder set has to be
  // carried over or it would be lost.
  const W = numberAt(dictAt(annot, 'BS'), 'W') ?? 1;
  const relief = Object.entries(RELIEFS).find(([, name]) => name === style?.replace('beveled', 'bevelled'))?.[0];
  if (relief) return { BS: { W, S: relief } };
  const isDashed = style === 'dash' || (!style && D.length > 0);
  // "dash" without a pattern gets dashes of 3. A pattern without a style counts as dashed too, but
  // beside another style, such as "solid", it is ignored.
  return isDashed ? { BS: { W, S: 'D', D: D.length > 0 ? D : [3] } } : {};
}

/** Its formatting, as long as it says the same as the plain text. */
function richTextEntry(element: Element): AnnotationEntries[string] {
  const [rich] = childrenNamed(element, 'contents-richtext');
  const body = rich?.firstElementChild;
  // Where the plain text is empty, contentsOf itself falls back to the rich text, so the two agree
  // and the formatting is kept.
  const isSame = !!body && withoutSpace(richTextOf(rich)) === withoutSpace(contentsOf(element));
  return isSame ? pdfText(new XMLSerializer().serializeToString(body)) : undefined;
}

/** How far a line's caption is from its usual place, along the line and across. */
function captionOffsetOf(element: Element): AnnotationEntries[string] {
  // One offset is enough: 0 and 5 are stored as a pair, 0 and 0 not at all.
  const offset = CAPTION_OFFSET.map((name) => parseNumberList(element.getAttribute(name))[0] ?? 0);
  return offset.some(Boolean) ? offset : undefined;
}

/** Into an annotation that was made from the element. True when it has to be drawn anew. */
export function takeLook(annot: PDFDict, element: Element): boolean {
  // When two attributes share a key, as IT and intent do, the later row wins.
  const given = ENTRIES.flatMap(([attribute, key, { read }]) => {
    const text = element.getAttribute(attribute)?.trim();
    return text ? [[key, read(text)]] : [];
  });
  const all: AnnotationEntries = {
    ...Object.fromEntries(given),
    F: flagsOf(element),
    IC: colorOf(element, 'interior-color'),
    LE: endingsOf(element, hasName(annot, 'Subtype', 'FreeText')),
    CO: captionOffsetOf(element),
    RC: richTextEntry(element),
    ...borderOf(element, annot),
  };
  // Undefined values must go before the check below, since `in` would find their keys as well and
  // every comment would be drawn anew.
  const entries = Object.fromEntries(Object.entries(all).filter(([, value]) => value !== undefined));
  setEntries(annot, entries);
  return DRAWN.some((key) => key in entries);
}

/** Only what differs from what readers take anyway. */
export function lookAttributes(annot: PDFDict): Record<string, string | undefined> {
  const interior = colorOfParts(numbersOf(annot, 'IC'));
  const flags = Object.entries(ANNOT_FLAGS).filter(([, bit]) => annotFlags(annot) & bit);
  const endings = entryAt(annot, 'LE');
  // LE may be one name or a pair. A single one becomes the head and leaves the tail undefined.
  const [head, tail] = (endings instanceof PDFName ? [endings] : itemsOf(endings)).map((one) => one && NAME.write(one));
  const [border, effect] = [dictAt(annot, 'BS'), dictAt(annot, 'BE')];
  // Cloudy goes before whatever style BS names, the same order as in borderOf, so a border is read
  // back as it was written.
  const isCloudy = hasName(effect, 'S', 'C');
  const isDashed = !isCloudy && hasName(border, 'S', 'D');
  const relief = RELIEFS[nameAt(border, 'S') ?? ''];
  const captionOffset = numbersOf(annot, 'CO');
  // Both IT and intent are written from the one entry, so a program that knows either name finds
  // it.
  const entries = ENTRIES.map(([attribute, key, { write }]) => {
    const value = entryAt(annot, key);
    return [attribute, value && write(value)];
  });
  return {
    // Without "print", other programs leave the comment out of what they print.
    flags: flags.map(([name]) => name.toLowerCase()).join(',') || undefined,
    'interior-color': interior && rgbToHex(interior).toUpperCase(),
    head: head === 'None' ? undefined : head,
    tail: tail === 'None' ? undefined : tail,
    style: isCloudy ? 'cloudy' : isDashed ? 'dash' : relief,
    intensity: isCloudy ? formatPdfNumber(numberAt(effect, 'I') ?? 1) : undefined,
    dashes: isDashed ? numbersOf(border, 'D').map(formatPdfNumber).join(',') || undefined : undefined,
    ...Object.fromEntries(CAPTION_OFFSET.map((name, axis) => [name, writeOffset(captionOffset[axis])])),
    ...Object.fromEntries(entries),
  };
}
