/** The modal dialog. It never closes itself: the owner stops showing it when `onOpenChange` reports false. */

import { Dialog as Primitive } from '@base-ui/react/dialog';
import { X } from 'lucide-react';
import { type DragEvent, type ReactNode, useEffect, useRef } from 'react';
import { isTouchScreen } from '../taps.ts';
import { classes } from './classes.ts';
import { ScrollArea } from './scroll-area.tsx';

const WIDTHS = { sm: 'max-w-[400px]', md: 'max-w-[520px]', lg: 'max-w-[720px]', xl: 'max-w-[1040px]' };

/** Three buttons don't fit a phone's row; they then fill their two. */
const FOOTER =
  '@container flex flex-wrap items-center justify-end gap-2 border-t border-line px-6 py-4 max-sm:has-[>button:nth-of-type(3)]:*:grow';

const FIELDS = 'input:enabled, select:enabled, textarea:enabled';

/** The popups of all open dialogs, the topmost last. */
const openDialogs: unknown[] = [];

export interface DialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** Heading and accessible name. */
  title: string;
  /** Stands before the heading. */
  icon?: ReactNode;
  description?: ReactNode;
  children?: ReactNode;
  /** The row of buttons, the confirming one last. */
  footer?: ReactNode;
  width?: keyof typeof WIDTHS;
  /** Takes the files dropped anywhere on the window; without it they open behind the dialog. */
  onDropFiles?: (files: File[]) => void;
}

/** The window leaves alone what is dropped on elements with this mark. */
const dropTarget = (take: DialogProps['onDropFiles']) =>
  take && {
    'data-own-drop': true,
    onDrop: (event: DragEvent) => {
      const files = [...event.dataTransfer.files];
      if (files.length === 0) return;
      event.preventDefault();
      take(files);
    },
  };

export function Dialog(props: DialogProps) {
  const { open, onOpenChange, title, icon, description, children, footer, width = 'md', onDropFiles } = props;
  const popup = useRef<HTMLDivElement>(null);
  const body = useRef<HTMLDivElement>(null);
  // No field needs `autoFocus`, which would keep the focus from coming back to the opener.
  // The first field to fill in, except where that would call up the keyboard over the dialog. Without one no button has
  // the focus, so that a stray Enter answers nothing.
  const firstFocus = () => {
    const field = isTouchScreen() ? null : body.current?.querySelector<HTMLElement>(FIELDS);
    return field ?? popup.current;
  };

  // Escape reaches every open dialog, and only the topmost may follow it.
  useEffect(() => {
    if (!open) return;
    openDialogs.push(popup);
    // Later, because the dialog below may hear of the same key press after this one has gone.
    return () => void setTimeout(() => openDialogs.splice(openDialogs.indexOf(popup), 1));
  }, [open]);

  const changeOpen = (next: boolean) => {
    if (openDialogs.at(-1) === popup) onOpenChange(next);
  };

  return (
    <Primitive.Root open={open} onOpenChange={changeOpen}>
      <Primitive.Portal>
        <Primitive.Backdrop {...dropTarget(onDropFiles)} className="pv-backdrop fixed inset-0 z-50 bg-backdrop" />
        <Primitive.Popup
          data-modal
          {...dropTarget(onDropFiles)}
          ref={popup}
          initialFocus={firstFocus}
          className={classes(
            'pv-dialog fixed inset-0 z-50 m-auto flex h-fit max-h-[min(var(--dialog-height,90dvh),860px)] w-[calc(100vw-32px)] flex-col rounded-dialog border border-line bg-surface wrap-break-word text-ink shadow-pop outline-none data-nested-dialog-open:brightness-70',
            WIDTHS[width],
          )}
        >
          <header className="relative px-6 pt-5 pb-4">
            <Primitive.Title className="flex items-center gap-2.5 py-0.5 pr-8 text-h2 [&_svg]:size-5 [&_svg]:shrink-0">
              {icon}
              <span className="min-w-0">{title}</span>
            </Primitive.Title>
            <Primitive.Description className={description ? 'mt-1 text-label text-muted' : 'sr-only'}>
              {description ?? title}
            </Primitive.Description>
            <Primitive.Close
              aria-label="Schließen"
              className="absolute top-5 right-4 inline-flex size-8 items-center justify-center rounded-field text-muted transition hover:bg-hover hover:text-ink"
            >
              <X className="size-4.5" aria-hidden />
            </Primitive.Close>
          </header>
          {children && (
            // Safari takes a basis in per cent for none in a box that is as high as what it holds.
            <ScrollArea ref={body} styleClass="basis-auto scroll-pb-20 px-6 pt-1 pb-6">
              {children}
            </ScrollArea>
          )}
          {footer && <footer className={FOOTER}>{footer}</footer>}
        </Primitive.Popup>
      </Primitive.Portal>
    </Primitive.Root>
  );
}

/** What stands at the left end of a footer, and in a row of its own on a phone. */
export function DialogAside({ children }: { children: ReactNode }) {
  return <div className="mr-auto min-w-0 max-sm:w-full [&>.pv-button]:-ml-3 [&>.pv-button]:px-3">{children}</div>;
}

/** The footer of a dialog whose body brings its own buttons. It comes last in the body. */
export function DialogActions({ children }: { children: ReactNode }) {
  return (
    <div className={classes(FOOTER, 'sticky -bottom-6 -mx-6 mt-2 -mb-6 rounded-b-dialog bg-surface')}>{children}</div>
  );
}
