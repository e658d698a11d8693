/** What goes wrong with a PDF, as the one German sentence that the person reads. */

type PdfErrorKind = 'damaged' | 'encryption' | 'password' | 'append' | 'program';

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

/** A part of the program that the document needs couldn't be loaded. The file may be fine, and another try may work. */
export class MissingPartError extends PdfError {
  constructor(options?: ErrorOptions) {
    super(
      'program',
      'Ein Teil von Parvela ließ sich nicht laden. Prüfe die Verbindung und versuche es noch einmal.',
      options,
    );
    this.name = 'MissingPartError';
  }
}
