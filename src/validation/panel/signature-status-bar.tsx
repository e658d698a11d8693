/** One line above the pages of a signed document: who signed it, and whether it is still what they signed. */

import { useEffect } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { classes } from '../../ui/controls/classes.ts';
import { TONES } from '../../ui/controls/tones.ts';
import { useLoaded } from '../../ui/use-loaded.ts';
import { showPanel } from '../../workspace/documents/document-store.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { rateSignatures } from '../signature-checks.ts';
import { classifyDocument } from '../signature-state.ts';
import {
  describeDocumentState,
  describeIssuers,
  describeSigners,
  hintAtNotes,
  REPROTECTED,
} from '../signature-texts.ts';
import { trustListStore } from '../trust/trust-list-store.ts';
import { SIGNATURE_STATES } from './signature-states.ts';
import { useCheckedSignatures } from './use-checked-signatures.ts';
import { useEndsOnSaving } from './use-ends-on-saving.ts';

export function SignatureStatusBar({ doc }: DocumentProps) {
  const { id, password } = doc;
  const willEnd = useEndsOnSaving(doc);
  const { value, error, checked } = useCheckedSignatures(doc);
  const { bytes } = checked;
  const { store, init } = trustListStore();
  useEffect(() => void init(), [init]);
  const { value: ratings } = useLoaded(() => store && rateSignatures(bytes, store, password), [bytes, store, password]);
  if (!value?.signatures.length && !error) return null;
  const checkedState = value ? classifyDocument(value.signatures, value.longTerm) : 'invalid';
  const isEnding = willEnd && checkedState !== 'invalid';
  const state = isEnding ? 'changed' : checkedState;
  const { Icon, tone } = SIGNATURE_STATES[state];
  // Anybody can make an issuer with a well-known name: green is for those that the trusted list knows.
  const issuers = value && state === 'intact' ? describeIssuers(value.signatures, ratings ?? undefined) : '';
  const notes = value && state === 'intact' ? hintAtNotes(value.signatures) : '';
  const doubt = [notes, issuers].filter(Boolean).join(' · ');
  const { ink, ground } = TONES[doubt ? 'neutral' : tone];
  const signers = value && describeSigners(value.signatures);
  const found = value ? describeDocumentState(value.signatures, checkedState) : error;
  const verdict = isEnding ? REPROTECTED : found;
  const sentence = doubt ? `${verdict} · ${doubt}` : verdict;
  return (
    <div
      role="status"
      data-state={state}
      className={classes(
        'flex h-10 shrink-0 items-center gap-2 border-b border-line pr-2 pl-4 text-label',
        ink,
        ground,
      )}
    >
      <Icon aria-hidden className="size-4.5 shrink-0" />
      {/* The signer chooses the name. It is cut first and keeps its own direction, so it can't push the verdict away. */}
      <p
        className="flex min-w-0 flex-1 items-center whitespace-pre max-sm:text-caption max-sm:leading-tight"
        title={signers ? `${signers} · ${sentence}` : sentence}
      >
        {signers && (
          <>
            <bdi className="min-w-12 shrink-[100] truncate font-bold max-sm:sr-only">{signers}</bdi>
            <span className="max-sm:sr-only">{' · '}</span>
          </>
        )}
        {/* On a phone it has two lines to itself, so that the verdict at its end can be read. */}
        <span className="truncate max-sm:line-clamp-2 max-sm:whitespace-normal">{sentence}</span>
      </p>
      <Button variant="ghost" size="sm" onClick={() => showPanel(id, 'signatures')}>
        Details
      </Button>
    </div>
  );
}
