/** How each state of a signature looks. */

import { ShieldAlert, ShieldCheck, ShieldX } from 'lucide-react';

export const SIGNATURE_STATES = {
  intact: { label: 'Unverändert', Icon: ShieldCheck, tone: 'ok' },
  appended: { label: 'Danach ergänzt', Icon: ShieldAlert, tone: 'warn' },
  invalid: { label: 'Ungültig', Icon: ShieldX, tone: 'danger' },
} as const;
