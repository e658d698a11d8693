/** A dialog that asks something and then acts: Enter in a one-line field confirms, and Strg+Enter anywhere. */

import { type KeyboardEvent, type ReactNode, type Ref, type SubmitEvent, useId, useRef } from 'react';
import { type Loss, textLoss, useLeaving } from '../close-after-asking.ts';
import { Button } from './button.tsx';
import { Dialog, DialogAside, type DialogProps } from './dialog.tsx';
import { ErrorLine } from './error-line.tsx';

interface FormDialogProps extends Pick<DialogProps, 'title' | 'description' | 'width' | 'children' | 'onDropFiles'> {
  /** Absent where there is nothing to confirm. */
  submitLabel?: string;
  submitIcon?: ReactNode;
  canSubmit?: boolean;
  /** For what destroys something: only its own button confirms, so that a stray Enter can't. */
  danger?: boolean;
  onSubmit: () => void;
  onClose: () => void;
  /** What "Abbrechen" does, where that isn't closing. */
  onCancel?: () => void;
  /** What is asked about before Escape or a press beside the dialog closes it. A longer text is, in any case. */
  loss?: Loss | false;
  /** Stands at the left end of the footer. */
  aside?: ReactNode;
  /** Stands between "Abbrechen" and the confirming button. */
  otherWay?: ReactNode;
  /** Stands above the buttons, where it can't be scrolled out of sight. */
  error?: ReactNode;
  /** Keeps the browser from holding back values that the owner takes or checks itself. */
  noValidate?: boolean;
  formRef?: Ref<HTMLFormElement>;
}

export function submitOnControlEnter(event: KeyboardEvent<HTMLFormElement>): void {
  if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return;
  event.preventDefault();
  event.stopPropagation();
  event.currentTarget.requestSubmit();
}

export function FormDialog(props: FormDialogProps) {
  const { title, description, width, submitLabel, danger, onSubmit, onClose, aside, children } = props;
  const canSubmit = !!submitLabel && props.canSubmit !== false;
  const formId = useId();
  /** By field. What a one-line field held before is no loss, and a word changed in it quickly typed again. */
  const written = useRef(new Map<EventTarget, string>());
  const submit = (event: SubmitEvent) => {
    event.preventDefault();
    // React hands it on to the form around, also from a dialog that lies over that one.
    event.stopPropagation();
    if (canSubmit && !danger) onSubmit();
  };
  const leave = useLeaving(() => props.loss || textLoss([...written.current.values()].join('')), onClose);
  const confirming =
    children && !danger
      ? ({ variant: 'primary', type: 'submit', form: formId } as const)
      : ({ variant: danger ? 'danger' : 'primary', onClick: () => onSubmit() } as const);
  const footer = (
    <>
      <ErrorLine styleClass="@max-3xl:mb-1 @max-3xl:w-full @3xl:flex-1">{props.error}</ErrorLine>
      {aside && <DialogAside>{aside}</DialogAside>}
      <Button variant="ghost" onClick={props.onCancel ?? onClose}>
        Abbrechen
      </Button>
      {props.otherWay}
      {submitLabel && (
        <Button {...confirming} icon={props.submitIcon} disabled={!canSubmit}>
          {submitLabel}
        </Button>
      )}
    </>
  );
  return (
    <Dialog
      open
      onOpenChange={leave}
      title={title}
      description={description}
      width={width}
      footer={footer}
      onDropFiles={props.onDropFiles}
    >
      {children && (
        <form
          id={formId}
          ref={props.formRef}
          noValidate={props.noValidate}
          autoComplete="off"
          className="flex flex-col gap-4"
          onFocus={({ target }: { target: EventTarget }) => {
            if (target instanceof HTMLInputElement && target.type === 'text' && !target.value) {
              written.current.set(target, '');
            }
          }}
          onInput={({ target }) => {
            if (target instanceof HTMLTextAreaElement || written.current.has(target)) {
              written.current.set(target, (target as HTMLInputElement).value);
            }
          }}
          onKeyDown={submitOnControlEnter}
          onSubmit={submit}
        >
          {children}
        </form>
      )}
    </Dialog>
  );
}
