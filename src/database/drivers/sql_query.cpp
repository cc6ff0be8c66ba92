// Hands a query to an SQL driver, in the form that the driver's version takes.
#include <deque>

#include "database/drivers/sql_log_on_block.h"
#include "framework/app/message.h"

namespace vr {
namespace {

// Lies in the message buffer when texts are freed: the driver learns that the clauses have a `groupBy`.
constexpr std::string_view kClausesHaveGroupBy = "GROUPBY";

// Elements, and the array of their addresses that a driver takes. The address of a missing element is null.
// The elements lie in a deque because they must not move.
template <class Element, class Block = Element>
struct AddressedBlocks {
  std::deque<Element> elements;
  std::vector<const Block*> addresses;

  template <class... Arguments>
  Element& add(Arguments&&... arguments) {
    addresses.push_back(&elements.emplace_back(std::forward<Arguments>(arguments)...));
    return elements.back();
  }
  template <class Source>
  void addIfThere(const Source& source) {
    if (source)
      add(*source);
    else
      addresses.push_back(nullptr);
  }
  const Block* const* get() const { return addresses.data(); }
  uint16_t count() const { return driverCount(addresses.size()); }
};

class LentSortFields : public SQLSortFields {
 public:
  explicit LentSortFields(const std::vector<SQLQuerySort>& sorts) {
    for (const SQLQuerySort& sort : sorts)
      list_.push_back({sort.descending, textOrNull(sort.table), sort.field.c_str()});
    fields = list_.data();
    count = driverCount(list_.size());
  }

 private:
  std::vector<SQLSortField> list_;
};

SQLUserClauses::Clause userClauseOf(const SQLUserParts::Clause& part) {
  return {part.replaced, textOrNull(part.before), textOrNull(part.after)};
}

SQLGeneratedParts::Clause generatedPartOf(const SQLGeneratedClauses::Clause& clause) {
  return {driverText(clause.keyword), driverText(clause.body)};
}

bool linksFitTables(const SQLQueryArguments& query) {
  auto fit = [&](size_t table, const std::vector<uint16_t>& fields) {
    return table < query.tables.size() && std::ranges::all_of(fields, [&](uint16_t field) {
             return field < query.tables[table].table->fields.size();
           });
  };
  return std::ranges::all_of(query.links, [&](const SQLQueryLink& link) {
    return link.fromFields.size() == link.toFields.size() && fit(link.from, link.fromFields) &&
           fit(link.to, link.toFields);
  });
}

}  // namespace

// The blocks of a query. They point into the arguments, which must outlive them.
class PhysSQLDriver::LentQuery {
 public:
  LentQuery(const PhysSQLDriver& driver, const SQLQueryArguments& query, const SQLQueryOptions& queryOptions)
      : arguments(query), sorts(query.sorts), groups(query.groups), options(queryOptions) {
    for (const SQLQueryTable& table : query.tables) {
      files.push_back(table.file);
      tables.add(*table.table, driver.GetFieldLayout());
      indexes.addIfThere(table.indexes);
      lookups.addIfThere(table.lookup);
      params_.push_back(table.params ? std::make_unique<DriverParamList>(*table.params) : nullptr);
    }
    for (const SQLQueryLink& link : query.links)
      links.add(SQLLink{tables.addresses[link.from], tables.addresses[link.to],
                        driverCount(link.fromFields.size()), link.fromFields.data(), link.toFields.data(),
                        link.join, link.partialMatch});
    // A driver that does not get the selection would take its alternatives for conditions that must all hold.
    if (!query.selection || driver.takesQueryOptions()) lendRanges();
    for (const SQLQueryField& field : query.wantedFields)
      wanted.push_back({textOrNull(field.table), field.field.c_str(), field.summary.has_value(),
                        field.isExpression, field.summary.value_or(SQLSummary::Sum), field.type,
                        field.length});
    for (const SQLQueryExpression& expression : query.expressions)
      expressions.push_back({expression.name.c_str(), expression.text.c_str()});

    const SQLUserParts& user = query.userParts;
    userClauses = {userClauseOf(user.from), userClauseOf(user.where), userClauseOf(user.groupBy),
                   userClauseOf(user.orderBy)};
    if (query.selection) options.selection = &nodes_.emplace_back(1, nodeOf(*query.selection)).front();
    options.distinct = query.distinct;
    options.building = 1;
  }

