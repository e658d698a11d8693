/** Where a file lists its objects: what is appended to it has to lead there. */

import { decodeLatin1 } from '../formats/bytes.ts';

export interface LastSection {
  offset: number;
  /** Whether the file lists its objects in a stream; what is appended does the same. */
  isStream: boolean;
  /** Where the file's offsets count from: some files have bytes before their header. */
  base: number;
}

const SECTION = /^(xref\b|\d+\s+\d+\s+obj\b)/;

/** Names the free object 0 as 1: each object then has its neighbour's place, and readers search for them all. */
const MISNUMBERED = /^\s*xref\s+1 \d+\s+0{10} 65535 f/;

/** Nothing when the file doesn't lead to a sound one. */
export function findLastSection(bytes: Uint8Array): LastSection | undefined {
  const end = decodeLatin1(bytes.subarray(-2048));
  const offset = Number(/.*startxref\s+(\d+)/s.exec(end)?.[1] ?? Number.NaN);
  const header = Math.max(0, decodeLatin1(bytes.subarray(0, 1024)).indexOf('%PDF-'));
  const places = [...new Set([0, header])].map((base) => {
    return { base, start: decodeLatin1(bytes.subarray(base + offset, base + offset + 40)) };
  });
  // A line break before the header looks like one before the section.
  const exact = places.find(({ start }) => SECTION.test(start));
  const found = exact ?? places.find(({ start }) => SECTION.test(start.trimStart()));
  if (!found || MISNUMBERED.test(found.start)) return undefined;
  return { offset, base: found.base, isStream: !found.start.trimStart().startsWith('xref') };
}
