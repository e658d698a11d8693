/** The buttons below the two forms that choose a signer. */

import { Button } from '../../ui/controls/button.tsx';
import { DialogActions } from '../../ui/controls/dialog.tsx';

interface FormActionsProps {
  /** Of the button that submits. */
  label: string;
  disabled: boolean;
  onCancel: () => void;
}

export function FormActions({ label, disabled, onCancel }: FormActionsProps) {
  return (
    <DialogActions>
      <Button variant="ghost" onClick={onCancel}>
        Abbrechen
      </Button>
      <Button type="submit" variant="primary" disabled={disabled}>
        {label}
      </Button>
    </DialogActions>
  );
}
