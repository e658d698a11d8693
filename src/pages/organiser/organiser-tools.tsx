/** The buttons and menus of the organiser's toolbar. */

import { Copy, Crop, FileOutput, FilePlus, Replace, RotateCcw, RotateCw, Scissors, Trash2 } from 'lucide-react';
import type { MouseEvent, ReactNode } from 'react';
import { firstPress } from '../../ui/controls/first-press.ts';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { Menu, MenuContent, MenuItem, MenuLabel, MenuSeparator, MenuTrigger } from '../../ui/controls/menu.tsx';
import { notify } from '../../ui/notify.ts';
import { forPointer, isTouchScreen } from '../../ui/taps.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import { listedNames } from '../../workspace/documents/listed-names.ts';
import type { Organiser } from './organiser-store.ts';
import { copy, extract, openPrintLayout, PRINT_LAYOUTS, paste, selectBlankPages } from './page-copies.ts';
import {
  duplicate,
  insertBlank,
  insertDocument,
  insertPickedFiles,
  remove,
  replaceWithPickedFile,
  rotate,
} from './page-edits.ts';
import { actedOnPages, insertionPoint } from './selection.ts';

/**
 * The tools only report which of these was asked for. Showing the dialog is up to whoever passes
 * `onDialog`.
 */
export type OrganiserDialog = 'crop' | 'fit' | 'split';

/** After a click the keys still go to the grid. */
const leaveFocus = (event: MouseEvent) => event.preventDefault();

/**
 * The icons handed in are hidden from screen readers, so the label is what names the button.
 */
function ToolMenu({ label, icon, children }: { label: string; icon: ReactNode; children: ReactNode }) {
  return (
    <Menu>
      <MenuTrigger>
        <IconButton label={label}>{icon}</IconButton>
      </MenuTrigger>
      <MenuContent>{children}</MenuContent>
    </Menu>
  );
}

/**
 * Menu entries for the open documents apart from `except`, which is the one being organised. With
 * no other document open it adds nothing to the menu.
 */
function OtherDocuments({ except, onSelect }: { except: string; onSelect: (id: string) => void }) {
  const docs = documentStore((state) => state.docs);
  // Named from the full list, so that an index means the same document in both arrays. If the
  // excepted one were filtered out first, the names would shift: of A, B and C without A, B has to
  // take names[1], not names[0].
  const names = listedNames(docs);
  return docs.map(
    ({ id }, index) =>
      id !== except && (
        <MenuItem key={id} onSelect={() => onSelect(id)}>
          {`Aus „${names[index]}“`}
        </MenuItem>
      ),
  );
}

/**
 * Buttons and menu entries hand their work to the page commands and keep no state here. What a
 * command acts on is read from the store at the click, not when the toolbar was drawn, so a
 * selection changed in between counts. Commands for chosen pages go through `withPages`, while
 * inserting needs only a gap and goes without that check.
 */
