/** Formulas and charts of OpenDocument files are documents of their own inside the package. */

import { attribute, below, child, type OfficePackage, textOf } from './office-package.ts';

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
  return table && { title: textOf(below(chart, 'chart:title')), table };
}
