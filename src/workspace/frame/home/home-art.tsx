/** The drawings of the start page. They paint with the theme's colours only, so each scheme gets its own picture. */

import type { ReactNode } from 'react';

/**
 * The values are CSS variables and not colours, so the browser looks them up when it paints:
 * switching the theme recolours the drawings without rendering them again.
 */
const ART_COLORS = {
  paper: 'var(--color-surface)',
  line: 'var(--color-line)',
  strong: 'var(--color-line-strong)',
  ink: 'var(--color-ink)',
  muted: 'var(--color-faint)',
  accent: 'var(--color-accent)',
  soft: 'var(--color-accent-soft)',
  blue: 'var(--color-focus)',
  select: 'var(--color-select)',
  ok: 'var(--color-ok)',
  okSoft: 'var(--color-ok-soft)',
  warm: 'var(--color-warn-soft)',
};

const { paper, line, strong, ink, muted, accent, soft, blue, select, ok, okSoft, warm } = ART_COLORS;

/**
 * Set on a group, the filter works on the group as one picture, so overlapping shapes cast a
 * single shadow along their joint outline. Set on single shapes, the shadow of one would fall on
 * the next.
 */
const LIFTED = { filter: 'drop-shadow(0 8px 14px rgb(12 18 32 / 0.13))' };

interface ArtProps {
  /** Sets the size. */
  className?: string;
}

/**
 * Common frame of the drawings. The children use plain numbers inside a width by height viewBox,
 * and the class name decides how large that box appears. Fill none is inherited, so a shape has to
 * name its own fill or stroke to be seen. Screen readers skip the picture, so its message has to
 * stand in text beside it.
 */
function Drawing({
  className,
  width,
  height,
  children,
}: ArtProps & { width: number; height: number; children: ReactNode }) {
  return (
    <svg
      className={className}
      viewBox={`0 0 ${width} ${height}`}
      fill="none"
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden
    >
      {children}
    </svg>
  );
}

/**
 * Corners of a five-pointed star of radius 1 around 0, worked out once and reused. There are ten,
 * 36 degrees apart: the even ones are tips at distance 1, the odd ones notches at 0.45.
 */
const STAR_POINTS = Array.from({ length: 10 }, (_, corner) => {
  // The quarter turn back puts corner 0 at the top, since y grows downwards in SVG: it lands on
  // (0, -1) and corner 1, at -54 degrees, on about (0.26, -0.36).
  const angle = (corner * Math.PI) / 5 - Math.PI / 2;
  const reach = corner % 2 ? 0.45 : 1;
  return [Math.cos(angle) * reach, Math.sin(angle) * reach];
});

/**
 * Stretches the unit star by r and moves its centre to x and y. With r 4 at (10, 10) the first two
 * corners become 10.00,6.00 and 11.06,8.54.
 */
function ArtStar({ x, y, r = 4, fill }: { x: number; y: number; r?: number; fill: string }) {
  const points = STAR_POINTS.map(([dx, dy]) => `${(x + dx * r).toFixed(2)},${(y + dy * r).toFixed(2)}`);
  return <polygon points={points.join(' ')} fill={fill} />;
}

interface ArtTextLinesProps {
  x: number;
  y: number;
  widths: readonly number[];
  /**
   * From the top of one bar to the top of the next, so the space between is gap minus h: 7 with
   * the defaults.
   */
  gap?: number;
  h?: number;
}

/**
 * Draws bars that stand for lines of text. With y 116, gap 14 and two widths they start at 116 and
 * 130. The corner radius is half the height, which rounds the ends fully.
 */
function ArtTextLines({ x, y, widths, gap = 12, h = 5 }: ArtTextLinesProps) {
  return widths.map((width, row) => (
    <rect key={row} x={x} y={y + row * gap} width={width} height={h} rx={h / 2} fill={line} />
  ));
}

