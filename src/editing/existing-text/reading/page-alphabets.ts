/**
 * What the page itself proves about its fonts: a glyph that it shows is there, whatever the font's tables leave out,
 * and the widths of a few letters tell the style of a font whose name doesn't.
 */

import { type Glyph, isInvisible } from '../../../pdf/content/page-glyphs.ts';
import type { TextRun } from '../../../pdf/content/text-runs.ts';
import { isMadeUpName } from '../../../pdf/fonts/font-style.ts';
import { type FontStyle, standardFontStyle } from '../../../pdf/fonts/standard-fonts.ts';

export interface Alphabet {
  /** One that shows the font. */
  run: TextRun;
  /** A glyph for each letter that the page shows in the font. */
  letters: Map<string, Glyph>;
  /** The font's text reads as nonsense, so its codes don't show the letters they claim to. */
  isGarbled: boolean;
  style: FontStyle;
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
  return new Map([...byFont].map(([font, shown]) => [font, readAlphabet(shown)]));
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
  const { run } = glyphs[0];
  return { run, letters, isGarbled, style: styleOf(run, letters) };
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

function styleOf({ info }: TextRun, letters: ReadonlyMap<string, Glyph>): FontStyle {
  const isUnnamed = isMadeUpName(info?.baseFont ?? '');
  const style = standardFontStyle(info);
  const stated = isUnnamed ? info?.fileStyle?.() : undefined;
  style.bold ||= stated?.bold ?? false;
  style.italic ||= stated?.italic ?? false;
  const widthOf = (choices: string) => {
    const glyph = Array.from(choices, (letter) => letters.get(letter)).find(Boolean);
    return glyph && info ? info.width(glyph.code) : Number.NaN;
  };
  const narrow = widthOf('il') / widthOf('nuh');
  const drawn = info?.baseFont ? undefined : info?.drawnStyle?.((letter) => letters.get(letter)?.code);
  // Such a font has nothing but its shapes to go by.
  if (drawn) {
    const { bold, italic, serif } = drawn;
    return { family: narrow > 0.98 ? 'mono' : serif ? 'serif' : 'sans', bold, italic };
  }
  if (style.family === 'mono') return style;
  // Descriptors call many a font serif that has none.
  if (SANS_NAMES.test(info?.baseFont ?? '')) return { ...style, family: 'sans' };
  // A font whose widths the file leaves out has the same for all letters too.
  const hasOneWidth = narrow > 0.98 && Math.abs(widthOf('nuh') - 560) < 80;
  if (narrow > 0.98 && (style.family !== 'serif' || (isUnnamed && hasOneWidth))) return { ...style, family: 'mono' };
  if (narrow > SERIF_I) return { ...style, family: 'serif' };
  return isUnnamed && narrow <= SERIF_I ? { ...style, family: 'sans' } : style;
}
