/** Makes sure that an appended revision is written so plainly that every viewer finds the same objects in it. */

import { PDFRawStream } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { demand } from '../../pdf/library/cross-references.ts';
import { objectReader } from '../../pdf/library/single-objects.ts';
import type { Revision } from './revision.ts';

export const OBJECT_HEADER = /(?<!\d)\d{1,10}[\s\0]+\d{1,5}[\s\0]*obj/g;

const TOKEN = /\/?[^\0\t\n\f\r ()<>[\]{}/%]+|[^\0\t\n\f\r ]/g;
const NUMBER = /^[+-]?(\d+\.?\d*|\.\d+)$/;

function normalToken(token: string): string {
  if (NUMBER.test(token)) return String(Number(token));
  return token.replace(/#([0-9a-f]{2})/gi, (_, hex) => String.fromCharCode(Number.parseInt(hex, 16)));
}

/** Written out again it must give the same words: no key twice, no numbers that run together, no comments. */
function demandPlainObject(source: Uint8Array): void {
  const { object } = objectReader(source)(0);
  const written = decodeLatin1(source).matchAll(TOKEN);
  for (const [token] of String(object instanceof PDFRawStream ? object.dict : object).matchAll(TOKEN)) {
    demand(normalToken(written.next().value?.[0] ?? '') === normalToken(token), `unclear spelling near ${token}`);
  }
}

/** Where the objects begin that came after `before`. Each must be spelled clearly. */
export function demandPlainObjects(before: Revision, after: Revision): Set<number> {
  const starts = new Set<number>();
  for (const [number, entry] of after.entries) {
    if (!entry || ('offset' in entry && entry.offset < before.end)) continue;
    const stored = after.stored(number)!;
    if (stored.start < before.end) continue;
    demandPlainObject(stored.source);
    starts.add(stored.start);
  }
  return starts;
}

export function demandPlainUpdate(bytes: Uint8Array, before: Revision, after: Revision): void {
  const sections = after.sections.filter(({ start }) => start >= before.end);
  demand(sections[0] === after.sections[0], 'no list of its own');
  demand(after.size >= before.size, 'fewer objects');
  for (const { trailerStart, end } of sections) demandPlainObject(bytes.subarray(trailerStart, end));

  const listed = new Set([...sections.map(({ start }) => start), ...demandPlainObjects(before, after)]);

  // A viewer that stumbles over a file searches its text instead, and finds what no list names, even inside a stream.
  const text = decodeLatin1(bytes.subarray(before.end, after.end));
  for (const { index } of text.matchAll(OBJECT_HEADER)) demand(listed.has(before.end + index), 'an unlisted object');
  const count = (word: string) => text.split(word).length - 1;
  demand(count('trailer') === sections.filter(({ isStream }) => !isStream).length, 'an unlisted trailer');
  demand(count('startxref') === 1, 'a second end');

  // A file made for fast display is read from its head as long as it has the length that is named there.
  const head = decodeLatin1(bytes.subarray(0, 2048));
  const length = head.includes('/Linearized') ? /\/L\s+(\d+)/.exec(head)?.[1] : undefined;
  demand(Number(length ?? 0) <= before.end + 2, 'prepared for a later length');
}