/**
 * Sets twelve stars like the hours on a clock: sine for x and minus cosine for y start at the top
 * and go clockwise in steps of 30 degrees. Around (441, 45) with radius 30, star 0 lies at (441,
 * 15) and star 3 at (471, 45). The stars are moved but not turned, so a tip keeps pointing up.
 */
function StarRing({ x, y, radius, r, fill }: { x: number; y: number; radius: number; r: number; fill: string }) {
  return Array.from({ length: 12 }, (_, star) => {
    const angle = (star * Math.PI) / 6;
    return <ArtStar key={star} x={x + Math.sin(angle) * radius} y={y - Math.cos(angle) * radius} r={r} fill={fill} />;
  });
}

/** A four-pointed glint. */
function Sparkle({ x, y, r, fill }: { x: number; y: number; r: number; fill: string }) {
  // How far the control points of the curves lie from the centre on both axes. A smaller share of
  // r pinches the waist and makes the points thinner; for r 13 it is 2.34.
  const c = r * 0.18;
  return (
    <path
      fill={fill}
      d={`M${x} ${y - r}Q${x + c} ${y - c} ${x + r} ${y}Q${x + c} ${y + c} ${x} ${y + r}Q${x - c} ${y + c} ${x - r} ${y}Q${x - c} ${y - c} ${x} ${y - r}z`}
    />
  );
}

/**
 * The fill covers what was drawn before, so the text of a sheet has to come after it.
 */
function Sheet({ x, y, width, height, rx = 6 }: { x: number; y: number; width: number; height: number; rx?: number }) {
  return <rect x={x} y={y} width={width} height={height} rx={rx} fill={paper} stroke={strong} strokeWidth={1.5} />;
}

/** A pencil whose tip lies at the given point. */
function Pencil({ x, y, length, color }: { x: number; y: number; length: number; color: string }) {
  // The pencil is drawn upright with its tip at 0 and its body towards negative y, then turned by
  // 38 degrees about the tip and moved to x and y. So the tip stays on the given point whatever
  // the length.
  const half = length / 10;
  // For length 76 the cone is 19 high, the body 57 and the half width 7.6. The dark end adds two
  // half widths beyond the length, so the whole pencil reaches 91.2 from its tip.
  const tip = length / 4;
  return (
    <g transform={`translate(${x} ${y}) rotate(38)`}>
      <path d={`M0 0L${half} ${-tip}H${-half}z`} fill={warm} stroke={ink} strokeWidth={length / 40} />
      <path d={`M0 0L${half * 0.36} ${-tip * 0.36}H${-half * 0.36}z`} fill={ink} />
      <rect x={-half} y={-length} width={half * 2} height={length - tip} fill={color} />
      <rect x={-half} y={-length} width={half * 0.7} height={length - tip} fill={paper} opacity={0.28} />
      <path d={`M${-half} ${-length}v${-half}a${half} ${half} 0 0 1 ${half * 2} 0v${half}z`} fill={ink} />
    </g>
  );
}

/**
 * Starts at 0 and goes on with relative steps, so a transform can put it anywhere. Scaling also
 * scales the line: the sign scene draws it at .34 with a stroke of 6, which comes out at about 2.
 */
const SIGNATURE =
  'M0 0c7-15 17-27 20-20s-14 27-9 29 15-23 21-22-5 17 1 17 8-13 14-12-1 11 5 10 9-9 13-8 1 7 7 5 9-5 18-7';

/**
 * Later shapes cover earlier ones, so their order is the depth: glow, turned sheet, front sheet,
 * pencil, badges. The gradient is found by its id, which has to be unique in the whole page. In
 * the table, the gap of 19 is the row height and puts the bars at 208 and 227, 7 below the rules
 * at 201 and 220.
 */
