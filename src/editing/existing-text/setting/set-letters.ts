/** Gives each new letter its glyphs and its width. What was kept keeps its glyphs, whatever font they are from. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { median } from '../../../formats/arithmetic.ts';
import { isBlankGlyph } from '../../../pdf/content/page-glyphs.ts';
import type { FillColor } from '../../../pdf/content/text-runs.ts';
import { type Matrix, multiplyMatrix } from '../../../pdf/geometry/matrix.ts';
import { LIST_MARKER_PATTERN } from '../../../pdf/text/paragraphs.ts';
import { missingCharacter } from '../../rich-text/drawable-text.ts';
import { NO_BLANKS } from '../reading/line-joints.ts';
import { isBlank, type Letter } from '../reading/line-letters.ts';
import type { OldParagraph } from '../reading/old-paragraph.ts';
import { blanksOf } from '../reading/text-alignment.ts';
import type { PlacedGlyph, TextPage } from '../reading/text-page.ts';
import { TextEditError } from '../run-tools.ts';
import { facesElsewhere } from './faces-elsewhere.ts';
import { accentedFace, type Face, pageFaces, programFace, type Sign, signOfGlyph, tickFace } from './letter-faces.ts';
import type { NewLetter } from './new-letters.ts';

/** A glyph to be drawn. */
export interface Print {
  /** It is drawn by the operation that draws this old glyph, and so has its colour, layer and tag. */
  host: PlacedGlyph;
  sign: Sign;
  /** From the glyph's own space to the text's frame, with the start of its letter at (0, 0). */
  matrix: Matrix;
  /** Only where it differs from the host's. */
  fill?: FillColor;
}

export interface SetLetter extends NewLetter {
  prints: Print[];
  width: number;
  size: number;
  /** It has its old glyphs in their old size. */
  isUntouched: boolean;
  /** A blank that keeps its width however the line is set, like the one behind a heading's number. */
  isGap?: boolean;
  /** Where the line may end behind it, in a word. */
  hyphen?: SetLetter;
}

/** `usesPageFonts` is false where the person chose a font of the program. */
export async function setLetters(
  document: PDFDocument,
  paragraph: OldParagraph,
  letters: readonly NewLetter[],
  usesPageFonts: boolean,
): Promise<SetLetter[]> {
  const text = letters.filter(needsSigns).flatMap(charactersOf).join('');
  const context: Context = {
    document,
    paragraph,
    usesPageFonts,
    blank: usualBlank(paragraph),
    text,
    accented: new Map(),
  };
  const set: SetLetter[] = [];
  for (const word of splitIntoWords(letters)) set.push(...(await setWord(context, word)));
  const successors = new Map(paragraph.letters.map((letter, index) => [letter, paragraph.letters[index + 1]]));
  for (const [index, letter] of set.entries()) {
    const { model, isKept, isUntouched, change } = letter;
    const next = set[index + 1];
    if (!isKept || !next?.isKept || successors.get(model) !== next.model) continue;
    if (model.hyphen) [letter.hyphen] = await setWord(context, [{ text: '-', model: model.hyphen, isKept, change }]);
    else if (isUntouched && next.isUntouched && !isBlank(letter) && next.model.y === model.y)
      letter.width = model.pitch;
  }
  return set;
}

interface Context {
  document: PDFDocument;
  paragraph: OldParagraph;
  usesPageFonts: boolean;
  /** The width of a blank that nothing stretches, in sizes. */
  blank: number;
  /** All that has to be written. */
  text: string;
  /** By the resource name of the font that its letters go with. */
  accented: Map<string, Face | undefined>;
}

