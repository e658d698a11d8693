/** Goes through the pages of an open document and gives the places of what the patterns and terms find. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { writtenText } from '../../../pdf/annotations/drawn-text.ts';
import { picturedText } from '../../../pdf/content/pictured-text.ts';
import type { Quad } from '../../../pdf/geometry/quad.ts';
import { breathe } from '../../../pdf/pause.ts';
import { endsInAccent } from '../../../pdf/text/loose-accents.ts';
import { holdUnknownWords, withNumberedFonts } from '../../../pdf/text/numbered-fonts.ts';
import { type PageTextItem, readTextContent } from '../../../pdf/text/page-text-items.ts';
import { findRulings, type RulingLine } from '../../../pdf/text/tables/rulings.ts';
import { indexTextItems, type PageText, rangeQuads, type TextSpan } from '../../../pdf/text/text-index.ts';
import { errorMessage } from '../../../ui/error-message.ts';
import type { RunContext } from '../../../ui/use-run.ts';
import { isPageInView } from '../../../viewer/registry.ts';
import { findHitsInWorker } from '../../../viewer/search/hits-in-worker.ts';
import { fittingLetters } from '../fitting-letters.ts';
import { fitToPrint } from '../printed-words.ts';
import { findAcrossPages } from './across-pages.ts';
import { withCells } from './cell-breaks.ts';
import { readCells } from './cell-lines.ts';
import { findInJoinedWords } from './joined-words.ts';
import { findInLinks } from './link-targets.ts';
import { hasTextInFills, holdsLooseLetters } from './loose-letters.ts';
import { findMisreadNumbers, findMisreadTerms } from './misread-words.ts';
import { findMistypedIbans, MISTYPED_IBAN } from './mistyped-ibans.ts';
import { placedWords, withoutGaps } from './placed-items.ts';
import { findInAddresses, spokenAddress } from './printed-addresses.ts';
import {
  findRecognisedTerms,
  findSensitiveMatches,
  maskMatch,
  mergeOverlaps,
  missingTerms,
  type SensitiveMatch,
} from './sensitive-matches.ts';
import { onSlantedLines } from './slanted-lines.ts';
import { typedTexts } from './typed-texts.ts';
import { withoutParts } from './whole-hits.ts';

/** Before the first and behind the last letter, as a share of the text size. */
const MARGIN = 0.22;

/** Letters of a page number or a stamp. */
const MOST_ON_SCAN = 100;

export interface SensitiveHit {
  key: string;
  pageNumber: number;
  label: string;
  masked: string;
  quads: Quad[];
}

export interface SensitiveSearch {
  hits: SensitiveHit[];
  /** Account numbers with wrong check digits. */
  mistyped: SensitiveHit[];
  /** The numbers of the pages on which hardly anything can be found, such as scans. */
  pagesWithoutText: number[];
  /** Those of scans with recognised text, in which letters may be wrong. */
  recognisedPages: number[];
  /** Those of scans on which the print of a hit can't be told: its mark may lie beside it. */
  misplacedPages: number[];
  /** Those whose fonts give some letters as others, as "Gro•mann" for "Großmann", or all, or that store them in another order. */
  misspeltPages: number[];
  /** Those of `terms` that stand in none of the hits. */
  missingTerms: string[];
}

/**
 * Signs that stand in no word, and capital letters with accents before small ones within a word. Where all letters are
 * drawn as pictures without names, words consist of nothing but unknown or ornamental signs.
 */
const MISSPELT =
  /\p{L}(?:[\ufffd\p{Co}\p{Cc}‚ƒ†‡ˆ‰‹›•˜¥¶¿]\p{Ll}|[À-ÖØ-Þ]\p{Ll}{2})|\ufffd{3}|([\u2701-\u27be])(?!\1)([\u2701-\u27be])(?!\1|\2)[\u2701-\u27be]/u;

function joinedAtAccents(spans: readonly TextSpan[]): Pick<TextSpan, 'start' | 'end'>[] {
  const joined: { start: number; end: number; goesOn: boolean }[] = [];
  for (const { start, end, item } of spans) {
    const last = joined.at(-1);
    const goesOn = endsInAccent(item.str);
    if (last?.goesOn && start === last.end + 1) Object.assign(last, { end, goesOn });
    else joined.push({ start, end, goesOn });
  }
  return joined;
}

