/** The small form for a reply, or for changing a comment's text. */

import { useEffect, useRef, useState } from 'react';
import { closeAfterAsking, textLoss } from '../../../ui/close-after-asking.ts';
import { Button } from '../../../ui/controls/button.tsx';
import { submitOnControlEnter } from '../../../ui/controls/form-dialog.tsx';
import { TextArea } from '../../../ui/controls/text-area.tsx';

/**
 * The parent holds the text: each change goes out through onChange and comes back as the text
 * property.
 */
interface CommentTextFormProps {
  text: string;
  saveLabel: string;
  takesFocus: boolean;
  onChange: (text: string) => void;
  /** Gets the trimmed text, never an empty one. */
  onSave: (text: string) => void;
  onCancel: () => void;
}

export function CommentTextForm({ text, saveLabel, takesFocus, onChange, onSave, onCancel }: CommentTextFormProps) {
  const field = useRef<HTMLTextAreaElement>(null);
  // Keeps the text that the form began with, while the property changes with each key.
  const [opened] = useState(text);
  // Puts the cursor behind the last character, so that typing goes on at the end of a text that is
  // being changed.
  useEffect(() => {
    if (!takesFocus || !field.current) return;
    const { length } = field.current.value;
    field.current.focus();
    field.current.setSelectionRange(length, length);
  }, [takesFocus]);

  return (
    <form
      className="flex flex-col gap-2 px-2 pt-1 pb-2"
      onSubmit={(event) => {
        // Without this the browser would send the form and load the page anew.
        event.preventDefault();
        // Spaces alone are not saved, however the submit was started.
        if (text.trim()) onSave(text.trim());
      }}
      onKeyDown={(event) => {
        submitOnControlEnter(event);
        if (event.key !== 'Escape') return;
        // Keeps Escape from also reaching the handlers of the elements around the form.
        event.stopPropagation();
        // An unchanged text gives nothing to lose, so false is passed in place of a warning.
        void closeAfterAsking(text !== opened && textLoss(text), onCancel);
      }}
    >
      <TextArea ref={field} aria-label={saveLabel} value={text} onChange={({ target }) => onChange(target.value)} />
      <div className="flex flex-wrap justify-end gap-1">
        <Button size="sm" variant="ghost" onClick={onCancel}>
          Abbrechen
        </Button>
        <Button size="sm" variant="primary" type="submit" disabled={!text.trim()}>
          {saveLabel}
        </Button>
      </div>
    </form>
  );
}