function usualBlank({ lines, align, page }: OldParagraph): number {
  const unstretched = align === 'justify' ? lines.filter(({ joint }) => joint === 'break' && lines.length > 1) : lines;
  const [{ size, letters, tracking }] = lines;
  const measured = median(unstretched.flatMap((line) => blanksOf(line).filter((width) => width > 0)));
  const [model] = letters[0].models;
  const inFont = pageFaces(page, model, undefined)[0](' ')?.width;
  const fromFont = inFont && !model.run.info?.drawnByFile ? inFont / 1000 + tracking / size : undefined;
  const isPlausible =
    measured !== undefined && measured / size < (fromFont ?? 0.3) * (align === 'justify' ? 1.15 : 1.5);
  return isPlausible ? measured / size : (fromFont ?? (letters[0].look.font.family === 'mono' ? 0.6 : 0.28));
}

/** Letters that should share a font: a word or a number in one look. Everything else stands alone. */
function splitIntoWords(letters: readonly NewLetter[]): NewLetter[][] {
  const keyOf = (letter: NewLetter) => {
    const { text, model, change } = letter;
    const kind = NO_BLANKS.test(text) ? undefined : /^\p{L}/u.test(text) ? 'word' : /^\d/.test(text) && 'number';
    return kind && JSON.stringify([kind, fontSource(letter).run.font, change.font, model.look.script]);
  };
  const words: NewLetter[][] = [];
  let lastKey: unknown;
  for (const letter of letters) {
    const key = keyOf(letter);
    if (key && key === lastKey) words[words.length - 1].push(letter);
    else words.push([letter]);
    lastKey = key;
  }
  return words;
}

/** The glyph whose font a new letter takes, for one of the times that the text is drawn. */
function fontSource({ inFontOf, model }: NewLetter, copy = 0): PlacedGlyph {
  const { models } = inFontOf ?? model;
  return models[copy] ?? models[0];
}

const needsSigns = ({ isKept, change }: NewLetter) => !isKept || change.font !== undefined;

/** Ligatures are written as their letters. */
const charactersOf = ({ text }: NewLetter) =>
  Array.from(text.replace(/[\ufb00-\ufb06]/g, (ligature) => ligature.normalize('NFKC')).replace(/\s/g, ' '));

async function setWord(context: Context, word: readonly NewLetter[]): Promise<SetLetter[]> {
  if (isBlank(word[0])) return [setBlank(context, word[0])];
  const set: SetLetter[] = [];
  /** For each time that the text is drawn, the signs of each letter; none for a letter that keeps its glyphs. */
  const copies = Math.max(...word.map(({ model }) => model.models.length));
  const signs: (Sign[] | undefined)[][] = [];
  for (let copy = 0; copy < copies; copy++) signs.push(await chooseSigns(context, word, copy));
  for (const [index, letter] of word.entries()) {
    const keepsGlyphs = signs.every((ofCopy) => !ofCopy[index]);
    const chosen = signs.map((ofCopy) => ofCopy[index]);
    set.push(keepsGlyphs ? keptLetter(context, letter) : writtenLetter(context, letter, chosen));
  }
  return set;
}

async function accentedLetters(context: Context, model: PlacedGlyph): Promise<Face | undefined> {
  const { document, paragraph, text, accented } = context;
  const { font } = model.run;
  if (!accented.has(font)) accented.set(font, await accentedFace(document, paragraph.page, model, text));
  return accented.get(font);
}

/** The share of a word's letters that its own font has where it keeps them. */
const LEAST_OF_ITS_OWN = 0.5;

