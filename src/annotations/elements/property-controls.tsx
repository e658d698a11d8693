/** The small controls of the property area. Each change they report is an edit, so they report it once. */

import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { mmToPoints, pointsToMm } from '../../pdf/geometry/units.ts';
import { ColorSwatches } from '../../ui/controls/color-swatches.tsx';
import { TextArea } from '../../ui/controls/text-area.tsx';
import { TextInput } from '../../ui/controls/text-input.tsx';

/**
 * Besides filling the swatches, this list tells ElementColorPicker which colours are a finished
 * choice. The comparison is by exact string, so the lower case matters.
 */
const ELEMENT_PALETTE = ['#182236', '#000000', '#3155e7', '#b8243c', '#1e7b4f', '#c26a00', '#ffe14d'];
const SWATCHES = ELEMENT_PALETTE.map((value) => ({ value, label: `Farbe ${value}` }));

/** Gives something true when the change went through. */
type Commit<Value> = (value: Value) => Promise<unknown>;

/** What a control shows while it is changed and its edit runs. A new value replaces it, and so does a failed edit. */
export function useDraft<Value>(value: Value, onCommit: Commit<Value>) {
  const [shown, show] = useState(value);
  // The last value that was handed to onCommit or came in from outside. It is a ref because it has
  // to change at once: the blur that follows Enter may run before the next render and must already
  // see it.
  const sent = useRef(value);
  // Runs only when the value itself changes, so a parent that renders again with the same value
  // leaves a half-typed draft alone.
  useEffect(() => {
    sent.current = value;
    show(value);
  }, [value]);
  const commit = async (next: Value) => {
    // Shown before the comparison, so that text is tidied even when no edit follows: "12,0" typed
    // over "12" turns back into "12" and stops at the next line.
    show(next);
    if (next === sent.current) return;
    // Set before waiting, else a second commit of the same value during the edit would report it
    // twice.
    sent.current = next;
    if (await onCommit(next)) return;
    // Here `value` is the one from the render that started this commit. Resetting the ref as well
    // lets the same entry be tried again after a failure.
    sent.current = value;
    show(value);
  };
  // Goes back to what was last sent, which is newer than `value` while an edit is still running.
  const revert = () => show(sent.current);
  /** With nothing to take back, the key goes on to whatever else it ends. */
  const revertOnEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || shown === sent.current) return;
    event.stopPropagation();
    revert();
  };
  return { shown, show, commit, revert, revertOnEscape };
}

export function PropertySection({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="flex flex-col gap-2">
      <h4 className="text-caption font-bold">{title}</h4>
      {children}
    </section>
  );
}

export function PropertyRow({ label, children }: { label?: string; children: ReactNode }) {
  return (
    <div className="flex items-center gap-1.5">
      <span className="w-19 shrink-0 text-xs font-medium text-muted">{label}</span>
      {children}
    </div>
  );
}

interface CommittedInputProps {
  label: string;
  value: string;
  placeholder?: string;
  /** Without it an emptied field gets its text back. */
  mayBeEmpty?: boolean;
  onCommit: Commit<string>;
}

/** Reports its trimmed text on Enter and when it is left. */
export function CommittedInput({ label, value, placeholder, mayBeEmpty, onCommit }: CommittedInputProps) {
  const { shown, show, commit, revert, revertOnEscape } = useDraft(value, onCommit);
  const apply = () => {
    // Compares the untrimmed text. With the value "Plan", "Plan " goes to commit, which trims the
    // field and sends nothing, while blanks alone bring "Plan" back unless the field may be empty.
    if (shown !== value) void (shown.trim() || mayBeEmpty ? commit(shown.trim()) : revert());
  };
  return (
    <TextInput
      aria-label={label}
      placeholder={placeholder}
      spellCheck={false}
      styleClass="h-8!"
      value={shown}
      onChange={({ target }) => show(target.value)}
      onBlur={apply}
      onKeyDown={(event) => (event.key === 'Enter' ? apply() : revertOnEscape(event))}
    />
  );
}

interface UnitFieldProps {
  label: string;
  value: number;
  unit: string;
  step?: number;
  min?: number;
  /** The value is only a proposal, which Enter accepts. */
  isProposed?: boolean;
  onCommit: Commit<number>;
}

const STEP_KEYS: Record<string, number> = { ArrowUp: 1, ArrowDown: -1 };
/**
 * Rounds to two decimals and drops trailing zeros: 0.333 gives "0,33" and 12.50 gives "12,5".
 */
const withComma = (number: number) => String(Math.round(number * 100) / 100).replace('.', ',');
/**
 * Takes a comma or a point and ignores what follows the number, so "12,5 mm" gives 12.5. Empty
 * text gives NaN, which `apply` turns into a revert.
 */
const readNumber = (text: string) => Number.parseFloat(text.replace(',', '.'));

