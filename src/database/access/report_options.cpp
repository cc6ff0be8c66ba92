#include "database/access/report_options.h"

#include <optional>

#include "database/access/users_options.h"
#include "framework/base/thread_data.h"
#include "framework/options/options_store.h"

namespace vr {
namespace {

// The user's own options, while a scope has put those of a report in force.
struct UsersOptions {
  std::optional<DBReportOptions> kept;
  const DBOptionsScope* keeper = nullptr;  // the outermost scope
};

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

void takeThoseInForce(DBReportOptions& report) {
  const DatabaseOptionsGroup& current = GetDatabaseOptions();
  report.useIndexForSpeed = current.IndexSpeed;
  report.translateDosStrings = current.DOSString;
  report.translateDosMemos = current.DOSMemo;
  report.convertDateTimeType = VRConvertDateTimeType(current.ConvertDateTimeOption);
  report.convertNullFieldToDefault = current.ConvertNullToDefault;
  report.morePrintEngineErrorMessages = current.morePrintEngineErrorMessages;
  report.sqlDataCaseSensitive = current.CaseSensitiveSQLData;
  report.olapStringWidth = current.StringWidth;
  report.olapDecimals = current.OlapDeciamlsReturn;
  report.olapIndentOffset = current.IndentGenOffset;
  report.olapSuppressMissing = current.SuppressMissing;
  report.olapSuppressZero = current.SuppressZero;
  report.olapGenerationCount = current.olapGenerationCount;
  report.olapStoreOutline = current.StoreOutline;
  report.cartesianProduct = current.cartesianProduct;
  report.asyncQuery = current.DoAsyncQuery;
  report.browseDistinct = current.BrowseDistinct;
}

DBReportOptions optionsInForce() {
  DBReportOptions options;
  takeThoseInForce(options);
  return options;
}

}  // namespace

DBReportOptions::DBReportOptions() {
  // A program may make a report while another one reads, as in an event.
  if (const auto& users = engineLocal<UsersOptions>().kept)
    *this = *users;
  else
    takeThoseInForce(*this);
}

DBOptionsScope::DBOptionsScope(const DBReportOptions& report) : before_(optionsInForce()) {
  UsersOptions& users = engineLocal<UsersOptions>();
  if (!users.kept) users = {before_, this};
  putInForce(report);
}

DBOptionsScope::~DBOptionsScope() {
  UsersOptions& users = engineLocal<UsersOptions>();
  const bool isOutermost = users.keeper == this;
  putInForce(isOutermost ? *users.kept : before_);
  if (isOutermost) users = {};
}

DBUsersOptionsScope::DBUsersOptionsScope()
    : reports_(optionsInForce()), keeper_(engineLocal<UsersOptions>().keeper) {
  if (!keeper_) return;
  UsersOptions& users = engineLocal<UsersOptions>();
  putInForce(*users.kept);
  users = {};
}

DBUsersOptionsScope::~DBUsersOptionsScope() {
  if (!keeper_) return;
  engineLocal<UsersOptions>() = {optionsInForce(), keeper_};
  putInForce(reports_);
}

}  // namespace vr