export function HeroArt({ className }: ArtProps) {
  return (
    <Drawing className={className} width={480} height={380}>
      <defs>
        <linearGradient id="hero-glow" x1="0" y1="0" x2="1" y2="1">
          <stop stopColor={soft} />
          <stop offset="1" stopColor={select} />
        </linearGradient>
      </defs>
      <path
        fill="url(#hero-glow)"
        d="M92 78C140 20 226 38 292 30s132 26 150 98-8 118-46 168-112 66-190 58S60 320 38 246 44 136 92 78z"
      />
      <StarRing x={441} y={45} radius={30} r={4.6} fill={blue} />

      <g transform="rotate(9 310 190)" style={LIFTED}>
        <Sheet x={222} y={66} width={176} height={236} rx={10} />
        <rect x={240} y={86} width={140} height={84} rx={6} fill={select} />
        <circle cx={352} cy={108} r={10} fill={blue} opacity={0.45} />
        <path
          d="M240 164l34-38a6 6 0 0 1 9 0l22 25 12-12a6 6 0 0 1 8 0l24 25v0a6 6 0 0 1-4 6H246a6 6 0 0 1-6-6z"
          fill={blue}
          opacity={0.45}
        />
        <ArtTextLines x={240} y={188} widths={[140, 126, 136, 92]} gap={15} h={6} />
      </g>

      <g style={LIFTED}>
        <Sheet x={112} y={52} width={204} height={272} rx={10} />
        <path d="M112 62a10 10 0 0 1 10-10h184a10 10 0 0 1 10 10v8H112z" fill={accent} />
        <rect x={134} y={92} width={88} height={9} rx={4.5} fill={muted} opacity={0.75} />
        <ArtTextLines x={134} y={116} widths={[160, 148]} gap={14} h={6} />
        <rect x={129} y={139} width={142} height={15} rx={4} fill={warm} />
        <rect x={134} y={144} width={132} height={6} rx={3} fill={muted} opacity={0.6} />
        <ArtTextLines x={134} y={160} widths={[96]} h={6} />

        <rect x={134} y={182} width={160} height={57} rx={5} fill={paper} stroke={strong} strokeWidth={1.5} />
        <path d="M134 187a5 5 0 0 1 5-5h150a5 5 0 0 1 5 5v14H134z" fill={select} />
        <path d="M134 201h160M134 220h160M188 182v57M241 182v57" stroke={strong} strokeWidth={1.5} />
        <ArtTextLines x={143} y={208} widths={[32, 26]} gap={19} />
        <ArtTextLines x={197} y={208} widths={[28, 34]} gap={19} />
        <ArtTextLines x={258} y={208} widths={[26, 26]} gap={19} />

        <path d="M134 296h118" stroke={muted} strokeWidth={1.5} strokeDasharray="2 5" />
        <path d={SIGNATURE} transform="translate(142 286)" stroke={blue} strokeWidth={2.8} />
      </g>

      <Pencil x={243} y={281} length={76} color={accent} />

      <g style={LIFTED}>
        <circle cx={318} cy={312} r={24} fill={ok} />
        <path d="M307 313l8 8 15-17" stroke={paper} strokeWidth={5} />
      </g>

      <g style={LIFTED}>
        <rect x={54} y={108} width={78} height={44} rx={14} fill={paper} stroke={line} />
        <text x={93} y={138} textAnchor="middle" fontSize={24} fontWeight={750} fill={ink}>
          Aa
        </text>
      </g>
      <g style={LIFTED}>
        <rect x={66} y={222} width={50} height={50} rx={14} fill={paper} stroke={line} />
        <rect x={79} y={235} width={24} height={24} rx={7} fill={okSoft} />
        <path d="M85 247l5 5 8-10" stroke={ok} strokeWidth={3.2} />
      </g>

      <Sparkle x={66} y={70} r={13} fill={accent} />
      <Sparkle x={434} y={246} r={11} fill={blue} />
      <Sparkle x={216} y={26} r={8} fill={ok} />
      <circle cx={40} cy={190} r={5} fill={blue} />
      <circle cx={420} cy={292} r={4} fill={accent} />
      <circle cx={160} cy={350} r={5} fill={ok} />
    </Drawing>
  );
}

