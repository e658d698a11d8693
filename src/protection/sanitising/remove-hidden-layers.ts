/** Removes what lies on layers that are switched off: from pages, forms and appearances, and whole annotations. */

import { PDFArray, PDFDict, type PDFDocument, PDFNumber, type PDFObject, PDFStream } from '@cantoo/pdf-lib';
import { hiddenGroups, isHiddenBy } from '../../pdf/content/hidden-groups.ts';
import { readPageContent, writePageContent } from '../../pdf/content/page-content.ts';
import { dropUnusedResources, resourceChain } from '../../pdf/content/unused-resources.ts';
import { pageFontResolver } from '../../pdf/fonts/font-lookup.ts';
import { flattenNumberTree } from '../../pdf/object-readers.ts';
import { deleteEntries, dictAt, dictsAt, entryAt, hasName, numberAt } from '../../pdf/objects/dict-entries.ts';
import { reachableRefs, refsReachedWithout } from '../../pdf/prune.ts';
import { replaceStreamContent, rewriteForms, tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { cutHiddenContent } from './cut-hidden-content.ts';
import { allAnnots, eraseAnnotations } from './erase-annotations.ts';
import { eraseObjects, structureKids } from './erase-objects.ts';

/** The objects that would be in the file without one entry of the catalog. */
function reachedWithout(doc: PDFDocument, key: string): Set<PDFObject | undefined> {
  // The references are resolved to the objects behind them, because results are compared by object
  // identity: with the object list taken at the start of the removal and with the layer groups.
  return new Set(Array.from(refsReachedWithout(doc, key), (ref) => doc.context.lookup(ref)));
}

/** The tags of cut content may repeat it as replacement text or description. */
function forgetTags(elements: PDFObject | undefined, markIds: readonly number[]): void {
  // `elements` is the parent tree's entry for one page or form: an array in which the position is
  // the id of the marked content, so id 0 finds its element at index 0. An entry of another kind
  // has no ids to look up.
  if (!(elements instanceof PDFArray)) return;
  for (const id of markIds) {
    const element = elements.lookup(id);
    if (!(element instanceof PDFDict)) continue;
    deleteEntries(element, 'Alt', 'ActualText', 'E', 'T');
    const kids = structureKids(element);
    const index = kids.findIndex((kid) => (kid instanceof PDFNumber ? kid.asNumber() : undefined) === id);
    const list = entryAt(element, 'K');
    // In an array only the number of the cut mark goes and the other kids stay. A lone number is
    // the whole value of `K`, so there the key itself is deleted.
    if (index >= 0 && list instanceof PDFArray) list.remove(index);
    else if (index >= 0) deleteEntries(element, 'K');
  }
}

/**
 * Works through pages, then streams with resources of their own, then forms that borrow theirs.
 * All three go through `cut`, which adds to one count and gives undefined when nothing changed, so
 * that only changed content is written back.
 */
function cutFromAllContent(doc: PDFDocument, isHidden: (condition: PDFDict | undefined) => boolean): number {
  const tags = flattenNumberTree(doc, dictAt(dictAt(doc.catalog, 'StructTreeRoot'), 'ParentTree'));
  let count = 0;
  const cut = (owner: PDFDict, read: () => Uint8Array | undefined, chain: readonly PDFDict[]) => {
    // Checked before `read` is called, so content is decoded only if a resource list in reach
    // names something hidden.
    const listsHidden = (resources: PDFDict) =>
      dictsAt(resources, 'Properties').some(isHidden) ||
      dictsAt(resources, 'XObject').some((object) => isHidden(dictAt(object, 'OC')));
    const content = chain.some(listsHidden) && read();
    if (!content) return undefined;
    // The first list in the chain that knows the name decides.
    const find = (kind: string, name: string) => chain.map((list) => dictAt(dictAt(list, kind), name)).find(Boolean);
    const done = cutHiddenContent(content, {
      isHiddenLayer: (name) => isHidden(find('Properties', name)),
      isHiddenObject: (name) => isHidden(dictAt(find('XObject', name), 'OC')),
      font: pageFontResolver(doc, doc.getPage(0), chain[0]),
    });
    if (!done) return undefined;
    count += done.count;
    // Without `StructParents` the key is -1, which stands for no entry, and `forgetTags` then
    // returns at once.
    forgetTags(doc.context.lookup(tags.get(numberAt(owner, 'StructParents') ?? -1)), done.markIds);
    return done.content;
  };

  for (const page of doc.getPages()) {
    const content = cut(page.node, () => readPageContent(doc, page), resourceChain(page));
    if (content) writePageContent(doc, page, content);
  }
  // Has to follow the pages: a form drawn only from a cut section is unused by now, and unless
  // something else points to it, the loop below neither rewrites nor counts it.
  dropUnusedResources(doc);
  const reached = reachableRefs(doc);
  for (const [ref, stream] of doc.context.enumerateIndirectObjects()) {
    const resources = stream instanceof PDFStream && reached.has(ref) && dictAt(stream.dict, 'Resources');
    const content = resources && cut(stream.dict, () => tryDecodeStream(doc, stream), [resources]);
    if (content) replaceStreamContent(doc, ref, stream, content);
  }
  // Forms with `Resources` were handled above. The others look names up in the resources passed
  // along with them.
  rewriteForms(doc, (content, resources, form) =>
    resources && !dictAt(form, 'Resources') ? cut(form, () => content, [resources]) : undefined,
  );
  return count;
}

/** Such as a watermark that only shows in print: without the layers' settings it would show everywhere. */
function dependsOnPurpose(group: PDFDict): boolean {
  const usage = dictAt(group, 'Usage');
  return ['View', 'Print'].some((use) => hasName(dictAt(usage, use), `${use}State`, 'OFF')) || !!dictAt(usage, 'Zoom');
}

/** Gives the number of sections, objects and annotations removed. */
export function removeHiddenLayers(doc: PDFDocument): number {
  const hidden = hiddenGroups(doc);
  const groups = dictsAt(dictAt(doc.catalog, 'OCProperties'), 'OCGs');
  if (groups.length === 0 && hidden.size === 0) return 0;
  const isHidden = (condition: PDFDict | undefined) => isHiddenBy(condition, hidden);
  // Taken before anything is erased, since the comparison further down needs the streams that were
  // there at the start.
  const objects = doc.context.enumerateIndirectObjects().map(([, object]) => object);
  // With every group on, a membership dictionary may still hide something.
  if (hidden.size === 0 && !objects.some((object) => object instanceof PDFDict && isHidden(object))) return 0;

  const shown = reachedWithout(doc, 'StructTreeRoot');
  const annots = allAnnots(doc).filter((annot) => isHidden(dictAt(annot, 'OC')));
  eraseAnnotations(doc, annots);
  const count = annots.length + cutFromAllContent(doc, isHidden);
  dropUnusedResources(doc);
  // The structure tree points to pictures and forms too, and would keep those that nothing draws any more.
  const left = reachedWithout(doc, 'StructTreeRoot');
  // A stream goes if it could be reached without the structure tree before the cut and no longer
  // can. One that only the tree ever pointed to is left alone.
  eraseObjects(
    doc,
    objects.filter((object) => object instanceof PDFStream && shown.has(object) && !left.has(object)),
  );

  // A group counts as used if something besides the layer settings still reaches it. If such a
  // group is hidden or depends on its purpose, the settings stay, because deleting them would
  // change what shows.
  const used = reachedWithout(doc, 'OCProperties');
  const isNeeded = [...groups, ...hidden].some(
    (group) => used.has(group) && (hidden.has(group) || dependsOnPurpose(group)),
  );
  if (count > 0 && !isNeeded) deleteEntries(doc.catalog, 'OCProperties');
  return count;
}
