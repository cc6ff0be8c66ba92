/*
 * Collects the different values of a field for dialogs to offer. ReadFieldValues picks the source:
 * one empty text for a memo, the members or attributes of a cube, or parameters followed by the
 * column's values. For a column, examples stored in a dictionary are tried first; only if they
 * yield nothing does the user log on and are records read. Both ways feed a DistinctValues, which
 * drops repeats and sorts, and ask a ReadingLimit after each value whether to stop. Stopping early
 * is no failure.
 */
#include "designer/common/field_values.h"

#include <algorithm>
#include <chrono>
#include <deque>
#include <unordered_set>

#include "database/access/table_driver.h"
#include "database/definition/database_definition.h"
#include "database/definition/subset_read.h"
#include "database/documents/document_fields.h"
#include "designer/common/log_on.h"
#include "framework/base/text.h"
#include "framework/options/options_store.h"
#include "olap/outline/outline_reader.h"
#include "platform/base/block.h"
#include "platform/system/locale.h"
#include "platform/window/user_break.h"
#include "report/definition/report_definition.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/parameter_field.h"
#include "report/saved/record_order.h"
#include "values/typed_text.h"

namespace vr {

// ---- Different values

struct DistinctValues::Found {
  std::deque<ValueBytes> values;               // as they were added; they stay where they are
  std::unordered_set<std::string_view> known;  // their bytes
};

DistinctValues::DistinctValues(FieldType type, StringCompare text)
    : found_(std::make_unique<Found>()), type_(type), text_(text) {}
DistinctValues::~DistinctValues() = default;

static std::string_view bytesOf(const ValueBytes& value) {
  return {static_cast<const char*>(value.data()), value.size()};
}

void DistinctValues::Add(const ValueBytes& value) {
  // Only equal bytes count as a repeat here. "Oslo" and "OSLO" both get in, even if the report
  // ignores case; that is left to the comparison in TakeSorted.
  if (found_->known.contains(bytesOf(value))) return;
  // The set holds views into the stored values, not copies. They stay valid because a deque does
  // not move its elements when one is added at its end, as a vector may.
  found_->known.insert(bytesOf(found_->values.emplace_back(value)));
}

// Each value is compared many times, so what it is compared by is made once.
std::vector<ValueBytes> DistinctValues::TakeSorted() {
  struct Keyed {
    std::string text;  // of a text; it sorts by its bytes
    uint64_t number;   // of all others; where it is equal, the values may differ yet
    ValueBytes* value;
  };
  const ValueOrder order = ValueOrder::Exact(type_, text_);
  const bool areTexts = IsStringOrMemoType(type_);
  // If the report ignores case, so do the sort keys: "Oslo" and "OSLO" get equal ones and compare
  // as 0.
  const uint32_t flags = text_ == QMStrCmpI ? uint32_t(NORM_IGNORECASE) : 0;
  SortField by;
  by.place.type = type_;
  by.condition = order.condition;
  auto compare = [&](const Keyed& a, const Keyed& b) {
    if (areTexts) return a.text.compare(b.text);
    // Different numbers settle the order without a look at the values themselves; the full order
    // is asked only where the numbers are equal.
    if (a.number != b.number) return a.number < b.number ? -1 : 1;
    return order(a.value->data(), b.value->data());
  };

  std::vector<Keyed> keyed;
  keyed.reserve(found_->values.size());
  for (ValueBytes& value : found_->values) {
    Keyed& one = keyed.emplace_back(Keyed{{}, 0, &value});
    if (areTexts)
      one.text = sortKey(LOCALE_USER_DEFAULT, flags, valueText(value.data()));
    else
      one.number = by.key(value.data());
  }
  // A stable sort leaves equal texts in the order they were added, so an "Oslo" added before
  // "OSLO" stays ahead of it.
  std::ranges::stable_sort(keyed, [&](const Keyed& a, const Keyed& b) { return compare(a, b) < 0; });

  std::vector<ValueBytes> sorted;
  sorted.reserve(keyed.size());
  for (size_t i = 0; i < keyed.size(); ++i)
    if (!i || compare(keyed[i - 1], keyed[i]) != 0) sorted.push_back(std::move(*keyed[i].value));
  // The store is emptied together with the views into it, so the object can be filled again, as
  // addDatabaseValues does.
  Clear();
  return sorted;
}

void DistinctValues::Clear() {
  *found_ = {};
}

namespace {

// ---- When to stop

class ReadingLimit {
 public:
  // Compares the time on each call, but looks for Escape at most twice a second. With a limit of
  // 2000, a call 2.1 seconds after the start answers true; with 0, only Escape can end the
  // reading.
  bool Reached() {
    const Clock::time_point now = Clock::now();
    if (limit_ > 0 && now - begun_ >= std::chrono::milliseconds(limit_)) return true;
    if (now - looked_ < kBetweenLooks) return false;
    looked_ = now;
    return escapeWasPressed();
  }

