/*
 * Gives access to a dictionary that an outside COM component describes, as a tree of
 * DictHostObject. openMetadata creates the component, names the library to it, opens the
 * dictionary and wraps the component's own object interface as the root. From there each object
 * fetches its properties and children from the component when asked. A failed call answers
 * nothing, which callers can tell from an empty value or an empty list.
 */
#include "database/dictionary/metadata.h"

#include "database/dictionary/metadata_api.h"
#include "framework/base/error.h"
#include "platform/com/bstr.h"
#include "platform/com/class_factory.h"
#include "platform/com/safe_array.h"
#include "platform/com/variant.h"

namespace vr {
namespace {

// What the component is told at each opening: the library through which it reads, and its request.
constexpr char kLibrary[] = "qzxodbc.dll", kOpenRequest[] = "MetaDataOpen.xml";

// Both bounds are inclusive, so an array without elements has last = first - 1 and gives an empty
// list. A null array has 0 dimensions and gives nothing.
std::optional<std::vector<std::string>> textsOf(const SAFEARRAY* array) {
  int32_t first = 0, last = -1;
  if (SafeArrayGetDim(array) != 1 || SafeArrayGetLBound(array, 1, &first) != S_OK ||
      SafeArrayGetUBound(array, 1, &last) != S_OK)
    return {};
  std::vector<std::string> texts;
  for (int32_t i = first; i <= last; ++i) {
    Bstr text;
    if (SafeArrayGetElement(array, &i, text.out()) != S_OK) return {};
    texts.push_back(text.text());
  }
  return texts;
}

class DescribedObject final : public DictHostObject {
 public:
  explicit DescribedObject(ComPtr<IDictionaryObject> object) : object_(std::move(object)) {}

  std::optional<Value> GetProperty(std::string_view name) const override {
    Variant value;
    if (failed(object_->GetProperty(Bstr(name).get(), &value))) return {};
    // The object lacks this property: an empty value, not a failure.
    if (value.vt == VT_EMPTY || value.vt == VT_NULL) return std::monostate();
    if (value.vt == VT_BSTR) return textOf(value.bstrVal);
    if (value.vt == (VT_ARRAY | VT_BSTR)) {
      if (auto texts = textsOf(value.parray)) return std::move(*texts);
      return {};
    }
    // Numbers of other types are brought to 32 bits; what does not convert counts as a failure.
    if (value.changeType(VT_I4) != S_OK) return {};
    return value.lVal;
  }

  std::optional<Items> GetItems(std::string_view collection) const override {
    const Bstr name(collection);
    int32_t count = 0;
    if (failed(object_->GetCount(name.get(), &count))) return {};
    Items items;
    for (int32_t i = 0; i < count; ++i) {
      ComPtr<IDictionaryObject> item;
      // One item that cannot be had fails the whole list, so a caller never takes a shortened list
      // for a complete one.
      if (failed(object_->GetItem(name.get(), i, item.out())) || !item) return {};
      items.push_back(std::make_shared<DescribedObject>(std::move(item)));
    }
    return items;
  }

 private:
  const ComPtr<IDictionaryObject> object_;
};

}  // namespace

ErrorCode openMetadata(const std::string& connectText, const std::string& path,
                       std::shared_ptr<const DictHostObject>& dictionary) {
  ComPtr<IDictionaryMetadata> component;
  int16_t opened = 0;
  if (failed(createInstance(kMetadataClass, component)) ||
      failed(component->SetLibrary(Bstr(kLibrary).get())) ||
      failed(component->Open(Bstr(kOpenRequest).get(), Variant(connectText), Variant(path), /*mode=*/1,
                             &opened)) ||
      !opened)
    return QMSetError(error::databaseFileNotFound);
  // This reference keeps the component alive after `component` goes out of scope.
  ComPtr<IDictionaryObject> object = component.as<IDictionaryObject>();
  if (!object) return QMSetError(error::databaseFileNotFound);
  dictionary = std::make_shared<DescribedObject>(std::move(object));
  return 0;
}

}  // namespace vr
