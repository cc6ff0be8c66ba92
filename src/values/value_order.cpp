/*
 * Compares two values through pointers to their bytes, choosing the comparison by the type and
 * condition of the ValueOrder. Descending order is settled by a swap and nulls by a test up front,
 * so the comparisons by type only see values that exist.
 */
#include "values/value_order.h"

#include "framework/base/date.h"

namespace vr {
namespace {

template <class T>
int plainOrder(const void* a, const void* b) {
  const T x = valueAs<T>(a), y = valueAs<T>(b);
  // For x = NaN and y = 5 both comparisons are false, which leaves 1 - 0 = 1; two NaN give 0.
  return x < y ? -1 : x > y ? 1 : (x != x) - (y != y);  // what is not a number comes last
}

// Under the conditions listed here the answer is -1 or 0, so it marks boundaries and cannot sort.
// With OnChangeToYes, No before Yes gives -1, and Yes before No gives 0.
int booleanOrder(const void* a, const void* b, uint16_t condition) {
  const bool first = valueAs<int16_t>(a), second = valueAs<int16_t>(b);
  switch (condition) {
    case OnChangeToYes: return -(!first && second);
    case OnChangeToNo: return -(first && !second);
    case OnEveryYes: return -first;
    case OnEveryNo: return -!first;
    case OnNextIsYes: return -second;
    case OnNextIsNo: return -!second;
    default: return plainOrder<int16_t>(a, b);
  }
}

}  // namespace

int ValueOrder::operator()(const void* a, const void* b) const {
  // Swapping before the null test puts nulls last in descending order.
  if (descending) std::swap(a, b);
  if (!a || !b) return (a != nullptr) - (b != nullptr);
  switch (type) {
    case FieldType::Int8s: return plainOrder<int8_t>(a, b);
    case FieldType::Int8u: return plainOrder<uint8_t>(a, b);
    case FieldType::Int16s: return plainOrder<int16_t>(a, b);
    case FieldType::Int16u: return plainOrder<uint16_t>(a, b);
    case FieldType::Int32s: return plainOrder<int32_t>(a, b);
    case FieldType::Int32u: return plainOrder<uint32_t>(a, b);
    case FieldType::Number:
    case FieldType::Currency: return plainOrder<double>(a, b);
    case FieldType::Boolean: return booleanOrder(a, b, condition);
    case FieldType::Date:
      return QMCompareDatesInPeriod(valueAs<int32_t>(a), valueAs<int32_t>(b), DatePeriod(condition));
    case FieldType::Time:
      return QMCompareTimesInPeriod(valueAs<int32_t>(a), valueAs<int32_t>(b), TimePeriod(condition));
    case FieldType::DateTime:
      return QMCompareDateTimesByCondition(valueAs<DateTime>(a), valueAs<DateTime>(b), condition);
    default: return IsStringOrMemoType(type) ? text(valueText(a), valueText(b)) : 0;
  }
}

}  // namespace vr
