/** The names by which documents, the frame and the tools speak of tools and sidebar panels. */

export type ToolId =
  | 'edit'
  | 'sign'
  | 'forms'
  | 'responses'
  | 'comment'
  | 'measure'
  | 'redact'
  | 'protect'
  | 'ocr'
  | 'organize'
  | 'merge'
  | 'scan'
  | 'actions'
  | 'optimize'
  | 'compare'
  | 'invoice'
  | 'create-invoice'
  | 'export'
  | 'a11y'
  | 'properties'
  /** The reading view: opened from the toolbar, not listed among the tools. */
  | 'reflow';

export type SidebarPanelId =
  'thumbnails' | 'outline' | 'search' | 'comments' | 'elements' | 'attachments' | 'layers' | 'signatures' | 'versions';
