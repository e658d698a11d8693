/** What PDF/A asks of the properties in an XMP packet: they are known or described, and have their form. */

import {
  isDeclaredXmpProperty,
  type XmpList,
  type XmpPacket,
  xmpField,
  xmpFields,
  xmpItems,
} from '../../pdf/metadata/xmp-packet.ts';
import { isNamed, type XmpName, type XmpNode } from '../../pdf/metadata/xmp-tree.ts';

/**
 * The simple value types. Each is also a key of VALUES, which is how hasShape tells them from
 * lists.
 */
type Value = 'Text' | 'Date' | 'Boolean' | 'Integer' | 'Rational';
/**
 * A bare list name leaves the type of its items to hasShape; 'Seq Integer' names both, divided by
 * one blank.
 */
type Shape = XmpList | Value | 'Seq Integer' | 'Seq Rational' | 'Fields';

/**
 * Each part is nested in the one before it, so a date may stop early but can't skip a part:
 * "2024", "2024-05" and "2024-05-01T10:30+02:00" pass. "2024-05-01T10" fails, since an hour needs
 * its minutes.
 */
const XMP_DATE = /^\d{4}(-\d\d(-\d\d(T\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:\d\d)?)?)?)?$/;

/**
 * The Text pattern matches every string, so for text only the node's simplicity counts. The others
 * are anchored at both ends and get the text untrimmed: a blank before a number, or "true" in
 * small letters, fails.
 */
const VALUES: Record<Value, RegExp> = {
  Text: /^/,
  Date: XMP_DATE,
  Boolean: /^(True|False)$/,
  Integer: /^[+-]?\d+$/,
  Rational: /^-?\d+\/-?\d+$/,
};

/**
 * Makes key and value pairs for the Map below from names that already carry their prefix.
 */
const shaped = (shape: Shape, names: string) => names.split(' ').map((name) => [name, shape] as const);
/**
 * For names written without their prefix: inSchema('tiff', 'Date', 'DateTime') gives the one pair
 * 'tiff:DateTime' and 'Date'.
 */
const inSchema = (prefix: string, shape: Shape, names: string) =>
  shaped(shape, names).map(([name]) => [`${prefix}:${name}`, shape] as const);

