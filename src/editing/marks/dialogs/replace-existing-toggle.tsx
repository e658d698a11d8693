/** Offers to replace the marks that pages already carry; shows nothing when there are none. */

import { Checkbox } from '../../../ui/controls/checkbox.tsx';
import { pluralCount } from '../../../ui/formats.ts';

interface ReplaceExistingToggleProps {
  /** Pages with such marks. */
  count: number;
  /** "ein Wasserzeichen" */
  what: string;
  /** What of it stays, as a sentence. */
  staying?: string;
  replace: boolean;
  onChange: (replace: boolean) => void;
}

export function ReplaceExistingToggle({ count, what, staying, replace, onChange }: ReplaceExistingToggleProps) {
  if (count === 0) return null;
  const present = `${pluralCount(count, 'Seite hat', 'Seiten haben')} schon ${what} von Parvela.`;
  const hint = staying ? `${present} ${staying}` : present;
  return (
    <Checkbox checked={replace} onChange={onChange} hint={hint}>
      Vorhandene ersetzen
    </Checkbox>
  );
}
