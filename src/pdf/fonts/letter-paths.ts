/** The shapes of letters in the program's font files, as a page draws them. */

import type { Point } from '../geometry/matrix.ts';
import { lookalikeFile } from './lookalikes.ts';

/** Operators of a page's content. Points are in shares of the size. */
export type GlyphPath = readonly { operator: 'm' | 'l' | 'c' | 'h'; points: readonly Point[] }[];

const OPERATORS: Record<string, GlyphPath[number]['operator'] | undefined> = {
  moveTo: 'm',
  lineTo: 'l',
  bezierCurveTo: 'c',
  closePath: 'h',
};

interface Drawn {
  unitsPerEm: number;
  hasGlyphForCodePoint(codePoint: number): boolean;
  glyphForCodePoint(codePoint: number): { path: { commands: { command: string; args: number[] }[] } };
}

const fonts = new Map<string, Promise<Drawn>>();

async function readFont(file: string): Promise<Drawn> {
  const [fontkit, { loadFontFile }] = await Promise.all([import('@cantoo/fontkit'), import('./substitute-files.ts')]);
  return fontkit.create(await loadFontFile(file)) as unknown as Drawn;
}

function pathOf(font: Drawn, character: string): GlyphPath {
  let last: Point = [0, 0];
  return font.glyphForCodePoint(character.codePointAt(0)!).path.commands.map(({ command, args }) => {
    const points = args.flatMap((x, at): Point[] =>
      at % 2 ? [] : [[x / font.unitsPerEm, args[at + 1] / font.unitsPerEm]],
    );
    const from = last;
    last = points.at(-1) ?? last;
    const operator = OPERATORS[command];
    if (operator) return { operator, points };
    // Pages know no curves with a single control point.
    const [control, end] = points;
    const near = ([x, y]: Point): Point => [x + (2 / 3) * (control[0] - x), y + (2 / 3) * (control[1] - y)];
    return { operator: 'c', points: [near(from), near(end), end] };
  });
}

/** Of a font that the program writes with, or one as wide that it has a file for. Letters that the file lacks are left out. */
export async function letterPaths(fontName: string, text: string): Promise<Map<string, GlyphPath> | undefined> {
  const style = { bold: /bold/i.test(fontName), italic: /italic|oblique/i.test(fontName) };
  const file =
    lookalikeFile(fontName, style) ?? (await import('./substitute-files.ts')).substituteFontFor(fontName)?.file;
  if (!file) return undefined;
  const reading = fonts.get(file) ?? readFont(file);
  fonts.set(file, reading);
  reading.catch(() => fonts.delete(file));
  const font = await reading;
  const letters = [...new Set(text)].filter((character) => font.hasGlyphForCodePoint(character.codePointAt(0)!));
  return new Map(letters.map((character) => [character, pathOf(font, character)]));
}
