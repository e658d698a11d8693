/** Many fonts say little or nothing true about themselves. The widths and the ink of their text say more. */

import { byFont, type SampledItem, sumOf } from '../inked-items.ts';
import { itemSize } from '../seen-page.ts';
import type { ExportFont, NamedFont } from './export-fonts.ts';
import type { MeasureText } from './text-fit.ts';

const STAND_INS = ['Arial', 'Times New Roman', 'Courier New'];
const MEASURED_ITEMS = 40;
const BOLD_DENSITY = 1.25;

/** Dots that lead to a page or a price stand as far apart as there is room, whatever their font. */
const LEADER = /(?:[.…·_] ?){4,}/;

/** How unevenly the widths in the PDF differ from those in `font`; 0 when all differ by one factor. */
function misfit(items: readonly SampledItem[], font: ExportFont, measure: MeasureText): number {
  const ratios = items
    .map((item) => Math.log(item.width / measure(item.str, font, itemSize(item))))
    .sort((a, b) => a - b);
  const middle = ratios[ratios.length >> 1];
  return ratios.reduce((sum, ratio) => sum + Math.abs(ratio - middle), 0) / ratios.length;
}

/** Another family only where its widths suit far better. */
function suitedFamily(group: readonly SampledItem[], font: ExportFont, measure: MeasureText): string {
  const items = group
    .filter(({ str, width }) => width > 0 && /\p{L}/u.test(str) && !LEADER.test(str))
    .slice(0, MEASURED_ITEMS);
  if (items.length < 4) return font.font;
  const [best] = STAND_INS.map((family) => ({
    family,
    misfit: misfit(items, { ...font, font: family }, measure),
  })).sort((a, b) => a.misfit - b.misfit);
  return best.misfit + 0.002 < misfit(items, font, measure) / 2 ? best.family : font.font;
}

/** By font id. A font is also bold when it puts clearly more ink on the page than the page's plain text. */
export function pageFonts(
  items: readonly SampledItem[],
  fontOf: (fontId: string) => NamedFont,
  measure: MeasureText,
): Map<string, ExportFont> {
  const fonts = byFont(items).map((group) => {
    const { regular, standsIn, ...font } = fontOf(group[0].fontName);
    const letters = sumOf(group, ({ str }) => str.length);
    const density = sumOf(group, ({ ink }) => ink.dark) / (sumOf(group, ({ ink }) => ink.area) || 1);
    return { group, regular, standsIn, font, letters, density };
  });
  const familyOf = new Map(
    fonts.map((one) => [one, one.standsIn ? suitedFamily(one.group, one.font, measure) : one.font.font]),
  );
  const [main] = fonts.toSorted((a, b) => b.letters - a.letters);
  // On a page of mostly bold text, the plain text is that of a lighter font of the same kind.
  const common = fonts.filter((one) => one.letters > main.letters / 4 && familyOf.get(one) === familyOf.get(main));
  const plain = Math.min(...common.map(({ density }) => density));
  return new Map(
    fonts.map((one) => {
      const bold = one.font.bold || (!one.regular && one.density > BOLD_DENSITY * plain);
      const font =
        one.standsIn && bold !== one.font.bold
          ? suitedFamily(one.group, { ...one.font, bold }, measure)
          : familyOf.get(one)!;
      return [one.group[0].fontName, { ...one.font, font, bold }];
    }),
  );
}
