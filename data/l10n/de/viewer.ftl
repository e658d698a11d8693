# The texts of the rendering engine's own controls: pages, form fields, annotation editors.

## Pages and navigation

pdfjs-previous-button =
    .title = Vorherige Seite
pdfjs-previous-button-label = Zurück
pdfjs-next-button =
    .title = Nächste Seite
pdfjs-next-button-label = Weiter
pdfjs-page-input =
    .title = Seite
pdfjs-of-pages = von { $pagesCount }
pdfjs-page-of-pages = ({ $pageNumber } von { $pagesCount })
pdfjs-zoom-out-button =
    .title = Verkleinern
pdfjs-zoom-out-button-label = Verkleinern
pdfjs-zoom-in-button =
    .title = Vergrößern
pdfjs-zoom-in-button-label = Vergrößern
pdfjs-zoom-select =
    .title = Zoom
pdfjs-presentation-mode-button =
    .title = Im Vollbild zeigen
pdfjs-presentation-mode-button-label = Vollbild
pdfjs-open-file-button =
    .title = Datei öffnen
pdfjs-open-file-button-label = Öffnen
pdfjs-print-button =
    .title = Drucken
pdfjs-print-button-label = Drucken
pdfjs-save-button =
    .title = Speichern
pdfjs-save-button-label = Speichern
pdfjs-download-button =
    .title = Herunterladen
pdfjs-download-button-label = Herunterladen
pdfjs-bookmark-button =
    .title = Aktuelle Seite (Adresse dieser Seite)
pdfjs-bookmark-button-label = Aktuelle Seite
pdfjs-tools-button =
    .title = Werkzeuge
pdfjs-tools-button-label = Werkzeuge
pdfjs-first-page-button =
    .title = Zur ersten Seite
pdfjs-first-page-button-label = Zur ersten Seite
pdfjs-last-page-button =
    .title = Zur letzten Seite
pdfjs-last-page-button-label = Zur letzten Seite
pdfjs-page-rotate-cw-button =
    .title = Im Uhrzeigersinn drehen
pdfjs-page-rotate-cw-button-label = Im Uhrzeigersinn drehen
pdfjs-page-rotate-ccw-button =
    .title = Gegen den Uhrzeigersinn drehen
pdfjs-page-rotate-ccw-button-label = Gegen den Uhrzeigersinn drehen
pdfjs-cursor-text-select-tool-button =
    .title = Text auswählen
pdfjs-cursor-text-select-tool-button-label = Text auswählen
pdfjs-cursor-hand-tool-button =
    .title = Seite mit der Hand verschieben
pdfjs-cursor-hand-tool-button-label = Hand
pdfjs-scroll-page-button =
    .title = Seite für Seite blättern
pdfjs-scroll-page-button-label = Einzelseite
pdfjs-scroll-vertical-button =
    .title = Fortlaufend blättern
pdfjs-scroll-vertical-button-label = Fortlaufend
pdfjs-scroll-horizontal-button =
    .title = Waagerecht blättern
pdfjs-scroll-horizontal-button-label = Waagerecht
pdfjs-scroll-wrapped-button =
    .title = Seiten als Raster zeigen
pdfjs-scroll-wrapped-button-label = Raster
pdfjs-spread-none-button =
    .title = Keine Doppelseiten
pdfjs-spread-none-button-label = Keine
pdfjs-spread-odd-button =
    .title = Doppelseiten, die mit einer ungeraden Seite beginnen
pdfjs-spread-odd-button-label = Mit Deckblatt
pdfjs-spread-even-button =
    .title = Doppelseiten, die mit einer geraden Seite beginnen
pdfjs-spread-even-button-label = Ohne Deckblatt
pdfjs-page-scale-width = Seitenbreite
pdfjs-page-scale-fit = Ganze Seite
pdfjs-page-scale-auto = Automatisch
pdfjs-page-scale-actual = Originalgröße
pdfjs-page-scale-percent = { $scale } %
pdfjs-page-landmark =
    .aria-label = Seite { $page }

