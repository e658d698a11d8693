/** The host's own texts: menu, About box and the question before work is lost. Everything else is the interface's. */

export type Language = 'de' | 'en';

/**
 * Shared because it reads the same in both languages. The names in braces must match the keys of
 * the runtime versions that the About box passes in.
 */
const RUNTIME = 'Electron {electron}, Chromium {chrome}';

/**
 * The English texts also define which keys exist: `TextKey` is read off this object. A new text
 * starts here, and the type checker then demands its German counterpart. Names in braces are not
 * checked, so `{version}`, `{publisher}` and `{name}` have to be spelled as the callers pass them,
 * in both languages.
 */
const ENGLISH = {
  'menu.file': 'File',
  'menu.file.open': 'Open…',
  'menu.file.closeWindow': 'Close window',
  'menu.file.quit': 'Quit',
  'menu.edit': 'Edit',
  'menu.edit.undo': 'Undo',
  'menu.edit.redo': 'Redo',
  'menu.edit.cut': 'Cut',
  'menu.edit.copy': 'Copy',
  'menu.edit.paste': 'Paste',
  'menu.edit.selectAll': 'Select all',
  'menu.view': 'View',
  'menu.view.reload': 'Reload',
  'menu.view.fullScreen': 'Toggle full screen',
  'menu.view.actualSize': 'Actual size',
  'menu.view.zoomIn': 'Zoom in',
  'menu.view.zoomOut': 'Zoom out',
  'menu.view.devTools': 'Toggle developer tools',
  'menu.window': 'Window',
  'menu.window.minimize': 'Minimise',
  'menu.window.zoom': 'Zoom',
  'menu.window.close': 'Close',
  'menu.help': 'Help',
  'menu.help.about': 'About Parvela',
  'menu.mac.services': 'Services',
  'menu.mac.hide': 'Hide Parvela',
  'menu.mac.hideOthers': 'Hide others',
  'menu.mac.unhide': 'Show all',
  'menu.mac.front': 'Bring all to front',
  'about.title': 'About Parvela',
  'about.version': 'Version {version}',
  'about.publisher': 'Published by {publisher}',
  'about.runtime': RUNTIME,
  'about.ok': 'OK',
  'download.failed': '“{name}” was not saved.',
  'download.failed.detail':
    'The chosen place has too little space or is read-only. Save the file again in another place.',
  'unload.message': 'A password-protected document has unsaved changes.',
  'unload.detail':
    'Changes to protected documents are not kept on this device. Save them first, or close without saving.',
  'unload.unkept.message': 'A document has unsaved changes.',
  'unload.unkept.detail':
    'The latest changes are not yet kept on this device. Save them first, or close without saving.',
  'unload.leave': 'Close without saving',
  'unload.stay': 'Back to the document',
};

/**
 * Passing a key that has no text is therefore a type error, and the lookup in `hostText` needs no
 * fallback.
 */
export type TextKey = keyof typeof ENGLISH;

/**
 * The `Record` type makes a missing key an error, and a surplus one too. It can't see a
 * placeholder that was dropped or renamed in translation: that would leave out the value or show
 * the braces to the reader.
 */
const GERMAN: Record<TextKey, string> = {
  'menu.file': 'Datei',
  'menu.file.open': 'Öffnen …',
  'menu.file.closeWindow': 'Fenster schließen',
  'menu.file.quit': 'Beenden',
  'menu.edit': 'Bearbeiten',
  'menu.edit.undo': 'Rückgängig',
  'menu.edit.redo': 'Wiederholen',
  'menu.edit.cut': 'Ausschneiden',
  'menu.edit.copy': 'Kopieren',
  'menu.edit.paste': 'Einfügen',
  'menu.edit.selectAll': 'Alles auswählen',
  'menu.view': 'Ansicht',
  'menu.view.reload': 'Neu laden',
  'menu.view.fullScreen': 'Vollbild umschalten',
  'menu.view.actualSize': 'Tatsächliche Größe',
  'menu.view.zoomIn': 'Vergrößern',
  'menu.view.zoomOut': 'Verkleinern',
  'menu.view.devTools': 'Entwicklerwerkzeuge umschalten',
  'menu.window': 'Fenster',
  'menu.window.minimize': 'Minimieren',
  'menu.window.zoom': 'Zoomen',
  'menu.window.close': 'Schließen',
  'menu.help': 'Hilfe',
  'menu.help.about': 'Über Parvela',
  'menu.mac.services': 'Dienste',
  'menu.mac.hide': 'Parvela ausblenden',
  'menu.mac.hideOthers': 'Andere ausblenden',
  'menu.mac.unhide': 'Alle einblenden',
  'menu.mac.front': 'Alle nach vorne bringen',
  'about.title': 'Über Parvela',
  'about.version': 'Version {version}',
  'about.publisher': 'Herausgegeben von {publisher}',
  'about.runtime': RUNTIME,
  'about.ok': 'OK',
  'download.failed': '„{name}“ ist nicht gespeichert.',
  'download.failed.detail':
    'Am gewählten Ort ist zu wenig Platz, oder er ist schreibgeschützt. Speichere die Datei noch einmal an einem anderen Ort.',
  'unload.message': 'Ein passwortgeschütztes Dokument hat ungespeicherte Änderungen.',
  'unload.detail':
    'Änderungen an geschützten Dokumenten bleiben nicht auf diesem Gerät. Speichere sie zuerst oder schließe ohne Speichern.',
  'unload.unkept.message': 'Ein Dokument hat ungespeicherte Änderungen.',
  'unload.unkept.detail':
    'Die letzten Änderungen sind noch nicht auf diesem Gerät gesichert. Speichere sie zuerst oder schließe ohne Speichern.',
  'unload.leave': 'Ohne Speichern schließen',
  'unload.stay': 'Zurück zum Dokument',
};

/**
 * Typed by `Language`, so a further language has to bring a full set of texts before this
 * compiles.
 */
const DICT: Record<Language, Record<TextKey, string>> = { en: ENGLISH, de: GERMAN };

/**
 * Takes any value, because a locale may be absent or of the wrong type; whatever isn't a string
 * gives English. Only the beginning counts, in either case: "de", "de-AT" and "DE_ch" give German,
 * while "fr-FR" and an empty string give English.
 */
export function pickLanguage(locale: unknown): Language {
  return typeof locale === 'string' && /^de/i.test(locale) ? 'de' : 'en';
}

/** `{name}` becomes the value of that name; a name without a value stays. */
export function hostText(language: Language, key: TextKey, values: Record<string, string> = {}): string {
  // The replacement is a function, so a "$&" in a file name is put in literally instead of being
  // read as a pattern. Values aren't searched again: a file called "{name}.pdf" keeps its braces.
  // `Object.hasOwn` keeps inherited members such as `toString` from counting as values.
  return DICT[language][key].replace(/\{(\w+)\}/g, (whole, name) =>
    Object.hasOwn(values, name) ? values[name] : whole,
  );
}
