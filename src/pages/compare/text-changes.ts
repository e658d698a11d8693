/** What differs between two versions in words and in formatting, as people read it. */

import { groupBy } from '../../formats/group-by.ts';
import { pageListText } from '../../formats/list-text.ts';
import { type CompareOptions, type TextPiece, tokenize, type WordList } from './compare-words.ts';
import { joinDividedWords } from './divided-words.ts';
import { withRunningTextLast } from './running-text.ts';
import { type DiffOp, diffWords } from './word-diff.ts';

export const CHANGE_KINDS = { changed: 'Geändert', added: 'Hinzugefügt', removed: 'Entfernt', formatted: 'Formatiert' };

export type ChangeKind = keyof typeof CHANGE_KINDS;

export interface TextChange {
  kind: ChangeKind;
  /** Words; for `formatted` the two styles. */
  before: string;
  after: string;
  /** In the old and in the new version; absent where the change has no words. */
  pageA?: number;
  pageB?: number;
  /** The words before it; for `formatted` the words themselves. */
  context: string;
  /** The words before those that were struck out, or no longer are: a contract has many a "nicht". */
  lead?: string;
  /** How many more places changed their look in the same way, when a whole typeface was replaced. */
  morePlaces?: number;
}

/** A piece of the running text. */
export interface Passage {
  type: DiffOp['type'];
  text: string;
}

/** What the style of words ends with that a line runs through. */
export const STRUCK = ', durchgestrichen';

export interface StyledText extends TextPiece {
  /** Empty where the text isn't seen, as that of a scan. */
  style: string;
}

type Words = WordList<TextPiece>;

const CONTEXT_WORDS = 6;
const LEAD_WORDS = 5;
/** Of a longer unchanged passage only both ends are shown. */
const [LONGEST_PASSAGE, PASSAGE_END] = [60, 25];

function listChanges(ops: readonly DiffOp[], before: Words, after: Words): TextChange[] {
  return ops.flatMap((op, index): TextChange[] => {
    const [previous, next] = [ops[index - 1], ops[index + 1]];
    if (op.type === 'same' || (op.type === 'ins' && previous?.type === 'del')) return [];
    const removed = op.type === 'del' ? op.count : 0;
    const added = op.type === 'ins' ? op.count : next?.type === 'ins' ? next.count : 0;
    const context = previous?.type === 'same' ? Math.min(previous.count, CONTEXT_WORDS) : 0;
    return [
      {
        kind: removed === 0 ? 'added' : added === 0 ? 'removed' : 'changed',
        before: before.textOf(op.a, op.a + removed),
        after: after.textOf(op.b, op.b + added),
        pageA: removed ? before.pieceAt(op.a).page : undefined,
        pageB: added ? after.pieceAt(op.b).page : undefined,
        context: after.textOf(op.b - context, op.b),
      },
    ];
  });
}

function passageText({ type, a, b, count }: DiffOp, before: Words, after: Words): string {
  const end = b + count;
  if (type === 'del') return before.textOf(a, a + count);
  if (type === 'ins' || count <= LONGEST_PASSAGE) return after.textOf(b, end);
  return `${after.textOf(b, b + PASSAGE_END)} … ${after.textOf(end - PASSAGE_END, end)}`;
}

/** Takes one text per page of each version. */
export function compareTexts(before: readonly string[], after: readonly string[], options?: CompareOptions) {
  const [a, b] = tokenize(joinDividedWords(withRunningTextLast([before, after])), options);
  const ops = diffWords(a.keys, b.keys);
  const passages = ops.map((op): Passage => ({ type: op.type, text: passageText(op, a, b) }));
  return { changes: listChanges(ops, a, b), passages };
}

interface FormatRun {
  old: StyledText;
  now: StyledText;
  /** Words of the new version: where the equal text begins, and the run in it. */
  since: number;
  from: number;
  to: number;
  /** Other runs that it stands for. */
  more?: number;
}

/** Up to so many places are listed each, as one wants to go there. */
const FEW_PLACES = 3;
/** The share of a style's words that must have got the same new one. A few always find no partner. */
const REPLACED = 0.9;

