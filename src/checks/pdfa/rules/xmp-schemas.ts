/** The properties that the XMP specification defines, each with the type of its value, as PDF/A asks for them. */

import { XMP_NAMESPACES } from '../../../pdf/metadata/xmp-tree.ts';

/** "Seq Date", "LangAlt", "Text", or the name of a structure. */
export type XmpType = string;

/**
 * One namespace with its names grouped by type, since many names share a type. `properties` holds
 * what parts 2 and 3 accept, and `later` and `earlier` correct that for part 1. A name in `later`
 * has to stand in `properties` as well, or no part would know it. A name in `earlier` may be
 * missing there: `MakerNote` is `Text` for part 1 and undefined for the others.
 */
interface Schema {
  /**
   * Compared as a whole string and joined to names without a separator, so it has to be written
   * exactly as packets declare it, with its closing slash or hash sign.
   */
  namespace: string;
  /** By type: the names of the properties. */
  properties: Record<XmpType, string>;
  /** The names that were added after the edition that PDF/A-1 goes by. */
  later?: string;
  /** Those of that edition that had another type, or are no longer defined. */
  earlier?: Record<string, XmpType>;
}

/**
 * Names in a string are separated by exactly one space, and a string continued with `+` needs that
 * space before its closing quote, or two names melt into one. In a key such as `Seq Date` the
 * first word is the list and the rest is the type of each item, so `hasType` wants one `rdf:Seq`
 * whose items all look like dates; an empty list passes. A type with neither a pattern in `VALUES`
 * nor an entry in `XMP_STRUCTURES`, such as `Rational`, accepts any simple value. Each namespace
 * may have one entry, because a second would replace the first in `KNOWN`.
 */
