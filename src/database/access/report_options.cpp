#include "database/access/report_options.h"

#include <optional>
#include <type_traits>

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

// The options that a scope puts in force, each beside the user's own. `copy` gets them in pairs.
template <class Report, class Current, class Copy>
void copyScoped(Report& report, Current& current, Copy copy) {
  copy(report.translateDosStrings, current.DOSString);
  copy(report.translateDosMemos, current.DOSMemo);
  copy(report.convertDateTimeType, current.ConvertDateTimeOption);
  copy(report.morePrintEngineErrorMessages, current.morePrintEngineErrorMessages);
  copy(report.sqlDataCaseSensitive, current.CaseSensitiveSQLData);
  copy(report.olapStringWidth, current.StringWidth);
  copy(report.olapDecimals, current.OlapDeciamlsReturn);
  copy(report.olapIndentOffset, current.IndentGenOffset);
  copy(report.olapSuppressMissing, current.SuppressMissing);
  copy(report.olapSuppressZero, current.SuppressZero);
  copy(report.olapStoreOutline, current.StoreOutline);
  copy(report.cartesianProduct, current.cartesianProduct);
  copy(report.asyncQuery, current.DoAsyncQuery);
}

void putInForce(const DBReportOptions& report) {
  copyScoped(report, GetDatabaseOptions(), [](const auto& from, auto& to) {
    to = static_cast<std::remove_reference_t<decltype(to)>>(from);
  });
}

void takeThoseInForce(DBReportOptions& report) {
  const DatabaseOptionsGroup& current = GetDatabaseOptions();
  copyScoped(report, current, [](auto& to, const auto& from) {
    to = static_cast<std::remove_reference_t<decltype(to)>>(from);
  });
  report.useIndexForSpeed = current.IndexSpeed;
  report.convertNullFieldToDefault = current.ConvertNullToDefault;
  report.olapGenerationCount = current.olapGenerationCount;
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