/**
 * Built once when the module loads, in the coordinates of the 120 by 88 box of QuickActionArt.
 * satisfies checks the values and still keeps the exact keys, from which QuickActionKind is made.
 * In fill, the shaded cell lies 0.75 inside the grid lines, half their stroke of 1.5, so that it
 * doesn't paint over them.
 */
const SCENES = {
  edit: (
    <>
      <Sheet x={34} y={10} width={52} height={68} />
      <ArtTextLines x={42} y={20} widths={[30, 36]} gap={9} h={4} />
      <rect x={39} y={36} width={38} height={13} rx={3} fill="currentColor" opacity={0.16} />
      <rect x={42} y={40.5} width={28} height={4} rx={2} fill="currentColor" />
      <path d="M75 35v15" stroke="currentColor" strokeWidth={2} />
      <ArtTextLines x={42} y={56} widths={[36, 24]} gap={9} h={4} />
      <Pencil x={79} y={51} length={32} color="currentColor" />
    </>
  ),
  sign: (
    <>
      <Sheet x={34} y={10} width={52} height={68} />
      <ArtTextLines x={42} y={20} widths={[36, 30, 34]} gap={9} h={4} />
      <path d="M42 65h36" stroke={muted} strokeWidth={1.5} strokeDasharray="1.5 3.5" />
      <path d={SIGNATURE} transform="translate(43 61) scale(.34)" stroke="currentColor" strokeWidth={6} />
      <circle cx={87} cy={68} r={10} fill={ok} />
      <path d="M82.5 68.5l3.2 3.2 6-7" stroke={paper} strokeWidth={2.6} />
    </>
  ),
  merge: (
    <>
      <Sheet x={14} y={8} width={32} height={42} rx={5} />
      <ArtTextLines x={20} y={16} widths={[20, 16, 20]} gap={8} h={3.5} />
      <Sheet x={74} y={8} width={32} height={42} rx={5} />
      <ArtTextLines x={80} y={16} widths={[20, 20, 13]} gap={8} h={3.5} />
      <path d="M30 55c0 10 8 13 18 13M90 55c0 10-8 13-18 13" stroke="currentColor" strokeWidth={2.5} />
      <circle cx={60} cy={68} r={12} fill="currentColor" />
      <path d="M60 62.5v11M54.5 68h11" stroke={paper} strokeWidth={2.8} />
    </>
  ),
  compress: (
    <>
      <Sheet x={40} y={12} width={40} height={52} />
      <ArtTextLines x={47} y={22} widths={[26, 20, 26, 15]} gap={9} h={4} />
      <path d="M10 38h18M21 31l7 7-7 7M110 38H92M99 31l-7 7 7 7" stroke="currentColor" strokeWidth={3} />
      <rect x={36} y={72} width={48} height={7} rx={3.5} fill={line} />
      <rect x={36} y={72} width={17} height={7} rx={3.5} fill={ok} />
    </>
  ),
  fill: (
    <>
      <Sheet x={28} y={9} width={64} height={70} />
      <rect x={36} y={18} width={48} height={30} rx={3} stroke={strong} strokeWidth={1.5} />
      <path d="M36 28h48M36 38h48M56 18v30" stroke={strong} strokeWidth={1.5} />
      <rect x={56.75} y={28.75} width={26.5} height={8.5} fill="currentColor" opacity={0.16} />
      <rect x={60} y={31.5} width={11} height={3.5} rx={1.75} fill="currentColor" />
      <path d="M75 29.5v7.5" stroke="currentColor" strokeWidth={2} />
      <ArtTextLines x={40} y={21.5} widths={[12, 12, 12]} gap={10} h={3.5} />
      <rect x={36} y={56} width={14} height={14} rx={4} fill="currentColor" />
      <path d="M39.5 63.2l2.6 2.6 4.6-5.4" stroke={paper} strokeWidth={2.2} />
      <ArtTextLines x={56} y={61} widths={[26]} h={4} />
    </>
  ),
  organize: (
    <>
      <Sheet x={12} y={34} width={28} height={38} rx={5} />
      <ArtTextLines x={18} y={42} widths={[16, 12, 16]} gap={8} h={3.5} />
      <Sheet x={80} y={34} width={28} height={38} rx={5} />
      <ArtTextLines x={86} y={42} widths={[16, 16, 10]} gap={8} h={3.5} />
      <rect x={46} y={22} width={28} height={38} rx={5} fill={paper} stroke="currentColor" strokeWidth={2} />
      <ArtTextLines x={52} y={30} widths={[16, 12, 16]} gap={8} h={3.5} />
      <path d="M60 14c10-8 26-6 33 10M94 16v9h-9" stroke="currentColor" strokeWidth={2.5} />
    </>
  ),
} satisfies Record<string, ReactNode>;

