/** Texts beside each other that belong together line by line, such as a label and its value: one paragraph with a tab. */

import type { LayoutParagraph } from '../layout/paragraphs/layout-paragraphs.ts';
import { paragraphLeft, paragraphRight } from '../layout/paragraphs/paragraph-box.ts';

const startsLeft = ({ align }: LayoutParagraph) => align === 'left' || align === 'both';

/** Further lines of `next` begin below its first one. */
export function canFollowTab(before: LayoutParagraph, next: LayoutParagraph): boolean {
  return (
    before.lines === 1 &&
    Math.abs(before.baseline - next.baseline) < 0.5 &&
    startsLeft(before) &&
    startsLeft(next) &&
    paragraphRight(before) < paragraphLeft(next) &&
    next.first <= 0
  );
}

export function joinWithTab(before: LayoutParagraph, next: LayoutParagraph): LayoutParagraph {
  return {
    ...next,
    first: paragraphLeft(before) - next.x,
    size: Math.max(before.size, next.size),
    runs: [...before.runs, { ...before.runs.at(-1)!, text: '\t' }, ...next.runs],
    tabs: [...before.tabs, { at: paragraphLeft(next) }, ...next.tabs],
  };
}

const CHAPTER_NUMBER = /^(?:§ ?)?(?:\d{1,2}(?:\.\d{1,2})*|[IVX]{1,5}|[A-Z])[.)]?$/;
/** Between the number of a heading and its text, in text sizes. */
const LARGEST_GAP = 3;

const isBold = ({ runs }: LayoutParagraph) => runs.every(({ bold, text }) => bold || !text.trim());

/** "1" and a wide blank before "Tatbestand", as many programs set headings, with nothing else beside them. */
export function withNumberedHeadings(
  paragraphs: readonly LayoutParagraph[],
  isInCell: (paragraph: LayoutParagraph) => boolean,
): LayoutParagraph[] {
  const isAlone = (...heading: LayoutParagraph[]) =>
    paragraphs.every((other) => heading.includes(other) || Math.abs(other.baseline - heading[0].baseline) > other.size);
  const joined: LayoutParagraph[] = [];
  for (const paragraph of paragraphs) {
    const last = joined.at(-1);
    const isHeading =
      last &&
      !isInCell(last) &&
      !isInCell(paragraph) &&
      CHAPTER_NUMBER.test(last.runs.map(({ text }) => text.trim()).join('')) &&
      canFollowTab(last, paragraph) &&
      paragraphLeft(paragraph) - paragraphRight(last) < LARGEST_GAP * paragraph.size &&
      isBold(last) &&
      isBold(paragraph) &&
      isAlone(last, paragraph);
    if (isHeading) joined[joined.length - 1] = joinWithTab(last, paragraph);
    else joined.push(paragraph);
  }
  return joined;
}

/**
 * The lines of a list of labels with their values; undefined when these are no such lists. A value has the room of the
 * widest one.
 */
export function joinLabels(
  labels: readonly LayoutParagraph[],
  values: readonly LayoutParagraph[],
): LayoutParagraph[] | undefined {
  const ownValue = (label: LayoutParagraph) => values.find((value) => value.lines === 1 && canFollowTab(label, value));
  const found = labels.flatMap((label) => ownValue(label) ?? []);
  // What stands below a name in another size is its small print.
  const areLabels = labels.length > 1 && labels.every(({ size }) => size === labels[0].size);
  if (!areLabels || found.length < values.length) return undefined;
  const right = Math.max(...values.map(paragraphRight));
  return labels.map((label) => {
    const value = ownValue(label);
    return value
      ? { ...joinWithTab(label, value), slack: Math.max(value.slack, right - paragraphRight(value)) }
      : label;
  });
}
