/*
 * Runs the field detection against small pages built for each case and compares the finds with
 * expected kinds, names, labels or edges. Drawn pages reach detectFields as PDF content plus a
 * list of text items, while scans are painted as gray pixels and pass through readPicture before
 * detectFieldsOn. Page coordinates are points counted from the bottom left, picture coordinates
 * are pixels counted from the top left. The set handed to a detection holds the names in use and
 * is added to, so cases start with an empty one unless the names themselves are tested.
 */
import { describe, expect, it } from 'vitest';
import { createPdf, loadPdf, savePdf } from '../../pdf/document.ts';
import { embedAppFont } from '../../pdf/fonts/app-font.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { createFields } from '../fields/create-field.ts';
import { uniqueFieldName } from '../fields/field-names.ts';
import { widgetColor, widgetRect } from '../fields/field-style.ts';
import { allFields } from '../fields/form-fields.ts';
import { detectFields, detectFieldsOn } from './detect-fields.ts';
import { formPage, formText } from './form-fixture.ts';
import { readPicture } from './scans/read-picture.ts';
import { findPrint } from './scans/scan-print.ts';

describe('detectFields', () => {
  // The bars between the groups are printed on the page and would show through beneath typed
  // digits. Only the first of the two lines has such bars, so only its field is expected to have a
  // background.
  it('covers the strokes between the groups of an account number, which would join an entry as ones', async () => {
    // The second line is the control: the same kind of spaced underscores, but no bars. The lines
    // land at heights 500 and 450, far enough apart to stay two separate places.
    const lines = ['IBAN: DE _ _ | _ _ _ _ | _ _ _ _ | _ _ _ _ | _ _', 'BIC: _ _ _ _ _ _ _ _'];
    const { pdf, items } = await formPage(
      '',
      lines.map((line, index) => formText(line, 50, 500 - 50 * index)),
    );
    // The finds have to be turned into real form fields first, because the background belongs to
    // the finished widget. The later lines read it back from the document, not from the finds.
    await createFields(pdf, detectFields(pdf, 0, items, new Set()));
    // A BG entry lists color components: [1] is a single gray component at full brightness, which
    // is white, and an empty list means no background. Of the rectangle only the left edge is
    // kept, rounded, as it shows where the place begins.
    const fills = allFields(pdf).map(({ name, dict }) => [
      name,
      widgetColor(dict, 'BG'),
      Math.round(widgetRect(dict)[0]),
    ]);
    // It begins at the printed "DE": whoever enters the whole number would have that twice.
    expect(fills).toEqual([
      ['iban', [1], 85],
      ['bic', [], 76],
    ]);
  });

  // The drawing is full of closed rectangles and level lines, the very shapes that count as frames
  // and writing lines elsewhere. Their measuring marks are what tells this sketch from a form, so
  // changes to the drawing should keep them.
  it('finds places around a measured sketch, but none between its lines', async () => {
    // Takes four numbers, two for each end: stroke(90, 270, 350, 270) gives "90 270 m 350 270 l S
    // ". The blank at the end matters, since the pieces are later joined without a separator.
    const stroke = (...ends: number[]) => `${ends.slice(0, 2).join(' ')} m ${ends.slice(2).join(' ')} l S `;
    // A slanted mark of four points each way, centred on the measuring line: tick(100, 270) runs
    // from 98 268 to 102 272.
    const tick = (x: number, y: number) => stroke(x - 2, y - 2, x + 2, y + 2);
    // A filled triangle with its tip at y and a base four points wide at end. With arrow(300, 306)
    // the tip points down to 300, with arrow(400, 394) it points up to 400, so the two close the
    // upright measuring line at both ends.
    const arrow = (y: number, end: number) => `60 ${y} m 58 ${end} l 62 ${end} l h f `;
    // Two rooms of 120 by 100 share the wall at x 220, with a small rectangle in one and a line in
    // the other. Below them a line measures the widths, its ticks at the walls 100, 220 and 340;
    // to the left another measures the height from 300 to 400.
    const sketch = [
      ['100 300 120 100 re S 220 300 120 100 re S 120 320 80 20 re S ', stroke(230, 330, 320, 330)],
      [stroke(90, 270, 350, 270), tick(100, 270), tick(220, 270), tick(340, 270)],
      [stroke(60, 300, 60, 400), arrow(300, 306), arrow(400, 394)],
    ].flat();
    // The last rectangle, 240 by 20 at height 200, lies outside the sketch and has a word to its
    // left. It proves that the page isn't skipped as a whole because of the drawing above.
    const { pdf, items } = await formPage(`${sketch.join('')} 100 200 240 20 re S`, [formText('Raum', 60, 206)]);
    expect(detectFields(pdf, 0, items, new Set()).map(({ name }) => name)).toEqual(['raum']);
  });

  // A row holds a title, page content in PDF path operators, the text items, and the finds as
  // "kind name reason left bottom right top", parted by semicolons. An empty last string expects
  // no find. The first rows show the margins: a frame drawn as 50 500 200 20 yields 51 501 249
  // 519, one point inside its lines, while a tick box of 10 by 10 keeps its edges 50 500 60 510. A
  // place on a line at 500 spans 501 to 516, or up to 535 where people sign.
  it.each([
    [
      'a small square',
      '50 500 10 10 re S',
      [formText('links', 20, 501), formText('rechts', 64, 501)],
      'checkbox rechts Kästchen 50 500 60 510',
    ],
    ['a square without words', '50 500 10 10 re S', [], 'checkbox auswahl Kästchen 50 500 60 510'],
    ['a frame', '50 500 200 20 re S', [formText('Größe:', 10, 506)], 'text grosse Rahmen 51 501 249 519'],
    ['a high frame', '50 500 200 41 re S', [], 'multiline feld Großer Rahmen 51 501 249 540'],
    ['a shaded area', '50 500 200 20 re f', [], ''],
    [
      'a line to sign on',
      '150 500 m 250 500 l S',
      [formText('Unterschrift', 80, 502)],
      'signature unterschrift Schreiblinie 150 501 250 535',
    ],
    [
      'a line for a date',
      '150 500 m 250 500 l S',
      [formText('Geburtsdatum', 80, 502)],
      'date geburtsdatum Schreiblinie 150 501 250 516',
    ],
    [
      'a line for place and date',
      '150 500 m 250 500 l S',
      [formText('Ort, Datum', 150, 488)],
      'text ort_datum Schreiblinie 150 501 250 516',
    ],
    [
      'a short line as low as the lower edge of a line of text',
      '150 494.4 m 190 494.4 l S',
      [formText('Klasse:', 110, 500, 11, 38)],
      'text klasse Schreiblinie 150 495.4 190 510.4',
    ],
    [
      'a second line that shares the words before the first, below words with places of their own',
      '',
      [
        formText('☐ Darf allein nach Hause gehen', 50, 512),
        formText('Abgeholt wird es von ________________', 50, 500),
        formText('Termine: 3 × ______ € = ________ €', 50, 484),
      ],
      'checkbox darf_allein_nach_hause_gehen Kästchen; text abgeholt_wird_es_von Unterstriche; text termine_3 Unterstriche; text termine_3_2 Unterstriche',
    ],
    [
      'numbered questions above the lines for their answers, and a place that begins in the next line',
      '',
      [
        formText('Name: ________________ Datum:', 50, 566),
        formText('____________', 50, 552),
        formText('1. Wie heißt das Gestein im', 50, 540),
        formText('Inneren?', 65, 528),
        formText('________________', 50, 514),
        formText('2. Nenne zwei Vulkane.', 50, 500),
        formText('________________', 50, 486),
        formText('3. Der __________ liegt auf Sizilien.', 50, 472),
      ],
      'text name Unterstriche; date datum Unterstriche; text 1_wie_heisst_das_gestein_im_inneren Unterstriche; text 2_nenne_zwei_vulkane Unterstriche; text 3_der Unterstriche',
    ],
    [
      'words that are struck out, alone and in a row of a table',
      '50 603 m 150 603 l S 50 500 300 20 re 200 500 m 200 520 l S 54 509 80 1 re f',
      [formText('Kaution (entfällt)', 50, 600, 10, 100), formText('Kaution (neu)', 54, 506, 10, 80)],
      'text kaution_neu Rahmen 201 501 349 519',
    ],
    [
      'two lines to sign on, of which one has its words a little to the left',
      '50 500 m 200 500 l 220 500 m 370 500 l S',
      [formText('Ort, Datum', 50, 488), formText('Unterschrift', 200, 488)],
      'text ort_datum Schreiblinie; signature unterschrift Schreiblinie',
    ],
    [
      'a line to sign on right below boxes to tick, which keeps the words under it',
      '',
      [
        formText('Schwimmen: ☐ ja ☐ nein', 50, 521),
        formText('____________________________', 50, 500),
        formText('Ort, Datum', 50, 479),
      ],
      'checkbox schwimmen_ja Kästchen; checkbox schwimmen_nein Kästchen; text ort_datum Unterstriche',
    ],
    [
      'an answer that says all by itself below a place for something else',
      '',
      [
        formText('Telefon: ____________________', 50, 540),
        formText('☐ Ja, ich möchte den Newsletter', 50, 522),
        formText('☐ Nein', 50, 504),
      ],
      'text telefon Unterstriche; checkbox ja_ich_mochte_den_newsletter Kästchen; checkbox nein Kästchen',
    ],
    [
      'places behind a price or a unit, which are no names of rows',
      '50 480 400 60 re 150 480 m 150 540 l 250 480 m 250 540 l 350 480 m 350 540 l 50 500 m 450 500 l 50 520 m 450 520 l S',
      [
        ...['Artikel', 'Menge', 'Preis', 'Summe'].map((head, column) => formText(head, 54 + 100 * column, 526)),
        formText('Mütze', 54, 506),
        formText('15,75', 254, 506),
        formText('Honig', 54, 486),
        formText('Stk.', 254, 486),
      ],
      'text mutze_menge Rahmen; text mutze_summe Rahmen; text honig_menge Rahmen; text honig_summe Rahmen',
    ],
    [
      'captions of two lines, and one line below another that has a place of its own',
      '150 500 m 250 500 l S 150 460 m 250 460 l S 150 448 m 250 448 l S',
      [
        formText('Zweck der Reise und', 50, 513),
        formText('besuchte Firma:', 50, 502),
        formText('Name', 50, 462),
        formText('geboren', 50, 450),
      ],
      'text zweck_der_reise_und_besuchte_firma Schreiblinie; text name Schreiblinie; text geboren Schreiblinie',
    ],
    ['a word that only sounds like a date', '50 500 200 20 re S', [formText('Bankdaten', 0, 506)], 'text bankdaten'],
    ['a frame around words', '50 500 200 20 re S', [formText('Persönliche Angaben', 54, 506)], ''],
    [
      'a frame with its label in it',
      '50 500 200 20 re S',
      [formText('Name:', 54, 506)],
      'text name Rahmen 80 501 249 519',
    ],
    [
      'the cells of a table, not its frame',
      '50 500 200 60 re S 150 500 m 150 560 l S',
      [formText('Anschrift', 54, 546)],
      'multiline anschrift Großer Rahmen 151 501 249 559',
    ],
    [
      'boxes for an account number, of which the first two are printed',
      '100 500 14 14 re 114 500 14 14 re 128 500 14 14 re 142 500 14 14 re 156 500 14 14 re 170 500 14 14 re 184 500 14 14 re 198 500 14 14 re S',
      [formText('IBAN', 100, 520), formText('D', 104, 503), formText('E', 118, 503)],
      'text iban Rahmen 128 500 212 514',
    ],
    [
      'boxes for single letters',
      '100 500 14 14 re 114 500 14 14 re 128 500 14 14 re 142 500 14 14 re S',
      [formText('Geburtsdatum', 30, 503)],
      'text geburtsdatum Rahmen 100 500 156 514',
    ],
    [
      'boxes in a font of their own between their words',
      '',
      [
        formText('Als:', 50, 500),
        formText('□', 75, 500, 10, 6),
        formText('Kind', 83, 500),
        formText('□', 104, 500, 10, 6),
        formText('Rentner', 112, 500),
      ],
      'checkbox kind Kästchen; checkbox rentner Kästchen',
    ],
    [
      'one place for the groups of an account number',
      '',
      [formText('IBAN: DE__ ____ ____ ____ ____ __', 50, 500), formText('IBAN _ _ _ _ _ _ BIC _ _ _ _ _ _', 50, 400)],
      'text iban Unterstriche; text iban_2 Unterstriche; text bic Unterstriche',
    ],
    [
      'boxes that are letters',
      '',
      [formText('☐ Ja ☐ Nein', 50, 500), formText('was zu zeigen war. □', 50, 400)],
      'checkbox ja Kästchen; checkbox nein Kästchen',
    ],
    [
      'boxes made of brackets, one parted at its wide blank, and brackets that are none',
      '',
      [
        formText('( ) bar [ ] Karte', 50, 500),
        formText('Essen: (', 50, 450),
        formText(' ', 90, 450, 10, 12),
        formText(') vegan', 102, 450),
        formText('Funktion f( ) von x', 50, 400),
      ],
      'checkbox bar Kästchen; checkbox karte Kästchen; checkbox vegan Kästchen',
    ],
    [
      'boxes behind their words',
      '',
      [
        formText('Haustiere: ja', 50, 500),
        formText('nein', 140, 500),
        formText('☐', 120, 500),
        formText('☐', 165, 500),
        formText('Name: __________', 300, 500),
        formText('Mitglied ja [ ] nein [ ]', 50, 450),
        formText('Newsletter gewünscht? □', 50, 400),
      ],
      'text name Unterstriche; checkbox haustiere_ja Kästchen; checkbox haustiere_nein Kästchen; checkbox mitglied_ja Kästchen; checkbox mitglied_nein Kästchen; checkbox newsletter_gewunscht Kästchen',
    ],
    [
      'drawn boxes behind their words, boxes before the words of a place, and boxes in columns',
      '114 500 9 9 re S 151 500 9 9 re S',
      [
        formText('Haustier: ja', 50, 500),
        formText('nein', 127, 500),
        formText('Herr ☐ Frau ☐ Titel: ________', 50, 450),
        formText('Balkon ☐', 50, 400),
        formText('Keller ☐', 250, 400),
      ],
      'checkbox haustier_ja Kästchen; checkbox haustier_nein Kästchen; text titel Unterstriche; checkbox herr Kästchen; checkbox frau Kästchen; checkbox balkon Kästchen; checkbox keller Kästchen',
    ],
    [
      'boxes below the names of their columns, without lines around them',
      '150 470 9 9 re S 200 470 9 9 re S',
      [
        formText('gut', 150, 520),
        formText('schlecht', 200, 520),
        formText('Essen', 50, 500),
        formText('☐', 150, 500),
        formText('☐', 200, 500),
        formText('Service', 50, 470),
      ],
      'checkbox essen_gut Kästchen; checkbox essen_schlecht Kästchen; checkbox service_gut Kästchen; checkbox service_schlecht Kästchen',
    ],
    [
      'dots to write on, and those of a table of contents',
      '',
      [formText('Name: ..................', 50, 500), formText('Anhang ..................... 12', 50, 400)],
      'text name Punktlinie',
    ],
    [
      'the parts of a date',
      '',
      [formText('Datum: ____.____.________', 50, 500), formText('geboren am __.__.20__', 50, 400)],
      'text datum Unterstriche; text datum_2 Unterstriche; text datum_3 Unterstriche; text geboren_am Unterstriche; text geboren_am_2 Unterstriche; text geboren_am_3 Unterstriche',
    ],
    [
      'one place for a time and one for an amount, and two for a street and a town',
      '',
      [
        formText('Datum und Uhrzeit: ____:____ Uhr', 50, 500),
        formText('Betrag: ____ , ____ €', 50, 450),
        formText('wohnhaft ________, ________', 50, 400),
      ],
      'text datum_und_uhrzeit Unterstriche; text betrag Unterstriche; text wohnhaft Unterstriche; text feld Unterstriche',
    ],
    [
      'letters as rings to tick, and letters that are none',
      '',
      [
        formText('Schwimmer: O ja  O nein', 50, 500),
        ...['o Turnen', 'o Judo'].map((text, row) => formText(text, 50, 450 - 14 * row)),
        formText('Blutgruppe O positiv', 50, 400),
        formText('O Tannenbaum, o Tannenbaum', 50, 350),
        formText('P r o t o k o l l', 50, 330),
        formText('La ditta o il suo rappresentante deve indicare o comunicare il numero', 50, 310),
      ],
      'checkbox schwimmer_ja Kästchen; checkbox schwimmer_nein Kästchen; checkbox turnen Kästchen; checkbox judo Kästchen',
    ],
    [
      'a line above a table, of which two sides end as far below it as they stand beside it',
      '100 600 m 300 600 l 60 500 m 60 560 l 420 400 m 420 480 l S',
      [formText('Name:', 60, 602)],
      'text name Schreiblinie',
    ],
    [
      'a line right below a table',
      '50 500 200 20 re S',
      [formText('Datum: __________', 50, 488)],
      'date datum Rahmen; date datum_2 Unterstriche',
    ],
    [
      'lines that take one text',
      '',
      [
        formText('Gründe:', 50, 514),
        ...[500, 480].map((y) => formText('_'.repeat(40), 50, y)),
        formText('Ort', 50, 466),
      ],
      'text grunde Unterstriche; text grunde_2 Unterstriche',
    ],
    [
      'white boxes on a tinted ground, numbered',
      '0.9 g 0 400 600 300 re f 1 g 300 500 200 18 re f 300 470 10 10 re f',
      [formText('Schulgeld', 20, 505), formText('51', 280, 505), formText('bezahlt', 316, 472)],
      'text schulgeld Rahmen 301 501 499 517; checkbox bezahlt Kästchen 300 470 310 480',
    ],
    [
      'a circle to tick, none without words',
      [100, 300]
        .map(
          (x) => `${x} 505 m ${x} 508 ${x + 2} 510 ${x + 5} 510 c ${x + 8} 510 ${x + 10} 508 ${x + 10} 505 c
          ${x + 10} 502 ${x + 8} 500 ${x + 5} 500 c ${x + 2} 500 ${x} 502 ${x} 505 c S`,
        )
        .join(' '),
      [formText('ledig', 116, 502)],
      'checkbox ledig Kästchen 100 500 110 510',
    ],
    [
      'a line with strokes that part the letters',
      '100 500 m 180 500 l 116 500 m 116 506 l 132 500 m 132 506 l 148 500 m 148 506 l 164 500 m 164 506 l S',
      [formText('PLZ', 70, 502)],
      'text plz Schreiblinie 100 500 180 514',
    ],
    [
      'a line with its words below it, though others stand above it, and none between two paragraphs',
      '50 500 m 300 500 l 50 470 m 300 470 l 50 430 m 550 430 l S',
      [
        formText('Angaben', 50, 520, 12),
        formText('Vorname', 50, 490, 8),
        formText('Nachname', 50, 460, 8),
        ...[440, 415].map((y) =>
          formText('Die Angaben sind freiwillig und werden nur hier verwendet.', 50, y, 10, 500),
        ),
      ],
      'text vorname Schreiblinie; text nachname Schreiblinie',
    ],
    [
      'no frame with round corners around a page',
      '60 300 m 540 300 l 551 300 560 309 560 320 c 560 760 l 560 771 551 780 540 780 c 60 780 l 49 780 40 771 40 760 c 40 320 l 40 309 49 300 60 300 c S',
      [formText('Plan', 80, 640)],
      '',
    ],
    [
      'a line drawn dot by dot',
      `${Array.from({ length: 40 }, (_, dot) => `${150 + 3 * dot} 500 1.5 0.8 re`).join(' ')} f`,
      [formText('Name:', 110, 502)],
      'text name Schreiblinie',
    ],
    [
      'a box with round corners, below its words and not above those of the next',
      `56 500 m 244 500 l 248 500 250 502 250 506 c 250 514 l 250 518 248 520 244 520 c
      56 520 l 52 520 50 518 50 514 c 50 506 l 50 502 52 500 56 500 c h S`,
      [formText('Vorname', 50, 524, 7), formText('Nachname', 50, 490, 7)],
      'text vorname Rahmen 51 501 249 519',
    ],
    [
      'rows of lines with their names below them, and rows with their names above',
      '',
      [
        formText('Anrede: ☐ Frau ☐ Herr', 50, 720),
        ...[700, 660].flatMap((y) => [50, 300].map((x) => formText('_'.repeat(36), x, y))),
        ...['Name', 'Vorname', 'Straße', 'Wohnort'].map((name, index) =>
          formText(name, index % 2 ? 300 : 50, index < 2 ? 683 : 643, 8),
        ),
        ...['Kind', 'geboren', 'Schule', 'Klasse'].map((name, index) =>
          formText(name, index % 2 ? 300 : 50, index < 2 ? 516 : 486),
        ),
        ...[501, 471].flatMap((y) => [50, 300].map((x) => formText('_'.repeat(36), x, y))),
        formText('Betreuung bis:', 50, 456),
      ],
      'checkbox frau Kästchen; checkbox herr Kästchen; text name Unterstriche; text vorname Unterstriche; text strasse Unterstriche; text wohnort Unterstriche; text kind Unterstriche; text geboren Unterstriche; text schule Unterstriche; text klasse Unterstriche',
    ],
    [
      'the free cells of a table without upright lines, whose rows are drawn cell by cell',
      `${[560, 540, 520, 500].map((y) => `50 ${y} 150 0.7 re 200 ${y} 150 0.7 re 350 ${y} 150 0.7 re`).join(' ')} f`,
      ['Zähler', 'Neuer Stand', 'Datum']
        .map((head, column) => formText(head, 54 + 150 * column, 565))
        .concat(['Strom', 'Gas', 'Wasser'].map((row, index) => formText(row, 54, 546 - 20 * index))),
      'text strom_neuer_stand Rahmen; date strom_datum Rahmen; text gas_neuer_stand Rahmen; date gas_datum Rahmen; text wasser_neuer_stand Rahmen; date wasser_datum Rahmen',
    ],
    [
      'boxes made of strokes, dots behind a number, and none that lead to an amount',
      '',
      [
        formText('IBAN: |__|__|__|__|__|__|__|__|', 50, 500),
        formText('Abholen dürfen:', 50, 480),
        formText('1. ........................', 50, 466),
        formText('Verbrauch ........................ 3.412 kWh', 50, 440),
      ],
      'text iban Unterstriche; text abholen_durfen Punktlinie 69',
    ],
    [
      'a number named by the word behind it, and "nein" before words of the next place',
      '',
      [
        formText('vom ________ bis ________ = ______ Arbeitstage', 50, 500),
        formText('Schulden? ☐ ja ☐ nein, wenn ja, wie hoch: ________', 50, 400),
      ],
      'text vom Unterstriche; text bis Unterstriche; text arbeitstage Unterstriche; text nein_wenn_ja_wie_hoch Unterstriche; checkbox schulden_ja Kästchen; checkbox schulden_nein Kästchen',
    ],
    [
      'captions of two lines below the lines where people sign',
      '50 500 m 130 500 l 150 500 m 230 500 l S',
      [50, 150].flatMap((x, index) => [
        formText('Unterschrift', x, 490, 8),
        formText(['Vermieterinnen', 'Mieterinnen'][index], x, 481, 8),
      ]),
      'signature unterschrift_vermieterinnen Schreiblinie; signature unterschrift_mieterinnen Schreiblinie',
    ],
    [
      'a place that begins in the next line, below a heading and above other words',
      '',
      [
        formText('Fragebogen', 50, 534, 14),
        formText('Name: ____________ Krankenkasse:', 50, 514),
        formText('____________________', 50, 500),
        formText('Größe: ______ cm   Gewicht: ______ kg', 50, 482),
        formText('Rauchen Sie? ☐ ja, ______ Zigaretten   ☐ nein   Hausarzt: ______', 50, 400),
      ],
      'text name Unterstriche; text krankenkasse Unterstriche; text grosse Unterstriche; text gewicht Unterstriche; text zigaretten Unterstriche; text hausarzt Unterstriche; checkbox rauchen_sie_ja Kästchen; checkbox rauchen_sie_nein Kästchen',
    ],
    [
      'frames that take one text, above the heading of the next part',
      '50 540 300 15 re S 50 520 300 15 re S 50 500 300 15 re S',
      [formText('Wie kam es dazu?', 50, 560), formText('2. Angaben', 50, 486)],
      'text wie_kam_es_dazu Rahmen; text wie_kam_es_dazu_2 Rahmen; text wie_kam_es_dazu_3 Rahmen',
    ],
    [
      'places in rows and columns without lines around them',
      [500, 470]
        .map((y) => `150 ${y} 100 20 re 260 ${y} 100 20 re`)
        .join(' ')
        .concat(' S'),
      [
        formText('Mutter', 150, 524),
        formText('Vater', 260, 524),
        formText('Name', 50, 506),
        formText('Beruf', 50, 476),
      ],
      'text name_mutter Rahmen; text name_vater Rahmen; text beruf_mutter Rahmen; text beruf_vater Rahmen',
    ],
    [
      'words in two lines before their place',
      '250 500 200 30 re S',
      [formText('Landwirtschaftliche', 50, 517), formText('Alterskasse', 50, 505)],
      'text landwirtschaftliche_alterskasse Rahmen',
    ],
    [
      'no place on the lines behind the bars of a chart',
      [40, 80, 60]
        .map((height, bar) => `${80 + 60 * bar} 500 30 ${height} re f`)
        .join(' ')
        .concat(' 50 520 m 300 520 l 50 540 m 300 540 l 50 560 m 300 560 l S'),
      [formText('Umsatz', 50, 600)],
      '',
    ],
    ['the same box drawn twice', '50 500 10 10 re S 50 500 10 10 re S', [], 'checkbox auswahl Kästchen 50 500 60 510'],
  ])('%s', async (_, content, items, expected) => {
    // Drawn shapes come from content and words from items. Where content is empty, the
    // underscores, dots, brackets and box signs exist only as letters of the text items, so those
    // rows test the reading of text and not that of paths.
    const { pdf } = await formPage(content, items);
    // The set is new for each row, so a number at the end of a name comes from a repeat on the
    // same page: of two lines below "Gründe:" the first is "grunde" and the second "grunde_2".
    const found = detectFields(pdf, 0, items, new Set());
    // The edges are written out unrounded, so a row that names them needs the exact values, such
    // as 495.4 for a place on a line at 494.4. The order of the finds counts as well, because they
    // are compared position by position.
    const texts = found.map(({ kind, name, reason, rect }) => [kind, name, reason, ...rect].join(' '));
    // Where the place isn't what matters, it is left out.
    const wanted = expected ? expected.split('; ') : [];
    // Each find is cut to the length of its expectation, so a row may stop after the name, after
    // the reason, or after the left edge as in "Punktlinie 69". A find too many has no
    // expectation, is not cut and makes the lists differ; a missing one does so too. The empty
    // string is handled above because splitting it would give one empty entry and not an empty
    // list.
    expect(texts.map((text, index) => text.slice(0, wanted[index]?.length))).toEqual(wanted);
  });

  // Narrow cells side by side look much like the boxes for single letters, which other cases
  // expect to become one field. Here the row of numbers above and the names at the left make each
  // cell a place of its own.
  it('gives each day of a month a field of its own, not a letter of one', async () => {
    // Four lines, 15 points apart, bound three rows: one for the numbers of the days and two to
    // fill in.
    const across = [515, 500, 485, 470].map((y) => `60 ${y} m 270 ${y} l`);
    // The first upright at 60 and the next at 100 enclose the column of names. From there eleven
    // uprights, 17 points apart, reach 270, the right end of the level lines, and so bound ten
    // columns.
    const down = [60, ...Array.from({ length: 11 }, (_, day) => 100 + 17 * day)].map((x) => `${x} 470 m ${x} 515 l`);
    // The numbers 1 to 10 stand six points inside their columns, in the top row. They fill that
    // row, so none of its cells is open.
    const days = Array.from({ length: 10 }, (_, day) => formText(`${day + 1}`, 106 + 17 * day, 504));
    const items = [formText('Tag', 64, 504), formText('Wecken', 64, 489), formText('Waschen', 64, 474), ...days];
    const { pdf } = await formPage(`${[...across, ...down].join(' ')} S`, items);
    const found = detectFields(pdf, 0, items, new Set());
    // Two open rows of ten days make 20 finds. A find without letters is a plain text field; a
    // count there would mean that the cells had been joined into one field with a box for each
    // letter.
    expect(found.map(({ kind, letters }) => [kind, letters])).toEqual(Array(20).fill(['text', undefined]));
  });

  /** Rows of 20, columns of 100, written over from the top left. */
  function table(rows: string[][]) {
    // The first row decides how many columns there are, so the table needs at least one row, and
    // all rows should be equally long.
    const [width, height] = [100 * rows[0].length, 20 * rows.length];
    // A grid needs one line more than it has rows or columns. Two rows of three cells get level
    // lines at 700, 680 and 660, and uprights at 50, 150, 250 and 350; the empty string added to
    // the first row stands for the last upright.
    const lines = [
      ...Array.from(
        { length: rows.length + 1 },
        (_, row) => `50 ${700 - 20 * row} m ${50 + width} ${700 - 20 * row} l`,
      ),
      ...rows[0].concat('').map((_, column) => `${50 + 100 * column} 700 m ${50 + 100 * column} ${700 - height} l`),
    ];
    // Words begin four points right of the cell's left line and six above its lower one: the first
    // cell spans 50 to 150 and 680 to 700, and its text starts at 54, 686. An empty string yields
    // no item at all, which is what leaves the cell open.
    const items = rows.flatMap((row, y) =>
      row.flatMap((text, x) => (text ? formText(text, 54 + 100 * x, 686 - 20 * y) : [])),
    );
    // The segments are only collected up to here; the single S at the end strokes them all as one
    // path.
    return { content: `${lines.join(' ')} S`, items };
  }

  // Rows give a title, the cells and the expected labels in the order of the finds. A label joins
  // the name of the row and the heading of the column, as in "Montag: Beginn". Where the row has
  // no name, the heading stands alone, so two open rows under "Zweck" and "Betrag" repeat both. In
  // a list of names and values the name is enough, without its own colon. The last case is the
  // counterpart: a single gap in a table that is otherwise filled is no place to write.
  it.each([
    [
      'names and values',
      [
        ['Name', ''],
        ['Ort', ''],
      ],
      ['Name', 'Ort'],
    ],
    [
      'names with a colon',
      [
        ['Ort:', ''],
        ['Konto:', ''],
      ],
      ['Ort', 'Konto'],
    ],
    [
      'rows under headings',
      [
        ['Zweck', 'Betrag'],
        ['', ''],
        ['', ''],
      ],
      ['Zweck', 'Betrag', 'Zweck', 'Betrag'],
    ],
    [
      'rows and columns with names',
      [
        ['', 'Beginn', 'Ende'],
        ['Montag', '', ''],
      ],
      ['Montag: Beginn', 'Montag: Ende'],
    ],
    [
      'places behind a sign, and below an example',
      [
        ['Posten', 'Soll', 'Betrag', 'Datum'],
        ['Beispiel', '500 Euro', '480 Euro', '3. Mai'],
        ['Strom', '40 Euro', '+', ''],
        ['Gas', '60 Euro', '+', ''],
      ],
      ['Strom: Betrag', 'Strom: Datum', 'Gas: Betrag', 'Gas: Datum'],
    ],
    [
      'tick boxes in a table',
      [
        ['Raum', 'gut', 'schlecht'],
        ['Küche', '□', '□'],
      ],
      ['Küche: gut', 'Küche: schlecht'],
    ],
    [
      'places behind a box for "ja"',
      [
        ['Disziplin', 'Teilnahme', 'Bestzeit'],
        ['100 m Lauf', '□ ja', ''],
        ['Weitsprung', '□ ja', ''],
        ['Staffel', '', ''],
      ],
      [
        '100 m Lauf: Bestzeit',
        '100 m Lauf: ja',
        'Weitsprung: Bestzeit',
        'Weitsprung: ja',
        'Staffel: Teilnahme',
        'Staffel: Bestzeit',
      ],
    ],
    [
      'places below answers to choose from',
      [
        ['', 'Mieter 1', 'Mieter 2'],
        ['Raucher', 'ja □ nein □', 'ja □ nein □'],
        ['Telefon', '', ''],
      ],
      ['Raucher: ja', 'Raucher: nein', 'Raucher: ja', 'Raucher: nein', 'Telefon: Mieter 1', 'Telefon: Mieter 2'],
    ],
    [
      'a table to read, with a gap',
      [
        ['Land', 'Stadt', 'Fluss'],
        ['Polen', 'Łódź', ''],
      ],
      [],
    ],
  ])('finds the open cells of a table: %s', async (_, rows, expected) => {
    // Grid and words come from the same rows, so a word can't slip out of its cell when a case is
    // changed.
    const { content, items } = table(rows);
    const { pdf } = await formPage(content, items);
    // Labels keep capitals, umlauts and repeats, whereas names are reduced to plain letters and
    // numbered. Comparing labels therefore shows which row and column were found without the
    // effects of the naming.
    expect(detectFields(pdf, 0, items, new Set()).map(({ label }) => label)).toEqual(expected);
  });

  // Answers such as "ja" say nothing by themselves, so the question has to be part of the name.
  // The cases cover a question to the left of its boxes, one above them, and one in the same line
  // of text.
  it('names answers after their question, beside or above them, and keeps them at the end of long names', async () => {
    // A square of 10 by 10 from its lower left corner, stroked at once, so that the pieces can be
    // joined in any order.
    const tickAt = (x: number, y: number) => `${x} ${y} 10 10 re S`;
    // Two questions, each with a box at 300 and one at 350 in its own line. They are only 20
    // points apart, so an answer could be given to the wrong question if the lines were mixed up.
    const rows = [700, 680].flatMap((y) => [tickAt(300, y), tickAt(350, y)]);
    // The pair at height 600 belongs to the question above it at 616. The single box at 560 stands
    // below that pair and must not take over the same question: its name is plainly "latex".
    const content = [...rows, tickAt(50, 600), tickAt(100, 600), tickAt(50, 560)].join(' ');
    // The words of an answer start 14 points right of the box's left edge, which leaves a gap of
    // four behind the box, and one point above its lower edge. The last line has its boxes as
    // brackets in the text.
    const items = [
      formText('Rauchen Sie?', 50, 701),
      formText('Hatten Sie einen Herzinfarkt oder Schlaganfall?', 50, 681),
      formText('Sind Sie versichert:', 50, 616),
      ...[700, 680, 600].flatMap((y) => [
        formText('ja', (y === 600 ? 50 : 300) + 14, y + 1),
        formText('nein', (y === 600 ? 100 : 350) + 14, y + 1),
      ]),
      formText('Latex', 64, 561),
      formText('Sport? [ ] ja, ____ Stunden pro Woche [ ] nein', 50, 530),
    ];
    const { pdf } = await formPage(content, items);
    // The two long names are both 40 characters, because the question is shortened and not the
    // answer: "_ja" leaves room for 37 characters of it and "_nein" for 35. Cutting the joined
    // text at its end would lose the very part that tells the two boxes apart. The underscores in
    // the line about sport add no name to this list.
    expect(detectFields(pdf, 0, items, new Set()).map(({ name }) => name)).toEqual([
      'rauchen_sie_ja',
      'rauchen_sie_nein',
      'hatten_sie_einen_herzinfarkt_oder_sch_ja',
      'hatten_sie_einen_herzinfarkt_oder_s_nein',
      'sind_sie_versichert_ja',
      'sind_sie_versichert_nein',
      'latex',
      'sport_ja',
      'sport_nein',
    ]);
  });

  // Letters differ in width, so the end of the words can't be told from the number of characters.
  // This case uses a real font, with item widths measured by that font, to check that the label
  // covers the words and nothing else.
  it('measures where the words before underscores end', async () => {
    const pdf = await createPdf();
    const page = pdf.addPage([600, 800]);
    const font = await embedAppFont(pdf);
    // The whole text before the underscores is expected as the label, without the sentence in the
    // line above, which belongs to another choice.
    const name = 'Nein, mein Kind wird abgeholt von';
    const lines = ['Ja, mein Kind darf allein nach Hause gehen.', `${name} ______________________`];
    // The fifth argument is the width of the line as the font measures it. The item then spans
    // exactly what is drawn on the page below.
    const items = lines.map((line, index) =>
      formText(line, 50, 500 - 14 * index, 10, font.widthOfTextAtSize(line, 10)),
    );
    // Draws each line where its item says it is; the sixth number of the transform is the height
    // of the baseline. Items and page have to agree, or the measuring would compare two different
    // texts.
    for (const { str, transform } of items) page.drawText(str, { x: 50, y: transform[5], size: 10, font });
    // Detection gets the document after it was saved and loaded again, so it works from the stored
    // page and font and not from the objects built above.
    const saved = await loadPdf(await savePdf(pdf));
    expect(detectFields(saved, 0, items, new Set()).map(({ label }) => label)).toEqual([name]);
  });

  // One text item covers the label and all underscores, while the page shows them in four separate
  // pieces. The place has to begin where the first run of underscores is drawn, even if the widths
  // of the font don't add up to that of the item.
  it('begins behind words that are shown apart from their underscores, which lie a little wider than the font says', async () => {
    const pdf = await createPdf();
    const page = pdf.addPage([600, 800]);
    const font = await embedAppFont(pdf);
    const [label, line] = ['Name, Vorname:', '_'.repeat(30)];
    const widthOf = (text: string) => font.widthOfTextAtSize(text, 10);
    // The label is drawn from 50, so its measured width added to that is the spot where the
    // underscores begin. Both checks below compare with this value.
    const start = 50 + widthOf(label);
    page.drawText(label, { x: 50, y: 500, size: 10, font });
    // One point more than the width of thirty underscores. Over three runs the item becomes three
    // points wider than the font accounts for, which would shift a start that was worked out from
    // the share of the letters in the width.
    const step = widthOf(line) + 1;
    for (const part of [0, 1, 2]) page.drawText(line, { x: start + part * step, y: 500, size: 10, font });
    // The item holds the joined text with the widened total, as if the four pieces had been read
    // as one line.
    const items = [formText(label + line.repeat(3), 50, 500, 10, widthOf(label) + 3 * step)];
    // Saves and loads anew at each call, because the page is drawn on between the two calls and
    // the second has to see the addition.
    const beginnings = async () => {
      const found = detectFields(await loadPdf(await savePdf(pdf)), 0, items, new Set());
      return found.map(({ rect }) => rect[0]);
    };
    // A precision of 1 allows a difference of less than 0.05 points. The list has one entry, so
    // the three runs must also have become one place and not three.
    expect(await beginnings()).toEqual([expect.closeTo(start, 1)]);

    // Also where somebody has written over the underscores already.
    page.drawText('Süß, Änne', { x: start + 4, y: 500, size: 10, font });
    // The items are the same as before, so the writing is known only from the page. It starts four
    // points behind the beginning of the underscores and must not move that beginning.
    expect(await beginnings()).toEqual([expect.closeTo(start, 1)]);
  });

  // Elsewhere words below a line may name it, like a caption. Here the sentence goes on behind the
  // line and below it, and the word in front has to win.
  it('names a place in running text after the words before it', async () => {
    const items = [
      formText('Ich,', 50, 502),
      formText(', willige ein,', 250, 502),
      formText('dass die Praxis meine Befunde übermittelt.', 50, 489),
    ];
    // The line fills the gap in the sentence, from 75 behind the first word to 250 where the next
    // words start. The name comes without the comma of the printed word.
    const { pdf } = await formPage('75 500 m 250 500 l S', items);
    expect(detectFields(pdf, 0, items, new Set()).map(({ name }) => name)).toEqual(['ich']);
  });

  it('sorts the finds and gives no name twice', async () => {
    // The lowest line is drawn first, so the order expected below can't simply be the order of
    // drawing.
    const content = '100 300 m 250 300 l 100 500 m 250 500 l 300 500 m 450 500 l S';
    // One word before each of the two rows, and the upper row has two lines. All three places thus
    // lead to the same word.
    const items = [300, 500].map((y) => formText('Name', 60, y + 2));
    const { pdf } = await formPage(content, items);
    // The name the page suggests is already taken before the detection starts, as it would be by a
    // field that the form has.
    const names = new Set(['name']);
    const found = detectFields(pdf, 0, items, names);
    // Places go from top to bottom and, at the same height, from left to right. The second number
    // is one more than the height of the line, since the place starts just above it.
    expect(found.map(({ rect }) => [rect[0], rect[1]])).toEqual([
      [100, 501],
      [300, 501],
      [100, 301],
    ]);
    expect(new Set(found.map((field) => field.name)).size).toBe(3);
    // The set passed in has taken up the new names, so a caller can go on to another page with the
    // same set and still get no name twice. The name taken from the start is given to none of the
    // finds.
    expect(found.every((field) => names.has(field.name) && field.name !== 'name')).toBe(true);
  });
});

