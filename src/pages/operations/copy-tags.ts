/**
 * Takes the tags of copied pages along into another document, so that it can still be read aloud in the right order.
 * Nothing comes with them that stands on other pages.
 */

import { PDFDict, type PDFDocument, PDFNull, PDFNumber, type PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { mapRole } from '../../checks/accessibility/struct-tree.ts';
import { isTagged } from '../../checks/catalog-readers.ts';
import { STANDARD_STRUCTURE_TYPES } from '../../checks/structure-tables.ts';
import { objectCopier } from '../../pdf/copying/object-copier.ts';
import { resolveDict, resolveObject } from '../../pdf/object-readers.ts';
import {
  deleteEntries,
  dictAt,
  ensureDict,
  entryAt,
  hasName,
  nameAt,
  numberAt,
  pdfName,
} from '../../pdf/objects/dict-entries.ts';
import { addToParentTree, DEEPEST_TAG, tagKids } from '../../pdf/objects/tag-tree.ts';
import { orderTagsOf } from './order-tags.ts';
import { tagNames } from './tag-names.ts';

const [KIDS, PARENT, PAGE, OBJECT, ROLE, LANGUAGE, STREAM] = ['K', 'P', 'Pg', 'Obj', 'S', 'Lang', 'Stm'].map(pdfName);
/** Places in the old tree, which are made anew. */
const PLACE_KEYS = new Set([KIDS, PARENT, PAGE, pdfName('Ref')]);
/** They may repeat what stands on a page that stays behind. */
const TEXT_KEYS = ['ActualText', 'Alt', 'E', 'T'];
const TREE_TYPES = ['StructElem', 'StructTreeRoot', 'Page', 'Catalog'];

/** For each tag the pages that its content stands on. */
type TagPages = Map<PDFDict, Set<PDFObject>>;

function readTagPages(doc: PDFDocument, root: PDFDict): TagPages {
  const found: TagPages = new Map();
  const visit = (tag: PDFDict, pageAbove: PDFObject | undefined, depth: number): Set<PDFObject> => {
    const pages = new Set<PDFObject>();
    if (found.has(tag) || depth > DEEPEST_TAG) return pages;
    found.set(tag, pages);
    const own = tag.get(PAGE) ?? pageAbove;
    const kids = tagKids(doc, tag);
    // Some programs tag a picture by its page and its description alone.
    if (kids.length === 0 && tag.has(PAGE)) pages.add(own!);
    for (const entry of kids) {
      const kid = resolveDict(doc, entry);
      const page = kid?.get(PAGE) ?? own;
      if (kid?.has(ROLE)) for (const below of visit(kid, own, depth + 1)) pages.add(below);
      else if (page) pages.add(page);
    }
    return pages;
  };
  visit(root, undefined, 0);
  return found;
}

/** For copies that stand among the pages of a document with tags already. */
export function copyTagsInto(
  target: PDFDocument,
  source: PDFDocument,
  made: ReadonlyMap<PDFRef, PDFObject>,
  pages: readonly PDFRef[],
): void {
  if (!isTagged(target)) return;
  const tags = tagCopier(target);
  tags.add(source, made);
  tags.finish();
  orderTagsOf(target, pages);
}

const known = new WeakMap<PDFDict, TagPages>();

export type TagCopier = ReturnType<typeof tagCopier>;

/** For a new document, or one with tags. Call `add` after each copying, and `finish` in the end. */
export function tagCopier(target: PDFDocument) {
  const { context, catalog } = target;
  const ownRoot = dictAt(catalog, 'StructTreeRoot');
  const ownEntry = catalog.get(pdfName('StructTreeRoot'));
  const root = ownRoot ?? context.obj({ Type: 'StructTreeRoot' });
  const rootRef = ownEntry instanceof PDFRef ? ownEntry : context.register(root);
  const files: PDFRef[][] = [];
  /** By number, which pages and annotations name: the tag, or those of a page's pieces of content. */
  const parents: (PDFRef | PDFRef[])[] = [];
  const numbered = new Map<PDFObject, { dict: PDFDict; key: string; number: number }>();
  const names = tagNames(target, ownRoot);
  /** Copies that stand in another order than their originals. */
  const reordered: PDFRef[] = [];
  // What is tagged in part would be read aloud in part.
  let isComplete = true;
  let hadTags = false;

  function numberOf(owner: PDFRef, key: string, parent: PDFRef | PDFRef[]): number {
    const place = numbered.get(owner) ?? { dict: resolveDict(target, owner)!, key, number: parents.length };
    if (!numbered.has(owner)) parents.push(parent);
    numbered.set(owner, place);
    return place.number;
  }

  function copyTags(source: PDFDocument, oldRoot: PDFDict, copies: ReadonlyMap<PDFRef, PDFObject>): PDFRef[] {
    const tagPages = known.get(oldRoot) ?? readTagPages(source, oldRoot);
    known.set(oldRoot, tagPages);
    const roles = dictAt(oldRoot, 'RoleMap');
    const copier = objectCopier(source, target, {
      standIn: (_, object) =>
        object instanceof PDFDict && TREE_TYPES.some((type) => hasName(object, 'Type', type)) ? PDFNull : undefined,
    });
    const copyOf = (entry: PDFObject | undefined) => {
      const copy = entry instanceof PDFRef ? copies.get(entry) : undefined;
      return copy instanceof PDFRef ? copy : undefined;
    };
    const done = new Set<PDFDict>();
    const copiedNames = names.ofCopies();

    function copyContent(kid: PDFObject, pageAbove: PDFObject | undefined, tag: PDFRef): PDFObject | undefined {
      const piece = resolveDict(source, kid);
      const page = copyOf(piece?.get(PAGE) ?? pageAbove);
      const object = piece?.get(OBJECT);
      if (object) {
        const annotation = copyOf(object);
        if (!annotation) return undefined;
        numberOf(annotation, 'StructParent', tag);
        return context.obj({ Type: 'OBJR', Obj: annotation, ...(page && { Pg: page }) });
      }
      const place = piece ? numberAt(piece, 'MCID') : resolveObject(source, kid);
      const number = place instanceof PDFNumber ? place.asNumber() : place;
      // Translucent text stands in a form, which numbers its pieces by itself.
      const form = piece?.get(STREAM);
      const owner = form ? copyOf(form) : page;
      if (!page || !owner || typeof number !== 'number') return undefined;
      (parents[numberOf(owner, 'StructParents', [])] as PDFRef[])[number] = tag;
      if (form) return context.obj({ Type: 'MCR', Pg: page, Stm: owner, MCID: number });
      return piece?.has(PAGE) ? context.obj({ Type: 'MCR', Pg: page, MCID: number }) : PDFNumber.of(number);
    }

    /** A name that another file uses differently, or that has its fixed meaning there, gives way to what it stands for. */
    function copyRole(tag: PDFDict): void {
      const role = nameAt(tag, 'S') ?? '';
      const stated = nameAt(roles, role);
      if (!stated || stated === role) return;
      const meaning = pdfName(mapRole(roles, stated));
      if (STANDARD_STRUCTURE_TYPES.has(role)) {
        tag.set(ROLE, meaning);
        return;
      }
      const map = ensureDict(root, 'RoleMap');
      if ((entryAt(map, role) ?? meaning) === meaning) map.set(pdfName(role), meaning);
      else tag.set(ROLE, meaning);
    }

    function copyKids(tag: PDFDict, ref: PDFRef, pageAbove: PDFObject | undefined): PDFObject[] {
      const page = tag.get(PAGE) ?? pageAbove;
      return tagKids(source, tag).flatMap((entry) => {
        const kid = resolveDict(source, entry);
        return (kid?.has(ROLE) ? copyTag(kid, ref, page) : copyContent(entry, page, ref)) ?? [];
      });
    }

    function copyTag(tag: PDFDict, parent: PDFRef, pageAbove: PDFObject | undefined): PDFRef | undefined {
      const pages = [...(tagPages.get(tag) ?? [])];
      // Without its empty cells a table would be shifted.
      const isWanted = pages.some(copyOf) || (pages.length === 0 && /^T[DH]$/.test(nameAt(tag, 'S') ?? ''));
      if (!isWanted || done.has(tag)) return undefined;
      done.add(tag);
      const ref = context.nextRef();
      const entries = new Map(tag.entries().filter(([key]) => !PLACE_KEYS.has(key)));
      const copy = copier.copy(PDFDict.fromMapWithContext(entries, source.context)) as PDFDict;
      context.assign(ref, copy);
      copy.set(PARENT, parent);
      const page = copyOf(tag.get(PAGE) ?? pageAbove);
      if (page) copy.set(PAGE, page);
      copyRole(copy);
      if (!pages.every(copyOf)) deleteEntries(copy, ...TEXT_KEYS);
      copiedNames.take(copy, ref);
      const kids = copyKids(tag, ref, pageAbove);
      if (kids.length > 0) copy.set(KIDS, context.obj(kids));
      return ref;
    }

    const classes = dictAt(oldRoot, 'ClassMap');
    for (const [name, value] of classes?.entries() ?? []) {
      const map = ensureDict(root, 'ClassMap');
      if (!map.has(name)) map.set(name, copier.copy(value));
    }
    const tops = copyKids(oldRoot, rootRef, undefined).filter((kid) => kid instanceof PDFRef);
    copiedNames.follow();
    return tops;
  }

  function nameLanguage(source: PDFDocument, tops: readonly PDFRef[]): void {
    const language = entryAt(source.catalog, 'Lang');
    if (!language || `${language}` === `${entryAt(catalog, 'Lang')}`) return;
    if (!catalog.has(LANGUAGE) && !ownRoot) catalog.set(LANGUAGE, language);
    else
      for (const tag of tops.map((top) => resolveDict(target, top)!))
        if (!tag.has(LANGUAGE)) tag.set(LANGUAGE, language);
  }

  return {
    /** `copies` holds what each of the source's objects has become. */
    add(source: PDFDocument, copies: ReadonlyMap<PDFRef, PDFObject>): void {
      const oldRoot = dictAt(source.catalog, 'StructTreeRoot');
      const hasTags = !!oldRoot && isTagged(source);
      hadTags ||= hasTags;
      isComplete &&= hasTags;
      if (!isComplete) return;
      const tops = copyTags(source, oldRoot!, copies);
      nameLanguage(source, tops);
      files.push(tops);
      const places = new Map<PDFObject | undefined, number>(target.getPages().map(({ ref }, place) => [ref, place]));
      const pages = source.getPages().flatMap(({ ref }) => {
        const copy = copies.get(ref);
        return copy instanceof PDFRef && places.has(copy) ? copy : [];
      });
      if (pages.some((copy, index) => places.get(copy)! < (places.get(pages[index - 1]) ?? 0)))
        reordered.push(...pages);
    },

    /** Whether tags were left out because others are missing. */
    finish(): boolean {
      const tops = files.flat();
      if (!isComplete) return hadTags;
      if (tops.length === 0) return false;
      const listed = parents.map((tags) =>
        tags instanceof PDFRef ? tags : context.obj(Array.from(tags, (tag) => tag ?? PDFNull)),
      );
      if (!ownRoot) root.set(pdfName('ParentTree'), context.register(context.obj({ Nums: [] })));
      const numbers = listed.map((tags) => addToParentTree(target, root, tags));
      for (const { dict, key, number } of numbered.values()) dict.set(pdfName(key), PDFNumber.of(numbers[number]));
      const list = names.list();
      if (list.length > 0) root.set(pdfName('IDTree'), context.obj({ Names: list }));
      if (ownRoot) joinOwn(tops);
      else root.set(KIDS, context.obj(files.length > 1 ? [joinFiles(tops)] : tops));
      catalog.set(pdfName('StructTreeRoot'), rootRef);
      catalog.set(pdfName('MarkInfo'), context.obj({ Marked: true }));
      orderTagsOf(target, reordered);
      return false;
    },
  };

  function putBelow(whole: PDFObject, tops: readonly PDFRef[]): void {
    for (const tag of tops.map((top) => resolveDict(target, top)!)) {
      tag.set(PARENT, whole);
      if (hasName(tag, 'S', 'Document')) tag.set(ROLE, pdfName('Part'));
    }
  }

  /** One document of several parts. */
  function joinFiles(tops: PDFRef[]): PDFRef {
    const whole = context.register(context.obj({ Type: 'StructElem', S: 'Document', P: rootRef, K: tops }));
    putBelow(whole, tops);
    return whole;
  }

  /** Behind the tags that are there; `orderTagsOf` puts them in their place. */
  function joinOwn(tops: PDFRef[]): void {
    const own = tagKids(target, root);
    const [top] = own;
    const whole = own.length === 1 && top instanceof PDFRef ? resolveDict(target, top) : undefined;
    const isWhole = whole && hasName(whole, 'S', 'Document');
    (isWhole ? whole : root).set(KIDS, context.obj([...(isWhole ? tagKids(target, whole) : own), ...tops]));
    putBelow(isWhole ? top : rootRef, tops);
    known.delete(root);
  }
}