## Document properties

pdfjs-document-properties-button =
    .title = Eigenschaften …
pdfjs-document-properties-button-label = Eigenschaften …
pdfjs-document-properties-file-name = Dateiname:
pdfjs-document-properties-file-size = Dateigröße:
pdfjs-document-properties-size-kb = { NUMBER($kb, maximumSignificantDigits: 3) } KB ({ $b } Byte)
pdfjs-document-properties-size-mb = { NUMBER($mb, maximumSignificantDigits: 3) } MB ({ $b } Byte)
pdfjs-document-properties-title = Titel:
pdfjs-document-properties-author = Verfasser:
pdfjs-document-properties-subject = Thema:
pdfjs-document-properties-keywords = Stichwörter:
pdfjs-document-properties-creation-date = Erstellt:
pdfjs-document-properties-modification-date = Geändert:
pdfjs-document-properties-date-time-string = { DATETIME($dateObj, dateStyle: "short", timeStyle: "medium") }
pdfjs-document-properties-creator = Erstellt mit:
pdfjs-document-properties-producer = PDF erzeugt mit:
pdfjs-document-properties-version = PDF-Version:
pdfjs-document-properties-page-count = Seiten:
pdfjs-document-properties-page-size = Seitengröße:
pdfjs-document-properties-page-size-unit-inches = Zoll
pdfjs-document-properties-page-size-unit-millimeters = mm
pdfjs-document-properties-page-size-orientation-portrait = Hochformat
pdfjs-document-properties-page-size-orientation-landscape = Querformat
pdfjs-document-properties-page-size-name-a-three = A3
pdfjs-document-properties-page-size-name-a-four = A4
pdfjs-document-properties-page-size-name-letter = Letter
pdfjs-document-properties-page-size-name-legal = Legal
pdfjs-document-properties-page-size-dimension-string = { $width } × { $height } { $unit } ({ $orientation })
pdfjs-document-properties-page-size-dimension-name-string = { $width } × { $height } { $unit } ({ $name }, { $orientation })
pdfjs-document-properties-linearized = Schnelle Webansicht:
pdfjs-document-properties-linearized-yes = Ja
pdfjs-document-properties-linearized-no = Nein
pdfjs-document-properties-close-button = Schließen

## Printing

pdfjs-print-progress-message = Der Druck wird vorbereitet …
pdfjs-print-progress-percent = { $progress } %
pdfjs-print-progress-close-button = Abbrechen
pdfjs-printing-not-supported = Dieser Browser kann nicht alles drucken.
pdfjs-printing-not-ready = Das Dokument ist noch nicht ganz geladen und kann noch nicht gedruckt werden.

## Search

pdfjs-findbar-button =
    .title = Im Dokument suchen
pdfjs-findbar-button-label = Suchen
pdfjs-find-input =
    .title = Suchen
    .placeholder = Im Dokument suchen …
pdfjs-find-previous-button =
    .title = Zum vorherigen Treffer
pdfjs-find-previous-button-label = Zurück
pdfjs-find-next-button =
    .title = Zum nächsten Treffer
pdfjs-find-next-button-label = Weiter
pdfjs-find-highlight-checkbox = Alle hervorheben
pdfjs-find-match-case-checkbox-label = Groß- und Kleinschreibung beachten
pdfjs-find-match-diacritics-checkbox-label = Akzente beachten
pdfjs-find-entire-word-checkbox-label = Ganze Wörter
pdfjs-find-reached-top = Anfang des Dokuments erreicht, es geht am Ende weiter
pdfjs-find-reached-bottom = Ende des Dokuments erreicht, es geht am Anfang weiter
pdfjs-find-match-count =
    { $total ->
        [one] { $current } von { $total } Treffer
       *[other] { $current } von { $total } Treffern
    }
pdfjs-find-match-count-limit =
    { $limit ->
        [one] Mehr als { $limit } Treffer
       *[other] Mehr als { $limit } Treffer
    }
pdfjs-find-not-found = Nicht gefunden

