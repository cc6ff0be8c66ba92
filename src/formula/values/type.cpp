/*
 * Keeps one row per FLValueType in a constant table whose order is that of the enum, so the number
 * of a type is the index of its row. FLTypeRowOf reads a row by type, and the inline helpers of
 * the header use it to go from a type to its element, range or array. FLTypeOfField searches the
 * same table the other way, from the type of a field to a scalar. A new type needs its row at the
 * place of its enumerator: the static_assert compares only the counts, so two swapped rows would
 * still compile.
 */
#include "formula/values/type.h"

#include "platform/base/enum_size.h"

namespace vr {
namespace {

using enum FLValueType;
using F = FieldType;
namespace e = error;
// Fills the field column of the rows that are not scalars. Many rows share it, so it identifies
// none of them, and a search by field type must keep to the scalars.
constexpr F kNoField = F::Unknown;

// clang-format off
constexpr FLTypeRow kTypes[] = {
  // element      range               array               its element
  // as a field   length, stored      required                   library codes
  {None,         None,               None,               None,
   kNoField,     0,   0,             e::badParseTree,           0, 0},
  {Number,       NumberRange,        NumberArray,        None,
   F::Number,    8,   8,             e::numberRequired,         1, 2},
  {Currency,     CurrencyRange,      CurrencyArray,      None,
   F::Currency,  8,   8,             e::currencyRequired,       2, 5},
  {Boolean,      None,               BooleanArray,       None,
   F::Boolean,   2,   2,             e::booleanRequired,        5, 4},
  {Date,         DateRange,          DateArray,          None,
   F::Date,      4,   4,             e::dateRequired,           6, 3},
  {Time,         TimeRange,          TimeArray,          None,
   F::Time,      4,   4,             e::timeRequired,           23, 15},
  {DateTime,     DateTimeRange,      DateTimeArray,      None,
   F::DateTime,  8,   8,             e::dateTimeRequired,       24, 16},
  {String,       StringRange,        StringArray,        None,
   F::String,    255, 256,           e::stringRequired,         7, 1},
  {NoValue,      None,               None,               None,
   kNoField,     0,   0,             e::badParseTree,           0, 0},

  {Number,       NumberRange,        NumberRangeArray,   None,
   kNoField,     0,   17,            e::numberRangeRequired,    8, 7},
  {Currency,     CurrencyRange,      CurrencyRangeArray, None,
   kNoField,     0,   17,            e::currencyRangeRequired,  9, 8},
  {Date,         DateRange,          DateRangeArray,     None,
   kNoField,     0,   9,             e::dateRangeRequired,      13, 6},
  {Time,         TimeRange,          TimeRangeArray,     None,
   kNoField,     0,   9,             e::timeRangeRequired,      25, 17},
  {DateTime,     DateTimeRange,      DateTimeRangeArray, None,
   kNoField,     0,   17,            e::dateTimeRangeRequired,  26, 18},
  {String,       StringRange,        StringRangeArray,   None,
   kNoField,     0,   513,           e::stringRangeRequired,    14, 9},

  {Number,       NumberRangeArray,   NumberArray,        Number,
   kNoField,     0,   8,             e::numberArrayRequired,    15, 11},
  {Currency,     CurrencyRangeArray, CurrencyArray,      Currency,
   kNoField,     0,   8,             e::currencyArrayRequired,  16, 14},
  {Boolean,      None,               BooleanArray,       Boolean,
   kNoField,     0,   2,             e::booleanArrayRequired,   19, 13},
  {Date,         DateRangeArray,     DateArray,          Date,
   kNoField,     0,   4,             e::dateArrayRequired,      20, 12},
  {Time,         TimeRangeArray,     TimeArray,          Time,
   kNoField,     0,   4,             e::timeArrayRequired,      27, 19},
  {DateTime,     DateTimeRangeArray, DateTimeArray,      DateTime,
   kNoField,     0,   8,             e::dateTimeArrayRequired,  28, 20},
  {String,       StringRangeArray,   StringArray,        String,
   kNoField,     0,   4,             e::stringArrayRequired,    21, 10},

  {Number,       NumberRangeArray,   NumberRangeArray,   NumberRange,
   kNoField,     0,   17,            e::numberArrayRequired,    29, 21},
  {Currency,     CurrencyRangeArray, CurrencyRangeArray, CurrencyRange,
   kNoField,     0,   17,            e::currencyArrayRequired,  30, 22},
  {Date,         DateRangeArray,     DateRangeArray,     DateRange,
   kNoField,     0,   9,             e::dateArrayRequired,      32, 23},
  {Time,         TimeRangeArray,     TimeRangeArray,     TimeRange,
   kNoField,     0,   9,             e::timeArrayRequired,      33, 24},
  {DateTime,     DateTimeRangeArray, DateTimeRangeArray, DateTimeRange,
   kNoField,     0,   17,            e::dateTimeArrayRequired,  34, 25},
  {String,       StringRangeArray,   StringRangeArray,   StringRange,
   kNoField,     0,   9,             e::stringArrayRequired,    35, 26},

  {Untyped,      None,               UntypedArray,       None,
   kNoField,     0,   0,             e::scalarRequired,         0, 0},
  {UntypedArray, None,               UntypedArray,       None,
   kNoField,     0,   0,             e::scalarRequired,         0, 0},
};
// clang-format on
static_assert(std::size(kTypes) == enumSize<FLValueType>() && std::size(kTypes) == kFLValueTypes);

}  // namespace

// The reference points into the constant table and stays good for the whole run. In the rows of
// ranges the stored size is that of two bounds and one byte of flags: 2 * 8 + 1 = 17 for
// NumberRange, 2 * 4 + 1 = 9 for DateRange, 2 * 256 + 1 = 513 for StringRange.
const FLTypeRow& FLTypeRowOf(FLValueType type) {
  // The unsigned comparison guards both ends at once: -1 becomes 4294967295, which like 30 is not
  // below 30, and both get row 0.
  return kTypes[uint32_t(type) < uint32_t(kFLValueTypes) ? uint32_t(type) : 0];
}

// Tries the integer types first, then the field column of the scalars.
FLValueType FLTypeOfField(FieldType type) {
  // Formulas have a single number type, and its row names only F::Number. Without this line an
  // integer field would match no row by its own type.
  if (IsIntegerType(type)) return Number;
  // Relies on the scalars standing side by side in the enum, from Number = 1 to String = 7. A Date
  // field passes rows 1 to 3 and matches row 4, which is also the number of FLValueType::Date.
  for (int scalar = int(Number); scalar <= int(String); ++scalar)
    if (kTypes[scalar].fieldType == type) return FLValueType(scalar);
  // Callers have to expect this answer. None is not a scalar for FLIsScalar, and its row has the
  // sizes 0.
  return None;
}

}  // namespace vr
