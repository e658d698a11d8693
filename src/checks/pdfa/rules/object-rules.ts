/** Rules of PDF/A about single dictionaries and numbers, as a table. `object-findings.ts` has those that are counted. */

import {
  PDFArray,
  type PDFDict,
  type PDFDocument,
  PDFHexString,
  PDFInvalidObject,
  PDFName,
  PDFNumber,
  type PDFObject,
  type PDFPageLeaf,
  type PDFStream,
  PDFString,
} from '@cantoo/pdf-lib';
import { hasSubsetTag } from '../../../pdf/fonts/subset-tag.ts';
import { indirectObjects } from '../../../pdf/library/private-members.ts';
import {
  dictAt,
  dictOf,
  dictsAt,
  entryAt,
  flagAt,
  hasName,
  itemsOf,
  nameAt,
  numberArray,
  numberAt,
} from '../../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../../pdf/objects/walk-dicts.ts';
import { decodePdfText } from '../../../pdf/pdf-strings.ts';
import { tryDecodeStream } from '../../../pdf/resources/stream-content.ts';
import { statedText } from '../../catalog-readers.ts';
import { readIccHeader } from '../../pdfx/print-profile.ts';
import { hasForbiddenKeys, hasForeignScreen, isPostScript } from '../forbidden-keys.ts';
import { leadsToGlyphs, statesWidths } from '../open-font.ts';
import { hasOwnTriggers, judgeActions, judgeAnnotation } from './annotation-rules.ts';
import type { PdfaClaim, Report } from './further-rules.ts';
import { inkLook } from './ink-look.ts';
import { jpeg2000Fault } from './jpeg2000.ts';
import { judgeReplacement } from './level-rules.ts';
import { longestText, MAX_NAME, MAX_TEXT, SMALLEST_REAL } from './limits.ts';
import { unreadableNames } from './name-bytes.ts';
import { isEncryptedApart } from './object-findings.ts';
import { isSoundHex } from './sound-hex.ts';

/**
 * The bound for negative integers; judge takes one off for positive ones. So -2147483648 passes
 * and 2147483648 is reported.
 */
const MAX_INTEGER = 2 ** 31;
/**
 * Both ends are allowed themselves: a side of 3 or of 14,400 passes, one of 2 doesn't.
 */
const [SMALLEST_SIDE, LARGEST_SIDE] = [3, 14_400];
const MAX_ENTRIES = 4095;

/**
 * Checks single values against the bounds of one part and compares inks across the document. One
 * instance has to serve all values, because `inks` carries what earlier calls have seen.
 */
class ValueJudge {
  /** What each special colour was described by first. */
  private readonly inks = new Map<string, string>();

  constructor(
    private readonly doc: PDFDocument,
    private readonly part: number,
    private readonly idle: ReadonlySet<PDFObject>,
    private readonly report: Report,
  ) {}

  /** Goes into arrays, but not into dictionaries. */
  judge(value: PDFObject): void {
    // A reference fits none of the branches and is passed over. What it leads to gets its own turn
    // when judgeObjects goes through the indirect objects.
    const { part, report } = this;
    if (value instanceof PDFNumber) {
      const number = value.asNumber();
      // Judged by how the number is written, since integers and reals have different bounds. In
      // the first part 40000 passes as an integer, while 40000.5 is beyond the 32,767 for reals.
      const isWhole = !value.toString().includes('.');
      const limit = isWhole ? MAX_INTEGER : part === 1 ? 32_767 : 3.403e38;
      // Zero is exempt, as it is no value that got lost. From the second part on 1e-39 is
      // reported, being smaller than what readers can tell from nothing.
      const isLost = part > 1 && number !== 0 && Math.abs(number) < SMALLEST_REAL;
      if (isLost || number > (isWhole ? limit - 1 : limit) || number < -limit) report('limits', `Zahl ${value}`);
    } else if (value instanceof PDFName) {
      // Bytes count, not letters: 64 umlauts in UTF-8 make 128 bytes and are one too many.
      if (value.asBytes().length > MAX_NAME) report('limits', 'Name mit mehr als 127 Zeichen');
    } else if (value instanceof PDFHexString || value instanceof PDFString) {
      if (value instanceof PDFHexString && !isSoundHex(value.asString()))
        report('further-entries', 'unvollständiger Text');
      // The written size is quick to get and not below the decoded length, so short texts needn't
      // be decoded. MAX_TEXT is the smaller of the two bounds, hence this first test drops no text
      // that longestText would refuse.
      if (value.sizeInBytes() > MAX_TEXT && value.asBytes().length > longestText(part))
        report('limits', 'überlanger Text');
    } else if (value instanceof PDFArray) {
      if (part === 1 && value.size() > 8191) report('limits', 'Liste mit mehr als 8191 Einträgen');
      // Only the look at colours is left out for idle lists; their items are still judged below,
      // since bounds hold for unused values too.
      if (!this.idle.has(value)) this.judgeColour(value);
      for (const item of value.asArray()) this.judge(item);
    }
  }

