/**
 * The character map of a composite font: archives know those that the standard lists, and take others only when the file
 * holds them, whole and for the very collection of characters that the font names.
 */

import { type PDFDict, type PDFDocument, PDFName, PDFRef, PDFStream } from '@cantoo/pdf-lib';
import { decodeLatin1, encodeLatin1 } from '../../formats/bytes.ts';
import { readCodeMap } from '../../pdf/fonts/code-map.ts';
import { cmapSections } from '../../pdf/fonts/to-unicode.ts';
import { dictAt, dictsAt, entryAt, numberAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { replaceStreamContent, tryDecodeStream } from '../../pdf/resources/stream-content.ts';

/** The maps that need no file, each with the newest supplement of its collection that it reaches. */
const LISTED_MAPS: Record<string, string> = {
  GB1: 'GB-EUC:0 GBpc-EUC:0 GBK-EUC:2 GBKp-EUC:2 GBK2K:5 UniGB-UCS2:4 UniGB-UTF16:5',
  CNS1: 'B5pc:0 HKscs-B5:6 ETen-B5:0 ETenms-B5:0 CNS-EUC:0 UniCNS-UCS2:3 UniCNS-UTF16:7',
  Japan1:
    '83pv-RKSJ:1 90ms-RKSJ:2 90msp-RKSJ:2 90pv-RKSJ:1 Add-RKSJ:1 EUC:1 Ext-RKSJ:2 :1 UniJIS-UCS2:4 UniJIS-UCS2-HW:4 ' +
    'UniJIS-UTF16:7',
  Korea1: 'KSC-EUC:0 KSCms-UHC:1 KSCms-UHC-HW:1 KSCpc-EUC:0 UniKS-UCS2:1 UniKS-UTF16:1',
};

/**
 * In a font the supplement tells how late an addition its characters may come from, in a map how
 * far the map reaches.
 */
interface Collection {
  registry: string;
  ordering: string;
  supplement: number;
}

/**
 * "GBK-EUC:2" under GB1 becomes the key "GBK-EUC" with ordering GB1 and supplement 2. Names must
 * stay unique over all collections, since a later entry with the same key would replace the
 * earlier one.
 */
const COLLECTIONS = new Map(
  Object.entries(LISTED_MAPS).flatMap(([ordering, maps]) =>
    maps.split(' ').map((map): [string, Collection] => {
      // The entry ":1" splits into an empty name, and under that key `listedMap` finds the maps
      // called just "H" or "V".
      const [name, supplement] = map.split(':');
      return [name, { registry: 'Adobe', ordering, supplement: Number(supplement) }];
    }),
  ),
);

/** "H" and "V" tell the direction of a map; two of them have no other name. */
const listedMap = (name: string) =>
  /(^|-)[HV]$/.test(name) ? COLLECTIONS.get(name.replace(/-?[HV]$/, '')) : undefined;

/**
 * These two lead codes straight to numbers of glyphs and belong to no collection, so they go with
 * any font, without a look at `isPart`.
 */
const isIdentity = (name: string | undefined) => name === 'Identity-H' || name === 'Identity-V';

/** Of a font, or as it stands beside a map. */
function collectionOf(owner: PDFDict): Collection {
  const info = dictAt(owner, 'CIDSystemInfo');
  const text = (key: string) => decodePdfText(entryAt(info, key));
  return { registry: text('Registry'), ordering: text('Ordering'), supplement: numberAt(info, 'Supplement') ?? 0 };
}

/**
 * A font of GB1 with supplement 2 fits GBK-EUC-H, which reaches 2, but not GB-EUC-H, which ends at
 * 0.
 */
const isPart = (font: Collection, map: Collection) =>
  font.registry === map.registry && font.ordering === map.ordering && font.supplement <= map.supplement;

/**
 * These patterns take the first match in the text of a map. A string with brackets inside doesn't
 * match and counts as not stated.
 */
const REGISTRY = /\/Registry\s*\(([^()]*)\)/;
const ORDERING = /\/Ordering\s*\(([^()]*)\)/;
const SUPPLEMENT = /\/Supplement\s+(\d+)/;
const BASE_MAP = /\/([\w-]+)\s+usecmap\b/;

/** Whole lists of codes, cut so that no run crosses the first byte of its codes. */
function writeCodes(codes: ReadonlyMap<number, number>, digits: number): string {
  const runs: { first: number; last: number; glyph: number }[] = [];
  // A code is compared with the last run alone, so the codes must come in ascending order.
  for (const [code, glyph] of [...codes].sort(([a], [b]) => a - b)) {
    const run = runs.at(-1);
    // Codes 0x41 and 0x42 with glyphs 36 and 37 share a run, as 37 = 36 + 0x42 - 0x41. Code 0x0100
    // opens a new run even if its glyph follows on, because the codes of one range may differ in
    // their last byte alone.
    const follows = run && code === run.last + 1 && glyph === run.glyph + code - run.first && code % 256 !== 0;
    if (follows) run.last = code;
    else runs.push({ first: code, last: code, glyph });
  }
  const hex = (code: number) => `<${code.toString(16).padStart(digits, '0')}>`;
  const sections: string[] = [];
  // The format allows 100 ranges in a block, so 250 runs become blocks of 100, 100 and 50, each
  // headed by its own count.
  for (let at = 0; at < runs.length; at += 100) {
    const part = runs.slice(at, at + 100).map(({ first, last, glyph }) => `${hex(first)} ${hex(last)} ${glyph}`);
    sections.push(`${part.length} begincidrange\n${part.join('\n')}\nendcidrange`);
  }
  return sections.join('\n');
}

/** What the font's own map says, in the form that the standard describes, but for the codes in `changed`. */
function writeMap(
  doc: PDFDocument,
  font: PDFDict,
  { registry, ordering, supplement }: Collection,
  changed?: ReadonlyMap<number, number>,
): PDFRef | undefined {
  const map = readCodeMap(doc, entryAt(font, 'Encoding'));
  // Without knowing where the codes lead there is nothing to write; callers take undefined as a
  // sign to leave the encoding alone.
  if (!map.known) return undefined;
  const digits = map.twoByte ? 4 : 2;
  const last = 16 ** digits - 1;
  const codes = new Map<number, number>();
  // Goes through every possible code, 256 or 65536 of them, since the map can be asked for single
  // codes only by number.
  for (let code = 0; code <= last; code++) {
    const glyph = changed?.get(code) ?? map.glyph(code);
    // Glyph 0 needs no entry: a code that a map leaves out leads there by itself.
    if (glyph > 0 && glyph <= LAST_CID) codes.set(code, glyph);
  }
  const info = `/Registry (${registry}) def\n/Ordering (${ordering}) def\n/Supplement ${supplement} def`;
  const text = `/CIDInit /ProcSet findresource begin
12 dict begin
begincmap
/CIDSystemInfo 3 dict dup begin
${info}
end def
/CMapName /Codes def
/CMapType 1 def
/WMode 0 def
1 begincodespacerange
<${'0'.repeat(digits)}> <${'f'.repeat(digits)}>
endcodespacerange
${writeCodes(codes, digits)}
endcmap
CMapName currentdict /CMap defineresource pop
end
end`;
  // Direction and collection stand here and in the text, and `hasSoundCodeMap` wants both places
  // to agree.
  const entries = {
    Type: 'CMap',
    CMapName: 'Codes',
    WMode: 0,
    CIDSystemInfo: dictAt(dictsAt(font, 'DescendantFonts')[0], 'CIDSystemInfo')!,
  };
  return doc.context.register(doc.context.flateStream(encodeLatin1(text), entries));
}

/**
 * What the text of an embedded map says, apart from its dictionary, which may claim something
 * else.
 */
interface StatedMap {
  content: string;
  collection: Collection;
  /** Direction and base are what the standard allows. */
  isWhole: boolean;
}

/**
 * The highest number of a glyph that fits into two bytes.
 */
const LAST_CID = 0xffff;

function readStatedMap(doc: PDFDocument, encoding: PDFStream): StatedMap {
  const content = decodeLatin1(tryDecodeStream(doc, encoding) ?? new Uint8Array());
  const named = entryAt(encoding.dict, 'UseCMap');
  // The text goes before the dictionary. A `UseCMap` that isn't a name gives a base that no list
  // has, so the map isn't whole; without any base this stays undefined, which is allowed.
  const base = BASE_MAP.exec(content)?.[1] ?? (named instanceof PDFName ? named.decodeText() : named && '');
  const isVertical = /\/WMode\s+1\b/.test(content);
  const isWithin = !cmapSections(content, 'cidrange')
    .concat(cmapSections(content, 'cidchar'))
    .some((section) =>
      Array.from(section.matchAll(/(?:<([\da-f]+)>\s*)?<([\da-f]+)>\s*(\d+)/gi), ([, first, last, cid]) => {
        // The end of a range counts, not its start: <0000> <00ff> 65500 reaches 65755 and is out
        // of bounds. A single code has no first part and adds nothing.
        const more = first ? Number.parseInt(last, 16) - Number.parseInt(first, 16) : 0;
        return Number(cid) + more;
      }).some((cid) => cid > LAST_CID),
    );
  return {
    content,
    collection: {
      registry: REGISTRY.exec(content)?.[1] ?? '',
      ordering: ORDERING.exec(content)?.[1] ?? '',
      supplement: Number(SUPPLEMENT.exec(content)?.[1] ?? 0),
    },
    isWhole:
      isWithin &&
      isVertical === (numberAt(encoding.dict, 'WMode') === 1) &&
      (base === undefined || isIdentity(base) || listedMap(base) !== undefined),
  };
}

/**
 * Fonts without descendants pass at once. A named map is judged by its name, an embedded one by
 * text and dictionary, which must both cover the collection of the font; any other encoding, or
 * none, fails.
 */
export function hasSoundCodeMap(doc: PDFDocument, font: PDFDict): boolean {
  const [inner] = dictsAt(font, 'DescendantFonts');
  if (!inner) return true;
  const own = collectionOf(inner);
  const encoding = entryAt(font, 'Encoding');
  if (encoding instanceof PDFName) {
    const listed = listedMap(encoding.decodeText());
    return isIdentity(encoding.decodeText()) || (listed !== undefined && isPart(own, listed));
  }
  if (!(encoding instanceof PDFStream)) return false;
  const { content, collection, isWhole } = readStatedMap(doc, encoding);
  // Sections with "bf" lead to text instead of glyphs and belong in a ToUnicode map, so they rule
  // out an encoding.
  return (
    isWhole &&
    isPart(own, collectionOf(encoding.dict)) &&
    isPart(own, collection) &&
    !/\bbeginbf(char|range)\b/.test(content)
  );
}

/** Leads some codes to other glyphs. */
export function changeCodeMap(doc: PDFDocument, font: PDFDict, changed: ReadonlyMap<number, number>): void {
  // Codes that aren't in `changed` keep their glyphs. The result is a new object, so fonts that
  // share the old map don't change with this one.
  const written = writeMap(doc, font, collectionOf(dictsAt(font, 'DescendantFonts')[0]), changed);
  if (written) font.set(pdfName('Encoding'), written);
}

/** Changes the map where the file tells what it must say. */
export function mendCodeMap(doc: PDFDocument, font: PDFDict): void {
  const [inner] = dictsAt(font, 'DescendantFonts');
  // This also ends the work for fonts without descendants, so `inner` is there from here on.
  if (hasSoundCodeMap(doc, font)) return;
  const own = collectionOf(inner);
  const encoding = entryAt(font, 'Encoding');
  if (encoding instanceof PDFName) {
    const listed = listedMap(encoding.decodeText());
    // The map leads to no characters of later supplements, so the font can't show any either.
    if (listed && own.supplement > listed.supplement)
      dictAt(inner, 'CIDSystemInfo')?.set(pdfName('Supplement'), doc.context.obj(listed.supplement));
  }
  // `entryAt` gives the stream itself, but replacing its content further down takes the reference.
  const ref = font.get(pdfName('Encoding'));
  if (!(encoding instanceof PDFStream && own.ordering)) return;
  // Writing the map anew comes first. Only if its codes can't be read is the old text kept and
  // corrected.
  const written = writeMap(doc, font, own);
  if (written) font.set(pdfName('Encoding'), written);
  const { content, collection, isWhole } = readStatedMap(doc, encoding);
  // Correcting the collection helps only where direction, base and range of glyphs are in order
  // already, and where the text names an ordering to replace.
  if (written || !isWhole || !collection.ordering || !(ref instanceof PDFRef)) return;
  const changed = content
    .replace(REGISTRY, `/Registry (${own.registry})`)
    .replace(ORDERING, `/Ordering (${own.ordering})`)
    .replace(SUPPLEMENT, `/Supplement ${own.supplement}`);
  const { dict } = replaceStreamContent(doc, ref, encoding, encodeLatin1(changed));
  // The dictionary must follow the text, or `isPart` would still refuse the map by its old
  // collection.
  dict.set(pdfName('CIDSystemInfo'), dictAt(inner, 'CIDSystemInfo')!);
}
