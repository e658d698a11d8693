/**
 * Takes out of resource dictionaries what no content names any more. Pages share and inherit these dictionaries, so a
 * picture cut from one page would else stay in the file through another. The objects themselves go with the next save.
 */

import { PDFDict, type PDFDocument, type PDFName, type PDFObject, type PDFPage, PDFStream } from '@cantoo/pdf-lib';
import { resolveDict, resolveObject } from '../object-readers.ts';
import { dictAt, dictsAt, entryAt, hasName, pdfName } from '../objects/dict-entries.ts';
import { breathe, type PageStep } from '../pause.ts';
import { parseContentOps } from './content-ops.ts';
import { decodeStreamBytes, readPageContent } from './page-content.ts';

/** Colour spaces stay: they show nothing, and the default ones apply without being named. */
const KINDS = ['XObject', 'Font', 'Pattern', 'Shading', 'ExtGState', 'Properties'] as const;
type Kind = (typeof KINDS)[number];

/** The operators that name a resource: its kind, and which operand holds the name. */
export const NAMING_OPERATORS = new Map<string, [Kind, number]>([
  ['Do', ['XObject', -1]],
  ['Tf', ['Font', -2]],
  ['scn', ['Pattern', -1]],
  ['SCN', ['Pattern', -1]],
  ['sh', ['Shading', -1]],
  ['gs', ['ExtGState', -1]],
  ['BDC', ['Properties', -1]],
  ['DP', ['Properties', -1]],
]);

type Use = [kind: Kind, name: PDFName];

function usesIn(content: Uint8Array): Use[] {
  const uses = new Map<string, Use>();
  for (const { operator, operands } of parseContentOps(content)) {
    const naming = NAMING_OPERATORS.get(operator);
    const operand = naming && operands.at(naming[1]);
    if (!naming || operand?.type !== 'name') continue;
    const key = `${naming[0]} ${operand.value}`;
    if (!uses.has(key)) uses.set(key, [naming[0], pdfName(operand.value)]);
  }
  return [...uses.values()];
}

/** The page's own resources and those of the nodes above it: some readers look in all of them. */
export function resourceChain(page: PDFPage): PDFDict[] {
  const nodes = new Set<PDFDict>();
  for (let node: PDFDict | undefined = page.node; node && !nodes.has(node); node = dictAt(node, 'Parent')) {
    nodes.add(node);
  }
  return [...nodes].flatMap((node) => dictAt(node, 'Resources') ?? []);
}

/** Content that a resource brings along, with the resources meant for it. */
interface Drawing {
  streams: PDFObject[];
  resources: PDFDict | undefined;
}

/** A form, a tiling pattern, the glyphs of a Type 3 font, or the group of a soft mask. */
export function drawingOf(doc: PDFDocument, value: PDFObject | undefined): Drawing | undefined {
  const object = resolveObject(doc, value);
  const dict = resolveDict(doc, object);
  const resources = dictAt(dict, 'Resources');
  if (object instanceof PDFStream) {
    return hasName(dict, 'Subtype', 'Image') ? undefined : { streams: [object], resources };
  }
  const glyphs = dictAt(dict, 'CharProcs');
  if (glyphs) return { streams: glyphs.values(), resources };
  const group = entryAt(dictAt(dict, 'SMask'), 'G');
  return group instanceof PDFStream ? drawingOf(doc, group) : undefined;
}

const listsOf = (resources: PDFDict) => KINDS.flatMap((kind) => dictAt(resources, kind) ?? []);

function listedIn(doc: PDFDocument, chain: readonly PDFDict[]): Set<PDFObject> {
  const listed = new Set<PDFObject>();
  const lists = new Set(chain.flatMap((resources) => listsOf(resources)));
  for (const list of lists) {
    for (const value of list.values()) {
      if (listed.has(value)) continue;
      listed.add(value);
      const inner = drawingOf(doc, value)?.resources;
      if (inner) for (const innerList of listsOf(inner)) lists.add(innerList);
    }
  }
  return listed;
}

/**
 * The fonts that a piece of the page's content writes with and that hold only its letters, and the pictures of letters
 * that no font has. These tell the deleted text to whoever looks, in the order in which it was written.
 */
export function letterShapesIn(doc: PDFDocument, page: PDFPage, content: Uint8Array): PDFObject[] {
  const chain = resourceChain(page);
  const named = (wanted: Kind) =>
    usesIn(content)
      .filter(([kind]) => kind === wanted)
      .flatMap(
        ([, name]) =>
          chain
            .map((list) => dictAt(list, wanted))
            .find((list) => list?.has(name))
            ?.get(name) ?? [],
      );
  const fonts = named('Font').filter((font) => entryAt(resolveDict(doc, font), 'DescendantFonts'));
  return [...fonts, ...named('XObject')];
}

/** Everything the page's resources list, at any depth. Taken before a change, it is what that change may leave unused. */
export function listedResources(doc: PDFDocument, page: PDFPage): Set<PDFObject> {
  return listedIn(doc, resourceChain(page));
}

/** The streams among an annotation's appearances and button icons. */
export function appearanceStreams(doc: PDFDocument, annotation: PDFDict | undefined): PDFStream[] {
  return ['AP', 'MK']
    .flatMap((key) => dictAt(annotation, key)?.values() ?? [])
    .map((value) => resolveObject(doc, value))
    .flatMap((look) => (look instanceof PDFDict ? look.values().map((state) => resolveObject(doc, state)) : [look]))
    .filter((look) => look instanceof PDFStream);
}