 private:
  using Clock = std::chrono::steady_clock;
  static constexpr std::chrono::milliseconds kBetweenLooks{500};

  const int32_t limit_ = GetDatabaseOptions().BrowseTimeout;  // milliseconds; 0: none
  const Clock::time_point begun_ = Clock::now();
  // Must be declared after begun_, since members are initialised in that order. The first look for
  // Escape so comes half a second after the start.
  Clock::time_point looked_ = begun_;
};

// ---- What is no value of the database

bool takesValuesOf(const RDPromptingVarFieldDefinition& parameter, const RDFieldDefinition& field) {
  const FieldType type = parameter.GetValueType();
  // A number parameter fits any numeric field, and a date parameter fits a date-time field. The
  // reverse does not hold: a date-time parameter is not offered for a date field.
  return type == field.GetValueType() || (type == FieldType::Number && field.IsNumeric()) ||
         (type == FieldType::Date && field.GetValueType() == FieldType::DateTime);
}

void addParameters(const RDFieldDefinition& field, bool severalValues, BrowsedValues& values) {
  const RDFieldManager* fields = field.GetFieldManager();
  for (size_t i = 0; fields && i < fields->GetParameterFieldCount(); ++i) {
    const RDPromptingVarFieldDefinition& parameter = *fields->GetParameterField(i);
    const bool isSingle = !parameter.AllowsMultipleValues() && !parameter.AllowsRangeValues();
    if (takesValuesOf(parameter, field) && (isSingle || severalValues))
      values.push_back({.text = parameter.GetFormulaReference(), .isParameter = true});
  }
}

ErrorCode addUserAttributes(const RDDatabaseFieldDefinition& dimension, BrowsedValues& values) {
  DBOpenedDatabase& database = dimension.GetDatabaseDefinition()->GetOpenedDatabase();
  OlapColumn column;
  if (auto e = FindOlapColumn(database, dimension.GetFieldHandle(), column)) return e;
  std::shared_ptr<DBSession> session;
  if (auto e = DBReadyTableSession(database.Connection(), *column.table, session)) return e;
  // With a driver that is not for OLAP the cast gives null, and the request ends as notSupported.
  auto* driver = dynamic_cast<OlapDriver*>(session->driver.get());
  if (!driver) return QMSetError(error::notSupported);
  OlapDriver::Names names;
  if (auto e = driver->SQLFetchDimUserAttributes(session->connection, column.dimension->name, names))
    return e;
  for (std::string& name : names) values.push_back({.text = std::move(name)});
  return 0;
}

// ---- Values of the database

// Values that a dictionary keeps as examples. Answers whether there was time for all.
bool addStoredValues(const RDDatabaseFieldDefinition& field, DistinctValues& found) {
  ReadingLimit limit;
  const DBOpenedDatabase& database = field.GetDatabaseDefinition()->GetOpenedDatabase();
  for (const ValueBytes& text : DBDefGetQueryFieldValues(database, field.GetFieldHandle())) {
    // The examples are kept as texts, so each is parsed by the field's type. Those that cannot be
    // parsed, or that come out null, are left out.
    bool understood = true;
    const ValueBytes value =
        FLValue::ParseText(field.GetValueType(), field.GetLength(), valueText(text.data()), &understood);
    if (understood && !value.IsNull()) found.Add(value);
    if (limit.Reached()) return false;
  }
  return true;
}

ErrorCode readRecords(const RDDatabaseFieldDefinition& field, const DBReportOptions& options,
                      ReadingLimit& limit, DistinctValues& found, bool& hasAll) {
  // Zero or less means no limit on the count, which is then passed on as UINT32_MAX.
  const int32_t most = GetDatabaseOptions().MaxNBrowseValues;
  return DBBrowseValues(
      field.GetDatabaseDefinition()->GetOpenedDatabase(), field.GetFieldHandle(),
      most > 0 ? uint32_t(most) : UINT32_MAX,
      [&](const ValueBytes& value) {
        // Nulls are not offered as values, but the limit is checked after them too, so a column
        // full of nulls can still be stopped.
        if (!value.IsNull()) found.Add(value);
        return !limit.Reached();
      },
      hasAll, &options);
}

// Some drivers cannot leave out equal records of every column, so a second attempt asks for all.
ErrorCode readColumn(const RDDatabaseFieldDefinition& field, DistinctValues& found, bool& hasAll) {
  // One limit serves both attempts. If BrowseTimeout is 10000 and the first attempt fails after 4
  // seconds, the second has 6 left.
  ReadingLimit limit;
  // The caller tells the user of failures, and only of those that remain. The report keeps its own options,
  // since a program may save it while the server works.
  DBReportOptions options = field.GetDatabaseDefinition()->options();
  options.morePrintEngineErrorMessages = false;
  const ErrorCode failure = readRecords(field, options, limit, found, hasAll);
  // Without browseDistinct in the first attempt, a second would only repeat the same request, so
  // its failure is final.
  if (!failure || failure == error::userCancelled || !options.browseDistinct) return failure;
  found.Clear();
  options.browseDistinct = false;
  return readRecords(field, options, limit, found, hasAll);
}

ErrorCode addDatabaseValues(const RDDatabaseFieldDefinition& field, FLLiteralStyle style,
                            BrowsedValues& values, bool& hasAll) {
  DistinctValues found(field.GetValueType(), field.GetReportDefinition()->GetStringCompare());
  hasAll = addStoredValues(field, found);
  std::vector<ValueBytes> sorted = found.TakeSorted();
  // Even a few stored examples take the place of a read; the database is asked only if there are
  // none. TakeSorted has emptied `found`, so it can collect again.
  if (sorted.empty()) {
    DBOpenedDatabase& database = field.GetDatabaseDefinition()->GetOpenedDatabase();
    const auto column = database.fields.Resolve(field.GetFieldHandle());
    // A column that cannot be resolved gives a null table, and then LogOnToRead is not restricted
    // to one table.
    if (auto e = LogOnToRead(database, column ? column->table : nullptr)) return e;
    if (auto e = readColumn(field, found, hasAll)) return e;
    sorted = found.TakeSorted();
  }
  values.reserve(values.size() + sorted.size());
  // The text has to be written before the value is moved away. The braces ensure it, as their
  // parts are evaluated from left to right.
  for (ValueBytes& value : sorted)
    values.push_back(
        {FLValue::WriteFormulaLiteral(field.GetValueType(), value.data(), style), std::move(value)});
  return 0;
}

}  // namespace

bool CanBrowseField(const RDFieldDefinition& field) {
  return !field.IsBinary() &&
         (field.IsDatabaseField() || field.IsFormulaField() || field.IsSQLExpressionField());
}

ErrorCode ReadFieldValues(RDFieldDefinition& field, const BrowseRequest& request, BrowsedValues& values,
                          bool* hasAll) {
  values.clear();
  // Set before the early returns, so memos, cubes and fields without a database all answer true.
  if (hasAll) *hasAll = true;
  if (field.IsMemo()) {
    // This row has an empty text and a null value, so BrowseFieldData answers false even if the
    // user picks it.
    values.push_back({});
    return 0;
  }
  const FieldReference held(nullptr, &field, CountedAs::Hold);  // gives a column its handle
  auto* column = dynamic_cast<RDDatabaseFieldDefinition*>(&field);
  if (field.IsOlapField()) {
    if (request.userAttributes) return addUserAttributes(*column, values);
    for (const OlapMember& member : static_cast<RDOLAPDatabaseFieldDefinition&>(field).GetMembers())
      values.push_back({.text = member.name});
    return 0;
  }
  // Parameters are added before the test for a column, so a formula gets notSupported and still
  // has them in the list. If the read further down fails, they are cleared too.
  if (request.parameters) addParameters(field, request.severalValues, values);
  if (!column || !column->GetDatabaseDefinition()) return QMSetError(error::notSupported);
  bool sawLast = true;
  const ErrorCode failure = addDatabaseValues(*column, request.style, values, sawLast);
  if (failure) values.clear();
  if (hasAll) *hasAll = sawLast;
  return failure;
}

}  // namespace vr
