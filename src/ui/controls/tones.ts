/** The colours and signs by which notes, badges and findings say how things stand. */

import { CircleCheck, CircleQuestionMark, CircleX, TriangleAlert } from 'lucide-react';

export const TONES = {
  neutral: { ink: 'text-muted', ground: 'bg-sunken inset-ring inset-ring-line', Icon: CircleQuestionMark },
  ok: { ink: 'text-ok', ground: 'bg-ok-soft', Icon: CircleCheck },
  warn: { ink: 'text-warn', ground: 'bg-warn-soft', Icon: TriangleAlert },
  danger: { ink: 'text-danger', ground: 'bg-danger-soft', Icon: CircleX },
};

export type Tone = keyof typeof TONES;