## Loading and errors

pdfjs-loading-error = Das Dokument konnte nicht geladen werden.
pdfjs-invalid-file-error = Die Datei ist beschädigt oder kein gültiges PDF.
pdfjs-missing-file-error = Die Datei fehlt.
pdfjs-unexpected-response-error = Der Server hat unerwartet geantwortet.
pdfjs-rendering-error = Die Seite konnte nicht gezeichnet werden.
pdfjs-web-fonts-disabled = Der Browser lässt eingebettete Schriften nicht zu.

## Annotations on the page

pdfjs-annotation-date-time-string = { DATETIME($dateObj, dateStyle: "short", timeStyle: "medium") }
pdfjs-text-annotation-type =
    .alt =
        { $type ->
            [Comment] Kommentar
            [Help] Hilfe
            [Insert] Einfügung
            [Key] Schlüssel
            [NewParagraph] Neuer Absatz
            [Paragraph] Absatz
           *[other] Notiz
        }
pdfjs-show-comment-button =
    .title = Kommentar zeigen

## Password

pdfjs-password-label = Gib das Kennwort ein, um dieses Dokument zu öffnen.
pdfjs-password-invalid = Das Kennwort stimmt nicht. Versuche es noch einmal.
pdfjs-password-ok-button = OK
pdfjs-password-cancel-button = Abbrechen

## Annotation editors

pdfjs-editor-free-text-button =
    .title = Text
pdfjs-editor-free-text-button-label = Text
pdfjs-editor-color-picker-free-text-input =
    .title = Textfarbe ändern
pdfjs-editor-ink-button =
    .title = Zeichnen
pdfjs-editor-ink-button-label = Zeichnen
pdfjs-editor-color-picker-ink-input =
    .title = Stiftfarbe ändern
pdfjs-editor-stamp-button =
    .title = Bilder einfügen oder ändern
pdfjs-editor-stamp-button-label = Bilder einfügen oder ändern
pdfjs-editor-highlight-button =
    .title = Hervorheben
pdfjs-editor-highlight-button-label = Hervorheben
pdfjs-highlight-floating-button1 =
    .title = Hervorheben
    .aria-label = Hervorheben
pdfjs-highlight-floating-button-label = Hervorheben
pdfjs-comment-floating-button =
    .title = Kommentieren
    .aria-label = Kommentieren
pdfjs-comment-floating-button-label = Kommentieren
pdfjs-editor-comment-button =
    .title = Kommentieren
    .aria-label = Kommentieren
pdfjs-editor-comment-button-label = Kommentieren
pdfjs-editor-signature-button =
    .title = Unterschrift einfügen
pdfjs-editor-signature-button-label = Unterschrift einfügen
pdfjs-editor-highlight-editor =
    .aria-label = Hervorhebung
pdfjs-editor-ink-editor =
    .aria-label = Zeichnung
pdfjs-editor-signature-editor1 =
    .aria-description = Unterschrift: { $description }
pdfjs-editor-stamp-editor =
    .aria-label = Bild
pdfjs-editor-remove-ink-button =
    .title = Zeichnung entfernen
pdfjs-editor-remove-freetext-button =
    .title = Text entfernen
pdfjs-editor-remove-stamp-button =
    .title = Bild entfernen
pdfjs-editor-remove-highlight-button =
    .title = Hervorhebung entfernen
pdfjs-editor-remove-signature-button =
    .title = Unterschrift entfernen
pdfjs-editor-free-text-color-input = Farbe
pdfjs-editor-free-text-size-input = Größe
pdfjs-editor-ink-color-input = Farbe
pdfjs-editor-ink-thickness-input = Strichstärke
pdfjs-editor-ink-opacity-input = Deckkraft
pdfjs-editor-stamp-add-image-button =
    .title = Bild einfügen
pdfjs-editor-stamp-add-image-button-label = Bild einfügen
pdfjs-editor-free-highlight-thickness-input = Strichstärke
pdfjs-editor-free-highlight-thickness-title =
    .title = Strichstärke für alles, was kein Text ist
