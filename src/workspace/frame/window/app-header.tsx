/** The top bar: home, the tabs of the open documents, opening, and the menu "Mehr". */

import { Ellipsis, FolderOpen } from 'lucide-react';
import { Button } from '../../../ui/controls/button.tsx';
import { IconButton } from '../../../ui/controls/icon-button.tsx';
import { AppIcon, Logo } from '../../../ui/controls/logo.tsx';
import {
  Menu,
  MenuContent,
  MenuItem,
  MenuLabel,
  MenuRadioItems,
  MenuSeparator,
  MenuTrigger,
} from '../../../ui/controls/menu.tsx';
import { type DialogId, dialogStore } from '../../../ui/dialog-store.ts';
import { THEMES } from '../../../ui/look/look.ts';
import { themeStore } from '../../../ui/look/theme-store.ts';
import { documentStore } from '../../documents/document-store.ts';
import { contributed } from '../../tools/contributed.ts';
import { pickAndOpen } from '../opening.ts';
import { DocumentTabs } from './document-tabs.tsx';

/**
 * Shown in this order below the choice of design. The dialog id is also the React key, so each
 * dialog may stand here once.
 */
const MORE_ENTRIES: readonly { dialog: DialogId; label: string; shortcut?: string }[] = [
  { dialog: 'cloud', label: 'Aus Nextcloud öffnen …' },
  { dialog: 'settings', label: 'Einstellungen' },
  { dialog: 'shortcuts', label: 'Tastenkürzel', shortcut: 'Strg+/' },
  { dialog: 'about', label: 'Über Parvela' },
];

/**
 * Reads the preference through the hook, so the marked design follows each change, but takes `set`
 * and `open` straight from the store, as they need no redraw.
 */
function MoreMenu() {
  const preference = themeStore((state) => state.preference);
  return (
    <Menu>
      <MenuTrigger>
        <IconButton label="Mehr">
          <Ellipsis aria-hidden />
        </IconButton>
      </MenuTrigger>
      <MenuContent align="end">
        <MenuLabel>Design</MenuLabel>
        <MenuRadioItems value={preference} onChange={themeStore.getState().set} options={THEMES} />
        <MenuSeparator />
        {MORE_ENTRIES.map(({ dialog, label, shortcut }) => (
          <MenuItem key={dialog} shortcut={shortcut} onSelect={() => dialogStore.getState().open(dialog)}>
            {label}
          </MenuItem>
        ))}
      </MenuContent>
    </Menu>
  );
}

function HomeButton() {
  // The selector gives a boolean, so the button is drawn again when the start page comes or goes,
  // but not when one document takes over from another. Null as the active document stands for the
  // start page, and the click sets just that.
  const home = documentStore(({ active }) => active === null);
  return (
    <button
      type="button"
      aria-label="Startseite"
      aria-current={home ? 'page' : undefined}
      className="flex h-9 shrink-0 items-center rounded-field px-2 transition hover:bg-hover aria-[current]:bg-sunken"
      onClick={() => documentStore.getState().activate(null)}
    >
      <span className="max-sm:hidden">
        <Logo height={22} />
      </span>
      <AppIcon size={28} styleClass="sm:hidden" />
    </button>
  );
}

/**
 * `DocumentTabs` takes up the free width, even with no document open, and so keeps what follows at
 * the right end. The contributed parts have only their position as key, so the list has to keep
 * its order while the program runs; otherwise React would give the state of one part to another.
 */
export function AppHeader() {
  return (
    <header className="flex h-[52px] shrink-0 items-center gap-1 sm:gap-2 border-line border-b bg-surface px-2">
      <HomeButton />
      <span className="h-6 w-px shrink-0 bg-line" aria-hidden />
      <DocumentTabs />
      {contributed.headerParts.map((View, index) => (
        <View key={index} />
      ))}
      <Button size="sm" icon={<FolderOpen aria-hidden />} onClick={() => void pickAndOpen()}>
        <span className="max-sm:sr-only">Öffnen</span>
      </Button>
      <MoreMenu />
    </header>
  );
}
