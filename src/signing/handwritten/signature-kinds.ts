/** In what a signature and initials differ. `width` is in points, for a picture that is placed by a click. */

export const SIGNATURE_KINDS = {
  signature: {
    heading: 'Unterschrift',
    create: 'Unterschrift erstellen',
    input: 'Name',
    placeholder: 'Vorname Nachname…',
    sample: 'Unterschrift',
    hint: 'Klicken oder aufziehen, um zu unterschreiben.',
    edit: 'Unterschreiben',
    width: 150,
  },
  initials: {
    heading: 'Initialen',
    create: 'Initialen erstellen',
    input: 'Initialen',
    placeholder: 'Initialen…',
    sample: 'AB',
    hint: 'Klicken oder aufziehen, um die Initialen zu setzen.',
    edit: 'Initialen setzen',
    width: 60,
  },
};
