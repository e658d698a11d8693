/** The program's button. Cancel is `ghost`, the confirming action `primary`, always last in its row. */

import type { ComponentPropsWithRef, ReactNode } from 'react';
import { classes } from './classes.ts';

export type ButtonVariant = 'primary' | 'accent' | 'secondary' | 'ghost' | 'danger';
type ButtonSize = 'sm' | 'md';

/**
 * `className` is left out so that callers can't replace the button's look; `styleClass` adds to
 * it.
 */
interface ButtonProps extends Omit<ComponentPropsWithRef<'button'>, 'className'> {
  variant?: ButtonVariant;
  size?: ButtonSize;
  /** Stands before the text. */
  icon?: ReactNode;
  styleClass?: string;
}

/**
 * Hover styles hang on `enabled:`, so a disabled button doesn't answer the pointer. A new variant
 * needs an entry here to compile.
 */
const VARIANTS: Record<ButtonVariant, string> = {
  primary: 'pv-main bg-ink text-surface enabled:hover:bg-ink/88 disabled:bg-ink/40',
  accent: 'pv-main bg-accent text-on-accent enabled:hover:bg-accent-ink disabled:opacity-50',
  secondary:
    'border border-line-strong bg-surface text-ink enabled:hover:border-faint enabled:hover:bg-hover disabled:text-faint',
  ghost: 'text-ink enabled:hover:bg-hover disabled:text-faint',
  danger: 'pv-main bg-danger text-on-accent enabled:hover:bg-danger/90 disabled:opacity-50',
};

/**
 * An icon gets its size from the button, whatever size it brings along.
 */
const SIZES: Record<ButtonSize, string> = {
  sm: 'h-8 gap-1.5 px-3 [&_svg]:size-4',
  md: 'h-10 gap-2 px-4 [&_svg]:size-4.5',
};

/**
 * `type` stands before the passed props: inside a form a button doesn't submit unless the caller
 * asks for "submit". `className` stands after them and can't be overridden.
 */
export function Button({ variant = 'secondary', size = 'md', icon, styleClass, children, ...rest }: ButtonProps) {
  return (
    <button
      type="button"
      {...rest}
      className={classes(
        'pv-button inline-flex shrink-0 select-none items-center justify-center rounded-full text-label font-semibold whitespace-nowrap transition enabled:active:translate-y-px disabled:cursor-default [&_svg]:shrink-0',
        VARIANTS[variant],
        SIZES[size],
        styleClass,
      )}
    >
      {icon}
      {children}
    </button>
  );
}
