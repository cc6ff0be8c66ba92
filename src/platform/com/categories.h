// Under which heading a property browser shows each property of an object.
#pragma once
#include "platform/com/basics.h"

namespace vr {

// Every property browser knows these headings and names them itself. Those that an object adds have positive
// numbers, and GetCategoryName answers their names.
enum PropertyCategory : int32_t {
  PROPCAT_Misc = -2,
  PROPCAT_Font = -3,
  PROPCAT_Position = -4,
  PROPCAT_Appearance = -5,
  PROPCAT_Behavior = -6,
  PROPCAT_Text = -9,
};

struct ICategorizeProperties : IUnknown {
  static constexpr GUID iid{"4D07FC10-F931-11CE-B001-00AA006884E5"};
  virtual HRESULT MapPropertyToCategory(int32_t dispatchId, int32_t* category) = 0;
  virtual HRESULT GetCategoryName(int32_t category, uint32_t locale, BSTR* name) = 0;
};

}  // namespace vr
