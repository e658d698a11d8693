/** The styles of an OpenDocument text: look, alignment and kind of lists. */

import type { FlowAlign } from './flow-document.ts';
import { allBelow, attribute, below, children, type OfficePackage } from './office-package.ts';

/**
 * A missing property means the style doesn't state it, so the parent's value holds; `false` or 0
 * overrides the parent.
 */
export interface OdfStyle {
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  align?: FlowAlign;
  /** How far above the line, as in 10². */
  offset?: number;
  /** Meant for the head of a table. */
  tableHeading?: boolean;
}

export interface OdfStyles {
  byName: Map<string, OdfStyle>;
  /** By list style, which of its levels are numbered, from 0. */
  numbered: Map<string, Set<number>>;
}

/**
 * Keyed by the first three letters, so "super 58%" gives 1. Other positions are read as a number:
 * "-33% 58%" gives -33.
 */
const OFFSETS: Record<string, number> = { sup: 1, sub: -1 };
const ALIGNS: Record<string, FlowAlign> = { center: 'center', end: 'right', right: 'right' };

/**
 * Sets only what the style itself states. Writing defaults here would wipe out inherited values
 * when the two are merged.
 */
function ownProperties(style: Element): OdfStyle {
  const own: OdfStyle = {};
  const text = below(style, 'style:text-properties');
  const weight = attribute(text, 'fo:font-weight');
  const slant = attribute(text, 'fo:font-style');
  const underline = attribute(text, 'style:text-underline-style');
  // "bold" isn't a number and needs its own test; "700" passes the second one, and "normal" fails
  // both.
  if (weight !== undefined) own.bold = weight === 'bold' || Number(weight) >= 600;
  if (slant !== undefined) own.italic = slant === 'italic' || slant === 'oblique';
  if (underline !== undefined) own.underline = underline !== 'none';
  const position = attribute(text, 'style:text-position');
  if (position !== undefined) own.offset = OFFSETS[position.slice(0, 3)] ?? (Number.parseInt(position, 10) || 0);
  const align = attribute(below(style, 'style:paragraph-properties'), 'fo:text-align') ?? '';
  // `Object.hasOwn` keeps out names that every object inherits, such as "constructor".
  if (Object.hasOwn(ALIGNS, align)) own.align = ALIGNS[align];
  return own;
}

/** Styles come after those they build on, so one walk suffices. */
export function readOdfStyles(opened: OfficePackage): OdfStyles {
  // Shared by both parts, and `styles.xml` is read first, so that styles in `content.xml` find
  // their parents.
  const byName = new Map<string, OdfStyle>();
  const numbered: OdfStyles['numbered'] = new Map();
  for (const path of ['styles.xml', 'content.xml']) {
    const part = opened.part(path);
    for (const style of allBelow(part, 'style:style')) {
      const parent = byName.get(attribute(style, 'style:parent-style-name') ?? '');
      const name = attribute(style, 'style:name') ?? '';
      const heading = name === 'Table_20_Heading' && { tableHeading: true };
      // Later spreads win: the style's own properties replace the parent's. An unknown parent is
      // undefined and adds nothing.
      byName.set(name, { ...parent, ...ownProperties(style), ...heading });
    }
    for (const list of allBelow(part, 'text:list-style')) {
      const levels = children(list, 'text:list-level-style-number');
      // The file counts levels from 1, so level 2 is stored as 1.
      const depths = levels.map((level) => Number(attribute(level, 'text:level') ?? 1) - 1);
      numbered.set(attribute(list, 'style:name') ?? '', new Set(depths));
    }
  }
  return { byName, numbered };
}
