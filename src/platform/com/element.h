// A value of a VARIANT's type as it lies in memory: in an array, where a reference points, inside the
// VARIANT.
#pragma once
#include "platform/com/basics.h"

namespace vr {

uint32_t sizeOfElement(VarType);  // Answers 0 if there is no such type.
// Texts, objects and VARIANTs are copied with what they own. Both are aligned; `to` holds nothing yet.
HRESULT copyElement(VarType, void* to, const void* from);
void freeElement(VarType, void*);
constexpr bool ownsPointer(VarType type) {
  return type == VT_BSTR || type == VT_DISPATCH || type == VT_UNKNOWN;
}

}  // namespace vr