function compile(source: string): RegExp | undefined {
  try {
    return source.trim() ? new RegExp(source.trim(), 'giu') : undefined;
  } catch (error) {
    throw new Error(`Der eigene Ausdruck ist ungültig: ${errorMessage(error)}`);
  }
}

/** None of a page that can't be read. */
function bordersOf(doc: PDFDocument, pageIndex: number): readonly RulingLine[] {
  try {
    return findRulings(doc, pageIndex).vertical;
  } catch (error) {
    console.warn(error);
    return [];
  }
}

/** The same for its text. */
function writtenOn(doc: PDFDocument, pageIndex: number): string {
  try {
    return writtenText(doc.getPage(pageIndex));
  } catch (error) {
    console.warn(error);
    return '';
  }
}

interface ReadPage extends PageText {
  page: PDFPageProxy;
  words: readonly PageTextItem[];
  /** Items of words that were set wide. */
  spaced: ReadonlySet<PageTextItem>;
}

async function readPage(proxy: PDFDocumentProxy, pageNumber: number): Promise<ReadPage> {
  const page = await proxy.getPage(pageNumber);
  const { items } = await readTextContent(page);
  const words = withoutGaps(items);
  const spaced = new Set(words.filter(({ str }, index) => str !== items[index].str));
  return { ...onSlantedLines(indexTextItems(words)), page, words, spaced };
}

