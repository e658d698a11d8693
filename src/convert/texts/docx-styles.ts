/** What the styles and numberings of a Word file mean for a paragraph: heading level, alignment, look, list label. */

import type { TabStop } from '../../pdf/typesetting/styled-text.ts';
import type { FlowAlign } from '../flow-document.ts';
import { allBelow, attribute, below, child, children, type OfficePackage } from '../package/office-package.ts';
import { boxState, bulletSign } from '../package/symbol-fonts.ts';
import { FORMAT_BY_SIGN, numberText } from './number-text.ts';

/** On when present, unless its value says otherwise. */
export function isOn(element: Element | undefined): boolean {
  return !!element && !/^(false|0|off|none)$/i.test(attribute(element, 'w:val') ?? '');
}

export interface TextLook {
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  strike?: boolean;
  capitals?: boolean;
  /** Word neither shows nor prints it. */
  hidden?: boolean;
  white?: boolean;
  /** Letters of some fonts are signs. Empty for the fonts of the whole document. */
  font?: string;
}

const isWhite = (color: Element | undefined): boolean =>
  attribute(color, 'w:themeColor') === undefined
    ? /^ffffff$/i.test(attribute(color, 'w:val') ?? '')
    : attribute(color, 'w:themeColor') === 'background1' && attribute(color, 'w:themeShade') === undefined;

/** Only what the properties themselves say, so that they can be laid over others. */
export function readLook(properties: Element | undefined): TextLook {
  const look: TextLook = {};
  for (const [key, name] of [
    ['bold', 'w:b'],
    ['italic', 'w:i'],
    ['underline', 'w:u'],
    ['capitals', 'w:caps'],
    ['hidden', 'w:vanish'],
  ] as const) {
    const element = child(properties, name);
    if (element) look[key] = isOn(element);
  }
  const color = child(properties, 'w:color');
  if (color) look.white = isWhite(color);
  const fonts = child(properties, 'w:rFonts');
  const font = attribute(fonts, 'w:ascii') ?? attribute(fonts, 'w:hAnsi');
  if (font !== undefined || attribute(fonts, 'w:asciiTheme') !== undefined) look.font = font ?? '';
  // One line or two: Word writes both entries when one takes the other's place.
  const lines = [child(properties, 'w:strike'), child(properties, 'w:dstrike')].filter((element) => element);
  if (lines.length > 0) look.strike = lines.some(isOn);
  return look;
}

export function readAlign(properties: Element | undefined): FlowAlign | 'left' | undefined {
  const value = attribute(child(properties, 'w:jc'), 'w:val');
  if (value === undefined) return undefined;
  if (value === 'center') return 'center';
  return value === 'right' || value === 'end' ? 'right' : 'left';
}

const TWENTIETHS = 20;
const LEADERS: Record<string, string> = { underscore: '_', heavy: '_', dot: '.', middleDot: '.', hyphen: '-' };

const SHARES_BEFORE: Record<string, number> = { center: 0.5, right: 1, end: 1, decimal: 1 };

export function readTabStops(properties: Element | undefined): TabStop[] | undefined {
  const tabs = child(properties, 'w:tabs');
  // Where the first line begins further left, the others begin at a stop for it.
  const indent = child(properties, 'w:ind');
  const hangs = Number(attribute(indent, 'w:hanging')) > 0;
  const ownStop: TabStop[] = hangs
    ? [{ at: Number(attribute(indent, 'w:left') ?? attribute(indent, 'w:start')) / TWENTIETHS }]
    : [];
  if (!tabs && !hangs) return undefined;
  return children(tabs, 'w:tab')
    .filter((tab) => attribute(tab, 'w:val') !== 'clear')
    .map(
      (tab): TabStop => ({
        at: Number(attribute(tab, 'w:pos') ?? 0) / TWENTIETHS,
        sign: LEADERS[attribute(tab, 'w:leader') ?? ''],
        shareBefore: SHARES_BEFORE[attribute(tab, 'w:val') ?? ''],
      }),
    )
    .concat(ownStop)
    .sort((one, other) => one.at - other.at);
}

export interface ParagraphStyle {
  /** Of the heading; undefined for text. */
  level?: number;
  align?: FlowAlign | 'left';
  numbering?: string;
  /** The list level, from 0. */
  depth?: number;
  /** Of an entry in the table of contents. */
  contents?: boolean;
  tabStops?: TabStop[];
}

