/** The bar above a document's main view. Every control acts through another module and shows only the field it needs. */

import { BookOpen, ChevronDown, Download, EllipsisVertical, LayoutGrid, Save, SaveAll, Share2 } from 'lucide-react';
import { type MouseEvent, type ReactNode, useEffect, useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import {
  Menu,
  MenuCheckboxItem,
  MenuContent,
  MenuItem,
  MenuLabel,
  MenuRadioItems,
  MenuSeparator,
  MenuTrigger,
} from '../../ui/controls/menu.tsx';
import { ProgressBar } from '../../ui/controls/progress-bar.tsx';
import { PERCENT_FORMAT } from '../../ui/formats.ts';
import { latePart } from '../../ui/late-view.tsx';
import { documentStore, type OpenDocument, toggleToolList } from '../../workspace/documents/document-store.ts';
import { downloadDocument, saveDocument } from '../../workspace/files/saving/save-document.ts';
import { settleDrafts } from '../../workspace/files/saving/settle-drafts.ts';
import { contributed } from '../../workspace/tools/contributed.ts';
import type { ScrollModeName, SpreadModeName } from '../engine-codes.ts';
import { setScrollMode, setSpreadMode, setZoom } from '../view-commands.ts';
import { viewStateOf } from '../view-store.ts';
import { PageNumberInput } from './page-number-input.tsx';
import { COMMANDS, type ToolbarCommand } from './toolbar-commands.ts';
import { ZOOM_MENU_ENTRIES, ZOOM_MENU_PRESETS } from './zoom-menu.ts';

/** As the bar gets narrower, its controls give way in this order; all of them are in the menu "Weitere Befehle". */
const GIVES_WAY = {
  first: '@max-[50rem]:hidden',
  second: '@max-[45rem]:hidden',
  third: '@max-[41rem]:hidden',
  fourth: '@max-[36rem]:hidden',
  fifth: '@max-[31rem]:hidden',
  last: '@max-[27rem]:hidden',
};

/**
 * A value goes as it is to `setScrollMode`, which finds the engine's code by it and stores the
 * same name as the view's `scroll`. That stored name is what marks the entry as chosen, so both
 * sides have to use the same words.
 */
const SCROLL_OPTIONS: { value: ScrollModeName; label: string }[] = [
  { value: 'vertical', label: 'Fortlaufend' },
  { value: 'page', label: 'Einzelseite' },
  { value: 'horizontal', label: 'Waagerecht' },
  { value: 'wrapped', label: 'Raster' },
];

const SPREAD_OPTIONS: { value: SpreadModeName; label: string }[] = [
  { value: 'none', label: 'Keine' },
  { value: 'even', label: 'Mit Deckblatt' },
  { value: 'odd', label: 'Ohne Deckblatt' },
];

/**
 * Goes by two widths: that of the window and that of the bar itself, which can be narrow in a wide
 * window.
 */
export function ToolbarDivider() {
  return <span aria-hidden className="mx-1 h-5 w-px shrink-0 bg-line max-md:hidden @max-4xl:hidden" />;
}

interface CommandButtonProps {
  command: ToolbarCommand;
  viewId: string;
  disabled?: boolean;
  onMouseDown?: (event: MouseEvent) => void;
  styleClass?: string;
}

/**
 * What is left in `button` goes on to the icon button, with `onClick` after it, so that the
 * command always runs. The command's own `isDisabled` is not asked here: whoever needs it passes
 * the result as `disabled`, as `UndoButtons` does.
 */
function CommandButton({ command: { label, shortcut, Icon, run }, viewId, ...button }: CommandButtonProps) {
  return (
    <IconButton label={label} shortcut={shortcut} {...button} onClick={() => run(viewId)}>
      <Icon aria-hidden />
    </IconButton>
  );
}

/** The arrows that turn a view's pages. */
export function PageTurnButtons({ viewId, styleClass }: { viewId: string; styleClass?: string }) {
  // Both selectors give a yes or no instead of the page number: going from page 3 to 4 of 12
  // leaves both false. In a document of one page both are true, and neither arrow can be pressed.
  const first = viewStateOf(viewId, (view) => view.page <= 1);
  const last = viewStateOf(viewId, (view) => view.page >= view.pages);
  return (
    <>
      <CommandButton command={COMMANDS.previousPage} viewId={viewId} disabled={first} styleClass={styleClass} />
      <CommandButton command={COMMANDS.nextPage} viewId={viewId} disabled={last} styleClass={styleClass} />
    </>
  );
}

/** Closes when another document comes, and is made anew only if it was open then. */
function DocumentMenu({ documentId, children }: { documentId: string; children: ReactNode }) {
  // The id of the document for which the menu was opened, null while it is closed. Comparing it
  // with the current id shows that the document has changed under an open menu.
  const [openFor, setOpenFor] = useState<string | null>(null);
  const [closed, setClosed] = useState(0);
  // State is set while rendering, so React renders again before the children see the new document
  // with the old menu. It can't loop, since `openFor` is null the second time. Opened for A and
  // then given B, `closed` goes from 0 to 1, and the new key below replaces the menu by a closed
  // one. A menu that was closed keeps its key and its elements.
  if (openFor && openFor !== documentId) {
    setOpenFor(null);
    setClosed(closed + 1);
  }
  return (
    <Menu key={closed} onOpenChange={(open) => setOpenFor(open ? documentId : null)}>
      {children}
    </Menu>
  );
}

/**
 * The button shows `scale`, the number, while `scaleValue`, the text, marks the entry. They differ
 * for the named zooms: with 'page-width' that entry is marked and the button shows whatever
 * percentage comes of it. A value such as '1.1', one of the steps in `ZOOM_STEPS`, has no entry
 * here.
 */
function ZoomMenu({ documentId }: { documentId: string }) {
  const scale = viewStateOf(documentId, (view) => view.scale);
  const scaleValue = viewStateOf(documentId, (view) => view.scaleValue);
  return (
    <DocumentMenu documentId={documentId}>
      <MenuTrigger>
        <button
          type="button"
          aria-label={`Zoom ${PERCENT_FORMAT.format(scale)}`}
          className={`h-8 w-16 shrink-0 rounded-field text-center text-label font-medium tabular-nums transition hover:bg-hover ${GIVES_WAY.fifth}`}
        >
          {PERCENT_FORMAT.format(scale)}
        </button>
      </MenuTrigger>
      <MenuContent align="center">
        <MenuRadioItems
          value={scaleValue}
          onChange={(value) => setZoom(documentId, value)}
          options={ZOOM_MENU_ENTRIES}
        />
      </MenuContent>
    </DocumentMenu>
  );
}

/**
 * `split` only says whether there is a second view. In the document it is an id or null, so
 * callers pass `split !== null`.
 */
interface LayoutProps {
  documentId: string;
  split: boolean;
}

/**
 * Shared by the menu of its own and by "Weitere Befehle", so that the layout can still be changed
 * once the first one's button has given way. Ticking the split window stores the document's own id
 * as `split`, and unticking stores null.
 */
function LayoutItems({ documentId, split }: LayoutProps) {
  const scroll = viewStateOf(documentId, (view) => view.scroll);
  const spread = viewStateOf(documentId, (view) => view.spread);
  return (
    <>
      <MenuLabel>Blättern</MenuLabel>
      <MenuRadioItems value={scroll} onChange={(mode) => setScrollMode(documentId, mode)} options={SCROLL_OPTIONS} />
      <MenuLabel>Doppelseiten</MenuLabel>
      <MenuRadioItems value={spread} onChange={(mode) => setSpreadMode(documentId, mode)} options={SPREAD_OPTIONS} />
      <MenuSeparator />
      <MenuCheckboxItem
        checked={split}
        onChange={(checked) => documentStore.getState().patch(documentId, { split: checked ? documentId : null })}
      >
        Geteiltes Fenster
      </MenuCheckboxItem>
    </>
  );
}

/**
 * The five flags are joined to one text because texts compare by content, while a new array would
 * differ each time. `givenUp` counts only as there or not.
 */
function UndoButtons({ doc }: { doc: OpenDocument }) {
  // The commands ask for it themselves: here it says when to ask again.
  viewStateOf(doc.id, (view) =>
    [view.editorUndo, view.editorRedo, view.fieldUndo, view.fieldRedo, !!view.givenUp].join(),
  );
  const { undo, redo } = COMMANDS;
  // The strokes of a drawing can be undone singly for as long as the focus stays on its page.
  const onMouseDown = (event: MouseEvent) => event.preventDefault();
  // Preventing the default of the mouse press keeps the focus where it is, and the click still
  // comes. `typingTaken` in undo-commands.ts counts on this: it finds an open text box through
  // `document.activeElement`.
  const shared = { viewId: doc.id, onMouseDown };
  return (
    <>
      <CommandButton {...shared} command={undo} disabled={undo.isDisabled?.(doc)} />
      <CommandButton {...shared} command={redo} disabled={redo.isDisabled?.(doc)} styleClass={GIVES_WAY.last} />
    </>
  );
}

/**
 * The button goes below 45rem, when "Weitere Befehle" with the same items has been there since
 * 50rem. No width is without them.
 */
function LayoutMenu({ documentId, split }: LayoutProps) {
  return (
    <DocumentMenu documentId={documentId}>
      <MenuTrigger>
        <IconButton label="Seitenanzeige" styleClass={GIVES_WAY.second}>
          <BookOpen aria-hidden />
        </IconButton>
      </MenuTrigger>
      <MenuContent>
        <LayoutItems documentId={documentId} split={split} />
      </MenuContent>
    </DocumentMenu>
  );
}

/**
 * Appears below 50rem, just where the first controls give way: at 48rem the page arrows are gone
 * and this button is there. It lists all commands, also those still in the bar, so nothing here
 * depends on which ones are hidden. The label is the key of an entry, so no two commands may share
 * one.
 */
function MoreCommandsMenu({ doc }: { doc: OpenDocument }) {
  const scaleValue = viewStateOf(doc.id, (view) => view.scaleValue);
  return (
    <DocumentMenu documentId={doc.id}>
      <MenuTrigger>
        <IconButton label="Weitere Befehle" styleClass="@[50rem]:hidden">
          <EllipsisVertical aria-hidden />
        </IconButton>
      </MenuTrigger>
      <MenuContent align="end">
        {Object.values(COMMANDS).map(({ label, shortcut, Icon, run, isDisabled }) => (
          <MenuItem
            key={label}
            icon={<Icon />}
            shortcut={shortcut}
            disabled={isDisabled?.(doc)}
            onSelect={() => run(doc.id)}
          >
            {label}
          </MenuItem>
        ))}
        <MenuSeparator />
        <MenuLabel>Zoom</MenuLabel>
        <MenuRadioItems value={scaleValue} onChange={(value) => setZoom(doc.id, value)} options={ZOOM_MENU_PRESETS} />
        <LayoutItems documentId={doc.id} split={doc.split !== null} />
      </MenuContent>
    </DocumentMenu>
  );
}

/**
 * The dialog stands beside the menu, not in it, because the menu's content goes when an entry is
 * chosen. It opens only if `settleDrafts` gives a true result.
 */
function SaveMenu({ documentId }: { documentId: string }) {
  /** The id of the document whose dialog is open. */
  const [sharing, setSharing] = useState<string | null>(null);
  // The dialog gets the current `documentId`, so without this it would go on for the next
  // document. It also covers a change of documents while `settleDrafts` is running: `setSharing`
  // then stores the old id, and the next render drops it.
  if (sharing && sharing !== documentId) setSharing(null);
  const ShareDialog = contributed.toolbarParts.share;
  return (
    <>
      <DocumentMenu documentId={documentId}>
        <MenuTrigger>
          <Button size="sm" icon={<Save aria-hidden />} styleClass="ml-1">
            <span className="@max-4xl:sr-only">Speichern</span>
            <ChevronDown aria-hidden className={`-mr-1 ${GIVES_WAY.last}`} />
          </Button>
        </MenuTrigger>
        <MenuContent align="end">
          <MenuItem icon={<Save />} shortcut="Strg+S" onSelect={() => void saveDocument(documentId)}>
            Speichern
          </MenuItem>
          <MenuItem
            icon={<SaveAll />}
            shortcut="Strg+Umschalt+S"
            onSelect={() => void saveDocument(documentId, { as: true })}
          >
            Speichern unter …
          </MenuItem>
          <MenuSeparator />
          <MenuItem icon={<Download />} onSelect={() => void downloadDocument(documentId)}>
            Herunterladen
          </MenuItem>
          <MenuItem icon={<Share2 />} onSelect={async () => (await settleDrafts(documentId)) && setSharing(documentId)}>
            Weitergeben …
          </MenuItem>
        </MenuContent>
      </DocumentMenu>
      {sharing && ShareDialog && <ShareDialog documentId={documentId} onClose={() => setSharing(null)} />}
    </>
  );
}

/**
 * The status element stays in place even when empty, since screen readers announce a change of
 * text more reliably in a region that was already there. With `??` a progress of 0 stays 0, and
 * only a missing one becomes null.
 */
function BusyBar({ busy, progress }: Pick<OpenDocument, 'busy' | 'progress'>) {
  return (
    <>
      {busy && (
        <div className="absolute inset-x-0 bottom-0 z-10 translate-y-1/2">
          <ProgressBar value={progress ?? null} label={busy} />
        </div>
      )}
      <span role="status" className="sr-only">
        {busy && `${busy} …`}
      </span>
    </>
  );
}

/** Comes only after a moment, since most servers answer at once. */
function ServerWait({ label, giveUp }: NonNullable<OpenDocument['serverWait']>) {
  const [isLong, setLong] = useState(false);
  // The time runs from when the wait first appears, and a change of label doesn't start it again.
  // If the server answers after 900 ms, the component goes, the timer is cleared and nothing has
  // been shown.
  useEffect(() => {
    const timer = setTimeout(() => setLong(true), 1500);
    return () => clearTimeout(timer);
  }, []);
  if (!isLong) return null;
  return (
    <div className="flex items-center gap-2 border-t border-line py-1 pr-2 pl-4 text-caption text-muted">
      <span role="status" className="min-w-0 flex-1">
        {label} …
      </span>
      <Button size="sm" onClick={giveUp}>
        Abbrechen
      </Button>
    </div>
  );
}

/**
 * Made once for the module: made within the toolbar, it would be another component at each render
 * and lose its state. The dynamic import keeps the reading code out of what the toolbar itself
 * loads.
 */
const ReadAloudToggle = latePart(async () => (await import('../reading/read-aloud-toggle.tsx')).ReadAloudToggle);

export function ViewerToolbar({ doc }: { doc: OpenDocument }) {
  const { id, split, tool, toolsOpen, busy } = doc;
  // Looked up at each render, and may be missing: the bar then simply has no such button.
  const SlotsToggle = contributed.toolbarParts.slots;

  return (
    <div className="@container relative shrink-0 border-b border-line bg-surface text-ink">
      <div
        role="toolbar"
        aria-label="Ansicht und Dokument"
        className="pv-toolbar flex min-h-12 flex-wrap items-center gap-0.5 px-2 py-1 @max-[27rem]:gap-0 @max-[27rem]:px-1"
      >
        <UndoButtons doc={doc} />
        <ToolbarDivider />
        <PageTurnButtons viewId={id} styleClass={GIVES_WAY.first} />
        <PageNumberInput key={id} documentId={id} />
        <ToolbarDivider />
        <CommandButton viewId={id} command={COMMANDS.zoomOut} styleClass={GIVES_WAY.third} />
        <ZoomMenu documentId={id} />
        <CommandButton viewId={id} command={COMMANDS.zoomIn} styleClass={GIVES_WAY.third} />
        <ToolbarDivider />
        <LayoutMenu documentId={id} split={split !== null} />
        <CommandButton viewId={id} command={COMMANDS.rotate} styleClass={GIVES_WAY.first} />
        <CommandButton viewId={id} command={COMMANDS.fullscreen} styleClass={GIVES_WAY.second} />
        <CommandButton viewId={id} command={COMMANDS.reflow} styleClass={GIVES_WAY.fourth} />
        {SlotsToggle && <SlotsToggle documentId={id} />}
        <ReadAloudToggle documentId={id} />
        <MoreCommandsMenu doc={doc} />
        <div className="ml-auto flex items-center gap-0.5">
          <IconButton label="Werkzeuge" active={toolsOpen || tool !== null} onClick={() => toggleToolList(id)}>
            <LayoutGrid aria-hidden />
          </IconButton>
          <CommandButton viewId={id} command={COMMANDS.print} styleClass={GIVES_WAY.fourth} />
          <SaveMenu documentId={id} />
        </div>
      </div>
      {doc.serverWait && <ServerWait {...doc.serverWait} />}
      <BusyBar busy={busy} progress={doc.progress} />
    </div>
  );
}
