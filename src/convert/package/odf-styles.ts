/** The styles of an OpenDocument text: look, alignment and kind of lists. */

import type { TabStop } from '../../pdf/typesetting/styled-text.ts';
import type { FlowAlign } from '../flow-document.ts';
import { FORMAT_BY_SIGN, numberText } from '../texts/number-text.ts';
import { type OdfColors, readColors } from './odf-colors.ts';
import { odfLength } from './odf-length.ts';
import { allBelow, attribute, below, children, type OfficePackage } from './office-package.ts';
import { bulletSign } from './symbol-fonts.ts';

export interface OdfStyle extends OdfColors {
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  strike?: boolean;
  capitals?: boolean;
  /** "left" where a style takes back what it builds on. */
  align?: FlowAlign | 'left';
  /** How far above the line, as in 10². */
  offset?: number;
  font?: string;
  /** Meant for the head of a table. */
  tableHeading?: boolean;
  /** Of the whole document. */
  title?: boolean;
  /** Of the headings that it is for; those have a number, however their elements are named. */
  outlineLevel?: number;
  /** Neither shown nor printed. */
  hidden?: boolean;
  /** How far text is turned in its box by its direction, in degrees clockwise. */
  direction?: number;
  /** The master of the page that begins here. */
  masterPage?: string;
  tabStops?: TabStop[];
  /** Of the numbers in a cell, by name. */
  numberFormat?: string;
}

export interface OdfStyles {
  byName: Map<string, OdfStyle>;
  /** By list style, its numbered levels, from 0. */
  numbered: Map<string, NumberedLevel[]>;
  /** By list style, the signs that stand for the bullets of its levels, from 0. */
  bullets: Map<string, string[]>;
  /** How headings are numbered. */
  outline: NumberedLevel[];
}

interface NumberedLevel {
  format: string;
  before: string;
  after: string;
  /** How many levels the label shows: "2.1" shows two. */
  shown: number;
  start: number;
  /** "§ %1% Abs. %2%" stands for the numbers of the first two levels, and for all of the above. */
  pattern?: string;
}

function readLevels(levels: readonly Element[]): NumberedLevel[] {
  const read: NumberedLevel[] = [];
  for (const level of levels) {
    const format = attribute(level, 'style:num-format') ?? '1';
    read[Number(attribute(level, 'text:level') ?? 1) - 1] = {
      format: format ? (FORMAT_BY_SIGN[format] ?? 'decimal') : 'none',
      before: attribute(level, 'style:num-prefix') ?? '',
      after: attribute(level, 'style:num-suffix') ?? '',
      shown: Number(attribute(level, 'text:display-levels') ?? 1),
      start: Number(attribute(level, 'text:start-value') ?? 1),
      pattern: attribute(level, 'style:num-list-format') ?? attribute(level, 'loext:num-list-format'),
    };
  }
  return read;
}

const PLAIN_NUMBERS: NumberedLevel = { format: 'decimal', before: '', after: '.', shown: 1, start: 1 };

/**
 * Levels that the style of a numbered list leaves out are numbered as well. Some programs write a style for every list
 * and give it one level, wherever the list stands.
 */
function readListLevels(list: Element): NumberedLevel[] {
  const levels = readLevels(children(list, 'text:list-level-style-number'));
  if (levels.length === 0) return levels;
  const named = new Set(Array.from(list.children, (level) => Number(attribute(level, 'text:level'))));
  const others = named.size === 1 && levels.length === 1 ? levels[0] : PLAIN_NUMBERS;
  return Array.from({ length: 10 }, (_, at) => levels[at] ?? (named.has(at + 1) ? undefined : others)!);
}

function readBullets(list: Element): string[] {
  const bullets: string[] = [];
  for (const level of children(list, 'text:list-level-style-bullet')) {
    const font = attribute(below(level, 'style:text-properties'), 'fo:font-family') ?? '';
    const sign = bulletSign(attribute(level, 'text:bullet-char') ?? '', font.replaceAll("'", ''));
    bullets[Number(attribute(level, 'text:level') ?? 1) - 1] = sign;
  }
  return bullets;
}

/** `numbers` are those reached on the outer levels and this one. Empty for a level without a label. */
export function labelText(levels: readonly NumberedLevel[], numbers: readonly number[]): string {
  const depth = numbers.length - 1;
  const level = levels[depth];
  if (level?.pattern !== undefined) {
    return level.pattern
      .replace(/%(\d+)%/g, (_, place) => numberText(numbers[place - 1] ?? 1, levels[place - 1]?.format ?? 'none'))
      .trim();
  }
  if (!level || level.format === 'none') return '';
  const shown = numbers.flatMap((number, at) =>
    at > depth - level.shown ? numberText(number, levels[at]?.format ?? 'none') || [] : [],
  );
  return `${level.before}${shown.join('.')}${level.after}`.trim();
}

