/** One of several options: a single tab stop, and the arrow keys choose. `GroupLabel` makes its name visible. */

import { Radio } from '@base-ui/react/radio';
import { RadioGroup as Group } from '@base-ui/react/radio-group';
import { type ReactNode, useId } from 'react';
import { classes } from './classes.ts';

/** The `optionClass` of options that are drawn as cards with a name and a line below it. */
export const CHOICE_CARD =
  'pv-tile flex min-w-0 flex-col gap-0.5 rounded-panel border border-line py-2 transition hover:bg-hover data-checked:border-select-ink data-checked:bg-select data-checked:text-select-ink';

export interface RadioOption<Value> {
  value: Value;
  label: string;
  hint?: ReactNode;
  disabled?: boolean;
}

interface RadioGroupProps<Option extends RadioOption<unknown>> {
  /** Accessible name of the group. */
  label: string;
  /** None is marked when it isn't among the options. */
  value: Option['value'] | null | undefined;
  onChange: (value: Option['value']) => void;
  /** A press on the option that is chosen already. */
  onRepeat?: () => void;
  options: readonly Option[];
  disabled?: boolean;
  /** Lays the options out; by default one below the other. */
  styleClass?: string;
  /** Draws an option as a tile or swatch in place of the dot with its label. */
  renderOption?: (option: Option, chosen: boolean) => ReactNode;
  /** Classes of the element around what `renderOption` draws; `data-checked:` styles the chosen one. */
  optionClass?: string;
}

function DotAndLabel({ option, hintId }: { option: RadioOption<unknown>; hintId: string }) {
  return (
    <>
      <span className="mt-[calc((1lh-18px)/2)] size-[18px] shrink-0 rounded-full border border-line-strong bg-surface outline-offset-2 outline-focus transition-colors group-focus-visible:outline-2 group-data-checked:border-[5.5px] group-data-checked:border-ink group-data-disabled:opacity-50" />
      <span className="min-w-0">
        <span className="font-medium">{option.label}</span>
        {option.hint && (
          <span id={hintId} className="block text-caption text-muted group-data-disabled:text-faint">
            {option.hint}
          </span>
        )}
      </span>
    </>
  );
}

export function RadioGroup<Option extends RadioOption<string | number | boolean>>(props: RadioGroupProps<Option>) {
  const { label, value, onChange, options, disabled, styleClass = 'flex flex-col', renderOption, optionClass } = props;
  const id = useId();
  return (
    <Group
      aria-label={label}
      value={value ?? null}
      onValueChange={(chosen) => onChange(chosen as Option['value'])}
      disabled={disabled}
      className={classes('relative', styleClass)}
    >
      {options.map((option, index) => (
        <Radio.Root
          key={String(option.value)}
          value={option.value}
          disabled={option.disabled}
          onClick={option.value === value ? props.onRepeat : undefined}
          aria-label={option.label}
          aria-describedby={option.hint && !renderOption ? `${id}${index}` : undefined}
          aria-description={renderOption && typeof option.hint === 'string' ? option.hint : undefined}
          className={classes(
            'group cursor-pointer data-disabled:cursor-default data-disabled:text-faint',
            renderOption ? optionClass : 'flex items-start gap-2.5 py-1 text-label outline-none',
          )}
        >
          {renderOption?.(option, option.value === value) ?? <DotAndLabel option={option} hintId={`${id}${index}`} />}
        </Radio.Root>
      ))}
    </Group>
  );
}
