// What generated headers need of COM. Includes only <cstdint>, because every interface header pays for it.
#pragma once
#include <cstdint>

namespace vr {

// A COM status. A type of its own, so that an ErrorCode cannot leave an automation method unconverted.
enum class [[nodiscard]] HRESULT : int32_t;
constexpr HRESULT hresult(uint32_t v) {
  return HRESULT(int32_t(v));
}
constexpr bool failed(HRESULT h) {
  return int32_t(h) < 0;
}
constexpr bool succeeded(HRESULT h) {
  return int32_t(h) >= 0;
}
inline constexpr HRESULT S_OK = hresult(0), S_FALSE = hresult(1), E_UNEXPECTED = hresult(0x8000FFFF),
                         E_NOTIMPL = hresult(0x80004001), E_NOINTERFACE = hresult(0x80004002),
                         E_POINTER = hresult(0x80004003), E_ABORT = hresult(0x80004004),
                         E_FAIL = hresult(0x80004005), E_ACCESSDENIED = hresult(0x80070005),
                         E_OUTOFMEMORY = hresult(0x8007000E), E_INVALIDARG = hresult(0x80070057);

struct GUID {
  uint32_t a;
  uint16_t b, c;
  uint8_t d[8];
  constexpr GUID() : a(0), b(0), c(0), d{} {}
  constexpr GUID(uint32_t a, uint16_t b, uint16_t c, const uint8_t (&e)[8]) : a(a), b(b), c(c), d{} {
    for (int i = 0; i < 8; ++i) d[i] = e[i];
  }
  constexpr GUID(const char (&text)[37]) : a(0), b(0), c(0), d{} {  // "0BAC5E22-44C9-11D1-ABEC-00A0C9274B91"
    a = uint32_t(hex(text, 0, 8));
    b = uint16_t(hex(text, 9, 4));
    c = uint16_t(hex(text, 14, 4));
    // A dash stands behind the second of these bytes.
    for (int i = 0; i < 8; ++i) d[i] = uint8_t(hex(text, i < 2 ? 19 + 2 * i : 20 + 2 * i, 2));
  }
  constexpr bool operator==(const GUID&) const = default;

 private:
  static constexpr uint64_t hex(const char* s, int at, int digits) {
    uint64_t v = 0;
    for (int i = at; i < at + digits; ++i) v = v * 16 + (s[i] <= '9' ? s[i] - '0' : (s[i] | 32) - 'a' + 10);
    return v;
  }
};
template <class I>
inline constexpr GUID iidOf = I::iid;

struct IUnknown {  // no virtual destructor: the slots are the interface's
  static constexpr GUID iid{"00000000-0000-0000-C000-000000000046"};
  virtual HRESULT QueryInterface(const GUID&, void**) = 0;
  virtual uint32_t AddRef() = 0;
  virtual uint32_t Release() = 0;