const OFFSETS: Record<string, number> = { sup: 1, sub: -1 };
const DIRECTIONS: Record<string, number> = { 'tb-rl': 90, 'tb-lr': 90, 'tb-rl90': 90, 'bt-lr': 270 };
const ALIGNS: Record<string, FlowAlign | 'left'> = {
  center: 'center',
  end: 'right',
  right: 'right',
  start: 'left',
  left: 'left',
};

const SHARES_BEFORE: Record<string, number> = { center: 0.5, right: 1, char: 1 };

function readTabStops(tabs: Element): TabStop[] {
  return children(tabs, 'style:tab-stop')
    .map((tab) => {
      const kind = attribute(tab, 'style:leader-style') ?? 'none';
      const text = attribute(tab, 'style:leader-text');
      const sign = /^[_.-]$/.test(text ?? '') ? text : kind === 'dotted' ? '.' : '_';
      return {
        at: odfLength(attribute(tab, 'style:position')),
        sign: kind === 'none' ? undefined : sign,
        shareBefore: SHARES_BEFORE[attribute(tab, 'style:type') ?? ''],
      };
    })
    .sort((one, other) => one.at - other.at);
}

function ownProperties(style: Element): OdfStyle {
  const own: OdfStyle = readColors(style);
  const masterPage = attribute(style, 'style:master-page-name');
  if (masterPage !== undefined) own.masterPage = masterPage;
  const numberFormat = attribute(style, 'style:data-style-name');
  if (numberFormat !== undefined) own.numberFormat = numberFormat;
  const text = below(style, 'style:text-properties');
  const weight = attribute(text, 'fo:font-weight');
  const slant = attribute(text, 'fo:font-style');
  const underline = attribute(text, 'style:text-underline-style');
  if (weight !== undefined) own.bold = weight === 'bold' || Number(weight) >= 600;
  if (slant !== undefined) own.italic = slant === 'italic' || slant === 'oblique';
  if (underline !== undefined) own.underline = underline !== 'none';
  const strike = attribute(text, 'style:text-line-through-style');
  if (strike !== undefined) own.strike = strike !== 'none';
  const transform = attribute(text, 'fo:text-transform');
  if (transform !== undefined) own.capitals = transform === 'uppercase';
  const font = attribute(text, 'style:font-name');
  if (font !== undefined) own.font = font;
  const display = attribute(text, 'text:display');
  if (display !== undefined) own.hidden = display === 'none';
  const sheetDisplay = attribute(below(style, 'style:table-properties'), 'table:display');
  if (sheetDisplay !== undefined) own.hidden = sheetDisplay === 'false';
  const position = attribute(text, 'style:text-position');
  if (position !== undefined) own.offset = OFFSETS[position.slice(0, 3)] ?? (Number.parseInt(position, 10) || 0);
  const align = attribute(below(style, 'style:paragraph-properties'), 'fo:text-align') ?? '';
  if (Object.hasOwn(ALIGNS, align)) own.align = ALIGNS[align];
  const tabs = below(style, 'style:tab-stops');
  if (tabs) own.tabStops = readTabStops(tabs);
  const mode = (['style:paragraph-properties', 'style:graphic-properties'] as const)
    .map((name) => attribute(below(style, name), 'style:writing-mode'))
    .find((one) => one !== undefined);
  if (mode !== undefined) own.direction = DIRECTIONS[mode] ?? 0;
  return own;
}

const PURPOSES: Record<string, OdfStyle> = { Table_20_Heading: { tableHeading: true }, Title: { title: true } };

export function readOdfStyles(opened: OfficePackage): OdfStyles {
  // Files may use these without saying how they look.
  const byName = new Map(Object.entries(PURPOSES));
  const numbered: OdfStyles['numbered'] = new Map();
  const bullets: OdfStyles['bullets'] = new Map();
  for (const path of ['styles.xml', 'content.xml']) {
    const part = opened.part(path);
    const left = new Map(allBelow(part, 'style:style').map((style) => [attribute(style, 'style:name') ?? '', style]));
    const read = (style: Element) => {
      const name = attribute(style, 'style:name') ?? '';
      left.delete(name);
      // Most come after those they build on, but not all.
      const parentName = attribute(style, 'style:parent-style-name') ?? '';
      const later = left.get(parentName);
      if (later) read(later);
      const parent = byName.get(parentName);
      const purpose = PURPOSES[name];
      // A style that builds on a heading's is none, but the paragraphs that change a detail of it stay headings.
      const level = attribute(style, 'style:default-outline-level');
      const inherited = path === 'content.xml' ? parent?.outlineLevel : undefined;
      const outlineLevel = level === undefined ? inherited : Number(level) || undefined;
      byName.set(name, { ...parent, ...ownProperties(style), ...purpose, outlineLevel });
    };
    for (const style of allBelow(part, 'style:style')) read(style);
    for (const list of allBelow(part, 'text:list-style')) {
      const name = attribute(list, 'style:name') ?? '';
      numbered.set(name, readListLevels(list));
      bullets.set(name, readBullets(list));
    }
  }
  const outline = children(below(opened.part('styles.xml'), 'text:outline-style'), 'text:outline-level-style');
  return { byName, numbered, bullets, outline: readLevels(outline) };
}