/** `doc` is the same document as the object library reads it, with what was typed meanwhile. */
export async function searchSensitiveText(
  { proxy, doc }: { proxy: PDFDocumentProxy; doc: PDFDocument },
  patternIds: readonly string[],
  terms: readonly string[],
  ownPatternText = '',
  { signal = new AbortController().signal, report }: Partial<RunContext> = {},
): Promise<SensitiveSearch> {
  const pattern = compile(ownPatternText);
  const result: SensitiveSearch = {
    hits: [],
    mistyped: [],
    pagesWithoutText: [],
    recognisedPages: [],
    misplacedPages: [],
    misspeltPages: [],
    missingTerms: [],
  };
  const hitTexts: string[] = [];
  const recognisedHits: string[] = [];
  /** The parts on this page of names that begin on the one before. */
  let begun: SensitiveMatch[] = [];
  let current = await readPage(proxy, 1);
  for (let pageNumber = 1; pageNumber <= proxy.numPages; pageNumber++) {
    await breathe();
    signal.throwIfAborted();
    report?.((pageNumber - 1) / proxy.numPages, `Seite ${pageNumber} von ${proxy.numPages}`);
    const { page, text, spans, words, spaced } = current;
    const next = pageNumber < proxy.numPages ? await readPage(proxy, pageNumber + 1) : undefined;
    const across = next && findAcrossPages(current, next, terms);
    current = next ?? current;
    const kind = picturedText(doc, doc.getPage(pageNumber - 1));
    const isBare = kind === 'bare' && text.replace(/\s/g, '').length < MOST_ON_SCAN;
    if (isBare || !text.trim()) result.pagesWithoutText.push(pageNumber);
    else if (kind === 'recognised') result.recognisedPages.push(pageNumber);
    else if (
      MISSPELT.test(text.replaceAll('\n', ' ')) ||
      holdUnknownWords(withNumberedFonts(words)) ||
      holdsLooseLetters(words) ||
      hasTextInFills(doc.getPage(pageNumber - 1))
    )
      result.misspeltPages.push(pageNumber);
    const find = async (text: string, undivided?: ReturnType<typeof joinedAtAccents>, inCells = text) => {
      const request = pattern && { pattern, texts: [text], firstPage: pageNumber, limit: Number.POSITIVE_INFINITY };
      const own = request && (await findHitsInWorker(request, signal));
      const found = findSensitiveMatches(inCells, patternIds, terms, own, undivided);
      return mergeOverlaps([...found, ...findInAddresses(text, terms)]);
    };
    const mistypedIn = (text: string, matches: readonly SensitiveMatch[]) =>
      patternIds.includes('iban') ? findMistypedIbans(text, matches) : [];
    for (const typed of typedTexts(doc, pageNumber - 1)) {
      const [first] = await find(typed.text);
      const [mistyped] = first ? [] : mistypedIn(typed.text, []);
      if (!first && !mistyped) continue;
      const { label, match } = first ?? mistyped;
      const key = `${pageNumber}:${typed.id}`;
      const hit = { key, pageNumber, label, masked: maskMatch(match), quads: [typed.quad] };
      (first ? result.hits : result.mistyped).push(hit);
      if (first) hitTexts.push(typed.text);
    }
    const borders = bordersOf(doc, pageNumber - 1);
    const isRecognised = kind === 'recognised';
    const inCells = withCells({ text, spans }, borders, { isRecognised });
    const inText = await find(text, joinedAtAccents(spans.filter(({ item }) => spaced.has(item))), inCells);
    const recognisedIn = (text: string) => {
      if (!isRecognised) return [];
      return [
        ...findRecognisedTerms(text, terms),
        ...findMisreadTerms(text, terms),
        ...findMisreadNumbers(text, patternIds),
      ];
    };
    const inJoined = findInJoinedWords(text, terms, () => writtenOn(doc, pageNumber - 1));
    const matches = mergeOverlaps([...inText, ...inJoined, ...recognisedIn(text), ...begun, ...(across?.ends ?? [])]);
    begun = across?.starts ?? [];
    hitTexts.push(...begun.map(({ match }) => match));
    const { byColumn, besideEachOther } = readCells(words);
    const columns = onSlantedLines(indexTextItems(byColumn(words)));
    const columnCells = columns.text && withCells(columns, borders, { onPage: spans, isRecognised });
    const inColumns = columns.text ? await find(columns.text, [], columnCells) : [];
    const columnMatches = mergeOverlaps([...inColumns, ...recognisedIn(columns.text)]);
    const mistyped = mistypedIn(inCells, matches);
    const mistypedColumns = mistypedIn(columnCells, columnMatches);
    const inRows = (items: readonly PageTextItem[]) => indexTextItems(besideEachOther(items));
    const rowMatches = isRecognised ? findRecognisedTerms(inRows(words).text, terms) : [];
    const addLinks = (marked: readonly Quad[]) => {
      for (const [index, { quad, found }] of findInLinks(doc, pageNumber - 1, patternIds, terms, marked).entries()) {
        const { label, match } = found;
        result.hits.push({
          key: `${pageNumber}:link${index}`,
          pageNumber,
          label,
          masked: maskMatch(match),
          quads: [quad],
        });
        hitTexts.push(match);
      }
    };
    if ([matches, columnMatches, rowMatches, mistyped, mistypedColumns].every(({ length }) => length === 0)) {
      addLinks([]);
      continue;
    }
    // Measuring takes as long as drawing, so it is left to the pages with hits.
    const placedItems = await placedWords(page);
    const found: (SensitiveMatch & { key: string; letters: Quad[] })[] = [];
    const add = (key: string, where: PageText, matches: readonly SensitiveMatch[]) => {
      for (const match of matches) {
        const text = where.text.slice(match.start, match.end);
        (isRecognised ? recognisedHits : hitTexts).push(text);
        const letters = fittingLetters(rangeQuads(where, match.start, match.end, MARGIN), placedItems);
        found.push({ ...match, key: `${pageNumber}:${key}${match.start}`, letters });
      }
    };
    add('', indexTextItems(placedItems), matches);
    add('column', indexTextItems(byColumn(placedItems)), columnMatches);
    if (rowMatches.length > 0) add('row', inRows(placedItems), rowMatches);
    add('', indexTextItems(placedItems), mistyped);
    add('column', indexTextItems(byColumn(placedItems)), mistypedColumns);
    const marks = found.map(({ letters }) => letters);
    const fitted = await fitToPrint({ proxy, doc }, pageNumber, marks, placedItems);
    if (fitted.some(({ isSure }) => !isSure)) result.misplacedPages.push(pageNumber);
    const hits = found.map(({ key, label, match }, index): SensitiveHit => {
      return { key, pageNumber, label, masked: maskMatch(match), quads: fitted[index].quads };
    });
    if (!isPageInView(proxy, pageNumber)) page.cleanup();
    for (const hit of withoutParts(hits)) (hit.label === MISTYPED_IBAN ? result.mistyped : result.hits).push(hit);
    addLinks(hits.flatMap(({ quads }) => quads));
  }
  const allTexts = [...hitTexts, ...recognisedHits];
  const recognised = recognisedHits.join('\n');
  result.missingTerms = missingTerms(terms, [...allTexts, ...allTexts.map(spokenAddress)]).filter(
    (term) => findMisreadTerms(recognised, [term]).length === 0,
  );
  return result;
}
