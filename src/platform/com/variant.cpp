/*
 * Empties, copies, dereferences and converts VARIANTs. A conversion takes its own dereferenced
 * copy of the source, then goes by way of an object's default property, a text or a Number, the
 * halfway form between numeric types. VariantCopy and VariantChangeType finish the new value
 * before they clear the target, so a failure leaves the target's old value in place. Who owns a
 * pointer matters throughout: once a value has moved on, VariantInit makes its former holder
 * forget it without freeing anything.
 */
#include "platform/com/variant.h"

#include <cfloat>
#include <cmath>

#include "platform/com/dispatch.h"
#include "platform/com/element.h"
#include "platform/com/exact.h"
#include "platform/com/safe_array.h"
#include "platform/com/variant_text.h"

namespace vr {

// The bytes of one value in an array or behind a reference. 0 marks a type that cannot stand
// there, such as VT_NULL or one with VT_ARRAY or VT_BYREF; isPlain and VariantCopyInd rely on it.
uint32_t sizeOfElement(VarType type) {
  switch (type) {
    case VT_I1:
    case VT_UI1: return 1;
    case VT_I2:
    case VT_UI2:
    case VT_BOOL: return 2;
    case VT_I4:
    case VT_UI4:
    case VT_INT:
    case VT_UINT:
    case VT_R4:
    case VT_ERROR: return 4;
    case VT_I8:
    case VT_UI8:
    case VT_R8:
    case VT_CY:
    case VT_DATE:
    case VT_BSTR:
    case VT_DISPATCH:
    case VT_UNKNOWN: return 8;
    case VT_DECIMAL:
    case VT_VARIANT: return 16;
  }
  return 0;
}

// Takes the target as raw memory: what lay there is overwritten and not freed. A text is copied by
// its stored length, as it may hold zero characters inside, and a null text or object stays null.
HRESULT copyElement(VarType type, void* to, const void* from) {
  if (type == VT_BSTR) {
    BSTR text = *static_cast<const BSTR*>(from);
    *static_cast<BSTR*>(to) = text ? SysAllocStringLen(text, SysStringLen(text)) : nullptr;
  } else if (type == VT_DISPATCH || type == VT_UNKNOWN) {
    IUnknown* object = *static_cast<IUnknown* const*>(from);
    if (object) object->AddRef();
    *static_cast<IUnknown**>(to) = object;
  } else if (type == VT_VARIANT) {
    VariantInit(static_cast<VARIANT*>(to));
    return VariantCopy(static_cast<VARIANT*>(to), static_cast<const VARIANT*>(from));
  } else {
    memcpy(to, from, sizeOfElement(type));
  }
  return S_OK;
}

void freeElement(VarType type, void* at) {
  if (type == VT_BSTR) {
    SysFreeString(*static_cast<BSTR*>(at));
  } else if (type == VT_DISPATCH || type == VT_UNKNOWN) {
    if (IUnknown* object = *static_cast<IUnknown**>(at)) object->Release();
  } else if (type == VT_VARIANT) {
    static_cast<void>(VariantClear(static_cast<VARIANT*>(at)));
  }
}

namespace {

// A DECIMAL fills the whole VARIANT and so lies over vt too, while other values begin at llVal.
// Whoever writes through this pointer must set vt afterwards.
void* valueIn(VARIANT& v, VarType type) {
  return type == VT_DECIMAL ? static_cast<void*>(&v) : &v.llVal;
}

bool isPlain(VarType type) {  // a type that a VARIANT holds itself
  return type <= VT_NULL || (type != VT_VARIANT && sizeOfElement(type));
}

}  // namespace

void VariantInit(VARIANT* v) {
  v->decVal = {};
}

HRESULT VariantClear(VARIANT* v) {
  VARIANT old = *v;
  VariantInit(v);  // first: releasing an object may run code that sees this VARIANT
  // Tested before VT_ARRAY, since a reference to an array carries both flags and the array belongs
  // to someone else.
  if (old.vt & VT_BYREF) return S_OK;
  if (old.vt & VT_ARRAY) {
    HRESULT h = SafeArrayDestroy(old.parray);
    // An array that could not be destroyed goes back, so that it still has its owner.
    if (failed(h)) *v = old;
    return h;
  }
  if (!isPlain(old.vt)) return DISP_E_BADVARTYPE;
  if (ownsPointer(old.vt)) freeElement(old.vt, &old.llVal);
  return S_OK;
}

HRESULT VariantCopy(VARIANT* to, const VARIANT* from) try {
  if (to == from) return S_OK;
  // Built up beside the target. The source may even lie inside something that the target owns, as
  // it is no longer read once the target is cleared.
  VARIANT copy = *from;
  if (from->vt & VT_BYREF) {
    // as it is
  } else if (from->vt & VT_ARRAY) {
    if (HRESULT h = SafeArrayCopy(from->parray, &copy.parray); failed(h)) return h;
  } else if (!isPlain(from->vt)) {
    return DISP_E_BADVARTYPE;
  } else if (ownsPointer(from->vt)) {
    static_cast<void>(copyElement(from->vt, &copy.llVal, &from->llVal));
  }
  HRESULT h = VariantClear(to);
  if (failed(h) && h != DISP_E_BADVARTYPE) {  // what has no valid type owns nothing, and is overwritten
    static_cast<void>(VariantClear(&copy));
    return h;
  }
  *to = copy;
  return S_OK;
} catch (const std::bad_alloc&) {
  return E_OUTOFMEMORY;
}

HRESULT VariantCopyInd(VARIANT* to, const VARIANT* from) {
  if (!(from->vt & VT_BYREF)) return VariantCopy(to, from);
  VarType type = from->vt & ~VT_BYREF;
  if (!from->byref) return E_INVALIDARG;
  if (type == VT_VARIANT) {
    const VARIANT* meant = from->pvarVal;
    if (meant->vt == (VT_BYREF | VT_VARIANT)) return E_INVALIDARG;  // one step; a circle would have no end
    return VariantCopyInd(to, meant);
  }
  // A borrowed view: it takes the bits of the place without a reference or a copy of its own, and
  // VariantCopy makes the real copy from it. Clearing it here would free what the place still
  // owns.
  VARIANT value;
  VariantInit(&value);
  if (type & VT_ARRAY)
    value.parray = *from->pparray;
  else if (!sizeOfElement(type))
    return DISP_E_BADVARTYPE;
  else
    memcpy(valueIn(value, type), from->byref, sizeOfElement(type));
  value.vt = type;
  return VariantCopy(to, &value);
}

// Converts first, so a value that does not fit leaves the place alone. A VT_R8 of 2.5 stored
// through VT_BYREF | VT_I2 becomes 2, and just two bytes are written. A place that is itself a
// VARIANT takes the value in the value's own type.
HRESULT VariantStoreInd(VARIANT* to, const VARIANT* value) {
  VarType type = to->vt & ~VT_BYREF;
  if (!(to->vt & VT_BYREF) || !to->byref) return E_INVALIDARG;
  if (type == VT_VARIANT) return VariantCopyInd(to->pvarVal, value);
  Variant converted;
  if (HRESULT h = VariantChangeType(&converted, value, 0, type); failed(h)) return h;
  VARIANT old;
  uint32_t size = type & VT_ARRAY ? sizeof(SAFEARRAY*) : sizeOfElement(type);
  VariantInit(&old);
  memcpy(valueIn(old, type), to->byref, size);
  old.vt = type;
  memcpy(to->byref, valueIn(converted, type), size);
  // The place owns the new value now, so converted must forget it. The old value is cleared last,
  // because releasing an object may run code that looks at this place.
  VariantInit(&converted);
  return VariantClear(&old);
}

namespace {

constexpr DATE kFirstDate = -657434, kAfterLastDate = 2958466;  // years 100 to 9999

// A least of 0 also marks the type as unsigned, which decides how its bits are read and written.
struct IntegerType {
  VarType type;
  int64_t least;
  uint64_t most;
};
constexpr IntegerType kIntegers[] = {
    {VT_I1, INT8_MIN, INT8_MAX},    {VT_UI1, 0, UINT8_MAX},        {VT_I2, INT16_MIN, INT16_MAX},
    {VT_UI2, 0, UINT16_MAX},        {VT_I4, INT32_MIN, INT32_MAX}, {VT_UI4, 0, UINT32_MAX},
    {VT_INT, INT32_MIN, INT32_MAX}, {VT_UINT, 0, UINT32_MAX},      {VT_I8, INT64_MIN, INT64_MAX},
    {VT_UI8, 0, UINT64_MAX},
};
const IntegerType* integerType(VarType type) {
  auto found =
      std::find_if(std::begin(kIntegers), std::end(kIntegers), [=](auto& t) { return t.type == type; });
  return found == std::end(kIntegers) ? nullptr : found;
}

// A number on its way from one type to another: exact where its type is.
struct Number {
  bool exact;
  Exact value;
  double real;
  int digits;  // that a real number's type can tell
};

std::optional<Number> readNumber(const VARIANT& v) {
  switch (v.vt) {
    case VT_EMPTY: return Number{true, {}};
    case VT_R4: return Number{false, {}, v.fltVal, 7};
    case VT_R8:
    case VT_DATE: return Number{false, {}, v.dblVal, 15};
    case VT_CY: return Number{true, Exact::of(v.cyVal)};
    case VT_DECIMAL: return Number{true, Exact::of(v.decVal)};
    case VT_BOOL: return Number{true, Exact::of(int64_t(v.boolVal))};
  }
  const IntegerType* type = integerType(v.vt);
  if (!type) return {};
  // Shifted up and back down, a number loses what lies above its own bytes, and keeps its sign.
  int unused = 64 - 8 * int(sizeOfElement(v.vt));
  // With the bytes FE FF a VT_I2 is shifted by 48 and comes back as -2, because the signed shift
  // repeats the top bit; a VT_UI2 comes back as 65534.
  uint64_t bits = v.ullVal << unused;
  return Number{true, type->least ? Exact::of(int64_t(bits) >> unused) : Exact::of(bits >> unused)};
}

HRESULT writeInteger(const Number& n, const IntegerType& type, VARIANT& to) {
  if (n.exact && type.least == 0) {
    auto v = n.value.unsignedInteger();
    if (!v || *v > type.most) return DISP_E_OVERFLOW;
    to.ullVal = *v;
  } else if (n.exact) {
    auto v = n.value.integer();
    if (!v || *v < type.least || *v > int64_t(type.most)) return DISP_E_OVERFLOW;
    to.llVal = *v;
  } else {
    // The range test is a negation so that NaN, for which both comparisons are false, counts as
    // overflow. For VT_UI1 the bound is (255 / 2 + 1) * 2 = 256: 255.4 becomes 255 and passes,
    // 255.5 becomes 256 and does not.
    double whole = std::nearbyint(n.real);  // half to even
    // The bound is most + 1, which is exact as a double and does not overflow.
    if (!(whole >= double(type.least) && whole < double(type.most / 2 + 1) * 2)) return DISP_E_OVERFLOW;
    if (type.least)
      to.llVal = int64_t(whole);
    else
      to.ullVal = uint64_t(whole);
  }
  return S_OK;
}

HRESULT writeNumber(const Number& n, VarType type, VARIANT& to) {
  double real = n.exact ? n.value.number() : n.real;
  switch (type) {
    case VT_BOOL: to.boolVal = real != 0 ? VARIANT_TRUE : VARIANT_FALSE; return S_OK;
    case VT_R4:
      // Infinity and NaN pass into a float as they are; a finite number beyond its range is an
      // overflow.
      if (std::isfinite(real) && std::abs(real) > FLT_MAX) return DISP_E_OVERFLOW;
      to.fltVal = float(real);
      return S_OK;
    case VT_R8: to.dblVal = real; return S_OK;
    case VT_DATE:
      // The fraction is the time also of a negative date: noon of the first day is -657434.5.
      if (!(real > kFirstDate - 1 && real < kAfterLastDate)) return DISP_E_OVERFLOW;
      to.date = real;
      return S_OK;
    // A CURRENCY counts ten-thousandths: 1.23456 gives 12345.6, then 12346, which is 1.2346. The
    // bound of 2^63 is tested before the cast, which is undefined beyond it; NaN fails the test
    // too.
    case VT_CY: {
      std::optional<CURRENCY> v;
      if (n.exact)
        v = n.value.currency();
      else if (double scaled = std::nearbyint(n.real * 10000); std::abs(scaled) < 9223372036854775808.0)
        v = CURRENCY{int64_t(scaled)};
      if (!v) return DISP_E_OVERFLOW;
      to.cyVal = *v;
      return S_OK;
    }
    case VT_DECIMAL: {
      auto exact = n.exact ? n.value : Exact::of(n.real, n.digits);
      auto v = exact ? exact->decimal() : std::nullopt;
      if (!v) return DISP_E_OVERFLOW;
      to.decVal = *v;
      return S_OK;
    }
  }
  const IntegerType* integer = integerType(type);
  return integer ? writeInteger(n, *integer, to) : DISP_E_TYPEMISMATCH;
}

std::optional<std::string> write(const VARIANT& v, uint32_t lcid) {
  if (v.vt == VT_EMPTY) return "";
  if (v.vt == VT_BOOL) return v.boolVal ? "True" : "False";
  if (v.vt == VT_DATE) return dateText(v.date, lcid);
  auto n = readNumber(v);
  if (!n) return {};
  return localNumber(n->exact ? n->value.text() : realText(n->real, n->digits), lcid);
}

// What is not written as a date or a truth value may still be a number: "36526" has too many
// digits for DateReader and becomes day 36526, and "2" becomes True.
HRESULT read(const std::string& text, VarType type, uint32_t lcid, VARIANT& to) {
  if (type == VT_DATE) {
    if (auto date = dateFromText(text, lcid)) {
      to.date = *date;
      return S_OK;
    }
  }
  if (type == VT_BOOL) {
    std::string lower = toLower(text);
    if (lower == "true" || lower == "false") {
      to.boolVal = lower == "true" ? VARIANT_TRUE : VARIANT_FALSE;
      return S_OK;
    }
  }
  auto plain = plainNumber(text, lcid);
  if (!plain) return DISP_E_TYPEMISMATCH;
  if (type == VT_R4 || type == VT_R8 || type == VT_DATE || type == VT_BOOL) {
    auto real = realFromText(*plain);
    return real ? writeNumber({false, {}, *real, 15}, type, to) : DISP_E_OVERFLOW;
  }
  // The other types do not pass through a double, which would turn 9007199254740993 into
  // 9007199254740992.
  auto exact = Exact::read(*plain);
  return exact ? writeNumber({true, *exact}, type, to) : DISP_E_OVERFLOW;
}

HRESULT convert(const VARIANT& from, uint16_t flags, VarType type, uint32_t lcid, Variant& to) {
  bool isObject = from.vt == VT_DISPATCH || from.vt == VT_UNKNOWN;
  if (type == VT_DISPATCH || type == VT_UNKNOWN) {
    if (!isObject) return DISP_E_TYPEMISMATCH;
    void* found = nullptr;
    const GUID& iid = type == VT_DISPATCH ? IDispatch::iid : IUnknown::iid;
    // A null object skips the query and stays null under the new type. Otherwise QueryInterface
    // has already counted the reference that the result takes over, so no AddRef follows.
    if (from.punkVal && failed(from.punkVal->QueryInterface(iid, &found))) return DISP_E_TYPEMISMATCH;
    to.byref = found;
    to.vt = type;
    return S_OK;
  }
  if (isObject) {  // its default property counts
    ComPtr<IDispatch> object;
    if (from.punkVal) static_cast<void>(from.punkVal->QueryInterface(IDispatch::iid, object.outVoid()));
    Variant value;
    // A default property that is again an object is refused, so the conversion cannot wander on
    // from object to object.
    if (!object || flags & VARIANT_NOVALUEPROP ||
        failed(callMember(object.get(), DISPID_VALUE, DISPATCH_PROPERTYGET, {}, &value)) ||
        value.vt == VT_DISPATCH || value.vt == VT_UNKNOWN)
      return DISP_E_TYPEMISMATCH;
    return VariantChangeType(&to, &value, flags, type, lcid);
  }
  HRESULT result = S_OK;
  if (type == VT_BSTR) {
    auto text = write(from, lcid);
    if (!text) return DISP_E_TYPEMISMATCH;
    to.bstrVal = SysAllocString(*text);
  } else if (from.vt == VT_BSTR) {
    result = read(textOf(from.bstrVal), type, lcid, to);
  } else if (from.vt == VT_BOOL && integerType(type)) {
    // By way of writeInteger the -1 of True would overflow an unsigned type. Written directly, it
    // reads as 255 in a VT_UI1 and as -1 in a VT_I4.
    to.llVal = from.boolVal ? -1 : 0;  // all bits, also of an unsigned number
  } else {
    auto n = readNumber(from);
    result = n ? writeNumber(*n, type, to) : DISP_E_TYPEMISMATCH;
  }
  // Set last: after a failed number conversion no type claims the half-made value, and writing a
  // DECIMAL has just covered vt.
  if (succeeded(result)) to.vt = type;
  return result;
}

}  // namespace

HRESULT VariantChangeType(VARIANT* to, const VARIANT* from, uint16_t flags, VarType type, uint32_t lcid) try {
  // As value is a separate copy, source and target may be the same VARIANT, as in
  // Variant::changeType.
  Variant value, converted;
  if (HRESULT h = VariantCopyInd(&value, from); failed(h)) return h;
  if (value.vt != type) {
    if (!isPlain(type)) return type & (VT_ARRAY | VT_BYREF) ? DISP_E_TYPEMISMATCH : DISP_E_BADVARTYPE;
    if (type <= VT_NULL || value.vt & VT_ARRAY) return DISP_E_TYPEMISMATCH;
    if (HRESULT h = convert(value, flags, type, lcid, converted); failed(h)) return h;
    value = std::move(converted);
  }
  if (HRESULT h = VariantClear(to); failed(h) && h != DISP_E_BADVARTYPE) return h;
  *to = value;
  // The target has taken over the pointers, which the destructor of value would otherwise free.
  VariantInit(&value);
  return S_OK;
} catch (const std::bad_alloc&) {
  return E_OUTOFMEMORY;
}

std::string Variant::text() const {
  Variant result;
  if (failed(VariantChangeType(&result, this, 0, VT_BSTR))) return {};
  return textOf(result.bstrVal);
}

}  // namespace vr
