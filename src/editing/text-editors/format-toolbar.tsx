/** The row of formatting controls for one editing box: a dark bar beside the text, or the wider form in a side panel. */

import {
  AlignCenter,
  AlignJustify,
  AlignLeft,
  AlignRight,
  Bold,
  Highlighter,
  Italic,
  List,
  type LucideIcon,
  Paintbrush,
  RemoveFormatting,
  Strikethrough,
  Subscript,
  Superscript,
  Underline,
} from 'lucide-react';
import { type ReactNode, useEffect, useId, useState } from 'react';
import type { FontFamily } from '../../pdf/fonts/standard-fonts.ts';
import { classes } from '../../ui/controls/classes.ts';
import { ColorInput } from '../../ui/controls/color-field.tsx';
import { Tooltip } from '../../ui/controls/tooltip.tsx';
import type { BoxAlignment } from '../rich-text/editor-keys.ts';
import type { RichTextHandle, ToggleCommand, ToggleStates } from '../rich-text/editor-operations.ts';
import { FONT_SIZE_CHOICES, LARGEST_SIZE, SMALLEST_SIZE } from '../rich-text/editor-tables.ts';
import { type FormatToolbarProps, usePublishedToolbar } from './text-toolbar-store.ts';
import { isWindowKey } from './window-keys.ts';

/** In the panel the words stand beside wider fields. */
const SHORT_LABELS: Record<string, string> = { Schriftart: 'Schrift', 'Schriftgröße in pt': 'Größe in pt' };

const FAMILIES: { value: FontFamily; label: string }[] = [
  { value: 'sans', label: 'Serifenlos' },
  { value: 'serif', label: 'Serif' },
  { value: 'mono', label: 'Festbreite' },
];

const ALIGNMENTS: { value: BoxAlignment; label: string; icon: LucideIcon }[] = [
  { value: 'left', label: 'Linksbündig (Strg+L)', icon: AlignLeft },
  { value: 'center', label: 'Zentriert (Strg+E)', icon: AlignCenter },
  { value: 'right', label: 'Rechtsbündig (Strg+R)', icon: AlignRight },
  { value: 'justify', label: 'Blocksatz (Strg+J)', icon: AlignJustify },
];

const FIRST_MARKER_COLOR = '#ffe14d';

/** Milliseconds. */
const READING_PAUSE = 80;

/**
 * Stands in until the first reading of the editor.
 */
const NO_STATES: ToggleStates = { bold: false, italic: false, underline: false, strike: false };

/**
 * With a decimal comma: 10.5 becomes "10,5", and null an empty field. SizeField turns the comma
 * back when it applies a size.
 */
const sizeText = (size: number | null) => (size === null ? '' : String(size).replace('.', ','));

interface BarButtonProps {
  label: string;
  tooltip?: string;
  panel: boolean;
  pressed?: boolean;
  /** It closes the editor: in a row that a finger pushes along it stands first. */
  ends?: boolean;
  onClick: () => void;
  children: ReactNode;
}

/**
 * In the panel the accessible name loses a shortcut in brackets at its end: "Fett (Strg+B)"
 * becomes "Fett". The tooltip keeps it. Without `pressed` the button has no aria-pressed and is
 * not announced as a switch.
 */
export function BarButton({ label, tooltip = label, panel, pressed, ends, onClick, children }: BarButtonProps) {
  return (
    <Tooltip label={tooltip} side="top">
      <button
        type="button"
        aria-label={panel ? label.replace(/ \(.*\)$/, '') : label}
        aria-pressed={pressed}
        // The focus stays in the text.
        onMouseDown={(event) => event.preventDefault()}
        onClick={onClick}
        className={classes('pv-format-button', pressed && 'pv-pressed', ends && 'pv-bar-end')}
      >
        {children}
      </button>
    </Tooltip>
  );
}

/**
 * Shows the look at the selection and changes it. Reading goes from the editor's handle into local
 * state after a short pause; changes go through `act`, which chooses between the selected words
 * and the parent's callback for the whole text.
 */