pdfjs-free-text2 =
    .aria-label = Texteingabe
    .default-content = Schreib hier …
pdfjs-editor-resizer-top-left =
    .aria-label = Größe ändern: Ecke oben links
pdfjs-editor-resizer-top-middle =
    .aria-label = Größe ändern: oberer Rand
pdfjs-editor-resizer-top-right =
    .aria-label = Größe ändern: Ecke oben rechts
pdfjs-editor-resizer-middle-right =
    .aria-label = Größe ändern: rechter Rand
pdfjs-editor-resizer-bottom-right =
    .aria-label = Größe ändern: Ecke unten rechts
pdfjs-editor-resizer-bottom-middle =
    .aria-label = Größe ändern: unterer Rand
pdfjs-editor-resizer-bottom-left =
    .aria-label = Größe ändern: Ecke unten links
pdfjs-editor-resizer-middle-left =
    .aria-label = Größe ändern: linker Rand
pdfjs-editor-highlight-colorpicker-label = Farbe der Hervorhebung
pdfjs-editor-colorpicker-button =
    .title = Farbe ändern
pdfjs-editor-colorpicker-dropdown =
    .aria-label = Farben
pdfjs-editor-colorpicker-yellow =
    .title = Gelb
pdfjs-editor-colorpicker-green =
    .title = Grün
pdfjs-editor-colorpicker-blue =
    .title = Blau
pdfjs-editor-colorpicker-pink =
    .title = Rosa
pdfjs-editor-colorpicker-red =
    .title = Rot
pdfjs-editor-highlight-show-all-button-label = Alle zeigen
pdfjs-editor-highlight-show-all-button =
    .title = Alle zeigen
pdfjs-editor-highlight-added-alert = Hervorhebung eingefügt
pdfjs-editor-freetext-added-alert = Text eingefügt
pdfjs-editor-ink-added-alert = Zeichnung eingefügt
pdfjs-editor-stamp-added-alert = Bild eingefügt
pdfjs-editor-signature-added-alert = Unterschrift eingefügt
pdfjs-editor-undo-bar-message-highlight = Hervorhebung entfernt
pdfjs-editor-undo-bar-message-freetext = Text entfernt
pdfjs-editor-undo-bar-message-ink = Zeichnung entfernt
pdfjs-editor-undo-bar-message-stamp = Bild entfernt
pdfjs-editor-undo-bar-message-signature = Unterschrift entfernt
pdfjs-editor-undo-bar-message-comment = Kommentar entfernt
pdfjs-editor-undo-bar-message-multiple =
    { $count ->
        [one] { $count } Anmerkung entfernt
       *[other] { $count } Anmerkungen entfernt
    }
pdfjs-editor-undo-bar-undo-button =
    .title = Rückgängig
pdfjs-editor-undo-bar-undo-button-label = Rückgängig
pdfjs-editor-undo-bar-close-button =
    .title = Schließen
pdfjs-editor-undo-bar-close-button-label = Schließen

## Comments

pdfjs-editor-comments-sidebar-title =
    { $count ->
        [one] Kommentar
       *[other] Kommentare
    }
pdfjs-editor-comments-sidebar-close-button =
    .title = Seitenleiste schließen
    .aria-label = Seitenleiste schließen
pdfjs-editor-comments-sidebar-close-button-label = Seitenleiste schließen
pdfjs-editor-comments-sidebar-no-comments1 = Ist dir etwas aufgefallen? Hebe es hervor und schreib einen Kommentar dazu.
pdfjs-editor-comments-sidebar-no-comments-link = Mehr erfahren
pdfjs-editor-edit-comment-popup-button-label = Kommentar bearbeiten
pdfjs-editor-edit-comment-popup-button =
    .title = Kommentar bearbeiten
pdfjs-editor-delete-comment-popup-button-label = Kommentar entfernen
pdfjs-editor-delete-comment-popup-button =
    .title = Kommentar entfernen