  template <class List>
  std::vector<List*> paramsAs() {
    std::vector<List*> lists;
    for (auto& params : params_) lists.push_back(params ? params->template as<List>() : nullptr);
    return lists;
  }

  // For each table, the first range on one of its fields.
  std::vector<const OldRangeRecord*> firstRanges() const {
    std::vector<const OldRangeRecord*> firsts;
    for (const DataFileInfo* table : tables.addresses) {
      const auto found = std::ranges::find_if(oldRanges.elements, [&](const SQLQueryTableRecordV1& record) {
        return table->name && valueText(record.table) == table->name;
      });
      firsts.push_back(found == oldRanges.elements.end() ? nullptr : &found->range);
    }
    return firsts;
  }

  const SQLQueryArguments& arguments;
  std::vector<SQLDataFile> files;
  AddressedBlocks<TableBlock, DataFileInfo> tables;
  AddressedBlocks<IndexBlock, IndexInfo> indexes;
  AddressedBlocks<LookupOptions> lookups;
  AddressedBlocks<SQLLink> links;
  AddressedBlocks<SQLQueryTableRecord> ranges;
  AddressedBlocks<SQLQueryTableRecordV1> oldRanges;
  const LentSortFields sorts, groups;
  std::vector<SQLWantedField> wanted;
  std::vector<SQLExpression> expressions;
  SQLUserClauses userClauses;
  SQLQueryOptions options;
  SQLGeneratedClauses generated;  // A driver below 1.10 fills only the full text.

 private:
  void lendRanges() {
    for (const SQLQueryRange& range : arguments.ranges) {
      const RangeRecord& record = rangeBlocks_.emplace_back(range.range);
      ranges.add(SQLQueryTableRecord{textOrNull(range.table), record});
      oldRanges.add(SQLQueryTableRecordV1{textOrNull(range.table), oldRangeOf(record)});
    }
  }

  SQLSelectionNode nodeOf(const SQLSelection& selection) {
    if (selection.kind == SQLSelectionNode::Range && selection.range >= arguments.ranges.size())
      QMThrowError(QMSetError(error::notSupported));
    auto& children = nodes_.emplace_back();
    for (const SQLSelection& child : selection.children) children.push_back(nodeOf(child));
    return {selection.kind, driverCount(children.size()), children.data(), selection.range};
  }

