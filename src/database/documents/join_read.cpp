#include "database/documents/join_read.h"

#include <algorithm>

#include "database/access/read/read_state.h"
#include "database/documents/document_fields.h"
#include "database/documents/document_order.h"
#include "database/sources/server_source.h"
#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

// The wanted fields as the server knows them. It knows no formula of the document.
std::vector<SQLQueryField> physicalWantedFields(const DBOpenedDatabase& database) {
  std::vector<SQLQueryField> fields;
  for (SQLQueryField wanted : database.serverRequest.wantedFields) {
    const DictField* shown =
        wanted.isExpression ? nullptr : DBFindDocumentField(database, wanted.table + "." + wanted.field);
    if (const DBTableField* physical = shown ? shown->GetPhysicalField() : nullptr) {
      wanted.table = physical->GetOwner().GetTableName();
      wanted.field = physical->GetName();
    } else if (!DBIsComputedField(wanted)) {
      continue;
    }
    fields.push_back(std::move(wanted));
  }
  return fields;
}

// Ranges narrow only what drives the read. A look-up that they emptied would pass for one without a match.
// Also: ChooseIndexAndRanges, SetRanges, UseSortIndex.
ErrorCode openFileNode(const DBOpenedDatabase& database, DBReadNode& node) {
  DBTableSource& table = node.table;
  std::vector<RangeDescription> ranges;
  if (node.level == kDrivingLevel) {
    const DBIndexedTable indexed = node.AsIndexedTable(database);
    ranges = DBChooseIndexForRead(database, indexed, node.indexes, DBSourceReadsRanges(table));
    if (ranges.empty() && table.AcceptsSQLText()) ranges = DBBuildRangesForTable(database, indexed);
  }
  if (auto e = node.Open()) return e;
  if (const auto lookup = node.GetLookupOptions())
    return table.InitDataFileAndIndexForReading(node.description, node.indexes, *lookup);
  return table.InitDataFileForReading(node.description, node.indexes.chosen.empty() ? nullptr : &node.indexes,
                                      ranges);
}

// A table that no link reaches has its one record beside every row. With more it is left empty.
ErrorCode readUnlinkedSource(DBTableSource& table) {
  uint32_t count = 1;
  if (table.GetTableType() != TableKind::Flat)
    if (auto e = table.NRecurringRecordsToRead(count)) return e;
  if (count > 1 && DBShowsErrors()) QMShowErrorCode(error::fieldsNotLinked, table.GetTableName());
  bool got = false;
  return count == 1 ? table.ReadNextRecord(got) : ErrorCode{};
}

// Only the dictionary can give its procedures values. Without one they are called with null, and mostly find
// nothing.
void tellMissingValues(const DBJoinPlan& plan) {
  for (const auto& node : plan.Nodes()) {
    if (!node->parameters) continue;
    for (const DBParamDesc& parameter : *node->parameters)
      if (parameter.values.empty())
        return void(QMMessageBoxIds(textId::missingParameter, textId::parameterWithoutValue,
                                    MB_OK | MB_ICONEXCLAMATION, parameter.name));
  }
}

}  // namespace

ErrorCode DBPlanDocumentTables(const DBOpenedDatabase& database, DBJoinPlan& plan,
                               std::vector<DictField*>& fields) {
  if (auto e = DBCollectDocumentFields(database, fields)) return e;
  // A summary or an expression needs its table, though no field of it may be read.
  std::vector<std::string> names = database.pushDown.expressionTables;
  for (const SQLQueryField& wanted : physicalWantedFields(database)) names.push_back(wanted.table);
  std::vector<DBTableSource*> named = database.document->CollectTables();
  std::erase_if(
      named, [&](const DBTableSource* table) { return !std::ranges::count(names, table->GetTableName()); });

  if (auto e = plan.Plan(fields, named)) return e;
  for (const auto& node : plan.Nodes())
    if (auto e = node->PrepareLink()) return e;
  return 0;
}

DBJoinRead::DBJoinRead(DictDocument& document, DBRead& read)
    : DBDocumentRead(read.buffers), catalog_(document.GetCatalog()), read_(read), plan_(document) {}

DBJoinRead::~DBJoinRead() {
  if (hasSelection_) catalog_.selection = {};
}

ErrorCode DBJoinRead::prepare(DBOpenedDatabase& database, const DBReadArguments& arguments) {
  std::vector<DictField*> fields;
  if (auto e = DBPlanDocumentTables(database, plan_, fields)) return e;
  if (auto e = layOutRecords(fields, read_.wantedFields)) return e;
  if (!arguments.readRequired && !arguments.textOnly) return 0;

  const SQLQueryArguments& request = database.serverRequest;
  catalog_.selection = {request.groupOnServer, physicalWantedFields(database), request.groups,
                        request.expressions};
  hasSelection_ = true;
  if (auto e = layOutNodes()) return e;
  if (auto e = openTables(database, arguments)) return e;
  read_.opened = !arguments.textOnly;

  std::vector<DBJoinNode*> nodes;
  for (const auto& node : plan_.Nodes()) nodes.push_back(node.get());
  read_.stepper = DBLevelStepper(nodes);
  return 0;
}

