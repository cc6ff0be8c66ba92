/*
 * Decides how much of a report's read request the database can do itself, and notes the rest for
 * the report. DBDefDescribeRead clears the former request and lets ReadDescriber list the wanted
 * fields, plan the tables and then fill serverRequest for a server, or rangeFields and sortOrder
 * for data files. What the report must still do is told by the flags of pushDown, which are
 * lowered as soon as a part cannot be handed over whole. Groups are tried last, against the
 * finished query, and can be withdrawn again. The functions at the end find the places of values
 * in a read that exists, and rely on the order in which wantedFields was filled.
 */
#include "database/access/server/push_down.h"

#include <algorithm>
#include <set>

#include "database/access/read/driver_ranges.h"
#include "database/access/read/field_services.h"
#include "database/access/read/read_state.h"
#include "database/access/server/capabilities.h"
#include "database/access/server/pushed_selection.h"
#include "database/access/server/server_services.h"
#include "database/access/server/table_log_on.h"
#include "database/dictionary/document.h"
#include "database/documents/document_fields.h"
#include "database/documents/field_ref.h"
#include "database/documents/join_read.h"
#include "database/sources/server_source.h"
#include "report/fields/database_field.h"
#include "report/fields/special_fields.h"
#include "report/fields/summary_field.h"

namespace vr {
namespace {

using RequestField = ReadRequest::Field;

// The user's edited parts outlive a request, so they are moved into the fresh one. Everything else
// goes back to its defaults.
void forgetRequest(DBOpenedDatabase& database) {
  database.serverRequest = {.userParts = std::move(database.serverRequest.userParts)};
  database.pushDown = {};
  database.rangeFields.clear();
  database.sortOrder = {};
}

ColumnRanges columnRangesOf(DBFieldHandle column, const RangeDescription& range) {
  ColumnRanges ranges{.column = column, .positive = range.positive};
  for (const RangeDescription::Pair& pair : range.pairs)
    ranges.entries.push_back({{pair.lower.data(), pair.lower.size()},
                              {pair.upper.data(), pair.upper.size()},
                              pair.lowerInclusive,
                              pair.upperInclusive});
  return ranges;
}

// Describes one request. Its steps throw what they fail with.
class ReadDescriber {
 public:
  // Both query_ and pushed_ refer into the database. What a step writes there is therefore visible
  // at once to functions that get the database alone, such as DBDefCanGroupOnServer.
  ReadDescriber(DBOpenedDatabase& database, const ReadRequest& request)
      : database_(database), request_(request), query_(database.serverRequest), pushed_(database.pushDown) {}

  void describe() {
    // Groups that are asked for count as refused until groupOnServer has handed them over.
    pushed_.groupsRefused = !request_.groups.empty() || !request_.summaries.empty();
    // Later steps change this with &= or set it to false, so a condition that was once refused
    // cannot be forgotten.
    pushed_.wholeSelection = request_.isWholeSelection;
    // Expressions come before columns because shareRoomOfExpressions shortens the texts it finds
    // in wantedFields, which must not yet hold columns. They come before the planning because they
    // fill expressionTables.
    wantExpressions();
    wantColumns();
    // A request for mere columns is complete here and needs no plan of the tables.
    if (!pushed_.groupsRefused && request_.ranges.empty() && !request_.selection && request_.sorts.empty() &&
        request_.expressions.empty())
      return;

    if (database_.HasDocument())
      planDocumentTables();
    else
      planOwnTables();
    if (server_)
      describeForServer();
    else
      describeForFiles();
  }

 private:
  // ---- The tables that drive the read

  void planOwnTables() {
    DBReadPlan plan;
    QMThrowError(DBDefPlanTables(database_, plan));
    const auto& tables = database_.Connection().Tables();
    // The plan is empty when no table is in use, as when the request has nothing but an expression
    // without columns. Naming the first table as its table makes the second planning find one.
    if (plan.tables.empty() && !tables.empty() && !request_.expressions.empty()) {
      addFirstTable(tables.front()->name);
      QMThrowError(DBDefPlanTables(database_, plan));
    }
    for (const DBReadTable* table : plan.driving) drivingTables_.insert(table->record->name);
    // If some table is read apart from the driving ones, the server does not see the final rows,
    // and groupsKeepResult has to refuse.
    allTablesDrive_ = plan.driving.size() == plan.tables.size();
    // The first driving table stands for them all. Without a server table here, describe takes the
    // way for data files.
    if (!plan.driving.empty() && plan.driving[0]->record->isServerTable)
      server_.emplace(database_.Connection(), *plan.driving[0]->record);
  }

