/** The files of the merge dialog in their order, to be dragged or moved by buttons. */

import { ArrowDown, ArrowUp, File, FileText, GripVertical, X } from 'lucide-react';
import { type MouseEvent, type TouchEvent, useId, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { classes } from '../../ui/controls/classes.ts';
import { firstPress } from '../../ui/controls/first-press.ts';
import { Hint } from '../../ui/controls/hint.tsx';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { TextInput } from '../../ui/controls/text-input.tsx';
import { formatByteSize, pluralCount } from '../../ui/formats.ts';
import { chosenPages, type MergeItem } from './merge-items.ts';

/**
 * `onChange` gets the complete new list, and the parent has to pass it back as `items`, or nothing
 * moves.
 */
interface MergeListProps {
  items: readonly MergeItem[];
  onChange: (items: MergeItem[]) => void;
  withRanges: boolean;
}

/** The place at which the dragged row lies under the pointer. Rows differ in height: any other would jump back at once. */
function placeUnder(list: HTMLElement, dragged: number, y: number): number {
  // Measured against the viewport, as is `y`. The children of the list must be the rows alone, in
  // the order of `items`, for the indices to fit.
  const rows = Array.from(list.children, (row) => row.getBoundingClientRect());
  const { height } = rows[dragged];
  // Upwards, a row gives way only when the pointer is within the dragged row's height from its
  // top. With a row of 100 px at 0 and a dragged one of 40 px below it, y = 60 changes nothing; y
  // = 30 gives place 0, where the dragged row then spans 0 to 40 and lies under the pointer.
  const above = rows.findIndex(({ top }, index) => index < dragged && y < top + height);
  // The same downwards, measured from the bottom: a 40 px row above one that spans 40 to 140 moves
  // once y is past 100, and then lies at 100 to 140.
  const below = rows.findLastIndex(({ bottom }, index) => index > dragged && y > bottom - height);
  // Both searches give -1 when no row fits; Math.max turns that into the present place.
  return above >= 0 ? above : Math.max(dragged, below);
}

/**
 * Buttons, mouse and finger all end in moveRow. `dragged` is the present index of the row being
 * dragged, and undefined means that no drag of a row is under way.
 */
export function MergeList({ items, onChange, withRanges }: MergeListProps) {
  const list = useRef<HTMLOListElement>(null);
  const listId = useId();
  const [dragged, setDragged] = useState<number>();
  // Takes the row out first, so `to` counts in the list without it: A, B, C with from 0 and to 2
  // becomes B, C and then B, C, A. Both calls copy, so items[from] still finds the row.
  const moveRow = (from: number, to: number) => onChange(items.toSpliced(from, 1).toSpliced(to, 0, items[from]));
  /** At the end of the list, where its button can do no more, the focus goes to the one that leads back. */
  const step = ({ currentTarget: pressed }: MouseEvent<HTMLElement>, from: number, to: number) => {
    // Must be rendered before the next line, which reads from the page whether the button is now
    // disabled.
    flushSync(() => moveRow(from, to));
    if (!pressed.matches(':disabled')) return;
    // Relies on the two arrow buttons being direct neighbours, up before down.
    const beside = to < from ? pressed.nextElementSibling : pressed.previousElementSibling;
    (beside as HTMLElement | null)?.focus();
  };
  const dragTo = (y: number) => {
    if (dragged === undefined) return;
    const place = placeUnder(list.current!, dragged, y);
    // These events keep coming while the pointer hardly moves; without this check each would hand
    // the parent a new list.
    if (place === dragged) return;
    moveRow(dragged, place);
    // The index has to follow the row, or the next event would move whichever row now has the old
    // place.
    setDragged(place);
  };
  const followFinger = ({ currentTarget, touches }: TouchEvent) => {
    // Touch events keep going to the element on which the touch began, so this is the dragged row
    // wherever the finger is by now.
    const row = currentTarget.closest('li')!;
    // At the edge the list scrolls along.
    for (const beside of [row.previousElementSibling, row.nextElementSibling])
      beside?.scrollIntoView({ block: 'nearest' });
    // Comes after the scrolling, since placeUnder measures where the rows are on screen at that
    // moment.
    dragTo(touches[0].clientY);
  };
  return (
    <ol
      ref={list}
      onDragOver={(event) => {
        // Anything not started on a row, such as files from the desktop, is left alone and doesn't
        // reorder the list.
        if (dragged === undefined) return;
        event.preventDefault();
        dragTo(event.clientY);
      }}
      onDrop={(event) => dragged !== undefined && event.preventDefault()}
      className="divide-y divide-line rounded-panel border border-line"
    >
      {items.map((item, index) => {
        const Icon = item.pdf ? FileText : File;
        // The arrow buttons have the same label in each row; this id links them to the file name
        // as their description.
        const nameId = `${listId}${item.key}`;
        // Keyed by the item and not by the index, so a moved row keeps its elements. The focus
        // check in `step` and a drag under way both depend on that.
        return (
          <li
            key={item.key}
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
                // A type of its own instead of plain text, so the range fields have no text to
                // insert if the row is dropped on them.
                dataTransfer.setData('application/x-parvela-row', item.key);
                dataTransfer.effectAllowed = 'move';
                setDragged(index);
              }}
              onDragEnd={() => setDragged(undefined)}
              className="flex min-w-0 flex-1 basis-40 cursor-grab items-center gap-2"
            >
              <span
                onTouchStart={() => setDragged(index)}
                onTouchMove={followFinger}
                onTouchEnd={() => setDragged(undefined)}
                onTouchCancel={() => setDragged(undefined)}
                className="-m-3 touch-none p-3"
              >
                <GripVertical className="size-4 shrink-0 text-faint" aria-hidden />
              </span>
              <span className="min-w-4 text-right text-caption text-muted tabular-nums">{index + 1}</span>
              <Icon className="size-5 shrink-0 text-muted" aria-hidden />
              <div className="min-w-0">
                <p id={nameId} title={item.name} className="truncate text-label font-semibold">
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
              <IconButton
                size="sm"
                label="Nach oben"
                aria-describedby={nameId}
                disabled={index === 0}
                onClick={(event) => step(event, index, index - 1)}
              >
                <ArrowUp aria-hidden />
              </IconButton>
              <IconButton
                size="sm"
                label="Nach unten"
                aria-describedby={nameId}
                disabled={index === items.length - 1}
                onClick={(event) => step(event, index, index + 1)}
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
