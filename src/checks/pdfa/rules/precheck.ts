/** The rules of PDF/A on which files fail most often. A quick look at the structure, not a formal validation. */

import { PDFArray, type PDFDocument, PDFName, type PDFObject, type PDFPage, PDFStream } from '@cantoo/pdf-lib';
import { listWithMore } from '../../../formats/list-text.ts';
import { pageAnnots } from '../../../pdf/annotations/annotation-look.ts';
import { listEmbeddedFiles } from '../../../pdf/attachments/embedded-files.ts';
import { decodeXmp, readPdfAPart, readXmpValue } from '../../../pdf/catalog-metadata.ts';
import { decodeStreamBytes } from '../../../pdf/content/page-content.ts';
import { loadPdf, wasEncrypted } from '../../../pdf/document.ts';
import { pdfDocumentCache } from '../../../pdf/document-cache.ts';
import { findShownFonts } from '../../../pdf/fonts/shown-fonts.ts';
import { readXmpPacket } from '../../../pdf/metadata/xmp-packet.ts';
import { decodeXmlEntities } from '../../../pdf/metadata/xmp-tree.ts';
import { dictAt, dictsAt, entryAt, flagAt, hasName, pdfName } from '../../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../../pdf/pdf-strings.ts';
import { pageResources, tryDecodeStream } from '../../../pdf/resources/stream-content.ts';
import { infoDictionary } from '../../catalog-readers.ts';
import { describeFont, type FontUsage } from '../../font-usage.ts';
import { readIccHeader } from '../../pdfx/print-profile.ts';
import { InkScanner } from '../../print/page-scan.ts';
import { undescribedInks } from '../archive-colors.ts';
import { unrepeatedEntries } from '../archive-metadata.ts';
import { faultyFonts } from '../mend-fonts.ts';
import { fontNames, missingFontDicts } from '../missing-fonts.ts';
import { objectsWithFaultyMetadata } from '../object-metadata.ts';
import { type DrawnFindings, judgeContents } from './content-rules.ts';
import { judgeEmbeddedFiles } from './embedded-rules.ts';
import { fileFaults, hasArchiveHeader } from './file-rules.ts';
import { OBJECT_RULES, type ObjectRule, type PdfaClaim, type Report } from './further-rules.ts';
import { judgeLetters, judgeTags } from './level-rules.ts';
import { findInObjects, hasNoArea } from './object-findings.ts';
import { judgeObjects } from './object-rules.ts';
import { isSoundPacket } from './xmp-form.ts';
import { hasLooseSchemas, hasOldPacketHead, xmpFaults } from './xmp-rules.ts';

interface PdfaCheck {
  /**
   * For a rule from the table this is its key in `OBJECT_RULES`; the others are written out where
   * `check` is called. "attachments" stands for two different rules, one for part 1 and one for
   * part 3, so a list holds at most one of them.
   */
  id: string;
  ok: boolean;
  /** What is required. */
  text: string;
  /** What was found instead. */
  detail?: string;
}

export interface PdfaPrecheck {
  /**
   * Stays undefined for a document without a claim, even though its checks ran with the values of
   * `UNCLAIMED`. A caller can so tell "tested as part 2" from "claims part 2".
   */
  claim: PdfaClaim | undefined;
  /** Without the rules that don't apply to this document or the part it claims. */
  checks: PdfaCheck[];
}

/** What a document that claims no part is tested as. */
const UNCLAIMED: PdfaClaim = { part: 2, conformance: 'B' };

/**
 * A missing or empty packet and one that names no part both give undefined. The conformance letter
 * may be in either case and comes back as a capital, so "u" gives U. Without a letter it is B,
 * also for part 4, which is why `precheckObjects` asks for the part as well as for the letter
 * before it calls `judgeLetters`.
 */
