/**
 * Text in the colour of the paper: marks by which signing services find their places, or remarks that nobody is to read. The
 * PDF has no coloured grounds, so text that may stand on one counts as any other.
 */

import { allBelow, attribute, below, child, children, isNamed, type OfficePackage } from '../package/office-package.ts';
import { isOn } from './docx-styles.ts';

/** In EMU, about 10 cm. Pictures at a page's margins that are smaller both ways are logos, and longer ones may be bands. */
const GROUND_SIDE = 3_600_000;

const LOOKS = ['w:rPr', 'w:pPr', 'w:tcPr', 'w:tblPrEx', 'w:tblPr'] as const;
const STYLES = ['w:rStyle', 'w:pStyle', 'w:tblStyle'] as const;

const isColored = (shading: Element) =>
  attribute(shading, 'w:themeFill') !== undefined ||
  !/^(auto|ffffff)$/i.test(attribute(shading, 'w:fill') ?? 'auto') ||
  !/^(clear|nil)$/.test(attribute(shading, 'w:val') ?? 'clear');

/** Effects that draw letters in more than their own colour. */
const EFFECTS = [
  ...(['w:outline', 'w:shadow', 'w:emboss', 'w:imprint'] as const),
  ...(['w14:textOutline', 'w14:textFill', 'w14:glow', 'w14:shadow'] as const),
];

const isEffect = (effect: Element) => isOn(effect) && !child(effect, 'w14:noFill');

/** At any depth. */
const showsWhite = (look: Element | undefined) =>
  allBelow(look, 'w:shd').some(isColored) || EFFECTS.some((name) => allBelow(look, name).some(isEffect));

/** Pictures and shapes that text may stand on. */
function hasDrawnGround(opened: OfficePackage, body: Element): boolean {
  if (below(body.parentElement ?? undefined, 'w:background') || below(body, 'w:pict')) return true;
  const isUnderText = (anchor: Element) => anchor.getAttribute('behindDoc') === '1' || !!child(anchor, 'wp:wrapNone');
  if (allBelow(body, 'wp:anchor').some(isUnderText)) return true;
  const margins = [...opened.relationships(opened.main).values()].filter(({ target }) =>
    /header\d*\.xml$/.test(target),
  );
  return margins.some(({ target }) =>
    allBelow(opened.part(target), 'wp:anchor').some((anchor) =>
      ['cx', 'cy'].some((side) => Number(child(anchor, 'wp:extent')?.getAttribute(side)) > GROUND_SIDE),
    ),
  );
}

/** Tells whether nothing but paper lies behind a run of the text. */
export function plainPaper(opened: OfficePackage, body: Element): (run: Element) => boolean {
  const sheet = opened.part(opened.besideMain('styles'));
  const all = allBelow(sheet, 'w:style');
  const styles = new Map(all.map((style) => [attribute(style, 'w:styleId'), style]));
  // Texts and tables that name no style have these.
  const defaults = [below(sheet, 'w:docDefaults'), ...all.filter((style) => attribute(style, 'w:default') === '1')];
  if (defaults.some(showsWhite)) return () => false;
  const hasColoredStyle = (id: string | undefined): boolean => {
    const seen = new Set<string>();
    for (let at = id; at !== undefined && !seen.has(at); at = attribute(child(styles.get(at), 'w:basedOn'), 'w:val')) {
      seen.add(at);
      if (showsWhite(styles.get(at))) return true;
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
    EFFECTS.some((name) => children(look, name).some(isEffect)) ||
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
