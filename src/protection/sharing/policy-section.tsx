/** The policy in force, in the settings. It can only be changed in its file. */

import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { desktopBridge, policyFolderText } from '../../workspace/files/desktop/desktop-bridge.ts';
import { describeLevelRule, PROTECTION_LEVELS } from './sharing-policy.ts';
import { usePolicy } from './use-level.ts';

/**
 * Goes through the program's own list of levels and looks up each rule in the policy by the
 * level's id, so the order on screen doesn't depend on the file. The level that equals the
 * policy's standard is marked. An error is shown besides the rules, not in their place.
 */
export function SharingPolicySection() {
  const { policy, error } = usePolicy();
  // Two wordings of one folder: `on` for a file that is there, `into` for one still to be put
  // there. Without a desktop bridge the platform is undefined.
  const place = policyFolderText(desktopBridge?.platform);
  return (
    <section className="flex flex-col gap-2 py-4">
      <h4 className="text-label font-semibold">Richtlinie zum Weitergeben</h4>
      <p className="-mt-1.5 max-w-md text-caption text-pretty text-muted">
        {policy.name
          ? `Festgelegt von ${policy.name}. Ändern lässt sie sich nur in der Datei richtlinien.json ${place.on}.`
          : `Die Standardrichtlinie von Parvela. Eine Organisation legt ihre eigene als richtlinien.json ${place.into}.`}
      </p>
      <ErrorLine>{error && `Die Datei richtlinien.json ließ sich nicht lesen: ${error}`}</ErrorLine>
      <ul className="divide-y divide-line rounded-panel border border-line">
        {PROTECTION_LEVELS.map(({ id, label }) => (
          <li key={id} className="px-3 py-2">
            <p className="text-label font-semibold">{id === policy.standard ? `${label} (Standard)` : label}</p>
            <Hint>{describeLevelRule(policy.stufen[id])}</Hint>
          </li>
        ))}
      </ul>
    </section>
  );
}