  // Expressions that name no column are computed for each record of the report's first table, whose server
  // has checked them.
  void addFirstTable(const std::string& name) { pushed_.expressionTables.push_back(name); }

  // A query delivers its result as it is, so none of its tables is handed anything.
  void planDocumentTables() {
    // This leaves drivingTables_ and server_ empty, so describe goes on to describeForFiles. There
    // isInDrivingRead refuses the named columns, and selecting and sorting stay with the report.
    if (database_.document->AsQuery()) return;
    DBJoinPlan plan(*database_.document);
    std::vector<DictField*> fields;
    QMThrowError(DBPlanDocumentTables(database_, plan, fields));
    const std::vector<DBTableSource*> tables = database_.document->CollectTables();
    if (plan.Nodes().empty() && !tables.empty() && !request_.expressions.empty()) {
      addFirstTable(tables.front()->GetTableName());
      QMThrowError(DBPlanDocumentTables(database_, plan, fields));
    }
    for (const DBReadNode* node : plan.Driving()) drivingTables_.insert(node->table.GetTableName());
    allTablesDrive_ = plan.Driving().size() == plan.Nodes().size();
    if (plan.Driving().empty()) return;
    // The kind of the source decides between a server and data files, as isServerTable does for a
    // database without a document.
    if (auto* source = dynamic_cast<DBServerTableSource*>(&plan.Driving()[0]->table))
      server_.emplace(*source);
  }

  // ---- Fields

  const ReadRequest::Expression& expressionOf(const RequestField& field) const {
    // A field with an empty table name is an SQL expression and is looked up by its name. An
    // unknown one ends the whole description, so callers can use the reference unchecked.
    const auto found = std::ranges::find(request_.expressions, field.name, &ReadRequest::Expression::name);
    if (found == request_.expressions.end()) QMThrowError(QMSetError(error::notSupported));
    return *found;
  }

  DBTableColumn columnOf(const RequestField& field) const {
    DBTableRecord* table = DBFindTableRecord(database_.Connection(), field.table);
    // An unknown table counts as an unknown field, which keeps the null pointer from being used.
    const auto number = table ? DBFindField(*table, field.name) : std::nullopt;
    if (!number) QMThrowError(QMSetError(error::notSupported));
    return {table, *number};
  }

  DictField& documentFieldOf(const RequestField& field) const {
    DictField* shown = DBFindDocumentField(database_, field.table + "." + field.name);
    if (!shown) QMThrowError(QMSetError(error::notSupported));
    return *shown;
  }

  // Data files get their conditions and order by handle, whereas a server gets them by name.
  DBFieldHandle handleOf(const RequestField& field) const {
    if (database_.HasDocument()) return database_.fields.Add(documentFieldOf(field));
    return database_.fields.Add(columnOf(field));
  }

  FieldType typeOf(const RequestField& field) const {
    if (field.table.empty()) return expressionOf(field).type;
    return database_.HasDocument() ? documentFieldOf(field).GetValueType() : columnOf(field).record().type;
  }

  // The field under the names that the driver is given. One that only a document knows keeps its own.
  RequestField storedName(const RequestField& field) const {
    if (field.table.empty()) return {{}, expressionOf(field).name};
    if (database_.HasDocument()) {
      const DBTableField* physical = documentFieldOf(field).GetPhysicalField();
      return physical ? RequestField{physical->GetOwner().GetTableName(), physical->GetName()} : field;
    }
    // The record's own names are returned, not those of the request, because drivingTables_ holds
    // record names and is searched for an exact match.
    const DBTableColumn column = columnOf(field);
    return {column.table->name, column.record().name};
  }

  // The read of a document translates its wanted fields itself.
  RequestField wantedName(const RequestField& field) const {
    // This is looked up even where a document's field keeps its name, so that an unknown field
    // fails here with notSupported.
    const RequestField stored = storedName(field);
    return database_.HasDocument() ? field : stored;
  }

