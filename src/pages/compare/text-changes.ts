/** What differs between two versions in words and in formatting, as people read it. */

import { type CompareWord, isPunctuation, joinWords, tokenize, tokenizePages } from './compare-words.ts';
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
}

/** A piece of the running text. */
export interface Passage {
  type: DiffOp['type'];
  text: string;
}

export interface StyledText {
  text: string;
  page: number;
  style: string;
}

export interface CompareOptions {
  ignoreCase?: boolean;
  ignorePunctuation?: boolean;
}

const CONTEXT_WORDS = 6;
/** Of a longer unchanged passage only both ends are shown. */
const [LONGEST_PASSAGE, PASSAGE_END] = [60, 25];

function listChanges(ops: readonly DiffOp[]): TextChange[] {
  return ops.flatMap(({ type, a, b }, index): TextChange[] => {
    const [previous, next] = [ops[index - 1], ops[index + 1]];
    if (type === 'same' || (type === 'ins' && previous?.type === 'del')) return [];
    const added = type === 'del' && next?.type === 'ins' ? next.b : b;
    return [
      {
        kind: a.length === 0 ? 'added' : added.length === 0 ? 'removed' : 'changed',
        before: joinWords(a),
        after: joinWords(added),
        pageA: a[0]?.page,
        pageB: added[0]?.page,
        context: previous?.type === 'same' ? joinWords(previous.b.slice(-CONTEXT_WORDS)) : '',
      },
    ];
  });
}

function passageText({ type, a, b }: DiffOp): string {
  if (type === 'del') return joinWords(a);
  if (type === 'ins') return b.map(({ word }) => word).join(' ');
  if (b.length <= LONGEST_PASSAGE) return joinWords(b);
  return `${joinWords(b.slice(0, PASSAGE_END))} … ${joinWords(b.slice(-PASSAGE_END))}`;
}

/** Takes one text per page of each version. */
export function compareTexts(before: readonly string[], after: readonly string[], options: CompareOptions = {}) {
  const [a, b] = [before, after]
    .map(tokenizePages)
    .map((words) => (options.ignorePunctuation ? words.filter((word) => !isPunctuation(word)) : words));
  const ops = diffWords(a, b, { ignoreCase: options.ignoreCase });
  return { changes: listChanges(ops), passages: ops.map((op): Passage => ({ type: op.type, text: passageText(op) })) };
}

export function findFormatChanges(before: readonly StyledText[], after: readonly StyledText[]): TextChange[] {
  const runs: { old: CompareWord; words: CompareWord[] }[] = [];
  for (const { type, a, b } of diffWords(tokenize(before), tokenize(after))) {
    if (type !== 'same') continue;
    let open: (typeof runs)[number] | undefined;
    for (let index = 0; index < a.length; index++) {
      const [old, word] = [a[index], b[index]];
      if (old.style === word.style) open = undefined;
      else if (open && open.old.style === old.style && open.words[0].style === word.style) open.words.push(word);
      else {
        open = { old, words: [word] };
        runs.push(open);
      }
    }
  }
  return runs.map(({ old, words }) => ({
    kind: 'formatted',
    before: old.style ?? '',
    after: words[0].style ?? '',
    pageA: old.page,
    pageB: words[0].page,
    context: joinWords(words),
  }));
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
