#pragma once
#include <string_view>

namespace vr {

// The link as it may stand in a document: http, https and mailto. Empty for all others.
std::string_view safeLink(std::string_view link);

}  // namespace vr
