/*
 * Runs one generated SELECT and copies its rows into the engine's records. The constructor writes
 * the parts of the statement and notes which cell of a row goes to which place. After that the
 * rows are either read in sequence, by `start` or `startWithin` and then `next`, or found by key
 * through `lookUp`. Both ways share transaction_, rows_ and row_, and `write` and `writeComputed`
 * use the row that `next` found last. Steps that touch the server while reading run inside
 * `guarded`, which keeps the first failure and releases everything.
 */
#include "plugins/database/common/sql/query.h"

#include <algorithm>

#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/catalog.h"
#include "plugins/database/common/sql/interruption.h"
#include "plugins/database/common/sql/key_values.h"

namespace vr::sql {
namespace {

constexpr std::string_view kSelect = "SELECT ", kSelectDistinct = "SELECT DISTINCT ";

// Fills in the form that Connection::keyCondition gives.
std::string filledKeyCondition(std::string_view form, const std::string& value, const std::string& number) {
  // With the value t.id and the number 2, the form "@ = $#" becomes "t.id = $2". Inserted text is
  // not scanned again, so an @ or # in a column's name stays as it is.
  std::string condition;
  for (const char c : form) {
    if (c == '@')
      condition += value;
    else if (c == '#')
      condition += number;
    else
      condition += c;
  }
  return condition;
}

}  // namespace

Query::Query(std::shared_ptr<Session> session, Select select, KeyFields key, const ServerWork& work)
    : session_(std::move(session)),
      select_(std::move(select)),
      key_(std::move(key)),
      userParts_(work.userParts),
      hasUserText_(work.userParts != SQLUserParts() || !work.expressions.empty()) {
  WorkWriter writer(session_, select_, work);
  select_.chooseCollations([&](const Table& table, const std::string& column) {
    return writer.connection().collationOf(table, column);
  });
  // The select list. The index of a value here is the index of its cell in each row, so the
  // writers rely on values only ever being appended.
  std::vector<std::string> values;
  for (size_t table = 0; table < select_.tables().size(); ++table) {
    const TableDescription& description = select_.tables()[table].description;
    TableWriters& writers = writers_.emplace_back();
    for (size_t position = 0; position < description.fields.size(); ++position) {
      const FieldDescription& field = description.fields[position];
      if (!field.inRecord && !field.inKeys) continue;
      size_t cell = values.size();
      values.push_back(writer.fieldValue(table, uint16_t(position)));
      const std::string name = description.name + '.' + field.name;
      if (field.inRecord)
        writers.record.addField(
            name, cell, field.type, field.recordOffset, field.length,
            select_.mustTextFit(table, uint16_t(position)) ? LongTexts::Fail : LongTexts::AreCut);
      if (!field.inKeys) continue;
      if (select_.column(table, uint16_t(position)).isPadded) {  // unlike the texts that it is compared with
        // The record keeps the padded text and the key gets a trimmed one from the next cell: if
        // the field is in cell 4, its key reads cell 5.
        values.push_back("rtrim(" + values[cell] + ')');
        ++cell;
      }
      writers.keys.addField(name, cell, field.type, field.keyOffset, field.keyLength);
    }
  }
  // The computed fields lie one behind the other without gaps: lengths of 8 and 4 give the offsets
  // 0 and 8. Wanted fields that are skipped take no room.
  uint16_t offset = 0;
  for (const SQLWantedField& wanted : work.wanted) {
    if (!wanted.isSummary && !wanted.isExpression) continue;
    // values.size() is the cell of the value that is appended just below, so this call has to come
    // first.
    computed_.addField(driverText(wanted.field), values.size(), wanted.type, offset, wanted.length,
                       writer.mustTextFit(wanted) ? LongTexts::Fail : LongTexts::AreCut);
    values.push_back(writer.computedValue(wanted));
    offset += wanted.length;
  }
  parts_ = writer.parts(std::move(values));
  sortKeys_ = writer.sortKeys();
  // The arguments belong to the generated FROM. Where the user's text replaces it, no placeholder
  // is left for them.
  if (!userParts_.from.replaced) parameters_ = select_.arguments();
  if (!work.startsAtOnce || access() != Access::ReadOnly) return;
  // Kept so that the first beginRead can go on in it instead of opening another.
  if (auto written = writer.takeTransaction()) transaction_.emplace(std::move(*written));
}

SQLGeneratedParts Query::shownParts() const {
  SQLGeneratedParts shown = parts_;
  if (!select_.arguments().empty()) shown.from.body = select_.fromWithLiterals(*Transaction(session_));
  return shown;
}

void Query::check() const {
  // The columns are dropped; what counts is whether asking for them throws.
  Transaction(session_)->resultColumns(SQLComposeText(parts_, userParts_), parameters_.size());
}

// Only a stored procedure may write, and never beside a text that comes from the report.
Access Query::access() const {
  const bool mayWrite =
      std::ranges::any_of(select_.tables(), [](const QueryTable& one) { return one.table.mayWrite; });
  return mayWrite && !hasUserText_ ? Access::ReadWrite : Access::ReadOnly;
}

Connection& Query::beginRead(Access access) {
  // A query that cannot group as the report does would deliver wrong records.
  if (parts_.omitted.groups)
    throw Failure(DriverCode::NotSupported, textId::sqlBadRequest, {select_.tables()[0].description.name});
  if (transaction_ && !hasStarted_) return **transaction_;  // The statement was written in it.
  // From here on a stream or look-up may still hang on the old transaction, so all of it goes
  // before a new one begins.
  release();
  return *transaction_.emplace(session_, access);
}

// The statement as it runs. A report may show how its records lie in the table: where it does not sort them,
// by running totals and by groups in original order. Only for a single table: rows of several would all have
// to be sorted before the first one comes.
std::string Query::textInTableOrder(Connection& connection) const {
  const std::string text = SQLComposeText(parts_, userParts_);
  const Table& table = select_.tables()[0].table;
  if (select_.tables().size() > 1 || !table.isStored() || userParts_ != SQLUserParts() ||
      parts_.select.starts_with(kSelectDistinct) || !parts_.groupBy.body.empty())
    return text;
  // Sorting outweighs a condition: a statement with both WHERE and ORDER BY counts as Sorting.
  const RowsOf rows = !parts_.orderBy.body.empty() ? RowsOf::Sorting
                      : !parts_.where.body.empty() ? RowsOf::Selection
                                                   : RowsOf::WholeTable;
  return connection.inTableOrder(text, table, rows);
}

std::unique_ptr<Rows> Query::stream(Connection& connection) const {
  const std::string text = textInTableOrder(connection);
  // Both shortcuts compose further statements without the user's texts and pass no parameters, so
  // they are open only to queries that have neither. Null from them means to go on with the next
  // way.
  if (parameters_.empty() && !hasUserText_) {
    if (auto rows = streamDistinct(connection, text)) return rows;
    if (auto rows = streamSorted(connection, text)) return rows;
  }
  // With a condition or groups, the server's work may be large beside the rows that come.
  const bool isReduced = !(parts_.where.body + parts_.groupBy.body).empty() && parameters_.empty();
  // streamReduced takes the text alone, which is why isReduced demands that there are no
  // parameters.
  return isReduced ? connection.streamReduced(text) : connection.stream(text, parameters_);
}

// Only for a single table: of several, a database need not read those that would only repeat rows.
std::unique_ptr<Rows> Query::streamDistinct(Connection& connection, const std::string& text) const {
  if (!parts_.select.starts_with(kSelectDistinct) || !parts_.orderBy.body.empty() ||
      select_.tables().size() > 1 || !select_.tables()[0].table.isStored())
    return nullptr;
  SQLGeneratedParts all = parts_;
  all.select.replace(0, kSelectDistinct.size(), kSelect);
  return connection.streamDistinct(text, SQLComposeText(all, {}));
}

std::unique_ptr<Rows> Query::streamSorted(Connection& connection, const std::string& text) const {
  // The keys are inserted right behind "SELECT ", which would put them before DISTINCT.
  if (sortKeys_.empty() || parts_.select.starts_with(kSelectDistinct) || !parts_.groupBy.body.empty())
    return nullptr;
  SortedQuery query{.text = text, .rowNumbers = select_.rowNumbers()};
  std::string keys;
  for (const SortKey& key : sortKeys_) {
    keys += key.sql + ", ";
    query.descending.push_back(key.descending);
  }
  // Gives the statement for the rows that meet one more condition, with the sort keys as its first
  // cells: key a turns "SELECT a, b" into "SELECT a, a, b". It holds `keys` by reference, so it
  // may be called only while this function runs.
  query.part = [&](const std::string& condition) {
    SQLGeneratedParts part = parts_;
    part.select.insert(kSelect.size(), keys);
    // Without the parentheses, "x OR y" AND a condition would bind the condition to y alone.
    std::string& where = part.where.body;
    where = where.empty() ? condition : '(' + where + ") AND " + condition;
    return SQLComposeText(part, {});
  };
  return connection.streamSorted(query);
}

template <class Step>
auto Query::guarded(Step step) {
  // A failed query stays failed: later steps throw the same exception again, and `rewind` does not
  // clear it.
  if (failure_) std::rethrow_exception(failure_);
  try {
    return step();
  } catch (...) {
    failure_ = std::current_exception();
    release();
    throw;
  }
}

void Query::release() {
  // The thread of startWithin works on this connection and sets stream_, so it must be stopped
  // before either is reset.
  if (isStarting()) interrupt(**transaction_, starting_);
  firstRow_.reset();
  row_ = nullptr;
  rows_ = nullptr;
  // Stream and look-up go before the transaction whose connection they read from.
  stream_.reset();
  lookup_.reset();
  transaction_.reset();
}

void Query::start() {
  guarded([&] {
    stream_ = stream(beginRead(access()));
    rows_ = stream_.get();
    // Set last, because beginRead takes it as the sign that the constructor's transaction has been
    // used.
    hasStarted_ = true;
  });
}

bool Query::startWithin(std::chrono::milliseconds time) {
  return guarded([&] {
    if (!isStarting()) {
      Connection& connection = beginRead(access());
      const auto fetchFirst = [this, &connection] {
        stream_ = stream(connection);
        return stream_->next();
      };
      try {
        starting_ = std::async(std::launch::async, fetchFirst);
      } catch (const std::system_error&) {  // The system has no more threads, so this one does it.
        starting_ = std::async(std::launch::deferred, fetchFirst);
        // Runs fetchFirst right here, however long it takes. Without this, wait_for would answer
        // `deferred` and never `ready`, and the query would never start.
        starting_.wait();
      }
    }
    // Until then the other thread has the connection and stream_. The caller has to ask again,
    // which waits for the same start, before it calls `next`.
    if (starting_.wait_for(time) != std::future_status::ready) return false;
    // Throws here what the thread has thrown. An empty result gives a null pointer inside
    // firstRow_, which still counts as a row fetched, so `next` reports the end without reading
    // again.
    firstRow_ = starting_.get();
    stream_->workElsewhere();
    rows_ = stream_.get();
    hasStarted_ = true;
    return true;
  });
}

void Query::rewind() {
  release();
  hasStarted_ = false;
}

bool Query::next() {
  if (!hasStarted_) start();
  return guarded([&] {
    if (firstRow_)
      row_ = *std::exchange(firstRow_, std::nullopt);
    else
      row_ = rows_ ? rows_->next() : nullptr;
    if (row_) return true;
    // hasStarted_ stays set, so further calls answer false and do not run the query again.
    rows_ = nullptr;
    // A look-up keeps its transaction for the next key.
    if (!stream_) return false;
    // Only a result read to its end is committed, and this must precede `release`, which gives up
    // the transaction.
    if (access() == Access::ReadWrite) (*transaction_)->commit();
    release();  // Another read may use the connection, and writers the file.
    return false;
  });
}

bool Query::isNextThereWithin(std::chrono::milliseconds time) {
  // True does not promise a row: without rows_, as after the end, there is nothing to wait for.
  return guarded([&] { return firstRow_ || !rows_ || rows_->isThereWithin(time); });
}

void Query::prepareLookup(size_t partCount) {
  if (partCount == 0 || partCount > key_.positions.size())
    throw Failure(DriverCode::Failed, textId::sqlBadRequest, {select_.tables()[0].description.name});
  // A procedure would run, and write, once for each record that it is looked up for.
  Connection& connection = beginRead(Access::ReadOnly);
  // The procedure's arguments take the first numbers and the key parts follow: with two arguments,
  // the first key part is $3.
  const size_t argumentCount = select_.arguments().size();

  keyParts_.clear();
  std::vector<std::string> conditions;
  for (const uint16_t position : std::span(key_.positions).first(partCount)) {
    const FieldDescription& field = select_.field(0, position);
    if (!fieldWriter(field.type, field.keyLength))
      throw Failure(DriverCode::Failed, textId::sqlBadField, {field.name});
    const std::string& standIn = select_.column(0, position).standInCollation;
    const std::string value = select_.value(0, position) + (standIn.empty() ? "" : " COLLATE " + standIn),
                      number = std::to_string(argumentCount + conditions.size() + 1);
    // Only the last part in use may match by its beginning, and only if it is a string.
    const bool isPartial =
        key_.partialMatch && conditions.size() + 1 == partCount && field.type == FieldType::String;
    const ColumnKind kind =
        isPartial ? ColumnKind::Text : comparedKind(select_.column(0, position).kind, field.type);
    conditions.push_back(isPartial ? beginsWith(value, '$' + number)
                                   : filledKeyCondition(connection.keyCondition(kind), value, number));
    keyParts_.push_back({field.type, field.keyLength, kind});
  }
  parameters_.resize(argumentCount + partCount);

  SQLGeneratedParts parts = parts_;
  // The key conditions replace the query's own, and the user's texts are left out.
  parts.where.body = joined(conditions, " AND ");
  lookup_ = connection.prepare(SQLComposeText(parts, {}));
  // Keeps `next` from calling `start`, which would run the whole query.
  hasStarted_ = true;
}

bool Query::lookUp(const std::byte* key, std::span<const DriverFlag> nulls) {
  guarded([&] {
    // A key with another number of parts needs another statement.
    if (!lookup_ || nulls.size() != keyParts_.size()) prepareLookup(nulls.size());
    // The early returns below leave it null, so `next` answers false while the prepared statement
    // stays for the next key.
    rows_ = nullptr;
    for (size_t i = 0; i < keyParts_.size(); ++i) {
      KeyPart& part = keyParts_[i];
      const Cell given =
          nulls[i] ? Cell() : fieldValue(part.type, reinterpret_cast<const char*>(key), part.length);
      const auto parameter = keyAs(part.comparedAs, given, part.room);
      // No row can have such a key, and `next` finds none.
      if (!parameter) return;
      if (parameter->kind == CellKind::Text && !(*transaction_)->canHold(parameter->bytes)) return;
      // With two arguments and two key parts, the parts go to the indexes 2 and 3.
      parameters_[parameters_.size() - keyParts_.size() + i] = *parameter;
      // A null part takes up its full length in the key as well.
      key += part.length;
    }
    lookup_->run(parameters_);
    rows_ = lookup_.get();
  });
  return next();
}

bool Query::write(size_t table, FieldArea record, FieldArea keys) {
  return guarded([&] {
    if (!row_) return false;
    try {
      writers_[table].record.write(row_, record);
    } catch (const TextTooLong&) {
      // Noted before the exception reaches `guarded`, which ends the read.
      session_->noteLongText(select_.tables()[table].table);
      throw;
    }
    writers_[table].keys.write(row_, keys);
    return true;
  });
}

void Query::writeComputed(FieldArea area) {
  guarded([&] {
    try {
      if (row_) computed_.write(row_, area);
    } catch (const TextTooLong&) {  // from any of the tables
      for (const QueryTable& one : select_.tables()) session_->noteLongText(one.table);
      throw;
    }
  });
}

char* Query::newMemo(size_t table, const std::byte* slot) const {
  return writers_[table].record.newMemo(slot);
}

uint64_t Query::countRows() const {
  const Transaction transaction(session_, access());
  // Counts what FROM gives, before any condition or grouping, in a transaction apart from that of
  // a running read.
  const auto statement = transaction->prepare("SELECT count(*) FROM " + select_.from());
  statement->run(select_.arguments());
  const Cell* count = statement->next();
  return count ? uint64_t(count->integer) : 0;
}

}  // namespace vr::sql