// Umlauts lose their dots, "ß" becomes "ss", other signs turn into a single underscore between
// words, and a text without any letters falls back to "feld".
it('makes plain field names', () => {
  // Both "name" and "name_2" are taken, so the first "Name" becomes "name_3". That result is added
  // to the set, which is why the second "Name" gets "name_4"; the calls must share one set for
  // this.
  const used = new Set(['name', 'name_2']);
  expect(['Straße & Nr.', 'Größe', '!!!', 'Name', 'Name'].map((text) => uniqueFieldName(text, used))).toEqual([
    'strasse_nr',
    'grosse',
    'feld',
    'name_3',
    'name_4',
  ]);
});

// Scans have no paths and possibly no text, so lines, boxes and words must be told from dark
// pixels. The helpers paint such pictures from rectangles, which keeps every measure in a case
// known.
describe('detectFieldsOn a picture', () => {
  /** Rectangles of ink: left, top, width, height. */
  function picture(width: number, height: number, ink: [number, number, number, number][]): GrayImage {
    // One byte for each pixel, row after row from the top, starting as a light ground of 240 and
    // not pure white.
    const data = new Uint8Array(width * height).fill(240);
    for (const [left, top, w, h] of ink) {
      // Fills one row of a rectangle at a time with dark gray. A rectangle has to stay within the
      // width of the picture, or its end would run on into the next row.
      for (let y = top; y < top + h; y++) data.fill(20, y * width + left, y * width + left + w);
    }
    // The array isn't copied, so a case may go on painting into the data of the finished picture,
    // as the one with pale rims does.
    return { data, width, height };
  }
  /** The sides of a box, as thick as a line. */
  const frame = (left: number, top: number, w: number, h: number): [number, number, number, number][] => [
    [left, top, w, 2],
    [left, top + h - 2, w, 2],
    [left, top, 2, h],
    [left + w - 2, top, 2, h],
  ];
  /** Letters as high as the others and with gaps as narrow. */
  const word = (left: number, top: number, letters: number) =>
    Array.from({ length: letters }, (_, index): [number, number, number, number] => [left + 10 * index, top, 7, 14]);

  // Rows give a title, the ink in pixels and the finds in points. With two pixels to a point, a
  // picture of 800 pixels is 400 points high and heights are turned round: a box from 40, 100 with
  // sides of 22 spans 20 to 31 across and 50 to 61 down, hence "20 339 31 350". In the torn table,
  // the middle line has a gap from 320 to 324, and the cells above and below it must still be two
  // places.
  it.each([
    [
      'the open cells of a table whose lines are torn, none with print',
      [
        ...frame(40, 40, 600, 102),
        [40, 90, 280, 2],
        [324, 90, 316, 2],
        [240, 40, 2, 102],
        ...word(50, 60, 8),
        ...word(50, 110, 5),
      ],
      ['text Rahmen 122 356 319 379', 'text Rahmen 122 331 319 354'],
    ],
    [
      'the room before units, none before figures',
      [
        ...frame(40, 40, 600, 182),
        ...[100, 160].map((y): [number, number, number, number] => [40, y, 600, 2]),
        ...[240, 440].map((x): [number, number, number, number] => [x, 40, 2, 182]),
        ...[60, 120, 180].flatMap((y, row) => [
          ...word(50, y, 8),
          ...word(410, y, 2),
          ...word(620 - 10 * row, y, row + 1),
        ]),
      ],
      ['text Rahmen 122 351 204 379', 'text Rahmen 122 321 204 349', 'text Rahmen 122 291 204 319'],
    ],
    [
      'a line with words before it, none under words, and no bar',
      [...word(40, 90, 6), [110, 104, 300, 2], ...word(40, 180, 9), [40, 200, 90, 2], [40, 260, 300, 24]],
      ['text Schreiblinie 55 349 205 364'],
    ],
    [
      'a tick box with words behind it, not the letters of a headline',
      [...frame(40, 100, 22, 22), ...word(72, 104, 5), ...frame(40, 200, 24, 26), ...frame(67, 200, 24, 26)],
      ['checkbox Kästchen 20 339 31 350'],
    ],
  ] as [string, [number, number, number, number][], string[]][])('finds %s', (_, ink, expected) => {
    // No recognized text is passed, so the words in these pictures are known only as groups of
    // dark shapes. They still decide which cells are free and where a line is meant to be written
    // on.
    const found = detectFieldsOn(readPicture(picture(800, 800, ink), 2), new Set());
    // Names are left out, as there is no text to make them from. Edges are rounded because a line
    // two pixels thick can put them on half points.
    const texts = found.map(({ kind, reason, rect }) => [kind, reason, ...rect.map(Math.round)].join(' '));
    expect(texts).toEqual(expected);
  });

  // Text recognition may take a row of dots for letters. The first item spans 20 to 205 points,
  // word and dots together, and should still give its word as the label. The second spans 48 to
  // 205, which is little more than the dots, so its letters must not count as print on the line.
  it.each([
    ['Name:...', 20, 185, 'Name'],
    ['WEE', 48, 157, undefined],
  ])('finds a row of dots that was read as a part of its word or as letters: %s', (text, x, width, label) => {
    // Fifty dots of two pixels, six apart: the first starts at 110 and the last ends at 406. At
    // two pixels to a point that is 55 to 203, the left and right edges expected below.
    const dots = Array.from({ length: 50 }, (_, index): [number, number, number, number] => [
      110 + 6 * index,
      102,
      2,
      2,
    ]);
    // The six letters before the dots end at pixel 97, so 13 pixels part the word from the first
    // dot.
    const scan = picture(800, 800, [...word(40, 90, 6), ...dots]);
    const found = detectFieldsOn(readPicture(scan, 2, [formText(text, x, 348, 10, width)]), new Set());
    // The label is compared only where the case gives one. For the misread letters nothing is
    // spread into the expectation, and the find may carry any label or none.
    expect(found).toMatchObject([{ reason: 'Schreiblinie', rect: [55, 349, 203, 364], ...(label && { label }) }]);
  });

  // A box of 28 pixels is clearly higher than the letters next to it, and words are matched to it
  // by their position.
  it('finds a large tick box before a scanned "nein", whose letters all end below its middle', () => {
    // The box reaches from 84 to 112, so its middle is at 98. The three letters start at 99 and
    // end at 110: none of them touches the middle, yet they belong to the box.
    const scan = picture(800, 800, [...frame(40, 84, 28, 28), [74, 99, 8, 11], [84, 99, 8, 11], [94, 99, 8, 11]]);
    const found = detectFieldsOn(readPicture(scan, 2), new Set());
    expect(found.map(({ kind }) => kind)).toEqual(['checkbox']);
  });

  // A full stop and the lower dot of a colon lie at the same height as the row and in its rhythm.
  // Taken as part of the row, they would let the place begin inside the abbreviation.
  it('leaves the dots of "Nr.:" to the word before a row of dots', () => {
    // The first dot, at 62, plays the full stop and the second, at 68, the lower half of the
    // colon. The row to write on really begins with the third, at 74.
    const dots = Array.from({ length: 50 }, (_, index): [number, number, number, number] => [
      62 + 6 * index,
      102,
      2,
      2,
    ]);
    // The speck at 68, 94 sits right above the second dot and makes a colon of the two. The two
    // letters before them end at pixel 57.
    const scan = picture(800, 800, [...word(40, 90, 2), [68, 94, 2, 2], ...dots]);
    const found = detectFieldsOn(readPicture(scan, 2), new Set());
    // The left edge 37 is pixel 74, the third dot, so both dots of the word are left out. The
    // right edge 179 is pixel 358, the end of the last dot.
    expect(found).toMatchObject([{ reason: 'Schreiblinie', rect: [37, 349, 179, 364] }]);
  });

  // A scanned box often has a faint edge around its dark one. If that edge were taken for ink, the
  // box could grow together with the line of the table above it.
  it('finds tick boxes in a table, though their pale rims nearly touch its lines', () => {
    // Two rows of two cells. Neighbouring frames overlap by two pixels, so they share their lines:
    // the left cell ends at 362 and the right one starts at 360. Words in the left cells leave the
    // right ones to the boxes.
    const rows = [60, 120].flatMap((y) => [
      ...frame(60, y, 302, 62),
      ...frame(360, y, 302, 62),
      ...word(80, y + 20, 8),
    ]);
    const scan = picture(800, 400, rows);
    // Each box starts five pixels below the upper edge of its row's line, which is two thick. With
    // its pale rim it begins at 64 in the first row, so only pixels 62 and 63 lie between them.
    for (const top of [65, 125]) {
      // The layers are painted over one another and need this order: a pale square one pixel
      // larger all round, the dark square of 32 by 32, and then the ground again two pixels
      // inside. What remains is a dark ring two pixels thick with a faint edge.
      for (const [rim, light] of [
        [1, 215],
        [0, 20],
        [-2, 240],
      ]) {
        for (let y = top - rim; y < top + 32 + rim; y++)
          scan.data.fill(light, y * 800 + 380 - rim, y * 800 + 412 + rim);
      }
    }
    // Four pixels make a point here, so the picture is 100 points high. The box from pixel 380 to
    // 412 becomes 95 to 103 across, and its rows 65 to 97 become 84 down to 76 after rounding.
    const found = detectFieldsOn(readPicture(scan, 4), new Set());
    expect(found.map(({ kind, rect }) => [kind, ...rect.map(Math.round)].join(' '))).toEqual([
      'checkbox 95 76 103 84',
      'checkbox 95 61 103 69',
    ]);
  });

  // The tiles below meet in long straight edges at regular distances, as the lines of a table
  // would, but no edge is a thin dark stroke on a light ground.
  it('finds nothing in a photo, whose edges only look like lines and boxes', () => {
    const scan = picture(800, 800, []);
    const { data } = scan;
    // A fixed start makes the picture the same in every run, so a failure can be repeated.
    let random = 7;
    for (let top = 0; top < 800; top += 20) {
      for (let left = 0; left < 800; left += 20) {
        // A simple multiplying generator. The product stays far below the largest whole number
        // that is exact in JavaScript, so no digits are lost.
        random = (random * 16807) % 2147483647;
        // Fills a tile of 20 by 20 with one shade between 90 and 209. Neighbours therefore differ
        // by up to 119, with tiles on both the dark and the light side.
        for (let y = top; y < top + 20; y++) data.fill(90 + (random % 120), y * 800 + left, y * 800 + left + 20);
      }
    }
    expect(detectFieldsOn(readPicture(scan, 2), new Set())).toEqual([]);
  });

  // This is the counterpart to the case with "Nr.:": the same dots and the same speck above the
  // second one, but no letters in front that could own a colon.
  it('a row of dots without a word before it keeps them all, also below the specks of a hatched chart', () => {
    const dots = Array.from({ length: 50 }, (_, index): [number, number, number, number] => [
      62 + 6 * index,
      102,
      2,
      2,
    ]);
    const { data, width, height } = picture(400, 200, [[68, 94, 2, 2], ...dots]);
    // findPrint is called directly and takes ink as ones and zeros, so the grays are split at 100:
    // the painted 20 becomes 1 and the ground of 240 becomes 0.
    const ink = { data: data.map((gray) => (gray < 100 ? 1 : 0)), width, height };
    // The row starts at pixel 62, its first dot, and nothing is given away. This step still counts
    // in pixels, unlike the finds, which are in points.
    expect(findPrint(ink, 2).dotRows).toMatchObject([{ x1: 62 }]);
  });

  // Five ways in which recognition may read the same box and word. The signs at the front are what
  // it made of the box, and the fourth even has a letter in place of the closing bracket; the
  // plain word checks that nothing is cut off where the box was not read.
  it.each(['[]Latex', 'OLatex', 'Latex', '[JLatex', '[_]Latex'])(
    'names a tick box that was read as a part of its word: %s',
    (text) => {
      const ink = [...frame(40, 100, 22, 22), ...word(72, 104, 5)];
      // The item starts at 20 points, the left edge of the box, and is 41 wide, so it covers the
      // box and the word up to 61. Its text must not be mistaken for print inside the box.
      const recognized = [formText(text, 20, 341, 10, 41)];
      const found = detectFieldsOn(readPicture(picture(800, 800, ink), 2, recognized), new Set());
      // One find is expected, so the misread signs must neither hide the drawn box nor add a
      // second one of their own.
      expect(found.map(({ label }) => label)).toEqual(['Latex']);
    },
  );
});
