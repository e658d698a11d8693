/** The export tool's panel: the format, its few options, and the pages. */

import type { FormEvent, ReactNode } from 'react';
import { Checkbox } from '../../ui/controls/checkbox.tsx';
import { classes } from '../../ui/controls/classes.ts';
import { Hint } from '../../ui/controls/hint.tsx';
import { Note } from '../../ui/controls/note.tsx';
import { PanelSection } from '../../ui/controls/panel-section.tsx';
import { CHOICE_CARD, RadioGroup } from '../../ui/controls/radio-group.tsx';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { TextInput } from '../../ui/controls/text-input.tsx';
import { rememberedChoice } from '../../workspace/settings/remembered-choice.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { LostCalculationsNote } from '../../workspace/tools/lost-calculations-note.tsx';
import { LostInvoiceNote } from '../../workspace/tools/lost-invoice-note.tsx';
import { exportPages } from '../export-pages.ts';
import { ExportFooter } from './export-footer.tsx';
import {
  ARCHIVE_PARTS,
  EXPORT_FORMATS,
  RESOLUTIONS,
  SHEET_CONTENTS,
  TEXT_ONLY_HINT,
  WORD_LAYOUTS,
} from './export-formats.ts';
import { exportStore, runExport, setPageText, showExportErrors } from './export-run.ts';
import { PrintProfileSection, usePrintProfile } from './print-profile-section.tsx';

/**
 * One selectable setting, in the shape that `useChoice` returns and `ChoiceSection` spreads into
 * its control. `text` is the longer explanation of an option, where it has one.
 */
interface Choice<Value> {
  value: Value;
  onChange: (value: Value) => void;
  options: readonly { value: Value; label: string; text?: string }[];
}

/** What is stored may come from another version of the program. */
function useChoice<const Value>(key: string, options: Choice<Value>['options'], usual: NoInfer<Value>): Choice<Value> {
  // Each setting has its own key, such as "export.dpi", so the choices are remembered
  // independently of each other.
  const [stored, onChange] = rememberedChoice(`export.${key}`, usual);
  // A stored value counts only if it is still among the options: an unknown format gives "png".
  // The fallback isn't written back, so the stored value stays until the user picks something.
  return { value: options.some(({ value }) => value === stored) ? stored : usual, onChange, options };
}

/**
 * A panel section with one control, the explanation of the selected option below it, and then
 * whatever the caller adds as `children`. `label` names the control where the title alone says too
 * little, as with "PDF/A-Teil" under the title "Teil".
 */
function ChoiceSection<Value extends string | number>(
  props: Choice<Value> & { title: string; label?: string; children?: ReactNode },
) {
  // Only `value`, `onChange` and `options` remain in `choice`, so that the title and the children
  // don't end up as props of the control.
  const { title, label = title, children, ...choice } = props;
  const text = choice.options.find(({ value }) => value === choice.value)?.text;
  return (
    <PanelSection title={title}>
      <SegmentedControl label={label} {...choice} />
      {text && <Hint>{text}</Hint>}
      {children}
    </PanelSection>
  );
}

/**
 * Content of one radio option. `icon` is renamed because JSX takes a lowercase tag for an HTML
 * element. The hint changes colour through `group-data-checked`, which needs an enclosing `group`
 * element that carries the checked state.
 */
function FormatTile({ icon: Icon, label, hint }: (typeof EXPORT_FORMATS)[number]) {
  return (
    <>
      <span className="flex items-center gap-1 text-label font-semibold tracking-tight">
        <Icon aria-hidden className="size-4 shrink-0" />
        {label}
      </span>
      <span className="text-caption leading-tight text-muted group-data-checked:text-select-ink">{hint}</span>
    </>
  );
}

/**
 * Loaded only when a PDF/A or PDF/X export runs, so opening the panel doesn't fetch that code.
 * Later calls get the same module again.
 */
const loadStandards = () => import('../export-standards.ts');

/**
 * Holds the form around all options. The choices come from remembered settings, while the page
 * text belongs to the document and sits in `exportStore`. Submitting picks one of three exports by
 * format, and `ExportFooter` shows the state of the run from the same store.
 */
