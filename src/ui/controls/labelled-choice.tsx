/** One choice under its visible label: a few options side by side, or many in a select box. */

import { type ReactNode, useId } from 'react';
import { Field, GroupLabel } from './field.tsx';
import { SegmentedControl, type SegmentedControlProps } from './segmented-control.tsx';
import { Select } from './select.tsx';

type ChoiceProps<Value> = SegmentedControlProps<Value> & { label: string };

/**
 * The label goes to both: `GroupLabel` shows it but hides it from screen readers, and the control
 * receives it among its props.
 */
export function LabelledChoice<Value extends string | number>(props: ChoiceProps<Value>) {
  return (
    <GroupLabel label={props.label}>
      <SegmentedControl {...props} />
    </GroupLabel>
  );
}

type SelectFieldProps<Value> = ChoiceProps<Value> & { hint?: ReactNode; disabled?: boolean; styleClass?: string };

/**
 * A select's own value is a string, so the choice is looked up by position and a number stays one:
 * with options 10 and 20, picking the second gives index 1 and reports 20, not "20". This needs
 * one `option` per entry, in the same order.
 */
export function SelectField<Value extends string | number>(props: SelectFieldProps<Value>) {
  const { value, onChange, options, disabled, ...field } = props;
  const id = useId();
  return (
    <Field {...field} controlId={id}>
      <Select
        id={id}
        value={value}
        disabled={disabled}
        onChange={({ target }) => onChange(options[target.selectedIndex].value)}
      >
        {options.map((option) => (
          <option key={option.value} value={option.value}>
            {option.label}
          </option>
        ))}
      </Select>
    </Field>
  );
}