  private judgeColour(space: PDFArray): void {
    const { doc, part, report } = this;
    // A list with one entry or none can't describe a colour space with parameters, and leaving the
    // family undefined makes all comparisons below fail.
    const family = space.size() > 1 ? space.get(0) : undefined;
    if (family === PDFName.of('ICCBased')) judgeProfile(doc, space.get(1), part, report);
    if (family === PDFName.of('DeviceN')) {
      const names = space.lookup(1);
      const most = part === 1 ? 8 : 32;
      if (names instanceof PDFArray && names.size() > most) report('limits', `Farbraum mit ${names.size()} Farben`);
    }
    // Four entries are needed: the family, the name, the alternate space and the function. inkLook
    // describes the ink from them.
    if (family !== PDFName.of('Separation') || part === 1 || space.size() < 4) return;
    const [name, described] = [`${space.lookup(1)}`, inkLook(doc, space)];
    // The first ink of a name is compared with itself and so passes. If the next Gold has another
    // alternate space or function, its description differs and the name is reported without its
    // slash.
    if ((this.inks.get(name) ?? described) !== described) report('colours', name.slice(1));
    this.inks.set(name, described);
  }
}

const BLEND_MODES = new Set(
  (
    'Normal Compatible Multiply Screen Overlay Darken Lighten ColorDodge ColorBurn HardLight SoftLight Difference ' +
    'Exclusion Hue Saturation Color Luminosity'
  ).split(' '),
);
/** What readers take for modes they don't know, and the first that they know of several. */
export function usualBlendMode(blend: PDFObject): string {
  // What isn't a name becomes an empty text, which is no known mode and is skipped. ['Glow',
  // 'Multiply'] gives Multiply, Glow alone gives Normal.
  const modes = (blend instanceof PDFArray ? itemsOf(blend) : [blend]).map((mode) =>
    mode instanceof PDFName ? mode.decodeText() : '',
  );
  return modes.find((mode) => BLEND_MODES.has(mode)) ?? 'Normal';
}

const RENDERING_INTENTS = 'RelativeColorimetric AbsoluteColorimetric Perceptual Saturation'.split(' ');
/** The fourth part leaves it to readers what they make of others. */
export const isAllowedIntent = (name: string, part: number) => part > 3 || RENDERING_INTENTS.includes(name);

function judgeState(state: PDFDict, part: number, report: Report): void {
  const blend = entryAt(state, 'BM');
  // Of several, readers take the first that they know.
  const mode = blend instanceof PDFArray && part < 4 ? itemsOf(blend)[0] : blend;
  // In the fourth part a list stays a list here and so isn't reported, even if it holds unknown
  // modes. Before that, its first entry is judged like a single name.
  if (mode instanceof PDFName && !BLEND_MODES.has(mode.decodeText()))
    report('drawing', `Mischmodus ${mode.decodeText()}`);
  if (part === 1 && blend && !(blend instanceof PDFName)) report('drawing', 'mehrere Mischmodi');
  // Other values are found with the rest of what is transparent.
  const isUnclear = (key: string) => entryAt(state, key) !== undefined && numberAt(state, key) === undefined;
  // A mask named None switches masking off and is allowed; whatever else stands there counts as a
  // mask in the first part.
  const isMasked = entryAt(state, 'SMask') !== undefined && !hasName(state, 'SMask', 'None');
  if (part === 1 && (isUnclear('CA') || isUnclear('ca') || isMasked)) report('drawing', 'unklare Deckkraft');
  // The key that is refused depends on the part: HTO in the fourth, HTP in the second and third.
  if (part > 1 && (hasForeignScreen(state) || entryAt(state, part > 3 ? 'HTO' : 'HTP'))) report('drawing', 'Rasterart');
  const intent = nameAt(state, 'RI');
  if (intent && !isAllowedIntent(intent, part)) report('drawing', `Wiedergabeart ${intent}`);
}

