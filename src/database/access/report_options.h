// What each report chooses about the way its databases are read.
//
// A report stores the set as 112 bytes of little-endian 16-bit words. The comments give each member's offset.
// The bytes between them held what a push had saved, and mean nothing in a file.
#pragma once
#include <cstdint>
#include <string>

#include "framework/options/process_options.h"
#include "model/enums.h"

namespace vr {

// Also: ReportDatabaseOptions.
struct DBReportOptions {
  // Starts from the user's database options.
  DBReportOptions();

  enum class PreviewStart : uint16_t { FitPage, FitWidth, FullSize };

  bool useIndexForSpeed;                              // 0x00
  bool translateDosStrings;                           // 0x02
  bool translateDosMemos;                             // 0x04
  VRConvertDateTimeType convertDateTimeType;          // 0x06
  bool convertNullFieldToDefault;                     // 0x08
  bool morePrintEngineErrorMessages;                  // 0x0A
  PreviewStart previewStart = PreviewStart::FitPage;  // 0x0C; the zoom with which a viewer begins
  bool sqlDataCaseSensitive;                          // 0x18

  // The tables are to be converted to another driver.
  bool driverChangeRequested = false;  // 0x1A
  std::string requestedDriver;         // 0x1C, 32 bytes with the terminator

  // 0x3C. Not 0: a cube of the report is read through a script, which this release cannot run
  // (DBDatabaseDefinition::UsesScriptMethod). The report experts reset it when they replace the data source.
  uint16_t dataSourceWord = 0;

  // What the drivers of cubes get; see DatabaseOptionsGroup.
  int16_t olapStringWidth;      // 0x3E
  int16_t olapDecimals;         // 0x40
  int16_t olapIndentOffset;     // 0x42
  bool olapSuppressMissing;     // 0x44
  bool olapSuppressZero;        // 0x46
  int16_t olapGenerationCount;  // 0x48
  bool olapStoreOutline;        // 0x4A

  bool createGroupTree = true;  // 0x58
  bool cartesianProduct;        // 0x5C, bit 0 of 32; unlinked tables are read as nested levels
  bool asyncQuery;              // 0x66
  bool selectDistinct = false;  // 0x6C; servers leave out equal records
  bool browseDistinct;          // 0x6E; the same for reads that only list values

  bool operator==(const DBReportOptions&) const = default;
};

// Drivers and messages follow the user's database options. While this lives, those hold the report's values
// for conversions, letter case, messages, OLAP presentation, the Cartesian product and asynchronous queries.
// Scopes may nest, and must end in the reverse order. Also: PushToSession, PopFromSession.
class DBOptionsScope {
 public:
  explicit DBOptionsScope(const DBReportOptions&);
  ~DBOptionsScope();
  DBOptionsScope(const DBOptionsScope&) = delete;

 private:
  const DBReportOptions before_;
  const DatabaseErrorsHold errors_;
};

}  // namespace vr
