#include "formula/ufl/definition.h"

#include <algorithm>

#include "platform/base/text.h"
#include "platform/system/locale.h"
#include "platform/system/names.h"

namespace vr {
namespace {

constexpr size_t kLongestWord = 253;

constexpr std::pair<std::string_view, FLUserParameter> kTypeWords[] = {
    {"number", {FLValueType::Number}},
    {"currency", {FLValueType::Currency}},
    {"number=>currency", {FLValueType::Currency, true}},
    {"boolean", {FLValueType::Boolean}},
    {"date", {FLValueType::Date}},
    {"time", {FLValueType::Time}},
    {"dateTime", {FLValueType::DateTime}},
    {"string", {FLValueType::String}},
};

struct Form {
  std::string_view word;
  bool ranges, array;
};
constexpr Form kForms[] = {{"range", true, false}, {"array", false, true}, {"rangeArray", true, true}};

class Reader {
 public:
  explicit Reader(std::string_view text) : rest_(text) {}

  bool atEnd() {
    rest_.remove_prefix(std::min(rest_.find_first_not_of(" \t"), rest_.size()));
    return rest_.empty();
  }

  bool take(std::string_view token) { return !atEnd() && dropBeginning(rest_, token); }

  // Empty when there is none, or it is too long.
  std::string word() {
    std::string word(letters());
    if (!word.empty() && take("=>")) {
      const std::string_view second = letters();
      if (second.empty()) return {};
      word.append("=>").append(second);
    }
    return characterCount(word) > kLongestWord ? "" : word;
  }

  std::optional<FLUserParameter> type() {
    const std::string first = word();
    const Form* form = std::ranges::find_if(kForms, [&](auto& f) { return equalNames(f.word, first); });
    if (form == std::end(kForms)) return scalar(first);
    auto inner = take("(") ? scalar(word()) : std::nullopt;
    if (!inner || !take(")")) return {};
    if (form->ranges) inner->type = FLRangeType(inner->type);
    if (form->array) inner->type = FLArrayType(inner->type);
    return inner->type == FLValueType::None ? std::nullopt : inner;
  }

 private:
  static std::optional<FLUserParameter> scalar(std::string_view word) {
    for (const auto& [name, type] : kTypeWords)
      if (equalNames(name, word)) return type;
    return {};
  }

  std::string_view letters() {
    if (atEnd()) return {};
    size_t end = 0;
    for (size_t next = 0; next < rest_.size(); end = next) {
      const char32_t c = nextCharacter(rest_, next);
      if (c != '_' && !IsCharAlphaNumeric(c)) break;
    }
    const std::string_view taken = rest_.substr(0, end);
    rest_.remove_prefix(end);
    return taken;
  }

  std::string_view rest_;
};

bool readParameters(Reader& reader, std::vector<FLUserParameter>& parameters) {
  if (reader.atEnd()) return true;
  if (!reader.take("(")) return false;
  if (reader.take(")")) return true;
  do {
    const auto parameter = reader.type();
    if (!parameter) return false;
    parameters.push_back(*parameter);
    if (parameters.size() == UFMaxParameters) return true;  // The rest of a longer list is not read.
  } while (reader.take(","));
  return reader.take(")");
}

}  // namespace

bool FLUserParameter::Accepts(FLValueType argument) const {
  return argument == type ||
         (takesNumbers && FLElementType(argument) == FLValueType::Number &&
          FLHasRanges(argument) == FLHasRanges(type) && FLIsArray(argument) == FLIsArray(type));
}

std::optional<FLUserFunctionDef> FLUserFunctionDef::Parse(std::string_view definition) {
  Reader reader(definition);
  const auto result = reader.type();
  if (!result || result->takesNumbers) return {};
  FLUserFunctionDef function{.name = reader.word(), .result = result->type};
  if (function.name.empty() || !readParameters(reader, function.parameters)) return {};
  return function;
}

}  // namespace vr
