/*
 * Gives the words of both syntaxes their meanings and goes back from a function's number to its
 * name. One walk over the tables, forEachWord, feeds both the lookups and the editor's keyword
 * list, so a word added to a table reaches both. The lookups don't search the tables: they ask a
 * map in lower case that is built from the walk on first use. The way back from number to name
 * expands the same list of functions as the table does.
 */
#include "formula/parse/names.h"

#include <unordered_map>

#include "formula/parse/formula_object.h"
#include "formula/ufl/libraries.h"
#include "framework/base/text.h"

namespace vr {
namespace {

using N = FLNodeKind;
using F = FLFunctionId;

template <class Meaning>
struct Name {
  // Ends with a zero. The unprefixed constants are pointers into the middle of such a text, so it
  // must stay a literal.
  const char* text;
  Meaning meaning;
};

// clang-format off
constexpr Name<N> kKeywords[] = {
    {"shared", N::Shared}, {"global", N::Global}, {"local", N::Local}, {"range", N::RangeWord},
    {"not", N::Not}, {"to", N::To}, {"_to", N::ToWithoutLower}, {"to_", N::ToWithoutUpper},
    {"_to_", N::ToWithoutBoth}, {"upTo", N::UpTo}, {"upTo_", N::UpToWithoutUpper}, {"upFrom", N::UpFrom},
    {"upFrom_", N::UpFromWithoutLower}, {"is", N::Is}, {"in", N::In}, {"and", N::And}, {"or", N::Or},
    {"xor", N::Xor}, {"eqv", N::Eqv}, {"imp", N::Imp}, {"mod", N::Mod}, {"if", N::If}, {"then", N::Then},
    {"else", N::Else}, {"do", N::Do}, {"for", N::For}, {"while", N::While}, {"exit", N::Exit},
    {"step", N::Step}, {"select", N::Select}, {"case", N::Case}, {"startsWith", N::StartsWith},
    {"like", N::Like}, {"redim", N::ReDim}, {"preserve", N::ReDimPreserve}, {"uda", N::Uda},
};
constexpr Name<N> kVantrelKeywords[] = {
    {"numberVar", N::NumberWord}, {"currencyVar", N::CurrencyWord}, {"booleanVar", N::BooleanWord},
    {"dateVar", N::DateWord}, {"timeVar", N::TimeWord}, {"dateTimeVar", N::DateTimeWord},
    {"stringVar", N::StringWord}, {"array", N::ArrayWord}, {"default", N::Default},
};
constexpr Name<N> kBasicKeywords[] = {
    {"dim", N::Dim}, {"as", N::As}, {"number", N::NumberWord}, {"double", N::NumberWord},
    {"currency", N::CurrencyWord}, {"boolean", N::BooleanWord}, {"date", N::DateWord}, {"time", N::TimeWord},
    {"dateTime", N::DateTimeWord}, {"string", N::StringWord}, {"elseIf", N::ElseIf}, {"end", N::End},
    {"until", N::Until}, {"loop", N::Loop}, {"wend", N::Wend}, {"next", N::Next}, {"rem", N::Rem},
    {"let", N::Let}, {"call", N::Call},
};
constexpr Name<bool> kBooleans[] = {{"True", true}, {"False", false}, {"Yes", true}, {"No", false}};

constexpr Name<F> kFunctions[] = {
#define NAME(name, number) {#name, F::name},
#define ALSO(name, function) {#name, F::function},
#include "formula/builtins/functions.inc"
};
// In the Basic syntax these words, apart from Previous, are keywords, so they can be functions
// only here.
constexpr Name<F> kVantrelFunctions[] = {
    {"Date", F::CDate}, {"Time", F::CTime}, {"DateTime", F::CDateTime}, {"Previous", F::Previous},
    {"Next", F::Next},
};
// Array is a keyword in the Vantrel syntax and therefore names a function only in Basic.
constexpr Name<F> kBasicFunctions[] = {
    {"Array", F::MakeArray}, {"PreviousValue", F::Previous}, {"NextValue", F::Next},
};
// clang-format on

// The Vantrel syntax also knows these constants without their prefix.
constexpr std::string_view kConstantPrefix = "vr";
// Both ends belong to a range. The test compares numbers, so a function numbered between two ends
// also loses its prefix.
constexpr std::pair<F, F> kUnprefixed[] = {
    {F::vrBlack, F::vrNoColor},
    {F::vrDefaultHorAligned, F::vrFloatingCurrencySymbol},
    {F::vrShortDayOfWeek, F::vrTrailingDayOfWeek},
    {F::vrShortEra, F::vrJapaneseCalendar},
};

// Calls visit(text, meaning) for all words of a syntax, in the order of the editor's list.
void forEachWord(FLSyntax syntax, auto visit) {
  const auto visitAll = [&](const auto& names) {
    for (const auto& name : names) visit(name.text, name.meaning);
  };
  visitAll(kKeywords);
  visitAll(kBooleans);
  visitAll(kFunctions);
  if (syntax == FLSyntax::Basic) {
    visitAll(kBasicKeywords);
    visitAll(kBasicFunctions);
  } else if (syntax == FLSyntax::Vantrel) {
    visitAll(kVantrelKeywords);
    visitAll(kVantrelFunctions);
    // Drops two characters without looking at them: vrBlack also becomes Black. So a word whose
    // function lies in these ranges must begin with the prefix.
    for (const auto& [text, id] : kFunctions)
      for (const auto& [first, last] : kUnprefixed)
        if (id >= first && id <= last) visit(text + kConstantPrefix.size(), id);
  }
}

// No word has two meanings in one syntax.
using Vocabulary = std::unordered_map<std::string, std::variant<N, bool, F>>;

Vocabulary vocabularyOf(FLSyntax syntax) {
  Vocabulary words;
  // The type of the meaning picks the alternative of the variant, which lookUp tests later. Were a
  // word to come twice, emplace would keep the first.
  forEachWord(syntax, [&](const char* text, auto meaning) { words.emplace(lowerText(text), meaning); });
  return words;
}

template <class Meaning>
std::optional<Meaning> lookUp(std::string_view word, FLSyntax syntax) {
  // Built once, by the first call, and only read afterwards.
  static const Vocabulary vantrel = vocabularyOf(FLSyntax::Vantrel), basic = vocabularyOf(FLSyntax::Basic);
  const Vocabulary& words = syntax == FLSyntax::Basic ? basic : vantrel;
  const auto found = words.find(lowerText(word));
  // A word with a meaning of another sort counts as unknown: "if" asked for as a function gives
  // nothing.
  if (found == words.end() || !std::holds_alternative<Meaning>(found->second)) return {};
  return std::get<Meaning>(found->second);
}

}  // namespace

std::optional<FLNodeKind> FLLookupKeyword(std::string_view word, FLSyntax syntax) {
  return lookUp<N>(word, syntax);
}

std::optional<bool> FLLookupBoolean(std::string_view word) {
  return lookUp<bool>(word, FLSyntax::Vantrel);  // both syntaxes have the same
}

std::optional<FLFunctionRef> FLLookupFunction(std::string_view word, FLSyntax syntax) {
  if (const auto id = lookUp<F>(word, syntax)) return FLFunctionRef{*id};
  // Reached for keywords too, since the lookup above finds no function for them.
  if (const auto index = FLUserFunctionLibraries::FindFunction(word))
    return FLFunctionRef{F::UserFunction, *index};
  return {};
}

// Returns a literal, which the caller need not free, or null.
const char* FLFunctionNameFromId(FLFunctionId id) {
  // The compiler refuses a number that two functions have.
  switch (id) {
// clang-format off
#define NAME(name, number) case F::name: return #name;
#include "formula/builtins/functions.inc"
    // clang-format on
    case F::Previous:
    // Previous has a different word in each syntax, Next is a keyword in Basic, and a user
    // function is told only by its index.
    case F::Next:
    case F::UserFunction: break;
  }
  return nullptr;
}

std::string FLFormulaObject::BuildKeywordList(FLSyntax syntax) {
  std::string list;
  // Keeps the spelling of the tables; only the vocabulary is in lower case.
  forEachWord(syntax, [&](const char* text, auto) { list.append(text).push_back(' '); });
  if (syntax == FLSyntax::Basic) list += " formula";  // the variable of the result
  return list;
}

}  // namespace vr
