/** Text of several lines, alone or as a labelled field. */

import { type ComponentPropsWithRef, useId } from 'react';
import { classes } from './classes.ts';
import { Field, type FieldProps } from './field.tsx';
import { FIELD_STYLE } from './field-style.ts';

interface TextAreaProps extends Omit<ComponentPropsWithRef<'textarea'>, 'className'> {
  styleClass?: string;
}

export function TextArea({ styleClass, rows = 3, ...rest }: TextAreaProps) {
  return <textarea {...rest} rows={rows} className={classes(FIELD_STYLE, 'block h-auto resize-y py-2', styleClass)} />;
}

/** `styleClass` goes to the whole field, every other property to the text area. */
export function TextAreaField(props: TextAreaProps & Pick<FieldProps, 'label' | 'hint' | 'error'>) {
  const ownId = useId();
  const { label, hint, error, styleClass, id = ownId, ...rest } = props;
  return (
    <Field label={label} controlId={id} hint={hint} error={error} styleClass={styleClass}>
      <TextArea {...rest} id={id} aria-invalid={error ? true : undefined} />
    </Field>
  );
}
