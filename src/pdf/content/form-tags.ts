/** Hands the tags of a form's content over to the page that takes this content in, so that it is read aloud as before. */

import { PDFArray, PDFDict, type PDFDocument, PDFNumber, type PDFPage } from '@cantoo/pdf-lib';
import { flattenNumberTree, resolveDict, resolveObject } from '../object-readers.ts';
import { deleteEntries, dictAt, numberAt, pdfName } from '../objects/dict-entries.ts';
import { tagKids } from '../objects/tag-tree.ts';
import type { ContentOp } from './content-ops.ts';
import { serializeOperation } from './content-write.ts';
import { dictEntry } from './operands.ts';
import type { ContentEdit } from './page-content.ts';
import type { PlacedForm } from './placed-forms.ts';

const MCID = 'MCID';

/**
 * Reads the id only from properties written in place. For a name that points to the resources it
 * gives undefined, so `handOverTags` turns down forms with ids there.
 */
function contentId({ operator, operands: [, properties] }: ContentOp): number | undefined {
  const id = operator === 'BDC' && properties?.type === 'dict' ? dictEntry(properties.entries, MCID) : undefined;
  return id?.type === 'number' ? id.value : undefined;
}

function withContentId(mark: ContentOp, value: number): ContentEdit {
  const [tag, properties] = mark.operands;
  // The old id has to go, since readers take the first of a repeated key.
  const entries = properties.type === 'dict' ? properties.entries.filter(([key]) => key !== MCID) : [];
  const dict = { type: 'dict' as const, entries: [...entries, [MCID, { type: 'number', value }]] as typeof entries };
  return { start: mark.start, end: mark.end, text: serializeOperation({ operator: 'BDC', operands: [tag, dict] }) };
}

/** The edits of the form's content that this takes; `undefined`, and nothing changed, where its tags can't be followed. */
export function handOverTags(
  doc: PDFDocument,
  page: PDFPage,
  { entry, form }: PlacedForm,
  ops: readonly ContentOp[],
): ContentEdit[] | undefined {
  const root = dictAt(doc.catalog, 'StructTreeRoot');
  const tree = flattenNumberTree(doc, dictAt(root, 'ParentTree'));
  const ownersAt = (key: number | undefined) => resolveObject(doc, key === undefined ? undefined : tree.get(key));
  const ownKey = numberAt(form.dict, 'StructParents');
  const pageKey = numberAt(page.node, 'StructParents');
  // A page without a key of its own borrows the form's, so both are then the same list.
  const [own, ofPage] = [ownersAt(ownKey), ownersAt(pageKey ?? ownKey)];
  const named = dictAt(dictAt(form.dict, 'Resources'), 'Properties')?.values() ?? [];
  const isNamed = named.some((properties) => resolveDict(doc, properties)?.has(pdfName(MCID)));
  // All checks come before the first change. An id in a named property list can't be changed by an
  // edit of the content. From here on `own` is a list, so `ownKey` is set.
  if (!(own instanceof PDFArray) || !(ofPage instanceof PDFArray) || isNamed) return undefined;

  if (pageKey === undefined) page.node.set(pdfName('StructParents'), PDFNumber.of(ownKey!));
  // The form's owners go behind the page's: with 5 there, id 2 becomes 7. A page that takes over
  // the form's key keeps the ids as they are.
  const first = pageKey === undefined ? 0 : ofPage.size();
  if (first > 0) for (const owner of own.asArray()) ofPage.push(owner);
  own.asArray().forEach((owner, id) => {
    const element = resolveDict(doc, owner);
    for (const kid of element ? tagKids(doc, element) : []) {
      const content = resolveObject(doc, kid);
      if (!(content instanceof PDFDict) || content.get(pdfName('Stm')) !== entry || numberAt(content, MCID) !== id)
        continue;
      // Without `Stm` the entry can't match again: moved from id 0 to 1, it could otherwise be
      // taken for id 1 later in this loop.
      deleteEntries(content, 'Stm');
      content.set(pdfName('Pg'), page.ref);
      content.set(pdfName(MCID), PDFNumber.of(first + id));
    }
  });
  // The tree already holds the new ids, so the caller must apply these edits to the same content
  // that `ops` was read from.
  return ops.flatMap((op) => {
    const id = first > 0 ? contentId(op) : undefined;
    return id === undefined ? [] : withContentId(op, first + id);
  });
}
