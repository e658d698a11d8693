/** The parts that every section of the settings is made of. */

import { type ReactNode, useId } from 'react';
import { classes } from '../../ui/controls/classes.ts';

interface SettingsSectionProps {
  id: string;
  title: string;
  children: ReactNode;
}

export function SettingsSection({ id, title, children }: SettingsSectionProps) {
  const titleId = `settings-${id}-title`;
  return (
    <section id={`settings-${id}`} aria-labelledby={titleId}>
      <h3 id={titleId} className="pb-2 text-h2">
        {title}
      </h3>
      <div className="flex flex-col divide-y divide-line">{children}</div>
    </section>
  );
}

interface SettingRowProps {
  label: string;
  hint?: string;
  /** The id of the control the label names; absent where the control names itself. */
  controlId?: string;
  /** The control. */
  children: ReactNode;
}

export function SettingRow({ label, hint, controlId, children }: SettingRowProps) {
  return (
    <div className="flex items-center justify-between gap-x-8 gap-y-2.5 py-4 max-sm:flex-col max-sm:items-start">
      <div className="min-w-0 flex-1">
        {controlId ? (
          <label htmlFor={controlId} className="text-label font-semibold">
            {label}
          </label>
        ) : (
          <p className="text-label font-semibold">{label}</p>
        )}
        {hint && <p className="mt-0.5 max-w-md text-caption text-pretty text-muted">{hint}</p>}
      </div>
      <div className="flex max-w-full shrink-0 flex-wrap items-center gap-2 sm:max-w-[60%] sm:justify-end">
        {children}
      </div>
    </div>
  );
}

interface SliderRowProps {
  label: string;
  value: number;
  min: number;
  max: number;
  step: number;
  onChange: (value: number) => void;
  /** The value as people read it. */
  text: string;
  icon?: ReactNode;
}

export function SliderRow({ label, value, min, max, step, onChange, text, icon }: SliderRowProps) {
  const id = useId();
  return (
    <SettingRow label={label} controlId={id}>
      {icon}
      <input
        id={id}
        type="range"
        className="h-6 w-44 accent-ink"
        min={min}
        max={max}
        step={step}
        value={value}
        aria-valuetext={text}
        onChange={(event) => onChange(event.target.valueAsNumber)}
      />
      <output htmlFor={id} className="w-14 text-right text-label font-semibold tabular-nums">
        {text}
      </output>
    </SettingRow>
  );
}

interface SwatchesProps {
  /** Accessible name of the group. */
  label: string;
  /** The value of the chosen one; none is marked when it isn't among the options. */
  value: string;
  options: readonly { value: string; label: string; color: string }[];
  onChange: (value: string) => void;
}

/** Round colours of which one is chosen. */
export function Swatches({ label, value, options, onChange }: SwatchesProps) {
  const name = useId();
  return (
    <div role="radiogroup" aria-label={label} className="flex flex-wrap gap-2.5">
      {options.map((option) => {
        const chosen = option.value === value;
        return (
          <label
            key={option.value}
            title={option.label}
            style={{ backgroundColor: option.color }}
            className={classes(
              'relative grid size-8 cursor-pointer place-items-center rounded-full ring-offset-2 ring-offset-surface transition has-focus-visible:outline-2 has-focus-visible:outline-offset-4 has-focus-visible:outline-focus',
              chosen ? 'ring-2 ring-ink' : 'ring-1 ring-line hover:ring-line-strong',
            )}
          >
            <input
              type="radio"
              name={name}
              aria-label={option.label}
              checked={chosen}
              onChange={() => onChange(option.value)}
              className="absolute inset-0 cursor-pointer opacity-0"
            />
            {chosen && <CheckMark />}
          </label>
        );
      })}
    </div>
  );
}

function CheckMark() {
  return (
    <svg viewBox="0 0 16 16" className="size-4" fill="none" stroke="var(--color-white)" strokeWidth="2.5" aria-hidden>
      <path d="M3.5 8.5l3 3 6-7" strokeLinecap="round" strokeLinejoin="round" />
    </svg>
  );
}