const SCHEMAS: Schema[] = [
  {
    namespace: XMP_NAMESPACES.dc,
    properties: {
      Text: 'coverage identifier source',
      MediaType: 'format',
      LangAlt: 'description rights title',
      'Seq Text': 'creator',
      'Seq Date': 'date',
      'Bag Text': 'contributor language publisher relation subject type',
    },
  },
  {
    namespace: XMP_NAMESPACES.xmp,
    properties: {
      'Bag Text': 'Advisory Identifier',
      Text: 'BaseURL CreatorTool Label Nickname',
      Date: 'CreateDate MetadataDate ModifyDate',
      Real: 'Rating',
      'Alt Thumbnail': 'Thumbnails',
    },
    later: 'Label Rating',
  },
  {
    namespace: XMP_NAMESPACES.xmpRights,
    properties: {
      Text: 'Certificate WebStatement',
      Boolean: 'Marked',
      'Bag Text': 'Owner',
      LangAlt: 'UsageTerms',
    },
  },
  {
    namespace: XMP_NAMESPACES.xmpMM,
    properties: {
      ResourceRef: 'DerivedFrom ManagedFrom RenditionOf',
      Text: 'DocumentID InstanceID LastURL Manager ManagerVariant ManageTo ManageUI RenditionClass RenditionParams VersionID',
      Integer: 'SaveID',
      'Seq ResourceEvent': 'History',
      'Seq Version': 'Versions',
    },
  },
  { namespace: 'http://ns.adobe.com/xap/1.0/bj/', properties: { 'Bag Job': 'JobRef' } },
  {
    namespace: 'http://ns.adobe.com/xap/1.0/t/pg/',
    properties: {
      Dimensions: 'MaxPageSize',
      Integer: 'NPages',
      'Bag Font': 'Fonts',
      'Seq Colorant': 'Colorants',
      'Seq Text': 'PlateNames',
    },
    later: 'Fonts Colorants PlateNames',
  },
  {
    namespace: 'http://ns.adobe.com/xmp/1.0/DynamicMedia/',
    properties: {
      ProjectLink: 'projectRef',
      Text:
        'videoFrameRate videoPixelDepth videoColorSpace videoAlphaMode videoCompressor videoFieldOrder pullDown ' +
        'audioSampleType audioChannelType audioCompressor speakerPlacement tapeName altTapeName scene shotName ' +
        'shotLocation logComment absPeakAudioFilePath relativePeakAudioFilePath artist album genre copyright composer ' +
        'engineer instrument key stretchMode timeSignature scaleType',
      Integer: 'audioSampleRate trackNumber',
      Real: 'tempo numberOfBeats',
      Rational: 'videoPixelAspectRatio fileDataRate',
      Boolean: 'videoAlphaUnityIsTransparent loop',
      Date: 'shotDate videoModDate audioModDate metadataModDate releaseDate',
      Dimensions: 'videoFrameSize',
      Colorant: 'videoAlphaPremultipleColor',
      Timecode: 'startTimecode altTimecode',
      Time: 'duration introTime outCue relativeTimestamp',
      'Seq Marker': 'markers',
      'Bag Media': 'contributedMedia',
      TimeScaleStretch: 'timeScaleParams',
      ResampleStretch: 'resampleParams',
      BeatSpliceStretch: 'beatSpliceParams',
    },
  },
  { namespace: XMP_NAMESPACES.pdf, properties: { Text: 'Keywords PDFVersion Producer' } },
  {
    namespace: 'http://ns.adobe.com/photoshop/1.0/',
    properties: {
      Text:
        'AuthorsPosition CaptionWriter Category City Country Credit Headline Instructions Source State ' +
        'TransmissionReference',
      Date: 'DateCreated',
      'Bag Text': 'SupplementalCategories',
      Integer: 'Urgency',
    },
    earlier: { SupplementalCategories: 'Text' },
  },
  {
    namespace: 'http://ns.adobe.com/camera-raw-settings/1.0/',
    properties: {
      Boolean: 'AutoBrightness AutoContrast AutoExposure AutoShadows HasCrop HasSettings',
      Integer:
        'BlueHue BlueSaturation Brightness ChromaticAberrationB ChromaticAberrationR ColorNoiseReduction Contrast ' +
        'CropUnits GreenHue GreenSaturation LuminanceSmoothing RedHue RedSaturation Saturation Shadows ShadowTint ' +
        'Sharpness Temperature Tint VignetteAmount VignetteMidpoint',
      Real: 'CropTop CropLeft CropBottom CropRight CropAngle CropWidth CropHeight Exposure',
      Text: 'CameraProfile RawFileName ToneCurveName Version WhiteBalance',
      'Seq Text': 'ToneCurve',
    },
  },
  {
    namespace: 'http://ns.adobe.com/tiff/1.0/',
    properties: {
      Integer:
        'ImageWidth ImageLength Compression PhotometricInterpretation Orientation SamplesPerPixel PlanarConfiguration ' +
        'YCbCrPositioning ResolutionUnit',
      'Seq Integer': 'BitsPerSample YCbCrSubSampling TransferFunction',
      Rational: 'XResolution YResolution',
      'Seq Rational': 'WhitePoint PrimaryChromaticities YCbCrCoefficients ReferenceBlackWhite',
      Date: 'DateTime',
      LangAlt: 'ImageDescription Copyright',
      Text: 'Make Model Software Artist',
    },
  },
  {
    namespace: 'http://ns.adobe.com/exif/1.0/',
    properties: {
      Text:
        'ExifVersion FlashpixVersion RelatedSoundFile SpectralSensitivity ImageUniqueID GPSVersionID GPSSatellites ' +
        'GPSStatus GPSMeasureMode GPSSpeedRef GPSTrackRef GPSImgDirectionRef GPSMapDatum GPSDestBearingRef ' +
        'GPSDestDistanceRef GPSProcessingMethod GPSAreaInformation',
      Coordinate: 'GPSLatitude GPSLongitude GPSDestLatitude GPSDestLongitude',
      Date: 'DateTimeOriginal DateTimeDigitized GPSTimeStamp',
      LangAlt: 'UserComment',
      Integer:
        'ColorSpace PixelXDimension PixelYDimension ExposureProgram MeteringMode LightSource FocalPlaneResolutionUnit ' +
        'SensingMethod FileSource SceneType CustomRendered ExposureMode WhiteBalance FocalLengthIn35mmFilm ' +
        'SceneCaptureType GainControl Contrast Saturation Sharpness SubjectDistanceRange GPSAltitudeRef GPSDifferential',
      Rational:
        'CompressedBitsPerPixel ExposureTime FNumber ShutterSpeedValue ApertureValue BrightnessValue ExposureBiasValue ' +
        'MaxApertureValue SubjectDistance FocalLength FlashEnergy FocalPlaneXResolution FocalPlaneYResolution ' +
        'ExposureIndex DigitalZoomRatio GPSAltitude GPSDOP GPSSpeed GPSTrack GPSImgDirection GPSDestBearing ' +
        'GPSDestDistance',
      'Seq Integer': 'ComponentsConfiguration ISOSpeedRatings SubjectArea SubjectLocation',
      Flash: 'Flash',
      Response: 'OECF SpatialFrequencyResponse',
      FilterPattern: 'CFAPattern',
      DeviceSettings: 'DeviceSettingDescription',
    },
    earlier: {
      GPSMeasureMode: 'Integer',
      MakerNote: 'Text',
      GPSLatitude: 'CoordinateInSeconds',
      GPSLongitude: 'CoordinateInSeconds',
      GPSDestLatitude: 'CoordinateInSeconds',
      GPSDestLongitude: 'CoordinateInSeconds',
    },
  },
  { namespace: 'http://ns.adobe.com/exif/1.0/aux/', properties: { Text: 'Lens SerialNumber' } },
  {
    namespace: XMP_NAMESPACES.pdfaid,
    properties: { Integer: 'part rev', Text: 'amd conformance corr' },
    later: 'corr rev',
  },
];

