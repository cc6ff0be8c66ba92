#include "database/access/server/capabilities.h"

#include <algorithm>

#include "database/access/read/driver_ranges.h"
#include "database/access/read/read_state.h"
#include "database/access/registry/driver_registry.h"
#include "database/access/server/push_down.h"
#include "database/access/server/table_log_on.h"
#include "database/access/table_driver.h"
#include "database/dictionary/document.h"
#include "database/documents/document_fields.h"
#include "database/documents/document_order.h"
#include "database/sources/server_source.h"

namespace vr {
namespace {

bool isAboutTheWholeRead(SQLCapability capability) {
  using enum SQLCapability;
  return std::ranges::count(std::array{Sorts, Selects, NullTests, OrConditions, Distinct}, capability);
}

// Fields that cannot be listed count as memos.
bool readsMemos(const DBOpenedDatabase& database) {
  if (std::vector<DictField*> shown; database.HasDocument())
    return DBCollectDocumentFields(database, shown) || std::ranges::any_of(shown, [](const DictField* field) {
             return DBIsFetchedByReference(field->GetValueType());
           });
  std::vector<DBTableColumn> used;
  return DBCollectUsedFields(database, used) || std::ranges::any_of(used, [](DBTableColumn column) {
           return DBIsFetchedByReference(column.record().type);
         });
}

bool computesMemos(const SQLQueryArguments& request) {
  return std::ranges::any_of(request.wantedFields, [](const SQLQueryField& wanted) {
    return wanted.isExpression && (IsMemoType(wanted.type) || IsBinaryType(wanted.type));
  });
}

// What speaks against a capability before any driver is asked.
bool isRuledOut(DBOpenedDatabase& database, SQLCapability capability) {
  if (isAboutTheWholeRead(capability) && DBDefNeedsLocalProcessing(database)) return true;
  const DBPushDown& pushed = database.pushDown;
  const SQLUserParts& user = database.serverRequest.userParts;
  switch (capability) {
    case SQLCapability::Sorts:
      return !database.options.useIndexForSpeed || !pushed.wholeOrder || user.orderBy.IsEdited();
    case SQLCapability::Selects:
      return !database.options.useIndexForSpeed || !pushed.wholeSelection || pushed.groupsRefused ||
             user.where.IsEdited() || user.groupBy.IsEdited();
    case SQLCapability::NullTests: return database.options.convertNullFieldToDefault;
    case SQLCapability::Distinct: return readsMemos(database) || computesMemos(database.serverRequest);
    default: return false;
  }
}

// Whether there are ranges, and the index of the driving file serves them all. A file driver that builds
// queries takes no more than one. Others tell whether they apply the ranges once the file is open.
ErrorCode indexServesRanges(const DBOpenedDatabase& database, bool& serves) {
  DBReadPlan plan;
  if (auto e = DBDefPlanTables(database, plan)) return e;
  const size_t needed = database.rangeFields.size();
  serves = needed > 0 && !plan.driving.empty() &&
           DBBuildRangesForIndex(database, *plan.driving[0]).ranges.size() == needed;
  if (!serves) return 0;
  if (DBIsQueryTable(*plan.driving[0]->record))
    serves = needed == 1;
  else if (database.read && database.read->opened)
    serves = database.read->plan.driving[0]->limitsRanges;
  return 0;
}

ErrorCode askFileDriver(DBOpenedDatabase& database, SQLCapability capability, bool& can) {
  if (database.HasDocument()) {
    if (capability == SQLCapability::Sorts) return DBDefCheckIndexUse(database, DBSortDemand::AllFields, can);
    can = capability == SQLCapability::Loaded ||
          (capability == SQLCapability::Ranges &&
           DBSourceReadsRanges(*database.document->CollectTables().front()));
    return 0;
  }
  std::shared_ptr<PhysDbDriver> driver;
  if (DBGetTableFileDriver(*database.Connection().Tables().front(), driver)) return 0;
  switch (capability) {
    case SQLCapability::Loaded: can = true; return 0;
    case SQLCapability::Ranges: return driver->CanReadRangeOfValues(can);
    case SQLCapability::Sorts: return DBDefCheckIndexUse(database, DBSortDemand::AllFields, can);
    case SQLCapability::Selects: return indexServesRanges(database, can);
    default: return 0;
  }
}

// A server that can select or sort may still lack the words for this request. Where the request has no
// selection, a yes to Selects says that the server could take any, also one with alternatives.
ErrorCode confirmForRequest(DBOpenedDatabase& database, DBTableLogOnInfo& server, SQLCapability capability,
                            bool& can) {
  const SQLQueryArguments& request = database.serverRequest;
  const bool isAboutSorts = capability == SQLCapability::Sorts;
  if (isAboutSorts ? request.sorts.empty() : request.ranges.empty())
    return isAboutSorts ? 0 : server.Ask(SQLCapability::OrConditions, can);
  can = false;
  SQLOmissions omitted;
  if (auto e = DBDefGetOmissions(database, omitted)) return e;
  can = !(isAboutSorts ? omitted.sorts : omitted.ranges);
  return 0;
}

bool documentNeedsLocalProcessing(DictDocument& document, DBProcedures procedures) {
  const std::vector<DBTableSource*> sources = document.CollectTables();
  return std::ranges::any_of(sources, [&](const DBTableSource* source) {
    // Both are null for data files, which lie together.
    const auto* first = dynamic_cast<const DBServerTableSource*>(sources.front());
    const auto* other = dynamic_cast<const DBServerTableSource*>(source);
    const bool liesWithFirst = first == other || (first && other && first->MatchesSource(*other));
    return !liesWithFirst || (procedures == DBProcedures::Count && source->IsStoredProcedure());
  });
}

}  // namespace

ErrorCode DBDefServerCan(DBOpenedDatabase& database, SQLCapability capability, bool& can) {
  can = false;
  if (!DBDefHasTables(database) || isRuledOut(database, capability)) return 0;
  const DBOptionsScope options(database.options);
  DBTableLogOnInfo server(database);
  if (!server.UsesServer()) return askFileDriver(database, capability, can);
  if (auto e = server.Ask(capability, can)) return e;
  const bool dependsOnRequest = capability == SQLCapability::Sorts || capability == SQLCapability::Selects;
  return can && dependsOnRequest ? confirmForRequest(database, server, capability, can) : 0;
}

ErrorCode DBDefCanGroupOnServer(DBOpenedDatabase& database, bool& can) {
  // A run's selection may have alternatives, and it is not known yet when the columns of all runs are placed.
  for (SQLCapability needed : {SQLCapability::Groups, SQLCapability::OrConditions, SQLCapability::Selects})
    if (auto e = DBDefServerCan(database, needed, can); e || !can) return e;
  return 0;
}

ErrorCode DBDefMayGroupOnServer(DBOpenedDatabase& database, bool& can) {
  can = false;
  const SQLUserParts& user = database.serverRequest.userParts;
  if (!DBDefHasTables(database) || !database.options.useIndexForSpeed || user.where.IsEdited() ||
      user.groupBy.IsEdited() || DBDefNeedsLocalProcessing(database))
    return 0;
  const DBOptionsScope options(database.options);
  DBTableLogOnInfo server(database);
  if (!server.UsesServer()) return 0;
  for (SQLCapability needed : {SQLCapability::Groups, SQLCapability::Selects, SQLCapability::OrConditions})
    if (auto e = server.Ask(needed, can); e || !can) return e;
  return 0;
}

ErrorCode DBServerDriverSupportsCapability15(std::string_view driverName, bool& can) {
  can = false;
  std::shared_ptr<PhysSQLDriver> driver;
  if (DBRegistry().GetDriver(driverName, driver)) return 0;
  SQLAnswer answer = SQLAnswer::Unknown;
  if (auto e = driver->SQLGetCapability(nullptr, 0, SQLCapability::OfLibrary, answer)) return e;
  can = answer == SQLAnswer::Yes;
  return 0;
}

bool DBDefNeedsLocalProcessing(DBOpenedDatabase& database, DBProcedures procedures) {
  const auto& tables = database.Connection().Tables();
  const auto liesElsewhere = [&](const auto& table) {
    const DBTableRecord& first = *tables.front();
    if (&*table == &first) return false;  // also while it has no log-on
    return first.isServerTable ? !DBTablesShareQuery(first, *table) : table->isServerTable;
  };
  const bool needs = database.HasDocument()
                         ? documentNeedsLocalProcessing(*database.document, procedures)
                         : std::ranges::any_of(tables, liesElsewhere) ||
                               (procedures == DBProcedures::Count && DBDefAnyTableHasParams(database));
  database.localProcessing |= needs;
  return needs;
}

}  // namespace vr
