/** The paragraphs of a text on a PowerPoint slide, with what they inherit from layout and master. */

import type { FlowRun, SlideParagraph } from '../flow-document.ts';
import { capitals, LINE_BREAK, normalizeRuns, shifted } from '../flow-runs.ts';
import { formulaText } from '../package/formula-text.ts';
import { allBelow, attribute, below, child, children, isNamed, type XmlName } from '../package/office-package.ts';
import { bulletSign, withSymbolSigns, withTypedSigns } from '../package/symbol-fonts.ts';
import { type NumberFormat, numberParagraphs } from './slide-numbers.ts';

/**
 * Reads the paragraphs of a text body into runs with size, level, bullet and alignment. For each
 * paragraph readSlideParagraphs builds a chain of properties, the nearest first: its own, those of
 * the body's list style, then what the caller's LevelStyles adds for the level. readText collects
 * the runs, whose own settings go before the chain. One counter runs through the whole body, so
 * the paragraphs have to be read in their order.
 */
export interface Placeholder {
  type: string;
  idx: string;
}

/** The inherited paragraph properties for a level from 0, the nearest first. */
export type LevelStyles = (level: number) => Element[];

/** In points, by level. */
export const LEVEL_SIZES = [28, 24, 20, 18, 18, 18, 18, 18, 18];
/**
 * In points, used when neither the text nor its chain gives a size. Types that are not listed go
 * by level or count as a text box.
 */
const PLACEHOLDER_SIZES: Record<string, number> = { title: 36, ctrTitle: 40, subTitle: 20 };
const TEXT_BOX_SIZE = 18;

/**
 * Levels count from 0 but the elements from 1, so level 0 reads a:lvl1pPr. A list instead of a
 * single value lets callers spread the result without a check.
 */
export function levelProperties(list: Element | undefined, level: number): Element[] {
  const properties = child(list, `a:lvl${level + 1}pPr`);
  return properties ? [properties] : [];
}

/**
 * Given in hundredths of a point: 1800 is 18. A missing size gives 0, which the callers treat as
 * none.
 */
const sizeOf = (element: Element | undefined) => Number(element?.getAttribute('sz') ?? 0) / 100;

/**
 * The nearest properties with one of these decide, so a:buNone on the paragraph switches off a
 * bullet from the master.
 */
const BULLETS: XmlName[] = ['a:buNone', 'a:buChar', 'a:buAutoNum', 'a:buBlip'];

const NUMBER_FORMATS: Record<string, string> = {
  alphaLc: 'lowerLetter',
  alphaUc: 'upperLetter',
  romanLc: 'lowerRoman',
  romanUc: 'upperRoman',
  circle: 'decimalEnclosedCircle',
};

/** Kinds are called "alphaLcPeriod" or "arabicParenBoth". */
function numberFormat(numbering: Element): NumberFormat {
  // "alphaLcParenR" gives "alphaLc" and so lower letters, nothing before and ")" after: "a)".
  // "arabicPeriod" is not in the table and becomes decimal with a full stop.
  const kind = numbering.getAttribute('type') ?? '';
  const [, signs = ''] = /^([a-z]+(?:Lc|Uc)?)/.exec(kind) ?? [];
  return {
    format: NUMBER_FORMATS[signs] ?? 'decimal',
    before: kind.endsWith('ParenBoth') ? '(' : '',
    after: /Paren(Both|R)$/.test(kind) ? ')' : kind.endsWith('Plain') ? '' : '.',
    start: Number(numbering.getAttribute('startAt')) || 1,
  };
}

const isTrue = (value: string | null | undefined) => value === '1' || value === 'true';

interface ReadText {
  runs: FlowRun[];
  /** The largest run's, 0 when no run gives one. */
  size: number;
}

