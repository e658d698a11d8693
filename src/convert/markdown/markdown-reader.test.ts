/*
 * Checks the Markdown reader from the outside: each case hands a source text to `readMarkdown` and
 * looks at the document that comes back. Most cases are tables of source and expected result,
 * which small helpers shorten to strings or to block kinds. The cases after them cover footnotes,
 * front matter, code and list items. The last table feeds in very long, mostly unclosed markup to
 * hold the reader to a time limit.
 */
import { expect, test } from 'vitest';
import type { FlowBlock, FlowList, FlowRun } from '../flow-document.ts';
import { joinRunText } from '../flow-runs.ts';
import { readMarkdown } from './markdown-reader.ts';

/** Runs as short text: look and link in front, so that a whole block fits one line. */
function show(runs: readonly FlowRun[]): string {
  // Plain runs appear as bare text. A bold, linked "x" becomes "{b→address|x}", with the letters
  // always in the order b, i, s.
  return runs
    .map(({ text, bold, italic, strike, link }) => {
      const look = (bold ? 'b' : '') + (italic ? 'i' : '') + (strike ? 's' : '') + (link ? `→${link}` : '');
      return look ? `{${look}|${text}}` : text;
    })
    .join('');
}

/**
 * Gives one entry per block; a block without `runs` is shown by its kind.
 */
const inline = (source: string) =>
  readMarkdown(source).blocks.map((block) => ('runs' in block ? show(block.runs) : block.kind));

// Addresses with `javascript:` and relative ones leave only their text. Numbers that name no valid
// character become U+FFFD, while unknown entities stay as written.
test.each([
  ['*a* **b** ***c*** ~~d~~', '{i|a} {b|b} {bi|c} {s|d}'],
  ['ein_wort_mit_strichen und 2 * 3 * 4', 'ein_wort_mit_strichen und 2 * 3 * 4'],
  ['*a `*` b*', '{i|a * b}'],
  ['[x](https://a.de/b(1)c "T") [y](javascript:alert(1)) [z](datei.txt)', '{→https://a.de/b(1)c|x} y z'],
  ['<anna@b.de> und www.a.de/x, dort', '{→mailto:anna@b.de|anna@b.de} und {→https://www.a.de/x|www.a.de/x}, dort'],
  ['Wenn a<b gilt, dann ist b>a. <b class="x">fett</b>', 'Wenn a<b gilt, dann ist b>a. fett'],
  ['&#228;&#xE4;&amp;&unbekannt; &#9999999; &#xD800;', 'ää&&unbekannt; \ufffd \ufffd'],
  ['[Ziel][] [fehlt]\n\n[ziel]: https://z.de', '{→https://z.de|Ziel} [fehlt]'],
  ['\\*kein\\* Stern ![Bild](x.png) hier', '*kein* Stern Bild hier'],
])('inline: %s', (source, expected) => {
  // The array of one also proves that a link definition leaves no block behind.
  expect(inline(source)).toEqual([expected]);
});

const kinds = (source: string) => readMarkdown(source).blocks.map(({ kind }) => kind);

// "2. Mai" stays in its paragraph because only a list that starts with 1 may interrupt one.
// Otherwise a date at the start of a line would become a list.
test.each<[source: string, expected: FlowBlock['kind'][]]>([
  ['Titel\n---\nText\n***', ['heading', 'paragraph', 'rule']],
  ['Es war\n2. Mai', ['paragraph']],
  ['Es war\n1. eins', ['paragraph', 'list']],
  ['- a\n\n* b', ['list', 'list']],
  ['> a\nb\n> # c', ['quote', 'quote']],
  ['| a | b |\n|---|--:|\n| 1 |', ['table']],
  ['    code\n\n    mehr\n\nText', ['code', 'paragraph']],
  ['#kein Titel\n\n# Titel #', ['paragraph', 'heading']],
])('blocks of %j', (source, expected) => {
  expect(kinds(source)).toEqual(expected);
});

// One word matters here: a definition has room for a single address, so only a footnote this short
// could be mistaken for one.
test('a footnote of one word is no link definition', () => {
  expect(inline('Text[^1]\n\n[^1]: Siehe')).toEqual(['Text[^1]', '[^1]: Siehe']);
});

// "sprache:de-AT" lacks the blank after the colon and passes only as a known key. "Noch ein Satz."
// fits no entry, so the whole stretch stays text and the first rule becomes block 0.
test('front matter is taken out, text between two rules stays', () => {
  const found = readMarkdown('---\ntitel: "Jahresbericht"\nsprache:de-AT\nSchlüsselwörter:\n  - a\n---\nText');
  expect(found).toMatchObject({ title: 'Jahresbericht', lang: 'de-AT', blocks: [{ kind: 'paragraph' }] });
  expect(inline('---\nHinweis: bitte lesen\nNoch ein Satz.\n\n---\nEnde')).toContain('Ende');
  expect(
    joinRunText((readMarkdown('---\nHinweis: a\nNoch ein Satz.\n\n---').blocks[1] as { runs: FlowRun[] }).runs),
  ).toContain('Noch');
});

test('code keeps lines that look like link definitions', () => {
  expect(readMarkdown('```\n[INFO]: started\n```').blocks).toEqual([{ kind: 'code', lines: ['[INFO]: started'] }]);
});

// The two bullet signs give two inner lists, which are merged into one. Table rows become lines of
// the item, and the 7 is dropped because only the first number counts.
test('nothing in a list item is lost', () => {
  const [list] = readMarkdown('3. eins\n   - Milch\n   * Brot\n\n   | a | b |\n   |---|---|\n   | c | d |\n7. [x] zwei')
    .blocks as [FlowList];
  expect(list).toMatchObject({ ordered: true, start: 3, done: [undefined, true] });
  expect(list.items.map(joinRunText)).toEqual(['eins\u2028a b\u2028c d', 'zwei']);
  expect(list.nested![0]!.items.map(joinRunText)).toEqual(['Milch', 'Brot']);
});

test.each([
  ['unclosed emphasis', '*a **b _c '.repeat(20_000)],
  ['open brackets', '['.repeat(100_000)],
  ['half links', '[a]('.repeat(50_000)],
  ['backticks', Array.from({ length: 400 }, (_, at) => '`'.repeat(at + 1)).join(' ')],
  ['open tags', '<a '.repeat(50_000)],
  ['a line of dashes', `${'- '.repeat(100_000)}x`],
  ['nested quotes', `${'>'.repeat(50_000)} a`],
  ['blanks in a heading', `# a${' '.repeat(200_000)}b`],
  ['a paragraph of short lines', 'ab\n'.repeat(150_000)],
  ['open comments', '<!--'.repeat(100_000)],
  ['empty lines in a list', `- a${'\n'.repeat(100_000)}b`],
])(
  'long input ends soon: %s',
  (_, source) => {
    // Any block will do as a result; the real check is the limit of 10,000 milliseconds per case.
    expect(readMarkdown(source).blocks.length).toBeGreaterThan(0);
  },
  10_000,
);