/** Follows content into everything it draws and notes, for each list of resources met, the names in use. */
class Usage {
  readonly used = new Map<PDFDict, Set<PDFName>>();
  private readonly doc: PDFDocument;
  /** By resource: what its content names without listing it, which readers look up where it is drawn. */
  private readonly borrowed = new Map<PDFObject | undefined, Use[]>();

  constructor(doc: PDFDocument) {
    this.doc = doc;
  }

  private namesOf(list: PDFDict): Set<PDFName> {
    const names = this.used.get(list) ?? new Set();
    this.used.set(list, names);
    return names;
  }

  /** Content that can't be read may use anything. */
  private usesOf(read: () => (Uint8Array | null)[], chain: readonly PDFDict[]): Use[] {
    try {
      return read().flatMap((content) => (content ? usesIn(content) : []));
    } catch {
      return chain.flatMap((resources) => KINDS.flatMap((kind) => this.all(resources, kind)));
    }
  }

  all(resources: PDFDict, kind: Kind): Use[] {
    return (dictAt(resources, kind)?.keys() ?? []).map((name) => [kind, name]);
  }

  /** Gives the uses that the chain doesn't list. */
  note(uses: readonly Use[], chain: readonly PDFDict[]): Use[] {
    for (const resources of chain) for (const list of listsOf(resources)) this.namesOf(list);
    const missing: Use[] = [];
    const open = new Set(uses);
    for (const use of open) {
      const [kind, name] = use;
      const list = chain.map((resources) => dictAt(resources, kind)).find((found) => found?.has(name));
      if (!list) missing.push(use);
      else {
        this.namesOf(list).add(name);
        for (const borrowed of this.noteResource(list.get(name))) open.add(borrowed);
      }
    }
    return missing;
  }

  noteContent(read: () => (Uint8Array | null)[], chain: readonly PDFDict[]): Use[] {
    return this.note(this.usesOf(read, chain), chain);
  }

  noteResource(value: PDFObject | undefined): Use[] {
    const object = resolveObject(this.doc, value);
    const known = this.borrowed.get(object);
    if (known) return known;
    // Set beforehand, since a form may draw itself.
    this.borrowed.set(object, []);
    const drawing = drawingOf(this.doc, object);
    if (!drawing) return [];
    const read = () => drawing.streams.map((stream) => decodeStreamBytes(this.doc, stream));
    const borrowed = this.noteContent(read, drawing.resources ? [drawing.resources] : []);
    this.borrowed.set(object, borrowed);
    return borrowed;
  }
}

/** Careless copying leaves widgets with an old number as their parent, now a picture's, which they keep in the file. */
function dropFalseParent(annotation: PDFDict): void {
  if (entryAt(annotation, 'Parent') instanceof PDFStream) annotation.delete(pdfName('Parent'));
}

/** Stops after each page, and gives the number of entries removed. */
function* dropPageByPage(doc: PDFDocument, only?: ReadonlySet<PDFObject>): Generator<void, number> {
  const usage = new Usage(doc);
  const verdicts = new Map<PDFDict, boolean>();
  const matters = (resources: PDFDict | undefined) => {
    if (!only || !resources) return !only;
    const verdict = verdicts.get(resources) ?? [...listedIn(doc, [resources])].some((value) => only.has(value));
    verdicts.set(resources, verdict);
    return verdict;
  };
  const defaults = dictAt(dictAt(doc.catalog, 'AcroForm'), 'DR');
  const formChain = defaults ? [defaults] : [];
  // Fields name these fonts outside of any content.
  if (defaults) usage.note(usage.all(defaults, 'Font'), formChain);

  for (const page of doc.getPages()) {
    const chain = resourceChain(page);
    if (chain.some(matters)) usage.noteContent(() => [readPageContent(doc, page)], chain);
    const annotations = dictsAt(page.node, 'Annots');
    for (const annotation of annotations) dropFalseParent(annotation);
    for (const look of annotations.flatMap((annotation) => appearanceStreams(doc, annotation))) {
      const around = [...formChain, ...chain];
      if (![dictAt(look.dict, 'Resources'), ...around].some(matters)) continue;
      usage.note(usage.noteResource(look), around);
    }
    yield;
  }

  let dropped = 0;
  for (const [list, names] of usage.used) {
    for (const [name, value] of list.entries()) {
      if (!names.has(name) && (!only || only.has(value)) && list.delete(name)) dropped++;
    }
  }
  return dropped;
}

/**
 * Removes the entries that neither a page nor an appearance uses and gives their number. With `only`, taken from
 * `listedResources`, all others stay, and pages that list none of these aren't read.
 */
export function dropUnusedResources(doc: PDFDocument, only?: ReadonlySet<PDFObject>): number {
  const pages = dropPageByPage(doc, only);
  let step = pages.next();
  while (!step.done) step = pages.next();
  return step.value;
}

/** The same without stopping the window. Nobody may change the document meanwhile. */
export async function dropUnusedResourcesBreathing(
  doc: PDFDocument,
  only?: ReadonlySet<PDFObject>,
  onPage: PageStep = breathe,
): Promise<number> {
  const pages = dropPageByPage(doc, only);
  let step = pages.next();
  for (let pageIndex = 0; !step.done; pageIndex++) {
    await onPage(pageIndex);
    step = pages.next();
  }
  return step.value;
}
