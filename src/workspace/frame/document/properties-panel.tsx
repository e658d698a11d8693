/** Title, author and language to edit, and what else there is to know about the file. */

import { type FormEvent, type ReactNode, useId } from 'react';
import type { FontUsage } from '../../../checks/font-usage.ts';
import { stripExtension } from '../../../formats/file-names.ts';
import { isCertificateProtection } from '../../../pdf/encryption/protection-record.ts';
import { Button } from '../../../ui/controls/button.tsx';
import { Checkbox } from '../../../ui/controls/checkbox.tsx';
import { ErrorLine } from '../../../ui/controls/error-line.tsx';
import { Field } from '../../../ui/controls/field.tsx';
import { Hint, Waiting } from '../../../ui/controls/hint.tsx';
import { PanelSection } from '../../../ui/controls/panel-section.tsx';
import { Select } from '../../../ui/controls/select.tsx';
import { TextField } from '../../../ui/controls/text-input.tsx';
import { formatByteSize, formatDate } from '../../../ui/formats.ts';
import { notify } from '../../../ui/notify.ts';
import { useLoaded } from '../../../ui/use-loaded.ts';
import type { OpenDocument } from '../../documents/document-store.ts';
import { contributed } from '../../tools/contributed.ts';
import { type DocumentProps, PROPERTY_SECTIONS } from '../../tools/contributions.ts';
import {
  DOCUMENT_LANGUAGES,
  type DocumentFacts,
  type DocumentProperties,
  readDocumentFacts,
} from './document-facts.ts';
import { draftProperties, propertyDraftStore, saveProperties, shownProperties } from './property-drafts.ts';

/**
 * A select box shows a value only if one of its options has it. A code outside the list therefore
 * gets an option of its own, labelled with the bare code: a document in "sv-SE" shows "sv-SE", and
 * saving another field writes that code back unchanged.
 */
function LanguageField({ value, onChange }: { value: string; onChange: (code: string) => void }) {
  const id = useId();
  // Codes are compared whole: "de" is not "de-DE" and so counts as unknown.
  const known = DOCUMENT_LANGUAGES.some(([code]) => code === value);
  return (
    <Field label="Sprache" controlId={id}>
      <Select id={id} value={value} onChange={(event) => onChange(event.target.value)}>
        <option value="">Nicht angegeben</option>
        {DOCUMENT_LANGUAGES.map(([code, label]) => (
          <option key={code} value={code}>
            {label}
          </option>
        ))}
        {value && !known && <option value={value}>{value}</option>}
      </Select>
    </Field>
  );
}

/**
 * `properties` is what was last read from the file, not what is being typed; the form asks the
 * draft store for that.
 */
interface PropertiesFormProps {
  doc: OpenDocument;
  properties: DocumentProperties;
  /** The document has changed, and is being read again. */
  isOutdated: boolean;
}

/**
 * Keeps no state of its own. Every change goes into the draft store as a full set of values, and
 * `shownProperties` decides whether the draft or what was read is shown. That is why typing
 * survives when this form is taken down and drawn again.
 */
function PropertiesForm({ doc, properties, isOutdated }: PropertiesFormProps) {
  // Picks out this document's draft alone, so typing in another document doesn't draw this form
  // again.
  const draft = propertyDraftStore((drafts) => drafts[doc.id]);
  const values = shownProperties(draft, doc.version, properties, isOutdated);
  // The change is laid over all the values shown, since a draft holds the whole form. While the
  // document is being read again, `properties` is still the older state and is not handed on.
  // Otherwise, after saving "B" over "A", typing "A" again would look like no change and the draft
  // would be dropped.
  const change = (changes: Partial<DocumentProperties>) =>
    draftProperties(doc.id, { ...values, ...changes }, isOutdated ? undefined : properties);
  // Gives the four text fields their value and handler; the field's name serves as the key of the
  // change.
  const text = (field: 'title' | 'author' | 'subject' | 'keywords') => ({
    value: values[field],
    autoComplete: 'off',
    onChange: (event: { target: HTMLInputElement }) => change({ [field]: event.target.value }),
  });
  const save = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // `saveProperties` gives false when the edit didn't go through; then no success is reported
    // here. It also marks the draft as written, so the form needs no reset.
    if (await saveProperties(doc.id, values)) notify.ok('Eigenschaften gespeichert.');
  };
  return (
    <form className="flex flex-col gap-4" onSubmit={save}>
      <div>
        <TextField label="Titel" placeholder={`${stripExtension(doc.name)}…`} {...text('title')} />
        <div className="mt-2">
          <Checkbox checked={values.showTitle} onChange={(showTitle) => change({ showTitle })}>
            Titel statt Dateiname anzeigen
          </Checkbox>
        </div>
      </div>
      <TextField label="Autor" {...text('author')} />
      <TextField label="Thema" {...text('subject')} />
      <TextField label="Stichwörter" hint="Durch Komma getrennt." {...text('keywords')} />
      <LanguageField value={values.language} onChange={(language) => change({ language })} />
      <Button type="submit" variant="primary">
        Speichern
      </Button>
    </form>
  );
}

