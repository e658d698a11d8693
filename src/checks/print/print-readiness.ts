/** Whether a document is ready for a print shop, item by item. */

import { PDFDict, type PDFDocument, type PDFPage } from '@cantoo/pdf-lib';
import { sum } from '../../formats/arithmetic.ts';
import { pageListText } from '../../formats/list-text.ts';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { mmToPoints } from '../../pdf/geometry/units.ts';
import { dictsAt, entryAt, hasName } from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { breathe } from '../../pdf/pause.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { readColorSpace } from '../../pdf/resources/color-space.ts';
import { readConformanceClaims } from '../conformance-claims.ts';
import { fontNames, missingFonts } from '../pdfa/missing-fonts.ts';
import { setsTransparency } from '../pdfa/rules/object-findings.ts';
import { checkPdfX, pdfXIntent } from '../pdfx/check-pdfx.ts';
import { pageBoxes } from '../pdfx/page-boxes.ts';
import { colorKind, sortInks } from './inks.ts';
import { InkScanner, type PageUsage } from './page-scan.ts';

/**
 * Judges a document by two passes. First each page is scanned in turn for inks, pictures,
 * overprint and lines, then the dictionaries of the whole document are walked for colour spaces,
 * spot colours and transparency. The colour kinds of both passes are merged before they are
 * judged. The judging functions turn these results, or the document itself, into a verdict with a
 * German sentence, and the rows become items in a fixed order. A row without a finding is left out
 * of the result.
 */
type PrepressVerdict = 'ok' | 'warn' | 'fail';

export interface PrepressItem {
  id: string;
  verdict: PrepressVerdict;
  title: string;
  detail: string;
}

type Finding = [verdict: PrepressVerdict, detail: string];

/** Pixels per inch. */
const LEAST_RESOLUTION = 150;
const GOOD_RESOLUTION = 250;
/** Percent. */
const MAX_TOTAL = 300;
/** Half a point is tolerated. */
const LEAST_BLEED = mmToPoints(3) - 0.5;

/**
 * Gives page numbers counted from 1, in page order. Testing inside `flatMap` keeps the original
 * index, so a match at index 2 is reported as page 3 whatever came before it.
 */
const pagesWhere = <Page>(pages: readonly Page[], test: (page: Page) => boolean) =>
  pages.flatMap((page, pageIndex) => (test(page) ? [pageIndex + 1] : []));

/**
 * Takes a count as well as a boolean: 0 and false give the fine text. Both texts are built before
 * the call, so the warning must also be constructible when its page list is empty.
 */
const warnIf = (found: unknown, warning: string, fine: string): Finding => (found ? ['warn', warning] : ['ok', fine]);

/**
 * Looks at what is declared in dictionaries, whether or not a page paints with it. The sets may be
 * extended by the caller; they are made anew for each call.
 */
function findInObjects(doc: PDFDocument) {
  const found = { colorKinds: new Set<string | undefined>(), spots: new Set<string>(), transparency: false };
  walkDicts(doc, (dict) => {
    const spaces = entryAt(dict, 'ColorSpace');
    // In a picture the entry is the space of its samples, so it is read as one space. In resources
    // the same key holds a dictionary of named spaces, which the loop below takes apart.
    if (hasName(dict, 'Subtype', 'Image')) {
      found.colorKinds.add(colorKind(readColorSpace(doc, spaces)));
      found.transparency ||= entryAt(dict, 'SMask') !== undefined;
    }
    // A name or an array under this key gives the empty list here, so pictures and other
    // dictionaries with a single space skip the loop.
    for (const [name, value] of spaces instanceof PDFDict ? spaces.entries() : []) {
      // These say what a device space would mean, not that it is used.
      if (/^Default(RGB|CMYK|Gray)$/.test(name.decodeText())) continue;
      const space = readColorSpace(doc, value);
      found.colorKinds.add(colorKind(space));
      // A set, so a spot colour that many pages declare in their resources is listed once.
      if (space?.family === 'Separation' && space.names?.[0]) found.spots.add(space.names[0]);
    }
    // Once transparency has been found, `||=` spares the later graphics states the test.
    found.transparency ||= dictsAt(dict, 'ExtGState').some(setsTransparency);
  });
  return found;
}

function judgeFonts(doc: PDFDocument): Finding {
  const fonts = missingFonts(doc, false);
  if (fonts.length === 0) return ['ok', 'Alle Schriften sind eingebettet.'];
  return ['fail', `Nicht eingebettet: ${fontNames(fonts)}. Die Druckerei setzt sonst eine andere Schrift ein.`];
}

/**
 * Any page below 150 ppi fails the document, and only without such a page do those below 250 ppi
 * lead to a warning. Values are rounded first: 149.6 counts as 150 and passes the lower limit,
 * 149.4 counts as 149 and fails.
 */
