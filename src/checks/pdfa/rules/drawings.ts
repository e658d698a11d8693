/**
 * What pages and comments really draw, down into forms, patterns and drawn letters. PDF/A doesn't judge what is only
 * listed: programs leave old pictures and fonts in their lists.
 */

import { PDFArray, PDFDict, type PDFDocument, type PDFObject, PDFStream } from '@cantoo/pdf-lib';
import { pageAnnots } from '../../../pdf/annotations/annotation-look.ts';
import { type ContentOp, someContentOp } from '../../../pdf/content/content-ops.ts';
import { dictAt, dictOf, dictsAt, entryAt, hasName, itemsOf, numberAt } from '../../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../../pdf/objects/walk-dicts.ts';
import { breathe } from '../../../pdf/pause.ts';
import { pageResources, tryDecodeStream, tryReadPage } from '../../../pdf/resources/stream-content.ts';

/** The kinds of resources that operators name, with their last operand. */
export const RESOURCE_KINDS: ReadonlyMap<string, string> = new Map([
  ['Tf', 'Font'],
  ['Do', 'XObject'],
  ['gs', 'ExtGState'],
  ['sh', 'Shading'],
  ['cs', 'ColorSpace'],
  ['CS', 'ColorSpace'],
  ['scn', 'Pattern'],
  ['SCN', 'Pattern'],
]);

export interface Drawing {
  /** Undefined for one that can't be read. */
  content: Uint8Array | undefined;
  /** The resources that the content brings itself. */
  own: PDFDict | undefined;
  /** Those of what draws it. */
  around: PDFDict | undefined;
  /** Where the profiles for device colours are looked up. Those around a form don't count in it. */
  defaults: PDFDict | undefined;
}

export function namedResource({ own, around }: Drawing, kind: string, name: string): PDFObject | undefined {
  return entryAt(dictAt(own, kind), name) ?? entryAt(dictAt(around, kind), name);
}

interface Unread {
  stream: PDFStream;
  own: PDFDict | undefined;
  around: PDFDict | undefined;
}

/** What belongs to an object that is drawn. */
const PARTS = ['SMask', 'Mask', 'ColorSpace', 'Shading', 'ExtGState', 'FontDescriptor', 'G'];

class UsedObjects {
  readonly all = new Set<PDFObject>();
  readonly unread: Unread[] = [];

  add(object: PDFObject | undefined, around?: PDFDict): void {
    if (!object || this.all.has(object)) return;
    this.all.add(object);
    if (object instanceof PDFArray) for (const item of itemsOf(object)) if (item instanceof PDFArray) this.add(item);
    const dict = dictOf(object);
    const own = dictAt(dict, 'Resources');
    const isContent = entryAt(dict, 'BBox') || hasName(dict, 'Subtype', 'Form') || numberAt(dict, 'PatternType') === 1;
    if (object instanceof PDFStream && isContent) this.unread.push({ stream: object, own, around });
    for (const key of PARTS) this.add(entryAt(dict, key), around);
    for (const font of dictsAt(dict, 'DescendantFonts')) this.add(font);
    // A graphics state may choose a font.
    const chosen = entryAt(dict, 'Font');
    if (chosen instanceof PDFArray) this.add(itemsOf(chosen)[0], around);
    const glyphs = dictAt(dict, 'CharProcs');
    for (const name of glyphs?.keys() ?? []) {
      const stream = glyphs!.lookup(name);
      if (!(stream instanceof PDFStream) || this.all.has(stream)) continue;
      this.all.add(stream);
      this.unread.push({ stream, own, around });
    }
  }

  addNamed(drawing: Drawing, { operator, operands }: ContentOp): void {
    const kind = RESOURCE_KINDS.get(operator);
    const name = operands[operator === 'Tf' ? 0 : operands.length - 1];
    if (kind && name?.type === 'name')
      this.add(namedResource(drawing, kind, name.value), drawing.own ?? drawing.around);
  }

  addAppearances(annot: PDFDict, around: PDFDict | undefined): void {
    const looks = dictAt(annot, 'AP');
    for (const key of ['N', 'D', 'R']) {
      const look = entryAt(looks, key);
      const states = look instanceof PDFDict ? look.keys().map((name) => look.lookup(name)) : [look];
      for (const state of states) this.add(state, around);
    }
  }
}

/** Listed, but not used by anything that is drawn, with what belongs to it alone. */
function idleObjects(doc: PDFDocument, used: ReadonlySet<PDFObject>): Set<PDFObject> {
  const idle = new UsedObjects();
  walkDicts(doc, (dict) => {
    for (const kind of new Set(RESOURCE_KINDS.values())) {
      const listed = entryAt(dict, kind);
      if (!(listed instanceof PDFDict)) continue;
      for (const [key] of listed.entries()) {
        const object = listed.lookup(key);
        // Those count wherever a device colour is used.
        if (object && !used.has(object) && !/^\/Default(Gray|RGB|CMYK)$/.test(`${key}`)) idle.add(object);
      }
    }
  });
  return new Set([...idle.all].filter((object) => !used.has(object)));
}

/** What older versions of the file left in it: nothing leads there any more. */
function lostObjects(doc: PDFDocument): Set<PDFObject> {
  const { context } = doc;
  const reached = new Set<PDFObject>();
  const open: (PDFObject | undefined)[] = [context.trailerInfo.Root, context.trailerInfo.Info];
  while (open.length > 0) {
    const object = context.lookup(open.pop());
    if (!object || reached.has(object)) continue;
    if (object instanceof PDFArray) open.push(...object.asArray());
    else if (object instanceof PDFStream) open.push(object.dict);
    else if (object instanceof PDFDict) open.push(...object.values());
    else continue;
    reached.add(object);
  }
  const lost = new Set<PDFObject>();
  walkDicts(doc, (dict, stream) => {
    if (!reached.has(dict)) lost.add(dict).add(stream ?? dict);
  });
  return lost;
}

/** `begin` gives what looks at each operation of a drawing. Gives what nothing draws with. */
export async function readDrawings(
  doc: PDFDocument,
  begin: (drawing: Drawing) => (op: ContentOp) => void,
): Promise<ReadonlySet<PDFObject>> {
  const used = new UsedObjects();
  const read = async (drawing: Drawing) => {
    const visit = begin(drawing);
    someContentOp(drawing.content ?? new Uint8Array(), (op) => {
      used.addNamed(drawing, op);
      visit(op);
    });
    await breathe();
  };
  for (const page of doc.getPages()) {
    const around = pageResources(page);
    await read({ content: tryReadPage(page), own: dictAt(page.node, 'Resources'), around, defaults: around });
    for (const annot of pageAnnots(page)) used.addAppearances(annot, around);
    for (let next = used.unread.pop(); next; next = used.unread.pop()) {
      const { stream, own } = next;
      await read({ content: tryDecodeStream(doc, stream), own, around: next.around, defaults: own });
    }
  }
  return new Set([...idleObjects(doc, used.all), ...lostObjects(doc)]);
}
