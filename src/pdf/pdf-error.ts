/** What goes wrong with a PDF, as the one German sentence that the person reads. */

type PdfErrorKind = 'damaged' | 'encryption' | 'password' | 'append';

export class PdfError extends Error {
  readonly kind: PdfErrorKind;

  constructor(kind: PdfErrorKind, message: string, options?: ErrorOptions) {
    super(message, options);
    this.name = 'PdfError';
    this.kind = kind;
  }
}

/** The document needs a password: none was given yet, or the given one is `wrong`. */
export class PasswordError extends PdfError {
  readonly wrong: boolean;

  constructor(wrong: boolean, options?: ErrorOptions) {
    super(
      'password',
      wrong ? 'Das Kennwort stimmt nicht.' : 'Dieses Dokument ist mit einem Kennwort geschützt.',
      options,
    );
    this.name = 'PasswordError';
    this.wrong = wrong;
  }
}
