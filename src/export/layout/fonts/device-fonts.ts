/** The fonts of this device: whether it has one, and how wide a text is in it. */

import { unkernedWidth } from '../../../pdf/text/unkerned-width.ts';
import type { ExportFont } from './export-fonts.ts';

const SAMPLE = 'mmmmmmmmmmlliWW@#0123456789';
const GENERIC_FAMILIES = ['monospace', 'serif', 'sans-serif'];

const availability = new Map<string, boolean>();
let context: OffscreenCanvasRenderingContext2D | undefined;
let currentFont = '';

const unquoted = (family: string) => family.replace(/["'\\]/g, '');

function widthIn(cssFont: string, text: string): number {
  context ??= new OffscreenCanvas(1, 1).getContext('2d')!;
  if (cssFont !== currentFont) context.font = currentFont = cssFont;
  // Word doesn't kern unless it is told to.
  return unkernedWidth(context, text);
}

function isInstalled(family: string): boolean {
  // What the program brought along isn't on the machine that opens the exported file.
  for (const face of document.fonts) if (unquoted(face.family).toLowerCase() === family.toLowerCase()) return false;
  return GENERIC_FAMILIES.some(
    (generic) => widthIn(`72px "${family}", ${generic}`, SAMPLE) !== widthIn(`72px ${generic}`, SAMPLE),
  );
}

export function isFontAvailable(family: string): boolean {
  if (!availability.has(family)) availability.set(family, isInstalled(unquoted(family)));
  return availability.get(family)!;
}

export function measureTextWidth(text: string, { font, bold, italic }: ExportFont, size: number): number {
  return (widthIn(`${italic ? 'italic ' : ''}${bold ? 'bold ' : ''}100px "${unquoted(font)}"`, text) * size) / 100;
}