export function OrganiserTools({
  organiser,
  onDialog,
}: {
  organiser: Organiser;
  onDialog: (dialog: OrganiserDialog) => void;
}) {
  const { store, documentId } = organiser;
  // Read through the store's hook because it decides how the toolbar is drawn: replacing takes a
  // single page, so its button is disabled from two selected pages on. The hook yields a mere
  // boolean, so going from two to three selected pages changes nothing here.
  const several = store(({ selected }) => selected.size > 1);
  // A function, so that it gives the pages of the moment it is called.
  const pages = () => actedOnPages(store.getState());
  // Runs the command with the pages it should act on, or asks for a selection first. On a touch
  // screen with five pages and none selected, only the notice appears. With a single page in the
  // document there is no doubt, and the command runs even without a selection.
  const withPages = (run: (pages: number[]) => unknown) => {
    const { selected, pages: all } = store.getState();
    // Where nobody sees which page has the focus, it isn't what is meant.
    const isUnclear = isTouchScreen() && selected.size === 0 && all.length > 1;
    // The command is dropped, not kept for later: after tapping the pages, the button has to be
    // pressed again.
    if (isUnclear) notify.info('Erst die Seiten antippen, um die es geht.');
    else run(pages());
  };
  // The gap for new pages, as an index from 0 to the page count. Picking files gets the function
  // itself and can ask for the gap when it needs it; the other entries call it as soon as they are
  // chosen.
  const place = () => insertionPoint(store.getState(), store.getState().pages.length);
  return (
    <>
      <IconButton
        label="Nach links drehen"
        onMouseDown={leaveFocus}
        onClick={() => withPages((chosen) => rotate(organiser, chosen, -90))}
      >
        <RotateCcw aria-hidden />
      </IconButton>
      <IconButton
        label="Nach rechts drehen"
        onMouseDown={leaveFocus}
        onClick={() => withPages((chosen) => rotate(organiser, chosen, 90))}
      >
        <RotateCw aria-hidden />
      </IconButton>
      <IconButton
        label="Löschen"
        onMouseDown={leaveFocus}
        shortcut="Entf"
        onClick={firstPress(() => withPages((chosen) => remove(organiser, chosen)))}
      >
        <Trash2 aria-hidden />
      </IconButton>
      <IconButton
        label="Duplizieren"
        onMouseDown={leaveFocus}
        onClick={() => withPages((chosen) => duplicate(organiser, chosen))}
      >
        <Copy aria-hidden />
      </IconButton>
      <span aria-hidden className="mx-1 h-5 w-px shrink-0 bg-line" />
      <ToolMenu label="Einfügen" icon={<FilePlus aria-hidden />}>
        <MenuItem onSelect={() => insertPickedFiles(organiser, place)}>Aus Datei …</MenuItem>
        <OtherDocuments except={documentId} onSelect={(id) => insertDocument(organiser, id, place())} />
        <MenuItem onSelect={() => paste(organiser, place())}>Kopierte Seiten{forPointer(' (Strg+V)', '')}</MenuItem>
        <MenuSeparator />
        <MenuItem onSelect={() => insertBlank(organiser, pages()[0])}>Leere Seite davor</MenuItem>
        <MenuItem onSelect={() => insertBlank(organiser, place())}>Leere Seite danach</MenuItem>
      </ToolMenu>
      <IconButton
        label="Seite ersetzen"
        disabled={several}
        onClick={() => withPages(([chosen]) => replaceWithPickedFile(organiser, chosen))}
      >
        <Replace aria-hidden />
      </IconButton>
      <ToolMenu label="Extrahieren" icon={<FileOutput aria-hidden />}>
        <MenuItem onSelect={() => withPages((chosen) => extract(organiser, chosen, 'tab'))}>
          Als neues Dokument öffnen
        </MenuItem>
        <MenuItem onSelect={() => withPages((chosen) => extract(organiser, chosen, 'download'))}>
          Herunterladen
        </MenuItem>
        <MenuItem onSelect={() => withPages((chosen) => copy(organiser, chosen))}>
          Kopieren{forPointer(' (Strg+C)', '')}
        </MenuItem>
      </ToolMenu>
      <ToolMenu label="Seitenformat" icon={<Crop aria-hidden />}>
        <MenuItem onSelect={() => onDialog('crop')}>Zuschneiden …</MenuItem>
        <MenuItem onSelect={() => onDialog('fit')}>Auf Papiergröße bringen …</MenuItem>
        <MenuItem onSelect={() => selectBlankPages(organiser)}>Leere Seiten auswählen</MenuItem>
        <MenuSeparator />
        <MenuLabel>Für den Druck, als neues Dokument</MenuLabel>
        {PRINT_LAYOUTS.map((layout) => (
          <MenuItem key={layout.label} onSelect={() => openPrintLayout(organiser, layout)}>
            {layout.label}
          </MenuItem>
        ))}
      </ToolMenu>
      <IconButton label="Teilen" onClick={() => onDialog('split')}>
        <Scissors aria-hidden />
      </IconButton>
    </>
  );
}
