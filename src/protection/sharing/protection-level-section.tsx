/** The protection level among the document's properties, with what the policy makes of it. */

import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { SelectField } from '../../ui/controls/labelled-choice.tsx';
import { PanelSection } from '../../ui/controls/panel-section.tsx';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { writeProtectionLevel } from './protection-level.ts';
import { describeLevelRule, type LevelId, levelLabel, PROTECTION_LEVELS } from './sharing-policy.ts';
import { useLevel } from './use-level.ts';

const LEVELS = PROTECTION_LEVELS.map(({ id, label }) => ({ value: id, label }));

/**
 * Shows the document's own level, or the empty choice where it has none. The hint below joins the
 * rule with where it comes from. Picking a level writes it into the document as an edit.
 */
export function ProtectionLevelSection({ doc }: DocumentProps) {
  const { policy, own, rule, isKnown, policyError } = useLevel(doc.proxy);
  // Offered only while the document has no level of its own, and it names the one that applies
  // instead. Its empty value is falsy, so `onChange` writes nothing for it. `as const` keeps the
  // value's type at '' and not any string, as the field's type demands.
  const unset = { value: '', label: `Nicht festgelegt (gilt als ${levelLabel(policy.standard)})` } as const;
  const source = policy.name ? `Richtlinie von ${policy.name}.` : 'Standardrichtlinie von Parvela.';
  return (
    <PanelSection>
      <SelectField<LevelId | ''>
        label="Schutzstufe"
        // Not between two levels: a disabled box loses the keyboard's focus.
        disabled={!isKnown && !own}
        value={own ?? ''}
        options={own ? LEVELS : [unset, ...LEVELS]}
        hint={`${describeLevelRule(rule)} ${source}`}
        onChange={(level) =>
          level && editDocument(doc.id, 'Schutzstufe festlegen', (pdf) => writeProtectionLevel(pdf, level))
        }
      />
      <ErrorLine>{policyError}</ErrorLine>
    </PanelSection>
  );
}