pdfjs-editor-edit-comment-dialog-title-when-editing = Kommentar bearbeiten
pdfjs-editor-edit-comment-dialog-save-button-when-editing = Übernehmen
pdfjs-editor-edit-comment-dialog-title-when-adding = Kommentar hinzufügen
pdfjs-editor-edit-comment-dialog-save-button-when-adding = Hinzufügen
pdfjs-editor-edit-comment-dialog-text-input =
    .placeholder = Schreib hier …
pdfjs-editor-edit-comment-dialog-cancel-button = Abbrechen
pdfjs-editor-add-comment-button =
    .title = Kommentar hinzufügen

## Alternative texts of images

pdfjs-editor-alt-text-button =
    .aria-label = Alternativtext
pdfjs-editor-alt-text-button-label = Alternativtext
pdfjs-editor-alt-text-edit-button =
    .aria-label = Alternativtext bearbeiten
pdfjs-editor-alt-text-dialog-label = Wähle eine Möglichkeit
pdfjs-editor-alt-text-dialog-description = Ein Alternativtext hilft, wenn jemand das Bild nicht sehen kann oder es nicht geladen wird.
pdfjs-editor-alt-text-add-description-label = Beschreibung hinzufügen
pdfjs-editor-alt-text-add-description-description = Ein bis zwei Sätze genügen: was zu sehen ist, wo, und was geschieht.
pdfjs-editor-alt-text-mark-decorative-label = Nur Schmuck
pdfjs-editor-alt-text-mark-decorative-description = Für Bilder ohne eigenen Inhalt, etwa Rahmen oder Wasserzeichen.
pdfjs-editor-alt-text-cancel-button = Abbrechen
pdfjs-editor-alt-text-save-button = Speichern
pdfjs-editor-alt-text-decorative-tooltip = Als Schmuck gekennzeichnet
pdfjs-editor-alt-text-textarea =
    .placeholder = Zum Beispiel: „Ein junger Mann setzt sich zum Essen an einen Tisch“
pdfjs-editor-new-alt-text-dialog-edit-label = Alternativtext bearbeiten (Bildbeschreibung)
pdfjs-editor-new-alt-text-dialog-add-label = Alternativtext hinzufügen (Bildbeschreibung)
pdfjs-editor-new-alt-text-textarea =
    .placeholder = Schreib deine Beschreibung hier …
pdfjs-editor-new-alt-text-description = Eine kurze Beschreibung für alle, die das Bild nicht sehen können oder bei denen es nicht geladen wird.
pdfjs-editor-new-alt-text-disclaimer1 = Dieser Alternativtext ist automatisch entstanden und kann ungenau sein.
pdfjs-editor-new-alt-text-disclaimer-learn-more-url = Mehr erfahren
pdfjs-editor-new-alt-text-create-automatically-button-label = Alternativtext automatisch erstellen
pdfjs-editor-new-alt-text-not-now-button = Nicht jetzt
pdfjs-editor-new-alt-text-error-title = Der Alternativtext konnte nicht automatisch erstellt werden
pdfjs-editor-new-alt-text-error-description = Schreib selbst einen Alternativtext oder versuche es später noch einmal.
pdfjs-editor-new-alt-text-error-close-button = Schließen
pdfjs-editor-new-alt-text-ai-model-downloading-progress = Das Sprachmodell für Alternativtexte wird geladen ({ $downloadedSize } von { $totalSize } MB)
    .aria-valuetext = Das Sprachmodell für Alternativtexte wird geladen ({ $downloadedSize } von { $totalSize } MB)
pdfjs-editor-new-alt-text-added-button =
    .aria-label = Alternativtext vorhanden
pdfjs-editor-new-alt-text-added-button-label = Alternativtext vorhanden
pdfjs-editor-new-alt-text-missing-button =
    .aria-label = Alternativtext fehlt
pdfjs-editor-new-alt-text-missing-button-label = Alternativtext fehlt
pdfjs-editor-new-alt-text-to-review-button =
    .aria-label = Alternativtext prüfen