export type QuickActionKind = keyof typeof SCENES;

/** What takes the current colour follows the tile it stands on. */
export function QuickActionArt({ className, kind }: ArtProps & { kind: QuickActionKind }) {
  return (
    <Drawing className={className} width={120} height={88}>
      <ellipse cx={60} cy={48} rx={56} ry={36} fill="currentColor" opacity={0.1} />
      {SCENES[kind]}
    </Drawing>
  );
}

/**
 * The shield is drawn last and takes x 77 to 123, which the two columns of text bars, 46 to 68 and
 * 132 to 154, leave free. Its right half is painted a second time with thin ink as shading.
 */
export function PrivacyArt({ className }: ArtProps) {
  return (
    <Drawing className={className} width={220} height={150}>
      <circle cx={100} cy={80} r={66} fill={okSoft} />
      <StarRing x={194} y={27} radius={18} r={3.2} fill={blue} />
      <g style={LIFTED}>
        <rect x={34} y={36} width={132} height={84} rx={9} fill={paper} stroke={strong} strokeWidth={2} />
        <path d="M34 45a9 9 0 0 1 9-9h114a9 9 0 0 1 9 9v7H34z" fill={line} />
      </g>
      <circle cx={44} cy={44} r={2.4} fill={muted} />
      <circle cx={53} cy={44} r={2.4} fill={muted} />
      <ArtTextLines x={46} y={64} widths={[22, 16, 22, 13]} gap={11} />
      <ArtTextLines x={132} y={64} widths={[22, 22, 14, 20]} gap={11} />
      <path d="M22 124h156a3 3 0 0 1 3 3 7 7 0 0 1-7 7H26a7 7 0 0 1-7-7 3 3 0 0 1 3-3z" fill={strong} />
      <path d="M100 56l23 8v17c0 14-9 24-23 30-14-6-23-16-23-30V64z" fill={ok} />
      <path d="M100 56l23 8v17c0 14-9 24-23 30z" fill={ink} opacity={0.1} />
      <path d="M90 82l7.5 7.5L111 74" stroke={paper} strokeWidth={5} />
    </Drawing>
  );
}

/**
 * A dashed sheet with a plus in its middle: 60 by 84 from (50, 8) has its centre at (80, 50),
 * where the two strokes cross.
 */
export function EmptyThumbnailArt({ className }: ArtProps) {
  return (
    <Drawing className={className} width={160} height={100}>
      <rect
        x={50}
        y={8}
        width={60}
        height={84}
        rx={8}
        fill={paper}
        stroke={strong}
        strokeWidth={2}
        strokeDasharray="5 5"
      />
      <path d="M80 40v20M70 50h20" stroke={muted} strokeWidth={3} />
      <Sparkle x={124} y={24} r={9} fill={accent} />
    </Drawing>
  );
}
