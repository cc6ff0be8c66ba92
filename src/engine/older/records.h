// The records of reports from before version 5. They are those of framework/files/tlv_file.h. [ ] may be
// missing, { } repeats; the header tells how many.
//
//   report      header [title] [comments] selection selection, the database [printer] [margins] formulas
//               {sort} {group sort} {section} {group} {line} {box} [saved data] [columns] {field} {field}
//   formulas    count {header name text {field}} {parameter field}
//   sort        direction field
//   field       field header, a record whose tag tells its kind [the field that a summary summarizes]
//   section     section {line} {object}, or a cross-tab
//   line        line {run} {element}
//   group       condition [field] {named group} [others] [others of the top N] [field field] section section
//
// Texts are of code page 1252. Records have become longer from version to version, see
// framework/files/stored_fields.h.
#pragma once
#include "framework/files/stored_fields.h"
#include "model/enums.h"
#include "report/document/formats.h"

namespace vr {
class RDFieldDefinition;
class RDSection;
}  // namespace vr

namespace vr::older {

enum Tag : uint16_t {
  kHeader = 0x1000,
  kDatabase = 0x1001,
  kSection = 0x1002,
  kLine = 0x1003,
  kTextRun = 0x1004,
  kRunText = 0x1005,
  kFieldElement = 0x1006,
  kFieldHeader = 0x1007,
  kDatabaseField = 0x1008,
  kFont = 0x100A,
  kFormulaCount = 0x100B,
  kFormulaHeader = 0x100C,
  kFormulaName = 0x100D,
  kFormulaText = 0x100E,
  kSelectionText = 0x100F,
  kSummaryField = 0x1010,
  kSortDirection = 0x1011,
  kGroupCondition = 0x1012,
  kTabRun = 0x1013,
  kSpecialField = 0x1014,
  kPrinterNames = 0x1015,
  kPrinterSettings = 0x1016,
  kElementExtension = 0x1017,  // its border
  kPlainName = 0x1018,
  kTitle = 0x1019,
  kComments = 0x101A,
  kObjectHeader = 0x101B,
  kPicture = 0x101C,
  kPictureName = 0x101D,
  kPictureChunk = 0x101E,
  kOleObject = 0x1020,
  kBinaryFieldChunk = 0x1021,
  kPageMargins = 0x1022,
  kColumnLayout = 0x1023,
  kColumnLayoutNames = 0x1027,
  kLineObject = 0x1028,
  kBoxObject = 0x1029,
  kColour = 0x102A,
  kOleObjectFrame = 0x102B,
  kDatabaseFieldAlso = 0x102C,  // of a dictionary or a query: see DBObjectKind
  kCrossTab = 0x102D,
  kSavedRecords = 0x102E,
  kSavedMemos = 0x102F,
  kCellTable = 0x1030,
  kCrossTabGroup = 0x1031,
  kCell = 0x1032,
  kEmptyCell = 0x1033,
  kFirstCellElement = 0x1034,
  kLastCellElement = 0x1037,
  kBinaryField = 0x1038,
  kSavedOrder = 0x1039,
  kChart = 0x103A,
  kTitlesOfChart = 0x103B,
  kChartGraph = 0x103C,
  kNamedGroup = 0x103D,
  kOthersName = 0x103E,
  kTopNOthersName = 0x103F,
  kGroupNameField = 0x1040,
  kParameterField = 0x1041,
};

struct ReportHeader {
  FileVersion writer, version;
  uint16_t sections = 0, groups = 0, recordSorts = 0, groupSorts = 0, lines = 0, boxes = 0;

  // ---- Saved data. They are there if the first three are set. In a header that ends before these the first
  // one alone is set, which means nothing.
  uint16_t hasRecords = 1, hasSecond = 0, hasThird = 0;
  uint16_t hasMemos = 0;
  uint8_t savedFlag = 0;                // the last byte of a version; nothing uses it
  int32_t readDay = 0, readSecond = 0;  // 0 if the record ends before them
  uint16_t headerLength = 0, recordLength = 0;
  uint32_t records = 0;
  uint16_t firstFields = 0, secondFields = 0;  // lengths of the two lists of fields at the end
  uint32_t orderSize = 0;
};

// The options of a section, as they stand in its record and in that of a cross-tab.
struct SectionOptions {
  bool shown = true, newPageBefore = false, newPageAfter = false, keepTogether = false,
       suppressIfBlank = false, resetPageNumber = false, atBottomOfPage = false;
};
using O = SectionOptions;
inline constexpr StoredFields kSectionOptions{
    {14, 18},
    {storedAt<&O::shown>(4), storedAt<&O::newPageBefore>(6), storedAt<&O::newPageAfter>(8),
     storedAt<&O::keepTogether>(10), storedAt<&O::suppressIfBlank>(12), storedAt<&O::resetPageNumber>(14),
     storedAt<&O::atBottomOfPage>(16)}};

enum SectionKind : uint16_t {
  kReportHeader = 1000,
  kPageHeader = 2000,
  kDetails = 4000,
  kReportFooter = 6000,
  kPageFooter = 7000,
  kLastSection = 8000,  // of the report; it may follow a report footer
};
struct SectionRecord {
  uint16_t lines = 0, kind = 0, attachedObjects = 0;
  SectionOptions options;
};

// The number by which a group's field knows its stored condition. It is 0 where values of the field's type
// have no conditions, so that formulas find the group.
int32_t groupConditionOf(const RDFieldDefinition*, uint16_t stored, VRSortDirection);

// The place of a field in the saved records.
struct SavedPlace {
  uint16_t column = 0, position = 0;
};

inline std::string textOf(std::string_view data) {
  return fromCodePage(withoutEnd(data));
}
// Texts that follow each other, each with its zero. The last may lack it, and those that are missing are
// empty.
class Texts {
 public:
  explicit Texts(std::string_view data) : rest_(data) {}
  bool atEnd() const { return rest_.empty(); }
  std::string next() {
    const std::string_view text = withoutEnd(rest_);
    rest_.remove_prefix(std::min(rest_.size(), text.size() + 1));
    return fromCodePage(text);
  }

 private:
  std::string_view rest_;
};

// What the runs and elements of a line tell about it. Lengths are twips.
struct LineLook {
  int32_t ascent = 0, descent = 0;  // the greatest of all fonts, with what lies between lines
  int32_t fallbackHeight = 0, fallbackBaseline = 0;  // of runs that gave no text
  uint16_t topLine = 0, bottomLine = 0;              // 0 none, 1 single, 2 double
  bool dropShadow = false;
};

// A line as it was laid out. Drawing objects are placed by the number of their line.
struct LinePlace {
  RDSection* section;  // the one that holds the line
  int32_t top, bottom;
};

}  // namespace vr::older
