/** The select box; its options are its children. */

import type { ComponentPropsWithRef } from 'react';
import { classes } from './classes.ts';
import { FIELD_STYLE } from './field-style.ts';

/**
 * `className` is left out because the one set after `...rest` would replace it; a caller's classes
 * come as `styleClass`.
 */
interface SelectProps extends Omit<ComponentPropsWithRef<'select'>, 'className'> {
  styleClass?: string;
}

export function Select({ styleClass, ...rest }: SelectProps) {
  return <select {...rest} className={classes('pv-select', FIELD_STYLE, 'pr-8', styleClass)} />;
}