export function UnitField({ label, value, unit, step = 0.5, min = -Infinity, isProposed, onCommit }: UnitFieldProps) {
  // The draft is text, so that an unfinished "12," can stand in the field. Edits are therefore
  // told apart by their rounded text, not by the number.
  const { shown, show, commit, revert, revertOnEscape } = useDraft(withComma(value), (text) =>
    onCommit(readNumber(text)),
  );
  // The number goes through withComma before it is committed, so 7.456 reaches onCommit as 7.46.
  // NaN, infinity and anything below `min` restore the last sent text.
  const apply = (number: number) => (Number.isFinite(number) && number >= min ? commit(withComma(number)) : revert());
  const press = (event: KeyboardEvent) => {
    const steps = STEP_KEYS[event.key];
    if (steps) {
      // Otherwise the arrow would also move the caret to the start or end of the text.
      event.preventDefault();
      // Counts from the shown text, so quick presses add up while earlier edits still run. With a
      // step of 0.5, ArrowUp turns "12" into 12.5, and with Shift into 17.
      void apply(readNumber(shown) + steps * step * (event.shiftKey ? 10 : 1));
    } else if (event.key === 'Enter') {
      // An untouched proposal equals what useDraft holds as sent, so commit would drop it. Calling
      // onCommit directly is what makes accepting it an edit.
      void (isProposed && readNumber(shown) === value ? onCommit(value) : apply(readNumber(shown)));
    } else revertOnEscape(event);
  };
  return (
    <span title={label} className="relative min-w-0 flex-1">
      <TextInput
        aria-label={label}
        inputMode="decimal"
        styleClass="h-8! pl-2! tabular-nums"
        style={{ paddingRight: `${unit.length + 2}ch` }}
        value={shown}
        onChange={({ target }) => show(target.value)}
        onBlur={() => apply(readNumber(shown))}
        onKeyDown={press}
      />
      <span className="pointer-events-none absolute inset-y-0 right-2 flex items-center text-xs text-muted">
        {unit}
      </span>
    </span>
  );
}

/** Takes and gives points, and shows millimetres. */
export function LengthField({ value, onCommit, ...rest }: Omit<UnitFieldProps, 'unit'>) {
  // Rounded to tenths of a millimetre: 100 points are 35.28 mm and show as "35,3".
  const mm = Math.round(pointsToMm(value) * 10) / 10;
  // Only `value` and onCommit are converted. A `step` or `min` passes through in `rest` and so
  // counts in millimetres.
  return <UnitField {...rest} unit="mm" value={mm} onCommit={(typed) => onCommit(mmToPoints(typed))} />;
}

interface PositionRowProps {
  left: number;
  top: number;
  onCommit: Commit<{ left: number } | { top: number }>;
}

/**
 * Each field reports just its own side, so that the caller can leave the other one as it is.
 */
export function PositionRow({ left, top, onCommit }: PositionRowProps) {
  return (
    <PropertyRow label="Position">
      <LengthField label="Abstand von links" value={left} onCommit={(left) => onCommit({ left })} />
      <LengthField label="Abstand von oben" value={top} onCommit={(top) => onCommit({ top })} />
    </PropertyRow>
  );
}

interface ElementTextAreaProps {
  label: string;
  value: string;
  /** Reports every key. */
  live?: boolean;
  onChange: Commit<string>;
}

export function ElementTextArea({ label, value, live, onChange }: ElementTextAreaProps) {
  // Unlike CommittedInput, this neither trims nor refuses empty text. With `live` each key is
  // already sent, so leaving the area reports nothing more, and Escape finds nothing to take back.
  const { shown, show, commit, revertOnEscape } = useDraft(value, onChange);
  return (
    <TextArea
      aria-label={label}
      value={shown}
      onChange={({ target }) => (live ? commit : show)(target.value)}
      onBlur={() => commit(shown)}
      onKeyDown={(event) =>
        event.key === 'Enter' && (event.ctrlKey || event.metaKey) ? commit(shown) : revertOnEscape(event)
      }
    />
  );
}

export function ElementColorPicker({ value, onChange }: { value: string | null; onChange: Commit<string> }) {
  // No colour is held as an empty string and handed to the swatches as null again.
  const { shown, show, commit } = useDraft(value ?? '', onChange);
  // The system's picker reports every colour that the pointer passes; only its own "change" means the last one.
  const awaitLastColor = (element: HTMLDivElement) => {
    const take = ({ target }: Event) => {
      if (target instanceof HTMLInputElement && target.type === 'color') void commit(target.value);
    };
    // A native listener, because React's onChange for inputs also follows the "input" event. This
    // function is new on each render, so React removes the old listener and adds one that calls
    // the current commit.
    element.addEventListener('change', take);
    return () => element.removeEventListener('change', take);
  };
  return (
    <PropertyRow label="Farbe">
      <div ref={awaitLastColor} className="min-w-0 py-1 [zoom:0.68]">
        <ColorSwatches
          label="Farbe"
          customLabel="Eigene Farbe"
          colors={SWATCHES}
          value={shown || null}
          onChange={(color) => (ELEMENT_PALETTE.includes(color) ? commit(color) : show(color))}
        />
      </div>
    </PropertyRow>
  );
}
