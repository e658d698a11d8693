/** A row of round colours to choose from. */

import type { ReactNode } from 'react';
import { classes } from '../ui/controls/classes.ts';

const SWATCH = 'size-7 rounded-full border border-line-strong';
export const RINGED = 'ring-2 ring-focus ring-offset-2 ring-offset-surface';
export const SWATCH_STYLE = SWATCH;

interface ColorSwatchesProps {
  label: string;
  colors: readonly { value: string; name: string }[];
  /** In any letter case. */
  value: string;
  onChange: (color: string) => void;
  /** Stands behind the colours. */
  children?: ReactNode;
}

export function ColorSwatches({ label, colors, value, onChange, children }: ColorSwatchesProps) {
  return (
    <div role="radiogroup" aria-label={label} className="flex flex-wrap items-center gap-2.5">
      {colors.map((color) => {
        const isChosen = color.value.toLowerCase() === value.toLowerCase();
        return (
          // biome-ignore lint/a11y/useSemanticElements: a native radio can't be filled with a colour
          <button
            key={color.value}
            type="button"
            role="radio"
            aria-checked={isChosen}
            aria-label={color.name}
            title={color.name}
            className={classes(SWATCH, isChosen && RINGED)}
            style={{ background: color.value }}
            onClick={() => onChange(color.value)}
          />
        );
      })}
      {children}
    </div>
  );
}