export function parsePdfaClaim(xmp: string | undefined): PdfaClaim | undefined {
  const part = readPdfAPart(xmp ?? '');
  if (!xmp || part === undefined) return undefined;
  return {
    part: Number(part),
    conformance: readXmpValue(xmp, 'pdfaid:conformance', '[ABEFUabefu]')?.toUpperCase() ?? 'B',
  };
}

function readXmpMetadata(doc: PDFDocument) {
  const stream = entryAt(doc.catalog, 'Metadata');
  if (!(stream instanceof PDFStream)) return undefined;
  // A stream that can't be decoded counts as an empty packet, not as a missing one: the "xmp"
  // check still passes and the later ones see an empty text.
  const bytes = decodeStreamBytes(doc, stream) ?? new Uint8Array();
  // `isWide` goes by the first two bytes. In UTF-16 the opening "<" is 00 3C or 3C 00, and a byte
  // order mark is FE FF or FF FE. The UTF-8 mark starts with EF, below FE, so it isn't taken for a
  // wide one. For an empty packet both bytes are undefined and the comparisons give false.
  return {
    text: decodeXmp(bytes),
    filtered: entryAt(stream.dict, 'Filter') !== undefined,
    isNamed: hasName(stream.dict, 'Type', 'Metadata') && hasName(stream.dict, 'Subtype', 'XML'),
    /** In two bytes for each letter. */
    isWide: bytes[0] === 0 || bytes[1] === 0 || bytes[0] >= 0xfe,
  };
}

/**
 * `ok` may be any value, such as the claim itself, and is turned into a boolean. Callers build
 * `detail` before the outcome is known, so a text like "0 Ströme mit LZW." is dropped here when
 * the rule is met. An empty detail is left out too.
 */
const check = (id: string, ok: unknown, text: string, detail?: string): PdfaCheck =>
  ok || !detail ? { id, ok: !!ok, text } : { id, ok: false, text, detail };

/**
 * Names each item once, in the order of its first appearance: RGB, CMYK, RGB gives "RGB, CMYK".
 */
const listed = (items: Iterable<string>) => [...new Set(items)].join(', ');

/**
 * Works with two views of the same metadata: the decoded text for searches in the raw XML, and the
 * parsed packet for rules on single properties. The claim found here also decides which rules of
 * the list apply.
 */
function checkDescription(doc: PDFDocument): PdfaPrecheck {
  const xmp = readXmpMetadata(doc);
  const claim = parsePdfaClaim(xmp?.text);
  const info = infoDictionary(doc);
  const title = decodePdfText(entryAt(info, 'Title'));
  const packet = readXmpPacket(doc);
  const looseSchemas = (claim?.part ?? 2) < 4 && hasLooseSchemas(xmp?.text ?? '') ? ['pdfaExtension:schemas'] : [];
  const faults = [...xmpFaults(packet, claim?.part), ...looseSchemas];
  // Wide letters are accepted in part 1 and count against the later parts and against a document
  // without a claim. The old packet head counts in any part.
  const isOldFashioned = xmp && (hasOldPacketHead(xmp.text) || (xmp.isWide && claim?.part !== 1));
  const unrepeated = claim?.part === 1 ? unrepeatedEntries(doc, packet) : [];
  // The title is searched as plain text, once in the raw XML and once with its entities resolved:
  // "A & B" stands there as "A &amp; B" and is found only in the second. An empty title is part of
  // any text, so it passes as soon as there is a packet.
  const hasTitle = xmp && [xmp.text, decodeXmlEntities(xmp.text)].some((text) => text.includes(title));
  // A rule that doesn't apply leaves a falsy value in this list. For the filter and the title, a
  // document without a claim is treated like part 1. In a later part a missing title or a
  // compressed packet isn't listed at all, while a title that matches still shows as met.
  const checks = [
    check('id', doc.context.lookup(doc.context.trailerInfo.ID) instanceof PDFArray, 'Dateikennung (ID) im Trailer'),
    check('xmp', xmp, 'XMP-Metadaten vorhanden', 'Dem Katalog fehlen die XMP-Metadaten.'),
    // Only the first part asks for it.
    xmp &&
      (!xmp.filtered || (claim?.part ?? 1) === 1) &&
      check('xmp-filter', !xmp.filtered, 'XMP-Metadaten unkomprimiert', 'Der Metadaten-Strom ist komprimiert.'),
    xmp && check('xmp-rules', !faults.length, 'XMP-Angaben bekannt oder beschrieben, in ihrer Form', listed(faults)),
    xmp &&
      !(xmp.isNamed && isSoundPacket(xmp.text) && (!claim || packet.properties.length > 0)) &&
      check('xmp-form', false, 'XMP-Paket in fehlerfreiem XML'),
    isOldFashioned && check('xmp-packet', false, 'XMP-Paket in UTF-8 und ohne veraltete Angaben'),
    unrepeated.length > 0 &&
      check('info-sync', false, 'Eigenschaften und XMP nennen dasselbe (PDF/A-1)', listed(unrepeated)),
    check('claim', claim, 'PDF/A-Kennung (pdfaid) in den Metadaten', 'Die Metadaten nennen keinen PDF/A-Teil.'),
    xmp &&
      info &&
      (hasTitle || (claim?.part ?? 1) === 1) &&
      check(
        'title-sync',
        hasTitle,
        'Titel in Eigenschaften und XMP gleich',
        `Der Titel „${title}“ fehlt in den XMP-Metadaten.`,
      ),
  ];
  // Takes out the falsy places of rules that don't apply, so that only real checks reach the
  // caller.
  return { claim, checks: checks.filter((entry) => !!entry) };
}

