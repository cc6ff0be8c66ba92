// Chooses the language of texts and dialogs. A resource library is a folder of resource scripts for one
// language, beside this library's own file:
//
//   vrdsgnrt_res_  DEU    res/de-DE
//   vrdsgnrt_res_  DE     res/de
//   vrdsgnrt_res_  EN     res/en, or else res itself, whose scripts are English
//   other_res_     DE     res-other/de
//
// Each library says in its `version` statement what it was made for.
#pragma once
#include <string_view>

#include "errors.h"
#include "platform/res/resource.h"

namespace vr {

// Tries the language (0: the host's), then the user's, each by its three letters and then by the first two.
// The last one tried tells the failure: error::libraryLoadFailed when there is none that can be read,
// error::libraryBindFailed when it is of another version, or when the user's language is unknown. `out`
// changes only with success.
ErrorCode LoadResourceDll(Resources& out, std::string_view baseName, uint32_t expectedVersion,
                          uint16_t language = 0);
ErrorCode TryLoadResourceDll(Resources& out, std::string_view baseName, uint32_t expectedVersion,
                             std::string_view languageLetters);

// Whether there are texts in the host's or the user's language besides the English ones. It reads none of
// them.
bool HasTranslation(std::string_view baseName);

}  // namespace vr
