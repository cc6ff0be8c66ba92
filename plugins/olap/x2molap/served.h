// How the component's objects become COM objects. Their interfaces are derived from IDispatch, but have no
// members to call by name, since all callers call the virtual functions.
#pragma once
#include <string>

#include "olap/component_api.h"
#include "platform/base/text.h"
#include "platform/com/bstr.h"
#include "platform/com/error_info.h"
#include "platform/com/object.h"
#include "plugins/database/common/cells/failure.h"

namespace vr::molap {

template <class I>
class Slots : public I {
 public:
  using Interface = I;
  HRESULT GetTypeInfoCount(uint32_t* count) override { return answer(0, count); }
  HRESULT GetTypeInfo(uint32_t, uint32_t, ITypeInfo**) override { return DISP_E_BADINDEX; }
  HRESULT GetIDsOfNames(const GUID&, const char16_t* const*, uint32_t, uint32_t, int32_t*) override {
    return DISP_E_UNKNOWNNAME;
  }
  HRESULT Invoke(int32_t, const GUID&, uint32_t, uint16_t, DISPPARAMS*, VARIANT*, EXCEPINFO*,
                 uint32_t*) override {
    return DISP_E_MEMBERNOTFOUND;
  }
};

template <class... I>
using Served = Parts<CCmdTarget, Slots<I>...>;

struct NoSuchMember : cells::Failure {
  using Failure::Failure;
};

// Runs the body of a method, which answers a status or throws. The reason of a failure becomes the thread's
// error information.
template <class Body>
HRESULT guarded(const GUID& iid, Body body) noexcept {
  try {
    return body();
  } catch (const cells::Failure& failure) {
    const HRESULT status = failure.code == DriverCode::UserCancelled     ? kOlapCancelled
                           : failure.code == DriverCode::MemoryFull      ? E_OUTOFMEMORY
                           : dynamic_cast<const NoSuchMember*>(&failure) ? kOlapNoSuchMember
                                                                         : E_FAIL;
    return raiseError(status, {.iid = iid, .description = failure.what()});
  } catch (const std::bad_alloc&) {
    return E_OUTOFMEMORY;
  } catch (const std::exception& exception) {
    return raiseError(E_FAIL, {.iid = iid, .description = exception.what()});
  }
}

inline std::string textOf(const char16_t* given) {
  return given ? fromUtf16(given) : std::string();
}

inline HRESULT giveText(std::string_view text, BSTR* out) {
  if (!out) return E_POINTER;
  *out = SysAllocString(text);
  return S_OK;
}

// Makes an object and hands it out.
template <class T, class I, class... Arguments>
HRESULT give(I** out, Arguments&&... arguments) {
  if (!out) return E_POINTER;
  *out = nullptr;
  T* made = new T(std::forward<Arguments>(arguments)...);
  made->AddRef();
  *out = made;
  return S_OK;
}

}  // namespace vr::molap
