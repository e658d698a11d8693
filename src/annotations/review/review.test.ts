/*
 * Checks the review round and the text work of suggestions without any interface. The round is
 * written into a blank document, read back, used for an invitation and deleted. The suggestion
 * tables mark a place with "|", turn it into a count of letters, and compare the rewritten line.
 */
import { expect, test } from 'vitest';
import { changeSoundly } from '../../../scripts/judges/changed-document.ts';
import { loadPdf } from '../../pdf/document.ts';
import { blankPages } from '../comment-fixture.ts';
import { invitationLink } from './review-mail.ts';
import {
  deleteReviewRound,
  markReviewReturns,
  readReviewRound,
  splitNames,
  startReviewRound,
  writeReviewRound,
} from './review-round.ts';
import { suggestedText, textToInsert } from './suggested-line.ts';

// The list names Änne twice, and she must appear once. Her return in small letters counts, the
// second one doesn't move it, and "Fremd" is no participant and leaves no trace. The lone bracket
// in "Dora (Büro" has to survive, as brackets delimit strings in a PDF.
test('a round travels in the file, and a return is marked once whatever the letter case', async () => {
  // Month 2 is March. The times are whole seconds, the finest a PDF date holds, so they compare
  // equal after reading.
  const [due, first, later] = [5, 1, 2].map((day) => new Date(2026, 2, day, 23, 59, 59));
  const { doc } = await changeSoundly(await blankPages(), (made) => {
    const round = startReviewRound(made, ' Ben ', splitNames('Änne\nCem, Änne; Dora (Büro'), due, ' § 3 ');
    writeReviewRound(
      made,
      markReviewReturns(markReviewReturns(round, ['änne', 'Fremd'], first), ['Änne', 'Cem'], later),
    );
  });
  const round = readReviewRound(doc)!;
  expect(round).toMatchObject({ initiator: 'Ben', due, note: '§ 3' });
  expect(round.participants).toEqual([
    { name: 'Änne', received: first },
    { name: 'Cem', received: later },
    { name: 'Dora (Büro', received: null },
  ]);
  expect(new URL(invitationLink('A&B.pdf', round)).searchParams.get('body')).toContain(
    'Dokument bis 05.03.2026: § 3\n',
  );
  deleteReviewRound(doc);
  expect(readReviewRound(doc)).toBeNull();
});

test('a round needs a person', async () => {
  const doc = await loadPdf(await blankPages());
  expect(() => startReviewRound(doc, 'Ben', [' '], null)).toThrow('Die Prüfung braucht mindestens eine Person.');
});

/** "|" marks the place in the line. */
const nearMark = (line: string) => line.slice(0, line.indexOf('|')).replace(/\s/g, '').length;
/**
 * Equal amounts make the anchor fit in several places. Each has 5 letters, so four of them put the
 * mark at 20; the 16 letters of the cut anchor end at 20, 25 and 30, and the first must win.
 */
const amounts = (count: number) => '1,00 € '.repeat(count);

test.each([
  ['Hallo |Welt', 'liebe', 'Hallo liebe Welt'],
  ['Hallo| Welt', 'liebe ', 'Hallo liebe Welt'],
  ['Hallo |Welt', ' liebe  ', 'Hallo liebe Welt'],
  ['|Hallo Welt', 'Na,', 'Na, Hallo Welt'],
  ['Hallo|, Welt', 'du', 'Hallo du, Welt'],
  ['Hallo Welt|', 'da', 'Hallo Welt da'],
  [`${amounts(4)}|${amounts(2)}`, 'x', `${amounts(4)}x ${amounts(2)}`],
])('inserting in "%s" the text "%s"', (marked, typed, expected) => {
  // At most the last 24 characters before the mark serve as anchor. At the start of a line it is
  // empty, and then the letter count alone gives the place.
  const anchor = marked.split('|')[0].slice(-24);
  const suggestion = { kind: 'insert', anchor, text: textToInsert(anchor, typed) } as const;
  expect(suggestedText(marked.replace('|', ''), suggestion, nearMark(marked))).toBe(expected);
});

// The rows cover a repeated word, where 10 letters before the mark pick the second "der", and
// blanks that differ between line and anchor in either direction.
test.each([
  ['der Hund und |der Mann', 'der', 'der Hund und X Mann'],
  ['die |Miet sache bleibt', 'Mietsache', 'die X bleibt'],
  ['|(§3) gilt', '(§ 3)', 'X gilt'],
])('replacing in "%s" the text "%s"', (marked, anchor, expected) => {
  expect(suggestedText(marked.replace('|', ''), { kind: 'replace', anchor, text: 'X' }, nearMark(marked))).toBe(
    expected,
  );
});
