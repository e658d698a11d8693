/** What opens above the page: menus, dialogs, notices. */

import { Copy, Pencil, RotateCw, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../controls/button.tsx';
import { Dialog, type DialogProps } from '../controls/dialog.tsx';
import {
  Menu,
  MenuCheckboxItem,
  MenuContent,
  MenuItem,
  MenuLabel,
  MenuRadioItems,
  MenuSeparator,
  MenuTrigger,
} from '../controls/menu.tsx';
import { TextField } from '../controls/text-input.tsx';
import { notify } from '../notify.ts';
import { Section } from './section.tsx';

/**
 * The zoom state below starts at `page-width`, so that value has to stay among these.
 */
const ZOOMS = [
  { value: 'page-width', label: 'Seitenbreite', shortcut: 'Strg+2' },
  { value: 'page-fit', label: 'Ganze Seite', shortcut: 'Strg+0' },
];

/**
 * The space at the end keeps the repeats apart. Thirty of them give about 2,600 characters, enough
 * to show how the large dialog deals with long content.
 */
const LONG_TEXT = 'Die Seite bleibt, wie sie ist, bis du sie änderst. Nichts davon verlässt dieses Gerät. ';

/**
 * The accessibility test finds the buttons Menü, Fehler and Großer Dialog by these names, so
 * renaming one breaks it. The plain menu items have no handler and show their looks: with
 * shortcut, disabled or marked as dangerous. The checkbox item and the zoom choice do keep what is
 * picked, as their state lives here, outside the menu, and outlasts its closing.
 */
export function Popups() {
  const [sidebar, setSidebar] = useState(true);
  const [zoom, setZoom] = useState('page-width');
  // Holds the width of the open dialog, or null for none, so the two can't be open together.
  // `Großer Dialog` sets `lg`: the second dialog's `open` turns true, the first's stays false.
  const [dialog, setDialog] = useState<DialogProps['width'] | null>(null);
  // Ignores what `onOpenChange` hands over and closes in either case. That suffices because
  // opening goes through the two buttons, which set the state themselves.
  const close = () => setDialog(null);

  return (
    <Section title="Menüs, Dialoge, Hinweise">
      <div className="flex flex-wrap gap-2">
        <Menu>
          <MenuTrigger>
            <Button>Menü</Button>
          </MenuTrigger>
          <MenuContent>
            <MenuLabel>Seite</MenuLabel>
            <MenuItem icon={<Pencil />} shortcut="F2">
              Umbenennen
            </MenuItem>
            <MenuItem icon={<RotateCw />} shortcut="Strg+Umschalt+Plus">
              Im Uhrzeigersinn drehen
            </MenuItem>
            <MenuItem icon={<Copy />} disabled>
              Kopieren
            </MenuItem>
            <MenuItem icon={<Trash2 />} shortcut="Entf" danger>
              Löschen
            </MenuItem>
            <MenuSeparator />
            <MenuCheckboxItem checked={sidebar} onChange={setSidebar} shortcut="F4">
              Seitenleiste
            </MenuCheckboxItem>
            <MenuSeparator />
            <MenuRadioItems value={zoom} onChange={setZoom} options={ZOOMS} />
          </MenuContent>
        </Menu>
        <Button onClick={() => setDialog('sm')}>Kleiner Dialog</Button>
        <Button onClick={() => setDialog('lg')}>Großer Dialog</Button>
      </div>
      <div className="mt-3 flex flex-wrap gap-2">
        <Button variant="ghost" onClick={() => notify.info('Die Seite ist schon die letzte.')}>
          Hinweis
        </Button>
        <Button
          variant="ghost"
          onClick={() =>
            notify.ok('„Mietvertrag 2026.pdf“ ist gespeichert.', {
              label: 'Zeigen',
              // The action of this notice raises a second one, so a notice that follows from
              // another can be seen too.
              run: () => notify.info('Hier liegt die Datei.'),
            })
          }
        >
          Erfolg
        </Button>
        <Button
          variant="ghost"
          onClick={() => notify.error('Speichern hat nicht geklappt. Auf dem Datenträger ist kein Platz mehr.')}
        >
          Fehler
        </Button>
      </div>

      <Dialog
        open={dialog === 'sm'}
        onOpenChange={close}
        width="sm"
        title="Dokument ist geschützt"
        description="„Gehaltsabrechnung.pdf“ öffnet sich mit einem Kennwort."
        footer={
          <>
            <Button variant="ghost" onClick={close}>
              Abbrechen
            </Button>
            <Button variant="primary" onClick={close}>
              Öffnen
            </Button>
          </>
        }
      >
        <TextField label="Kennwort" type="password" autoComplete="off" error="Das Kennwort passt nicht." />
      </Dialog>
      <Dialog
        open={dialog === 'lg'}
        onOpenChange={close}
        width="lg"
        title="Seiten aus mehreren Dateien zu einem Dokument zusammenführen"
        footer={
          <>
            <Button variant="ghost" styleClass="mr-auto text-danger" onClick={close}>
              Liste leeren
            </Button>
            <Button variant="ghost" onClick={close}>
              Abbrechen
            </Button>
            <Button variant="primary" onClick={close}>
              Zusammenführen
            </Button>
          </>
        }
      >
        <p>{LONG_TEXT.repeat(30)}</p>
      </Dialog>
    </Section>
  );
}