/**
 * The namespace here belongs to the fields and may differ from that of the property holding the
 * structure: `MaxPageSize` stands in the paged-text schema, while its `w` and `h` stand in the
 * namespace of `Dimensions`. There is no `later` or `earlier`, as `isLaterStructure` judges a
 * structure as a whole.
 */
interface Structure {
  /** Of the fields. */
  namespace: string;
  /** By type: the names of the fields. */
  fields: Record<XmpType, string>;
}

/**
 * Only the common beginning: each structure adds its own name and a hash sign, for example
 * `Dimensions#`. Field names are then joined straight on, giving a key that ends in
 * `Dimensions#w`.
 */
const STRUCTURE_TYPES = 'http://ns.adobe.com/xap/1.0/sType/';
/**
 * Also the mark by which `isLaterStructure` recognises structures that part 1 doesn't know. A
 * structure given this namespace is therefore refused as a described type there, without being
 * listed by name.
 */
const MEDIA = 'http://ns.adobe.com/xmp/1.0/DynamicMedia/';
/**
 * Four structures share this namespace with the properties of the schema itself. Their fields
 * don't collide, because each structure gets a map of its own: `Values` is `Seq Rational` in
 * `Response` but `Seq Integer` in `FilterPattern`.
 */
const EXIF = 'http://ns.adobe.com/exif/1.0/';

/**
 * The keys are the type names used in `SCHEMAS` and in the fields of other structures, so they
 * nest: `Versions` is a `Seq Version`, whose `event` is a `ResourceEvent`. Spelling and case
 * count, since a type not found here is checked as a simple value instead. Fields are optional,
 * but those present must be listed and fit: `Dimensions` with `w` alone passes, with an added
 * `depth` it fails. The keys also become types that a packet's own descriptions may name, there in
 * lower case, so two keys must not differ by case alone.
 */
export const XMP_STRUCTURES: Record<string, Structure> = {
  Thumbnail: {
    namespace: 'http://ns.adobe.com/xap/1.0/g/img/',
    fields: { Integer: 'height width', Text: 'format image' },
  },
  Dimensions: { namespace: `${STRUCTURE_TYPES}Dimensions#`, fields: { Real: 'w h', Text: 'unit' } },
  Font: {
    namespace: `${STRUCTURE_TYPES}Font#`,
    fields: {
      Text: 'fontName fontFamily fontFace fontType versionString fontFileName',
      Boolean: 'composite',
      'Seq Text': 'childFontFiles',
    },
  },
  Colorant: {
    namespace: 'http://ns.adobe.com/xap/1.0/g/',
    fields: { Text: 'swatchName mode type', Real: 'cyan magenta yellow black L', Integer: 'red green blue A B' },
  },
  Job: { namespace: `${STRUCTURE_TYPES}Job#`, fields: { Text: 'id name url' } },
  ResourceRef: {
    namespace: `${STRUCTURE_TYPES}ResourceRef#`,
    fields: {
      Text: 'instanceID documentID versionID renditionClass renditionParams manager managerVariant manageTo manageUI',
    },
  },
  ResourceEvent: {
    namespace: `${STRUCTURE_TYPES}ResourceEvent#`,
    fields: { Text: 'action instanceID parameters softwareAgent', Date: 'when' },
  },
  Version: {
    namespace: `${STRUCTURE_TYPES}Version#`,
    fields: { Text: 'comments modifier version', Date: 'modifyDate', ResourceEvent: 'event' },
  },
  ProjectLink: { namespace: MEDIA, fields: { Text: 'type path' } },
  Timecode: { namespace: MEDIA, fields: { Text: 'timeValue timeFormat' } },
  Time: { namespace: MEDIA, fields: { Integer: 'value', Rational: 'scale' } },
  Media: {
    namespace: MEDIA,
    fields: { Text: 'path track webStatement', Time: 'startTime duration', Boolean: 'managed' },
  },
  // Older and newer editions differ in how a marker tells its time.
  Marker: { namespace: MEDIA, fields: { Anything: 'startTime duration', Text: 'comment name location target type' } },
  TimeScaleStretch: { namespace: MEDIA, fields: { Text: 'quality', Real: 'frameSize frameOverlappingPercentage' } },
  ResampleStretch: { namespace: MEDIA, fields: { Text: 'quality' } },
  BeatSpliceStretch: {
    namespace: MEDIA,
    fields: { Boolean: 'useFileBeatsMarker', Real: 'riseInDecibel', Time: 'riseInTimeDuration' },
  },
  Flash: { namespace: EXIF, fields: { Boolean: 'Fired Function RedEyeMode', Text: 'Return Mode' } },
  Response: { namespace: EXIF, fields: { Integer: 'Columns Rows', 'Seq Text': 'Names', 'Seq Rational': 'Values' } },
  FilterPattern: { namespace: EXIF, fields: { Integer: 'Columns Rows', 'Seq Integer': 'Values' } },
  DeviceSettings: { namespace: EXIF, fields: { Integer: 'Columns Rows', 'Seq Text': 'Settings' } },
};

