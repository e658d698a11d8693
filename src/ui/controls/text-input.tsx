/** The one-line text input, alone or as a labelled field. */

import { type ComponentPropsWithRef, type ReactNode, useId } from 'react';
import { classes } from './classes.ts';
import { Field } from './field.tsx';
import { FIELD_STYLE } from './field-style.ts';

interface TextInputProps extends Omit<ComponentPropsWithRef<'input'>, 'className'> {
  styleClass?: string;
}

export function TextInput({ styleClass, ...rest }: TextInputProps) {
  return <input type="text" {...rest} className={classes(FIELD_STYLE, styleClass)} />;
}

export interface TextFieldProps extends TextInputProps {
  label: ReactNode;
  hint?: ReactNode;
  error?: ReactNode;
}

/** `styleClass` goes to the whole field, every other property to the input. */
export function TextField({ label, hint, error, styleClass, id, ...rest }: TextFieldProps) {
  const ownId = useId();
  const controlId = id ?? ownId;
  return (
    <Field label={label} controlId={controlId} hint={hint} error={error} styleClass={styleClass}>
      <TextInput {...rest} id={controlId} aria-invalid={error ? true : undefined} />
    </Field>
  );
}
