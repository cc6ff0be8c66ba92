// The words of both syntaxes. Their letter case never matters.
#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "formula/parse/node.h"

namespace vr {

std::optional<FLNodeKind> FLLookupKeyword(std::string_view word, FLSyntax);
std::optional<bool> FLLookupBoolean(std::string_view word);
// Built-in functions come before those of user function libraries.
std::optional<FLFunctionRef> FLLookupFunction(std::string_view word, FLSyntax);
// The first name that both syntaxes know; null if there is none.
const char* FLFunctionNameFromId(FLFunctionId);

}  // namespace vr
