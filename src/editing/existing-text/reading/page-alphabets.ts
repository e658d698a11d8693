/**
 * What the page itself proves about its fonts: a glyph that it shows is there, whatever the font's tables leave out,
 * and the widths of a few letters tell the style of a font whose name doesn't.
 */

import { groupBy } from '../../../formats/group-by.ts';
import { type Glyph, isInvisible, isPartOf } from '../../../pdf/content/page-glyphs.ts';
import type { TextRun } from '../../../pdf/content/text-runs.ts';
import { appFontWeight } from '../../../pdf/fonts/app-font.ts';
import { styleOfStems } from '../../../pdf/fonts/drawn-glyphs.ts';
import { isMadeUpName } from '../../../pdf/fonts/font-style.ts';
import { type FontStyle, standardFontStyle } from '../../../pdf/fonts/standard-fonts.ts';
import { plainFontName } from '../../../pdf/fonts/subset-tag.ts';

interface Look {
  style: FontStyle;
  isThin: boolean;
  hasSerifs: boolean;
}

export class Alphabet {
  /** A font may come in several pieces, of which one has little more than a ligature: this is the fullest. */
  whole: Alphabet = this;
  private known: ({ letters: ReadonlyMap<string, Glyph> } & Look) | undefined;

  constructor(
    /** One that shows the font. */
    readonly run: TextRun,
    /** A glyph for each letter that the page shows in the font. */
    public letters: ReadonlyMap<string, Glyph>,
    /** The font's text reads as nonsense, so its codes don't show the letters they claim to. */
    public isGarbled: boolean,
    /** Letters that the page puts together from several glyphs: the code that has their text shows only a part. */
    readonly parted: ReadonlySet<string> = new Set(),
  ) {}

  /** Read when first asked, since most fonts of a page never are and their files are large. */
  private get look(): Look {
    const { run, letters } = this.whole;
    if (this.known?.letters !== letters) this.known = { letters, ...lookOf(run, letters) };
    return this.known;
  }

  get style(): FontStyle {
    return this.look.style;
  }

  /** The program has no light typefaces, so its letters would stand out among these. */
  get isLight(): boolean {
    return this.look.isThin && this.look.style.family !== 'mono';
  }

  /** Of a typewriter face: whether Courier goes with it in this weight. Its regular lines are finer than those of most. */
  isLikeCourier(bold: boolean): boolean {
    return this.look.isThin || (bold && this.look.hasSerifs);
  }
}

/** By the font's resource name. */
export type PageAlphabets = ReadonlyMap<string, Alphabet>;

export function readAlphabets(glyphs: readonly Glyph[]): PageAlphabets {
  const byFont = new Map<string, Glyph[]>();
  for (const glyph of glyphs) {
    const shown = byFont.get(glyph.run.font);
    if (shown) shown.push(glyph);
    else byFont.set(glyph.run.font, [glyph]);
  }
  const alphabets = new Map([...byFont].map(([font, shown]) => [font, readAlphabet(shown)]));
  const nameOf = ({ run: { info } }: Alphabet) => plainFontName(info?.baseFont ?? '');
  for (const [name, pieces] of groupBy(alphabets.values(), nameOf)) {
    const whole = pieces.reduce((best, piece) => (piece.letters.size > best.letters.size ? piece : best));
    if (name) for (const piece of pieces) piece.whole = whole;
  }
  return alphabets;
}

function readAlphabet(glyphs: readonly Glyph[]): Alphabet {
  const guessed = glyphs.map(({ text, code }) => text ?? String.fromCharCode(code)).join('');
  const isGarbled = isNonsense(guessed);
  const mayGuess = !isGarbled && /[a-z]{3}/.test(guessed) && /[aeiou]/.test(guessed);
  const letters = new Map<string, Glyph>();
  for (const glyph of isGarbled ? [] : glyphs) {
    const guess = mayGuess ? /[\da-z .,:;()/-]/i.exec(String.fromCharCode(glyph.code))?.[0] : undefined;
    const text = glyph.text ?? guess;
    if (text && glyph.width > 0 && !isInvisible(glyph.run) && !letters.has(text)) letters.set(text, glyph);
  }
  const parted = glyphs.flatMap((glyph, index) => {
    const before = glyphs[index - 1];
    return before?.text && isPartOf(glyph, before) ? [before.text] : [];
  });
  return new Alphabet(glyphs[0].run, letters, isGarbled, new Set(parted));
}

