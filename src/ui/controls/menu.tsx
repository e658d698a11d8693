/**
 * Dropdown menus. A context menu is a `Menu` opened by its owner (`open`, `modal`), with an invisible element of one
 * pixel at the pointer as its trigger.
 */

import { Menu as Primitive } from '@base-ui/react/menu';
import { Check } from 'lucide-react';
import type { ReactElement, ReactNode, RefObject } from 'react';
import { classes } from './classes.ts';
import { Shortcut } from './shortcut-badge.tsx';
import type { Side } from './tooltip.tsx';

interface MenuProps {
  children: ReactNode;
  /** Given by an owner who holds the open state. */
  open?: boolean;
  /**
   * Without `open` the menu keeps its own state, and this only reports the changes.
   */
  onOpenChange?: (open: boolean) => void;
  modal?: boolean;
}

/**
 * `modal` is off unless asked for, the reverse of the primitive's default, so the page can still
 * be scrolled and clicked while a menu is open.
 */
export function Menu({ children, open, onOpenChange, modal = false }: MenuProps) {
  return (
    <Primitive.Root open={open} onOpenChange={(next) => onOpenChange?.(next)} modal={modal}>
      {children}
    </Primitive.Root>
  );
}

/** Makes its one child open and close the menu. */
export function MenuTrigger({ children }: { children: ReactElement }) {
  // The primitive has to know whether a real `<button>` is rendered, since it adds the button role
  // and keys to anything else. A `<div>` gives false, a `<button>` true. A component counts as a
  // button because its output can't be seen from here, so one used as the trigger must render a
  // button and pass on the props and ref it gets.
  const isButton = typeof children.type !== 'string' || children.type === 'button';
  return <Primitive.Trigger nativeButton={isButton} render={children} />;
}

interface MenuContentProps {
  children: ReactNode;
  align?: 'start' | 'center' | 'end';
  side?: Side;
  /** What has the focus when the menu has closed; the trigger when absent. */
  finalFocus?: RefObject<HTMLElement | null>;
}

/**
 * Drawn in a portal, so no ancestor with hidden overflow can cut it off. The positioner supplies
 * `--available-height` and `--available-width`, which the popup's classes read: a long menu
 * scrolls inside itself instead of leaving the window.
 */
export function MenuContent({ children, align = 'start', side = 'bottom', finalFocus }: MenuContentProps) {
  return (
    <Primitive.Portal>
      <Primitive.Positioner align={align} side={side} sideOffset={6} collisionPadding={8} className="z-50 outline-none">
        <Primitive.Popup
          finalFocus={finalFocus}
          className="pv-menu pv-popup max-h-(--available-height) min-w-56 max-w-[min(26rem,var(--available-width))] overflow-y-auto overscroll-contain rounded-panel border border-line bg-surface p-1 text-ink shadow-pop outline-none"
        >
          {children}
        </Primitive.Popup>
      </Primitive.Positioner>
    </Primitive.Portal>
  );
}

/**
 * The highlight follows the primitive's `data-highlighted` and not `:hover`, so that pointer and
 * arrow keys mark a row in the same way. Icons are forced to 18px, the width that the check mark's
 * place has in the rows below.
 */
const ROW =
  'flex h-9 cursor-default select-none items-center gap-2.5 rounded-field px-2.5 text-label font-medium outline-none data-disabled:text-faint data-highlighted:bg-hover [&_svg]:size-[18px] [&_svg]:shrink-0';

/**
 * `min-w-0` lets a long text shrink and end in an ellipsis instead of pushing the shortcut out.
 * The `contents` span has no box of its own, so the shortcut is laid out as a direct part of the
 * row; with a coarse pointer it is hidden.
 */
function RowText({ children, shortcut }: { children: ReactNode; shortcut?: string }) {
  return (
    <>
      <span className="min-w-0 flex-1 truncate">{children}</span>
      {shortcut && (
        <span className="contents pointer-coarse:hidden">
          <Shortcut>{shortcut}</Shortcut>
        </span>
      )}
    </>
  );
}

interface MenuItemProps {
  icon?: ReactNode;
  children: ReactNode;
  shortcut?: string;
  onSelect?: () => void;
  disabled?: boolean;
  /** For what deletes something. */
  danger?: boolean;
}

/**
 * A disabled row doesn't get the danger colour, which would compete with the faint one that marks
 * it as disabled.
 */
export function MenuItem({ icon, children, shortcut, onSelect, disabled, danger }: MenuItemProps) {
  return (
    <Primitive.Item
      disabled={disabled}
      onClick={onSelect}
      className={classes(ROW, danger && !disabled && 'text-danger')}
    >
      {icon}
      <RowText shortcut={shortcut}>{children}</RowText>
    </Primitive.Item>
  );
}

interface MenuCheckboxItemProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  children: ReactNode;
  shortcut?: string;
}

/**
 * The primitive leaves the menu open after a checkbox row by default, hence `closeOnClick`. The
 * indicator exists only while checked; the span around it keeps its width, so the text doesn't
 * shift. The mark follows `checked`, so the caller has to store what `onChange` reports.
 */
export function MenuCheckboxItem({ checked, onChange, children, shortcut }: MenuCheckboxItemProps) {
  return (
    <Primitive.CheckboxItem checked={checked} onCheckedChange={(next) => onChange(next)} closeOnClick className={ROW}>
      <span className="size-[18px] shrink-0">
        <Primitive.CheckboxItemIndicator className="block">
          <Check strokeWidth={3} aria-hidden />
        </Primitive.CheckboxItemIndicator>
      </span>
      <RowText shortcut={shortcut}>{children}</RowText>
    </Primitive.CheckboxItem>
  );
}

interface MenuRadioItemsProps<Value> {
  value: Value;
  onChange: (value: Value) => void;
  options: readonly { value: Value; label: string; shortcut?: string }[];
}

/**
 * Each option's value is also its React key, so no two may be the same. When `value` matches none
 * of them, no row has a mark.
 */
export function MenuRadioItems<Value extends string | number>({
  value,
  onChange,
  options,
}: MenuRadioItemsProps<Value>) {
  return (
    <Primitive.RadioGroup value={value} onValueChange={(next) => onChange(next)}>
      {options.map((option) => (
        <Primitive.RadioItem key={option.value} value={option.value} closeOnClick className={ROW}>
          <span className="size-[18px] shrink-0">
            <Primitive.RadioItemIndicator className="block">
              <Check strokeWidth={3} aria-hidden />
            </Primitive.RadioItemIndicator>
          </span>
          <RowText shortcut={option.shortcut}>{option.label}</RowText>
        </Primitive.RadioItem>
      ))}
    </Primitive.RadioGroup>
  );
}

/**
 * Plain text and not an item, so the arrow keys pass over it.
 */
export function MenuLabel({ children }: { children: ReactNode }) {
  return <div className="px-2.5 pt-2 pb-1 text-caption font-semibold text-muted">{children}</div>;
}

export function MenuSeparator() {
  return <Primitive.Separator className="my-1 h-px bg-line" />;
}
