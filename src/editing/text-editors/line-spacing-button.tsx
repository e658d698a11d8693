/** Shows the line spacing and goes on to the next step with each press. */

import { LINE_SPACING_STEPS } from '../rich-text/editor-tables.ts';
import { BarButton } from './format-toolbar.tsx';

const FACTOR = new Intl.NumberFormat('de', { maximumFractionDigits: 2 });

interface LineSpacingButtonProps {
  /** A factor of the text size. */
  value: number;
  onChange: (factor: number) => void;
}

export function LineSpacingButton({ value, onChange }: LineSpacingButtonProps) {
  const text = FACTOR.format(value);
  const next = LINE_SPACING_STEPS.find((step) => step > value + 0.01) ?? LINE_SPACING_STEPS[0];
  return (
    <BarButton
      label={`Zeilenabstand ${text}, ändern`}
      tooltip="Zeilenabstand"
      panel={false}
      onClick={() => onChange(next)}
    >
      ↕ {text}
    </BarButton>
  );
}