function judgeResolution(usages: readonly PageUsage[]): Finding {
  // A scan of 150 ppi comes out a hair below, because its page size is rounded.
  const below = (limit: number) => pagesWhere(usages, ({ lowestResolution }) => Math.round(lowestResolution) < limit);
  const [coarse, weak] = [below(LEAST_RESOLUTION), below(GOOD_RESOLUTION)];
  // Starting from 150 is harmless because the number is shown only when some page lies below that.
  // With pages of 300 and 96 ppi it is 96.
  const lowest = Math.round(usages.reduce((least, usage) => Math.min(least, usage.lowestResolution), LEAST_RESOLUTION));
  // This returns before the weaker pages are mentioned, so a failing text lists only pages under
  // 150 ppi.
  if (coarse.length > 0) {
    return [
      'fail',
      `Bilder mit weniger als 150 ppi auf ${pageListText(coarse)}, das niedrigste mit ${lowest} ppi. Im Druck wirken sie unscharf oder pixelig.`,
    ];
  }
  const images = sum(usages.map((usage) => usage.images));
  return warnIf(
    weak.length,
    `Bilder unter 250 ppi auf ${pageListText(weak)}. Für Fotos im Offsetdruck sind 300 ppi üblich.`,
    images ? `Alle ${images} Bilder haben mindestens 250 ppi.` : 'Keine Bilder.',
  );
}

/**
 * Only the kinds `rgb` and `cmyk` are asked for; an undefined kind in the set changes nothing. RGB
 * warns with or without CMYK beside it, and CMYK merely extends the sentence.
 */
function judgeColors(kinds: ReadonlySet<string | undefined>): Finding {
  const hasCmyk = kinds.has('cmyk');
  return warnIf(
    kinds.has('rgb'),
    `Enthält RGB-Farben${hasCmyk ? ' neben CMYK' : ''}. Die Druckerei wandelt sie in CMYK um; leuchtende Töne werden dabei matter. Für PDF/X-1a ist nur CMYK erlaubt.`,
    hasCmyk ? 'Nur CMYK und Graustufen.' : 'Nur Graustufen.',
  );
}

function describeInks(usages: readonly PageUsage[]): string {
  // A page with neither inks nor converted colours joins to an empty string, which the fallback
  // turns into a phrase for bare paper.
  const texts = usages.map(
    ({ inks, converted }) =>
      [...sortInks(inks), ...(converted ? ['RGB (wird umgerechnet)'] : [])].join(', ') || 'nur Papierweiß',
  );
  if (texts.length === 0) return 'Keine Seiten.';
  // Pages are compared by their finished text. If all agree, one sentence covers them; otherwise
  // the first six are listed, so eight pages with different inks give six entries and an ellipsis.
  if (new Set(texts).size === 1) return `${texts.length === 1 ? 'Die Seite' : 'Alle Seiten'}: ${texts[0]}.`;
  const first = texts.slice(0, 6).map((text, pageIndex) => `Seite ${pageIndex + 1}: ${text}`);
  return `${first.join('; ')}${texts.length > 6 ? '; …' : ''}.`;
}

/**
 * Exactly 300 % is still fine, since only more than the limit warns. A document without pages
 * keeps the starting value 0.
 */
function judgeTotal(usages: readonly PageUsage[]): Finding {
  const total = usages.reduce((most, { maxTotal }) => Math.max(most, maxTotal), 0);
  // The first page that reaches the maximum is named: totals of 280, 340 and 340 give page 2. The
  // comparison is exact because `total` is one of these very values.
  const [pageNumber] = pagesWhere(usages, ({ maxTotal }) => maxTotal === total);
  return warnIf(
    total > MAX_TOTAL,
    `Bis ${total} % Farbe in Flächen und Text auf Seite ${pageNumber}. Für gestrichenes Papier sind höchstens 300 bis 330 % üblich, für Naturpapier weniger; sonst trocknet es schlecht.`,
    total ? `Höchstens ${total} % Farbe in Flächen und Text. Bilder sind darin nicht gezählt.` : 'Keine CMYK-Flächen.',
  );
}

/**
 * The narrowest side decides. 3 mm are about 8.5 pt, so with the tolerance every side needs about
 * 8.0 pt: 8.5 on three sides and 7 on the fourth still lacks bleed.
 */
function lacksBleed(page: PDFPage): boolean {
  const { trim, bleed } = pageBoxes(page);
  // Without both boxes there is no distance to measure, and the page counts as lacking bleed.
  if (!trim || !bleed) return true;
  return Math.min(trim[0] - bleed[0], trim[1] - bleed[1], bleed[2] - trim[2], bleed[3] - trim[3]) < LEAST_BLEED;
}

/**
 * Without an output intent the PDF/X rules are not applied and the result is only a warning. With
 * one, any broken rule makes it a failure, and all findings are joined into one detail text.
 */
function judgePdfX(doc: PDFDocument, isEncrypted: boolean | undefined): Finding {
  const intent = pdfXIntent(doc);
  if (!intent) {
    return [
      'warn',
      'Keine PDF/X-Ausgabebedingung. Viele Druckereien nehmen das PDF trotzdem; für PDF/X-4 beim Exportieren das Farbprofil der Druckerei wählen.',
    ];
  }
  const findings = checkPdfX(doc, { isEncrypted });
  if (findings.length > 0) return ['fail', findings.join(' ')];
  const claim = readConformanceClaims(doc).find((name) => name.startsWith('PDF/X')) ?? 'PDF/X';
  // `||` rather than `??`, so that an identifier that decodes to an empty string gets the general
  // wording too.
  const condition = decodePdfText(entryAt(intent, 'OutputConditionIdentifier')) || 'die angegebene Druckbedingung';
  return ['ok', `${claim} für ${condition}; die Regeln, die Parvela prüft, sind erfüllt.`];
}

