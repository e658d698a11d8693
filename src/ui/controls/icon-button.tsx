/** A square button that shows only an icon; its name stands in the tooltip. */

import type { ComponentPropsWithRef } from 'react';
import { classes } from './classes.ts';
import { type Side, Tooltip } from './tooltip.tsx';

interface IconButtonProps extends Omit<ComponentPropsWithRef<'button'>, 'className'> {
  /** Accessible name and tooltip. */
  label: string;
  /** A key combination such as "Strg+Z", shown in the tooltip. */
  shortcut?: string;
  /** True or false makes the button a toggle. */
  active?: boolean;
  size?: 'sm' | 'md';
  tooltipSide?: Side;
  styleClass?: string;
}

const SIZES = { sm: 'size-8 [&_svg]:size-4.5', md: 'size-9 [&_svg]:size-5' };

export function IconButton({
  label,
  shortcut,
  active,
  size = 'md',
  tooltipSide,
  styleClass,
  ...rest
}: IconButtonProps) {
  return (
    <Tooltip label={label} shortcut={shortcut} side={tooltipSide}>
      <button
        type="button"
        aria-label={label}
        aria-pressed={active}
        {...rest}
        className={classes(
          'pv-icon-button inline-flex shrink-0 items-center justify-center rounded-field transition disabled:cursor-default disabled:text-faint [&_svg]:shrink-0',
          active ? 'bg-select text-select-ink' : 'enabled:hover:bg-hover',
          SIZES[size],
          styleClass,
        )}
      />
    </Tooltip>
  );
}
