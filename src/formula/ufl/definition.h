// A function of a library, and the text that declares it.
//
//   definition   type name [ "(" type { "," type } ")" ]     what follows the list is not read
//   type         word | ( "range" | "array" | "rangeArray" ) "(" word ")"
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "formula/ufl/vrufl.h"
#include "formula/values/type.h"

namespace vr {

class FLUserFunctionLibrary;

struct FLUserParameter {
  FLValueType type;
  bool takesNumbers = false;  // in place of currency amounts

  bool Accepts(FLValueType argument) const;
  bool operator==(const FLUserParameter&) const = default;
};

struct FLUserFunctionDef {
  std::string name;
  FLValueType result = FLValueType::None;
  std::vector<FLUserParameter> parameters;
  bool needsPrintTime = false, keepsState = false;
  FLUserFunctionLibrary* library = nullptr;
  UFFunction function = nullptr;
  UFSizeFunction resultSize = nullptr;
  std::string templateText, example;  // for the editor

  // Gives the name and the types; nothing for an invalid text.
  static std::optional<FLUserFunctionDef> Parse(std::string_view definition);
};

}  // namespace vr