interface ReadinessOptions {
  signal?: AbortSignal;
  /** From 0 to 1. */
  report?: (fraction: number) => void;
  /** For a document that is decrypted while it is open. */
  isEncrypted?: boolean;
}

/**
 * Pages are scanned with a pause after each. An abort rejects the promise with the signal's
 * reason; the signal is not looked at after the last page, so the document-wide checks then run to
 * their end.
 */
export async function checkPrintReadiness(doc: PDFDocument, options: ReadinessOptions = {}): Promise<PrepressItem[]> {
  const pages = doc.getPages();
  const scanner = new InkScanner(doc);
  // Filled in page order, so that an index here is also the page index and `pagesWhere` gives the
  // right numbers.
  const usages: PageUsage[] = [];
  for (const page of pages) {
    usages.push(scanner.scanPage(page));
    // The page just scanned is already counted: four pages report 0.25, 0.5, 0.75 and 1.
    options.report?.(usages.length / pages.length);
    await breathe();
    // Tested after the pause, so an abort that arrives during it stops the work before the next
    // page is scanned.
    options.signal?.throwIfAborted();
  }
  const { colorKinds, spots, transparency } = findInObjects(doc);
  for (const usage of usages) for (const kind of usage.colorKinds) colorKinds.add(kind);
  const overprinting = pagesWhere(usages, (usage) => usage.overprint);
  const untrimmed = pagesWhere(pages, (page) => !pageBoxes(page).trim);
  const withoutBleed = pagesWhere(pages, lacksBleed);
  const hairlines = sum(usages.map((usage) => usage.hairlines));
  // Links are left out; form fields and other annotations are counted alike.
  const annotations = pages.flatMap(pageAnnots).filter((annot) => !hasName(annot, 'Subtype', 'Link')).length;

  const rows: [id: string, title: string, finding: Finding | undefined][] = [
    ['fonts', 'Schriften eingebettet', judgeFonts(doc)],
    ['resolution', 'Bildauflösung', judgeResolution(usages)],
    ['colors', 'Farben', judgeColors(colorKinds)],
    [
      'spots',
      'Sonderfarben',
      spots.size > 0
        ? ['warn', `${[...spots].join(', ')}. Mit der Druckerei abstimmen, ob sie als eigene Farbe gedruckt werden.`]
        : undefined,
    ],
    [
      'transparency',
      'Transparenz',
      warnIf(
        transparency,
        'Enthält Transparenz. Für PDF/X-4 in Ordnung, für PDF/X-1a muss sie reduziert werden.',
        'Keine Transparenz.',
      ),
    ],
    ['inks', 'Druckfarben', ['ok', describeInks(usages)]],
    ['tac', 'Farbauftrag', judgeTotal(usages)],
    [
      'overprint',
      'Überdrucken',
      warnIf(
        overprinting.length,
        `Überdrucken auf ${pageListText(overprinting)}. Am Bildschirm ist es nicht zu sehen; mit der Druckerei abstimmen, ob es gewollt ist.`,
        'Nichts überdruckt.',
      ),
    ],
    [
      'trim',
      'Endformat',
      warnIf(
        untrimmed.length,
        `Kein Endformat (TrimBox) auf ${pageListText(untrimmed)}. Die Druckerei nimmt dann das Seitenformat.`,
        'Das Endformat ist auf allen Seiten angegeben.',
      ),
    ],
    [
      'bleed',
      'Anschnitt',
      warnIf(
        withoutBleed.length,
        `Kein Anschnitt von 3 mm auf ${pageListText(withoutBleed)}. Bilder und Flächen bis zum Rand brauchen ihn, sonst bleiben weiße Blitzer.`,
        'Alle Seiten haben mindestens 3 mm Anschnitt.',
      ),
    ],
    [
      'hairlines',
      'Haarlinien',
      warnIf(
        hairlines,
        `${hairlines} Linien sind dünner als 0,25 pt und können im Druck verschwinden.`,
        'Keine Linien unter 0,25 pt.',
      ),
    ],
    [
      'annotations',
      'Kommentare und Formularfelder',
      warnIf(
        annotations,
        `${annotations} Kommentare oder Felder. Ob sie gedruckt werden, entscheidet die Druckerei; vorher abflachen, wenn sie zum Druck gehören.`,
        'Keine.',
      ),
    ],
    ['pdfx', 'PDF/X-Ausgabebedingung', judgePdfX(doc, options.isEncrypted)],
  ];
  // Only the spot colour row can lack a finding, so callers can't rely on an item with the id
  // `spots`.
  return rows.flatMap(([id, title, finding]) =>
    finding ? [{ id, title, verdict: finding[0], detail: finding[1] }] : [],
  );
}
