#include "plugins/database/x2lodbc/query.h"

#include <algorithm>

#include "database/drivers/whole_numbers_api.h"
#include "plugins/database/common/sql/select.h"

namespace vr::info {
namespace {

constexpr size_t kRowsOfSample = 10'000, kMostBytesOfSample = 16 << 20;

// Where the database has to convert some values before they can be read, it does so around the query.
std::string readableQuery(const std::string& text, const std::vector<sql::Column>& columns) {
  if (std::ranges::all_of(columns, &std::string::empty, &sql::Column::castTo)) return text;
  std::vector<std::string> names, values;
  for (const sql::Column& column : columns) {
    names.push_back('c' + std::to_string(names.size() + 1));
    values.push_back(sql::readableValue(column, names.back()));
  }
  return "SELECT " + sql::joined(values, ", ") + " FROM " +
         sql::sourceOf({.query = sql::withoutEndMark(text)}) + " AS result(" + sql::joined(names, ", ") + ")";
}

// Answers whether some values may not fit the field.
bool keepType(SavedField& field, const SavedDataFieldRecord& known, bool mayChange) {
  field.name = driverText(known.name);
  const auto type = FieldType(known.type);
  if (!canHold(type, known.length)) return false;
  FieldDescription now{.type = field.type, .length = field.length};
  sql::keepKind(now, {.type = type, .length = known.length}, field.isUnseen);
  field.isNarrowed = !mayChange && (now.type != type || now.length > known.length);
  field.type = mayChange ? now.type : type;
  field.length = mayChange ? now.length : known.length;
  field.isWhole = field.isWhole && IsNumericType(field.type);
  return field.isNarrowed;
}

}  // namespace

RunningQuery::RunningQuery(std::unique_ptr<sql::Transaction> transaction, sql::Statement statement)
    : transaction_(std::move(transaction)), statement_(std::move(statement)) {
  sql::Connection& connection = **transaction_;
  const std::vector<sql::Column> columns =
      connection.resultColumns(statement_.text, statement_.values.size());
  if (columns.empty()) throw Failure(DriverCode::ServerError, textId::sqlNotOneQuery);
  rows_ = connection.stream(readableQuery(statement_.text, columns), statement_.Parameters());
  // From here on the connection may be fetching rows on another thread, so it is asked nothing.
  std::vector<sql::Sample> samples(columns.size());
  if (std::ranges::any_of(columns, sql::needsSample)) readAhead(samples);
  for (size_t i = 0; i < columns.size(); ++i) {
    const FieldDescription field = sql::describeColumn(columns[i], samples[i]);
    fields_.push_back({.name = field.name,
                       .type = field.type,
                       .length = field.length,
                       .isWhole = field.driverWord2 == kColumnOfWholeNumbers,
                       .isUnseen = samples[i].lacksTypeOf(columns[i])});
  }
  if (rows_) makeRoomForLaterTexts(columns);
}

// Texts without a declared length, such as all expressions of SQLite, may be longer further down. They get
// the room of the longest string, as far as a record has it.
void RunningQuery::makeRoomForLaterTexts(std::span<const sql::Column> columns) {
  constexpr size_t kMostBytesOfRecord = 60'000;
  size_t bytes = 0;
  for (const SavedField& field : fields_) bytes += field.length;
  for (size_t i = 0; i < columns.size(); ++i) {
    const bool isOpen = columns[i].characters == 0 && fields_[i].type == FieldType::String &&
                        fields_[i].length < sql::kLengthOfLongestString;
    const size_t more = sql::kLengthOfLongestString - fields_[i].length;
    if (!isOpen || bytes + more > kMostBytesOfRecord) continue;
    bytes += more;
    fields_[i].length = sql::kLengthOfLongestString;
  }
}

void RunningQuery::readAhead(std::span<sql::Sample> columns) {
  size_t bytes = 0;
  for (size_t i = 0; i < kRowsOfSample && bytes < kMostBytesOfSample; ++i) {
    const Cell* const cells = rows_->next();
    if (!cells) {
      rows_.reset();
      return;
    }
    for (const Cell* cell = cells; sql::Sample & column : columns) column.addValue(*cell++);
    // A batch that has no more room is followed by a new one.
    if (!ahead_.empty()) {
      if (ahead_.back().add({cells, columns.size()})) continue;
      bytes += ahead_.back().size();
    }
    ahead_.emplace_back().add({cells, columns.size()});
  }
}

bool RunningQuery::keepTypes(std::span<const SavedDataFieldRecord* const> kept, bool mayChange) {
  bool differ = false;
  std::vector<const SavedDataFieldRecord*> known(kept.begin(), kept.end());
  std::vector<SavedField*> fields;
  for (SavedField& field : fields_) fields.push_back(&field);
  // Of several columns with one name, each has its own type.
  const auto keepWhere = [&](auto isSameName) {
    std::erase_if(known, [&](const SavedDataFieldRecord* one) {
      const auto same = std::ranges::find_if(
          fields, [&](const SavedField* field) { return isSameName(field->name, driverText(one->name)); });
      if (same == fields.end()) return false;
      differ |= keepType(**same, *one, mayChange);
      fields.erase(same);
      return true;
    });
  };
  keepWhere(std::equal_to<std::string>());
  keepWhere(equalNames);
  return differ;
}

const Cell* RunningQuery::next() {
  for (; !ahead_.empty(); ahead_.pop_front())
    if (const Cell* row = ahead_.front().next()) return row;
  const Cell* const cells = rows_ ? rows_->next() : nullptr;
  if (!cells) rows_.reset();
  return cells;
}

bool RunningQuery::isNextThereWithin(std::chrono::milliseconds time) {
  if (failure_ || !ahead_.empty() || !rows_) return true;
  rows_->workElsewhere();
  return rows_->isThereWithin(time);
}

bool RunningQuery::appendNext(SavedTable& table) {
  if (failure_) std::rethrow_exception(failure_);
  try {
    const Cell* const row = next();
    if (row) table.append(row);
    return row != nullptr;
  } catch (...) {
    failure_ = std::current_exception();
    throw;
  }
}

}  // namespace vr::info
