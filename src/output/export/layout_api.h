// A report's design as export libraries see it.
//
//   ExportReportInfo -> ExportAreaInfo -> ExportSectionInfo -> ExportReportObjectInfo -> the record of its kind
//                    -> ExportSectionBlock -> ExportLine -> ExportObjectInfo   for libraries before 0x500
//
// Every record begins with its size; what lies beyond it counts as 0. Records belong to the engine and live
// until KOMTermExportFormat. Lengths and places are twips, texts UTF-8; a missing text is null. Where a value
// has a conditional formula, the formula's text stands beside it: then the callbacks tell the value for a
// record.
#pragma once
#include <cstdint>

namespace vr {

struct ExportRecord {
  uint32_t size;
  int32_t reserved = 0;
};

template <class T>
struct ExportList {
  uint32_t count = 0;
  const T* const* items = nullptr;
  const T* const* begin() const { return items; }
  const T* const* end() const { return items + count; }
};

struct ExportCondition {
  int32_t value = 0;
  const char* formula = nullptr;
};
struct ExportTextCondition {
  const char* value = nullptr;
  const char* formula = nullptr;
};

// ---- Fields

enum class ExportValueType : uint16_t {
  Int8s,
  Int8u,
  Int16s,
  Int16u,
  Int32s,
  Int32u,
  Number,
  Currency,
  Boolean,
  Date,
  Text,
  Memo,
  Time,
  DateTime,
  Other = 0,  // pictures and all that no format can show as a value
};

enum class ExportFieldKind : uint16_t {
  Database,
  Formula,
  Summary,
  Special,
  GroupName,
  Parameter,
  RunningTotal,
};

enum class ExportSummary : uint32_t {
  Sum,
  Average,
  Maximum,
  Minimum,
  Count,
  SampleVariance,
  SampleStandardDeviation,
  // All others keep the numbers of VRSummaryType.
};

struct ExportFieldInfo : ExportRecord {
  const char* name;     // "Orders.Amount", "@Net"; of a text: what it says
  const char* heading;  // for a column of its values
  ExportFieldKind kind;
  const char* formula;    // of formulas
  ExportSummary summary;  // of summaries, and what they summarize
  const ExportFieldInfo* summarized;
  ExportValueType valueType;
  uint32_t length;       // of its values; a string field's counts one for the end, a text's does not
  uint16_t syntax;       // of formulas: a VRFormulaSyntax
  uint16_t groupNumber;  // of the names of groups, from 1; 0 in a cross-tab
};

struct ExportSortKey : ExportRecord {
  const ExportFieldInfo* field;
  uint16_t direction;  // a VRSortDirection
};

// ---- Looks

struct ExportFontInfo : ExportRecord {
  const char* face;
  int32_t height;  // of the letters, in twentieths of a point
  int32_t weight;  // 400 plain, 700 bold
  int32_t italic, underline, strikeout;
  uint32_t colour;  // 0x00BBGGRR
  const char* colourFormula;
  int32_t changes;  // 1: formulas change any of it from record to record
};

struct ExportBorderInfo : ExportRecord {
  uint16_t left, right, top, bottom;  // 0 none, 1 single, 2 double, 3 dashed, 4 dotted
  int32_t tight;                      // 1: a field's frame is as narrow as its text
  int32_t reservedFlag;               // always 0
  int32_t dropShadow;
  uint32_t borderColour, backColour;  // 0xFFFFFFFF: none
  const char* formulas[9];            // of the same, in this order; the sixth stays null
};

struct ExportObjectFormat : ExportRecord {
  ExportCondition shown, alignment, keepTogether, closeAtPageBreak, canGrow;
  ExportTextCondition toolTip, hyperlink;
  ExportCondition rotation;  // degrees
  // 1: a client may change all looks of the object for each record, in the format event of its section.
  int32_t changedByClient;
};

struct ExportSectionFormat : ExportRecord {
  ExportCondition shown, shownForDrillDown, newPageBefore, newPageAfter, keepTogether, suppressIfBlank,
      resetPageNumberAfter, printAtBottomOfPage, underlaySection, backColour;
  int32_t changedByClient;  // as that of its objects
};

// ---- How values become text. First as a page shows them
//
// Types, orders and positions are numbers of the enum in model/enums.h that has such a name, as VRDateOrder,
// unless a comment says what they are.

struct ExportPageValueFormat : ExportRecord {
  uint16_t alignment;  // 0 default, 1 left, 2 centred, 3 right
};

struct ExportPageNumberFormat : ExportPageValueFormat {
  int32_t suppressIfZero;
  uint16_t negativeType;
  int32_t thousandsSeparators, leadingZero;
  uint16_t decimalPlaces;
  uint16_t roundingType;  // see ExportNumberFormat
  uint16_t currencySymbolType;
  int32_t oneSymbolPerPage;
  int32_t currencyLeads, currencyInsideNegative;
  uint32_t thousandSymbol, decimalSymbol;  // one character each
  const char* currencySymbol;
};

struct ExportPageBooleanFormat : ExportPageValueFormat {
  uint16_t outputType;
};

struct ExportPageDateFormat : ExportPageValueFormat {  // also for times
  uint16_t order, dayType, monthType, yearType;
  const char *firstSeparator, *secondSeparator;
};

struct ExportPageStringFormat : ExportPageValueFormat {
  int32_t canGrow;
};

// ---- and then whole, with formulas

struct ExportFieldValueFormat : ExportRecord {};

struct ExportCommonFormat : ExportFieldValueFormat {
  ExportCondition suppressIfDuplicated;
  int32_t useSystemDefaults = 0;  // 1: the other parts were taken from the user's regional settings
};

struct ExportNumberFormat : ExportFieldValueFormat {
  ExportCondition suppressIfZero, negativeType, thousandsSeparators, leadingZero, decimalPlaces;
  ExportCondition roundingType;  // 1 to 12: to 0.00001 up to a million; 13 to 17: to a millionth and finer
  ExportCondition currencySymbolType, oneSymbolPerPage, currencyPosition;
  ExportTextCondition thousandSymbol, decimalSymbol, currencySymbol;
  ExportCondition allowFieldClipping, displayReverseSign;
  const char* zeroValue = nullptr;  // null: the default one
};

struct ExportBooleanFormat : ExportFieldValueFormat {
  ExportCondition outputType;
};

struct ExportDateFormat : ExportFieldValueFormat {
  ExportCondition windowsDefaultType, order, yearType, monthType, dayType, leadingDayType;
  ExportTextCondition firstSeparator, secondSeparator, leadingDaySeparator;
  // A library learns these, and cannot change them.
  ExportCondition leadingDayPosition;
  ExportCondition leadingDayEnclosure;  // 0 none, 1 and 2 parentheses, 3 and 4 brackets
  ExportCondition calendarType;
  ExportTextCondition prefixSeparator, suffixSeparator;
};

struct ExportTimeFormat : ExportFieldValueFormat {
  ExportCondition timeBase, amPmType, hourType, minuteType, secondType;
  ExportTextCondition amText, pmText, hourMinuteSeparator, minuteSecondSeparator;
};

struct ExportDateTimeFormat : ExportFieldValueFormat {
  ExportCondition order;  // 0 date and time, 1 time and date, 2 only the date, 3 only the time
  ExportTextCondition separator;
};

struct ExportStringFormat : ExportFieldValueFormat {
  ExportCondition wordWrap, firstLineIndent, leftIndent, rightIndent, mostLines, textFormat;
};

struct ExportFieldFormatSet : ExportRecord {
  const ExportCommonFormat* common;
  const ExportNumberFormat* number;  // Formats of other types may be null. A date-time has all three.
  const ExportBooleanFormat* boolean;
  const ExportDateFormat* date;
  const ExportTimeFormat* time;
  const ExportDateTimeFormat* dateTime;
  const ExportStringFormat* string;
};

// ---- What stands in a section

struct ExportReportObjectInfo;
struct ExportXmlPart {  // an attribute
  const char *name, *value;
  const ExportReportObjectInfo* source;  // The field object whose value it has; then `value` is null.
};
struct ExportXmlName : ExportRecord {
  int32_t suppressed;  // 1: no element of its own
  const char* tag;
  uint32_t count;  // of the attributes
  const ExportXmlPart* attributes;
};

struct ExportReportInfo;

struct ExportFieldObject : ExportRecord {
  const ExportFieldInfo* field;
  const ExportFieldFormatSet* format;  // null for a picture
  const ExportFontInfo* font;
};

struct ExportTextElement : ExportRecord {
  uint16_t isField;
  const ExportFieldObject* field;
  const ExportFontInfo* font;  // of a run of text
  const char* text;
};
struct ExportTabStop : ExportRecord {
  int32_t position;
  uint16_t alignment;  // 2 centre, 3 right, 5 at the decimal point; others left
};
struct ExportParagraph : ExportRecord {
  uint16_t alignment;  // 0 to 5, a VRAlignment
  int32_t leftIndent, rightIndent, firstLineIndent;
  ExportList<ExportTextElement> elements;
  ExportList<ExportTabStop> tabStops;
};
struct ExportTextInfo : ExportRecord {
  ExportList<ExportParagraph> paragraphs;
  int32_t suppressIfDuplicated, suppressBlankLines;
};

// The lines of a text for one record.
struct ExportTextPiece : ExportRecord {
  int32_t left, width;
  const ExportFontInfo* font;
  const char* text;
};
struct ExportTextLine : ExportRecord {
  int32_t top, height, ascent;
  ExportList<ExportTextPiece> pieces;
};
struct ExportTextLayout : ExportRecord {
  int32_t height;
  ExportList<ExportTextLine> lines;
};

struct ExportPoint : ExportRecord {
  uint32_t section;  // its place among all sections
  int32_t left, top;
};
// Of lines and boxes. Both points have the left and top edge of the object, and only their sections differ.
struct ExportLineObject : ExportRecord {
  const ExportPoint *start, *end;
};

struct ExportSubreportObject : ExportRecord {
  const ExportReportInfo* report;
  int32_t onDemand;
  int32_t sharesVariables;  // with formulas of the report, which count on its having run
};

struct ExportGridObject;  // see grid_api.h

enum class ExportObjectKind : uint16_t {
  Field,
  BlobField,
  Text,
  Line,
  Box,
  Ole,
  Subreport,
  Grid,
  Chart,
  Map,
  OlapHeading,
};

struct ExportReportObjectInfo : ExportRecord {
  int32_t top, left, width, height;
  const ExportObjectFormat* format;
  const ExportBorderInfo* border;
  ExportObjectKind kind;
  // ExportFieldObject (also of pictures in fields), ExportTextInfo, ExportLineObject, ExportSubreportObject
  // or ExportGridObject; an empty record for other kinds
  const ExportRecord* details;
  const ExportXmlName* xmlName;
  const char* name;
};

struct ExportSectionInfo : ExportRecord {
  int32_t height;
  const ExportSectionFormat* format;
  ExportList<ExportReportObjectInfo> objects;
  const ExportXmlName* xmlName;
};

struct ExportGroupInfo : ExportRecord {
  uint16_t number;  // from 1
  const ExportFieldInfo* field;
  uint16_t condition, direction;  // a VRGroupCondition and a VRSortDirection
  int32_t keepTogether, repeatHeader;
  int32_t hasOwnNames;  // 1: a group may be called otherwise than the value of its field
};

struct ExportDetailsInfo : ExportRecord {
  uint16_t multipleColumns;      // 1: the records stand side by side on pages
  const ExportGridObject* grid;  // for libraries before version 0x500
};

enum class ExportAreaKind : uint16_t {
  ReportHeader,
  PageHeader,
  GroupHeader,
  Details,
  GroupFooter,
  ReportFooter,
  PageFooter,
  SubreportFooter,
};

struct ExportAreaInfo : ExportRecord {
  ExportAreaKind kind;  // Here the report footer is SubreportFooter, and libraries seek it as that.
  const ExportGroupInfo* group;
  const ExportDetailsInfo* details;
  const ExportSectionFormat* format;
  ExportList<ExportSectionInfo> sections;
  const ExportXmlName* xmlName;
};

// ---- For libraries before version 0x500: areas cut into lines

struct ExportObjectInfo : ExportRecord {
  int32_t left, width;
  const ExportFontInfo* font;
  int32_t suppressIfDuplicated;
  int32_t hidden;
  int32_t useSystemDefaults;
  const ExportPageValueFormat* valueFormat;  // of the kind that suits the field; null for pictures
  const ExportFieldInfo* field;
  const ExportBorderInfo* border;
};
struct ExportLine : ExportRecord {
  int32_t height;
  ExportList<ExportObjectInfo> objects;
};
struct ExportPictureInfo : ExportRecord {
  int32_t top, left, width, height;
  const ExportRecord* object;  // an ExportFieldObject for a picture in a field, else an empty record
};
struct ExportSectionBlock : ExportRecord {
  ExportAreaKind kind;
  const ExportGroupInfo* group;
  const ExportDetailsInfo* details;
  const ExportSectionFormat* format;
  ExportList<ExportLine> lines;
  ExportList<ExportPictureInfo> pictures;
};

// ---- The report as a whole

// How the records of labels or of several columns stand side by side.
struct ExportColumnsInfo : ExportRecord {
  const char *labelName, *labelText;  // the type of labels
  int32_t width, height, horizontalGap, verticalGap;
  uint16_t direction;  // 0 across then down, 1 down then across
};

struct ExportReportInfo : ExportRecord {
  const char *fileName, *title, *comments;
  uint16_t kind;  // 0 columnar, 1 labels, 2 multiple columns, 3 a grid for an older library
  const char *printerName, *printerDriver, *printerPort;
  int32_t marginLeft, marginRight, marginTop, marginBottom;
  ExportList<ExportSectionBlock> blocks;                    // before version 0x500
  ExportList<ExportAreaInfo> areas;                         // since then
  const ExportFieldInfo *recordSelection, *groupSelection;  // formulas; null without a text
  ExportList<ExportSortKey> groupSorts, recordSorts;
  const ExportColumnsInfo* columns;  // since version 0x500
  int32_t pageWidth, pageHeight;
  const ExportXmlName* xmlName;  // as those of areas, sections and objects: only for the XML library
  int32_t xmlOption, xmlValue;   // stored in the report; their meaning is the library's
  const char* xmlText;
  uint16_t interfaceVersion;  // the library's
};

}  // namespace vr
