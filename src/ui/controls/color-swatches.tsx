/** A row of round colours of which one is chosen. */

import { Check } from 'lucide-react';
import { classes } from './classes.ts';
import { RadioGroup } from './radio-group.tsx';

const SWATCH =
  'grid place-items-center size-7 forced-color-adjust-none rounded-full border border-line-strong ring-offset-2 ring-offset-surface transition';
const CHOSEN = 'ring-2 ring-ink';
const RAINBOW = 'conic-gradient(#f04438, #f79009, #fde047, #12b76a, #2e90fa, #7a5af8, #f04438)';

interface Swatch {
  /** "#rrggbb", or any key when `color` is given. */
  value: string;
  label: string;
  color?: string;
}

interface ColorSwatchesProps {
  /** Accessible name of the group. */
  label: string;
  colors: readonly Swatch[];
  /** In any letter case. */
  value: string | null | undefined;
  onChange: (value: string) => void;
  /** Adds a swatch of this name that opens the system's colour picker. */
  customLabel?: string;
  disabled?: boolean;
  /** Puts a check on the chosen one. Only for colours that white stands out on. */
  checked?: boolean;
}

export function ColorSwatches({ label, colors, value, onChange, customLabel, disabled, checked }: ColorSwatchesProps) {
  const chosen = colors.find((swatch) => swatch.value.toLowerCase() === value?.toLowerCase());
  const custom = chosen ? undefined : value;
  return (
    <div className={classes('flex flex-wrap items-center gap-2.5', disabled && 'opacity-50')}>
      <RadioGroup
        label={label}
        value={chosen?.value}
        onChange={onChange}
        options={colors}
        disabled={disabled}
        styleClass="flex flex-wrap gap-2.5"
        optionClass="rounded-full outline-offset-4"
        renderOption={(swatch, isChosen) => (
          <span
            title={swatch.label}
            className={classes(SWATCH, isChosen && CHOSEN)}
            style={{ background: swatch.color ?? swatch.value }}
          >
            {checked && isChosen && <Check aria-hidden className="size-4 text-white" strokeWidth={3} />}
          </span>
        )}
      />
      {customLabel && (
        <label
          title={customLabel}
          className={classes(SWATCH, 'outline-offset-4 outline-focus has-focus-visible:outline-2', custom && CHOSEN)}
          style={{ background: custom ?? RAINBOW }}
        >
          <input
            type="color"
            aria-label={customLabel}
            value={value ?? '#000000'}
            disabled={disabled}
            onChange={({ target }) => onChange(target.value)}
            className="size-full cursor-pointer opacity-0"
          />
        </label>
      )}
    </div>
  );
}
