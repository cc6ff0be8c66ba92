/*
 * Checks the arguments of a call against a line of words such as "S N [N]" when a formula is
 * compiled. Arguments holds pointers to the slots of the argument nodes, fit compares first their
 * count and then each type with the words, and signature goes on to give the call its result type.
 * The first error ends a check. Conversions work on the slot, so read a node through its slot
 * again after one.
 */
#include "formula/compile/arguments.h"

#include <algorithm>

namespace vr::check {
namespace {

using enum FLValueType;

// Answers true whatever the folding does: an argument that is not constant is accepted too.
bool foldInteger(FLFormulaCompiler&, FLNodePtr& argument) {
  argument->FoldInteger();
  return true;
}

struct Word {
  std::string_view text;
  Requirement requirement;
  // Runs only once the requirement is met.
  Conversion* then = nullptr;
};
// clang-format off
constexpr Word kWords[] = {
    {"N",    RequireNumber},
    {"Ni",   RequireNumber, foldInteger},
    {"NC",   RequireNumberOrCurrency},
    {"NCn",  {kAmounts, kAmountArrays, error::numberRequired}},
    {"B",    RequireBoolean},
    {"S",    RequireString},
    {"D",    RequireDate},
    {"DT",   RequireDate, ConvertToDateTime},
    {"T",    {{Time, DateTime}, {TimeArray, DateTimeArray}, error::timeRequired}},
    {"X",    RequireScalar},
    {"NS",   {{Number, String}, {NumberArray, StringArray}, error::stringRequired}},
    {"NCS",  {{Number, Currency, String}, {NumberArray, CurrencyArray, StringArray}, error::stringRequired}},
    {"NCBS", {{Number, Currency, Boolean, String}, {NumberArray, CurrencyArray, BooleanArray, StringArray},
              error::stringRequired}},
    {"N!",   {{Number}, {}, error::numberRequired}},
    {"S!",   RequirePlainString},
    {"D!",   {{Date}, {}, error::dateRequired}},
    {"SA",   RequireStringArray},
    {"NCA",  {kAmountArrays, {}, error::numericArrayRequired}},
    {"A",    {Types::span(NumberArray, StringRangeArray), {}, error::arrayRequired}},
};
// clang-format on

std::vector<std::string_view> split(std::string_view words) {
  // Brackets separate words just as blanks do, so "S N [N]" gives S, N and N. Which of them are
  // optional is left to fit.
  constexpr std::string_view kBetween = " []";
  std::vector<std::string_view> result;
  for (size_t start, end = 0; (start = words.find_first_not_of(kBetween, end)) != words.npos;) {
    end = words.find_first_of(kBetween, start);
    result.push_back(words.substr(start, end - start));
  }
  return result;
}

}  // namespace

Arguments::Arguments(FLFormulaCompiler& compiler, FLParseNode& call)
    : compiler_(compiler), name_(*call.left), slots_(FLSplitList(call.right)) {
  for (FLNodePtr* slot : slots_) compiler.WrapVariableRead(*slot);
}

bool Arguments::count(size_t least, size_t most) const {
  if (size() > most) return compiler_.Fail(error::tooManyArguments, &name_);
  return size() >= least || compiler_.Fail(error::notEnoughArguments, &name_);
}

bool Arguments::oneName() const {
  return count(1, 1) &&
         ((*this)[0].is(FLNodeKind::StringLiteral) || compiler_.Fail(error::stringRequired, &(*this)[0]));
}

bool Arguments::fit(std::string_view words) const {
  const std::vector<std::string_view> all = split(words);
  // The words before the first bracket are the least, all words the most: "S N [N]" takes 2 or 3.
  // Without a bracket, find gives npos and both counts are the same.
  if (!count(split(words.substr(0, words.find('['))).size(), all.size())) return false;
  for (size_t i = 0; i < size(); ++i) {
    const Word* word = std::ranges::find(kWords, all[i], &Word::text);
    // An unknown word is a mistake in the function's row, not in the formula.
    if (word == std::end(kWords)) return compiler_.Fail(error::badParseTree, &name_);
    if (!word->requirement(compiler_, (*this)[i]) || (word->then && !word->then(compiler_, slot(i))))
      return false;
  }
  return true;
}

bool Arguments::require(const Requirement& requirement, size_t first) const {
  for (size_t i = first; i < size(); ++i)
    if (!requirement(compiler_, (*this)[i])) return false;
  return true;
}

bool signature(FLFormulaCompiler& compiler, const FLBuiltin& function, FLNodePtr& call) {
  const Arguments arguments(compiler, *call);
  // The result is read after fit, when the count is known. A row that takes the type of its first
  // argument must require one.
  return arguments.fit(function.arguments) &&
         gives(*call, function.result == kFLTypeOfFirstArgument ? arguments[0].type : function.result);
}

}  // namespace vr::check
