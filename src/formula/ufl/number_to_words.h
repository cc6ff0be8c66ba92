// The library that spells amounts for ToWords.
#pragma once
#include <optional>
#include <string>

#include "errors.h"

namespace vr {

// Answers error::userFunctionLibraryNotFound without its file, error::userFunctionEntryMissing without its
// function.
ErrorCode LoadNumberToWordsLibrary();
// The library must be loaded.
std::optional<std::string> FLTranslateNumberToWords(double amount, int32_t decimals);

}  // namespace vr