interface NumberingLevel {
  format: string;
  /** "%1.%2" stands for the numbers of the first two levels. */
  text: string;
  start: number;
  /** What stands for the bullet. */
  bullet: string;
  /** Shows the numbers of all levels as digits: "1.2" below "Artikel I". */
  digits: boolean;
  /** Begins anew only below items of this many outer levels. */
  restartsBelow: number;
  /** The paragraph style that stands for this level. */
  style?: string;
}

interface Numbering {
  /** Numberings made from the same definition count on together. */
  definition: string;
  levels: NumberingLevel[];
  /** Where the first use begins anew, by level. */
  restarts: Map<number, number>;
}

export interface ListLabel {
  ordered: boolean;
  number: number;
  /** As Word prints it. */
  text: string;
  /** The bullet is a box, ticked or not. */
  done?: boolean;
}

export interface DocxStyles {
  paragraph(styleId: string): ParagraphStyle;
  character(styleId: string): TextLook;
  /** Whether a table style sets the first row apart. */
  hasHeaderRow(styleId: string): boolean;
  /** The level that a numbering gives to a paragraph style. */
  depthOf(numbering: string, styleId: string): number;
  /** Counts on. Undefined for a numbering without a label. */
  nextLabel(numbering: string, depth: number): ListLabel | undefined;
}

const HEADING_NAME = /^heading (\d)$/;

function headingLevel(style: Element, properties: Element | undefined): number | undefined {
  const name = attribute(child(style, 'w:name'), 'w:val')?.toLowerCase() ?? '';
  const digit = HEADING_NAME.exec(name)?.[1];
  if (digit !== undefined) return Math.max(1, Number(digit));
  if (name === 'title') return 1;
  const outline = Number.parseInt(attribute(child(properties, 'w:outlineLvl'), 'w:val') ?? '', 10);
  // Level 10 is Word's word for plain text.
  return outline >= 0 && outline < 9 ? outline + 1 : undefined;
}

/** Styles build on others; a forged file may let them build on each other in a circle. */
function inherited<Value extends object>(
  styles: Map<string, Element>,
  read: (style: Element) => Value,
): (styleId: string) => Value {
  const known = new Map<string, Value>();
  return (styleId) => {
    const chain: string[] = [];
    let value: Value | undefined;
    for (let id: string | undefined = styleId; id !== undefined && styles.has(id) && !chain.includes(id); ) {
      value = known.get(id);
      if (value) break;
      if (chain.length > 50) break;
      chain.push(id);
      id = attribute(child(styles.get(id), 'w:basedOn'), 'w:val');
    }
    let result = value ?? ({} as Value);
    for (const id of chain.reverse()) {
      result = { ...result, ...read(styles.get(id)!) };
      known.set(id, result);
    }
    return result;
  };
}

function withoutGaps<Value extends object>(value: Value): Value {
  return Object.fromEntries(Object.entries(value).filter(([, entry]) => entry !== undefined)) as Value;
}

/** Formats that Word had no name for at first stand in an alternative, by the numbers that they begin with. */
function numberFormat(level: Element): string {
  const format = child(level, 'w:numFmt') ?? below(child(level, 'mc:AlternateContent'), 'w:numFmt');
  return FORMAT_BY_SIGN[attribute(format, 'w:format') ?? ''] ?? attribute(format, 'w:val') ?? 'bullet';
}

const bulletFont = (level: Element) => attribute(child(child(level, 'w:rPr'), 'w:rFonts'), 'w:ascii') ?? '';

function readLevels(element: Element): NumberingLevel[] {
  const levels: NumberingLevel[] = [];
  for (const level of children(element, 'w:lvl')) {
    const depth = Number(attribute(level, 'w:ilvl') ?? 0);
    if (!(depth >= 0 && depth < 9)) continue;
    levels[depth] = {
      format: numberFormat(level),
      text: attribute(child(level, 'w:lvlText'), 'w:val') ?? `%${depth + 1}.`,
      start: Number.parseInt(attribute(child(level, 'w:start'), 'w:val') ?? '1', 10) || 0,
      bullet: bulletSign(attribute(child(level, 'w:lvlText'), 'w:val') ?? '', bulletFont(level)),
      digits: isOn(child(level, 'w:isLgl')),
      restartsBelow: Number(attribute(child(level, 'w:lvlRestart'), 'w:val') ?? depth),
      style: attribute(child(level, 'w:pStyle'), 'w:val'),
    };
  }
  return levels;
}

