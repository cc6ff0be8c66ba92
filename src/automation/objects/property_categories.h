// Property browsers show the properties of report objects and of sections under headings.
#pragma once
#include "platform/com/categories.h"
#include "platform/com/object.h"

namespace vr {

enum class PropertiesOf : uint8_t { ReportObject, Section };

// The category under which a property is listed: a PropertyCategory, or the number of a heading of ours,
// which only report objects have.
int32_t categoryOfProperty(PropertiesOf, int32_t dispatchId);
HRESULT nameOfCategory(PropertiesOf, int32_t category, BSTR*);  // Null for the standard ones.

template <class Base, PropertiesOf kWhose = PropertiesOf::ReportObject>
class Categorized : public Parts<Base, ICategorizeProperties> {
 public:
  using Parts<Base, ICategorizeProperties>::Parts;
  HRESULT MapPropertyToCategory(int32_t dispatchId, int32_t* category) override {
    if (!category) return E_POINTER;
    *category = categoryOfProperty(kWhose, dispatchId);
    return S_OK;
  }
  HRESULT GetCategoryName(int32_t category, uint32_t, BSTR* name) override {
    return name ? nameOfCategory(kWhose, category, name) : E_POINTER;
  }
};

}  // namespace vr
