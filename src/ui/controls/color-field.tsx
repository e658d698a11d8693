/** Any colour, through the system's picker: alone or as a labelled field. */

import { type ComponentPropsWithRef, useId } from 'react';
import { Field } from './field.tsx';

interface ColorInputProps extends Omit<ComponentPropsWithRef<'input'>, 'className' | 'value' | 'onChange'> {
  /** "#rrggbb" */
  value: string;
  /** Called all the while the person drags in the picker. */
  onChange: (color: string) => void;
  /** Its size. */
  styleClass?: string;
}

export function ColorInput({ onChange, styleClass = 'h-10 w-16 p-1', ...rest }: ColorInputProps) {
  return (
    <input
      {...rest}
      type="color"
      onChange={({ target }) => onChange(target.value)}
      className={`shrink-0 rounded-field border border-line-strong bg-surface enabled:cursor-pointer disabled:opacity-50 ${styleClass}`}
    />
  );
}

export function ColorField({ label, styleClass, ...rest }: ColorInputProps & { label: string }) {
  const id = useId();
  return (
    <Field label={label} controlId={id} styleClass={styleClass}>
      <ColorInput {...rest} id={id} />
    </Field>
  );
}