pdfjs-editor-new-alt-text-to-review-button-label = Alternativtext prüfen
pdfjs-editor-new-alt-text-generated-alt-text-with-disclaimer = Automatisch erstellt: { $generatedAltText }
pdfjs-image-alt-text-settings-button =
    .title = Einstellungen für Alternativtexte
pdfjs-image-alt-text-settings-button-label = Einstellungen für Alternativtexte
pdfjs-editor-alt-text-settings-dialog-label = Einstellungen für Alternativtexte
pdfjs-editor-alt-text-settings-automatic-title = Automatischer Alternativtext
pdfjs-editor-alt-text-settings-create-model-button-label = Alternativtext automatisch erstellen
pdfjs-editor-alt-text-settings-create-model-description = Schlägt Beschreibungen vor für alle, die das Bild nicht sehen können oder bei denen es nicht geladen wird.
pdfjs-editor-alt-text-settings-editor-title = Eingabe des Alternativtextes
pdfjs-editor-alt-text-settings-show-dialog-button-label = Beim Einfügen eines Bildes gleich nach dem Alternativtext fragen
pdfjs-editor-alt-text-settings-show-dialog-description = So bekommen alle deine Bilder einen Alternativtext.
pdfjs-editor-alt-text-settings-close-button = Schließen

## Handwritten signatures

pdfjs-editor-add-signature-container =
    .aria-label = Unterschriften einfügen und verwalten
pdfjs-editor-signature-add-signature-button =
    .title = Neue Unterschrift
pdfjs-editor-signature-add-signature-button-label = Neue Unterschrift
pdfjs-editor-add-saved-signature-button =
    .title = Gespeicherte Unterschrift: { $description }
pdfjs-editor-add-signature-dialog-label = Hier entsteht eine Unterschrift für ein PDF. Ihr Name dient auch als Alternativtext; auf Wunsch bleibt sie für das nächste Mal gespeichert.
pdfjs-editor-add-signature-dialog-title = Unterschrift hinzufügen
pdfjs-editor-add-signature-type-button = Tippen
    .title = Tippen
pdfjs-editor-add-signature-draw-button = Zeichnen
    .title = Zeichnen
pdfjs-editor-add-signature-image-button = Bild
    .title = Bild
pdfjs-editor-add-signature-type-input =
    .aria-label = Unterschrift tippen
    .placeholder = Tippe deine Unterschrift
pdfjs-editor-add-signature-draw-placeholder = Zeichne deine Unterschrift
pdfjs-editor-add-signature-draw-thickness-range-label = Strichstärke
pdfjs-editor-add-signature-draw-thickness-range =
    .title = Strichstärke: { $thickness }
pdfjs-editor-add-signature-image-placeholder = Zieh eine Bilddatei hierher
pdfjs-editor-add-signature-image-browse-link =
    { PLATFORM() ->
        [macos] Oder wähle eine Bilddatei
       *[other] Oder wähle eine Bilddatei
    }
pdfjs-editor-add-signature-description-label = Beschreibung (Alternativtext)
pdfjs-editor-add-signature-description-input =
    .title = Beschreibung (Alternativtext)
pdfjs-editor-add-signature-description-default-when-drawing = Unterschrift
pdfjs-editor-add-signature-clear-button-label = Unterschrift leeren
pdfjs-editor-add-signature-clear-button =
    .title = Unterschrift leeren
pdfjs-editor-add-signature-save-checkbox = Unterschrift speichern
pdfjs-editor-add-signature-save-warning-message = Es sind schon 5 Unterschriften gespeichert. Entferne eine, um eine weitere zu speichern.
pdfjs-editor-add-signature-image-upload-error-title = Das Bild konnte nicht geladen werden
pdfjs-editor-add-signature-image-upload-error-description = Prüfe die Verbindung oder versuche es mit einem anderen Bild.
pdfjs-editor-add-signature-image-no-data-error-title = Aus diesem Bild lässt sich keine Unterschrift machen
pdfjs-editor-add-signature-image-no-data-error-description = Versuche es mit einem anderen Bild.
pdfjs-editor-add-signature-error-close-button = Schließen
pdfjs-editor-add-signature-cancel-button = Abbrechen
pdfjs-editor-add-signature-add-button = Hinzufügen
pdfjs-editor-delete-signature-button1 =
    .title = Gespeicherte Unterschrift entfernen
