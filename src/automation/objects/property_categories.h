// Property browsers show the properties of report objects under headings.
#pragma once
#include "platform/com/categories.h"
#include "platform/com/object.h"

namespace vr {

// A PropertyCategory, or the number of a heading of ours.
int32_t categoryOfProperty(int32_t dispatchId);
HRESULT nameOfCategory(int32_t category, BSTR*);  // Null for the standard ones.

template <class Base>
class Categorized : public Parts<Base, ICategorizeProperties> {
 public:
  using Parts<Base, ICategorizeProperties>::Parts;
  HRESULT MapPropertyToCategory(int32_t dispatchId, int32_t* category) override {
    if (!category) return E_POINTER;
    *category = categoryOfProperty(dispatchId);
    return S_OK;
  }
  HRESULT GetCategoryName(int32_t category, uint32_t, BSTR* name) override {
    return name ? nameOfCategory(category, name) : E_POINTER;
  }
};

}  // namespace vr