/** These came after the edition that PDF/A-1 goes by. */
export const isLaterStructure = (type: XmpType) =>
  ['Font', 'Colorant'].includes(type) || XMP_STRUCTURES[type]?.namespace === MEDIA;

/** Whatever else stands in these can't be described anew. */
export const STANDARD_NAMESPACES =
  /^http:\/\/(purl\.org\/dc|ns\.adobe\.com\/(xap|xmp|pdf|photoshop|tiff|exif|camera-raw-settings))\//;

/** The type of each field of a structure, and of each property of a schema. */
export function typesByName(types: Record<XmpType, string>): Map<string, XmpType> {
  // Turns the table round: `{ Integer: 'height width', Text: 'format image' }` becomes height →
  // Integer, width → Integer, format → Text, image → Text. If a name stands under two types, the
  // last one wins without notice. A doubled space would add an empty name.
  return new Map(Object.entries(types).flatMap(([type, names]) => names.split(' ').map((name) => [name, type])));
}

/**
 * Built once on loading, from namespace to name to type. It includes the names in `later` without
 * marking them and leaves out `earlier`, so a lookup for part 1 has to deal with both before it
 * trusts the answer from here.
 */
const KNOWN = new Map(SCHEMAS.map(({ namespace, properties }) => [namespace, typesByName(properties)]));
/**
 * Namespace and name together, so that a later `Label` in one schema doesn't shut out the same
 * name in another. `Label Rating` gives two entries; a schema without `later` gives none.
 */
const LATER = new Set(
  SCHEMAS.flatMap(({ namespace, later }) => later?.split(' ').map((name) => namespace + name) ?? []),
);

/** These schemas came after the edition that PDF/A-1 goes by. */
const LATER_SCHEMAS = /DynamicMedia|camera-raw-settings|\/aux\/$/;

/** Undefined for a property that the part of PDF/A doesn't know by itself. */
export function predefinedType(
  { namespace, name }: { namespace: string; name: string },
  part = 2,
): XmpType | undefined {
  // Has to come before the lookups, which would still find these names: `Rating` is undefined for
  // part 1 and `Real` for part 2. Undefined doesn't yet forbid the property, because
  // `isAllowedProperty` first asks for a description in the packet and comes here when there is
  // none.
  if (part === 1 && (LATER_SCHEMAS.test(namespace) || LATER.has(namespace + name))) return undefined;
  // The year of the standard, which only the newest part names.
  if (part < 4 && namespace === XMP_NAMESPACES.pdfaid && name === 'rev') return undefined;
  // Part 1 alone looks here. `GPSLatitude` is then `CoordinateInSeconds`, which takes `52,30,15N`
  // but not `52,30.25N`; from part 2 on it is `Coordinate`, which takes both.
  const earlier = part === 1 ? SCHEMAS.find((schema) => schema.namespace === namespace)?.earlier?.[name] : undefined;
  // The older type goes first, as `KNOWN` may hold a newer one for the same name: `GPSMeasureMode`
  // is `Integer` for part 1 and `Text` otherwise. An unknown namespace and an unknown name both
  // end in undefined, and names are matched with their case.
  return earlier ?? KNOWN.get(namespace)?.get(name);
}
