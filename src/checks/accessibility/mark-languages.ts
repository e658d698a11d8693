/** Marks in the content may name the language of what they hold. One that there can't be would be read in just any voice. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { indexOfText } from '../../formats/bytes.ts';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { serializeOperation } from '../../pdf/content/content-write.ts';
import { dictEntry, operandText } from '../../pdf/content/operands.ts';
import { type ContentEdit, spliceContent } from '../../pdf/content/page-content.ts';
import { deleteEntries, dictsAt, entryAt } from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { innerContents } from '../../pdf/resources/inner-contents.ts';
import { replaceStreamContent, tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { markText } from './content-marks.ts';
import { isLanguageTag } from './language-tag.ts';

/** `named` is the Properties dictionary. */
export function misnamesLanguage(opening: ContentOp, named: PDFDict | undefined): boolean {
  // A mark that names no language passes. One that names something else than a tag counts, such as
  // "de_DE" with its underscore, and so does an empty text.
  const language = markText(opening, named, 'Lang');
  return language !== undefined && !isLanguageTag(language);
}

/** For a mark that holds its properties itself. */
export function withoutMisnamedLanguage({
  operator,
  operands: [tag, properties],
  start,
  end,
}: ContentOp): ContentEdit[] {
  // A mark that refers to its properties by name, such as `/Span /Own BDC`, gives no edit here:
  // its dictionary stands in the resources.
  const language = properties?.type === 'dict' ? dictEntry(properties.entries, 'Lang') : undefined;
  if (properties?.type !== 'dict' || !language || isLanguageTag(operandText(language))) return [];
  // Only the language goes. Other entries, such as the MCID that ties the content to its tag, have
  // to stay. The edit replaces the whole operation, so operator and tag are written again too.
  const entries = properties.entries.filter(([key]) => key !== 'Lang');
  return [{ start, end, text: serializeOperation({ operator, operands: [tag, { type: 'dict', entries }] }) }];
}

/** Everywhere but in the pages' own streams. */
export function dropMisnamedLanguages(doc: PDFDocument): void {
  // Marks that refer to their properties by name are mended in the dictionary itself, with no
  // change to the stream that uses it.
  walkDicts(doc, (dict) => {
    for (const named of dictsAt(dict, 'Properties')) {
      const language = entryAt(named, 'Lang');
      if (language && !isLanguageTag(decodePdfText(language))) deleteEntries(named, 'Lang');
    }
  });
  for (const { ref, stream } of innerContents(doc)) {
    const content = tryDecodeStream(doc, stream);
    // The search for the bytes spares parsing streams that can't have an edit. What can't be
    // decoded stays as it is.
    if (!content || indexOfText(content, '/Lang') < 0) continue;
    const edits = parseContentOps(content).flatMap(withoutMisnamedLanguage);
    // The edits count in bytes of the decoded `content`, so they are collected first and applied
    // together. A stream without edits isn't written again.
    if (edits.length > 0) replaceStreamContent(doc, ref, stream, spliceContent(content, edits));
  }
}
