/** Where the pages of a change are typed. */

import { TextField } from '../../../ui/controls/text-input.tsx';

interface PageRangeFieldProps {
  value: string;
  onChange: (text: string) => void;
  /** Pages of the document. */
  count: number;
}

export function PageRangeField({ value, onChange, count }: PageRangeFieldProps) {
  return (
    <TextField
      label="Seiten"
      placeholder={`Alle (1-${count})…`}
      hint="Leer lassen für alle Seiten, sonst etwa 1-3, 5, 8-"
      autoComplete="off"
      spellCheck={false}
      value={value}
      onChange={({ target }) => onChange(target.value)}
    />
  );
}
