#include "database/access/report_options.h"

#include "framework/options/options_store.h"

namespace vr {
namespace {

void putInForce(const DBReportOptions& report) {
  DatabaseOptionsGroup& current = GetDatabaseOptions();
  current.DOSString = report.translateDosStrings;
  current.DOSMemo = report.translateDosMemos;
  current.ConvertDateTimeOption = int16_t(report.convertDateTimeType);
  current.morePrintEngineErrorMessages = report.morePrintEngineErrorMessages;
  current.CaseSensitiveSQLData = report.sqlDataCaseSensitive;
  current.StringWidth = report.olapStringWidth;
  current.OlapDeciamlsReturn = report.olapDecimals;
  current.IndentGenOffset = report.olapIndentOffset;
  current.SuppressMissing = report.olapSuppressMissing;
  current.SuppressZero = report.olapSuppressZero;
  current.StoreOutline = report.olapStoreOutline;
  current.cartesianProduct = report.cartesianProduct;
  current.DoAsyncQuery = report.asyncQuery;
}

}  // namespace

DBReportOptions::DBReportOptions() {
  const DatabaseOptionsGroup& current = GetDatabaseOptions();
  useIndexForSpeed = current.IndexSpeed;
  translateDosStrings = current.DOSString;
  translateDosMemos = current.DOSMemo;
  convertDateTimeType = VRConvertDateTimeType(current.ConvertDateTimeOption);
  convertNullFieldToDefault = current.ConvertNullToDefault;
  morePrintEngineErrorMessages = current.morePrintEngineErrorMessages;
  sqlDataCaseSensitive = current.CaseSensitiveSQLData;
  olapStringWidth = current.StringWidth;
  olapDecimals = current.OlapDeciamlsReturn;
  olapIndentOffset = current.IndentGenOffset;
  olapSuppressMissing = current.SuppressMissing;
  olapSuppressZero = current.SuppressZero;
  olapGenerationCount = current.olapGenerationCount;
  olapStoreOutline = current.StoreOutline;
  cartesianProduct = current.cartesianProduct;
  asyncQuery = current.DoAsyncQuery;
  browseDistinct = current.BrowseDistinct;
}

// `before_` is made first, and by its constructor has the options that are in force until now.
DBOptionsScope::DBOptionsScope(const DBReportOptions& report) {
  putInForce(report);
}

DBOptionsScope::~DBOptionsScope() {
  putInForce(before_);
}

}  // namespace vr