/** The space that the output intent explains; undefined without a profile that PDF/A takes. */
function intentSpace(doc: PDFDocument): string | undefined {
  const intent = dictsAt(doc.catalog, 'OutputIntents').find(
    (one) => hasName(one, 'S', 'GTS_PDFA1') && entryAt(one, 'DestOutputProfile'),
  );
  // `intent.get` hands over the entry as it is stored, which may be a reference; `tryDecodeStream`
  // gets the document along with it.
  const profile = intent && tryDecodeStream(doc, intent.get(pdfName('DestOutputProfile')));
  // A profile whose header can't be read counts as RGB. Undefined is kept for the case without a
  // fitting intent, and `findDeviceColours` relies on that difference.
  return intent && (readIccHeader(profile ?? new Uint8Array())?.colorSpace ?? 'RGB');
}

interface DeviceColours {
  /** An output intent says what device colours mean and in which space transparency is blended; else it may be left out. */
  needIntent: boolean;
  /** Those that the output intent doesn't explain: "RGB", "CMYK". */
  unexplained: string[];
}

/** A page that can't be read is a finding of its own. */
function deviceSpacesOn(page: PDFPage, scanner: InkScanner): ReadonlySet<string> {
  try {
    return scanner.scanPage(page).deviceSpaces;
  } catch {
    // An empty set lets the loop over the pages go on, with this page adding no colours.
    return new Set();
  }
}

/**
 * Gathers the device colours from `chosen`, the page contents, the annotations and the blending
 * spaces of the page groups, then compares them with the space of the output intent.
 * `isTransparent` is for the document as a whole, so one transparent place makes each page without
 * a blending space ask for an intent.
 */