  std::vector<std::unique_ptr<DriverParamList>> params_;
  std::deque<RangeBlock> rangeBlocks_;
  std::deque<std::vector<SQLSelectionNode>> nodes_;
};

// Only the entries that callWithGroups serves take SQLQueryOptions, and so the selection.
bool PhysSQLDriver::takesQueryOptions() const {
  return GetVersion().reaches(10) && !query110_ && (query4_ || query3_ || query60_);
}

// A driver tells what it has left out. What an older entry has no room for never reaches it, so that is added
// here.
SQLOmissions PhysSQLDriver::omissionsOf(const LentQuery& query) const {
  const SQLQueryArguments& asked = query.arguments;
  if (takesQueryOptions()) {
    SQLOmissions omitted = query.generated.omitted;
    omitted.groups |= asked.groupOnServer && !readNext20_;  // Their summaries would never come.
    return omitted;
  }
  const auto fitsOld = [](const SQLQueryTableRecord& record) {
    return fitsOldRange(record.range);
  };
  // How many ranges have reached the driver. It only matters whether these are fewer than were asked for.
  size_t rangesHeard = query.ranges.elements.size();
  if (!GetVersion().reaches(8) && !std::ranges::all_of(query.ranges.elements, fitsOld)) rangesHeard = 0;
  if (query_ && rangesHeard > 0)
    rangesHeard =
        std::ranges::count_if(query.firstRanges(), [](const void* first) { return first != nullptr; });

  SQLOmissions omitted = query.generated.omitted;
  omitted.ranges |= rangesHeard < asked.ranges.size();
  omitted.sorts |= !query20_ && !asked.sorts.empty();
  omitted.groups |= asked.groupOnServer;
  return omitted;
}

// Calls the entry of the driver's version. An older entry is bound only in the versions that it belongs to,
// so it comes first where it is there.
DriverCode PhysSQLDriver::callQueryEntry(LentQuery& q, SQLServerLogOnBlock* logOn, DriverMessage message) {
  const SQLQueryArguments& a = q.arguments;
  auto callPlain = [&](const auto& entry, auto ranges, auto... more) {
    return entry.Unrouted(a.session, logOn, q.files.data(), q.tables.get(), q.indexes.get(), q.lookups.get(),
                          q.tables.count(), ranges, q.ranges.count(), q.links.get(), q.links.count(),
                          a.drivesRead, more..., message);
  };
  auto callWithParams = [&](const auto& entry, const auto& params, auto... more) {
    return entry.Unrouted(a.session, logOn, q.files.data(), q.tables.get(), params.data(), &q.sorts,
                          q.indexes.get(), q.lookups.get(), q.tables.count(), q.ranges.get(),
                          q.ranges.count(), q.links.get(), q.links.count(), a.drivesRead, a.textOnly,
                          &q.userClauses, &q.generated, more..., message);
  };
  auto callWithGroups = [&](const auto& entry, const auto& params) {
    return callWithParams(entry, params, a.groupOnServer, q.wanted.data(), driverCount(q.wanted.size()),
                          &q.groups, q.expressions.data(), driverCount(q.expressions.size()), &q.options);
  };

  if (query_)
    return query_.Unrouted(a.session, logOn, q.files.data(), q.tables.get(), q.indexes.get(), q.lookups.get(),
                           q.firstRanges().data(), q.tables.count(), q.links.get(), q.links.count(),
                           a.drivesRead, message);
  if (query14_) return callPlain(query14_, q.oldRanges.get());
  if (query15_) {
    std::vector<const void*> ranges(q.ranges.addresses.begin(), q.ranges.addresses.end());
    if (!GetVersion().reaches(8)) ranges.assign(q.oldRanges.addresses.begin(), q.oldRanges.addresses.end());
    return callPlain(query15_, ranges.data(), a.textOnly, &q.generated.fullText);
  }
  if (!GetVersion().reaches(10)) return DriverCode::NotSupported;
  if (query110_) return callPlain(query110_, q.ranges.get(), a.textOnly, &q.userClauses, &q.generated);
  if (query4_) return callWithGroups(query4_, q.paramsAs<SQLParamListB>());
  if (query3_) return callWithGroups(query3_, q.paramsAs<SQLParamListA>());
  if (query60_) return callWithGroups(query60_, q.paramsAs<SQLParamList>());
  return callWithParams(query20_, q.paramsAs<SQLParamList>());
}

// The work of the entry SQLFreeSQLQuery and of its successor.
ErrorCode PhysSQLDriver::freeQueryTexts(LentQuery& query) {
  const CallOptions options{.message = kClausesHaveGroupBy};
  if (freeQuery110_) return freeQuery110_.With(options, &query.generated);
  return query.generated.fullText ? freeQuery_.With(options, &query.generated.fullText) : ErrorCode{};
}

ErrorCode PhysSQLDriver::SQLBuildAndExecSQLQuery(const SQLQueryArguments& query, SQLGeneratedParts& parts,
                                                 SQLQueryOptions options) {
  parts = {};
  if (auto e = RequireLoaded()) return e;
  if (query.tables.empty() || !linksFitTables(query)) return QMSetError(error::notSupported);
  // A driver below 1.5 cannot make the statement without executing it. The user is told so, and the caller
  // gets an empty statement, which is no failure.
  if (!GetVersion().reaches(5) && query.textOnly && query.drivesRead) {
    if (DBShowsErrors()) QMShowErrorCode(error::sqlFeatureNotSupported);
    return 0;
  }
  // Without what an older driver cannot be told, the records would be others, and expressions null.
  const bool computes = takesQueryOptions() && readNext20_, takesUserParts = GetVersion().reaches(10);
  if ((!computes && !query.expressions.empty()) || (!takesUserParts && query.userParts != SQLUserParts()))
    return QMSetError(error::sqlFeatureNotSupported);

  return guarded([&]() -> ErrorCode {
    LentQuery lent(*this, query, options);
    LentLogOn logOn(*this, *query.logOn);
    char message[kDriverMessageSize] = {};
    DriverCode code = DriverCode::Ok;
    auto call = [&]() -> ErrorCode {
      code = callQueryEntry(lent, logOn.get(), message);
      return 0;
    };
    if (auto e = runWith(ForSession(query.session), call)) return e;

    // From 1.10 on, every entry but that of 1.10 itself is one of the four newest.
    const bool isQuiet = query.quiet && code == DriverCode::Failed && freeQuery110_ && !query110_;
    auto takeParts = [&] {
      const SQLGeneratedClauses& made = lent.generated;
      parts = {.structured = GetVersion().reaches(10),
               .select = driverText(made.select),
               .afterSelect = driverText(made.afterSelect),
               .from = generatedPartOf(made.from),
               .where = generatedPartOf(made.where),
               .groupBy = generatedPartOf(made.groupBy),
               .orderBy = generatedPartOf(made.orderBy),
               .fullText = driverText(made.fullText),
               .omitted = omissionsOf(lent)};
      return MapDriverReturnCode(code, {message, strnlen(message, sizeof message)},
                                 !isQuiet && DBShowsErrors());
    };
    return copyAndFree(takeParts, [&] { return freeQueryTexts(lent); });
  });
}

ErrorCode PhysSQLDriver::SQLCancelExecution(const SQLQueryArguments& query) {
  return guarded([&] {
    std::vector<SQLDataFile> files;
    AddressedBlocks<TableBlock, DataFileInfo> tables;
    for (const SQLQueryTable& table : query.tables) {
      files.push_back(table.file);
      tables.add(*table.table, GetFieldLayout());
    }
    return cancel_.With(ForSession(query.session), query.session, query.logOn, files.data(), tables.get(),
                        tables.count(), nullptr);
  });
}

ErrorCode PhysSQLDriver::BuildAndExecute(const SQLQueryArguments& query, SQLGeneratedParts& parts,
                                         SQLQueryProgress* progress) {
  if (auto e = RequireLoaded()) {
    if (DBShowsErrors()) QMShowErrorCode(e);
    return e;
  }
  SQLQueryOptions options;
  if (progress) {
    options.canCancel = progress->IsEnabled();
    if (const uint32_t timeout = progress->GetTimeout()) options.waitMilliseconds = timeout;
  }
  ErrorCode e = SQLBuildAndExecSQLQuery(query, parts, options);
  if (e != error::queryStillExecuting) return e;

  bool cancelled = false;
  QMErrorInfoPtr failure;
  if (progress) {
    progress->SetWaiting(true);
    const ErrorCode thrown = guarded([&] {  // Each wait lets windows work.
      while (e == error::queryStillExecuting && !cancelled) {
        cancelled = progress->WaitForCancel();
        if (!cancelled) e = SQLBuildAndExecSQLQuery(query, parts, options);
      }
    });
    if (thrown) failure = QMMakeCurrentError(thrown);
    progress->SetWaiting(false);
  }
  if (e != error::queryStillExecuting) return e;
  static_cast<void>(
      SQLCancelExecution(query));  // Nobody waits for the result, whether or not the server stops.
  if (failure) return QMSetCurrentError(failure);
  return QMSetError(cancelled ? error::userCancelled : error::notSupported);
}

}  // namespace vr
