/**
 * What a spreadsheet says by looks that depend on its values: red amounts, traffic lights, bars. The PDF has none of it, and
 * the person is told so.
 */

import type { Gaps } from '../gaps.ts';
import type { OdfStyles } from '../package/odf-styles.ts';
import { attribute, below, child, children } from '../package/office-package.ts';

const WHY = 'bedingte Formatierung';

type Look = 'Farben' | 'Symbole' | 'Datenbalken' | 'Durchstreichungen' | 'Zahlenformate';

/** By the names that both formats have for such rules. */
const LOOKS: Record<string, Look> = {
  colorScale: 'Farben',
  iconSet: 'Symbole',
  dataBar: 'Datenbalken',
  'color-scale': 'Farben',
  'icon-set': 'Symbole',
  'data-bar': 'Datenbalken',
};

function noteAll(looks: Iterable<Look>, gaps: Gaps): void {
  for (const look of new Set(looks)) gaps.note(look, WHY);
}

/** Small charts that fill single cells. */
function noteCellCharts(sheet: Element, gaps: Gaps): void {
  gaps.note('Diagramm', 'in Zellen', sheet.getElementsByTagNameNS('*', 'sparkline').length);
}

/** `MOD(ROW(),2)=0` only makes long tables easier to read. */
const looksAtNoCell = (rule: Element) =>
  rule.getAttribute('type') === 'expression' && !/[A-Z]\$?\d/i.test(rule.textContent ?? '');

/** `styles` hold the looks that the rules refer to; rules of newer kinds bring their own. */
export function noteExcelRules(sheet: Element, styles: Element | undefined, gaps: Gaps): void {
  const shared = children(below(styles, 's:dxfs'), 's:dxf');
  const looksOf = (rule: Element): Look[] => {
    const type = rule.getAttribute('type') ?? '';
    if (Object.hasOwn(LOOKS, type)) return [LOOKS[type]];
    const look = shared[Number(rule.getAttribute('dxfId') ?? -1)] ?? rule.getElementsByTagNameNS('*', 'dxf')[0];
    const isColored = !!child(look, 's:fill') || !!child(child(look, 's:font'), 's:color');
    // Such a format may hide the number, or write a word in its place.
    const looks: Look[] = child(look, 's:numFmt') ? ['Zahlenformate'] : [];
    return isColored && !looksAtNoCell(rule) ? [...looks, 'Farben'] : looks;
  };
  noteAll(Array.from(sheet.getElementsByTagNameNS('*', 'cfRule')).flatMap(looksOf), gaps);
  noteCellCharts(sheet, gaps);
}

/** Rules write it as people see it, styles as XML may have it. */
const styleNameOf = (rule: Element) =>
  (attribute(rule, 'calcext:apply-style-name') ?? '').replace(/[_ ]/g, (sign) => (sign === '_' ? '_5f_' : '_20_'));

export function noteOpenDocumentRules(table: Element, { byName }: OdfStyles, gaps: Gaps): void {
  const rules = table.querySelectorAll('*|conditional-format > *');
  noteAll(
    Array.from(rules, (rule): Look => {
      const { strike } = byName.get(styleNameOf(rule)) ?? {};
      return LOOKS[rule.localName] ?? (strike ? 'Durchstreichungen' : 'Farben');
    }),
    gaps,
  );
  noteCellCharts(table, gaps);
}