export function FormatToolbar(props: FormatToolbarProps) {
  const { editor, color, align = 'left', onAlign, variant = 'bar' } = props;
  const panel = variant === 'panel';
  usePublishedToolbar(props, !panel);
  const [states, setStates] = useState(NO_STATES);
  // Null until a size has been read; the field is then empty.
  const [size, setSize] = useState<number | null>(null);
  const [family, setFamily] = useState<FontFamily | null>(null);
  const [marker, setMarker] = useState(FIRST_MARKER_COLOR);
  const sizesId = useId();

  // After every drawing too: a new look for the whole text reaches its box only then.
  useEffect(() => {
    const read = () => {
      const handle = editor.current;
      if (!handle) return;
      const now = handle.state();
      // Compared by value, because the effect runs after each drawing: setting an equal but new
      // object would draw again, start the timer again and never come to rest. Size and family are
      // plain values, for which React does this comparison itself.
      if (Object.entries(now).some(([key, on]) => states[key as keyof ToggleStates] !== on)) setStates(now);
      const look = handle.current();
      // While the focus is in this toolbar, it goes on showing the text it works on.
      if (look.size === null) return;
      setSize(look.size);
      setFamily(look.family);
    };
    // Asking lays out the whole window: once in a pause of typing, not for each letter.
    let timer = setTimeout(read, READING_PAUSE);
    // Each further change of the selection pushes the reading back, so it runs once, 80 ms after
    // the last one.
    const readSoon = () => {
      clearTimeout(timer);
      timer = setTimeout(read, READING_PAUSE);
    };
    document.addEventListener('selectionchange', readSoon);
    // Runs before each new pass of the effect as well, so there is never more than one timer or
    // listener, and `read` compares with the latest states.
    return () => {
      clearTimeout(timer);
      document.removeEventListener('selectionchange', readSoon);
    };
  });

  /** A callback changes the whole text, so it counts only while nothing is selected. */
  const act = (operation: (handle: RichTextHandle) => void, whole?: () => void) => {
    // With a selection, or for controls that have no `whole`, the operation goes to the editor.
    // Only a mere caret together with a callback changes the whole text. Without an editor nothing
    // happens.
    const handle = editor.current;
    if (!handle) return;
    if (whole && !handle.hasSelection()) whole();
    else operation(handle);
    // A new look need not move the selection, so the browser may stay silent. This event makes the
    // toolbar read the states again.
    document.dispatchEvent(new Event('selectionchange'));
  };
  // Makes an operation for `act` out of a command's name.
  const toggle = (command: ToggleCommand) => (handle: RichTextHandle) => handle.format(command);
  const name = (label: string) => (panel ? (SHORT_LABELS[label] ?? label) : label);
  // Ties a BarButton to `act`. Leave `whole` out where the parent cannot change the whole text;
  // the operation then runs with a mere caret too.
  const button = (
    label: string,
    icon: ReactNode,
    operation: (handle: RichTextHandle) => void,
    { pressed, whole, tooltip }: { pressed?: boolean; whole?: () => void; tooltip?: string } = {},
  ) => (
    <BarButton label={label} tooltip={tooltip} panel={panel} pressed={pressed} onClick={() => act(operation, whole)}>
      {icon}
    </BarButton>
  );

  return (
    <div className={panel ? 'pv-format' : 'contents'}>
      <select
        aria-label={name('Schriftart')}
        value={family ?? ''}
        onChange={({ target }) => {
          // Shown at once, without waiting for the next reading.
          const chosen = target.value as FontFamily;
          setFamily(chosen);
          // The wrapper exists only if the parent gave a callback. A function that was always
          // there would make `act` call it with nothing selected, and the choice would be lost
          // where onFamily is missing.
          act((handle) => handle.family(chosen), props.onFamily && (() => props.onFamily?.(chosen)));
          // The list took the focus when it was opened; typing should go on in the text.
          editor.current?.focus();
        }}
      >
        <option value="" disabled hidden>
          Schriftart
        </option>
        {FAMILIES.map(({ value, label }) => (
          <option key={value} value={value}>
            {label}
          </option>
        ))}
      </select>
      <SizeField label={name('Schriftgröße in pt')} size={size} listId={sizesId} editor={editor} />
      <datalist id={sizesId}>
        {FONT_SIZE_CHOICES.map((choice) => (
          <option key={choice} value={sizeText(choice)} />
        ))}
      </datalist>
      {button('Fett (Strg+B)', <Bold />, toggle('bold'), { pressed: states.bold, whole: props.onBold })}
      {button('Kursiv (Strg+I)', <Italic />, toggle('italic'), { pressed: states.italic, whole: props.onItalic })}
      {button('Unterstrichen (Strg+U)', <Underline />, toggle('underline'), { pressed: states.underline })}
      {button('Durchgestrichen', <Strikethrough />, toggle('strikeThrough'), { pressed: states.strike })}
      {button('Kleiner', 'A−', (handle) => handle.resize(-1), { whole: props.onSize && (() => props.onSize?.(-1)) })}
      {button('Größer', 'A+', (handle) => handle.resize(1), { whole: props.onSize && (() => props.onSize?.(1)) })}
      <Divider />
      {button('Textmarker', <Highlighter style={{ color: marker }} />, (handle) => handle.highlight(marker), {
        tooltip: 'Textmarker (entfernen: Formatierung entfernen)',
      })}
      <ColorButton
        label="Farbe des Textmarkers"
        value={marker}
        onChange={(chosen) => {
          // The colour is kept for the next use of the marker button and also applied to the
          // selection right away.
          setMarker(chosen);
          act((handle) => handle.highlight(chosen));
        }}
      />
      {button('Hochgestellt (Strg+Umschalt+Plus)', <Superscript />, (handle) => handle.script('super'))}
      {button('Tiefgestellt (Strg+#)', <Subscript />, (handle) => handle.script('sub'))}
      {button('Aufzählung (Strg+Umschalt+L)', <List />, (handle) => handle.list())}
      {onAlign && (
        <>
          <Divider />
          {ALIGNMENTS.map(({ value, label, icon: Icon }) => (
            <BarButton key={value} label={label} panel={panel} pressed={align === value} onClick={() => onAlign(value)}>
              <Icon />
            </BarButton>
          ))}
        </>
      )}
      <Divider />
      <FormatPainter editor={editor} panel={panel} />
      {button('Formatierung entfernen (Strg+Leertaste)', <RemoveFormatting />, (handle) => handle.clear())}
      <ColorButton
        label="Farbe"
        value={color}
        onChange={(chosen) => act((handle) => handle.color(chosen), props.onColor && (() => props.onColor?.(chosen)))}
      />
    </div>
  );
}

