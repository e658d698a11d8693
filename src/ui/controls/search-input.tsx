/** The field that narrows a list down. */

import { Search } from 'lucide-react';
import { classes } from './classes.ts';
import { TextInput } from './text-input.tsx';

interface SearchInputProps {
  /** Accessible name. */
  label: string;
  /**
   * `:placeholder-shown` below hides the browser's clear button while the field is empty, and it
   * matches only an input that has a placeholder.
   */
  placeholder: string;
  value: string;
  onChange: (text: string) => void;
  styleClass?: string;
}

/**
 * `rest` carries only `value` and `placeholder`. `styleClass` goes to the wrapper, against which
 * the icon is positioned, not to the input.
 */
export function SearchInput({ label, onChange, styleClass, ...rest }: SearchInputProps) {
  return (
    <div className={classes('relative', styleClass)}>
      <Search
        aria-hidden
        className="pointer-events-none absolute top-1/2 left-2.5 size-4 -translate-y-1/2 text-faint"
      />
      <TextInput
        {...rest}
        type="search"
        aria-label={label}
        autoComplete="off"
        styleClass="pr-1 pl-8 placeholder:text-caption [&:placeholder-shown::-webkit-search-cancel-button]:hidden"
        onChange={({ target }) => onChange(target.value)}
      />
    </div>
  );
}