/** Whoever sets a contract in another typeface changes a thousand places, and the one bold amount would hide among them. */
function joinReplacedStyles(runs: readonly FormatRun[], wordsIn: ReadonlyMap<string, number>): FormatRun[] {
  const groups = groupBy(runs, ({ old, now }) => `${old.style}\n${now.style}`);
  const joined = new Set<FormatRun>();
  for (const group of groups.values()) {
    const count = group.reduce((sum, { from, to }) => sum + to - from, 0);
    if (group.length <= FEW_PLACES || count < REPLACED * wordsIn.get(group[0].old.style)!) continue;
    group[0].more = group.length - 1;
    for (const run of group.slice(1)) joined.add(run);
  }
  return runs.filter((run) => !joined.has(run));
}

export function findFormatChanges(before: readonly StyledText[], after: readonly StyledText[]): TextChange[] {
  const [oldWords, newWords] = tokenize([before, after]);
  const runs: FormatRun[] = [];
  /** How many words of each old style are in both versions. */
  const kept = new Map<string, number>();
  for (const { type, a, b, count } of diffWords(oldWords.keys, newWords.keys)) {
    if (type !== 'same') continue;
    let open: FormatRun | undefined;
    for (let index = 0; index < count; index++) {
      const old = oldWords.pieceAt(a + index);
      const now = newWords.pieceAt(b + index);
      kept.set(old.style, (kept.get(old.style) ?? 0) + 1);
      if (old.style === now.style || !old.style || !now.style) open = undefined;
      else if (open?.old.style === old.style && open.now.style === now.style) open.to++;
      else {
        open = { old, now, since: b, from: b + index, to: b + index + 1 };
        runs.push(open);
      }
    }
  }
  // A struck "nicht" turns a clause around: it may not get lost among hundreds of other typefaces.
  const isStriking = ({ old, now }: FormatRun) => old.style.endsWith(STRUCK) !== now.style.endsWith(STRUCK);
  const others = joinReplacedStyles(
    runs.filter((run) => !isStriking(run)),
    kept,
  );
  return [...runs.filter(isStriking), ...others].map((run) => ({
    kind: 'formatted',
    before: run.old.style,
    after: run.now.style,
    pageA: run.old.page,
    pageB: run.now.page,
    context: newWords.textOf(run.from, run.to),
    lead: isStriking(run) ? newWords.textOf(Math.max(run.since, run.from - LEAD_WORDS), run.from) : undefined,
    ...(run.more && { morePlaces: run.more }),
  }));
}

/** A version's page texts, the pages with words that nobody can read, and those with no more than a page number or the like. */
export interface ReadPages {
  texts: readonly string[];
  incomplete: readonly number[];
  bare: readonly number[];
}

/** Empty for a change in a single place. */
export function morePlacesText({ morePlaces }: TextChange): string {
  return morePlaces ? ` (und an ${morePlaces} weiteren Stellen)` : '';
}

/** Names the scans, which have nothing to compare word for word, and pages with unreadable words. Empty without such pages. */
export function pagesNotCompared(...versions: [before: ReadPages, after: ReadPages]): string {
  const name = (intro: string, find: (version: ReadPages) => readonly number[]) => {
    const lists = versions.flatMap((version, index) => {
      const pages = find(version);
      return pages.length > 0 ? `${pageListText(pages)} ${index ? 'neu' : 'alt'}` : [];
    });
    return lists.length > 0 ? `${intro}: ${lists.join(', ')}.` : [];
  };
  const isTextless = ({ texts, bare }: ReadPages, page: number) => !texts[page - 1].trim() || bare.includes(page);
  return [
    name('Ohne lesbaren Text, also nicht verglichen', (version) =>
      version.texts.flatMap((_, at) => (isTextless(version, at + 1) ? at + 1 : [])),
    ),
    name('Nur zum Teil lesbar, also nicht ganz verglichen', (version) =>
      version.incomplete.filter((page) => !isTextless(version, page)),
    ),
  ]
    .flat()
    .join(' ');
}

/** Formatting is named only when some of it changed. */
export function countKinds(changes: readonly TextChange[]): { kind: ChangeKind; text: string }[] {
  return (Object.keys(CHANGE_KINDS) as ChangeKind[]).flatMap((kind) => {
    const count = changes.filter((change) => change.kind === kind).length;
    return kind === 'formatted' && count === 0 ? [] : [{ kind, text: `${count} ${CHANGE_KINDS[kind].toLowerCase()}` }];
  });
}

export function pageLabels({ pageA, pageB }: TextChange): string[] {
  return [...(pageA ? [`Seite ${pageA} alt`] : []), ...(pageB ? [`Seite ${pageB} neu`] : [])];
}