function findDeviceColours(
  doc: PDFDocument,
  isTransparent: boolean,
  chosen: ReadonlySet<string>,
  part: number,
): DeviceColours {
  const scanner = new InkScanner(doc);
  const explained = intentSpace(doc);
  const used = new Set(chosen);
  let needIntent = chosen.size > 0;
  for (const page of doc.getPages()) {
    const deviceSpaces = deviceSpacesOn(page, scanner);
    for (const space of deviceSpaces) used.add(space);
    // The colours of a comment are in RGB.
    const isTinted = part === 1 && pageAnnots(page).some((annot) => entryAt(annot, 'C') || entryAt(annot, 'IC'));
    if (isTinted) used.add('RGB');
    const blended = entryAt(dictAt(page.node, 'Group'), 'CS');
    // Only a plain name can be a device space; an array such as an ICC-based space gives
    // undefined. DeviceCMYK gives "CMYK", which is then looked up as DefaultCMYK in the resources
    // of the page. If that entry exists, it explains the colour and nothing is added.
    const device = blended instanceof PDFName ? /^Device(RGB|CMYK|Gray)$/.exec(blended.decodeText())?.[1] : undefined;
    const isUnexplained = device && !entryAt(dictAt(pageResources(page), 'ColorSpace'), `Default${device}`);
    if (isUnexplained) used.add(device);
    // `||=` skips the right side once the value is true. Anything that must happen for each page,
    // such as filling `used`, has to stand above this line.
    needIntent ||=
      isTinted ||
      !!isUnexplained ||
      (isTransparent && !blended) ||
      pageAnnots(page).some((annot) => entryAt(annot, 'AP') && !hasNoArea(annot)) ||
      deviceSpaces.size > 0;
  }
  // Gray needs no matching profile. With an RGB intent, the colours RGB, CMYK and Gray leave only
  // CMYK. Without an intent the list is empty, since the "output-intent" check already reports
  // that.
  return { needIntent, unexplained: [...used].filter((space) => space !== 'Gray' && explained && space !== explained) };
}

async function checkContent(
  doc: PDFDocument,
  claim: PdfaClaim | undefined,
  { devices, idle }: DrawnFindings,
): Promise<PdfaCheck[]> {
  const { part } = claim ?? UNCLAIMED;
  const hasIntent = dictsAt(doc.catalog, 'OutputIntents').some(
    (intent) => hasName(intent, 'S', 'GTS_PDFA1') && entryAt(intent, 'DestOutputProfile'),
  );
  // `idle` goes to the fonts and to the search through the objects alike, so that both leave out
  // the same objects.
  const fonts = await neededFonts(doc, idle);
  const found = findInObjects(doc, claim ?? UNCLAIMED, idle);
  const { scripts, annotations, transparent } = found;
  const files = listEmbeddedFiles(doc).length;
  const form = dictAt(doc.catalog, 'AcroForm');
  const colours = findDeviceColours(doc, transparent > 0, devices, part);
  // The intent is listed when it is there, when the document claims no part, or when its colours
  // need one. A document with a claim that needs none gets no line about it. As in
  // `checkDescription`, falsy entries are rules that don't apply.
  const checks = [
    (hasIntent || !claim || colours.needIntent) &&
      check(
        'output-intent',
        hasIntent,
        'Ausgabebedingung (OutputIntent) mit Farbprofil',
        'Es fehlt eine OutputIntent GTS_PDFA1 mit ICC-Profil.',
      ),
    check('fonts', !fonts.length, 'Alle Schriften eingebettet', fontNames(fonts)),
    colours.unexplained.length > 0 &&
      check(
        'device-colours',
        false,
        'Farben durch die Ausgabebedingung erklärt',
        `${listed(colours.unexplained)} ohne Profil.`,
      ),
    part < 4 &&
      check(
        'javascript',
        !scripts,
        'Kein JavaScript',
        `${scripts} ${scripts === 1 ? 'Skript' : 'Skripte'} im Dokument.`,
      ),
    check('actions', !found.actions.size, 'Keine verbotenen Aktionen', listed(found.actions)),
    check(
      'annotations',
      !annotations.length,
      'Anmerkungen druckbar und mit Darstellung',
      `${annotations.length} Anmerkungen ohne Druck-Kennzeichen oder Erscheinungsbild (${listed(annotations)}).`,
    ),
    check(
      'annotation-types',
      !found.annotationTypes.size,
      'Keine verbotenen Anmerkungsarten',
      listed(found.annotationTypes),
    ),
    check('lzw', !found.lzw, 'Keine LZW-Komprimierung', `${found.lzw} Ströme mit LZW.`),
    check(
      'external',
      !found.external,
      'Keine externen Inhalte',
      `${found.external} Ströme verweisen auf externe Dateien.`,
    ),
    check(
      'interpolate',
      !found.interpolated,
      'Keine Bildinterpolation',
      `${found.interpolated} Bilder mit Interpolate.`,
    ),
    part === 1 &&
      check('transparency', !transparent, 'Keine Transparenz (PDF/A-1)', `${transparent} Stellen mit Transparenz.`),
    part === 1 &&
      check('attachments', !files, 'Keine eingebetteten Dateien (PDF/A-1)', `${files} eingebettete Dateien.`),
    part === 3 &&
      files > 0 &&
      check(
        'attachments',
        found.hasAssociatedFiles,
        'Eingebettete Dateien mit Beziehung (AF)',
        'Eingebettete Dateien brauchen in PDF/A-3 einen Eintrag in /AF.',
      ),
    form &&
      check(
        'need-appearances',
        !flagAt(form, 'NeedAppearances'),
        'Formularfelder mit festen Erscheinungsbildern',
        'NeedAppearances ist gesetzt.',
      ),
    form && part > 1 && check('xfa', !entryAt(form, 'XFA'), 'Kein XFA-Formular', 'Das Formular enthält XFA.'),
    part === 1 &&
      check(
        'layers',
        !entryAt(doc.catalog, 'OCProperties'),
        'Keine Ebenen (PDF/A-1)',
        'Das Dokument hat Ebenen (optionale Inhalte).',
      ),
  ];
  return checks.filter((entry) => !!entry);
}

