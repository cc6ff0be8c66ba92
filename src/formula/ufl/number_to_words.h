// The library that spells amounts for ToWords.
#pragma once
#include <optional>
#include <string>

#include "errors.h"

namespace vr {

// error::userFunctionLibraryNotFound without its file, error::userFunctionEntryMissing without its function.
ErrorCode LoadNumberToWordsLibrary();
std::optional<std::string> FLTranslateNumberToWords(double amount, int32_t decimals);  // once it is loaded

}  // namespace vr