function readNumberings(root: Element | undefined, linked: (styleId: string) => string | undefined) {
  const definitions = new Map(children(root, 'w:abstractNum').map((one) => [attribute(one, 'w:abstractNumId'), one]));
  const uses = new Map(children(root, 'w:num').map((one) => [attribute(one, 'w:numId'), one]));
  const definitionOf = (use: Element | undefined) => definitions.get(attribute(child(use, 'w:abstractNumId'), 'w:val'));
  const numberings = new Map<string, Numbering>();
  for (const [id, use] of uses) {
    let definition = definitionOf(use);
    const link = attribute(child(definition, 'w:numStyleLink'), 'w:val');
    if (link !== undefined) definition = definitionOf(uses.get(linked(link))) ?? definition;
    if (id === undefined || !definition) continue;
    const levels = readLevels(definition);
    const restarts = new Map<number, number>();
    for (const override of children(use, 'w:lvlOverride')) {
      const depth = Number(attribute(override, 'w:ilvl') ?? 0);
      const own = readLevels(override)[depth];
      if (own) levels[depth] = own;
      const start = attribute(child(override, 'w:startOverride'), 'w:val');
      if (start !== undefined || own) restarts.set(depth, Number.parseInt(start ?? '', 10) || (own?.start ?? 1));
    }
    numberings.set(id, { definition: attribute(definition, 'w:abstractNumId') ?? id, levels, restarts });
  }
  return numberings;
}

export function readDocxStyles(opened: OfficePackage): DocxStyles {
  const list = allBelow(opened.part(opened.besideMain('styles')), 'w:style');
  const byId = new Map(list.map((style) => [attribute(style, 'w:styleId') ?? '', style]));
  const paragraph = inherited<ParagraphStyle>(byId, (style) => {
    const properties = child(style, 'w:pPr');
    const numbering = child(properties, 'w:numPr');
    const depth = attribute(child(numbering, 'w:ilvl'), 'w:val');
    return withoutGaps({
      level: headingLevel(style, properties),
      align: readAlign(properties),
      numbering: attribute(child(numbering, 'w:numId'), 'w:val'),
      depth: depth === undefined ? undefined : Number(depth),
      tabStops: readTabStops(properties),
      contents: /^toc \d$/i.test(attribute(child(style, 'w:name'), 'w:val') ?? '') || undefined,
    });
  });
  const character = inherited<TextLook>(byId, (style) => readLook(child(style, 'w:rPr')));
  const numberings = readNumberings(opened.part(opened.besideMain('numbering')), (id) => paragraph(id).numbering);
  /** Numbers reached so far, by definition and level. */
  const counts = new Map<string, number[]>();
  const begun = new Set<string>();

  const headerRow = inherited<{ header?: boolean }>(byId, (style) => {
    const own = children(style, 'w:tblStylePr').find((part) => attribute(part, 'w:type') === 'firstRow');
    return own && (below(own, 'w:b') || below(own, 'w:shd')) ? { header: true } : {};
  });

  return {
    paragraph,
    character,
    hasHeaderRow: (styleId) => !!headerRow(styleId).header,
    depthOf: (id, styleId) =>
      Math.max(0, numberings.get(id)?.levels.findIndex((level) => level?.style === styleId) ?? 0),
    nextLabel(id, depth) {
      const numbering = numberings.get(id);
      const level = numbering?.levels[depth] ?? numbering?.levels[0];
      if (!numbering || !level) return { ordered: false, number: 1, text: '•' };
      const reached = counts.get(numbering.definition) ?? [];
      counts.set(numbering.definition, reached);
      const restart = numbering.restarts.get(depth);
      if (restart !== undefined && !begun.has(`${id}/${depth}`)) reached[depth] = restart - 1;
      begun.add(`${id}/${depth}`);
      // Outer levels without an item of their own count as begun: below "1.1.1" follows "1.2".
      for (let at = 0; at < depth; at++) reached[at] ??= numbering.levels[at]?.start ?? 1;
      reached[depth] = (reached[depth] ?? level.start - 1) + 1;
      for (let at = depth + 1; at < reached.length; at++) {
        if (depth < (numbering.levels[at]?.restartsBelow ?? at)) delete reached[at];
      }
      // The second paragraph of an item, as some writers make it.
      if (level.format === 'bullet' && /^\s+$/.test(level.text)) return undefined;
      if (level.format === 'bullet') {
        const done = boxState(level.bullet);
        return { ordered: false, number: 1, text: level.bullet, ...(done !== undefined && { done }) };
      }
      const text = level.text.replace(/%(\d)/g, (_, digit) => {
        const at = Number(digit) - 1;
        const other = numbering.levels[at];
        return other ? numberText(reached[at] ?? other.start, level.digits ? 'decimal' : other.format) : '';
      });
      return text.trim() ? { ordered: true, number: reached[depth], text: text.trim() } : undefined;
    },
  };
}
