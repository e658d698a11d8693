/** Whether a document without a language of its own says it for each text. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { readXmpPacket, xmpItems } from '../../pdf/metadata/xmp-packet.ts';
import { isNamed } from '../../pdf/metadata/xmp-tree.ts';
import { textAt } from '../catalog-readers.ts';
import { readPageMarks } from './content-marks.ts';
import { annotationElements, annotationsOf, listTerminalFields } from './links-and-fields.ts';
import { namesLanguage, type StructTree } from './struct-tree.ts';

/** A text of the metadata that is there only in whatever language the document has. */
function hasMuteMetadata(doc: PDFDocument): boolean {
  return readXmpPacket(doc).properties.some((property) => {
    const languages = xmpItems(property).map(
      ({ attributes }) => attributes.find((attribute) => isNamed(attribute, 'xml:lang'))?.text,
    );
    return languages.length > 0 && languages.every((language) => language === 'x-default');
  });
}

/** Bookmarks have only the document's language to go by. */
export async function areTextsInKnownLanguages(
  doc: PDFDocument,
  { elems }: StructTree,
  hasOutline: boolean,
  signal?: AbortSignal,
): Promise<boolean> {
  if (elems.length === 0 || hasOutline || hasMuteMetadata(doc)) return false;
  const elementOf = annotationElements(doc);
  const texts = elems.filter(({ dict }) => ['Alt', 'ActualText', 'E'].some((key) => textAt(dict, key)));
  // Only their own tag speaks for them.
  const annotations = [
    ...doc
      .getPages()
      .flatMap(annotationsOf)
      .filter((annotation) => textAt(annotation, 'Contents'))
      .map(elementOf),
    ...listTerminalFields(doc).flatMap(({ dict, widgets }) =>
      textAt(dict, 'TU') ? widgets.map((widget) => elementOf(widget.dict)) : [],
    ),
  ];
  if (!texts.every(({ dict }) => namesLanguage(dict)) || !annotations.every((element) => textAt(element, 'Lang')))
    return false;
  return !(await readPageMarks(doc, signal)).hasMuteText;
}
