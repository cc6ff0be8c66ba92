#include "framework/objects/collection.h"

#include <functional>

#include "framework/objects/automation_error.h"
#include "platform/base/error.h"
#include "platform/com/variant.h"

namespace vr {

// A call of the items that fails has its status, and may have told why: both are the walk's own answer.
static HRESULT walk(const std::function<HRESULT()>& step) {
  return automationCall<IEnumVARIANT>([&]() -> HRESULT {
    try {
      return step();
    } catch (const COleException& failure) {
      return failure.status;
    }
  });
}

HRESULT QMCollection::Next(uint32_t count, VARIANT* items, uint32_t* got) {
  if (got) *got = 0;
  if (!got && count > 1) return E_INVALIDARG;
  if (!items && count) return E_POINTER;
  for (uint32_t i = 0; i < count; ++i) VariantInit(&items[i]);
  return walk([&] {
    for (uint32_t i = 0; i < count; ++i) {
      if (cursor_ >= GetCount()) return S_FALSE;
      ComPtr<IDispatch> item = GetItem(++cursor_);
      if (!item) return E_UNEXPECTED;
      items[i].vt = VT_DISPATCH;
      items[i].pdispVal = item.detach();
      if (got) ++*got;
    }
    return S_OK;
  });
}

HRESULT QMCollection::Skip(uint32_t count) {
  return walk([&] {
    auto left = uint32_t(std::max(GetCount(), cursor_) - cursor_);  // items may have gone meanwhile
    cursor_ += int32_t(std::min(count, left));
    return count <= left ? S_OK : S_FALSE;
  });
}

HRESULT QMCollection::Reset() {
  InitEnumerator();
  return S_OK;
}

HRESULT QMCollection::Clone(IEnumVARIANT** out) {
  if (!out) return E_POINTER;
  *out = nullptr;
  return automationCall<IEnumVARIANT>([&] {
    *out = CreateClone().detach();
    return *out ? S_OK : E_OUTOFMEMORY;
  });
}

}  // namespace vr
