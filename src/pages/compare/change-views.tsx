/** The changes in the text: as a list to jump from, and inside the running text. */

import { Fragment } from 'react';
import { classes } from '../../ui/controls/classes.ts';
import { stepThroughButtons } from '../../ui/controls/lists/row-keys.ts';
import {
  CHANGE_KINDS,
  type ChangeKind,
  morePlacesText,
  type Passage,
  pageLabels,
  type TextChange,
} from './text-changes.ts';

const MOST_LISTED = 2000;
/** The browser lays out only the blocks in sight. */
const PASSAGES_PER_BLOCK = 200;

export const KIND_TINTS: Record<ChangeKind, string> = {
  changed: 'bg-warn-soft text-warn',
  added: 'bg-ok-soft text-ok',
  removed: 'bg-danger-soft text-danger',
  formatted: 'bg-select text-select-ink',
};

function Marked({ type, text }: Passage) {
  if (type === 'same' || !text) return text;
  const Tag = type;
  return <Tag className={classes('rounded-key px-0.5', KIND_TINTS[type === 'del' ? 'removed' : 'added'])}>{text}</Tag>;
}

function ChangeText({ change }: { change: TextChange }) {
  const { kind, context, lead, before, after } = change;
  if (kind === 'formatted') {
    return (
      <>
        {lead && <span className="text-muted">{`… ${lead} `}</span>}
        {`„${context}“: `}
        <span className="text-muted">{`${before} → ${after}${morePlacesText(change)}`}</span>
      </>
    );
  }
  return (
    <>
      {context && <span className="text-muted">{`… ${context} `}</span>}
      <Marked type="del" text={before} />
      {before && after && ' '}
      <Marked type="ins" text={after} />
    </>
  );
}

interface ChangeListProps {
  changes: readonly TextChange[];
  onJump: (change: TextChange) => void;
}

export function ChangeList({ changes, onJump }: ChangeListProps) {
  return (
    <ol aria-label="Änderungen" onKeyDown={stepThroughButtons} className="-m-1 flex flex-col">
      {changes.slice(0, MOST_LISTED).map((change, index) => (
        <li key={index} className="p-1 [contain-intrinsic-size:auto_84px] [content-visibility:auto]">
          <button
            type="button"
            title="Im Dokument zeigen"
            onClick={() => onJump(change)}
            className="block w-full rounded-panel border border-line bg-surface px-4 py-3 text-left transition hover:border-line-strong hover:bg-hover"
          >
            <span className="mb-1 flex flex-wrap items-center gap-2 text-caption text-muted">
              <span className={classes('rounded-full px-2 py-0.5 font-semibold', KIND_TINTS[change.kind])}>
                {CHANGE_KINDS[change.kind]}
              </span>
              {pageLabels(change).join(' · ')}
            </span>
            <span className="block text-label wrap-anywhere">
              <ChangeText change={change} />
            </span>
          </button>
        </li>
      ))}
    </ol>
  );
}

export function RunningText({ passages }: { passages: readonly Passage[] }) {
  const blocks = Array.from({ length: Math.ceil(passages.length / PASSAGES_PER_BLOCK) }, (_, block) =>
    passages.slice(block * PASSAGES_PER_BLOCK, (block + 1) * PASSAGES_PER_BLOCK),
  );
  return (
    <div className="rounded-panel border border-line bg-surface px-5 py-4 leading-7 wrap-anywhere empty:hidden">
      {blocks.map((block, blockIndex) => (
        <p key={blockIndex} className="[contain-intrinsic-size:auto_1200px] [content-visibility:auto]">
          {block.map((passage, index) => (
            <Fragment key={index}>
              <Marked {...passage} />{' '}
            </Fragment>
          ))}
        </p>
      ))}
    </div>
  );
}