async function chooseSigns(
  context: Context,
  word: readonly NewLetter[],
  copy: number,
): Promise<(Sign[] | undefined)[]> {
  const first = word.find(needsSigns);
  if (!first) return [];
  const { document, paragraph, usesPageFonts } = context;
  const { page } = paragraph;
  const model = fontSource(first, copy);
  const style = first.change.font ?? page.alphabets.get(model.run.font)!.style;
  const faces = usesPageFonts ? pageFaces(page, model, first.change.font) : [];
  const missing = word.filter(needsSigns).flatMap(charactersOf);
  const lacks = (character: string) => !faces.some((face) => face(character));
  if (usesPageFonts && missing.some(lacks))
    faces.push(...facesElsewhere(page, model, first.change.font, missing.filter(lacks)));
  const accented = usesPageFonts && !first.change.font ? await accentedLetters(context, model) : undefined;
  const inPage: Face = (character) => faces.map((face) => face(character)).find(Boolean) ?? accented?.(character);
  const write = (letter: NewLetter, face: Face) => charactersOf(letter).map(face);
  if (word.every((letter) => !needsSigns(letter) || !write(letter, inPage).includes(undefined))) {
    return word.map((letter) => (needsSigns(letter) ? (write(letter, inPage) as Sign[]) : undefined));
  }
  // A few letters as dark as the word's own hardly show among them. Otherwise one font for the whole word is easier on
  // the eye, but only where the old letters are understood.
  const characters = word.flatMap(charactersOf);
  const alphabet = page.alphabets.get(model.run.font)!;
  const keepsFont = !alphabet.isLight && characters.filter(inPage).length >= LEAST_OF_ITS_OWN * characters.length;
  const isUnderstood = !alphabet.isGarbled || word.every(needsSigns);
  // A font that the person chose is to look like itself. Who only wants bold letters still wants these.
  const isOwnFamily = usesPageFonts && style.family === alphabet.style.family;
  const beside = isOwnFamily ? model : undefined;
  const seen = first.model.look.size;
  const whole =
    !keepsFont && isUnderstood && (await programFace(document, page, style, characters.join(''), beside, seen));
  if (whole) return word.map((letter) => write(letter, whole) as Sign[]);

  const signs: (Sign[] | undefined)[] = [];
  for (const letter of word) {
    const own: Sign[] = [];
    for (const character of needsSigns(letter) ? charactersOf(letter) : []) {
      const sign =
        inPage(character) ??
        (await programFace(document, page, style, character, beside, seen))?.(character) ??
        tickFace(document, page)(character);
      if (sign) own.push(sign);
      else if (!letter.isKept) throw new TextEditError(missingCharacter(character));
    }
    signs.push(own.length > 0 ? own : undefined);
  }
  return signs;
}

/** How a letter's glyphs differ from its model's in size, height and colour. */
function restyling({ model, change }: NewLetter, { lines }: OldParagraph) {
  const size = change.size ?? model.look.size;
  const around = lines[0].size;
  const rise = change.script && { super: 0.35 * around, sub: -0.15 * around, none: 0 }[change.script];
  return {
    size,
    scale: size / model.look.size,
    lift: rise === undefined ? 0 : rise - (model.models[0].y - model.y),
    fill: change.color && ({ space: 'rgb', values: change.color } satisfies FillColor),
  };
}

/** An old glyph's matrix in the text's frame, seen from the start of a letter. */
function matrixFromLetter({ toFrame }: TextPage, glyph: PlacedGlyph, { x, y }: Letter): Matrix {
  const [a, b, c, d] = multiplyMatrix(glyph.matrix, toFrame);
  return [a, b, c, d, glyph.x - x, glyph.y - y];
}

function scaled([a, b, c, d, x, y]: Matrix, scale: number, lift: number): Matrix {
  return [a * scale, b * scale, c * scale, d * scale, x * scale, y + lift];
}

function keptLetter({ paragraph }: Context, letter: NewLetter): SetLetter {
  const { model } = letter;
  const { size, scale, lift, fill } = restyling(letter, paragraph);
  const prints = model.glyphs.map((host) => ({
    host,
    sign: signOfGlyph(host),
    matrix: scaled(matrixFromLetter(paragraph.page, host, model), scale, lift),
    fill,
  }));
  return { ...letter, prints, width: model.width * scale, size, isUntouched: scale === 1 && lift === 0 };
}

