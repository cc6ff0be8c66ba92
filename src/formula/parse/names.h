// The words of both syntaxes. Their letter case never matters.
#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "formula/parse/node.h"

namespace vr {

std::optional<FLNodeKind> FLLookupKeyword(std::string_view word, FLSyntax);
std::optional<bool> FLLookupBoolean(std::string_view word);
std::optional<FLFunctionRef> FLLookupFunction(std::string_view word, FLSyntax);  // then asks the libraries
// The first name that both syntaxes know; null if there is none.
const char* FLFunctionNameFromId(FLFunctionId);

}  // namespace vr
