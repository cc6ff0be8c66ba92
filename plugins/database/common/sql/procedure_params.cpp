/*
 * Offers a stored procedure's parameters to the engine as a list of records, and turns the list
 * that comes back with values into arguments for SQL. dataTypeOf sets the type of each record
 * offered, and argumentsFor compares against it again where the match has to be exact. A value is
 * read by the type in its own record, becomes a cell and then a text. What does not fit ends in a
 * Failure, so a partial list of arguments never gets out.
 */
#include "plugins/database/common/sql/procedure_params.h"

#include <algorithm>

#include "database/drivers/description_api.h"
#include "framework/base/date.h"
#include "plugins/database/common/cells/failure.h"

namespace vr::sql {
namespace {

// The most digits of a big integer. It is a Decimal without a fraction here, because the engine takes the
// values of a BigInt for texts.
constexpr uint32_t kDigitsOfInt64 = 19;

// Int64 alone gives Decimal, so the comparison in argumentsFor can tell a big integer from a
// numeric. Decimal and Money share Numeric and pass for each other there.
SQLDataType dataTypeOf(ColumnKind kind) {
  switch (kind) {
    case ColumnKind::Int16: return SQLDataType::SmallInt;
    case ColumnKind::Int32: return SQLDataType::Integer;
    case ColumnKind::Int64: return SQLDataType::Decimal;
    case ColumnKind::Decimal:
    case ColumnKind::Money: return SQLDataType::Numeric;
    case ColumnKind::Real: return SQLDataType::Double;
    case ColumnKind::Boolean: return SQLDataType::Bit;
    case ColumnKind::Date: return SQLDataType::Date;
    case ColumnKind::Time: return SQLDataType::Time;
    case ColumnKind::Timestamp: return SQLDataType::Timestamp;
    default: return SQLDataType::LongVarChar;
  }
}

template <class T>
T fixedValue(const SQLParamValue& value) {
  // A shorter value would be read past its end. A longer one is accepted.
  if (value.length < sizeof(T)) throw Failure(DriverCode::Failed, textId::sqlBadText);
  return valueAs<T>(value.value);
}

int32_t dayOfParam(const SQLDate& date) {
  const int32_t day = QMDateToDayNumber(date.year, date.month, date.day);
  if (day == kNoDate) throw Failure(DriverCode::Failed, textId::sqlBadText);
  return day;
}

int64_t microsOfParam(const SQLTime& time) {
  const int32_t seconds = QMTimeToSeconds(time.hour, time.minute, time.second);
  if (seconds == kNoTime) throw Failure(DriverCode::Failed, textId::sqlBadText);
  // 01:00:01 is 3601 seconds and gives 3,601,000,000.
  return seconds * kMicrosPerSecond;
}

// The type is the one that the report has stored.
Cell cellOfParam(SQLDataType type, const SQLParamValue& value) {
  switch (type) {
    case SQLDataType::Bit: return Cell::boolean(fixedValue<uint8_t>(value));
    case SQLDataType::TinyInt: return Cell::decimal(fixedValue<int8_t>(value));
    case SQLDataType::SmallInt: return Cell::decimal(fixedValue<int16_t>(value));
    case SQLDataType::Integer: return Cell::decimal(fixedValue<int32_t>(value));
    case SQLDataType::Real: return Cell::fromReal(fixedValue<float>(value));
    case SQLDataType::Float:
    case SQLDataType::Double: return Cell::fromReal(fixedValue<double>(value));
    case SQLDataType::Date: return Cell::date(dayOfParam(fixedValue<SQLDate>(value)));
    case SQLDataType::Time: return Cell::time(microsOfParam(fixedValue<SQLTime>(value)));
    case SQLDataType::Timestamp: {
      // A damaged report may have stored more milliseconds than a second has.
      const auto [date, time, milliseconds] = fixedValue<SQLTimestamp>(value);
      // 1,250 milliseconds count as 250, which adds 250,000 microseconds; the seconds do not grow.
      return Cell::timestamp(dayOfParam(date), microsOfParam(time) + milliseconds % 1000 * 1000);
    }
    // Decimal and Numeric land here too, as their values are read as characters. The text ends at
    // its first zero byte, or at the stored length when there is none, so it need not be
    // terminated.
    default: {
      const auto* text = static_cast<const char*>(value.value);
      return Cell::text({text, strnlen(text, value.length)});
    }
  }
}

}  // namespace

// The records point to the names in parameters_. That is the block's own constant copy, so the
// pointers hold for as long as the block does, whatever becomes of the procedure.
ParamListBlock::ParamListBlock(const Table& procedure) : parameters_(procedure.parameters) {
  for (const Parameter& parameter : parameters_)
    records_.push_back({.nullAllowed = 1,
                        .type = dataTypeOf(parameter.kind),
                        .name = parameter.name.c_str(),
                        .columnSize = parameter.kind == ColumnKind::Int64 ? kDigitsOfInt64 : 0});
  // Taken after the last push_back, since each one may move the records.
  records = records_.data();
  count = uint16_t(records_.size());
}

std::vector<Argument> argumentsFor(const Table& procedure, const SQLParamListB* list) {
  // Without a list, a procedure that has parameters fails at the first of them, and one without
  // any gets no arguments.
  const auto given = list ? driverArray(list->records, list->count) : std::span<const SQLParamRecordB>();
  // A report that knows it by a name that others share must have the very same parameters.
  const bool mustBeSame = procedure.isOldestNamesake && procedure.name == procedure.function;
  if (mustBeSame && given.size() != procedure.parameters.size())
    throw Failure(DriverCode::Failed, textId::sqlBadRequest, {procedure.name});
  std::vector<Argument> arguments;
  for (const Parameter& parameter : procedure.parameters) {
    // The order of the given records does not matter. Surplus ones are ignored, unless mustBeSame
    // has compared the counts above.
    const auto record = std::ranges::find(given, parameter.name,
                                          [](const SQLParamRecordB& one) { return valueText(one.name); });
    // A value with an end is a range.
    if (record == given.end() || record->valueCount > 1 || (record->valueCount && record->values->end) ||
        (mustBeSame && record->type != dataTypeOf(parameter.kind)))
      throw Failure(DriverCode::Failed, textId::sqlBadRequest, {procedure.name});
    CellTextRoom room;
    // A record without a value, or with a null pointer for it, becomes a null argument and is no
    // error.
    if (record->valueCount && record->values->value)
      arguments.emplace_back(textOf(cellOfParam(record->type, *record->values), room));
    else
      arguments.emplace_back();
  }
  return arguments;
}

}  // namespace vr::sql