/**
 * The second column may shrink to nothing and its text may break anywhere, so a long file name
 * can't push the panel wider.
 */
function PropertyDetailRow({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="grid grid-cols-[120px_minmax(0,1fr)] gap-2 py-1.5 text-label">
      <dt className="text-muted">{label}</dt>
      <dd className="font-medium wrap-anywhere">{children}</dd>
    </div>
  );
}

/**
 * A document without a protection record counts as not encrypted; whatever is protected, but not
 * for certificates, is shown as protected by password.
 */
function describeSecurity({ protection }: OpenDocument): string {
  if (!protection) return 'Nicht verschlüsselt';
  return isCertificateProtection(protection) ? 'Für Zertifikate verschlüsselt, AES-256' : 'Kennwortschutz, AES-256';
}

/**
 * Rows whose value is undefined or an empty string are left out. Zero is neither, so a document
 * without form fields still gets its row with 0.
 */
function FactsList({ doc, facts }: { doc: OpenDocument; facts: DocumentFacts }) {
  // Version and dates fall back to "Unbekannt" and so keep their rows. Format, standards and the
  // two program names have no such fallback: where they are empty, the row goes.
  const rows: (readonly [label: string, value: string | number | undefined])[] = [
    ['Datei', `${doc.name}, ${formatByteSize(doc.bytes.length)}`],
    ['Seiten', facts.pages],
    ['Format', facts.paper.join('; ')],
    ['PDF-Version', facts.version || 'Unbekannt'],
    ['Standards', facts.standards.join(', ')],
    ['Erstellt', formatDate(facts.created) || 'Unbekannt'],
    ['Geändert', formatDate(facts.modified) || 'Unbekannt'],
    ['Anwendung', facts.creator],
    ['PDF-Erzeuger', facts.producer],
    ['Getaggt', facts.tagged ? 'Ja' : 'Nein'],
    ['Formularfelder', facts.fields],
    ['Sicherheit', describeSecurity(doc)],
  ];
  return (
    <dl className="-my-1.5">
      {rows.map(
        ([label, value]) =>
          value !== undefined &&
          value !== '' && (
            <PropertyDetailRow key={label} label={label}>
              {value}
            </PropertyDetailRow>
          ),
      )}
    </dl>
  );
}

/**
 * Whether a font is a subset matters only once it is embedded. An embedded subset without a type
 * reads "Unbekannt, Teilmenge eingebettet"; without embedding, the subset flag is ignored.
 */
function describeFont({ type, embedded, subset }: FontUsage): string {
  const state = embedded ? (subset ? 'Teilmenge eingebettet' : 'eingebettet') : 'nicht eingebettet';
  return `${type || 'Unbekannt'}, ${state}`;
}

/**
 * The index is the key because names can repeat; the rows hold no state that could end up at the
 * wrong font. With no fonts the heading stays with (0), and the empty list is hidden so that it
 * takes no room.
 */
function Fonts({ fonts }: { fonts: readonly FontUsage[] }) {
  return (
    <PanelSection title={`Schriften (${fonts.length})`}>
      <ul className="flex flex-col gap-2 empty:hidden">
        {fonts.map((font, index) => (
          <li key={index} className="text-label">
            <p className="font-semibold wrap-anywhere">{font.name}</p>
            <Hint>{describeFont(font)}</Hint>
          </li>
        ))}
      </ul>
    </PanelSection>
  );
}

/**
 * The order comes from `PROPERTY_SECTIONS`, not from the order of contribution. A name nobody has
 * contributed a section for draws nothing.
 */
function AddedSections({ doc, place }: DocumentProps & { place: keyof typeof PROPERTY_SECTIONS }) {
  return PROPERTY_SECTIONS[place].map((name) => {
    const Section = contributed.propertySections[name];
    return Section && <Section key={name} doc={doc} />;
  });
}

/**
 * Reads the facts from the file's bytes and hands them to the form and the lists. After a save the
 * bytes are new and reading starts over; meanwhile the former facts stay on screen, and `loading`
 * tells the form that they are outdated. An error replaces the whole panel, form included.
 */
export function PropertiesPanel({ doc }: DocumentProps) {
  const { bytes, password } = doc;
  const read = () => readDocumentFacts(bytes, password);
  // Only other bytes or another password call for a new reading; turning pages or opening a tool
  // changes neither.
  const { value: facts, error, loading } = useLoaded(read, [bytes, password], { keep: true });
  if (error) return <ErrorLine styleClass="p-4">{error}</ErrorLine>;
  if (!facts) return <Waiting>Wird gelesen …</Waiting>;
  return (
    <div>
      <PanelSection>
        <PropertiesForm doc={doc} properties={facts.properties} isOutdated={loading} />
      </PanelSection>
      <AddedSections doc={doc} place="belowForm" />
      <PanelSection>
        <FactsList doc={doc} facts={facts} />
      </PanelSection>
      <Fonts fonts={facts.fonts} />
      <AddedSections doc={doc} place="checks" />
    </div>
  );
}
