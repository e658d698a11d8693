/** One field in the list of the forms panel. */

import { Pencil, SquareFunction, Trash2 } from 'lucide-react';
import { firstPress } from '../../ui/controls/first-press.ts';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { notify } from '../../ui/notify.ts';
import { flashStore } from '../../viewer/overlays/flash-store.ts';
import { goToPage } from '../../viewer/view-commands.ts';
import type { FieldInfo } from '../fields/field-info.ts';
import { listFieldNames, readableFieldName } from '../fields/field-names.ts';
import { fieldTitle, otherFieldName } from '../fields/field-tables.ts';
import { takeFormStep } from '../form-steps.ts';
import { describeRules, type FieldRules } from '../rules/field-rules.ts';

/**
 * A row names the dialog it wants and leaves opening it to the list, which holds the one that is
 * open.
 */
export type FieldDialogKind = 'properties' | 'rules';

/**
 * The rules may be undefined, for a field that has none; the row then goes on with an empty
 * object, so describeRules gets an object either way.
 */
interface FieldRowProps {
  documentId: string;
  field: FieldInfo;
  rules: FieldRules | undefined;
  onOpen: (dialog: FieldDialogKind) => void;
}

/**
 * The title is a button stretched over the text part of the row, and the icon buttons stand beside
 * that part, so a press on them does not also show the field.
 */
export function FieldRow({ documentId, field, rules = {}, onOpen }: FieldRowProps) {
  const { name, kind, type, pages, at, action, required } = field;
  const title = fieldTitle(field);
  // False for a field without pages, which the filter below drops. Pages 1 and 3 give "Seite 1,
  // 3".
  const place = pages.length > 0 && `Seite ${pages.join(', ')}`;
  // Missing facts are falsy and fall out before joining, so no stray comma is left between the
  // others.
  const facts = [kind, place, otherFieldName(field)].filter(Boolean).join(', ');
  const show = () => {
    // A field without a position has nowhere to go to, so the press does nothing.
    if (!at) return;
    goToPage(documentId, at.page);
    // Spreading the position hands over its page and the rest of it, so the flash marks the same
    // place that the view has just been sent to.
    flashStore.getState().show({ docId: documentId, ...at });
  };
  // The step receives the name as stored in the field, not the readable title. Its callback gets
  // the names of the fields that counted the deleted one in.
  const remove = () =>
    takeFormStep(documentId, { step: 'delete', field: name }, (totals) => {
      // Nothing counted the field in, so there is nothing to check and no message.
      if (totals.length === 0) return;
      notify.info(`Bitte ${listFieldNames(totals)} prüfen: Das gelöschte Feld zählte darin mit.`);
    });
  return (
    <div className="flex items-start">
      <div className="relative min-w-0 flex-1 rounded-field px-2 py-1.5 text-caption wrap-anywhere transition hover:bg-hover">
        {/* Covers the whole row, but holds only the title: its name would hide the other lines from screen readers. */}
        <button
          type="button"
          aria-label={`${title} auf der Seite zeigen`}
          title={readableFieldName(name)}
          onClick={show}
          className="block w-full truncate text-left text-label font-semibold after:absolute after:inset-0"
        >
          {required ? `${title} *` : title}
        </button>
        <span className="line-clamp-2 text-muted">{facts}</span>
        {[...(action ? [action] : []), ...describeRules(rules)].map((line) => (
          <span key={line} className="line-clamp-3">
            {line}
          </span>
        ))}
      </div>
      <div className="flex pt-1.5 text-muted">
        <IconButton size="sm" label={`${title} ändern`} onClick={() => onOpen('properties')}>
          <Pencil aria-hidden />
        </IconButton>
        {type === 'signature' || type === 'button' ? (
          <span className="w-8" />
        ) : (
          <IconButton size="sm" label={`Regeln für ${title}`} onClick={() => onOpen('rules')}>
            <SquareFunction aria-hidden />
          </IconButton>
        )}
        <IconButton size="sm" label={`${title} löschen`} onClick={firstPress(remove)}>
          <Trash2 aria-hidden />
        </IconButton>
      </div>
    </div>
  );
}
