/** For tests: pages from written content, and a profile that passes for a print shop's. */

import type { PDFContext, PDFDocument } from '@cantoo/pdf-lib';
import profileUrl from 'pdfjs-dist/iccs/CGATS001Compat-v2-micro.icc?url';
import { encodeLatin1 } from '../../formats/bytes.ts';
import { readAsset } from '../../formats/read-asset.ts';
import { writePageContent } from '../../pdf/content/page-content.ts';
import { createPdf } from '../../pdf/document.ts';
import { pdfName } from '../../pdf/objects/dict-entries.ts';

/**
 * Taken from the signature of pdf-lib's `stream`, so the fixtures accept exactly the literals that
 * it can turn into PDF objects.
 */
type Entries = NonNullable<Parameters<PDFContext['stream']>[1]>;

/** The rendering engine's CMYK profile, which is a scanner's unless `deviceClass` says otherwise. */
export async function printerProfileBytes(deviceClass = 'prtr'): Promise<Uint8Array> {
  const bytes = await readAsset(profileUrl, 'Das Farbprofil');
  // Bytes 12 to 15 of an ICC header hold the device class. The value must have four letters, or it
  // would leave old ones standing or run into the next field.
  bytes.set(encodeLatin1(deviceClass), 12);
  return bytes;
}

/**
 * Names a font without a descriptor or font file, so it counts as not embedded.
 */
export const helvetica = (BaseFont = 'Helvetica') => ({ Type: 'Font', Subtype: 'Type1', BaseFont });

/** A font whose letters the file draws itself, the first of them for "a". */
export const drawnFont = (CharProcs: object, Widths: readonly number[], FirstChar = 97) => ({
  Type: 'Font',
  Subtype: 'Type3',
  FontBBox: [0, 0, 1000, 1000],
  FontMatrix: [0.001, 0, 0, 0.001, 0, 0],
  FirstChar,
  LastChar: FirstChar + Widths.length - 1,
  Widths,
  Encoding: { Differences: [97, ...Object.keys(CharProcs)] },
  CharProcs,
});

/** A spot colour that looks orange. */
export const spotSpace = (name: string) => [
  'Separation',
  name,
  'DeviceCMYK',
  { FunctionType: 2, Domain: [0, 1], N: 1, C0: [0, 0, 0, 0], C1: [0, 0.6, 1, 0] },
];

/**
 * Bound to one document: `stream`, `object`, `form` and `image` register what they make there and
 * return its reference, which has no meaning in another document.
 */
function builders({ context }: PDFDocument) {
  const stream = (content: string, entries: Entries) =>
    context.register(context.stream(encodeLatin1(content), entries));
  return {
    context,
    stream,
    object: (entries: Entries) => context.register(context.obj(entries)),
    // The given entries come last and so override the defaults, here and for `image`.
    form: (content: string, entries: Entries = {}) =>
      stream(content, { Subtype: 'Form', BBox: [0, 0, 100, 100], ...entries }),
    image: (samples: string, entries: Entries) =>
      stream(samples, { Subtype: 'Image', Width: 1, Height: 1, BitsPerComponent: 8, ...entries }),
  };
}

export type Builders = ReturnType<typeof builders>;

/**
 * Plain entries for the three dictionaries that a test may want to fill; what is left out stays
 * empty or unchanged.
 */
export interface Parts {
  resources?: Entries;
  page?: Entries;
  catalog?: Entries;
}

/** One page of 100 × 100 points. */
export async function documentWith(
  content: string,
  make: (build: Builders) => Parts = () => ({}),
): Promise<PDFDocument> {
  const doc = await createPdf();
  const page = doc.addPage([100, 100]);
  // The parts are built with the document's own context, since their references have to resolve in
  // the document that is returned.
  const parts = make(builders(doc));
  writePageContent(doc, page, encodeLatin1(content));
  // Replaces the page's resources as a whole. `parts.page` is applied afterwards, so a `Resources`
  // entry there would win over `parts.resources`.
  page.node.set(pdfName('Resources'), doc.context.obj(parts.resources ?? {}));
  // Passing the literal through `obj` yields names and values as PDF objects, which can be set on
  // the page one by one.
  for (const [key, value] of doc.context.obj(parts.page ?? {}).entries()) page.node.set(key, value);
  for (const [key, value] of doc.context.obj(parts.catalog ?? {}).entries()) doc.catalog.set(key, value);
  return doc;
}
