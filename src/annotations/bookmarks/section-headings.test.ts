/*
 * Hands `findSectionHeadings` made-up lines as the single column of a page and compares the titles
 * that come back, in order. In `column`, rows lie 14 apart at size 10, under the limit of 17.5, so
 * each row counts as followed closely by the next.
 */
import { expect, test } from 'vitest';
import { placeLine } from '../../pdf/text/placed-lines.ts';
import { findSectionHeadings } from './section-headings.ts';

/** Each on a line of its own, or two apart on one line. */
const column = (...rows: (string | [string, string])[]) =>
  rows.flatMap((row, index) =>
    [row].flat().map((text, piece) =>
      placeLine({
        text,
        origin: [50 + 60 * piece, 700 - 14 * index],
        width: 5 * text.length,
        size: 10,
        dir: [1, 0],
      } as never),
    ),
  );

/**
 * 92 characters, 5 wide each, reach from 50 to 510 and set the column's right edge. A numbered row
 * that ends beyond 480 then counts as running text.
 */
const LONG = 'Der Mieter hat den Betrag bis zum dritten Werktag eines jeden Monats auf das Konto zu zahlen';

test.each<[string, Parameters<typeof column>, string[]]>([
  [
    'above its text',
    ['§ 5 Kündigung', LONG, 'Artikel 2a WLAN-Nutzung', LONG],
    ['§ 5 Kündigung', 'Artikel 2a WLAN-Nutzung'],
  ],
  ['behind a tab', [['§ 12', 'Schönheitsreparaturen'], LONG], ['§ 12 Schönheitsreparaturen']],
  ['mentioned in a text', [LONG, '§ 5 Abs. 2 gilt', '§ 535 BGB', '§ 29 StGB und', '§ 3 der Satzung', '§ 4 Miete.'], []],
  ['at the start of a full line', [LONG, `§ 5 Kündigungsschutz gilt auch dann, wenn${' x'.repeat(25)}`, LONG], []],
  ['in a table of contents', ['§ 5 Kündigung 7', '§ 6 Haftung ..... 8'], []],
])('the heading of a section %s', (_, rows, titles) => {
  expect([...findSectionHeadings([column(...rows)]).values()]).toEqual(titles);
});

test('a number centred above its title', () => {
  const line = (text: string, y: number) =>
    placeLine({ text, origin: [300 - 2.5 * text.length, y], width: 5 * text.length, size: 10, dir: [1, 0] } as never);
  // The lines span 292.5 to 307.5 and 277.5 to 322.5, so both have their middle at 300, and 14
  // between them is within the 30 allowed.
  const lines = [line('§ 5', 700), line('Kündigung', 686), line(LONG, 665)];
  expect([...findSectionHeadings([lines]).values()]).toEqual(['§ 5 Kündigung']);
});