function readText(paragraph: Element, inherited: Element | undefined, inCapitals: boolean): ReadText {
  const runs: FlowRun[] = [];
  let size = 0;
  // Other children, such as a:pPr, reach the last branch too and give a run with empty text unless
  // they hold a formula.
  for (const element of paragraph.children) {
    if (isNamed(element, 'a:br')) runs.push({ text: LINE_BREAK });
    else if (isNamed(element, 'a:r') || isNamed(element, 'a:fld')) {
      const properties = child(element, 'a:rPr');
      const link = attribute(below(properties, 'a:hlinkClick'), 'r:id');
      const underline = properties?.getAttribute('u');
      size = Math.max(size, sizeOf(properties));
      const latin = child(properties, 'a:latin')?.getAttribute('typeface') ?? '';
      // The font for signs leaves letters alone.
      const font = child(properties, 'a:sym')?.getAttribute('typeface') ?? latin;
      const source = withTypedSigns(withSymbolSigns(child(element, 'a:t')?.textContent ?? '', font), latin);
      const cap = properties?.getAttribute('cap');
      // A cap on the run outranks the inherited one, so "none" or "small" there keeps the letters
      // as typed.
      const written = (cap ? cap === 'all' : inCapitals) ? capitals(source) : source;
      // A run with b="0" stays regular under a bold default, as only a missing attribute is passed
      // on. Underline and strike are taken from the run alone.
      runs.push({
        text: shifted(written, Number(properties?.getAttribute('baseline'))),
        ...(isTrue(properties?.getAttribute('b') ?? inherited?.getAttribute('b')) && { bold: true }),
        ...(isTrue(properties?.getAttribute('i') ?? inherited?.getAttribute('i')) && { italic: true }),
        ...(underline && underline !== 'none' && { underline: true }),
        ...(/^(sng|dbl)Strike$/.test(properties?.getAttribute('strike') ?? '') && { strike: true }),
        ...(link && { link }),
      });
    } else {
      runs.push({ text: allBelow(element, 'm:oMath').map(formulaText).join(' ') });
    }
  }
  return { runs, size };
}

/** Links are still the ids of relationships. */
export function readSlideParagraphs(
  body: Element | undefined,
  placeholder: Placeholder | undefined,
  textBox: boolean,
  levelStyles: LevelStyles = () => [],
): SlideParagraph[] {
  const paragraphs: SlideParagraph[] = [];
  const numbers = numberParagraphs();
  for (const element of children(body, 'a:p')) {
    const own = child(element, 'a:pPr');
    // Kept within 0 to 8, the range of LEVEL_SIZES: "12" gives 8, while "-1" or a word give 0.
    const level = Math.min(8, Math.max(0, Number.parseInt(own?.getAttribute('lvl') ?? '0', 10) || 0));
    const chain = [...(own ? [own] : []), ...levelProperties(child(body, 'a:lstStyle'), level), ...levelStyles(level)];
    const defaults = chain.flatMap((properties) => children(properties, 'a:defRPr'));
    const inherited = defaults.find((one) => one.hasAttribute('b') || one.hasAttribute('i'));
    // The nearest value ends the search, so "none" there hides an "all" further up.
    const cap = defaults.map((one) => one.getAttribute('cap')).find((value) => value);
    const text = readText(element, inherited, cap === 'all');
    const runs = normalizeRuns(text.runs);
    // Each source that gives 0 passes the question on. A subtitle with no size anywhere gets 20,
    // and body text at level 1 gets 24.
    const size =
      text.size ||
      sizeOf(child(element, 'a:endParaRPr')) ||
      defaults.map(sizeOf).find((one) => one > 0) ||
      PLACEHOLDER_SIZES[placeholder?.type ?? ''] ||
      (textBox ? TEXT_BOX_SIZE : LEVEL_SIZES[level]);
    const bullets = chain.find((properties) => BULLETS.some((name) => child(properties, name)));
    let bullet: string | undefined;
    // An empty paragraph gets no bullet and uses up no number.
    if (runs.length > 0) {
      // Body placeholders have a bullet even when the chain is silent. Text boxes and other
      // placeholders need one to be named.
      const byPlaceholder = !textBox && /^(body|obj)$/.test(placeholder?.type ?? '');
      const numbering = child(bullets, 'a:buAutoNum');
      if (numbering) bullet = numbers.next(level, numberFormat(numbering));
      else if (bullets ? !child(bullets, 'a:buNone') : byPlaceholder) {
        const font = chain.map((properties) => child(properties, 'a:buFont')).find((one) => one);
        const sign = child(bullets, 'a:buChar')?.getAttribute('char') ?? '';
        bullet = bulletSign(sign, font?.getAttribute('typeface') ?? '');
      }
      // Ends the counting at this level and deeper ones. After "1." and "2." at level 0, a plain
      // paragraph at level 0 makes the next number "1." again, while one at level 1 lets it go on
      // to "3.".
      if (!numbering) numbers.interrupt(level);
    } else numbers.interrupt(level);
    // The nearest alignment wins even if it is "l", which then hides a centred master and leaves
    // `align` out.
    const align = chain.map((properties) => properties.getAttribute('algn')).find((value) => value !== null);
    paragraphs.push({
      runs,
      size,
      level,
      ...(bullet && { bullet }),
      ...(align === 'ctr' && { align: 'center' }),
      ...(align === 'r' && { align: 'right' }),
    });
  }
  // Empty paragraphs at the end are dropped, those before or between written ones stay as
  // distance. A body with nothing else gives an empty list.
  while (paragraphs.at(-1)?.runs.length === 0) paragraphs.pop();
  return paragraphs;
}
