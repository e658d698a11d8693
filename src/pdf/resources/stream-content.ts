/** Content outside the page's own streams (forms, patterns, drawn glyphs, appearances): read, and written back. */

import { PDFDict, type PDFDocument, type PDFObject, type PDFPage, PDFRef, PDFStream } from '@cantoo/pdf-lib';
import { decodeStreamBytes, readPageContent } from '../content/page-content.ts';
import { resolveDict } from '../object-readers.ts';
import { deleteEntries, dictAt, ensureDict, hasName, pdfName } from '../objects/dict-entries.ts';

/** Forms inside forms; deeper ones are malformed or hostile. */
export const MAX_FORM_DEPTH = 12;
/** For searches that read each form once, so that deep ones cost no more than others: all that the stack has room for. */
export const MAX_SEARCH_DEPTH = 1000;

/** Undefined when it is no stream or its filters can't be decoded. */
export function tryDecodeStream(doc: PDFDocument, stream: PDFObject | undefined): Uint8Array | undefined {
  try {
    return decodeStreamBytes(doc, stream) ?? undefined;
  } catch {
    return undefined;
  }
}

/** Undefined for a page that can't be read. */
export function tryReadPage(page: PDFPage): Uint8Array | undefined {
  try {
    return readPageContent(page.doc, page);
  } catch {
    return undefined;
  }
}

/** Puts the bytes under the same reference, with the old entries, and gives the new stream. */
export function replaceStreamContent(doc: PDFDocument, ref: PDFRef, old: PDFStream, bytes: Uint8Array): PDFStream {
  const entries = old.dict.clone(doc.context);
  deleteEntries(entries, 'Filter', 'DecodeParms', 'Length', 'DL');
  const stream = doc.context.flateStream(bytes);
  for (const [key, value] of entries.entries()) stream.dict.set(key, value);
  doc.context.assign(ref, stream);
  return stream;
}

/** The page's own or inherited resources; undefined when it has none. */
export function pageResources(page: PDFPage): PDFDict | undefined {
  return resolveDict(page.doc, page.node.getInheritableAttribute(pdfName('Resources')));
}

export function ensurePageResources(page: PDFPage): PDFDict {
  return pageResources(page) ?? ensureDict(page.node, 'Resources');
}

/** Puts inherited resources on the page itself, which keeps sharing them with others. */
export function bindPageResources(page: PDFPage): PDFDict {
  const resources = ensurePageResources(page);
  if (page.node.has(pdfName('Resources'))) return resources;
  const stored = page.node.getInheritableAttribute(pdfName('Resources'));
  page.node.set(pdfName('Resources'), stored instanceof PDFRef ? stored : page.doc.context.register(resources));
  return resources;
}

/** An old form has no resources and uses those of whatever draws it. */
export function resourcesOf(form: PDFDict, parent: PDFDict | undefined): PDFDict | undefined {
  return dictAt(form, 'Resources') ?? parent;
}

/**
 * Resources to add names to. A form without its own starts from the parent's entries, because readers fall back on
 * those only while it has none.
 */
export function ensureOwnResources(form: PDFDict, parent: PDFDict | undefined): PDFDict {
  const own = dictAt(form, 'Resources');
  if (own) return own;
  // As objects of their own the lists are shared: written in place they could hold the font that holds them.
  for (const [key, list] of parent?.entries() ?? [])
    if (list instanceof PDFDict) parent?.set(key, form.context.register(list));
  const made = parent?.clone() ?? form.context.obj({});
  form.set(pdfName('Resources'), made);
  return made;
}

/** The first of prefix1, prefix2, … that the dictionary doesn't hold. */
export function uniqueResourceName(dict: PDFDict, prefix: string, first = 1): string {
  let number = first;
  while (dict.has(pdfName(prefix + number))) number++;
  return prefix + number;
}

/** Gives the new content, or undefined to leave it. `resources` are the ones that the content's names refer to. */
type Rewrite = (content: Uint8Array, resources: PDFDict | undefined, form: PDFDict) => Uint8Array | undefined;

/** Rewrites every form that the pages hold, also inside other forms, once. One that can't be decoded stays. */
export function rewriteForms(doc: PDFDocument, rewrite: Rewrite, pages: readonly PDFPage[] = doc.getPages()): void {
  const seen = new Set<PDFRef>();
  const visit = (parent: PDFDict | undefined, depth: number) => {
    if (depth > MAX_FORM_DEPTH) return;
    for (const ref of dictAt(parent, 'XObject')?.values() ?? []) {
      if (!(ref instanceof PDFRef) || seen.has(ref)) continue;
      seen.add(ref);
      const form = doc.context.lookup(ref);
      if (!(form instanceof PDFStream) || !hasName(form.dict, 'Subtype', 'Form')) continue;
      const content = tryDecodeStream(doc, form);
      const changed = content && rewrite(content, resourcesOf(form.dict, parent), form.dict);
      if (changed) replaceStreamContent(doc, ref, form, changed);
      visit(dictAt(form.dict, 'Resources'), depth + 1);
    }
  };
  for (const page of pages) visit(pageResources(page), 0);
}