export function ExportPanel({ doc }: DocumentProps) {
  const { value: format, onChange: setFormat } = useChoice('format', EXPORT_FORMATS, 'png');
  const dpi = useChoice('dpi', RESOLUTIONS, '150');
  const sheets = useChoice('sheets', SHEET_CONTENTS, 'tables');
  const part = useChoice('pdfa', ARCHIVE_PARTS, 2);
  const wordLayout = useChoice('wordLayout', WORD_LAYOUTS, 'page');
  const [editableText, setEditableText] = rememberedChoice('export.editableText', true);
  // Kept by document id, so each document has its own page selection. The fallback keeps the text
  // field controlled before anything is typed.
  const pageText = exportStore((states) => states[doc.id]?.pageText) ?? '';
  // Called for every format, since hooks must run in the same order at each rendering; the second
  // argument tells it whether PDF/X is selected.
  const { profile, choose } = usePrintProfile(doc.id, format === 'pdfx');

  const start = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    if (format === 'pdfa') {
      // PDF/A and PDF/X don't pass `pageText` on, and the form hides the page field for them. A
      // text typed earlier for another format stays in the store and shows again after switching
      // back.
      void runExport(doc.id, 'PDF/A', '', async (job) => (await loadStandards()).exportPdfA(job, part.value));
    } else if (format !== 'pdfx') {
      // All options are passed whatever the format, including those whose controls are hidden at
      // the moment. With the usual choices this gives a `dpi` of 150, "tables", "page" and
      // editable text.
      const options = { dpi: Number(dpi.value), sheets: sheets.value, wordLayout: wordLayout.value, editableText };
      // Both special formats are ruled out here, so the type of `format` is already narrowed to
      // those that `exportPages` gets.
      void runExport(doc.id, 'Exportieren', pageText, (job) => exportPages(job, format, options));
    } else if (profile) {
      // Reached only for PDF/X with a profile chosen. Whether the document is protected comes from
      // the second argument that `runExport` hands to the callback, and `exportPdfX` gets it as a
      // plain yes or no.
      void runExport(doc.id, 'PDF/X', '', async (job, { protection }) =>
        (await loadStandards()).exportPdfX(job, profile, Boolean(protection)),
      );
    } else {
      // Only PDF/X without a profile ends here: no export starts, and the user is told what to
      // choose first.
      showExportErrors(doc.id, 'Bitte zuerst das Farbprofil der Druckerei wählen.');
    }
  };

  // The submit button is in `ExportFooter`, so Enter in the page field starts the export as well.
  // While one is running that button is disabled, which also keeps Enter from starting a second.
  return (
    <form onSubmit={start} className="flex min-h-full flex-col">
      <PanelSection>
        <RadioGroup
          label="Format"
          value={format}
          onChange={setFormat}
          options={EXPORT_FORMATS}
          styleClass="grid grid-cols-2 gap-1.5"
          optionClass={classes(CHOICE_CARD, 'px-2')}
          renderOption={(option) => <FormatTile {...option} />}
        />
        {/* A print file of a protected document is refused. */}
        {doc.protection && format !== 'pdfx' && <Note tone="warn">Die exportierte Datei ist nicht verschlüsselt.</Note>}
      </PanelSection>
      {['png', 'jpg', 'tiff', 'pptx'].includes(format) && <ChoiceSection title="Auflösung" {...dpi} />}
      {format === 'docx' && (
        <ChoiceSection title="Aufbau" {...wordLayout}>
          {wordLayout.value === 'flow' && <Hint>{TEXT_ONLY_HINT}</Hint>}
        </ChoiceSection>
      )}
      {['odt', 'html', 'rtf'].includes(format) && (
        <PanelSection>
          <Hint>{TEXT_ONLY_HINT}</Hint>
        </PanelSection>
      )}
      {format === 'pptx' && (
        <PanelSection>
          <Checkbox
            checked={editableText}
            onChange={setEditableText}
            hint="Der Text kommt in Textfelder, die Seite ohne Text als Hintergrund. Sonst ist jede Folie ein Bild der Seite."
          >
            Text bearbeitbar
          </Checkbox>
        </PanelSection>
      )}
      {format === 'xlsx' && <ChoiceSection title="Inhalt" {...sheets} />}
      {format !== 'pdfa' && format !== 'pdfx' && (
        <PanelSection title="Seiten" landmark={false}>
          <TextInput
            aria-label="Seiten"
            placeholder={`Alle (1-${doc.proxy.numPages})…`}
            value={pageText}
            onChange={(event) => setPageText(doc.id, event.target.value)}
          />
        </PanelSection>
      )}
      {format === 'pdfa' && <ChoiceSection title="Teil" label="PDF/A-Teil" {...part} />}
      {format === 'pdfa' && part.value === 2 && (
        <LostInvoiceNote doc={doc}>
          Die Kopie ist keine E-Rechnung mehr, denn die XML-Datei geht mit den Anlagen verloren. PDF/A-3b behält sie.
        </LostInvoiceNote>
      )}
      {format === 'pdfa' && (
        <LostCalculationsNote doc={doc}>Wer es ausfüllen soll, braucht das Original.</LostCalculationsNote>
      )}
      {format === 'pdfx' && <PrintProfileSection profile={profile} choose={choose} />}
      <ExportFooter documentId={doc.id} />
    </form>
  );
}
