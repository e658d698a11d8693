/** The texts of drawings: boxes, and diagrams made of them. The shapes themselves aren't read. */

import type { FlowRun } from '../flow-document.ts';
import { normalizeRuns } from '../flow-runs.ts';
import { allBelow, attribute, below, type OfficePackage } from './office-package.ts';

/** The paragraphs of a text on a drawing. */
export function drawnParagraphs(text: Element): FlowRun[][] {
  return allBelow(text, 'a:p')
    .map((paragraph) => normalizeRuns(allBelow(paragraph, 'a:t').map((run) => ({ text: run.textContent ?? '' }))))
    .filter((runs) => runs.length > 0);
}

/** One entry per paragraph, in the order of the diagram's data. `frame` is any element around the diagram. */
export function diagramTexts(
  opened: OfficePackage,
  relationships: ReturnType<OfficePackage['relationships']>,
  frame: Element,
): FlowRun[][] {
  const id = attribute(below(frame, 'dgm:relIds'), 'r:dm');
  const data = id === undefined ? undefined : opened.needed(relationships.get(id)?.target, 'Schaubild');
  return allBelow(data, 'dgm:t').flatMap(drawnParagraphs);
}
