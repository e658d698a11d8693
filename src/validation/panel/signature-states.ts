/** How each state of a signature looks. */

import { ShieldAlert, ShieldCheck, ShieldQuestionMark, ShieldX } from 'lucide-react';

export const SIGNATURE_STATES = {
  intact: { label: 'Unverändert', Icon: ShieldCheck, tone: 'ok' },
  unchecked: { label: 'Nicht prüfbar', Icon: ShieldQuestionMark, tone: 'neutral' },
  unconfirmed: { label: 'Nicht bestätigt', Icon: ShieldAlert, tone: 'warn' },
  appended: { label: 'Danach ergänzt', Icon: ShieldAlert, tone: 'warn' },
  changed: { label: 'Danach geändert', Icon: ShieldAlert, tone: 'warn' },
  invalid: { label: 'Ungültig', Icon: ShieldX, tone: 'danger' },
} as const;
