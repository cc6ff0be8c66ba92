/*
 * Decides whether the sort order of a document's database can be delivered by its sources, and
 * whether a table's driver reads ranges. An order is checked for having physical columns in one
 * place: all on one server, or none on any. The sort index comes from the driving table of a join
 * plan. A running read lends its plan; without one a trial plan is made and dropped.
 */
#include "database/documents/document_order.h"

#include <algorithm>

#include "database/access/read/read_state.h"
#include "database/documents/document_fields.h"
#include "database/documents/field_ref.h"
#include "database/documents/join_read.h"
#include "database/sources/file_source.h"
#include "database/sources/server_source.h"

namespace vr {
namespace {

// Whether one server has both tables, or neither lies on a server.
bool sourceLiesWith(const DBTableSource& first, const DBTableSource& other) {
  const auto* server = dynamic_cast<const DBServerTableSource*>(&first);
  const auto* otherServer = dynamic_cast<const DBServerTableSource*>(&other);
  return server && otherServer ? server->MatchesSource(*otherServer) : !server && !otherServer;
}

std::optional<uint16_t> sortIndexOfPlan(const DBOpenedDatabase& database, const DBJoinPlan& plan) {
  // Only the first driving table counts. It must lie on no server and be able to read in sorted
  // order; any other plan yields no index.
  if (plan.Driving().empty()) return {};
  DBReadNode& root = *plan.Driving().front();
  if (root.table.IsServerSource() || !root.table.CanReadSortedOrder()) return {};
  return DBFindSortIndex(database, root.AsIndexedTable(database));
}

}  // namespace

bool DBSourceReadsRanges(DBTableSource& table) {
  if (table.IsSQLCompatible()) return true;
  const auto* file = dynamic_cast<const DBFileTableSource*>(&table);
  bool reads = false;
  // The driver's error code must be zero before `reads` is looked at, so a driver that fails to
  // answer counts as reading no ranges.
  return file && !file->GetDriver().CanReadRangeOfValues(reads) && reads;
}

bool DBCheckDocumentOrder(const DBOpenedDatabase& database, std::span<const DBSortField> order,
                          size_t& usableCount) {
  const DBTableSource* first = nullptr;
  for (const DBSortField& sort : order) {
    const DBTableField* field = DBPhysicalFieldOf(database, sort.field);
    if (!field) return false;
    if (!first) first = &field->GetOwner();
    if (!sourceLiesWith(*first, field->GetOwner())) return false;
  }
  if (!first || !first->IsServerSource()) {
    usableCount = order.size();
    return true;
  }
  // A server sorts the records of its query, so it must have every other used field too.
  return std::ranges::all_of(database.fields.UsedObjects(), [&](const DBQueryObjectRef* used) {
    // A used object without a target or a source table passes; only one whose table lies elsewhere
    // refuses the order.
    const DBTableSource* table = used->GetTarget() ? used->GetTarget()->GetSourceTable() : nullptr;
    return !table || sourceLiesWith(*first, *table);
  });
}

ErrorCode DBFindDocumentSortIndex(const DBOpenedDatabase& database, std::optional<uint16_t>& index) {
  index.reset();
  if (database.document->AsQuery() || database.sortOrder.fields.empty()) return 0;
  if (database.read) {
    // The cast holds because query documents have left above, and DBDocumentRead::Prepare makes a
    // DBJoinRead for every other document.
    index = sortIndexOfPlan(database, static_cast<const DBJoinRead&>(*database.read->document).GetPlan());
    return 0;
  }
  // While this lives, drivers follow the report's options.
  const DBOptionsScope options(database.options);
  DBJoinPlan trial(*database.document);
  std::vector<DictField*> fields;
  if (auto e = DBPlanDocumentTables(database, trial, fields)) return e;
  index = sortIndexOfPlan(database, trial);
  return 0;
}

}  // namespace vr
