/*
 * Tests and reads the VARIANT arguments of COM calls and builds VARIANTs for answers. Both sides
 * rest on holds(), which accepts a value itself or a non-null reference to it; valueOf() copies it
 * out, or answers 0 for another type. Dates go through calendar fields, and arrays are copied item
 * by item, with failures told as an HRESULT.
 */
#include "framework/base/variant.h"

#include <cstring>

#include "platform/com/safe_array.h"
#include "platform/system/time.h"

namespace vr {
namespace {

constexpr VarType kVariantReference = VT_VARIANT | VT_BYREF;

bool holds(const VARIANT& v, VarType type) {
  return v.vt == type || (v.vt == (type | VT_BYREF) && v.byref);
}

bool holdsAny(const VARIANT& v, bool allowMissing, std::initializer_list<VarType> types) {
  // COM marks an optional argument that was left out with VT_ERROR; the error code is not looked
  // at.
  if (v.vt == VT_EMPTY || v.vt == VT_ERROR) return allowMissing;
  return std::any_of(types.begin(), types.end(), [&](VarType type) { return holds(v, type); });
}

// Scripts hand a variable over as a reference to its VARIANT.
bool isVariable(const VARIANT& v) {
  // Only the array functions look through such a reference; for the other tests a variable that
  // holds a number is no number.
  return v.vt == kVariantReference && v.pvarVal;
}

template <class T>
T valueOf(const VARIANT& v, VarType type) {  // 0 when it holds another type
  T value{};
  // The plain values begin at the same place of the union, so one copy serves them all; T must
  // have the size that `type` has.
  if (holds(v, type)) std::memcpy(&value, v.vt & VT_BYREF ? v.byref : &v.llVal, sizeof value);
  return value;
}

}  // namespace

bool IsVariantInteger(const VARIANT& v, bool allowMissing) {
  return holdsAny(v, allowMissing, {VT_I2, VT_I4});
}
bool IsVariantNumber(const VARIANT& v, bool allowMissing) {
  return holdsAny(v, allowMissing, {VT_R8, VT_I2, VT_I4});
}
bool IsVariantDate(const VARIANT& v, bool allowMissing) {
  return holdsAny(v, allowMissing, {VT_DATE});
}
bool IsVariantString(const VARIANT& v, bool allowMissing) {
  return holdsAny(v, allowMissing, {VT_BSTR});
}
bool IsVariantBool(const VARIANT& v, bool allowMissing) {
  return holdsAny(v, allowMissing, {VT_BOOL});
}
bool IsVariantDispatch(const VARIANT& v, bool allowMissing) {
  return holdsAny(v, allowMissing, {VT_DISPATCH});
}
bool IsVariantUnknown(const VARIANT& v, bool allowMissing) {
  return holdsAny(v, allowMissing, {VT_UNKNOWN});
}
bool IsVariantArray(const VARIANT& v, bool allowMissing) {
  // A variable passes without a look at what it holds; VariantToSafeArray and VariantToWordArray
  // find that out.
  return isVariable(v) ||
         holdsAny(v, allowMissing, {VT_ARRAY | VT_VARIANT, VT_ARRAY | VT_I2, VT_ARRAY | VT_I4});
}
bool IsVariantObjectArray(const VARIANT& v, bool allowMissing) {
  return isVariable(v) || holdsAny(v, allowMissing, {VT_ARRAY | VT_VARIANT, VT_ARRAY | VT_DISPATCH});
}

int32_t VariantToLong(const VARIANT& v) {
  return holds(v, VT_I2) ? valueOf<int16_t>(v, VT_I2) : valueOf<int32_t>(v, VT_I4);
}
int16_t VariantToShort(const VARIANT& v) {
  // 70000 becomes 4464.
  return int16_t(VariantToLong(v));
}
double VariantToDouble(const VARIANT& v) {
  return holds(v, VT_R8) ? valueOf<double>(v, VT_R8) : VariantToLong(v);
}
std::string VariantToString(const VARIANT& v) {
  return textOf(valueOf<BSTR>(v, VT_BSTR));
}
bool VariantToBool(const VARIANT& v) {
  return valueOf<VARIANT_BOOL>(v, VT_BOOL) != VARIANT_FALSE;
}
IDispatch* VariantToDispatch(const VARIANT& v) {
  return valueOf<IDispatch*>(v, VT_DISPATCH);
}
IUnknown* VariantToUnknown(const VARIANT& v) {
  return valueOf<IUnknown*>(v, VT_UNKNOWN);
}

// ---- Dates. They go by year, month and day, since the two calendars differ before 1582.

DateTime VariantToDateTime(const VARIANT& v) {
  auto t = systemTime(valueOf<DATE>(v, VT_DATE));
  if (!t) return {0, 0};
  // DATE 0 is 30 December 1899, so a bare time falls on that day: 0.5 gives day 0 and the seconds
  // of noon.
  bool timeOnly = t->wYear == 1899 && t->wMonth == 12 && t->wDay == 30;
  const DateTime moment = dateTimeOf(*t);
  return {timeOnly ? 0 : moment.day, moment.seconds};
}

Variant DateToVariant(int32_t day) {
  return DateTimeToVariant(day, kNoTime);
}

Variant TimeToVariant(int32_t seconds) {
  return seconds == kNoTime ? Variant() : Variant::date(seconds * (1.0 / kSecondsPerDay));
}

Variant DateTimeToVariant(int32_t day, int32_t seconds) {
  if (day == kNoDate || day == 0) return TimeToVariant(seconds);
  CalendarDate date = QMDayNumberToDate(day);
  TimeOfDay time = seconds == kNoTime ? TimeOfDay() : QMSecondsToTime(seconds);
  // A DATE begins with the year 100. The years up to 99 are taken for those of the 20th century.
  auto value = dateOf({.wYear = uint16_t(date.year <= 99 ? 1900 + date.year : date.year),
                       .wMonth = date.month,
                       .wDay = date.day,
                       .wHour = time.hour,
                       .wMinute = time.minute,
                       .wSecond = time.second});
  return value ? Variant::date(*value) : Variant();
}

// ---- Arrays

namespace {

const SAFEARRAY* arrayIn(const VARIANT& v) {  // null: there is none
  // Taking the reference bit off gives valueOf the bare array type, for which it accepts both
  // forms.
  return v.vt & VT_ARRAY ? valueOf<SAFEARRAY*>(v, v.vt & ~VT_BYREF) : nullptr;
}

template <class T>
HRESULT readIntegers(const SAFEARRAY* array, QMArray<T>& out) try {
  VarType type = VT_EMPTY;
  int32_t lowest = 0, highest = 0;
  if (!array || SafeArrayGetDim(array) != 1 || failed(SafeArrayGetVartype(array, &type)) ||
      failed(SafeArrayGetLBound(array, 1, &lowest)) || failed(SafeArrayGetUBound(array, 1, &highest)))
    return E_INVALIDARG;
  if (type != VT_I2 && type != VT_I4 && type != VT_VARIANT) return DISP_E_TYPEMISMATCH;
  // The counter has 64 bits, since an array may end at the highest int32_t, where a 32-bit one
  // would overflow. An empty array has its upper bound one below the lower, so the loop does not
  // run.
  for (int64_t i = lowest; i <= highest; ++i) {
    auto index = int32_t(i);
    Variant item;
    // An array of VARIANTs hands out whole VARIANTs; one of integers hands out 2 or 4 bare bytes,
    // which go into the union and get their type below.
    void* place = type == VT_VARIANT ? static_cast<void*>(item.out()) : &item.llVal;
    if (HRESULT h = SafeArrayGetElement(array, &index, place); failed(h)) return h;
    if (type != VT_VARIANT) item.vt = type;
    if (!IsVariantInteger(item)) return DISP_E_TYPEMISMATCH;
    out.Add(T(VariantToLong(item)));
  }
  return S_OK;
} catch (const std::bad_alloc&) {
  return E_OUTOFMEMORY;
}

}  // namespace

HRESULT VariantToSafeArray(const VARIANT& v, QMArray<int32_t>& out) {
  out.RemoveAll();
  const SAFEARRAY* array = arrayIn(isVariable(v) ? *v.pvarVal : v);
  // By reference, having no array means an empty list; a plain argument without one reaches
  // readIntegers as null and gives E_INVALIDARG.
  return !array && v.vt & VT_BYREF ? S_OK : readIntegers(array, out);
}

HRESULT VariantToWordArray(const VARIANT& v, QMWordArray& out) {
  out.RemoveAll();
  if (!isVariable(v)) return readIntegers(arrayIn(v), out);
  // Here only an empty variable passes without an array; one that holds a single number gives
  // E_INVALIDARG.
  return v.pvarVal->vt == VT_EMPTY ? S_OK : readIntegers(arrayIn(*v.pvarVal), out);
}

HRESULT MakeSafeArray(const QMArray<int32_t>& items, VARIANT* out) try {
  if (!out) return E_POINTER;
  // Whatever `out` held is overwritten, not released, so callers hand over a VARIANT that owns
  // nothing.
  VariantInit(out);
  if (items.IsEmpty()) return S_OK;
  SAFEARRAYBOUND bound{uint32_t(items.GetSize()), 0};
  Variant array;
  // The array is filled in a local Variant and swapped in when complete, so `out` stays empty on
  // failure.
  array.parray = SafeArrayCreate(VT_I4, 1, &bound);
  if (!array.parray) return E_OUTOFMEMORY;
  array.vt = VT_ARRAY | VT_I4;
  for (int32_t i = 0; i < items.GetSize(); ++i)
    if (HRESULT h = SafeArrayPutElement(array.parray, &i, &items[i]); failed(h)) return h;
  std::swap<VARIANT>(*out, array);
  return S_OK;
} catch (const std::bad_alloc&) {
  return E_OUTOFMEMORY;
}

}  // namespace vr