  // Whether the driver of the driving tables has the very values that the report sees.
  bool isInDrivingRead(const RequestField& field) const {
    if (field.table.empty()) return true;
    if (database_.HasDocument()) {
      const DBTableField* physical = documentFieldOf(field).GetPhysicalField();
      // A field that the document shows in another type than the stored one would be compared
      // differently. As numbers 9 comes before 10, but as texts "10" comes before "9".
      if (!physical || physical->GetPhysFieldInfo().type != typeOf(field)) return false;
    }
    return drivingTables_.contains(storedName(field).table);
  }

  void wantExpressions() {
    for (const ReadRequest::Expression& expression : request_.expressions) {
      query_.expressions.push_back({expression.name, expression.text});
      query_.wantedFields.push_back({.field = expression.name,
                                     .isExpression = true,
                                     .type = expression.type,
                                     .length = expression.length});
      std::ranges::move(DBTablesOfExpression(database_, expression.text),
                        std::back_inserter(pushed_.expressionTables));
    }
    shareRoomOfExpressions();
  }

  // Where there are many long texts, they leave the columns in use some room, and at least as many columns as
  // there are expressions.
  void shareRoomOfExpressions() {
    // These point into wantedFields so that DBShareTextRoom can shorten the lengths in place.
    // Nothing may be added to wantedFields while they are in use.
    std::vector<uint16_t*> texts;
    for (SQLQueryField& field : query_.wantedFields)
      if (field.type == FieldType::String) texts.push_back(&field.length);
    // With 3 text expressions and 5 text columns in use, the room of 5 texts is kept back. The
    // std::min below stops the unsigned subtraction from wrapping round when that is more than a
    // table's room, and leaves 0.
    const size_t forColumns = std::max(texts.size(), countTextColumns()) * kLeastTextRoom;
    DBShareTextRoom(std::move(texts), kMostTableBytes - std::min(forColumns, kMostTableBytes));
  }

  size_t countTextColumns() const {
    const auto isText = [](FieldType type) {
      return type == FieldType::String;
    };
    if (!database_.HasDocument())
      return size_t(std::ranges::count_if(database_.fields.UsedFields(), isText,
                                          [](DBTableColumn column) { return column.record().type; }));
    // A used object may have no target, and then does not count.
    return size_t(std::ranges::count_if(database_.fields.UsedObjects(), [&](DBQueryObjectRef* used) {
      return used->GetTarget() && isText(used->GetTarget()->GetValueType());
    }));
  }

  // The report needs all that it names, for it may have to select, sort and group by itself.
  void wantColumns() {
    // Expressions are skipped because wantExpressions has already listed them. A column that is
    // named twice, say as a field and as a sort, is also listed twice.
    forEachNamedField([&](const RequestField& field) {
      const RequestField wanted = wantedName(field);
      if (!wanted.table.empty()) query_.wantedFields.push_back({wanted.table, wanted.name});
    });
  }

  void forEachNamedField(const std::function<void(const RequestField&)>& want) const {
    std::ranges::for_each(request_.fields, want);
    std::ranges::for_each(request_.groups, want);
    std::ranges::for_each(request_.summaries, want, &ReadRequest::Summary::of);
    std::ranges::for_each(request_.sorts, want, &ReadRequest::Sort::field);
    for (const NamedFieldRanges& ranges : request_.ranges) want({ranges.table, ranges.field});
  }

  DBPushedSelection pushSelection(DBSelectionLimits limits, bool takesTexts) {
    limits.nullsBecomeValues = database_.options.convertNullFieldToDefault;
    // DBPushSelection asks this about a column's ranges under the names of the request. Without
    // takesTexts, conditions on texts are left to the report.
    limits.takes = [&](const NamedFieldRanges& ranges) {
      return isInDrivingRead({ranges.table, ranges.field}) &&
             (takesTexts || !IsStringOrMemoType(ranges.type));
    };
    DBPushedSelection selection;
    QMThrowError(DBPushSelection(request_, limits, selection));
    pushed_.wholeSelection &= selection.isWhole;
    return selection;
  }

  // A null that becomes a value changes its place in the order.
  bool canPushOrder(bool ordersTexts) const {
    // The order is handed over as a whole or not at all, so one unsuitable sort field is enough to
    // refuse it. Without any sorts the answer is useIndexForSpeed alone.
    return database_.options.useIndexForSpeed &&
           std::ranges::all_of(request_.sorts, [&](const ReadRequest::Sort& sort) {
             return isInDrivingRead(sort.field) && !database_.options.convertNullFieldToDefault &&
                    (ordersTexts || !IsStringOrMemoType(typeOf(sort.field)));
           });
  }

