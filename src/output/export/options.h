// What a client has set for its exports. It belongs to the print job of a report and is never stored.
#pragma once
#include <string>

#include "errors.h"
#include "model/enums.h"
#include "platform/com/basics.h"

namespace vr {

class RDReportDocument;

struct ExportPageRange {
  bool allPages = true;
  int32_t firstPage = 1, lastPage = 1;
};

struct ExportOptions {
  // ---- These are set by the functions below.
  VRExportFormatType formatType = vrEFTNoFormat;
  VRExportDestinationType destinationType = vrEDTNoDestination;
  std::string formatDllName, destinationDllName;  // clients only read them
  VRExchangeDestinationType exchangeDestinationType = vrExhangeFolderType;
  VRAreaKind excelAreaType = vrDetail;
  int16_t excelAreaGroupNumber = 1;

  // ---- Formats
  bool useReportNumberFormat = false, useReportDateFormat = false;
  std::string charStringDelimiter, charFieldDelimiter;
  // In the first line of separated values. The user can choose it, but clients have no property for it.
  bool valuesHaveColumnNames = true;
  int16_t numberOfLinesPerPage = 0;   // of plain text; 0: it is not broken into pages
  bool tabHasColumnHeadings = false;  // also ExchangeTabHasColumnHeadings and ExcelTabHasColumnHeadings
  bool excelUseWorksheetFunctions = true;
  bool excelUseConstantColumnWidth = false;
  double excelConstantColumnWidth = 10;  // characters
  bool excelUseTabularFormat = false;
  std::string odbcDataSourceName, odbcDataSourceUserID, odbcDataSourcePassword, odbcExportTableName;
  std::string htmlFileName;
  bool htmlEnableSeparatedPages = false, htmlHasPageNavigator = false;
  ExportPageRange pdf, rtf;
  std::string xmlFileName;
  bool xmlAllowMultipleFiles = true;

  // ---- Destinations
  std::string diskFileName, applicationFileName;
  std::string mailToList, mailCcList, mailBccList, mailSubject, mailMessage;
  std::string exchangeProfile, exchangePassword, exchangeFolderPath;
  // For the library k7tnotes, which is none of ours.
  std::string lotusDominoDatabaseName, lotusDominoFormName, lotusDominoComments;

  void Reset() { *this = {}; }

  // Each answers E_INVALIDARG for a value that there is not, and changes nothing then. The first two also set
  // the name of the library, unless the type has none.
  HRESULT SetFormatType(int32_t);
  HRESULT SetDestinationType(int32_t);
  HRESULT SetExchangeDestinationType(int32_t);
  HRESULT SetExcelAreaType(int32_t);
  [[nodiscard]] ErrorCode SetExcelAreaGroupNumber(int16_t, const RDReportDocument&);
};

}  // namespace vr
