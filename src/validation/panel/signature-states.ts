/** How each state of a signature looks. */

import { ShieldAlert, ShieldCheck, ShieldX } from 'lucide-react';

export const SIGNATURE_STATES = {
  intact: { label: 'Unverändert', Icon: ShieldCheck, ink: 'text-ok', ground: 'bg-ok-soft' },
  appended: { label: 'Danach ergänzt', Icon: ShieldAlert, ink: 'text-warn', ground: 'bg-warn-soft' },
  invalid: { label: 'Ungültig', Icon: ShieldX, ink: 'text-danger', ground: 'bg-danger-soft' },
};
