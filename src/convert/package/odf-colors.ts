/**
 * White letters in OpenDocument files, such as remarks that nobody is to read. The PDF has no coloured grounds, so text that may
 * stand on one counts as any other.
 */

import { allBelow, attribute, below, child, type OfficePackage } from './office-package.ts';

export interface OdfColors {
  white?: boolean;
  /** Something else than paper lies behind the letters, or around them. Styles that build on it can't take it back. */
  grounded?: true;
  /** The colour of a cell; "" where it has none. */
  cellColor?: string;
}

const isWhite = (color: string | undefined) => /^#ffffff$/i.test(color ?? '');
const isSet = (value: string | undefined) => value !== undefined && !/^(none|false|transparent)$/.test(value);

/** Of one kind of properties: of a text, a paragraph, a cell, a page. */
function isGround(look: Element): boolean {
  const background = attribute(look, 'fo:background-color');
  const fill = attribute(look, 'draw:fill');
  return (
    (isSet(background) && !isWhite(background)) ||
    (isSet(fill) && !(fill === 'solid' && isWhite(attribute(look, 'draw:fill-color')))) ||
    attribute(below(look, 'style:background-image'), 'xlink:href') !== undefined ||
    (['style:text-outline', 'fo:text-shadow', 'style:font-relief'] as const).some((name) =>
      isSet(attribute(look, name)),
    )
  );
}

/** Number formats may have a colour of their own, for all numbers or for some. */
function hasColoredFormat(style: Element): boolean {
  const format = attribute(style, 'style:data-style-name');
  if (!format) return false;
  const isFormat = (other: Element) => attribute(other, 'style:name')?.replace(/P\d+$/, '') === format;
  return Array.from(style.parentElement?.children ?? []).some(
    (other) => isFormat(other) && !!below(other, 'style:text-properties'),
  );
}

export function readColors(style: Element): OdfColors {
  const text = child(style, 'style:text-properties');
  const color = attribute(text, 'fo:color');
  const isPlain = attribute(text, 'style:use-window-font-color') === 'true';
  const white = isPlain ? false : color === undefined ? undefined : isWhite(color);
  const cellColor = attribute(child(style, 'style:table-cell-properties'), 'fo:background-color');
  const grounded = Array.from(style.children).some(isGround) || !!child(style, 'style:map');
  return {
    ...(white !== undefined && { white }),
    ...(cellColor !== undefined && { cellColor: isSet(cellColor) && !isWhite(cellColor) ? cellColor : '' }),
    ...((grounded || (white && hasColoredFormat(style))) && { grounded: true }),
  };
}

/** Coloured pages, and pictures and shapes that text runs over. */
export function hasDrawnGround(opened: OfficePackage): boolean {
  return ['styles.xml', 'content.xml'].some((path) => {
    const part = opened.part(path);
    const isUnderText = (look: Element) => attribute(look, 'style:wrap') === 'run-through';
    return (
      allBelow(part, 'style:page-layout-properties').some(isGround) ||
      allBelow(part, 'style:graphic-properties').some(isUnderText)
    );
  });
}
