/**
 * Many programs give all pages one list of resources. A page copied with that list would bring along the pictures of
 * every other page, so the copy keeps only what its content names.
 */

import { type PDFDict, type PDFDocument, PDFName, type PDFObject, PDFStream } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { decodeStreamBytes } from '../content/page-content.ts';
import { resolveDict, resolveObject, resolveText } from '../object-readers.ts';

const RESOURCES = PDFName.of('Resources');

/** The kinds that hold content of their own. Colour spaces stay whole: DefaultRGB and its like work unnamed. */
const CONTENT_KINDS = ['XObject', 'Pattern', 'Shading', 'ExtGState'].map((kind) => PDFName.of(kind));
const FONT = PDFName.of('Font');

/** Up to this many fonts are not worth unpacking the content for. */
const FEW_FONTS = 4;

/** Also finds what only looks like a name, in a text or a picture; that keeps too much, never too little. */
const NAME = /\/[^\0\t\n\f\r ()<>[\]{}/%]*/g;

const unescapeName = (name: string) =>
  name.replace(/#([0-9a-f]{2})/gi, (_, hex: string) => String.fromCharCode(Number.parseInt(hex, 16)));

/** The streams that a resource draws with the resources of its user, having none of its own. */
function borrowingStreams(doc: PDFDocument, value: PDFObject): PDFObject[] {
  const dict = resolveDict(doc, value);
  if (!dict || dict.has(RESOURCES)) return [];
  const softMask = resolveDict(doc, dict.get(PDFName.of('SMask')))?.get(PDFName.of('G'));
  if (softMask) return borrowingStreams(doc, softMask);
  const letters = resolveDict(doc, dict.get(PDFName.of('CharProcs')));
  if (letters) return letters.values();
  const drawn = resolveText(doc, dict.get(PDFName.of('Subtype'))) === 'Form' || dict.has(PDFName.of('PaintType'));
  return drawn ? [value] : [];
}

/** A new dictionary of the same document, or `resources` itself when there is nothing to leave out or no telling. */
export function usedResources(doc: PDFDocument, resources: PDFDict, streams: readonly PDFObject[]): PDFDict {
  const entriesOf = (kind: PDFName) => resolveDict(doc, resources.get(kind))?.entries() ?? [];
  const drawable = CONTENT_KINDS.slice(0, 3).some((kind) => entriesOf(kind).length > 0);
  if (!drawable && entriesOf(FONT).length <= FEW_FONTS) return resources;

  const kinds = [...CONTENT_KINDS, FONT].filter((kind) => resources.has(kind));
  const listed = kinds.flatMap((kind) =>
    entriesOf(kind).map(([key, value]) => ({ kind, key, value, name: unescapeName(key.asString()) })),
  );
  const names = new Set<string>();
  const read = new Set<PDFObject>();
  for (let open = streams; open.length > 0; ) {
    for (const stream of open) {
      read.add(stream);
      if (!(resolveObject(doc, stream) instanceof PDFStream)) continue;
      try {
        for (const [name] of decodeLatin1(decodeStreamBytes(doc, stream)!).matchAll(NAME)) {
          names.add(name.includes('#') ? unescapeName(name) : name);
        }
      } catch {
        // A reader may get further into a damaged stream than we do.
        return resources;
      }
    }
    open = listed
      .filter(({ name }) => names.has(name))
      .flatMap(({ value }) => borrowingStreams(doc, value))
      .filter((stream) => !read.has(stream));
  }

  const used = resources.clone();
  for (const kind of kinds) used.set(kind, doc.context.obj({}));
  for (const { kind, key, value, name } of listed) if (names.has(name)) (used.get(kind) as PDFDict).set(key, value);
  return used;
}