pdfjs-editor-delete-signature-button-label1 = Gespeicherte Unterschrift entfernen
pdfjs-editor-add-signature-edit-button-label = Beschreibung bearbeiten
pdfjs-editor-edit-signature-dialog-title = Beschreibung bearbeiten
pdfjs-editor-edit-signature-update-button = Übernehmen

## Sidebar

pdfjs-current-outline-item-button =
    .title = Aktuelles Lesezeichen suchen
pdfjs-current-outline-item-button-label = Aktuelles Lesezeichen
pdfjs-additional-layers = Weitere Ebenen
pdfjs-thumb-page-title1 =
    .title = Seite { $page } von { $total }
pdfjs-thumb-page-canvas =
    .aria-label = Vorschau von Seite { $page }
pdfjs-thumb-page-checkbox1 =
    .title = Seite { $page } auswählen
pdfjs-toggle-views-manager-button1 =
    .title = Seiten verwalten
pdfjs-toggle-views-manager-notification-button =
    .title = Seitenleiste ein- oder ausblenden (mit Seiten, Lesezeichen, Anlagen oder Ebenen)
pdfjs-toggle-views-manager-button1-label = Seiten verwalten
pdfjs-views-manager-sidebar =
    .aria-label = Seitenleiste
pdfjs-views-manager-sidebar-resizer =
    .aria-label = Breite der Seitenleiste ändern
pdfjs-views-manager-view-selector-button =
    .title = Ansichten
pdfjs-views-manager-view-selector-button-label = Ansichten
pdfjs-views-manager-pages-title = Seiten
pdfjs-views-manager-outlines-title1 = Lesezeichen
    .title = Lesezeichen (Doppelklick klappt alle auf oder zu)
pdfjs-views-manager-attachments-title = Anlagen
pdfjs-views-manager-layers-title1 = Ebenen
    .title = Ebenen (Doppelklick setzt alle Ebenen zurück)
pdfjs-views-manager-pages-option-label = Seiten
pdfjs-views-manager-outlines-option-label = Lesezeichen
pdfjs-views-manager-attachments-option-label = Anlagen
pdfjs-views-manager-layers-option-label = Ebenen
pdfjs-views-manager-add-file-button =
    .title = Datei hinzufügen
pdfjs-views-manager-add-file-button-label = Datei hinzufügen
pdfjs-views-manager-pages-status-action-label =
    { $count ->
        [one] { $count } ausgewählt
       *[other] { $count } ausgewählt
    }
pdfjs-views-manager-pages-status-none-action-label = Seiten auswählen
pdfjs-views-manager-pages-status-action-button-label = Verwalten
pdfjs-views-manager-pages-status-copy-button-label = Kopieren
pdfjs-views-manager-pages-status-cut-button-label = Ausschneiden
pdfjs-views-manager-pages-status-delete-button-label = Löschen
pdfjs-views-manager-pages-status-export-selected-button-label = Auswahl exportieren …
pdfjs-views-manager-status-undo-cut-label =
    { $count ->
        [one] 1 Seite ausgeschnitten
       *[other] { $count } Seiten ausgeschnitten
    }
pdfjs-views-manager-pages-status-undo-copy-label =
    { $count ->
        [one] 1 Seite kopiert
       *[other] { $count } Seiten kopiert
    }
pdfjs-views-manager-pages-status-undo-delete-label =
    { $count ->
        [one] 1 Seite gelöscht
       *[other] { $count } Seiten gelöscht
    }
pdfjs-views-manager-status-undo-button-label = Rückgängig
pdfjs-views-manager-status-done-button-label = Fertig
pdfjs-views-manager-status-close-button =
    .title = Schließen
