/** In what a signature and initials differ. `width` is in points, for a picture that is placed by a click. */

import { forPointer } from '../../ui/taps.ts';

export const SIGNATURE_KINDS = {
  signature: {
    heading: 'Unterschrift',
    create: 'Unterschrift erstellen',
    input: 'Name',
    placeholder: 'Vorname Nachname…',
    sample: 'Unterschrift',
    hint: forPointer('Klicken oder aufziehen, um zu unterschreiben.', 'Auf die Stelle für die Unterschrift tippen.'),
    edit: 'Unterschreiben',
    width: 150,
  },
  initials: {
    heading: 'Initialen',
    create: 'Initialen erstellen',
    input: 'Initialen',
    placeholder: 'Initialen…',
    sample: 'AB',
    hint: forPointer('Klicken oder aufziehen, um die Initialen zu setzen.', 'Auf die Stelle für die Initialen tippen.'),
    edit: 'Initialen setzen',
    width: 60,
  },
};