function Divider() {
  return <span aria-hidden className="pv-format-divider" />;
}

interface SizeFieldProps extends Pick<FormatToolbarProps, 'editor'> {
  label: string;
  size: number | null;
  listId: string;
}

/**
 * Shows the size of the selection until something is typed, then the typed text. Typing changes
 * nothing in the document yet; leaving the field applies it, and Enter works by leaving it.
 */
function SizeField({ label, size, listId, editor }: SizeFieldProps) {
  /** What is being typed; null shows the size of the selected text. */
  const [typed, setTyped] = useState<string | null>(null);
  const apply = () => {
    // "10,5" becomes 10.5. An empty field, or one that holds no number, gives NaN, which fails the
    // range check below, so the text keeps its size.
    const points = Number(typed?.trim().replace(',', '.') || Number.NaN);
    // A size outside the limits, or the one already shown, is dropped without a message.
    if (points >= SMALLEST_SIZE && points <= LARGEST_SIZE && points !== size) editor.current?.setSize(points);
    // In either case the field goes back to showing the size it is given.
    setTyped(null);
  };
  return (
    <Tooltip label="Schriftgröße in pt" side="top">
      <input
        type="text"
        inputMode="decimal"
        aria-label={label}
        list={listId}
        value={typed ?? sizeText(size)}
        onChange={({ target }) => setTyped(target.value)}
        onFocus={({ target }) => target.select()}
        onBlur={() => {
          // Passing through the field without typing must not set a size.
          if (typed !== null) apply();
        }}
        onKeyDown={(event) => {
          // Window keys apply what was typed and then travel on to the handlers further up. All
          // others stop here, so digits typed in the field do not reach the frame's key handler.
          const isForWindow = isWindowKey(event);
          // Leaving applies it. Done here as well, the second time would find no words selected and change the whole text.
          if (typed !== null && (isForWindow || event.key === 'Enter')) event.currentTarget.blur();
          if (isForWindow) return;
          event.stopPropagation();
          if (event.key !== 'Enter') return;
          // The focus moves into the text during this very key press; without this, Enter could
          // still act there and break the line.
          event.preventDefault();
          editor.current?.focus();
        }}
      />
    </Tooltip>
  );
}

interface ColorButtonProps {
  label: string;
  value: string;
  onChange: (hex: string) => void;
}

/**
 * Keeps no colour of its own: the field shows what the parent passes, so the parent has to take
 * over the chosen value.
 */
function ColorButton({ label, value, onChange }: ColorButtonProps) {
  return (
    <Tooltip label={label} side="top">
      <ColorInput aria-label={label} value={value} onChange={onChange} styleClass="border-0! bg-transparent!" />
    </Tooltip>
  );
}

/** Armed by a click, it gives the look of the selected words to the words that are selected next. */
function FormatPainter({ editor, panel }: Pick<FormatToolbarProps, 'editor'> & { panel: boolean }) {
  const [armed, setArmed] = useState(false);
  // Listens for the end of a selection only while armed.
  useEffect(() => {
    if (!armed) return;
    const paste = () => {
      // The selection is complete only after the release.
      setTimeout(() => {
        // Stays armed until pasteFormat reports success, so a release that yields nothing to
        // format does not use up the copied look.
        if (editor.current?.pasteFormat()) setArmed(false);
      });
    };
    // The click that armed the painter ends first.
    const start = setTimeout(() => document.addEventListener('mouseup', paste));
    // Disarming before the timer has run keeps the listener from being added at all; removing one
    // that was never added does no harm.
    return () => {
      clearTimeout(start);
      document.removeEventListener('mouseup', paste);
    };
  }, [armed, editor]);
  return (
    <BarButton
      label="Format übertragen (Strg+Umschalt+C, dann V)"
      tooltip="Format übertragen: Wörter markieren, klicken, dann die Wörter markieren, die so aussehen sollen"
      panel={panel}
      pressed={armed}
      onClick={() => {
        // The look is copied only when arming. The button leaves the focus in the text, so the
        // selected words are still there to copy from.
        if (!armed) editor.current?.copyFormat();
        setArmed(!armed);
      }}
    >
      <Paintbrush />
    </BarButton>
  );
}
