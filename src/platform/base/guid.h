// GUIDs as text, new ones, and their hash.
#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "platform/com/basics.h"

namespace vr {

std::string guidText(const GUID&);                        // "{0BAC5E22-44C9-11D1-ABEC-00A0C9274B91}"
std::optional<GUID> guidFromText(std::string_view text);  // with or without braces, any letter case
GUID newGuid();                                           // random
struct GuidHash {
  size_t operator()(const GUID& g) const;
};

}  // namespace vr
