/** Whether a version has any text at all: without it, all of the other's would count as added or removed. */

import type { Pair } from './compare-versions.ts';

/** The versions without text; undefined when both have some. */
export type MissingText = Pair<boolean> | undefined;

export function findMissingText(versions: Pair<readonly string[]>): MissingText {
  const [before, after] = versions.map((texts) => texts.every((text) => !text.trim()));
  return before || after ? [before, after] : undefined;
}

export function describeMissingText([before, after]: Pair<boolean>): string {
  if (before && after) return 'Beide Fassungen haben keinen lesbaren Text, wie Scans ohne Texterkennung.';
  return `Die ${before ? 'ursprüngliche' : 'geänderte'} Fassung hat keinen lesbaren Text, wie ein Scan ohne Texterkennung.`;
}
