/** Everything that is drawn outside the pages' own streams. */

import { type PDFDict, type PDFDocument, type PDFObject, PDFRef, PDFStream } from '@cantoo/pdf-lib';
import { dictAt, dictsAt, entryAt, hasName, numberAt } from '../objects/dict-entries.ts';
import { walkDicts } from '../objects/walk-dicts.ts';

interface InnerContent {
  ref: PDFRef;
  stream: PDFStream;
  /** Has the resources, if any has: the stream's dictionary, or the font of a drawn glyph. */
  owner: PDFDict;
  /** The resources that list the owner. */
  parent: PDFDict | undefined;
}

/** Forms, appearances, tiling patterns and drawn glyphs, each once. */
export function innerContents(doc: PDFDocument): InnerContent[] {
  const parents = new Map<PDFDict, PDFDict>();
  const owners = new Map<PDFObject, PDFDict>();
  walkDicts(doc, (dict, stream) => {
    for (const key of ['XObject', 'Pattern', 'Font']) for (const owner of dictsAt(dict, key)) parents.set(owner, dict);
    // Appearances don't always say that they are forms, but they have a box like all forms and tiling patterns.
    const isDrawing = entryAt(dict, 'BBox') || hasName(dict, 'Subtype', 'Form') || numberAt(dict, 'PatternType') === 1;
    if (stream && isDrawing) owners.set(stream, dict);
    for (const glyph of dictAt(dict, 'CharProcs')?.values() ?? []) {
      if (glyph instanceof PDFRef) owners.set(doc.context.lookup(glyph) ?? glyph, dict);
    }
  });
  return doc.context.enumerateIndirectObjects().flatMap(([ref, stream]) => {
    const owner = owners.get(stream);
    return owner && stream instanceof PDFStream ? [{ ref, stream, owner, parent: parents.get(owner) }] : [];
  });
}