  // ---- Data files. Their drivers get what an index serves, and know nothing of the report's order of texts.

  void describeForFiles() {
    // An expression is computed by a server, so data files cannot deliver it.
    if (!request_.expressions.empty()) QMThrowError(QMSetError(error::notSupported));
    std::vector<ColumnRanges> conditions;
    for (const auto& [table, range] : pushSelection({}, /*takesTexts=*/false).ranges) {
      const RequestField field = {table, range.fieldName};
      // A range whose values have another type than the column is not offered, and the report
      // selects again.
      if (typeOf(field) == range.type)
        conditions.push_back(columnRangesOf(handleOf(field), range));
      else
        pushed_.wholeSelection = false;
    }
    // Counted now because the list is moved away in the next step. If 3 conditions are offered and
    // rangeFields then holds 2, the report has to select by itself.
    const size_t offered = conditions.size();
    DBDefSetRangeFields(database_, std::move(conditions));
    pushed_.wholeSelection &= database_.rangeFields.size() == offered;

    std::vector<DBSortField> order;
    if (canPushOrder(/*ordersTexts=*/false))
      for (const ReadRequest::Sort& sort : request_.sorts)
        order.push_back({handleOf(sort.field), sort.descending});
    // This is called even with an empty order. If 2 sorts are asked for and 1 is kept, 1 == 2
    // fails below and the report sorts.
    DBDefSetTableOrder(database_, std::move(order), /*complete=*/true);
    pushed_.wholeOrder = database_.sortOrder.fields.size() == request_.sorts.size();
  }

  // ---- A server

  bool serverCan(SQLCapability capability) {
    bool can = false;
    QMThrowError(server_->Ask(capability, can));
    return can;
  }

  bool knowsLetterCase() {
    PhysSQLDriver* driver = nullptr;
    // The driver is fetched even if the option alone would decide, so a failure to get it ends the
    // description in either case.
    QMThrowError(server_->GetDriver(driver));
    return database_.options.sqlDataCaseSensitive || driver->OffersOpenTableEx();
  }

  void describeForServer() {
    // Set first, because selectOnServer and groupsKeepResult both read it.
    comparesTexts_ = knowsLetterCase();
    const bool ordersTexts = serverCan(SQLCapability::OrdersTextsLikeReport) && comparesTexts_;
    // A server without ranges gets no condition, so the selection is whole only if the request has
    // neither ranges nor a selection.
    if (serverCan(SQLCapability::Ranges))
      selectOnServer(ordersTexts);
    else
      pushed_.wholeSelection &= request_.ranges.empty() && !request_.selection;

    pushed_.wholeOrder = serverCan(SQLCapability::Sorts) && canPushOrder(ordersTexts);
    if (pushed_.wholeOrder)
      for (const ReadRequest::Sort& sort : request_.sorts)
        query_.sorts.push_back(sortBy(sort.field, sort.descending));

    // Here groupsRefused still means no more than that groups or summaries were asked for. Ranges
    // and sorts must be in the query by now, for the driver judges it as it stands.
    if (pushed_.groupsRefused && groupsKeepResult(ordersTexts)) groupOnServer();
  }

  SQLQuerySort sortBy(const RequestField& field, bool descending = false) const {
    const RequestField stored = storedName(field);
    return {stored.table, stored.name, descending};
  }

  void selectOnServer(bool ordersTexts) {
    DBPushedSelection selection = pushSelection({.nullTests = serverCan(SQLCapability::NullTests),
                                                 .alternatives = serverCan(SQLCapability::OrConditions),
                                                 .ordersTexts = ordersTexts},
                                                comparesTexts_);
    // The names are changed only after the selection is made, because its `takes` looks fields up
    // by the names of the request.
    for (auto& [table, range] : selection.ranges) {
      const RequestField stored = storedName({table, range.fieldName});
      table = stored.table;
      range.fieldName = stored.name;
    }
    query_.ranges = std::move(selection.ranges);
    query_.selection = std::move(selection.tree);
  }

