/** Formulas and charts of OpenDocument files are documents of their own inside the package. */

import { plainNumberText } from '../sheets/sheet-numbers.ts';
import { allBelow, attribute, below, child, type OfficePackage, textOf } from './office-package.ts';

/** The root of what a frame embeds; undefined for frames that hold something else. */
function embeddedRoot(frame: Element, opened: OfficePackage): Element | undefined {
  const object = child(frame, 'draw:object');
  const path = attribute(object, 'xlink:href')?.replace(/^\.\/|\/$/g, '');
  if (path && opened.has(`${path}/content.xml`)) return opened.needed(`${path}/content.xml`, 'Diagramm oder Formel');
  return object?.firstElementChild ?? undefined;
}

export function embeddedFormula(frame: Element, opened: OfficePackage): Element | undefined {
  const root = embeddedRoot(frame, opened);
  return root?.localName === 'math' ? root : undefined;
}

/** `table` holds the numbers that the chart was drawn from. */
export function embeddedChart(frame: Element, opened: OfficePackage): { title?: string; table: Element } | undefined {
  const chart = below(embeddedRoot(frame, opened), 'office:chart');
  const table = below(chart, 'table:table');
  // The texts beside the numbers are written as programs do, with a point.
  for (const cell of allBelow(table, 'table:table-cell')) {
    const value = Number(attribute(cell, 'office:value') || Number.NaN);
    const text = child(cell, 'text:p');
    if (text && attribute(cell, 'office:value-type') === 'float') {
      text.textContent = Number.isFinite(value) ? plainNumberText(value) : '';
    }
  }
  return table && { title: textOf(below(chart, 'chart:title')), table };
}
