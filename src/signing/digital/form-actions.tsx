/** The buttons below the two forms that choose a signer. */

import { Button } from '../../ui/controls/button.tsx';

interface FormActionsProps {
  /** Of the button that submits. */
  label: string;
  disabled: boolean;
  onCancel: () => void;
}

export function FormActions({ label, disabled, onCancel }: FormActionsProps) {
  return (
    <div className="flex flex-wrap justify-end gap-2 pt-1">
      <Button variant="ghost" onClick={onCancel}>
        Abbrechen
      </Button>
      <Button type="submit" variant="primary" disabled={disabled}>
        {label}
      </Button>
    </div>
  );
}
