#pragma once
#include <string>
#include <string_view>

namespace vr {

// The link as it may stand in a document: http, https and mailto. Empty for all others.
std::string_view safeLink(std::string_view link);
// The same without quotes, braces, backslashes, and all that is not plain ASCII: these are percent-encoded.
std::string encodedLink(std::string_view link);

}  // namespace vr
