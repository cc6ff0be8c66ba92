#include "plugins/database/common/sql/query.h"

#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/key_values.h"

namespace vr::sql {
namespace {

// Fills in the form that Connection::keyCondition gives.
std::string filledKeyCondition(std::string_view form, const std::string& value, const std::string& number) {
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

Query::Query(std::shared_ptr<Session> session, Select select, KeyFields key)
    : session_(std::move(session)), select_(std::move(select)), key_(std::move(key)) {
  for (size_t table = 0; table < select_.tables().size(); ++table) {
    const TableDescription& description = select_.tables()[table].description;
    TableWriters& writers = writers_.emplace_back();
    for (size_t position = 0; position < description.fields.size(); ++position) {
      const FieldDescription& field = description.fields[position];
      if (!field.inRecord && !field.inKeys) continue;
      const size_t cell = select_.addValue(select_.value(table, uint16_t(position)));
      const std::string name = description.name + '.' + field.name;
      if (field.inRecord) writers.record.addField(name, cell, field.type, field.recordOffset, field.length);
      if (field.inKeys) writers.keys.addField(name, cell, field.type, field.keyOffset, field.keyLength);
    }
  }
  clauses_ = select_.clauses();
}

template <class Step>
auto Query::guarded(Step step) {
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
  row_ = nullptr;
  rows_ = nullptr;
  stream_.reset();
  lookup_.reset();
  transaction_.reset();
}

void Query::start() {
  guarded([&] {
    release();
    stream_ = transaction_.emplace(session_)->stream(clauses_.text());
    rows_ = stream_.get();
    hasStarted_ = true;
  });
}

void Query::rewind() {
  release();
  hasStarted_ = false;
}

bool Query::next() {
  if (!hasStarted_) start();
  return guarded([&] {
    row_ = rows_ ? rows_->next() : nullptr;
    if (row_) return true;
    rows_ = nullptr;
    if (stream_) release();  // Another read may use the connection, and writers the file.
    return false;
  });
}

void Query::prepareLookup(size_t partCount) {
  if (partCount == 0 || partCount > key_.positions.size())
    throw Failure(DriverCode::Failed, textId::sqlBadRequest, {select_.tables()[0].description.name});
  release();
  Connection& connection = *transaction_.emplace(session_);

  keyParts_.clear();
  std::vector<std::string> conditions;
  for (const uint16_t position : std::span(key_.positions).first(partCount)) {
    const FieldDescription& field = select_.field(0, position);
    if (!fieldWriter(field.type, field.keyLength))
      throw Failure(DriverCode::Failed, textId::sqlBadField, {field.name});
    const std::string value = select_.value(0, position), number = std::to_string(conditions.size() + 1);
    const bool isPartial =
        key_.partialMatch && conditions.size() + 1 == partCount && field.type == FieldType::String;
    const ColumnKind kind =
        isPartial ? ColumnKind::Text : comparedKind(select_.column(0, position).kind, field.type);
    conditions.push_back(isPartial ? beginsWith(value, '$' + number)
                                   : filledKeyCondition(connection.keyCondition(kind), value, number));
    keyParts_.push_back({field.type, field.keyLength, kind});
  }
  parameters_.resize(partCount);

  Clauses clauses = clauses_;
  clauses.where = joined(conditions, " AND ");
  lookup_ = connection.prepare(clauses.text());
  hasStarted_ = true;
}

bool Query::lookUp(const std::byte* key, std::span<const DriverFlag> nulls) {
  guarded([&] {
    if (!lookup_ || nulls.size() != keyParts_.size()) prepareLookup(nulls.size());
    rows_ = nullptr;
    for (size_t i = 0; i < keyParts_.size(); ++i) {
      KeyPart& part = keyParts_[i];
      const Cell given =
          nulls[i] ? Cell() : fieldValue(part.type, reinterpret_cast<const char*>(key), part.length);
      const auto parameter = keyAs(part.comparedAs, given, part.room);
      if (!parameter) return;
      parameters_[i] = *parameter;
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
    writers_[table].record.write(row_, record);
    writers_[table].keys.write(row_, keys);
    return true;
  });
}

char* Query::newMemo(size_t table, const std::byte* slot) const {
  return writers_[table].record.newMemo(slot);
}

uint64_t Query::countRows() const {
  Clauses clauses = clauses_;
  clauses.values = "count(*)";
  const Transaction transaction(session_);
  const auto statement = transaction->prepare(clauses.text());
  statement->run({});
  const Cell* count = statement->next();
  return count ? uint64_t(count->integer) : 0;
}

}  // namespace vr::sql