/** Only those that a visible text is written in: recognised text over a scan and what is merely listed need no font. */
async function neededFonts(doc: PDFDocument, idle: ReadonlySet<PDFObject>): Promise<FontUsage[]> {
  const missing = missingFontDicts(doc);
  // Spares the search for shown fonts, which goes through the document, when no font is missing.
  if (missing.size === 0) return [];
  const shown = await findShownFonts(doc);
  // The sets are asked by object identity, so all three must come from the same loaded `doc`. A
  // font counts if it lacks its file, draws something and isn't idle.
  return shown.flatMap(({ font, drawn }) =>
    drawn.size > 0 && missing.has(font) && !idle.has(font) ? describeFont(doc, font) : [],
  );
}

/** The rules that a table lists, with what breaks them; those that are met would only make the list long. */
class TableChecks {
  /**
   * Keeps the rules in the order in which they were first broken, which is also their order in the
   * result. A detail that is reported twice for a rule is held once.
   */
  private readonly found = new Map<ObjectRule, Set<string>>();

  constructor(private readonly part: number) {}

  /**
   * An arrow function in a field, because the judges get `table.report` as a bare function; a
   * normal method would lose its `this` there.
   */
  readonly report: Report = (rule, detail) => {
    // The fourth part sets none.
    if (rule === 'limits' && this.part > 3) return;
    this.found.set(rule, (this.found.get(rule) ?? new Set<string>()).add(detail));
  };

  /**
   * Built anew from what was reported up to the moment of reading, so it must be read after the
   * last judge has finished.
   */
  get failed(): PdfaCheck[] {
    return Array.from(this.found, ([id, details]) =>
      check(id, false, OBJECT_RULES[id], `${listWithMore([...details])}.`),
    );
  }
}

/**
 * The rules that don't depend on how the file is written. A document that claims no part is tested as part 2.
 * `knownFaults` are the fonts that were found at fault just before.
 */
