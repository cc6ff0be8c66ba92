/*
 * Converts the named groups of a specified order to and from a two-dimensional SAFEARRAY, with
 * names in its first row and conditions in its second. The last two functions offer this as a
 * property of group options and refuse any other sort direction. The setter works on a copy and
 * hands it over only when the whole array has been read.
 */
#include "automation/structure/specified_groups.h"

#include "platform/com/safe_array.h"

namespace vr {
namespace {

// Bounds that a client chose may lie anywhere.
struct Bounds {
  // The initial bounds count as 0 elements. The count has 64 bits because bounds from -2147483648
  // to 2147483647 span 4294967296.
  int32_t first = 0, last = -1;
  int64_t count() const { return int64_t(last) - first + 1; }
};

bool readBounds(const SAFEARRAY* array, uint32_t dimension, Bounds& bounds) {
  return succeeded(SafeArrayGetLBound(array, dimension, &bounds.first)) &&
         succeeded(SafeArrayGetUBound(array, dimension, &bounds.last));
}

// Nothing for what is no text.
std::optional<std::string> textAt(const SAFEARRAY* array, VarType type, int32_t row, int32_t column) {
  const int32_t place[] = {row, column};
  Variant element;
  // SafeArrayGetElement writes the array's own element type: a bare BSTR from one kind of array, a
  // whole VARIANT from the other.
  if (type == VT_BSTR) {
    element.vt = VT_BSTR;
    element.bstrVal = nullptr;
    if (failed(SafeArrayGetElement(array, place, &element.bstrVal))) return {};
  } else if (failed(SafeArrayGetElement(array, place, element.out()))) {
    return {};
  }
  // A blank cell counts as empty text, so a blank condition drops its group instead of refusing
  // the array.
  if (element.vt == VT_EMPTY) return "";
  return element.vt == VT_BSTR ? std::optional(textOf(element.bstrVal)) : std::nullopt;
}

}  // namespace

Variant arrayOfGroups(const RDValueRangeList* groups) {
  const uint32_t count = groups ? uint32_t(groups->ranges.size()) : 0;
  // Three groups give 2 rows by 3 columns, both counted from 0.
  const SAFEARRAYBOUND bounds[] = {{2, 0}, {count, 0}};
  Variant result;
  result.parray = SafeArrayCreate(VT_BSTR, 2, bounds);
  if (!result.parray) throw std::bad_alloc();
  result.vt = VT_ARRAY | VT_BSTR;
  for (int32_t i = 0; i < int32_t(count); ++i) {
    const RDValueRange& group = groups->ranges[size_t(i)];
    for (int32_t row = 0; row < 2; ++row) {
      const int32_t place[] = {row, i};
      refuse(SafeArrayPutElement(result.parray, place, Bstr(row ? group.condition : group.name).get()));
    }
  }
  return result;
}

Status takeGroups(const VARIANT& given, RDValueRangeList& groups) {
  Variant value;
  // VariantCopyInd follows a reference, so an array passed by reference is accepted too.
  if (failed(VariantCopyInd(&value, &given)) || !(value.vt & VT_ARRAY) || !value.parray) return E_INVALIDARG;
  const auto type = VarType(value.vt & VT_TYPEMASK);
  Bounds rows, columns;
  // Rows after the second are ignored, and the lower bounds need not be 0.
  if ((type != VT_BSTR && type != VT_VARIANT) || SafeArrayGetDim(value.parray) != 2 ||
      !readBounds(value.parray, 1, rows) || !readBounds(value.parray, 2, columns) || rows.count() < 2 ||
      columns.count() < 1)
    return E_INVALIDARG;
  std::vector<RDValueRange> ranges;
  // With 64 bits the loop ends even if the last column is the highest int32_t.
  for (int64_t i = columns.first; i <= columns.last; ++i) {
    auto name = textAt(value.parray, type, rows.first, int32_t(i));
    auto condition = textAt(value.parray, type, rows.first + 1, int32_t(i));
    if (!name || !condition) return E_INVALIDARG;
    if (!condition->empty()) ranges.push_back({std::move(*name), std::move(*condition)});
  }
  groups.ranges = std::move(ranges);
  return {};
}

Result<Variant> specifiedGroupsOf(const RDGroupOptions& options) {
  if (options.GetSortDirection() != vrSpecifiedOrder) return QMSetError(error::notSpecifiedOrder);
  return arrayOfGroups(options.GetSpecifiedGroups());
}

Status setSpecifiedGroups(RDGroupOptions& options, const VARIANT& array) {
  if (options.GetSortDirection() != vrSpecifiedOrder) return QMSetError(error::notSpecifiedOrder);
  RDValueRangeList groups;
  // takeGroups replaces only the ranges, so the rest of the present list is carried over.
  if (const RDValueRangeList* present = options.GetSpecifiedGroups()) groups = *present;
  if (auto s = takeGroups(array, groups)) return s;
  options.SetSpecifiedGroups(&groups);
  return {};
}

}  // namespace vr
