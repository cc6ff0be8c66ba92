#include "designer/database/environment/host_object.h"

#include "designer/database/environment/host_project.h"
#include "platform/base/text.h"
#include "platform/com/object.h"
#include "platform/system/names.h"

namespace vr {
namespace {

// An object that answers its properties by their names, and "Item" with a number from 1.
class HostObject final : public Parts<CCmdTarget, IDispatch> {
 public:
  HostObject(HostObjectProperties properties, std::vector<ComPtr<IDispatch>> items)
      : properties_(std::move(properties)), items_(std::move(items)) {}

  HRESULT GetTypeInfoCount(uint32_t* count) override { return answer(0, count); }
  HRESULT GetTypeInfo(uint32_t, uint32_t, ITypeInfo**) override { return DISP_E_BADINDEX; }

  HRESULT GetIDsOfNames(const GUID&, const char16_t* const* names, uint32_t count, uint32_t,
                        int32_t* ids) override {
    if (count != 1 || !names || !ids) return E_INVALIDARG;
    const std::string name = fromUtf16(names[0]);
    *ids = equalNames(name, "Item") ? kItem : DISPID_UNKNOWN;
    for (const auto& property : properties_)
      if (equalNames(name, property.first)) *ids = int32_t(&property - properties_.data()) + 1;
    return *ids == DISPID_UNKNOWN ? DISP_E_UNKNOWNNAME : S_OK;
  }

  HRESULT Invoke(int32_t id, const GUID&, uint32_t, uint16_t flags, DISPPARAMS* given, VARIANT* result,
                 EXCEPINFO*, uint32_t*) override {
    if (!(flags & (DISPATCH_METHOD | DISPATCH_PROPERTYGET))) return DISP_E_MEMBERNOTFOUND;
    Variant value;
    if (id == kItem) {
      if (!given || given->cArgs != 1) return DISP_E_BADPARAMCOUNT;
      const int32_t number = given->rgvarg[0].vt == VT_I4 ? given->rgvarg[0].lVal : 0;
      if (number < 1 || size_t(number) > items_.size()) return DISP_E_BADINDEX;
      value = items_[size_t(number) - 1].get();
    } else {
      if (id < 1 || size_t(id) > properties_.size()) return DISP_E_MEMBERNOTFOUND;
      value = properties_[size_t(id) - 1].second;
    }
    return result ? VariantCopy(result, &value) : S_OK;
  }

 private:
  enum : int32_t { kItem = 0 };  // Properties are numbered from 1.

  // Whoever holds a data environment may ask whether it is one.
  void* findPart(const GUID& iid) override {
    return Parts::findPart(iid == kDataEnvironmentInterface ? IDispatch::iid : iid);
  }

  const HostObjectProperties properties_;
  const std::vector<ComPtr<IDispatch>> items_;
};

}  // namespace

ComPtr<IDispatch> MakeHostObject(HostObjectProperties properties) {
  return ComPtr<IDispatch>(new HostObject(std::move(properties), {}));
}

ComPtr<IDispatch> MakeHostCollection(std::vector<ComPtr<IDispatch>> items) {
  const auto count = int32_t(items.size());
  return ComPtr<IDispatch>(new HostObject({{"Count", count}}, std::move(items)));
}

}  // namespace vr
