/** The e-invoice of an open document, readable and checked, in place of its pages. */

import { Download, ReceiptText } from 'lucide-react';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { useState } from 'react';
import { Button } from '../ui/controls/button.tsx';
import { EmptyState } from '../ui/controls/empty-state.tsx';
import { Waiting } from '../ui/controls/hint.tsx';
import { Note } from '../ui/controls/note.tsx';
import { ViewHeader } from '../ui/controls/view-header.tsx';
import { useLoaded } from '../ui/use-loaded.ts';
import { documentStore, type OpenDocument } from '../workspace/documents/document-store.ts';
import { offerDownload } from '../workspace/files/files.ts';
import { findEmbeddedInvoice, type InvoiceSearch } from './embedded-invoice.ts';
import { InvoiceChecks } from './invoice-checks.tsx';
import { InvoicePage } from './invoice-page.tsx';

/**
 * Besides a found invoice, the search may give null for none, 'invalid' or 'outdated'. 'reading'
 * is added here for the time before there is any result.
 */
type State = InvoiceSearch | 'reading';

/** View hook. The last result stays until there is one for the new engine document; late ones are dropped. */
function useEmbeddedInvoice(proxy: PDFDocumentProxy): State {
  // Holds what the search reports before it is finished, so the invoice can appear while the rest
  // is still being worked out. A report that arrives after its search was aborted is not stored.
  const [early, setEarly] = useState<State>('reading');
  const { value, error } = useLoaded(
    (signal) => findEmbeddedInvoice(proxy, (found) => signal.aborted || setEarly(found)),
    [proxy],
    { keep: true },
  );
  // Comes first, so a failed search is shown as unreadable even if an earlier result is still
  // being kept.
  if (error) return 'invalid';
  // Compares with undefined because null is a proper result, "no invoice". Once a value exists,
  // kept or new, the early report no longer matters.
  return value === undefined ? early : value;
}

/**
 * Handles the states without an invoice first, each with its own return. What is left at the end
 * is a found invoice, and only there may its fields be read.
 */
function Content({ state }: { state: State }) {
  if (state === 'reading') return <Waiting>Wird gelesen …</Waiting>;
  if (state === 'outdated') {
    return (
      <div className="grid h-full place-items-center">
        <EmptyState icon={<ReceiptText />} title="Diese Rechnung hat das ältere Format ZUGFeRD 1.0.">
          Ihre Daten werden hier nicht angezeigt. Es gilt, was auf den Seiten steht.
        </EmptyState>
      </div>
    );
  }
  // Both cases share the advice below. Only the title differs: 'invalid' is truthy and null is
  // not, which is what its condition tests.
  if (state === null || state === 'invalid') {
    return (
      <div className="grid h-full place-items-center">
        <EmptyState
          icon={<ReceiptText />}
          title={
            state ? 'Die angehängte XML ist keine lesbare E-Rechnung.' : 'Dieses Dokument enthält keine E-Rechnung.'
          }
        >
          ZUGFeRD- und Factur-X-Rechnungen tragen ihre Daten als Anlage. Eine XRechnung als XML-Datei öffnest du direkt
          mit „Öffnen“.
        </EmptyState>
      </div>
    );
  }
  // Warnings stand above the invoice: one if the PDF holds more than one, worded for exactly one
  // other at a count of 2, and one if values of the data weren't found on the pages.
  return (
    <div className="@container mx-auto max-w-[1120px] p-3 sm:p-6">
      {state.count > 1 && (
        <div className="mb-3 sm:mb-6">
          <Note tone="warn">
            Dieses PDF enthält {state.count} E-Rechnungen. Hier steht „{state.fileName}“.{' '}
            {state.count === 2 ? 'Die andere liegt' : 'Die anderen liegen'} unter „Anlagen“: Speichere sie dort und
            öffne sie als Datei.
          </Note>
        </div>
      )}
      {state.notOnPages.length > 0 && (
        <div className="mb-3 sm:mb-6">
          <Note tone="warn">
            Auf den Seiten des PDFs steht etwas anderes als in diesen Daten. Dort nicht zu finden:{' '}
            {state.notOnPages.join(', ')}.
          </Note>
        </div>
      )}
      <div className="grid items-start gap-3 sm:gap-6 @4xl:grid-cols-[minmax(0,1fr)_320px]">
        <InvoicePage invoice={state.invoice} />
        <InvoiceChecks rules={state.rules} />
      </div>
    </div>
  );
}

/**
 * Keeps header and content in step by deriving both from the same state. The button for the pages
 * is there in every state, so there is a way back even while reading or without an invoice.
 */
export function InvoiceView({ doc: { id, proxy } }: { doc: OpenDocument }) {
  const state = useEmbeddedInvoice(proxy);
  // typeof null is 'object' too, but then state is null itself, so found is either an invoice or
  // null. The button for saving depends on it.
  const found = typeof state === 'object' ? state : null;
  return (
    <section aria-label="E-Rechnung" className="flex h-full flex-col bg-viewer">
      <ViewHeader title="E-Rechnung">
        {found && (
          <Button
            size="sm"
            icon={<Download className="max-sm:hidden" />}
            onClick={() => offerDownload(found.fileName, found.xml, 'application/xml')}
          >
            XML speichern
          </Button>
        )}
        <Button size="sm" variant="primary" onClick={() => documentStore.getState().patch(id, { tool: null })}>
          PDF anzeigen
        </Button>
      </ViewHeader>
      <div className="min-h-0 flex-1 overflow-y-auto">
        <Content state={state} />
      </div>
    </section>
  );
}
