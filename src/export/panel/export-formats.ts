/** The formats that the panel offers, in their order. */

import {
  Archive,
  Camera,
  FileCode,
  FileImage,
  FilePen,
  FileSpreadsheet,
  FileText,
  FileType,
  Images,
  Presentation,
  Printer,
  Text,
} from 'lucide-react';

/**
 * `as const` keeps each `value` a literal type, so that the comparisons in `ExportPanel` narrow
 * the format before it goes to `exportPages`. The values are also what is remembered: after
 * renaming one, a stored choice no longer matches and falls back to the usual format.
 */
export const EXPORT_FORMATS = [
  { value: 'docx', label: 'Word', hint: 'Text und Gestaltung, .docx', icon: FileText },
  { value: 'odt', label: 'OpenDocument', hint: 'Für LibreOffice, .odt', icon: FilePen },
  { value: 'xlsx', label: 'Excel', hint: 'Tabellen als Zahlen, .xlsx', icon: FileSpreadsheet },
  { value: 'pptx', label: 'PowerPoint', hint: 'Jede Seite eine Folie, .pptx', icon: Presentation },
  { value: 'html', label: 'HTML', hint: 'Als Webseite', icon: FileCode },
  { value: 'rtf', label: 'RTF', hint: 'Für jedes Schreibprogramm', icon: FileType },
  { value: 'txt', label: 'Text', hint: 'Nur der Text, als .txt', icon: Text },
  { value: 'png', label: 'PNG', hint: 'Verlustfrei, für Grafiken', icon: FileImage },
  { value: 'jpg', label: 'JPG', hint: 'Klein, für Fotos und Scans', icon: Camera },
  { value: 'tiff', label: 'TIFF', hint: 'Alle Seiten in einer Datei', icon: Images },
  { value: 'pdfa', label: 'PDF/A', hint: 'Für die Archivierung', icon: Archive },
  { value: 'pdfx', label: 'PDF/X-4', hint: 'Für die Druckerei', icon: Printer },
] as const;

/**
 * The values are strings, and `ExportPanel` turns them into numbers on export, so "150" becomes
 * 150. They have no `text`, so no hint appears below the control.
 */
export const RESOLUTIONS = [
  { value: '72', label: '72 dpi' },
  { value: '150', label: '150 dpi' },
  { value: '300', label: '300 dpi' },
] as const;

/**
 * `ChoiceSection` shows the `text` of the selected entry only. For "flow" the panel adds
 * `TEXT_ONLY_HINT` below it.
 */
export const WORD_LAYOUTS = [
  {
    value: 'page',
    label: 'Wie im PDF',
    text: 'Jede Seite in ihrer Größe, der Text in Schrift, Größe und Farbe an seiner Stelle und bearbeitbar; Linien, Flächen und Bilder dahinter.',
  },
  {
    value: 'flow',
    label: 'Fließtext',
    text: 'Nur der Text mit Überschriften und Aufzählungen, ohne die Gestaltung der Seiten. Gut zum Weiterschreiben.',
  },
] as const;

/** What the formats that hold only the text leave out. */
export const TEXT_ONLY_HINT = 'Bilder sowie Kopf- und Fußzeilen kommen nicht mit.';

/**
 * Shared by both choices, so the hint stays the same when switching between them.
 */
const SHEETS_TEXT =
  'Ein Blatt je Seite. Beträge, Prozente und Datumsangaben werden zu Werten, mit denen sich rechnen lässt. Erkannt werden Tabellen mit Text, nicht in Scans ohne Texterkennung.';

/**
 * The selected value reaches `exportPages` as its `sheets` option.
 */
export const SHEET_CONTENTS = [
  { value: 'tables', label: 'Nur Tabellen', text: SHEETS_TEXT },
  { value: 'pages', label: 'Ganze Seiten', text: SHEETS_TEXT },
] as const;

/**
 * Follows the sentence that tells what each part does with attachments.
 */
const ARCHIVE_TEXT =
  'Entfernt Skripte, ergänzt Farbprofil und PDF/A-Kennung. Schriften müssen eingebettet sein. Eine formale Prüfung mit veraPDF folgt mit dem Dokumentdienst der Halvern.';

/**
 * Numbers here, not strings as in the other lists: `part.value` goes to `exportPdfA` as it is, and
 * the panel compares it with 2 to decide on the note about lost invoices. A remembered "2" would
 * not match.
 */
export const ARCHIVE_PARTS = [
  { value: 2, label: 'PDF/A-2b', text: `Entfernt die Anlagen. ${ARCHIVE_TEXT}` },
  {
    value: 3,
    label: 'PDF/A-3b mit Anlagen',
    text: `Behält die Anlagen, etwa die Quelldatei, als zugehörige Dateien im Archiv. ${ARCHIVE_TEXT}`,
  },
] as const;