function judgePicture(stream: PDFStream, part: number, report: Report): void {
  const { dict } = stream;
  const depth = numberAt(dict, 'BitsPerComponent');
  const depths = part === 1 ? [1, 2, 4, 8] : [1, 2, 4, 8, 16];
  // A missing depth is no fault here. 16 bits are allowed from the second part on, so the same
  // picture can pass there and fail in the first.
  if (depth !== undefined && !depths.includes(depth)) report('pictures', `Bild mit ${depth} Bit je Farbe`);
  // No mask, or one that states no depth, is taken for 1 bit and passes. More bits would mean
  // steps between covered and uncovered.
  if ((numberAt(dictAt(dict, 'Mask'), 'BitsPerComponent') ?? 1) !== 1) report('pictures', 'Maske mit Zwischenstufen');
  const intent = nameAt(dict, 'Intent');
  if (intent && !isAllowedIntent(intent, part)) report('drawing', `Wiedergabeart ${intent}`);
  const filter = entryAt(dict, 'Filter');
  const filters = filter instanceof PDFArray ? itemsOf(filter) : [filter];
  if (!filters.some((name) => name instanceof PDFName && name.decodeText() === 'JPXDecode')) return;
  // getContents gives the stored bytes without unpacking them. They are JPEG 2000 data just when
  // JPXDecode is the sole filter; after another step the check would read packed bytes.
  const fault =
    part > 1 && filters.length === 1 && jpeg2000Fault(stream.getContents(), entryAt(dict, 'ColorSpace') !== undefined);
  if (fault) report('pictures', fault);
}

const FONT_TYPES = ['Type1', 'MMType1', 'TrueType', 'Type3', 'Type0', 'CIDFontType0', 'CIDFontType2'];
const FONT_FILES = ['FontFile', 'FontFile2', 'FontFile3'];

function judgeFont(font: PDFDict, part: number, report: Report): void {
  const type = nameAt(font, 'Subtype') ?? '';
  const name = nameAt(font, 'BaseFont') ?? '';
  const descriptor = dictAt(font, 'FontDescriptor');
  // Reports by the font's name, or by its type where it has none, so that the detail still says
  // which font is meant.
  const fault = (detail: string) => report('font-entries', `${name || type}: ${detail}`);
  if (!FONT_TYPES.includes(type)) fault('unbekannte Art');
  // An encoding that is a stream has no name, leaves this undefined and passes as embedded. Of the
  // named ones the first part takes just Identity-H and Identity-V.
  const codes = type === 'Type0' && part === 1 ? nameAt(font, 'Encoding') : undefined;
  if (codes && !/^Identity-[HV]$/.test(codes)) fault('Zuordnung der Zeichen nicht eingebettet');
  const hasFile = FONT_FILES.some((key) => entryAt(descriptor, key));
  if (type === 'CIDFontType2' && hasFile && !leadsToGlyphs(font)) fault('Zuordnung der Zeichen fehlt');
  // Type 3 fonts need widths in any case, the other simple fonts when their file is embedded.
  // Fonts of composite ones aren't asked for them here.
  const needsWidths = type === 'Type3' || (['TrueType', 'Type1', 'MMType1'].includes(type) && hasFile);
  if (needsWidths && !statesWidths(font)) fault('Breiten fehlen');
  const format = nameAt(dictAt(descriptor, 'FontFile3'), 'Subtype');
  const formats = ['Type1C', 'CIDFontType0C', ...(part === 1 ? [] : ['OpenType'])];
  const other = type.startsWith('CIDFont') ? 'Type1C' : 'CIDFontType0C';
  // A CID font must not hold Type1C, nor a simple font CIDFontType0C. OpenType fits both, but from
  // the second part on; a file without a Subtype fails as well.
  if (entryAt(descriptor, 'FontFile3') && !(format && formats.includes(format) && format !== other))
    fault('unbekannte Schriftdatei');
  // Of two that make up one font, the inner one states it.
  if (!name && !['Type3', 'Type0'].includes(type)) fault('Name fehlt');
  // Only the first part asks for the lists of what a shortened font holds.
  const list = type.startsWith('CIDFont') ? 'CIDSet' : ['Type1', 'MMType1'].includes(type) ? 'CharSet' : undefined;
  // A CharSet may be any value that is there, whereas a CIDSet has to be a dictionary or stream.
  const isList = (value: PDFObject | undefined) =>
    value !== undefined && (list === 'CharSet' || dictOf(value) !== undefined);
  if (part === 1 && list && hasFile && hasSubsetTag(name) && !isList(entryAt(descriptor, list)))
    fault('Liste der Zeichen fehlt');
}

