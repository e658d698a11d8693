/** What keeps a compressed file large, for people who have to get below a limit. */

import { type PDFDict, type PDFDocument, type PDFObject, PDFRawStream } from '@cantoo/pdf-lib';
import { dictAt, entryAt, hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { readColorSpace } from '../../pdf/resources/color-space.ts';
import { formatByteSize } from '../../ui/formats.ts';

/** Less isn't what makes a file large. */
const LEAST_SHARE = 0.1;
/**
 * Both limits must be met: in a file of 1,000,000 bytes this one decides, above 2,000,000 the
 * share does.
 */
const LEAST_BYTES = 200_000;

const ATTACHMENTS = 'Anlagen';
const TRANSPARENT = 'durchsichtige Bilder, die bleiben, wie sie sind';
const FOR_PRINT = 'Bilder in Druckfarben, die bleiben, wie sie sind';
const OTHER = 'Bilder, die sich nicht neu berechnen lassen';
const AT_LEVEL = 'Bilder in der Auflösung dieser Stufe';
const ALL = 'Bilder';

const hasMask = (dict: PDFDict) => ['SMask', 'Mask'].some((key) => entryAt(dict, key) !== undefined);

/**
 * Four components count whatever the family, so a CMYK profile does too. A space that can't be
 * read counts as not for print.
 */
function isForPrint(doc: PDFDocument, dict: PDFDict): boolean {
  const space = readColorSpace(doc, entryAt(dict, 'ColorSpace'));
  return !!space && (space.components === 4 || ['Separation', 'DeviceN'].includes(space.family));
}

/** `atLevel`: the pictures that were computed anew or are fine enough already; undefined when none was to be changed. */
export function describeLargeParts(doc: PDFDocument, fileSize: number, atLevel?: ReadonlySet<PDFObject>): string {
  const streams = doc.context.enumerateIndirectObjects().filter((entry) => entry[1] instanceof PDFRawStream);
  // A mask is an image like others and only known by who points to it. The raw entries are
  // collected, not what they lead to, because they are compared with the references of the streams
  // below.
  const masks = new Set<PDFObject | undefined>();
  for (const [, stream] of streams) {
    const { dict } = stream as PDFRawStream;
    masks.add(dict.get(pdfName('SMask'))).add(dict.get(pdfName('Mask')));
  }
  const sizes = new Map<string, number>();
  for (const [ref, stream] of streams) {
    const { dict, contents } = stream as PDFRawStream;
    // The first match wins: a CMYK picture with a mask is reported as transparent, and one in
    // `atLevel` is never looked at further.
    const kindOfPicture = () => {
      if (!atLevel) return ALL;
      if (atLevel.has(ref)) return AT_LEVEL;
      if (hasMask(dict) || masks.has(ref)) return TRANSPARENT;
      return isForPrint(doc, dict) ? FOR_PRINT : OTHER;
    };
    // The type is optional for embedded files, so their parameters identify them too.
    const isAttachment = hasName(dict, 'Type', 'EmbeddedFile') || !!dictAt(dict, 'Params');
    const kind = hasName(dict, 'Subtype', 'Image') ? kindOfPicture() : isAttachment && ATTACHMENTS;
    if (kind) sizes.set(kind, (sizes.get(kind) ?? 0) + contents.length);
  }
  // The limits apply to the sum of a kind, not to single streams: ten pictures of 30,000 bytes
  // make 300,000 and can be named.
  const large = [...sizes]
    .filter(([, size]) => size >= LEAST_BYTES && size >= LEAST_SHARE * fileSize)
    .sort((a, b) => b[1] - a[1]);
  return large.length > 0
    ? `Groß sind noch: ${large.map(([k, size]) => `${k} (${formatByteSize(size)})`).join('; ')}.`
    : '';
}
