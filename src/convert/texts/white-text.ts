/**
 * Text in the colour of the paper: marks by which signing services find their places, or remarks that nobody is to read. The
 * PDF has no coloured grounds, so text that may stand on one counts as any other.
 */

import { allBelow, attribute, below, child, children, isNamed, type OfficePackage } from '../package/office-package.ts';

/** In EMU, about 10 cm. Smaller pictures at a page's margins are logos. */
const GROUND_HEIGHT = 3_600_000;

const LOOKS = ['w:rPr', 'w:pPr', 'w:tcPr', 'w:tblPr'] as const;
const STYLES = ['w:rStyle', 'w:pStyle', 'w:tblStyle'] as const;

export const isWhite = (color: Element | undefined): boolean =>
  attribute(color, 'w:themeColor') === undefined
    ? /^ffffff$/i.test(attribute(color, 'w:val') ?? '')
    : attribute(color, 'w:themeColor') === 'background1' && attribute(color, 'w:themeShade') === undefined;

const isColored = (shading: Element) =>
  attribute(shading, 'w:themeFill') !== undefined ||
  !/^(auto|ffffff)$/i.test(attribute(shading, 'w:fill') ?? 'auto') ||
  !/^(clear|nil)$/.test(attribute(shading, 'w:val') ?? 'clear');

/** Pictures and shapes that text may stand on. */
function hasDrawnGround(opened: OfficePackage, body: Element): boolean {
  if (below(body.parentElement ?? undefined, 'w:background') || below(body, 'w:pict')) return true;
  const isUnderText = (anchor: Element) => anchor.getAttribute('behindDoc') === '1' || !!child(anchor, 'wp:wrapNone');
  if (allBelow(body, 'wp:anchor').some(isUnderText)) return true;
  const margins = [...opened.relationships(opened.main).values()].filter(({ target }) =>
    /header\d*\.xml$/.test(target),
  );
  return margins.some(({ target }) =>
    allBelow(opened.part(target), 'wp:anchor').some(
      (anchor) => Number(child(anchor, 'wp:extent')?.getAttribute('cy')) > GROUND_HEIGHT,
    ),
  );
}

/** Tells whether nothing but paper lies behind a run of the text. */
export function plainPaper(opened: OfficePackage, body: Element): (run: Element) => boolean {
  const styles = new Map(
    allBelow(opened.part(opened.besideMain('styles')), 'w:style').map((style) => [
      attribute(style, 'w:styleId'),
      style,
    ]),
  );
  const hasColoredStyle = (id: string | undefined): boolean => {
    const seen = new Set<string>();
    for (let at = id; at !== undefined && !seen.has(at); at = attribute(child(styles.get(at), 'w:basedOn'), 'w:val')) {
      seen.add(at);
      if (allBelow(styles.get(at), 'w:shd').some(isColored)) return true;
    }
    return false;
  };
  const colored = new Map<string, boolean>();
  const isOnStyle = (id: string | undefined) => {
    if (id === undefined) return false;
    const known = colored.get(id) ?? hasColoredStyle(id);
    colored.set(id, known);
    return known;
  };
  const isGround = (look: Element) =>
    children(look, 'w:shd').some(isColored) ||
    !!child(look, 'w:highlight') ||
    STYLES.some((name) => isOnStyle(attribute(child(look, name), 'w:val')));
  let drawn: boolean | undefined;
  return (run) => {
    drawn ??= hasDrawnGround(opened, body);
    if (drawn) return false;
    for (let at: Element | null = run; at && at !== body; at = at.parentElement) {
      if (isNamed(at, 'w:txbxContent')) return false;
      for (const name of LOOKS) {
        const look = child(at, name);
        if (look && isGround(look)) return false;
      }
    }
    return true;
  };
}