/**
 * Checks the default view D and those in Configs against the list of all layers. Names are
 * compared across all views, while the list of shown layers is gathered anew for each.
 */
function judgeLayers(doc: PDFDocument, part: number, report: Report): void {
  const layers = dictAt(doc.catalog, 'OCProperties');
  const all = new Set(itemsOf(entryAt(layers, 'OCGs')));
  const names = new Set<string>();
  if (dictsAt(layers, 'OCGs').some((layer) => statedText(layer, 'Name') === undefined))
    report('layer-lists', 'Ebene ohne Namen');
  for (const config of [dictAt(layers, 'D'), ...dictsAt(layers, 'Configs')]) {
    if (!config) continue;
    const name = decodePdfText(entryAt(config, 'Name'));
    // The fourth part is content with an empty one.
    if (part > 3 ? statedText(config, 'Name') === undefined : !name) report('layer-lists', 'Ansicht ohne Namen');
    else if (names.has(name)) report('layer-lists', `zwei Ansichten namens ${name}`);
    // Added after the comparison, otherwise a view would be found to share its name with itself.
    names.add(name);
    if (part < 4 && entryAt(config, 'AS')) report('layer-lists', 'Ebenen, die sich selbst schalten');
    const listed = new Set<PDFObject>();
    // Order nests lists for the levels shown to the user. The depth of 20 ends the descent if a
    // list contains itself. Labels and inner lists land in `listed` too, which does no harm, as it
    // is asked for layers alone.
    const collect = (order: PDFObject | undefined, depth = 0) => {
      for (const item of order instanceof PDFArray && depth < 20 ? itemsOf(order) : []) {
        if (item) listed.add(item);
        collect(item, depth + 1);
      }
    };
    collect(entryAt(config, 'Order'));
    // A view without Order isn't asked for completeness. An empty Order counts, so a document with
    // one layer and `Order: []` is reported.
    if (entryAt(config, 'Order') instanceof PDFArray && [...all].some((layer) => layer && !listed.has(layer)))
      report('layer-lists', 'Ebene fehlt in der Liste');
  }
}

const COMPONENTS: Record<string, number> = { RGB: 3, Lab: 3, CMYK: 4, GRAY: 1 };
const PROFILE_CLASSES = ['prtr', 'mntr', 'scnr', 'spac'];
const PROFILE_SPACES = ['RGB', 'CMYK', 'GRAY', 'Lab'];

function judgeProfile(doc: PDFDocument, profile: PDFObject | undefined, part: number, report: Report): void {
  // A stream that can't be decoded is handed on as no bytes, so that the header check deals with
  // it like with other damaged data.
  const header = readIccHeader(tryDecodeStream(doc, profile) ?? new Uint8Array());
  if (!header) {
    report('profiles', 'beschädigtes Profil');
    return;
  }
  const isKnown = PROFILE_CLASSES.includes(header.deviceClass) && PROFILE_SPACES.includes(header.colorSpace);
  // The version has to stay below 3 in the first part and below 5 later: a profile of version 4
  // fails in the first and passes in the second.
  if (!isKnown || header.version >= (part === 1 ? 3 : 5))
    report('profiles', `Fassung ${header.version}, ${header.deviceClass}`);
  const components = COMPONENTS[header.colorSpace];
  // Compared for known profiles alone, since others have no entry in COMPONENTS or are reported
  // above. An RGB profile has to state an N of 3.
  if (part === 1 && isKnown && numberAt(dictOf(doc.context.lookup(profile)), 'N') !== components)
    report('profiles', 'falsche Zahl der Farben');
}

/** The names of the page's boxes that are too small or too large. */
export function unfitBoxes(page: PDFPageLeaf): string[] {
  // Boxes may be inherited from the page tree, and one that is absent or lacks four numbers gives
  // no sides and passes. Sides are taken without sign, so corners in reverse order don't matter.
  // [0, 0, 2, 99] fails by its width of 2.
  return ['MediaBox', 'CropBox', 'BleedBox', 'TrimBox', 'ArtBox'].filter((key) => {
    const box = numberArray(page.getInheritableAttribute(PDFName.of(key)), 4);
    const sides = box ? [box[2] - box[0], box[3] - box[1]].map(Math.abs) : [];
    return sides.some((side) => side < SMALLEST_SIDE || side > LARGEST_SIDE);
  });
}