  // A group's record has only the fields of the groups, and sums up exactly the rows of the query.
  bool groupsKeepResult(bool ordersTexts) const {
    const auto isComparable = [&](const RequestField& field) {
      return comparesTexts_ || !IsStringOrMemoType(typeOf(field));
    };
    // Stored names are compared, so two fields of a document that show the same column count as
    // one.
    const auto isGrouped = [&](const RequestField& field) {
      return std::ranges::any_of(
          request_.groups, [&](const RequestField& group) { return storedName(group) == storedName(field); });
    };
    // Servers compute the operations up to vrSTDistinctCount, which have the same numbers in SQLSummary.
    const auto canBeComputed = [&](const ReadRequest::Summary& summary) {
      // A maximum or minimum of texts depends on their order and a distinct count on their
      // equality. Other operations need neither.
      const bool picksValue = summary.operation == vrSTMaximum || summary.operation == vrSTMinimum;
      return isInDrivingRead(summary.of) && uint32_t(summary.operation) <= uint32_t(vrSTDistinctCount) &&
             (summary.operation != vrSTDistinctCount || isComparable(summary.of)) &&
             (ordersTexts || !picksValue || !IsStringOrMemoType(typeOf(summary.of)));
    };
    // A null that becomes a value is one more obstacle: shown as 0 it belongs to the group of 0,
    // but a server groups nulls apart. Fields and sorts must be among the groups, since a group's
    // record has no others.
    return allTablesDrive_ && !database_.options.selectDistinct &&
           !database_.options.convertNullFieldToDefault && !query_.userParts.orderBy.IsEdited() &&
           std::ranges::all_of(
               request_.groups,
               [&](const RequestField& group) { return isInDrivingRead(group) && isComparable(group); }) &&
           std::ranges::all_of(request_.fields, isGrouped) &&
           std::ranges::all_of(request_.sorts, isGrouped, &ReadRequest::Sort::field) &&
           std::ranges::all_of(request_.summaries, canBeComputed);
  }

  // The driver has the last word, and gives it about the query with the groups.
  void groupOnServer() {
    // Both flags are set before the driver is asked, because it is asked about the database's
    // request. DBDefWithdrawGroups also needs groupOnServer to be set, or it does nothing.
    pushed_.groupsRefused = false;
    query_.groupOnServer = true;
    for (const RequestField& group : request_.groups) query_.groups.push_back(sortBy(group));
    // The totals are added in the order of the request, by which DBDefFindReadSummary counts them.
    for (const ReadRequest::Summary& summary : request_.summaries) {
      const RequestField of = wantedName(summary.of);
      query_.wantedFields.push_back(
          {of.table, of.name, SQLSummary(summary.operation), of.table.empty(), summary.type, summary.length});
    }
    bool can = false;
    QMThrowError(DBDefCanGroupOnServer(database_, can));
    SQLOmissions omitted;
    const ErrorCode failure = can ? DBDefGetOmissions(database_, omitted) : ErrorCode();
    // Many long texts among the totals have no room in a record. The report can do without.
    const bool lacksRoom = failure == error::fieldNotInRecord;
    if (!lacksRoom) QMThrowError(failure);
    // The failure is dealt with by withdrawing the groups, so it must not stay behind as the last
    // error.
    if (lacksRoom) QMClearError();
    if (!can || lacksRoom || omitted.groups) DBDefWithdrawGroups(database_);
  }

