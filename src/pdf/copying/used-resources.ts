/**
 * Many programs give all pages one list of resources. A page copied with that list would bring along the pictures of
 * every other page, so the copy keeps only what its content names.
 */

import { type PDFDict, type PDFDocument, PDFName, type PDFObject, type PDFPage, PDFStream } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { decodeStreamBytes } from '../content/page-content.ts';
import { drawingOf } from '../content/unused-resources.ts';
import { resolveDict, resolveItems, resolveObject } from '../object-readers.ts';

const DRAWN_KINDS = ['XObject', 'Pattern', 'Shading'].map((kind) => PDFName.of(kind));
/** Colour spaces stay whole: DefaultRGB and its like work unnamed. */
const KINDS = [...DRAWN_KINDS, PDFName.ExtGState, PDFName.Font];

/** Up to this many fonts are not worth unpacking the content for. */
const FEW_FONTS = 4;

/**
 * Many times faster than parsing. It also finds what only looks like a name, in a text or a picture; that keeps too
 * much, never too little.
 */
const NAME = /\/[^\0\t\n\f\r ()<>[\]{}/%]*/g;

const unescapeName = (name: string) =>
  name.includes('#')
    ? name.replace(/#([0-9a-f]{2})/gi, (_, hex: string) => String.fromCharCode(Number.parseInt(hex, 16)))
    : name;

/** As stored, references not followed. */
export function contentStreams({ doc, node }: PDFPage): PDFObject[] {
  const contents = node.get(PDFName.Contents);
  return resolveObject(doc, contents) instanceof PDFStream ? [contents!] : resolveItems(doc, contents);
}

function entriesOf(doc: PDFDocument, resources: PDFDict | undefined) {
  return KINDS.flatMap((kind) =>
    (resolveDict(doc, resources?.get(kind))?.entries() ?? []).map(([key, value]) => ({
      kind,
      key,
      value,
      name: unescapeName(key.asString()),
    })),
  );
}

function namesIn(doc: PDFDocument, streams: readonly PDFObject[]): Set<string> {
  const text = streams.map((stream) => decodeLatin1(decodeStreamBytes(doc, stream) ?? new Uint8Array())).join(' ');
  return new Set([...new Set(text.match(NAME))].map(unescapeName));
}

/** A new dictionary of the same document, or `resources` itself when there is nothing to leave out or no telling. */
export function usedResources(doc: PDFDocument, resources: PDFDict, streams: readonly PDFObject[]): PDFDict {
  const listed = entriesOf(doc, resources);
  const fonts = listed.filter(({ kind }) => kind === PDFName.Font);
  if (fonts.length <= FEW_FONTS && !listed.some(({ kind }) => DRAWN_KINDS.includes(kind))) return resources;

  const used = new Set<(typeof listed)[number]>();
  const note = (names: Set<string>) => {
    for (const entry of listed) if (names.has(entry.name)) used.add(entry);
  };
  try {
    note(namesIn(doc, streams));
    for (const { value } of used) {
      if (used.size === listed.length) return resources;
      const drawing = drawingOf(doc, value);
      if (!drawing || drawing.resources === resources) continue;
      // What a form names without listing it, readers look up where it is drawn.
      const borrowed = namesIn(doc, drawing.streams);
      for (const { name } of entriesOf(doc, drawing.resources)) borrowed.delete(name);
      note(borrowed);
    }
  } catch {
    // A reader may get further into a damaged stream than we do.
    return resources;
  }

  const kept = resources.clone();
  for (const kind of KINDS) if (kept.has(kind)) kept.set(kind, doc.context.obj({}));
  for (const { kind, key, value } of used) (kept.get(kind) as PDFDict).set(key, value);
  return kept;
}