pdfjs-views-manager-status-close-button-label = Schließen
pdfjs-views-manager-paste-button-label = Einfügen
pdfjs-views-manager-paste-button-before =
    .title = Vor der ersten Seite einfügen
pdfjs-views-manager-paste-button-after =
    .title = Nach Seite { $page } einfügen
pdfjs-new-badge-content = NEU
pdfjs-views-manager-waiting-for-file = Datei wird geladen …

## Digital signatures

pdfjs-digital-signature-properties-button =
    .title = Digitale Signatur
    .aria-label = Digitale Signatur
pdfjs-digital-signature-properties-button-label = Digitale Signatur
pdfjs-digital-signature-properties-banner-verified = Das Dokument trägt eine gültige digitale Signatur
pdfjs-digital-signature-properties-banner-unknown =
    { $count ->
        [one] Das Dokument ist signiert, aber { $count } Signatur ließ sich nicht prüfen
       *[other] Das Dokument ist signiert, aber { $count } Signaturen ließen sich nicht prüfen
    }
pdfjs-digital-signature-properties-banner-untrusted =
    { $count ->
        [one] Das Dokument ist mit { $count } Zertifikat signiert, dem nicht vertraut wird
       *[other] Das Dokument ist mit { $count } Zertifikaten signiert, denen nicht vertraut wird
    }
pdfjs-digital-signature-properties-banner-expired =
    { $count ->
        [one] Das Dokument ist mit { $count } abgelaufenen Zertifikat signiert
       *[other] Das Dokument ist mit { $count } abgelaufenen Zertifikaten signiert
    }
pdfjs-digital-signature-properties-banner-invalid =
    { $count ->
        [one] Das Dokument enthält { $count } ungültige digitale Signatur
       *[other] Das Dokument enthält { $count } ungültige digitale Signaturen
    }
pdfjs-digital-signature-properties-banner-revoked =
    { $count ->
        [one] Das Dokument ist mit { $count } gesperrten Zertifikat signiert
       *[other] Das Dokument ist mit { $count } gesperrten Zertifikaten signiert
    }
pdfjs-digital-signature-properties-status-verified = Status: Signatur geprüft
pdfjs-digital-signature-properties-status-invalid = Status: Signatur ungültig
pdfjs-digital-signature-properties-status-unknown = Status: nicht prüfbar (wird nicht unterstützt)
pdfjs-digital-signature-properties-certificate-trusted = Zertifikat: vertrauenswürdig ({ $issuer })
pdfjs-digital-signature-properties-certificate-unknown = Zertifikat: nicht vorhanden
pdfjs-digital-signature-properties-certificate-untrusted = Zertifikat: nicht vertrauenswürdig
pdfjs-digital-signature-properties-certificate-untrusted-unknown-issuer = Zertifikat: unbekannter Aussteller ({ $issuer })
pdfjs-digital-signature-properties-certificate-untrusted-self-signed = Zertifikat: selbst ausgestellt ({ $issuer })
pdfjs-digital-signature-properties-certificate-untrusted-untrusted-issuer = Zertifikat: Aussteller nicht vertrauenswürdig ({ $issuer })
pdfjs-digital-signature-properties-certificate-expired = Zertifikat: abgelaufen
pdfjs-digital-signature-properties-certificate-expired-with-date = Zertifikat: abgelaufen ({ DATETIME($dateObj, dateStyle: "medium") })
pdfjs-digital-signature-properties-certificate-revoked = Zertifikat: gesperrt
pdfjs-digital-signature-properties-view-certificate = Zertifikat zeigen
pdfjs-digital-signature-properties-reason = Grund: { $reason }
pdfjs-digital-signature-properties-timestamp = Zeitstempel: { DATETIME($dateObj, dateStyle: "short", timeStyle: "medium") }
pdfjs-digital-signature-properties-sub-signatures =
    { $count ->
        [one] Weitere Signatur ({ $count })
       *[other] Weitere Signaturen ({ $count })
    }
