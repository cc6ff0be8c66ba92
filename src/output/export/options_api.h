// What a client may set for each export format and destination. Libraries get these blocks from a client, and
// encode their own for the engine to keep: kEncodedOptions in `size`, and then the plain block with its texts
// behind it, so that the whole can be copied by its length.
#pragma once
#include <cstdint>

namespace vr {

inline constexpr uint32_t kEncodedOptions = 0x80000000;  // set in `size` of an encoded block

struct ExportDataOptions {
  uint32_t size = sizeof(ExportDataOptions);
  int32_t useReportNumberFormat = 0;
  int32_t useReportDateFormat = 0;
};

// Of comma- and tab-separated values. Clients that do not know `columnNames` get none.
struct ExportValueLinesOptions {
  uint32_t size = sizeof(ExportValueLinesOptions);
  int32_t useReportNumberFormat = 0;
  int32_t useReportDateFormat = 0;
  int32_t columnNames = 1;  // in the first line
};

struct ExportSeparatedValuesOptions {
  uint32_t size = sizeof(ExportSeparatedValuesOptions);
  int32_t useReportNumberFormat = 0;
  int32_t useReportDateFormat = 0;
  uint32_t stringDelimiter = 0;  // one character
  const char* fieldDelimiter = nullptr;
  int32_t columnNames = 1;  // in the first line; an older client gets none
};

struct ExportPaginatedTextOptions {
  uint32_t size = sizeof(ExportPaginatedTextOptions);
  uint16_t linesPerPage = 0;  // 0: no page ends
};

struct ExportPageRangeOptions {
  uint32_t size = sizeof(ExportPageRangeOptions);
  int32_t onlyRange = 0;
  uint32_t firstPage = 1, lastPage = 1;
};

struct ExportSheetOptions {
  uint32_t size = sizeof(ExportSheetOptions);
  int32_t columnHeadings = 0;
  int32_t useConstantColumnWidth = 0;
  double constantColumnWidth = 10;  // characters
  int32_t tabular = 0;
  uint16_t areaType = 4;  // a VRAreaKind: whose objects make the columns
  uint16_t areaGroupNumber = 1;
  int32_t worksheetFunctions = 1;
};

struct ExportTableOptions {
  uint32_t size = sizeof(ExportTableOptions);
  const char* dataSource = nullptr;
  const char* userId = nullptr;
  const char* password = nullptr;
  const char* tableName = nullptr;
};

struct ExportHtmlOptions {
  uint32_t size = sizeof(ExportHtmlOptions);
  const char* fileName = nullptr;
  int32_t pageNavigator = 0;
  int32_t separatedPages = 0;
};

struct ExportXmlOptions {
  uint32_t size = sizeof(ExportXmlOptions);
  const char* fileName = nullptr;
  uint16_t multipleFiles = 1;
};

struct ExportDiskOptions {
  uint32_t size = sizeof(ExportDiskOptions);
  const char* fileName = nullptr;
};

struct ExportMailOptions {
  uint32_t size = sizeof(ExportMailOptions);
  const char* to = nullptr;
  const char* cc = nullptr;
  const char* subject = nullptr;
  const char* message = nullptr;
  const char* bcc = nullptr;
};

struct ExportPostingOptions {
  uint32_t size = sizeof(ExportPostingOptions);
  const char* profile = nullptr;
  const char* password = nullptr;
  uint16_t destinationType = 0;  // a VRExchangeDestinationType
  const char* folderPath = nullptr;
};

struct ExportApplicationOptions {
  uint32_t size = sizeof(ExportApplicationOptions);
  const char* fileName = nullptr;
};

struct ExportNotesOptions {
  uint32_t size = sizeof(ExportNotesOptions);
  const char* databaseName = nullptr;
  const char* formName = nullptr;
  const char* comments = nullptr;
};

}  // namespace vr
