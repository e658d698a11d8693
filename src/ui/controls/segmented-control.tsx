/** A few options side by side, of which one is chosen. */

import type { KeyboardEvent } from 'react';
import { classes } from './classes.ts';

interface SegmentedOption<Value> {
  value: Value;
  label: string;
}

export interface SegmentedControlProps<Value> {
  value: Value;
  /** Also called for the option that is chosen already. */
  onChange: (value: Value) => void;
  options: readonly SegmentedOption<Value>[];
  /** Accessible name of the group. */
  label?: string;
}

const ARROW_STEPS: Record<string, number> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 };

function chooseByArrow(event: KeyboardEvent<HTMLElement>): void {
  const step = ARROW_STEPS[event.key];
  if (!step) return;
  event.preventDefault();
  event.stopPropagation();
  const buttons = [...event.currentTarget.querySelectorAll('button')];
  const next = buttons.at((buttons.indexOf(event.target as HTMLButtonElement) + step) % buttons.length);
  next?.focus();
  next?.click();
}

export function SegmentedControl<Value extends string | number>({
  value,
  onChange,
  options,
  label,
}: SegmentedControlProps<Value>) {
  return (
    <div
      role="radiogroup"
      aria-label={label}
      onKeyDown={chooseByArrow}
      className="flex w-fit max-w-full flex-wrap gap-0.5 rounded-[11px] border border-line bg-track p-0.5 in-[.pv-tool-panel]:w-full"
    >
      {options.map((option) => (
        // biome-ignore lint/a11y/useSemanticElements: a press on the chosen option counts too, which a native radio swallows
        <button
          key={option.value}
          type="button"
          role="radio"
          aria-checked={option.value === value}
          onClick={() => onChange(option.value)}
          className={classes(
            'min-h-8 flex-auto rounded-field px-3 text-label font-semibold transition',
            option.value === value ? 'bg-surface text-ink shadow-chip' : 'text-muted hover:text-ink',
          )}
        >
          {option.label}
        </button>
      ))}
    </div>
  );
}
