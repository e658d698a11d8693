/** The sections of the settings dialog and the words by which its search finds them. */

import {
  BookOpen,
  HardDriveDownload,
  type LucideIcon,
  MonitorCog,
  Palette,
  ShieldCheck,
  SquarePen,
  UserRound,
} from 'lucide-react';

/**
 * The keywords must be in lower case, because the search text is lowered before it is compared.
 * `as const` keeps each id as a literal type, while `satisfies` still checks the shape of every
 * entry.
 */
export const SETTINGS_SECTIONS = [
  {
    id: 'look',
    label: 'Darstellung',
    Icon: Palette,
    keywords: 'farbschema design hell dunkel grau system akzent farbe größe oberfläche bewegung animation seiten nacht',
  },
  {
    id: 'view',
    label: 'Ansicht',
    Icon: BookOpen,
    keywords:
      'zoom seitenbreite ganze seite fortlaufend einzelseite doppelseite seitenleiste miniaturen lesezeichen werkzeuge öffnen',
  },
  {
    id: 'edit',
    label: 'Bearbeiten',
    Icon: SquarePen,
    keywords:
      'schrift schriftart schriftgröße farbe text neu automatisch passend rechtschreibung ausfüllen stellen klick',
  },
  {
    id: 'keep',
    label: 'Sichern',
    Icon: HardDriveDownload,
    keywords: 'speichern sichern lokal absturz versionen zuletzt geöffnet liste',
  },
  {
    id: 'person',
    label: 'Persönlich & Vorlesen',
    Icon: UserRound,
    keywords: 'name autor vorlesen sprechen tempo textansicht lesen schriftgröße',
  },
  {
    id: 'trust',
    label: 'Sicherheit',
    Icon: ShieldCheck,
    keywords: 'vertrauensliste zertifikate signatur richtlinie organisation',
  },
  {
    id: 'program',
    label: 'Programm',
    Icon: MonitorCog,
    keywords: 'programm desktop standard pdf tastenkürzel über zurücksetzen',
  },
] as const satisfies readonly { id: string; label: string; Icon: LucideIcon; keywords: string }[];

export type SettingsSectionEntry = (typeof SETTINGS_SECTIONS)[number];
/**
 * The union of the ids above, 'look' to 'program'; it follows the list by itself when an entry is
 * added or renamed.
 */
export type SettingsSectionId = SettingsSectionEntry['id'];

/**
 * Looks for the search text as one piece in label and keywords, ignoring case and outer spaces. '
 * Zoom' finds the view section, and 'schriftgröße' finds both editing and person. An empty search
 * matches every section. Several words match only if they stand side by side in that order, as
 * 'hell dunkel' does.
 */
export function matchesSection({ label, keywords }: SettingsSectionEntry, search: string): boolean {
  return `${label} ${keywords}`.toLowerCase().includes(search.trim().toLowerCase());
}
