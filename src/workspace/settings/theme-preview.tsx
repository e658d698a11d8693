/** A small picture of the program's window in one scheme. */

interface ThemePreviewProps {
  /** Window, bars and panels, divider lines, text, document area. */
  palette: readonly string[];
  /**
   * A colour to paint with, not the accent's name in the settings.
   */
  accent: string;
}

/**
 * The palette is read by position, so its order must match the one described above. The page and
 * its lines of text keep fixed colours in every scheme.
 */
export function ThemePreview({ palette: [canvas, bars, lines, text, viewer], accent }: ThemePreviewProps) {
  // Later shapes cover earlier ones. The document area starts at 26.4 and 12.4 because the
  // dividers at 26 and 12 are 0.75 wide and reach to 26.375 and 12.375; starting earlier would
  // hide part of them.
  return (
    <svg viewBox="0 0 120 76" className="block w-full" aria-hidden>
      <rect width={120} height={76} fill={canvas} />
      <rect width={120} height={12} fill={bars} />
      <circle cx={7} cy={6} r={2.2} fill={accent} />
      <rect x={13} y={4.75} width={22} height={2.5} rx={1.25} fill={text} opacity={0.7} />
      <rect y={12} width={26} height={64} fill={bars} />
      <path d="M0 12h120M26 12v64" stroke={lines} strokeWidth={0.75} />
      <rect x={5} y={19} width={15} height={2.5} rx={1.25} fill={text} opacity={0.8} />
      <rect x={5} y={26} width={12} height={2.5} rx={1.25} fill={text} opacity={0.35} />
      <rect x={5} y={33} width={14} height={2.5} rx={1.25} fill={text} opacity={0.35} />
      <rect x={26.4} y={12.4} width={93.6} height={63.6} fill={viewer} />
      <rect x={50} y={19} width={46} height={57} rx={1.5} fill="#ffffff" />
      {[30, 34, 26, 32].map((width, row) => (
        <rect key={row} x={56} y={26 + row * 6} width={width} height={2.5} rx={1.25} fill="#c3ccdb" />
      ))}
      <rect x={56} y={53} width={18} height={7} rx={3.5} fill={accent} />
    </svg>
  );
}
