/** The numbered steps of the action that is being edited, each with its options. */

import { ArrowDown, ArrowUp, X } from 'lucide-react';
import { firstPress } from '../../ui/controls/first-press.ts';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { TextInput } from '../../ui/controls/text-input.tsx';
import { stepKind } from '../action-steps.ts';
import type { StepConfig, StepOptions } from '../step-config.ts';

/** The key moves with its step, and so does the focus. */
export interface StepRow {
  /**
   * The id of the step can't serve as the key, since one kind of step may stand in the list twice,
   * for example two watermarks.
   */
  key: number;
  step: StepConfig;
}

/**
 * Lives outside the component, so keys go on counting across all lists made while the page is
 * loaded and none is given twice.
 */
let lastKey = 0;

/**
 * Takes one parameter only, so it can be handed straight to `map`, whose index is ignored.
 * Wrapping the same step again gives it a new key, and React then mounts its row afresh.
 */
export const stepRow = (step: StepConfig): StepRow => ({ key: ++lastKey, step });

const LEVELS = [
  { value: 'balanced', label: 'Ausgewogen' },
  { value: 'small', label: 'Möglichst klein' },
] as const;

/**
 * Every edit goes out as a new array through `onChange`, and `rows` is never changed in place.
 * Which inputs a step gets depends on its `defaults`: a `text` key brings the text field, a
 * `level` key the strength.
 */
export function StepList({ rows, onChange }: { rows: readonly StepRow[]; onChange: (rows: StepRow[]) => void }) {
  // Both values are read from the untouched `rows`, so no temporary is needed: for `[A, B, C]`,
  // `swap(1, 0)` gives `[A, A, C]` and then `[B, A, C]`. The disabled arrows at both ends matter:
  // `swap(0, -1)` would write `undefined` into the first row, and moving the last one down would
  // throw a RangeError.
  const swap = (a: number, b: number) => onChange(rows.with(a, rows[b]).with(b, rows[a]));
  return (
    <ol className="flex flex-col gap-2 empty:hidden">
      {rows.map(({ key, step }, index) => {
        // An id that `stepKind` doesn't know would throw here. Rows made by the menu take theirs
        // from `ACTION_STEPS`, and those of an action pass through `knownSteps` first.
        const { label, describe, defaults } = stepKind(step.id)!;
        // Replaces just the options given and keeps the id, the others and the row's key, so the
        // text field isn't mounted anew at each keystroke.
        const set = (options: StepOptions) => onChange(rows.with(index, { key, step: { ...step, ...options } }));
        return (
          <li key={key} className="flex flex-col gap-1.5 rounded-panel border border-line px-3 pt-1.5 pb-2.5">
            <div className="-mr-1.5 flex items-center">
              <span className="mr-2 flex size-5 shrink-0 items-center justify-center rounded-full bg-track font-semibold text-caption">
                {index + 1}
              </span>
              <span className="min-w-0 flex-1 font-semibold text-label">{label}</span>
              <IconButton
                size="sm"
                label={`${label} nach oben`}
                disabled={index === 0}
                onClick={() => swap(index, index - 1)}
              >
                <ArrowUp aria-hidden />
              </IconButton>
              <IconButton
                size="sm"
                label={`${label} nach unten`}
                disabled={index === rows.length - 1}
                onClick={() => swap(index, index + 1)}
              >
                <ArrowDown aria-hidden />
              </IconButton>
              <IconButton
                size="sm"
                label={`${label} entfernen`}
                onClick={firstPress(() => onChange(rows.toSpliced(index, 1)))}
              >
                <X aria-hidden />
              </IconButton>
            </div>
            {'text' in defaults && (
              <TextInput
                aria-label={`Text für ${label}`}
                value={step.text ?? ''}
                onChange={({ target }) => set({ text: target.value })}
              />
            )}
            {'level' in defaults && (
              <SegmentedControl
                label="Stärke"
                options={LEVELS}
                value={step.level ?? 'balanced'}
                onChange={(level) => set({ level })}
              />
            )}
            <p className="break-words text-caption text-muted">{describe({ ...defaults, ...step })}</p>
          </li>
        );
      })}
    </ol>
  );
}
