/** A page of a Word file may end within a paragraph. */

import type { FlowRun } from '../flow-document.ts';
import { LINE_BREAK, normalizeRuns } from '../flow-runs.ts';
import { attribute, isNamed } from '../package/office-package.ts';

/** Also begins a line, for places such as table cells that no page can end in. */
export const PAGE_END = `${LINE_BREAK}\f`;

export const endsPage = (element: Element): boolean =>
  isNamed(element, 'w:br') && attribute(element, 'w:type') === 'page';

export const withoutPageEnds = (runs: readonly FlowRun[]): FlowRun[] =>
  runs.map((run) => ({ ...run, text: run.text.replaceAll(PAGE_END, LINE_BREAK) }));

/** The text of a paragraph on each of its pages, some of which may have none. */
export function textsOfPages(runs: readonly FlowRun[]): FlowRun[][] {
  const pages: FlowRun[][] = [[]];
  for (const run of runs) {
    for (const [index, text] of run.text.split(PAGE_END).entries()) {
      if (index > 0) pages.push([]);
      pages.at(-1)!.push({ ...run, text });
    }
  }
  return pages.map(normalizeRuns);
}
