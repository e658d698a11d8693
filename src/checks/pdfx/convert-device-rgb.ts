/** Marks every use of DeviceRGB as sRGB. No colour value changes: the print shop converts them with its own profile. */

import {
  getDefaultSRGBProfile,
  PDFArray,
  PDFDict,
  type PDFDocument,
  type PDFObject,
  type PDFRef,
} from '@cantoo/pdf-lib';
import type { ContentOp } from '../../pdf/content/content-ops.ts';
import { serializeOperand } from '../../pdf/content/content-write.ts';
import { readPageContent, spliceContent, writePageContent } from '../../pdf/content/page-content.ts';
import { ensureDict, entryAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { breathe } from '../../pdf/pause.ts';
import { innerContents } from '../../pdf/resources/inner-contents.ts';
import {
  ensureOwnResources,
  ensurePageResources,
  replaceStreamContent,
  tryDecodeStream,
  uniqueResourceName,
} from '../../pdf/resources/stream-content.ts';
import { COLOR_SPACE_KEYS, deviceRgbOps } from './device-rgb.ts';
import { rgbImageObject } from './inline-image-object.ts';

/** Where in its array a space names the space it rests on. */
const BASE_POSITIONS = new Map<PDFObject | undefined, number>([
  [pdfName('Indexed'), 1],
  [pdfName('Pattern'), 1],
  [pdfName('Separation'), 2],
  [pdfName('DeviceN'), 2],
]);

/**
 * Ends the recursion in a space that rests on itself. Real nesting is shallow: a pattern over an
 * indexed space over a spot colour is three steps from its base.
 */
const MAX_SPACE_DEPTH = 8;

/**
 * One converter serves the whole document: pages, inner contents and dictionaries share its one
 * sRGB space, and the count adds up over all of them.
 */
class DeviceRgbConverter {
  readonly doc: PDFDocument;
  ref: PDFRef | undefined;
  changed = 0;

  constructor(doc: PDFDocument) {
    this.doc = doc;
  }

  /** Made when first needed, so that a document without RGB gains nothing. */
  get srgb(): PDFRef {
    const { context } = this.doc;
    // Two objects are registered once: the compressed profile, with N for its three components,
    // and the array that names it. Later reads give the same reference, which spaceName relies on
    // when it compares.
    this.ref ??= context.register(
      context.obj(['ICCBased', context.register(context.flateStream(getDefaultSRGBProfile(), { N: 3 }))]),
    );
    return this.ref;
  }

  /** What to store in the value's place. Arrays change in place. */
  space(value: PDFObject, depth = 0): PDFObject {
    // Only the look goes through the reference. An unchanged value is handed back as it came, so a
    // shared space stays shared.
    const space = this.doc.context.lookup(value);
    // pdf-lib keeps one object for each name, so names can be compared by identity.
    if (space === pdfName('DeviceRGB')) {
      this.changed++;
      return this.srgb;
    }
    if (!(space instanceof PDFArray)) return value;
    if (depth > MAX_SPACE_DEPTH) throw new Error('Ein Farbraum des Dokuments verweist auf sich selbst.');
    // A family that isn't in the table gets the array's size as its position, which the next line
    // skips. That includes ICCBased, so a space already converted isn't touched or counted again.
    // For a Separation the position is 2, after the family and the colorant's name.
    const position = BASE_POSITIONS.get(space.lookup(0)) ?? space.size();
    if (position < space.size()) space.set(position, this.space(space.get(position), depth + 1));
    return value;
  }

  /**
   * Under these keys stands either a single space, as in an image, or a dictionary of named
   * spaces, as in resources.
   */
  dict(dict: PDFDict): void {
    for (const key of COLOR_SPACE_KEYS) {
      // Resolved to tell the two cases apart; for a single space the raw entry is what gets
      // converted, so that a reference stays one.
      const value = entryAt(dict, key);
      if (value instanceof PDFDict) for (const [name, space] of value.entries()) value.set(name, this.space(space));
      else if (value) dict.set(pdfName(key), this.space(dict.get(pdfName(key))!));
    }
  }

  /** Undefined when nothing changes; only otherwise are the resources asked for. */
  content(bytes: Uint8Array | undefined, resources: () => PDFDict): Uint8Array | undefined {
    let space: string | undefined;
    // Each operator found is replaced in its own byte range. "1 0 0 rg" becomes "/PVsRGB cs 1 0 0
    // sc", and the capital forms do the same for strokes.
    const edits = deviceRgbOps(bytes).flatMap((op) => {
      const { operator, start, end } = op;
      if (operator === 'BI') {
        // Without a name the image couldn't be turned into an object; it stays as it is and isn't
        // counted.
        const name = this.inlineImage(bytes!, op, resources());
        return name ? [{ start, end, text: `/${name} Do` }] : [];
      }
      // Chosen at the first operator that needs it and kept for the rest of this content, whose
      // resources are the same throughout.
      space ??= this.spaceName(resources());
      // Only the selection changes. The sc operators after it keep their three numbers, which fit
      // the new space too.
      if (operator === 'cs' || operator === 'CS') return [{ start, end, text: `/${space} ${operator}` }];
      const [select, set] = operator === 'rg' ? ['cs', 'sc'] : ['CS', 'SC'];
      return [{ start, end, text: `/${space} ${select} ${op.operands.map(serializeOperand).join(' ')} ${set}` }];
    });
    this.changed += edits.length;
    return edits.length > 0 ? spliceContent(bytes!, edits) : undefined;
  }

  /**
   * Tries PVsRGB, PVsRGB1, PVsRGB2 and so on. A name is usable when it is free or already stands
   * for this very space, so contents that share resources share the entry.
   */
  private spaceName(resources: PDFDict): string {
    const spaces = ensureDict(resources, 'ColorSpace');
    for (let number = 0; ; number++) {
      const name = `PVsRGB${number || ''}`;
      if ((spaces.get(pdfName(name)) ?? this.srgb) !== this.srgb) continue;
      spaces.set(pdfName(name), this.srgb);
      return name;
    }
  }

  /**
   * Registers the picture as an object and gives the name under which the content can draw it with
   * Do.
   */
  private inlineImage(bytes: Uint8Array, op: ContentOp, resources: PDFDict): string | undefined {
    const image = rgbImageObject(this.doc.context, bytes, op, this.srgb);
    if (!image) return undefined;
    const images = ensureDict(resources, 'XObject');
    const name = uniqueResourceName(images, 'PVImg');
    images.set(pdfName(name), this.doc.context.register(image));
    return name;
  }
}

/** Gives the number of replacements. */
export async function convertDeviceRgb(doc: PDFDocument): Promise<number> {
  const converter = new DeviceRgbConverter(doc);
  for (const page of doc.getPages()) {
    // The resources are passed as a function because asking for them may change the page; it is
    // called only once an RGB operator has turned up.
    const content = converter.content(readPageContent(doc, page), () => ensurePageResources(page));
    if (content) writePageContent(doc, page, content);
    await breathe();
  }
  for (const { ref, stream, owner, parent } of innerContents(doc)) {
    // The same for contents outside the pages' own streams, each with the resources of its owner.
    const content = converter.content(tryDecodeStream(doc, stream), () => ensureOwnResources(owner, parent));
    if (content) replaceStreamContent(doc, ref, stream, content);
    await breathe();
  }
  // If the walk meets what was added above, it finds the ICCBased space there and leaves it, so
  // nothing counts twice.
  walkDicts(doc, (dict) => converter.dict(dict));
  return converter.changed;
}