 protected:
  ~IUnknown() = default;
};
struct IDispatch;

using BSTR = char16_t*;  // length in front, null is the empty text; see Bstr
using VARIANT_BOOL = int16_t;
inline constexpr VARIANT_BOOL VARIANT_TRUE = -1, VARIANT_FALSE = 0;
using DATE = double;  // days since 1899-12-30
struct CURRENCY {
  int64_t value;  // ten-thousandths
  constexpr bool operator==(const CURRENCY&) const = default;
};
struct DECIMAL {  // value / 10^scale; the first two bytes belong to a VARIANT's type
  uint16_t reserved;
  uint8_t scale, sign;  // sign: 0x80 negative
  uint32_t high;
  uint64_t low;
};
struct SAFEARRAY;  // see safe_array.h

using VarType = uint16_t;
// clang-format off
enum : VarType {
  VT_EMPTY = 0, VT_NULL = 1, VT_I2 = 2, VT_I4 = 3, VT_R4 = 4, VT_R8 = 5, VT_CY = 6, VT_DATE = 7, VT_BSTR = 8,
  VT_DISPATCH = 9, VT_ERROR = 10, VT_BOOL = 11, VT_VARIANT = 12, VT_UNKNOWN = 13, VT_DECIMAL = 14, VT_I1 = 16,
  VT_UI1 = 17, VT_UI2 = 18, VT_UI4 = 19, VT_I8 = 20, VT_UI8 = 21, VT_INT = 22, VT_UINT = 23, VT_VOID = 24,
  VT_HRESULT = 25, VT_PTR = 26, VT_USERDEFINED = 29, VT_LPSTR = 30, VT_LPWSTR = 31, VT_FILETIME = 64, VT_BLOB = 65,
  VT_CF = 71, VT_CLSID = 72, VT_ARRAY = 0x2000, VT_BYREF = 0x4000, VT_TYPEMASK = 0xFFF
};

struct VARIANT {  // plain, as it crosses interfaces; code holds a Variant (variant.h)
  union {
    struct {
      VarType vt;
      uint16_t reserved1, reserved2, reserved3;
      union {
        int8_t cVal; uint8_t bVal; int16_t iVal; uint16_t uiVal; int32_t lVal; uint32_t ulVal; int64_t llVal;
        uint64_t ullVal; float fltVal; double dblVal; VARIANT_BOOL boolVal; int32_t scode; CURRENCY cyVal;
        DATE date; BSTR bstrVal; IUnknown* punkVal; IDispatch* pdispVal; SAFEARRAY* parray; void* byref;
        VARIANT* pvarVal; int16_t* piVal; int32_t* plVal; double* pdblVal; float* pfltVal; VARIANT_BOOL* pboolVal;
        CURRENCY* pcyVal; DATE* pdate; BSTR* pbstrVal; IUnknown** ppunkVal; IDispatch** ppdispVal;
        SAFEARRAY** pparray;
      };
    };
    DECIMAL decVal;
  };
};
// clang-format on

struct DISPPARAMS {  // arguments last to first; the named ones lead, with their ids
  VARIANT* rgvarg;
  int32_t* rgdispidNamedArgs;
  uint32_t cArgs, cNamedArgs;
};
struct EXCEPINFO {
  uint16_t code;
  BSTR source, description, helpFile;  // the receiver frees them
  uint32_t helpContext;
  HRESULT scode;
};
enum : uint16_t {
  DISPATCH_METHOD = 1,
  DISPATCH_PROPERTYGET = 2,
  DISPATCH_PROPERTYPUT = 4,
  DISPATCH_PROPERTYPUTREF = 8
};
inline constexpr int32_t DISPID_VALUE = 0, DISPID_UNKNOWN = -1, DISPID_PROPERTYPUT = -3, DISPID_NEWENUM = -4;
inline constexpr HRESULT DISP_E_UNKNOWNINTERFACE = hresult(0x80020001),
                         DISP_E_MEMBERNOTFOUND = hresult(0x80020003),
                         DISP_E_PARAMNOTFOUND = hresult(0x80020004),
                         DISP_E_TYPEMISMATCH = hresult(0x80020005), DISP_E_UNKNOWNNAME = hresult(0x80020006),
                         DISP_E_NONAMEDARGS = hresult(0x80020007), DISP_E_BADVARTYPE = hresult(0x80020008),
                         DISP_E_EXCEPTION = hresult(0x80020009), DISP_E_OVERFLOW = hresult(0x8002000A),
                         DISP_E_BADINDEX = hresult(0x8002000B), DISP_E_ARRAYISLOCKED = hresult(0x8002000D),
                         DISP_E_BADPARAMCOUNT = hresult(0x8002000E),
                         DISP_E_PARAMNOTOPTIONAL = hresult(0x8002000F),
                         DISP_E_DIVBYZERO = hresult(0x80020012);

struct ITypeInfo;
struct IDispatch : IUnknown {
  static constexpr GUID iid{"00020400-0000-0000-C000-000000000046"};
  virtual HRESULT GetTypeInfoCount(uint32_t* count) = 0;
  virtual HRESULT GetTypeInfo(uint32_t index, uint32_t lcid, ITypeInfo** info) = 0;
  virtual HRESULT GetIDsOfNames(const GUID& reserved, const char16_t* const* names, uint32_t count,
                                uint32_t lcid, int32_t* ids) = 0;
  virtual HRESULT Invoke(int32_t id, const GUID& reserved, uint32_t lcid, uint16_t flags, DISPPARAMS* args,
                         VARIANT* result, EXCEPINFO* exception, uint32_t* badArgument) = 0;

 protected:
  ~IDispatch() = default;
};

}  // namespace vr