/** The everyday properties that PDF/A knows without a description, and the form each must have. */
const PREDEFINED = new Map<string, Shape>([
  ...shaped('Alt', 'dc:title dc:description dc:rights xmpRights:UsageTerms'),
  ...shaped('Seq', 'dc:creator dc:date'),
  ...shaped(
    'Bag',
    'dc:subject dc:contributor dc:language dc:publisher dc:relation dc:type xmp:Identifier xmpRights:Owner',
  ),
  ...shaped('Date', 'xmp:CreateDate xmp:ModifyDate xmp:MetadataDate'),
  ...shaped('Boolean', 'xmpRights:Marked'),
  ...shaped(
    'Text',
    'dc:format dc:coverage dc:identifier dc:source xmp:CreatorTool xmp:Label xmp:Nickname xmp:BaseURL pdf:Keywords ' +
      'pdf:Producer pdf:PDFVersion xmpMM:DocumentID xmpMM:InstanceID xmpMM:VersionID xmpMM:RenditionClass ' +
      'xmpRights:WebStatement xmpRights:Certificate',
  ),
  // What cameras and picture editors say of their pictures, which ends up in files made from these.
  ...inSchema(
    'photoshop',
    'Text',
    'AuthorsPosition CaptionWriter Category City Country Credit Headline Instructions Source State TransmissionReference',
  ),
  ...inSchema('photoshop', 'Integer', 'Urgency'),
  ...inSchema('photoshop', 'Date', 'DateCreated'),
  ...inSchema('photoshop', 'Bag', 'SupplementalCategories'),
  ...inSchema('tiff', 'Text', 'Make Model Software Artist'),
  ...inSchema('tiff', 'Date', 'DateTime'),
  ...inSchema('tiff', 'Alt', 'ImageDescription Copyright'),
  ...inSchema(
    'tiff',
    'Integer',
    'ImageWidth ImageLength Compression PhotometricInterpretation Orientation SamplesPerPixel PlanarConfiguration ' +
      'YCbCrPositioning ResolutionUnit',
  ),
  ...inSchema('tiff', 'Rational', 'XResolution YResolution'),
  ...inSchema('tiff', 'Seq Integer', 'BitsPerSample YCbCrSubSampling TransferFunction'),
  ...inSchema('tiff', 'Seq Rational', 'WhitePoint PrimaryChromaticities YCbCrCoefficients ReferenceBlackWhite'),
  ...inSchema(
    'exif',
    'Text',
    'ExifVersion FlashpixVersion RelatedSoundFile SpectralSensitivity ImageUniqueID GPSVersionID GPSLatitude ' +
      'GPSLongitude GPSDestLatitude GPSDestLongitude GPSSatellites GPSStatus GPSSpeedRef GPSTrackRef GPSImgDirectionRef ' +
      'GPSMapDatum GPSDestBearingRef GPSDestDistanceRef GPSProcessingMethod GPSAreaInformation',
  ),
  ...inSchema('exif', 'Date', 'DateTimeOriginal DateTimeDigitized GPSTimeStamp'),
  ...inSchema('exif', 'Alt', 'UserComment'),
  ...inSchema(
    'exif',
    'Integer',
    'ColorSpace PixelXDimension PixelYDimension ExposureProgram MeteringMode LightSource FocalPlaneResolutionUnit ' +
      'SensingMethod CustomRendered ExposureMode WhiteBalance FocalLengthIn35mmFilm SceneCaptureType GainControl ' +
      'Contrast Saturation Sharpness SubjectDistanceRange GPSAltitudeRef GPSDifferential',
  ),
  ...inSchema(
    'exif',
    'Rational',
    'CompressedBitsPerPixel ExposureTime FNumber ShutterSpeedValue ApertureValue BrightnessValue ExposureBiasValue ' +
      'MaxApertureValue SubjectDistance FocalLength FlashEnergy FocalPlaneXResolution FocalPlaneYResolution ' +
      'ExposureIndex DigitalZoomRatio GPSAltitude GPSDOP GPSSpeed GPSTrack GPSImgDirection GPSDestBearing GPSDestDistance',
  ),
  ...inSchema('exif', 'Seq Integer', 'ComponentsConfiguration ISOSpeedRatings SubjectArea SubjectLocation'),
  ...inSchema('exif', 'Fields', 'OECF Flash CFAPattern DeviceSettingDescription SpatialFrequencyResponse'),
]);

/** The standard defines further properties in these, with types that aren't checked here: those can't be vouched for. */
export const STANDARD_NAMESPACES =
  /^http:\/\/(purl\.org\/dc|ns\.adobe\.com\/(xap|xmp|pdf|photoshop|tiff|exif|camera-raw-settings))\//;

/**
 * A language tag is the one attribute let through, because the items of an Alt list carry it. A
 * node without attributes passes too, as every holds for an empty list.
 */
export const isSimple = (node: XmpNode) =>
  node.children.length === 0 && node.attributes.every((attribute) => isNamed(attribute, 'xml:lang'));

/**
 * Tests the form alone, in three branches: structures, single values, and lists whose items are
 * each tested like a single value.
 */
export function hasShape(property: XmpNode, shape: Shape): boolean {
  // Structures aren't looked into; having something inside is enough.
  if (shape === 'Fields') return property.children.length > 0 || property.attributes.length > 0;
  // Must come before the split below, which would take a value type such as 'Date' for the name of
  // a list.
  if (shape in VALUES) return isSimple(property) && VALUES[shape as Value].test(property.text);
  // 'Seq Integer' splits into the list 'Seq' and the kind 'Integer'. A bare 'Seq' has no second
  // part, so the default applies: dates for dc:date, text for dc:creator.
  const [list, kind = property.name === 'date' ? 'Date' : 'Text'] = shape.split(' ') as [XmpList, Value?];
  // isSimple has already ruled out other attributes, so an Alt item with an attribute is one that
  // has its xml:lang.
  const fits = (item: XmpNode) =>
    isSimple(item) && (list !== 'Alt' || item.attributes.length > 0) && VALUES[kind].test(item.text);
  // The list must be the only child and of the right kind: a dc:creator in an rdf:Bag fails,
  // whatever its items hold. A list without items passes.
  return (
    property.children.length === 1 && isNamed(property.children[0], `rdf:${list}`) && xmpItems(property).every(fits)
  );
}

