/** The files of the merge dialog in their order, to be dragged or moved by buttons. */

import { ArrowDown, ArrowUp, File, FileText, GripVertical, X } from 'lucide-react';
import { useState } from 'react';
import { classes } from '../../ui/controls/classes.ts';
import { firstPress } from '../../ui/controls/first-press.ts';
import { Hint } from '../../ui/controls/hint.tsx';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { TextInput } from '../../ui/controls/text-input.tsx';
import { formatByteSize, pluralCount } from '../../ui/formats.ts';
import { chosenPages, type MergeItem } from './merge-items.ts';

interface MergeListProps {
  items: readonly MergeItem[];
  onChange: (items: MergeItem[]) => void;
  withRanges: boolean;
}

export function MergeList({ items, onChange, withRanges }: MergeListProps) {
  const [dragged, setDragged] = useState<number>();
  const moveRow = (from: number, to: number) => onChange(items.toSpliced(from, 1).toSpliced(to, 0, items[from]));
  return (
    <ol className="divide-y divide-line rounded-panel border border-line">
      {items.map((item, index) => {
        const Icon = item.pdf ? FileText : File;
        return (
          <li
            key={item.key}
            onDragOver={(event) => {
              if (dragged === undefined) return;
              event.preventDefault();
              if (dragged === index) return;
              moveRow(dragged, index);
              setDragged(index);
            }}
            onDrop={(event) => dragged !== undefined && event.preventDefault()}
            className={classes(
              'flex flex-wrap items-center justify-end gap-x-2 gap-y-1 px-2 py-2',
              dragged === index && 'bg-select',
            )}
          >
            {/* Not the whole row: text in the range field could no longer be selected with the mouse. */}
            {/* biome-ignore lint/a11y/noStaticElementInteractions: the buttons beside it do the same by keyboard */}
            <div
              draggable
              onDragStart={({ dataTransfer }) => {
                dataTransfer.setData('application/x-parvela-row', item.key);
                dataTransfer.effectAllowed = 'move';
                setDragged(index);
              }}
              onDragEnd={() => setDragged(undefined)}
              className="flex min-w-0 flex-1 basis-40 cursor-grab items-center gap-2"
            >
              <GripVertical className="size-4 shrink-0 text-faint" aria-hidden />
              <span className="min-w-4 text-right text-caption text-muted tabular-nums">{index + 1}</span>
              <Icon className="size-5 shrink-0 text-muted" aria-hidden />
              <div className="min-w-0">
                <p title={item.name} className="truncate text-label font-semibold">
                  {item.name}
                </p>
                <Hint>
                  {`${item.pdf ? pluralCount(item.pages, 'Seite', 'Seiten') : 'Datei'} · ${formatByteSize(item.fileBytes.length)}`}
                </Hint>
              </div>
            </div>
            <div className="flex items-center">
              {withRanges && item.pages > 1 && (
                <span className="mr-2 w-32">
                  <TextInput
                    aria-label={`Seiten von ${item.name}`}
                    aria-invalid={!!chosenPages(item).error}
                    placeholder="Alle Seiten"
                    title="Seiten, etwa 1-3, 5"
                    value={item.range}
                    onChange={({ target }) => onChange(items.with(index, { ...item, range: target.value }))}
                  />
                </span>
              )}
              <IconButton size="sm" label="Nach oben" disabled={index === 0} onClick={() => moveRow(index, index - 1)}>
                <ArrowUp aria-hidden />
              </IconButton>
              <IconButton
                size="sm"
                label="Nach unten"
                disabled={index === items.length - 1}
                onClick={() => moveRow(index, index + 1)}
              >
                <ArrowDown aria-hidden />
              </IconButton>
              <IconButton
                size="sm"
                label={`${item.name} entfernen`}
                onClick={firstPress(() => onChange(items.toSpliced(index, 1)))}
              >
                <X aria-hidden />
              </IconButton>
            </div>
          </li>
        );
      })}
    </ol>
  );
}