/** LZW is counted by itself. */
const FILTERS = new Set(
  (
    'ASCIIHexDecode ASCII85Decode FlateDecode RunLengthDecode CCITTFaxDecode JBIG2Decode DCTDecode JPXDecode Crypt ' +
    'LZWDecode'
  ).split(' '),
);

/** `idle` is what nothing draws with. */
export function judgeObjects(doc: PDFDocument, claim: PdfaClaim, idle: ReadonlySet<PDFObject>, report: Report): void {
  const { part } = claim;
  const values = new ValueJudge(doc, part, idle, report);
  // Worked out once before the walk: digests in signature references are refused in parts 2 and 3
  // if the catalog's Perms holds DocMDP.
  const forbidsDigests = [2, 3].includes(part) && entryAt(dictAt(doc.catalog, 'Perms'), 'DocMDP') !== undefined;
  if (part > 1 && doc.getPages().some(({ node }) => unfitBoxes(node).length > 0)) report('limits', 'Seitengröße');
  for (const intent of dictsAt(doc.catalog, 'OutputIntents')) {
    const header = readIccHeader(tryDecodeStream(doc, intent.get(PDFName.of('DestOutputProfile'))) ?? new Uint8Array());
    const isUsable =
      header && ['prtr', 'mntr'].includes(header.deviceClass) && ['RGB', 'CMYK', 'GRAY'].includes(header.colorSpace);
    // With no header the expected number is undefined, and so may be N; the two would then agree.
    // It takes isUsable below to refuse such a profile.
    const isWhole =
      part > 1 || numberAt(dictAt(intent, 'DestOutputProfile'), 'N') === COMPONENTS[header?.colorSpace ?? ''];
    if (entryAt(intent, 'DestOutputProfile') && !(isUsable && isWhole && header.version < (part === 1 ? 3 : 5)))
      report('profiles', 'Ausgabebedingung');
    if (part > 1 && (part > 3 || hasName(intent, 'S', 'GTS_PDFX')) && entryAt(intent, 'DestOutputProfileRef'))
      report('profiles', 'Profil in einer anderen Datei');
  }
  // Takes the references as they stand, without looking them up: two intents that share one
  // profile object count once, two copies of the same profile count as two.
  const profiles = new Set(
    dictsAt(doc.catalog, 'OutputIntents').flatMap((one) => one.get(PDFName.of('DestOutputProfile')) ?? []),
  );
  if (profiles.size > 1) report('profiles', 'mehrere Ausgabebedingungen');
  // Reaches values that stand as objects of their own. Those held directly in dictionaries follow
  // in the walk, because judge doesn't go into dictionaries.
  for (const object of indirectObjects(doc).values()) {
    if (object instanceof PDFInvalidObject) report('further-entries', 'unlesbares Objekt');
    else values.judge(object);
  }
  // The file's ID stands in the trailer, which belongs to no object, so neither loop would come
  // across it.
  const id = doc.context.lookup(doc.context.trailerInfo.ID);
  if (id) values.judge(id);
  walkDicts(doc, (dict, stream) => {
    for (const [key, value] of dict.entries()) {
      // Keys are names as well and fall under the same bound of 127 bytes.
      values.judge(key);
      values.judge(value);
    }
    if (
      forbidsDigests &&
      entryAt(dict, 'TransformMethod') &&
      ['DigestMethod', 'DigestValue', 'DigestLocation'].some((key) => entryAt(dict, key))
    )
      report('further-entries', 'Prüfsumme in einer Signatur');
    if (part > 3 && !stream) judgeReplacement(decodePdfText(entryAt(dict, 'ActualText')), report);
    if (part === 1 && dictAt(dict, 'EF')) report('further-entries', 'eingebettete Datei');
    if (part === 1 && dict.keys().length > MAX_ENTRIES) report('limits', 'mehr als 4095 Einträge');
    if (part > 1 && dictAt(dict, 'EF') && ['F', 'UF'].some((key) => statedText(dict, key) === undefined))
      report('further-entries', 'Anlage ohne Dateinamen');
    if (part === 1 && !idle.has(stream ?? dict) && hasName(dictAt(dict, 'Group'), 'S', 'Transparency'))
      report('drawing', 'durchscheinende Gruppe');
    if (stream) {
      const filter = entryAt(dict, 'Filter');
      for (const name of filter instanceof PDFArray ? itemsOf(filter) : [filter])
        if (part > 1 && name instanceof PDFName && !FILTERS.has(name.decodeText()))
          report('further-entries', `Packart ${name.decodeText()}`);
      if (part > 1 && isEncryptedApart(dict)) report('further-entries', 'Packart Crypt');
      // Packing has been judged up to here, for idle streams too. The rest is about what is drawn,
      // and the return also spares an idle stream the forbidden keys after the branches.
      if (idle.has(stream)) return;
      if (hasName(dict, 'Subtype', 'Image')) judgePicture(stream, part, report);
      if (part < 4 && (isPostScript(dict) || entryAt(dict, 'PS'))) report('drawing', 'PostScript');
      if (hasName(dict, 'Subtype', 'Form') && entryAt(dict, 'Ref'))
        report('drawing', 'Verweis auf Seiten anderer Dateien');
    } else if (!idle.has(dict)) {
      judgeActions(dict, claim, report);
      if (hasName(dict, 'Type', 'Annot') || (entryAt(dict, 'Rect') && entryAt(dict, 'Subtype')))
        judgeAnnotation(dict, claim, report);
      if (hasName(dict, 'Type', 'ExtGState')) judgeState(dict, part, report);
      // States in resources often lack a Type and would be missed by the test above, so they are
      // reached through the list that names them.
      for (const state of dictsAt(dict, 'ExtGState')) if (!idle.has(state)) judgeState(state, part, report);
      if (hasName(dict, 'Type', 'Font')) judgeFont(dict, part, report);
      // A font without its Type isn't recognized by the test above, so the lists that hold fonts
      // are searched for such ones. Type0 fonts are exempt.
      for (const font of [...dictsAt(dict, 'Font'), ...dictsAt(dict, 'DescendantFonts')])
        if (!idle.has(font) && !hasName(font, 'Type', 'Font') && !hasName(font, 'Subtype', 'Type0'))
          report('font-entries', 'nicht als Schrift bezeichnet');
      if (part < 4 && entryAt(dict, 'FT') && entryAt(dict, 'AA')) report('known-actions', 'Feld mit einer Aktion');
      if (part > 1 && entryAt(dict, 'PresSteps')) report('further-entries', 'PresSteps');
    }
    if (!idle.has(dict) && hasForbiddenKeys(dict)) report('drawing', 'Übertragungskurven oder Ersatzbilder');
  });
  // In the first part just the catalog is looked at here, later the pages too. Up to the third
  // part AA as such is refused; in the fourth hasOwnTriggers decides by what it holds.
  for (const owner of [doc.catalog, ...(part > 1 ? doc.getPages().map(({ node }) => node) : [])])
    if (part < 4 ? entryAt(owner, 'AA') : hasOwnTriggers(owner)) report('known-actions', 'selbsttätige Aktion');
  if (part > 1) judgeLayers(doc, part, report);
  if (part > 1)
    for (const name of unreadableNames(doc)) report('further-entries', `Name „${name}“ in unzulässigen Zeichen`);
  const names = dictAt(doc.catalog, 'Names');
  if (part === 1 && entryAt(names, 'EmbeddedFiles')) report('further-entries', 'Liste eingebetteter Dateien');
  if (part > 1 && entryAt(names, 'AlternatePresentations')) report('further-entries', 'AlternatePresentations');
  // Absent or plainly false passes; another value, even one that isn't a boolean, is reported.
  if (part > 1 && entryAt(doc.catalog, 'NeedsRendering') && flagAt(doc.catalog, 'NeedsRendering') !== false)
    report('further-entries', 'NeedsRendering');
  if (part > 1 && entryAt(doc.catalog, 'Requirements')) report('further-entries', 'Requirements');
  // A missing Version counts as 2.0 and passes, 1.7 doesn't.
  if (part > 3 && !/^2\.\d$/.test(nameAt(doc.catalog, 'Version') ?? '2.0'))
    report('further-entries', 'Version vor PDF 2.0');
  const permissions = dictAt(doc.catalog, 'Perms')?.keys() ?? [];
  if (part > 1 && permissions.some((key) => !['UR3', 'DocMDP'].includes(key.decodeText())))
    report('further-entries', 'Perms');
}
