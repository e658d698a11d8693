/** One element in the list. */

import { Circle, Highlighter, Link, MessageSquare, Shapes, Stamp, Trash2, Type } from 'lucide-react';
import { editOwnText } from '../../editing/text-editors/open-text.ts';
import { classes } from '../../ui/controls/classes.ts';
import { firstPress } from '../../ui/controls/first-press.ts';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { NUMBER_FORMAT } from '../../ui/formats.ts';
import { deleteElement, elementSelectionStore, showElement } from './element-commands.ts';
import type { ElementItem } from './element-item.ts';

/**
 * Needs an entry for each element kind, since the row looks its icon up by `kind`.
 */
const ICONS = { text: Type, comment: MessageSquare, markup: Highlighter, shape: Shapes, stamp: Stamp, link: Link };
/**
 * Stands in where an element has no colour. It has to be a full CSS colour, because the row
 * calculates with it inside `oklch()` and `color-mix()`.
 */
const NO_COLOR = '#6b7280';

interface ElementRowProps {
  documentId: string;
  element: ElementItem;
  selected: boolean;
  /** The list may be older than the document. */
  isStale: boolean;
}

/**
 * A click selects and shows the element; a double click on an own text also opens it for editing.
 * The row holds no state of its own.
 */
export function ElementRow({ documentId, element, selected, isStale }: ElementRowProps) {
  const { key, kind, label, page, detail, author } = element;
  // Only annotations have a `subtype`, hence the check with `in` before it is read. Circles get
  // their own icon, the other shapes share one.
  const Icon = 'subtype' in element && element.subtype === 'Circle' ? Circle : ICONS[kind];
  const color = element.color ?? NO_COLOR;
  // False for all other kinds, and dropped by `filter(Boolean)` below, so no empty separator
  // appears.
  const size = kind === 'text' && `${NUMBER_FORMAT.format(element.own.style.size)} pt`;
  // Trimmed first, so blank lines at the start don't count: "\nFrist\r\n2027" gives "Frist". An
  // empty detail gives an empty string, and the row falls back to "Ohne Text".
  const [firstLine] = detail.trim().split(/[\r\n]/);
  // Selecting is done by key, while showing needs the page and rectangle of the element itself.
  const pick = () => {
    elementSelectionStore.getState().select(documentId, key);
    showElement(documentId, element);
  };
  // Lightness is capped at 0.62 so that pale colours such as yellow stay readable on their light
  // tint. The delete button is only transparent until hover or focus, so the keyboard still
  // reaches it; with a coarse pointer, which can't hover, it is always seen.
  return (
    <div
      className={classes('group/row flex items-center rounded-field pr-1', selected ? 'bg-select' : 'hover:bg-hover')}
    >
      <div className="relative flex min-w-0 flex-1 items-center gap-2.5 px-2 py-1.5">
        {/* Lies over the lines instead of holding them: its name would hide them from screen readers. */}
        <button
          type="button"
          aria-label={`${label} auf Seite ${page} zeigen: ${detail}`}
          aria-current={selected}
          onClick={pick}
          onDoubleClick={() => kind === 'text' && editOwnText(documentId, element.own)}
          className="absolute inset-0 rounded-field -outline-offset-2"
        />
        <span
          className="grid size-8 shrink-0 place-items-center rounded-field"
          // On white in both looks, as on the page: black text would vanish on a dark panel.
          style={{
            color: `oklch(from ${color} min(l, 0.62) c h)`,
            background: `color-mix(in srgb, ${color} 20%, white)`,
          }}
        >
          <Icon aria-hidden className="size-4" />
        </span>
        <span className="min-w-0">
          <span className={classes('block truncate text-label', firstLine ? 'font-semibold' : 'text-muted italic')}>
            {firstLine || 'Ohne Text'}
          </span>
          <span className="block truncate text-caption text-muted">
            {[label, size, author].filter(Boolean).join(' · ')}
          </span>
        </span>
      </div>
      <IconButton
        size="sm"
        label="Löschen"
        aria-label={`${label} löschen`}
        disabled={isStale}
        styleClass="opacity-0 group-focus-within/row:opacity-100 group-hover/row:opacity-100 pointer-coarse:opacity-100"
        onClick={firstPress(() => deleteElement(documentId, element))}
      >
        <Trash2 aria-hidden />
      </IconButton>
    </div>
  );
}
