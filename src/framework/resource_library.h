// Chooses the language of texts and dialogs. A resource library is a folder of resource scripts for one
// language; the system's names for them, such as "vrdsgnrt_res_ENU", stand for those folders.
#pragma once
#include <string_view>

#include "errors.h"
#include "platform/res/resource.h"

namespace vr {

// Tries the language (0: the host's), then the user's, each by its three letters and then by the first two.
// The version must be the expected one: error::libraryBindFailed.
ErrorCode LoadResourceDll(Resources& out, std::string_view baseName, uint32_t expectedVersion,
                          uint16_t language = 0);
ErrorCode TryLoadResourceDll(Resources& out, std::string_view baseName, uint32_t expectedVersion,
                             std::string_view languageLetters);

}  // namespace vr
