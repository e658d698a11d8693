/** What annotations and form fields say beside the page's own text: typed, offered to choose from, or drawn. */

import {
  type PDFDict,
  type PDFDocument,
  PDFHexString,
  PDFName,
  type PDFObject,
  PDFStream,
  PDFString,
} from '@cantoo/pdf-lib';
import { describeLink } from '../../../checks/accessibility/links-and-fields.ts';
import { drawnText } from '../../../pdf/annotations/drawn-text.ts';
import { dictAt, entryAt, hasName, itemsOf, nameAt } from '../../../pdf/objects/dict-entries.ts';
import { readableText } from '../../../pdf/pdf-strings.ts';
import { tryDecodeStream } from '../../../pdf/resources/stream-content.ts';

/** Of a field; those of a group hold for each of its widgets. */
const FIELD_TEXTS = ['V', 'DV', 'RV', 'Opt'];
/** On a button as it is, under the pointer and pressed. */
const CAPTIONS = ['CA', 'RC', 'AC'];
/** Fields that hang deeper go in a circle. */
const MAX_DEPTH = 20;

/** A string, a stream of text, or the strings of a list and of the lists in it; "" for anything else. */
export function textOfEntry(doc: PDFDocument, value: PDFObject | undefined): string {
  if (value instanceof PDFString || value instanceof PDFHexString) return readableText(value);
  if (value instanceof PDFStream) return new TextDecoder().decode(tryDecodeStream(doc, value)).replaceAll('\0', '');
  return itemsOf(value)
    .flatMap((item) => [item, ...itemsOf(item)])
    .map((item) => (item instanceof PDFString || item instanceof PDFHexString ? readableText(item) : ''))
    .join('\n');
}

const withoutTags = (text: string) => text.replace(/<[^<>]*>/g, ' ');

type ParentOf = (dict: PDFDict) => PDFDict | undefined;

/** The field or widget, and those above it. */
function withParents(dict: PDFDict, parentOf: ParentOf): PDFDict[] {
  const line = [dict];
  for (let above = parentOf(dict); above && line.length < MAX_DEPTH; above = parentOf(above)) line.push(above);
  return line;
}

/** Buttons name the chosen one of their group, or "Off"; some programs write what was typed into a field as a name, too. */
export function textInField(
  doc: PDFDocument,
  field: PDFDict,
  value: PDFObject | undefined,
  parentOf: ParentOf = (dict) => dictAt(dict, 'Parent'),
): string {
  if (!(value instanceof PDFName)) return textOfEntry(doc, value);
  const kind = nameAt(
    withParents(field, parentOf).find((dict) => entryAt(dict, 'FT')),
    'FT',
  );
  return kind === 'Tx' || kind === 'Ch' ? readableText(value) : '';
}

function fieldTexts(doc: PDFDocument, widget: PDFDict, parentOf: ParentOf): string[] {
  const captions = CAPTIONS.map((key) => textOfEntry(doc, entryAt(dictAt(widget, 'MK'), key)));
  const texts = withParents(widget, parentOf).flatMap((dict) =>
    FIELD_TEXTS.map((key) => withoutTags(textInField(doc, dict, entryAt(dict, key), parentOf))),
  );
  return [...captions, ...texts];
}

const joined = (texts: readonly string[]) => [...new Set(texts.filter((text) => text.trim()))].join('\n');

/** Without what only shows in a window of its own, such as a note's text. Some widgets don't name their field. */
export function visibleText(doc: PDFDocument, annot: PDFDict, parentOf: ParentOf): string {
  const typed = hasName(annot, 'Subtype', 'Widget')
    ? fieldTexts(doc, annot, parentOf)
    : hasName(annot, 'Subtype', 'FreeText')
      ? [textOfEntry(doc, entryAt(annot, 'Contents'))]
      : [];
  return joined([...typed, drawnText(doc, annot)]);
}

/** Programs write it on every signature. */
const SIGNED_BY = /Digital (?:signiert|unterschrieben) von|Digitally signed by/g;

/**
 * All that goes with it when it is deleted. What programs say of every link or signature isn't part of that: the others
 * have those words too.
 */
export function wholeText(doc: PDFDocument, annot: PDFDict, parentOf: ParentOf): string {
  const comment = ['Contents', 'RC'].map((key) => withoutTags(textOfEntry(doc, entryAt(annot, key))));
  const isOwn = (text: string) => hasName(annot, 'Subtype', 'Link') && text === describeLink(annot);
  return joined([...comment.filter((text) => !isOwn(text)), visibleText(doc, annot, parentOf)]).replace(SIGNED_BY, '');
}
