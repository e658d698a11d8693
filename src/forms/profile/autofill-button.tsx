/** "Mit meinen Daten ausfüllen": proposes entries from the stored data, and writes those that the person confirms. */

import { UserRound } from 'lucide-react';
import { useState } from 'react';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { Button } from '../../ui/controls/button.tsx';
import { Checkbox } from '../../ui/controls/checkbox.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { FormDialog } from '../../ui/controls/form-dialog.tsx';
import { notify } from '../../ui/notify.ts';
import { useRun } from '../../ui/use-run.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { currentBytes } from '../../workspace/documents/edit-document.ts';
import { collectFieldValues } from '../exchange/field-values.ts';
import { fillDocument } from '../exchange/form-data-commands.ts';
import { listFields } from '../fields/field-info.ts';
import { ProfileDialog } from './profile-dialog.tsx';
import { profileStore } from './profile-store.ts';
import { type AutofillProposal, suggestAutofill } from './suggest-autofill.ts';

/**
 * One gives "Ein Feld", three gives "3 Felder". Used for the title of the dialog as well as for
 * the message after filling.
 */
const fieldCountText = (count: number) => (count === 1 ? 'Ein Feld' : `${count} Felder`);

/**
 * The dialog does not change the stored data. It asks for that through onEdit, and the button then
 * shows the other dialog in its place.
 */
interface AutofillDialogProps {
  documentId: string;
  proposals: AutofillProposal[];
  onClose: () => void;
  onEdit: () => void;
}

/**
 * The person ticks off what should not be filled in, and the rest is written in a single call.
 * Without proposals the same dialog explains why, with no button to submit.
 */
function AutofillDialog({ documentId, proposals, onClose, onEdit }: AutofillDialogProps) {
  // Begins with everything ticked. It holds the very objects from the proposals, since ticking and
  // unticking compare by reference. The starting value is taken once on mounting, so other
  // proposals need a newly mounted dialog.
  const [chosen, setChosen] = useState(proposals);
  const hasProposals = proposals.length > 0;
  const fill = async () => {
    // Closes before the writing starts, so the dialog cannot be submitted a second time meanwhile.
    // The chosen proposals remain available to this call.
    onClose();
    // One value for each field: if two chosen proposals named the same field, the later one would
    // win.
    const values = new Map(chosen.map(({ field, value }) => [field, value]));
    const result = await fillDocument(documentId, 'Mit meinen Daten ausfüllen', values);
    // The number comes from the result and not from the ticks, so it tells what was set. Without a
    // result there is no message of success.
    if (result) notify.ok(`${fieldCountText(result.set)} ausgefüllt.`);
  };
  return (
    <FormDialog
      title={hasProposals ? `${fieldCountText(proposals.length)} ausfüllen` : 'Nichts zum Ausfüllen'}
      description={
        hasProposals
          ? 'Mit deinen gespeicherten Daten. Prüfe die Vorschläge, bevor sie ins Dokument kommen.'
          : 'Für die leeren Felder dieses Formulars gibt es in deinen Daten nichts Passendes.'
      }
      aside={
        <Button variant="ghost" onClick={onEdit}>
          Meine Daten bearbeiten
        </Button>
      }
      submitLabel={hasProposals ? 'Ausfüllen' : undefined}
      canSubmit={chosen.length > 0}
      onSubmit={fill}
      onClose={onClose}
    >
      {hasProposals && (
        <div className="flex flex-col gap-2 wrap-anywhere">
          {proposals.map((proposal) => (
            <Checkbox
              key={proposal.field}
              checked={chosen.includes(proposal)}
              hint={proposal.value.replaceAll('\n', ', ')}
              onChange={(isOn) => setChosen(isOn ? [...chosen, proposal] : chosen.filter((one) => one !== proposal))}
            >
              {proposal.label}
            </Checkbox>
          ))}
        </div>
      )}
    </FormDialog>
  );
}

/** Nothing for a document without fields. */
async function proposalsFor(documentId: string): Promise<AutofillProposal[] | undefined> {
  const doc = getDocument(documentId);
  // The document may no longer be open under this id; then there is nothing to propose and no
  // message either.
  if (!doc) return undefined;
  // Asks for the current bytes instead of taking those on the document object, so that the
  // proposals rest on the latest state of the fields.
  const pdf = await pdfDocumentCache(await currentBytes(doc), doc.password);
  const fields = listFields(pdf);
  // The values already in the fields are passed along with the profile. The result may be an empty
  // list, which still opens the dialog, unlike the undefined for a document without fields.
  if (fields.length > 0) return suggestAutofill(fields, collectFieldValues(pdf), profileStore.getState().profile);
  notify.info(
    'Dieses Dokument hat keine Formularfelder. Schreib mit „Text“ direkt auf die Seite oder lege Felder unter „Formular erstellen“ an.',
  );
  return undefined;
}

/**
 * Leads from the stored data to proposals and from there to filling, with a detour to the profile
 * dialog when there is no data yet or the person wants to change it.
 */
export function AutofillButton({ documentId }: { documentId: string }) {
  // One state for both dialogs, so they cannot be open together: "profile" shows the stored data,
  // a list shows the proposals, and undefined shows neither.
  const [shown, setShown] = useState<'profile' | AutofillProposal[]>();
  const run = useRun();
  const close = () => setShown(undefined);
  const propose = async () => {
    // Takes down whichever dialog is open before the search. After saving, this is what closes the
    // profile dialog, and new proposals get a dialog whose ticks start afresh.
    close();
    setShown(await run.start(() => proposalsFor(documentId)));
  };
  // With an empty profile there is nothing to propose from, so the data is asked for first. Saving
  // it then goes on to the proposals without another press.
  const start = () => (Object.keys(profileStore.getState().profile).length > 0 ? void propose() : setShown('profile'));
  return (
    <>
      <Button size="sm" icon={<UserRound aria-hidden />} aria-busy={run.busy} onClick={start}>
        Mit meinen Daten ausfüllen
      </Button>
      <ErrorLine>{run.error}</ErrorLine>
      {shown === 'profile' && <ProfileDialog onClose={close} onSaved={() => void propose()} />}
      {Array.isArray(shown) && (
        <AutofillDialog documentId={documentId} proposals={shown} onClose={close} onEdit={() => setShown('profile')} />
      )}
    </>
  );
}
