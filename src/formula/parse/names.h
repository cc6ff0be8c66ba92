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
const char* FLFunctionNameFromId(FLFunctionId);  // the first that both syntaxes know; null: there is none

}  // namespace vr