/** A description that lacks what the standard asks of it would itself break the file. */
export function isCompleteSchema(schema: XmpNode): boolean {
  // Looks for the presence of the fields, not for what they hold; the category is the one whose
  // text is tested as well.
  const has = (node: XmpNode, prefix: string, names: string) => {
    const fields = xmpFields(node).map((field) => `${field.prefix}:${field.name}`);
    return names.split(' ').every((name) => fields.includes(`${prefix}:${name}`));
  };
  // Where this gives no items, the every around it holds, so a schema isn't refused for describing
  // no value types.
  const items = (node: XmpNode, name: XmpName) => xmpItems(xmpField(node, name));
  return (
    has(schema, 'pdfaSchema', 'schema namespaceURI prefix') &&
    items(schema, 'pdfaSchema:property').every(
      (item) =>
        has(item, 'pdfaProperty', 'name valueType category description') &&
        /^(in|ex)ternal$/.test(xmpField(item, 'pdfaProperty:category')?.text.trim() ?? ''),
    ) &&
    items(schema, 'pdfaSchema:valueType').every(
      (type) =>
        has(type, 'pdfaType', 'type namespaceURI prefix description') &&
        items(type, 'pdfaType:field').every((field) => has(field, 'pdfaField', 'name valueType description')),
    )
  );
}

/**
 * Gives the key for both tables of names, which is why their entries are written with the prefix.
 */
const qualifiedName = ({ prefix, name }: XmpNode) => `${prefix}:${name}`;

/**
 * Undefined means that the table doesn't know the property, not that the property is wrong.
 */
export const shapeOf = (property: XmpNode) => PREDEFINED.get(qualifiedName(property));

/** The standard's other properties in these namespaces, most of them structures that aren't looked into. */
const FURTHER_PROPERTIES = new Set(
  (
    'xmp:Advisory xmp:Identifier xmp:Rating xmp:Thumbnails xmpMM:DerivedFrom xmpMM:History xmpMM:Ingredients xmpMM:LastURL ' +
    'xmpMM:ManageFrom xmpMM:ManageTo xmpMM:ManageUI xmpMM:Manager xmpMM:ManagerVariant xmpMM:RenditionOf ' +
    'xmpMM:RenditionParams xmpMM:SaveID xmpMM:Versions xmpRights:Copyright pdfaid:part pdfaid:conformance pdfaid:amd ' +
    'pdfaid:corr'
  ).split(' '),
);
/**
 * For these prefixes the two tables count as complete, so a name in neither is a fault. Other
 * standard namespaces get the benefit of the doubt: an unlisted dc name is reported, an unlisted
 * tiff name is not.
 */
const FULLY_KNOWN = ['dc', 'xmp', 'xmpMM', 'xmpRights', 'pdf', 'pdfaid'];

/** The properties that break the rules, and the descriptions that lack something. */
export function xmpFaults(packet: XmpPacket): string[] {
  // The order of the tests decides. A property that the packet describes itself, or one of the
  // further ones, passes before any look at its form.
  const isAllowed = (property: XmpNode) => {
    if (FURTHER_PROPERTIES.has(qualifiedName(property)) || isDeclaredXmpProperty(packet, property)) return true;
    const shape = shapeOf(property);
    // A known property stands or falls by its form and never reaches the namespace test:
    // tiff:Orientation with the text "up" is a fault although its namespace is a standard one.
    if (shape) return hasShape(property, shape);
    // Left are properties that are neither described nor in a table. They pass only in a standard
    // namespace whose prefix isn't listed as fully known.
    return !FULLY_KNOWN.includes(property.prefix) && STANDARD_NAMESPACES.test(property.namespace);
  };
  // An incomplete description is reported on its own, even when the properties it describes have
  // passed because of it.
  const schemas = packet.schemas.filter((schema) => !isCompleteSchema(schema));
  // Faulty properties come first, then the schemas by their prefix. The || also catches a prefix
  // that is blank after trimming, so no entry in the result is an empty string for lack of one.
  return [
    ...packet.properties.filter((property) => !isAllowed(property)).map(qualifiedName),
    ...schemas.map((schema) => xmpField(schema, 'pdfaSchema:prefix')?.text.trim() || 'pdfaExtension:schemas'),
  ];
}
