// Values of any type, as they cross interfaces: copies, conversions, and a class that owns its value.
#pragma once
#include <string>
#include <string_view>
#include <type_traits>

#include "platform/com/bstr.h"
#include "platform/com/com_ptr.h"

namespace vr {

void VariantInit(VARIANT*);
HRESULT VariantClear(VARIANT*);
HRESULT VariantCopy(VARIANT* to, const VARIANT* from);     // a deep copy; references stay references
HRESULT VariantCopyInd(VARIANT* to, const VARIANT* from);  // follows references
// Texts are read and written by the user's regional settings unless lcid names others.
// An object counts as its default property, unless flags forbid it.
HRESULT VariantChangeType(VARIANT* to, const VARIANT* from, uint16_t flags, VarType type, uint32_t lcid = 0);
inline constexpr uint16_t VARIANT_NOVALUEPROP = 1;
// Puts the value where the reference points, in the type of that place.
HRESULT VariantStoreInd(VARIANT* reference, const VARIANT* value);

// A VARIANT that frees what it holds.
class Variant : public VARIANT {
 public:
  Variant() { VariantInit(this); }
  Variant(const VARIANT& o) : Variant() { static_cast<void>(VariantCopy(this, &o)); }
  Variant(const Variant& o) : Variant(static_cast<const VARIANT&>(o)) {}
  Variant(Variant&& o) noexcept : VARIANT(o) { VariantInit(&o); }
  Variant(int32_t v) : Variant() {
    vt = VT_I4;
    lVal = v;
  }
  Variant(int16_t v) : Variant() {
    vt = VT_I2;
    iVal = v;
  }
  Variant(double v) : Variant() {
    vt = VT_R8;
    dblVal = v;
  }
  template <class T>
  requires std::is_same_v<T, bool>  // no pointer becomes one
  Variant(T v) : Variant() {
    vt = VT_BOOL;
    boolVal = v ? VARIANT_TRUE : VARIANT_FALSE;
  }
  Variant(CURRENCY v) : Variant() {
    vt = VT_CY;
    cyVal = v;
  }
  Variant(std::string_view v) : Variant() {
    vt = VT_BSTR;
    bstrVal = SysAllocString(v);
  }
  Variant(const std::string& v) : Variant(std::string_view(v)) {}
  Variant(const char* v) : Variant(std::string_view(v)) {}
  Variant(IDispatch* v) : Variant() {
    vt = VT_DISPATCH;
    pdispVal = v;
    if (v) v->AddRef();
  }
  Variant(IUnknown* v) : Variant() {
    vt = VT_UNKNOWN;
    punkVal = v;
    if (v) v->AddRef();
  }
  static Variant date(DATE v) {
    Variant r;
    r.vt = VT_DATE;
    r.date_() = v;
    return r;
  }
  static Variant null() {
    Variant r;
    r.vt = VT_NULL;
    return r;
  }
  static Variant missing() {
    Variant r;
    r.vt = VT_ERROR;
    r.scode = int32_t(DISP_E_PARAMNOTFOUND);
    return r;
  }
  Variant& operator=(Variant o) noexcept {
    std::swap(static_cast<VARIANT&>(*this), static_cast<VARIANT&>(o));
    return *this;
  }
  ~Variant() { static_cast<void>(VariantClear(this)); }
  VARIANT* out() {
    static_cast<void>(VariantClear(this));
    return this;
  }
  HRESULT changeType(VarType type, uint32_t lcid = 0) { return VariantChangeType(this, this, 0, type, lcid); }
  std::string text() const;  // the value as text; empty when it has none

 private:
  DATE& date_() { return VARIANT::date; }  // the function `date` hides the field
};

}  // namespace vr
