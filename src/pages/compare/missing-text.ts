/** Whether a version has any text at all: without it, all of the other's would count as added or removed. */

import type { Pair } from './compare-versions.ts';
import type { ReadPages } from './text-changes.ts';

/** The texts of the pages; what was only added to a scan, such as its page number, is none. */
export function ownTexts({ texts, bare }: Pick<ReadPages, 'texts' | 'bare'>): string[] {
  const scans = new Set(bare);
  return texts.map((text, index) => (scans.has(index + 1) ? '' : text));
}

/** The versions without text; undefined when both have some. */
export type MissingText = Pair<boolean> | undefined;

/** A dynamic form is no scan, however little is written in it. */
export function findMissingText(
  versions: Pair<readonly string[]>,
  areDynamicForms: Pair<boolean> = [false, false],
): MissingText {
  const [before, after] = versions.map(
    (texts, index) => !areDynamicForms[index] && texts.every((text) => !text.trim()),
  );
  return before || after ? [before, after] : undefined;
}

export function describeMissingText([before, after]: Pair<boolean>): string {
  if (before && after) return 'Beide Fassungen haben keinen lesbaren Text, wie Scans ohne Texterkennung.';
  return `Die ${before ? 'ursprüngliche' : 'geänderte'} Fassung hat keinen lesbaren Text, wie ein Scan ohne Texterkennung.`;
}
