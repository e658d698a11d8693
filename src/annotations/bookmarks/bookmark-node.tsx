/** What stands in a row of the bookmark tree: the title with its menu, or the field that renames it. */

import { ArrowDown, ArrowUp, Ellipsis, IndentDecrease, IndentIncrease, Pencil, Trash2 } from 'lucide-react';
import { type RefObject, type SyntheticEvent, useLayoutEffect, useRef } from 'react';
import { classes } from '../../ui/controls/classes.ts';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { Menu, MenuContent, MenuItem, MenuSeparator, MenuTrigger } from '../../ui/controls/menu.tsx';
import { TextInput } from '../../ui/controls/text-input.tsx';
import { replayTypeAhead } from '../../viewer/page-view/text-boxes/type-ahead.ts';
import type { BookmarkChange } from './bookmark-commands.ts';
import type { Bookmark } from './list-bookmarks.ts';
import type { OutlinePath } from './outline-edits.ts';

/** `notFor`: where a node has to stand for the move to lead nowhere. */
const MOVES = [
  { label: 'Nach oben', Icon: ArrowUp, step: 'Lesezeichen verschieben', change: 'up', notFor: 'first' },
  { label: 'Nach unten', Icon: ArrowDown, step: 'Lesezeichen verschieben', change: 'down', notFor: 'last' },
  {
    label: 'Einrücken',
    Icon: IndentIncrease,
    step: 'Lesezeichen einrücken',
    change: 'indent',
    notFor: 'first',
  },
  {
    label: 'Ausrücken',
    Icon: IndentDecrease,
    step: 'Lesezeichen ausrücken',
    change: 'outdent',
    notFor: 'top',
  },
] as const;

interface BookmarkNodeProps {
  node: Bookmark;
  path: OutlinePath;
  /** How many nodes its level has, itself included. */
  siblings: number;
  /** The tree may be older than the document. */
  isStale: boolean;
  onFollow: () => void;
  onRename: () => void;
  onEdit: (label: string, change: BookmarkChange) => void;
}

export function BookmarkNode({ node, path, siblings, isStale, onFollow, onRename, onEdit }: BookmarkNodeProps) {
  const { title, bold, italic } = node;
  const stands = { first: path.at(-1) === 0, last: path.at(-1) === siblings - 1, top: path.length === 1 };
  return (
    <>
      <button
        type="button"
        tabIndex={-1}
        title={title}
        onClick={onFollow}
        onDoubleClick={onRename}
        className={classes('h-8 min-w-0 flex-1 truncate text-left', bold && 'font-semibold', italic && 'italic')}
      >
        {title}
      </button>
      <Menu>
        <MenuTrigger>
          <IconButton
            size="sm"
            label={`Lesezeichen „${title}“ bearbeiten`}
            // Takes room from the title only while it shows.
            styleClass="not-group-hover/row:not-group-focus-within/row:not-aria-expanded:not-pointer-coarse:invisible not-group-hover/row:not-group-focus-within/row:not-aria-expanded:not-pointer-coarse:-ml-8"
          >
            <Ellipsis aria-hidden />
          </IconButton>
        </MenuTrigger>
        <MenuContent>
          <MenuItem icon={<Pencil aria-hidden />} disabled={isStale} onSelect={onRename}>
            Umbenennen
          </MenuItem>
          {MOVES.map(({ label, Icon, step, change, notFor }) => (
            <MenuItem
              key={label}
              icon={<Icon aria-hidden />}
              disabled={isStale || stands[notFor]}
              onSelect={() => onEdit(step, { kind: change })}
            >
              {label}
            </MenuItem>
          ))}
          <MenuSeparator />
          <MenuItem
            danger
            icon={<Trash2 aria-hidden />}
            disabled={isStale}
            onSelect={() => onEdit('Lesezeichen löschen', { kind: 'remove' })}
          >
            Löschen
          </MenuItem>
        </MenuContent>
      </Menu>
    </>
  );
}

/** What stands in the field, so that another one can go on with it. */
export interface TypedTitle {
  text: string;
  selection: [start: number, end: number];
}

interface BookmarkTitleInputProps {
  title: string;
  typed: RefObject<TypedTitle | null>;
  /** Gets the new title so far, or nothing while it is the old one. */
  onType: (title?: string) => void;
  /** The document is being saved while the person is typing. */
  onSave: (title: string) => void;
  /** Ends once: with the new title, or without one when it stays. */
  onEnd: (title?: string) => void;
}

export function BookmarkTitleInput({ title, typed, onType, onSave, onEnd }: BookmarkTitleInputProps) {
  const input = useRef<HTMLInputElement>(null);
  const isEnded = useRef(false);
  const newTitle = (text: string) => (text.trim() && text !== title && text.trim() !== title ? text.trim() : undefined);
  const end = (text: string) => {
    if (isEnded.current) return;
    isEnded.current = true;
    onEnd(newTitle(text));
  };
  const note = ({ currentTarget: { value, selectionStart, selectionEnd } }: SyntheticEvent<HTMLInputElement>) => {
    typed.current = { text: value, selection: [selectionStart ?? 0, selectionEnd ?? 0] };
  };
  useLayoutEffect(() => {
    input.current?.focus();
    input.current?.setSelectionRange(...(typed.current?.selection ?? [0, input.current.value.length]));
    replayTypeAhead((text) => document.execCommand('insertText', false, text));
  }, [typed]);
  return (
    <TextInput
      ref={input}
      aria-label="Titel des Lesezeichens"
      defaultValue={typed.current?.text ?? title}
      styleClass="h-8! px-2!"
      onInput={(event) => {
        note(event);
        onType(newTitle(event.currentTarget.value));
      }}
      onSelect={note}
      onBlur={({ target }) =>
        queueMicrotask(() => {
          const text = newTitle(target.value);
          // Saving asks the field for its text and gives the focus back at once.
          if (document.activeElement !== target) target.isConnected && end(target.value);
          else if (text) onSave(text);
        })
      }
      onKeyDown={(event) => {
        if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
        event.stopPropagation();
        end(event.key === 'Enter' ? event.currentTarget.value : title);
        event.currentTarget.closest<HTMLElement>('[role="treeitem"]')?.focus();
      }}
    />
  );
}