function writtenLetter({ paragraph }: Context, letter: NewLetter, signs: (Sign[] | undefined)[]): SetLetter {
  const { page, lines } = paragraph;
  const { model } = letter;
  const { size, scale, lift, fill } = restyling(letter, paragraph);
  const tracking = lines.find(({ y }) => y === model.y)?.tracking ?? 0;
  const prints: Print[] = [];
  let width: number | undefined;
  model.models.forEach((host, copy) => {
    const [first] = model.models;
    const source = fontSource(letter, copy);
    const [a, b, c, d] = matrixFromLetter(page, source, model);
    const y = isBlank(model) ? host.y - first.y : host.y - model.y;
    let x = 0;
    for (const sign of signs[copy] ?? signs[0] ?? []) {
      // The matrix of a font that draws its own glyphs may be of any size, and upside down.
      const isAlien = source.run.info?.drawnByFile && sign.font !== source.run.font;
      const shape = isAlien ? [model.look.size, 0, 0, model.look.size] : [a, b, c, d];
      const [across, up, room] = sign.fit ?? [1, 1];
      const inked = (Math.abs(shape[0]) * across * sign.width) / 1000;
      const taken = room === undefined ? inked : (Math.abs(shape[0]) * room) / 1000;
      const matrix: Matrix = [
        shape[0] * across,
        shape[1] * across,
        shape[2] * up,
        shape[3] * up,
        x + (taken - inked) / 2 + host.x - first.x,
        y,
      ];
      prints.push({ host, sign, fill, matrix: scaled(matrix, scale, lift) });
      // So much less between the letters only makes up for widths that the page's font has wrong.
      const isCorrection = sign.fit && tracking < -0.15 * size;
      x += taken + (isCorrection ? 0 : tracking);
    }
    width ??= x * scale;
  });
  return { ...letter, prints, width: width ?? 0, size, isUntouched: false };
}

function setBlank(context: Context, letter: NewLetter): SetLetter {
  const { paragraph, blank } = context;
  const { model, text, isKept } = letter;
  const kept = keptLetter(context, letter);
  const usual = blank * kept.size * (text === '\t' ? 4 : 1);
  if (text === '\n') return { ...kept, prints: isKept ? kept.prints : [], width: 0 };
  const isGap = isKept && (isBehindMarker(model, paragraph) || isWiderThanOthers(model, paragraph, usual));
  // Between words that touch, the engine may still report a blank. Those at a line's end have no width yet.
  const isInLine = model.width > 0 || !paragraph.lines.some(({ letters }) => letters.at(-1) === model);
  const width = isKept && isInLine && (isGap || paragraph.align !== 'justify') ? Math.max(0, kept.width) : usual;
  if (isKept && model.glyphs.length > 0) return { ...kept, width, isGap };
  // Where the page parts its words with a glyph, text readers expect one.
  const usesGlyphs = paragraph.lines.some(({ glyphs }) => glyphs.some(isBlankGlyph)) || !isKept;
  const sign = usesGlyphs ? pageFaces(paragraph.page, model.models[0], undefined)[0](' ') : undefined;
  const prints = sign ? writtenLetter(context, letter, [[sign]]).prints.slice(0, 1) : [];
  return {
    ...kept,
    prints: isKept && model.width > 0 ? [] : prints,
    width,
    isGap,
    isUntouched: isKept && kept.isUntouched,
  };
}

/** Whether the blank parts a bullet or a number from its text. */
function isBehindMarker(blank: Letter, { lines }: OldParagraph): boolean {
  return lines.some(({ letters }) => {
    const at = letters.indexOf(blank);
    const before = at > 0 && at < 6 ? letters.slice(0, at + 1) : [];
    return (
      before.length > 0 &&
      !before.slice(0, at).some(isBlank) &&
      LIST_MARKER_PATTERN.test(before.map(({ text }) => text).join(''))
    );
  });
}

/** Justified lines stretch all their blanks alike: one that stands out was made on purpose. */
function isWiderThanOthers(blank: Letter, { lines }: OldParagraph, usual: number): boolean {
  if (blank.width < 1.8 * usual) return false;
  const line = lines.find(({ letters }) => letters.includes(blank));
  const others = line?.letters.filter((letter) => letter !== blank && isBlank(letter) && letter.width > 0) ?? [];
  return others.length > 0 && blank.width > 1.6 * (median(others.map(({ width }) => width)) ?? 0);
}