/** Lines that the reader of the page could spell tell more than codes do: those of some fonts are numbered at will. */
export function learnLetters(alphabets: PageAlphabets, spelled: Iterable<{ text: string; glyph: Glyph }>): void {
  const known = new Map<Alphabet, { text: string; glyph: Glyph }[]>();
  for (const letter of spelled) {
    const alphabet = alphabets.get(letter.glyph.run.font);
    if (letter.glyph.text === undefined && alphabet) known.set(alphabet, [...(known.get(alphabet) ?? []), letter]);
  }
  for (const [alphabet, letters] of known) {
    if (letters.every(({ text, glyph }) => text === String.fromCharCode(glyph.code))) continue;
    alphabet.isGarbled = true;
    alphabet.letters = new Map(letters.map(({ text, glyph }) => [text, glyph]));
  }
}

function isNonsense(text: string): boolean {
  const share = (pattern: RegExp, of = text) => (of.match(pattern)?.length ?? 0) / of.length;
  const latin = text.replace(/[^a-z]/gi, '');
  return (
    share(/[^\P{Cc}\s]/gu) > 0.1 ||
    (text.length >= 12 && share(/[!"#$%&'*+<=>?@^]/g) > 0.35) ||
    (latin.length >= 60 && latin.length > 0.6 * text.length && share(/[aeiouy]/gi, latin) < 0.17)
  );
}

const SANS_NAMES =
  /sans|tahoma|verdana|calibri|segoe|roboto|frutiger|myriad|univers|futura|trebuc|comic|gothic|grotes|arial|helvet|^(?:[A-Z]{6}\+)?(?:cm|sf)s[sx]/i;

/** Serifs make an "i" about half as wide as an "n"; without them it is clearly narrower. */
const SERIF_I = 0.485;

/** Letters that every typeface with widths of its own makes narrower or wider than the round ones. */
const [UNEVEN, ROUND] = [/[cfijklrstvxyzIJMWmw]/, /[abdeghnopqu]/];

/** Letters that differ elsewhere have one width here. */
function hasFixedWidth({ info }: TextRun, letters: ReadonlyMap<string, Glyph>): boolean {
  const shown = [...letters].filter(([text]) => /^[a-z]$/i.test(text));
  const widths = shown.map(([, { code }]) => info?.width(code) ?? 0);
  const text = shown.map(([letter]) => letter).join('');
  const isEven = Math.max(...widths) < 1.02 * Math.min(...widths);
  return isEven && widths.length > 3 && UNEVEN.test(text) && ROUND.test(text);
}

function lookOf(run: TextRun, letters: ReadonlyMap<string, Glyph>): Look {
  const drawn = styleOfStems((letter) => {
    const glyph = letters.get(letter);
    return glyph && run.info?.outline?.(glyph.code);
  });
  return { style: styleOf(run, letters, drawn), isThin: drawn?.isThin ?? false, hasSerifs: drawn?.serif ?? false };
}

function styleOf(run: TextRun, letters: ReadonlyMap<string, Glyph>, drawn: ReturnType<typeof styleOfStems>): FontStyle {
  const { info } = run;
  const name = info?.baseFont ?? '';
  const isUnnamed = !name || isMadeUpName(name);
  const style = standardFontStyle(info);
  const stated = isUnnamed ? info?.fileStyle?.() : undefined;
  // The stems of the program's semibold are hardly darker than those of some regular typefaces.
  const weight = appFontWeight(name);
  style.bold = weight ? weight !== 'regular' : (drawn?.bold ?? (style.bold || (stated?.bold ?? false)));
  style.italic = drawn?.italic ?? (style.italic || (stated?.italic ?? false));
  const mayBeFixed = drawn || isUnnamed || style.family !== 'serif';
  if (style.family === 'mono' || (mayBeFixed && hasFixedWidth(run, letters))) return { ...style, family: 'mono' };
  // Descriptors call many a font serif that has none.
  if (SANS_NAMES.test(name)) return { ...style, family: 'sans' };
  if (drawn?.serif !== undefined) return { ...style, family: drawn.serif ? 'serif' : 'sans' };
  const widthOf = (choices: string) => {
    const glyph = Array.from(choices, (letter) => letters.get(letter)).find(Boolean);
    return glyph && info ? info.width(glyph.code) : Number.NaN;
  };
  const narrow = widthOf('il') / widthOf('nuh');
  if (narrow > SERIF_I) return { ...style, family: 'serif' };
  return isUnnamed && narrow <= SERIF_I ? { ...style, family: 'sans' } : style;
}