export async function precheckObjects(doc: PDFDocument, knownFaults?: readonly string[]): Promise<PdfaPrecheck> {
  const { claim, checks } = checkDescription(doc);
  const tested = claim ?? UNCLAIMED;
  const { part } = tested;
  const table = new TableChecks(part);
  // Has to come first: its `idle` objects are left out by the steps below, and `checkContent`
  // needs its `devices`.
  const drawn = await judgeContents(doc, tested, table.report);
  // An empty `knownFaults` also counts as known and spares the costly look at the fonts; only
  // undefined starts it.
  const fonts = knownFaults ?? (await faultyFonts(doc, part, undefined, drawn.idle));
  const text = 'Eingebettete Schriften mit allen Zeichen und passenden Breiten';
  const ofFonts = fonts.length > 0 ? [check('font-files', false, text, `${listed(fonts)}.`)] : [];
  judgeObjects(doc, tested, drawn.idle, table.report);
  if (part > 1) for (const ink of undescribedInks(doc, drawn.idle)) table.report('colours', ink);
  // `readArchivePart` runs the whole precheck on the bytes it is given, so an embedded PDF comes
  // through this function again, with its own attachments.
  await judgeEmbeddedFiles(doc, tested, readArchivePart, table.report);
  if (part > 1) for (const name of objectsWithFaultyMetadata(doc, part)) table.report('further-entries', name);
  // The letters are judged only for a claim that the document makes itself. Plain B in parts 1 to
  // 3 asks for nothing more; part 4 goes in whatever its letter.
  if (claim && (part > 3 || claim.conformance !== 'B'))
    judgeLetters(doc, await findShownFonts(doc), claim, table.report);
  if (claim?.conformance === 'A') judgeTags(doc, part, table.report);
  const content = await checkContent(doc, claim, drawn);
  // `table.failed` is read here, after all reports are in. The rules of the table appear only when
  // broken, unlike most of the others.
  return { claim, checks: [...checks, ...content, ...ofFonts, ...table.failed] };
}

/** The part that a file follows; undefined for one that breaks its rules. */
async function readArchivePart(bytes: Uint8Array): Promise<number | undefined> {
  try {
    const { claim, checks } = await precheckPdfA(bytes, await loadPdf(bytes));
    // One failed check is enough to withhold the part. A file that claims part 2 but lacks its
    // header check gives undefined, not 2.
    return checks.every(({ ok }) => ok) ? claim?.part : undefined;
  } catch {
    // A file that can't be loaded is answered like one that breaks the rules, so a damaged
    // attachment doesn't end the precheck of the document around it.
    return undefined;
  }
}

/** `doc` is the file `bytes`, loaded. `isEncrypted` is for a document that is decrypted while it is open. */
export async function precheckPdfA(
  bytes: Uint8Array,
  doc: PDFDocument,
  isEncrypted = wasEncrypted(doc),
): Promise<PdfaPrecheck> {
  // Runs the rules on the objects first, because the claim they bring back sets the part for the
  // header and the structure of the file. Without a claim that is part 2.
  const { claim, checks } = await precheckObjects(doc);
  const hasHeader = hasArchiveHeader(bytes, claim?.part ?? 2);
  // A decrypted document isn't the file that was read.
  const faults = isEncrypted ? [] : fileFaults(bytes, doc, claim?.part ?? 2);
  const ofFile = [
    check('header', hasHeader, 'Dateikopf mit Binärkennung'),
    check(
      'encryption',
      !isEncrypted,
      'Nicht verschlüsselt',
      'Die Datei ist verschlüsselt; PDF/A erlaubt keine Verschlüsselung.',
    ),
    ...(faults.length > 0
      ? [check('file', false, 'Aufbau der Datei, wie PDF/A ihn verlangt', `${listed(faults)}.`)]
      : []),
  ];
  // What concerns the file itself stands before the rules on its objects.
  return { claim, checks: [...ofFile, ...checks] };
}

export async function precheckPdfABytes(
  bytes: Uint8Array,
  password?: string,
  isEncrypted?: boolean,
): Promise<PdfaPrecheck> {
  // An `isEncrypted` left out is passed on as undefined, which makes `precheckPdfA` ask the loaded
  // document itself.
  return precheckPdfA(bytes, await pdfDocumentCache(bytes, password), isEncrypted);
}
