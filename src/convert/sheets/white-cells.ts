/**
 * Cells in the colour of the paper, such as purchase prices beside an offer. The PDF has no coloured grounds, so text that may
 * stand on one counts as any other.
 */

import { allBelow, below, child, children } from '../package/office-package.ts';

/** `plain` is what no colour stands for. */
function isWhite(color: Element | undefined, plain: boolean): boolean {
  if (!color) return plain;
  if (Number(color.getAttribute('tint') ?? 0) !== 0) return false;
  const place = color.getAttribute('theme') ?? color.getAttribute('indexed');
  if (place !== null) return color.hasAttribute('theme') ? place === '0' : /^(1|9)$/.test(place);
  return /^(..)?ffffff$/i.test(color.getAttribute('rgb') ?? '');
}

function isPaper(fill: Element | undefined): boolean {
  if (!fill || child(fill, 's:gradientFill')) return !fill;
  const pattern = child(fill, 's:patternFill');
  const type = pattern?.getAttribute('patternType') ?? 'none';
  return type === 'none' || (type === 'solid' && isWhite(child(pattern, 's:fgColor'), false));
}

/** By the number of a cell's look. */
export function whiteLooks(styles: Element | undefined): boolean[] {
  const fonts = children(below(styles, 's:fonts'), 's:font').map((font) => isWhite(child(font, 's:color'), false));
  const fills = children(below(styles, 's:fills'), 's:fill').map(isPaper);
  return children(below(styles, 's:cellXfs'), 's:xf').map(
    (look) =>
      !!fonts[Number(look.getAttribute('fontId') ?? 0)] && (fills[Number(look.getAttribute('fillId') ?? 0)] ?? true),
  );
}

/** By the number of a cell's look, the number of its ground; 0 where that is paper. */
export function paintedLooks(styles: Element | undefined): number[] {
  const fills = children(below(styles, 's:fills'), 's:fill').map(isPaper);
  return children(below(styles, 's:cellXfs'), 's:xf').map((look) => {
    const fill = Number(look.getAttribute('fillId') ?? 0);
    return (fills[fill] ?? true) ? 0 : fill;
  });
}

/** Tables, pictures and rules colour cells whose own look has no ground; a rule may as well colour their text. */
export function hasOtherGrounds(sheet: Element, styles: Element | undefined): boolean {
  if (below(sheet, 's:tablePart') || below(sheet, 's:picture')) return true;
  const looks = children(below(styles, 's:dxfs'), 's:dxf').map(
    (look) => !!child(look, 's:fill') || !!child(child(look, 's:font'), 's:color'),
  );
  return allBelow(sheet, 's:cfRule').some(
    (rule) =>
      /^(dataBar|colorScale)$/.test(rule.getAttribute('type') ?? '') || looks[Number(rule.getAttribute('dxfId') ?? -1)],
  );
}
