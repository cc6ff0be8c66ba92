/*
 * Turns the numbers that a client sets into the enum values of its export options, refusing those
 * that stand for nothing. A refused value leaves the options as they were. The setters for format
 * and destination also take the library's name from the row of the type.
 */
#include "output/export/options.h"

#include <algorithm>

#include "output/export/types.h"
#include "platform/base/enum_value.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"

namespace vr {

HRESULT ExportOptions::SetFormatType(int32_t value) {
  // The table's last row has the highest type. Some numbers below it have no row: an export refuses them.
  if (value < vrEFTNoFormat || value > GetExportFormatTypes().back().type) return E_INVALIDARG;
  formatType = VRExportFormatType(value);
  // A type without a row, such as vrEFTNoFormat, leaves the earlier name in place.
  // FillExportRequest derives both names anew from the types.
  if (const auto* row = FindExportFormatType(formatType)) formatDllName = row->library;
  return S_OK;
}

HRESULT ExportOptions::SetDestinationType(int32_t value) {
  if (!isKnownValue(VRExportDestinationType(value))) return E_INVALIDARG;
  destinationType = VRExportDestinationType(value);
  if (const auto* row = FindExportDestinationType(destinationType)) destinationDllName = row->library;
  return S_OK;
}

HRESULT ExportOptions::SetExchangeDestinationType(int32_t value) {
  if (value != vrExhangeFolderType && value != vrExchangePostDocMessage) return E_INVALIDARG;
  exchangeDestinationType = VRExchangeDestinationType(value);
  return S_OK;
}

HRESULT ExportOptions::SetExcelAreaType(int32_t value) {
  constexpr VRAreaKind kAreas[] = {vrReportHeader, vrPageHeader, vrGroupHeader, vrDetail,
                                   vrGroupFooter,  vrPageFooter, vrReportFooter};
  // The raw number is compared, so it is cast only once it is known to be one of these kinds.
  if (!std::ranges::count(kAreas, value)) return E_INVALIDARG;
  excelAreaType = VRAreaKind(value);
  return S_OK;
}

ErrorCode ExportOptions::SetExcelAreaGroupNumber(int16_t value, const RDReportDocument& document) {
  const RDReportDefinition* report = document.GetReportDefinition();
  // With three groups 0 to 3 pass; without a definition only 0 does.
  if (value < 0 || value > (report ? report->GetNumberOfGroups() : 0))
    return QMSetError(error::invalidGroupNumber);
  excelAreaGroupNumber = value;
  return 0;
}

}  // namespace vr