ErrorCode DBJoinRead::layOutNodes() {
  if (plan_.Driving().empty()) return 0;
  plan_.Driving().front()->counter = &read_.recordCounter;
  DBReadNode& lastOfQuery = *plan_.Driving().back();
  lastOfQuery.deliversComputed = !read_.buffers.computed.empty();
  if (lastOfQuery.deliversComputed && !lastOfQuery.table.IsServerSource())
    return QMSetError(error::notSupported);
  for (const auto& node : plan_.Nodes())
    if (auto e = node->LayOut()) return e;
  return 0;
}

ErrorCode DBJoinRead::openTables(DBOpenedDatabase& database, const DBReadArguments& arguments) {
  const NodeGroup driving = plan_.Driving();
  if (driving.empty()) return 0;
  const bool onServer = driving[0]->table.IsServerSource();
  if (arguments.textOnly && !onServer) return 0;
  if (!onServer)
    if (auto e = DBRequireNoQueryEdits(database, driving[0]->table.GetTableName())) return e;
  if (auto e = openGroup(database, driving, arguments)) return e;
  if (arguments.showQuery && onServer)
    if (auto e = showQuery(database, arguments)) return e;
  if (arguments.textOnly) return 0;

  for (const auto& node : plan_.Nodes()) {
    if (node->level == kDrivingLevel) continue;
    if (auto e = openGroup(database, std::array{node.get()}, {})) return e;
    if (node->level == kUnjoinedLevel)
      if (auto e = readUnlinkedSource(node->table)) return e;
  }
  return 0;
}

// Shows the user the statement, which he may change. The tables were opened with the former one, so they are
// opened again. A statement without clauses (`fullText`) cannot be changed.
ErrorCode DBJoinRead::showQuery(DBOpenedDatabase& database, const DBReadArguments& arguments) {
  if (auto e = DBShowDrivingQuery(database, read_.query)) return e;
  if (arguments.textOnly || !read_.query.fullText.empty()) return 0;
  for (DBReadNode* node : plan_.Driving())
    if (auto e = node->table.CloseDataFile()) return e;
  return openServerQuery(database, plan_.Driving(), arguments);
}

ErrorCode DBJoinRead::openGroup(DBOpenedDatabase& database, NodeGroup group,
                                const DBReadArguments& arguments) {
  if (!group[0]->table.IsServerSource()) return openFileNode(database, *group[0]);
  const ErrorCode result = openServerQuery(database, group, arguments);
  if (result != error::serverNotOpened || !group[0]->table.IsOpen()) return result;
  // The session was lost since its last use. It has been dropped now, so the second try logs on again.
  for (DBReadNode* node : group)
    if (node->table.IsOpen()) (void)node->table.CloseDataFile();
  return openServerQuery(database, group, arguments);
}

// Also: OpenServerQueries, AppendRangesTo, BuildSortDescriptor.
ErrorCode DBJoinRead::openServerQuery(DBOpenedDatabase& database, NodeGroup group,
                                      const DBReadArguments& arguments) {
  SQLQueryArguments query = {.drivesRead = false};
  if (group[0]->level == kDrivingLevel) {
    std::vector<SQLQueryRange> indexRanges;
    for (const DBReadNode* node : group)
      for (RangeDescription& range : DBBuildRangesForIndex(database, node->AsIndexedTable(database)).ranges)
        indexRanges.push_back({node->table.GetTableName(), std::move(range)});
    if (auto e = DBMakeDrivingRequest(database, arguments, std::move(indexRanges), query)) return e;
    query.wantedFields = catalog_.selection.fields;
  }
  for (DBReadNode* node : group) {
    if (auto e = node->Open()) return e;
    if (node != group[0]) {
      SQLQueryLink& link = query.links.emplace_back(node->BuildLinkDescriptor());
      link.from = std::ranges::find(group, node->parent) - group.begin();
      link.to = query.tables.size();
    }
    query.tables.push_back({node->table.GetOpenHandle(), &node->description, &node->indexes,
                            node->parameters ? &*node->parameters : nullptr, node->GetLookupOptions()});
  }
  SQLGeneratedParts statement;
  if (auto e = group[0]->table.InitQueryForReading(query, statement, database.queryProgress)) return e;
  if (!query.drivesRead) return 0;
  read_.query = std::move(statement);
  read_.isNextThere = DBAwaiterOfRecords(static_cast<DBServerTableSource&>(group[0]->table).GetDriver(),
                                         group[0]->table.GetOpenHandle());
  return 0;
}

ErrorCode DBJoinRead::readRow(bool& got) {
  if (auto e = read_.stepper.ReadNext(got)) return e;
  if (!got && !hasRead_ && DBShowsErrors()) tellMissingValues(plan_);
  hasRead_ = true;
  if (!got) return 0;
  const std::vector<DBSlot>& computed = read_.buffers.computed;
  std::vector<std::byte>& record = read_.buffers.recurring;
  for (size_t i = 0; i < computed.size(); ++i) {
    const DBSlot& slot = computed[i];
    uint16_t length = 0;
    if (auto e = plan_.Driving().back()->table.CopyRecurringValue(
            std::span(record).subspan(slot.offset, slot.length), uint16_t(i),
            uint16_t(slot.offset - computed[0].offset), length))
      return e;
    notePresence(record, slot, length != 0);
  }
  return 0;
}

ErrorCode DBJoinRead::GetRecordCount(uint32_t& count) {
  count = 1;  // A read without tables counts as one record.
  return plan_.Driving().empty() ? ErrorCode{}
                                 : plan_.Driving().front()->table.NRecurringRecordsToRead(count);
}

}  // namespace vr
