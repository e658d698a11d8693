/** Styled runs as the content of an editing box, and back. */

import { cssNumbers, cssRgb, escapeHtml, parseCssRgb, sameColor } from './css-text.ts';
import { EDITOR_FONT_STACKS, familyOfFontName } from './editor-tables.ts';
import type { RichRun } from './rich-runs.ts';

/** `scale` is screen pixels per point. */
export function runsToHtml(runs: readonly RichRun[], scale: number): string {
  return runs.map((run) => runToHtml(run, scale)).join('');
}

function runToHtml(run: RichRun, scale: number): string {
  const { text, family, bold, italic, underline, strike, size, color, highlight, script } = run;
  const lines = [underline && 'underline', strike && 'line-through'].filter(Boolean).join(' ');
  const styles = [
    bold !== undefined && `font-weight:${bold ? 700 : 400}`,
    italic !== undefined && `font-style:${italic ? 'italic' : 'normal'}`,
    lines && `text-decoration:${lines}`,
    size && `font-size:${size * scale}px`,
    color && `color:${cssRgb(color)}`,
    family && `font-family:${EDITOR_FONT_STACKS[family].replaceAll('"', "'")}`,
    highlight && `background-color:${cssRgb(highlight)}`,
  ].filter(Boolean);
  const html = escapeHtml(text).replaceAll('\n', '<br>');
  const styled = styles.length > 0 ? `<span style="${styles.join(';')}">${html}</span>` : html;
  // Not a style: only the element can be taken away again in every browser. It brings its smaller size.
  if (!script) return styled;
  const tag = script === 'super' ? 'sup' : 'sub';
  return `<${tag}>${styled}</${tag}>`;
}

/** Blocks start a line of their own. */
export const isBlock = ({ tagName }: Element) => ['DIV', 'P', 'LI', 'UL', 'OL'].includes(tagName);

interface BoxPiece {
  text: string;
  /** The text node, or the element that stands for a break or a bullet. */
  node: Node;
}

function boxPieces(box: HTMLElement): BoxPiece[] {
  const pieces: BoxPiece[] = [];
  const walk = (node: Node) => {
    if (node instanceof Text && node.data) pieces.push({ text: node.data, node });
    if (!(node instanceof HTMLElement)) return;
    const last = pieces.at(-1);
    if (node.tagName === 'BR') pieces.push({ text: '\n', node });
    if (isBlock(node) && last && !last.text.endsWith('\n')) pieces.push({ text: '\n', node });
    if (node.tagName === 'LI') pieces.push({ text: '• ', node });
    node.childNodes.forEach(walk);
  };
  box.childNodes.forEach(walk);
  return pieces;
}

/** What the box holds, as runs that only say where they differ from the box itself. The box has to be on the screen. */
export function htmlToRuns(box: HTMLElement, scale: number): RichRun[] {
  const base = getComputedStyle(box);
  const runs = boxPieces(box).map(
    ({ text, node }): RichRun =>
      node instanceof Text ? { text, ...lookOf(node.parentElement!, box, base, scale) } : { text },
  );
  if (runs.at(-1)?.text === '\n') runs.pop();
  return runs;
}

/** How many characters of the box's text, line breaks included, stand before a place in it. */
export function textOffset(box: HTMLElement, container: Node, offset: number): number {
  const place = new Range();
  place.setStart(container, offset);
  let before = 0;
  for (const { text, node } of boxPieces(box)) {
    if (node === container && node instanceof Text) return before + offset;
    const own = new Range();
    own.selectNode(node);
    if (own.compareBoundaryPoints(Range.START_TO_START, place) >= 0) break;
    before += text.length;
  }
  return before;
}

/** The elements from one in the box up to the box itself, which is left out. */
function elementsAround(element: HTMLElement, box: HTMLElement): HTMLElement[] {
  const around: HTMLElement[] = [];
  for (let at = element; at !== box; at = at.parentElement!) around.push(at);
  return around;
}

/** The CSS colour behind the text of an element in the box. */
export function markingOf(element: HTMLElement, box: HTMLElement): string | undefined {
  return elementsAround(element, box)
    .map((at) => getComputedStyle(at).backgroundColor)
    .find(isVisible);
}

/** How much smaller raised and lowered text is, as in the style sheet. */
const SCRIPT_SIZE = 0.65;

const isBold = (style: CSSStyleDeclaration) => Number(style.fontWeight) >= 600;
const isItalic = (style: CSSStyleDeclaration) => style.fontStyle === 'italic';

function lookOf(
  element: HTMLElement,
  box: HTMLElement,
  base: CSSStyleDeclaration,
  scale: number,
): Omit<RichRun, 'text'> {
  const style = getComputedStyle(element);
  const inside = elementsAround(element, box);
  const isDecorated = (line: string) =>
    [...inside, box].some((at) => getComputedStyle(at).textDecorationLine.includes(line));

  const look: Omit<RichRun, 'text'> = {};
  if (isBold(style) !== isBold(base)) look.bold = isBold(style);
  if (isItalic(style) !== isItalic(base)) look.italic = isItalic(style);
  if (isDecorated('underline')) look.underline = true;
  if (isDecorated('line-through')) look.strike = true;
  const size = Number.parseFloat(style.fontSize);
  const raised = inside.findIndex(scriptOf);
  if (raised >= 0) look.script = scriptOf(inside[raised]);
  const hasOwnSize = inside.slice(0, raised + 1).some((at) => at.style.fontSize);
  const usual = Number.parseFloat(base.fontSize) * (raised < 0 ? 1 : SCRIPT_SIZE);
  if (hasOwnSize || Math.abs(size - usual) > 0.4) look.size = Math.round((size / scale) * 2) / 2;
  const color = parseCssRgb(style.color);
  if (!sameColor(color, parseCssRgb(base.color))) look.color = color;
  if (style.fontFamily !== base.fontFamily) look.family = familyOfFontName(style.fontFamily);
  const marked = markingOf(element, box);
  if (marked) look.highlight = parseCssRgb(marked);
  return look;
}

function scriptOf(element: HTMLElement): RichRun['script'] {
  const align = getComputedStyle(element).verticalAlign;
  if (element.tagName === 'SUP' || align === 'super') return 'super';
  return element.tagName === 'SUB' || align === 'sub' ? 'sub' : undefined;
}

function isVisible(background: string): boolean {
  const [red, green, blue, alpha] = cssNumbers(background);
  if (alpha === undefined) return true;
  return alpha > 0.05 && red + green + blue > 0;
}