  DBOpenedDatabase& database_;
  const ReadRequest& request_;
  SQLQueryArguments& query_;
  DBPushDown& pushed_;
  std::set<std::string> drivingTables_;  // Their names are those that their driver is given.
  // Stays false for a query document and for an empty plan of a document, so that no groups are
  // handed over there.
  bool allTablesDrive_ = false;
  std::optional<DBTableLogOnInfo> server_;  // It is there when the driving tables lie on one.
  bool comparesTexts_ = false;              // The server takes the same texts for equal as the report.
};

// The place of the n-th wanted field of the read for which `counts` holds.
template <class Predicate>
ErrorCode findComputedField(const DBOpenedDatabase& database, size_t n, Predicate counts,
                            DBFieldPosition& position) {
  // The countdown moves only on a field that counts. With n = 1 and matches at places 2 and 5,
  // place 2 lowers n to 0 and place 5 is taken. Without a read the loop is skipped and the answer
  // is notSupported.
  for (size_t i = 0; database.read && i < database.read->wantedFields.size(); i++)
    if (counts(database.read->wantedFields[i]) && n-- == 0)
      return DBDefGetComputedPosition(database, i, position);
  return QMSetError(error::notSupported);
}

}  // namespace

ErrorCode DBDefDescribeRead(DBOpenedDatabase& database, const ReadRequest& request) {
  // The request describes a read that is still to come, so it cannot change once there is one.
  if (database.read) return QMSetError(error::databaseAlreadyRead);
  const DBOptionsScope options(database.options);
  forgetRequest(database);
  const ErrorCode result = guarded([&] { ReadDescriber(database, request).describe(); });
  // A failure may leave the request half filled. It is dropped, and both flags are lowered so that
  // the report selects and sorts by itself.
  if (result) {
    forgetRequest(database);
    database.pushDown = {.wholeSelection = false, .wholeOrder = false};
  }
  return result;
}

void DBDefWithdrawGroups(DBOpenedDatabase& database) {
  SQLQueryArguments& query = database.serverRequest;
  // A second call finds the flag already cleared and changes nothing.
  if (!std::exchange(query.groupOnServer, false)) return;
  query.groups.clear();
  // Only the totals go. The columns and expressions they are made from were listed separately and
  // stay, so the report can sum up by itself.
  std::erase_if(query.wantedFields, [](const SQLQueryField& wanted) { return wanted.summary.has_value(); });
  database.pushDown.groupsRefused = true;
  // What was known of the omissions belonged to the statement with groups and has to be found out
  // anew.
  database.pushDown.omitted.reset();
}

ErrorCode DBDefGetOmissions(DBOpenedDatabase& database, SQLOmissions& omitted) {
  // The answer is kept in pushDown until the groups are withdrawn or a new read is described. An
  // opened read replaces it with what its own query omitted.
  std::optional<SQLOmissions>& known = database.pushDown.omitted;
  if (database.read && database.read->opened) known = database.read->query.omitted;
  if (!known) {
    SQLGeneratedParts statement;
    // On failure nothing is stored and `omitted` stays as it was, so the next call tries again.
    if (auto e = DBDefRunRead(database, statement)) return e;
    known = statement.omitted;
  }
  omitted = *known;
  return 0;
}

std::optional<RequestField> DBGetFieldObjectNames(const RDFieldDefinition& field) {
  // A summary is traced to the field it sums up, through further summaries if need be. A field
  // that ends in neither a column nor an expression has no names.
  if (const auto* summary = dynamic_cast<const RDSummaryFieldDefinitionBase*>(&field))
    return summary->GetSummarizedField() ? DBGetFieldObjectNames(*summary->GetSummarizedField())
                                         : std::nullopt;
  if (field.IsSQLExpressionField()) return RequestField{{}, field.GetName()};
  const auto* column = dynamic_cast<const RDDatabaseFieldDefinition*>(&field);
  if (!column) return {};
  return RequestField{column->GetTableAlias(), column->GetShortName()};
}

std::optional<RequestField> DBNameInRequest(const RDFieldDefinition& field, ReadRequest& request) {
  auto names = DBGetFieldObjectNames(field);
  // An expression joins the request once, however many fields name it. This has to happen before
  // DBDefDescribeRead, which fails on an expression that the request does not list.
  if (const auto* expression = dynamic_cast<const RDSQLExpressionFieldDefinition*>(&field);
      expression && !std::ranges::count(request.expressions, names->name, &ReadRequest::Expression::name))
    request.expressions.push_back(
        {names->name, expression->GetExpressionText(), field.GetValueType(), uint16_t(field.GetLength())});
  return names;
}

ErrorCode DBDefFindReadField(DBOpenedDatabase& database, const RequestField& field,
                             DBFieldPosition& position) {
  if (field.table.empty()) {
    const auto isThatExpression = [&](const SQLQueryField& wanted) {
      // A total of an expression has the same name and is also marked as an expression, so
      // summaries must be excluded.
      return wanted.isExpression && !wanted.summary && wanted.field == field.name;
    };
    return findComputedField(database, 0, isThatExpression, position);
  }
  DBFieldHandle handle = kNoFieldHandle;
  if (auto e = DBDefFindField(database, field.table, field.name, handle)) return e;
  return DBDefGetFieldPosition(database, handle, position);
}

// `summary` is the place in the request's summaries, from 0. Once the groups are withdrawn no
// wanted field is a total, and the result is notSupported.
ErrorCode DBDefFindReadSummary(const DBOpenedDatabase& database, size_t summary, DBFieldPosition& position) {
  return findComputedField(
      database, summary, [](const SQLQueryField& wanted) { return wanted.summary.has_value(); }, position);
}

}  // namespace vr
