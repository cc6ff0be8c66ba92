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

// In the order in which an editor lists them. A function's own name comes before its synonyms.
#define NAMED(id) {#id, F::id}
constexpr Name<F> kFunctions[] = {
    NAMED(BeforeReadingRecords), NAMED(WhileReadingRecords), NAMED(WhilePrintingRecords),
    NAMED(EvaluateAfter), NAMED(PreviousIsNull), NAMED(IsNull), NAMED(NextIsNull),
    NAMED(InRepeatedGroupHeader), NAMED(OnFirstRecord), NAMED(OnLastRecord), NAMED(Remainder), NAMED(Abs),
    NAMED(Int), NAMED(Sgn), NAMED(vrPi), NAMED(Sin), NAMED(Cos), NAMED(Tan), NAMED(Atn), NAMED(Sqr),
    NAMED(Exp), NAMED(Log), NAMED(Rnd), NAMED(DDB), NAMED(FV), NAMED(IPmt), NAMED(IRR), NAMED(MIRR),
    NAMED(NPer), NAMED(NPV), NAMED(Pmt), NAMED(PPmt), NAMED(PV), NAMED(Rate), NAMED(SLN), NAMED(SYD),
    NAMED(Choose), NAMED(IIf), NAMED(Switch), NAMED(MakeArray), NAMED(Round), NAMED(Truncate),
    {"Fix", F::Truncate}, NAMED(Sum), NAMED(Average), NAMED(StdDev), NAMED(PopulationStdDev), NAMED(Variance),
    NAMED(PopulationVariance), NAMED(Maximum), NAMED(Minimum), NAMED(Count), NAMED(DistinctCount),
    NAMED(Correlation), NAMED(Covariance), NAMED(WeightedAverage), NAMED(Median), NAMED(PthPercentile),
    NAMED(NthLargest), NAMED(NthSmallest), NAMED(Mode), NAMED(NthMostFrequent), NAMED(PercentOfSum),
    NAMED(PercentOfAverage), NAMED(PercentOfMaximum), NAMED(PercentOfMinimum), NAMED(PercentOfCount),
    NAMED(PercentOfDistinctCount), NAMED(Length), {"Len", F::Length}, NAMED(CDate), {"DateValue", F::CDate},
    NAMED(CTime), {"TimeValue", F::CTime}, NAMED(CDateTime), {"DateTimeValue", F::CDateTime}, NAMED(IsDate),
    NAMED(IsTime), NAMED(IsDateTime), NAMED(MonthName), NAMED(WeekdayName), NAMED(DateAdd), NAMED(DateDiff),
    NAMED(DatePart), NAMED(DateSerial), NAMED(TimeSerial), NAMED(Timer), NAMED(vrUseSystem), NAMED(vrSunday),
    NAMED(vrMonday), NAMED(vrTuesday), NAMED(vrWednesday), NAMED(vrThursday), NAMED(vrFriday),
    NAMED(vrSaturday), NAMED(vrFirstJan1), NAMED(vrFirstFourDays), NAMED(vrFirstFullWeek), NAMED(Hour),
    NAMED(Minute), NAMED(Second), NAMED(CurrentTime), NAMED(CurrentDate), NAMED(CurrentDateTime), NAMED(Year),
    NAMED(Month), NAMED(Day), NAMED(DayOfWeek), {"Weekday", F::DayOfWeek}, NAMED(Today),
    NAMED(WeekToDateFromSun), NAMED(MonthToDate), NAMED(YearToDate), NAMED(Last7Days), NAMED(Last4WeeksToSun),
    NAMED(LastFullWeek), NAMED(LastFullMonth), NAMED(AllDatesToToday), NAMED(AllDatesToYesterday),
    NAMED(AllDatesFromToday), NAMED(AllDatesFromTomorrow), NAMED(Aged0To30Days), NAMED(Aged31To60Days),
    NAMED(Aged61To90Days), NAMED(Over90Days), NAMED(Next30Days), NAMED(Next31To60Days), NAMED(Next61To90Days),
    NAMED(Next91To365Days), NAMED(Calendar1stQtr), NAMED(Calendar2ndQtr), NAMED(Calendar3rdQtr),
    NAMED(Calendar4thQtr), NAMED(Calendar1stHalf), NAMED(Calendar2ndHalf), NAMED(LastYearMTD),
    NAMED(LastYearYTD), NAMED(NextNBusinessDays), NAMED(IsBusinessDay), NAMED(TrimLeft),
    {"LTrim", F::TrimLeft}, NAMED(TrimRight), {"RTrim", F::TrimRight}, NAMED(ReplicateString),
    NAMED(UpperCase), {"UCase", F::UpperCase}, NAMED(LowerCase), {"LCase", F::LowerCase}, NAMED(Mid),
    NAMED(InStr), NAMED(Space), NAMED(StrCmp), NAMED(Trim), NAMED(Left), NAMED(Right), NAMED(Filter),
    NAMED(Replace), NAMED(Join), NAMED(Split), NAMED(UBound), NAMED(InStrRev), NAMED(StrReverse), NAMED(Val),
    NAMED(Asc), NAMED(Chr), NAMED(IsNumeric), {"NumericText", F::IsNumeric}, NAMED(ToNumber),
    {"CDbl", F::ToNumber}, NAMED(CCur), NAMED(ToText), {"CStr", F::ToText}, NAMED(CBool), NAMED(ToWords),
    NAMED(PrintDate), NAMED(PrintTime), NAMED(ModificationDate), NAMED(ModificationTime), NAMED(DataDate),
    NAMED(DataTime), NAMED(PageNumber), NAMED(TotalPageCount), NAMED(RecordNumber), NAMED(GroupNumber),
    NAMED(ReportTitle), NAMED(ReportComments), NAMED(RecordSelection), NAMED(GroupSelection), NAMED(Filename),
    NAMED(FileAuthor), NAMED(FileCreationDate), NAMED(PageNofM), NAMED(GroupName), NAMED(IsAlertEnabled),
    NAMED(IsAlertTriggered), NAMED(AlertMessage), NAMED(vrBlack), NAMED(vrMaroon), NAMED(vrGreen),
    NAMED(vrOlive), NAMED(vrNavy), NAMED(vrPurple), NAMED(vrTeal), NAMED(vrGray), NAMED(vrSilver),
    NAMED(vrRed), NAMED(vrLime), NAMED(vrYellow), NAMED(vrBlue), NAMED(vrFuchsia), NAMED(vrAqua),
    NAMED(vrWhite), NAMED(vrNoColor), NAMED(Color), {"RGB", F::Color}, NAMED(vrDefaultHorAligned),
    NAMED(vrLeftAligned), NAMED(vrRightAligned), NAMED(vrCenteredHorizontally), NAMED(vrJustified),
    NAMED(vrDefaultVerAligned), NAMED(vrTopAligned), NAMED(vrBottomAligned), NAMED(vrCenteredVertically),
    NAMED(vrNoLine), NAMED(vrSingleLine), NAMED(vrDoubleLine), NAMED(vrDashedLine), NAMED(vrDottedLine),
    NAMED(vrDateThenTime), NAMED(vrTimeThenDate), NAMED(vrDateOnly), NAMED(vrTimeOnly), NAMED(vrYearMonthDay),
    NAMED(vrMonthDayYear), NAMED(vrDayMonthYear), NAMED(vrLongYear), NAMED(vrShortYear), NAMED(vrNoYear),
    NAMED(vrNumericMonth), NAMED(vrLeadingZeroMonth), NAMED(vrShortMonth), NAMED(vrLongMonth),
    NAMED(vrNoMonth), NAMED(vrNumericDay), NAMED(vrLeadingZeroDay), NAMED(vrNoDay), NAMED(vrNoLeadingDay),
    NAMED(vrShortLeadingDay), NAMED(vrLongLeadingDay), NAMED(vrWindowsLong), NAMED(vrWindowsShort),
    NAMED(vrCustom), NAMED(vrTwelveHour), NAMED(vrTwentyFourHour), NAMED(vrNoHour), NAMED(vrLeadingZeroHour),
    NAMED(vrNumericHour), NAMED(vrNoMinute), NAMED(vrLeadingZeroMinute), NAMED(vrNumericMinute),
    NAMED(vrNoSecond), NAMED(vrLeadingZeroSecond), NAMED(vrNumericSecond), NAMED(vrAMPMBefore),
    NAMED(vrAMPMAfter), NAMED(vrNoNegativeSign), NAMED(vrLeadingMinus), NAMED(vrTrailingMinus),
    NAMED(vrBracketedNegatives), NAMED(vrTrueOrFalse), NAMED(vrTOrF), NAMED(vrYesOrNo), NAMED(vrYOrN),
    NAMED(vrOneOrZero), NAMED(vrLeadingCurrencyInsideNegative), NAMED(vrLeadingCurrencyOutsideNegative),
    NAMED(vrTrailingCurrencyInsideNegative), NAMED(vrTrailingCurrencyOutsideNegative),
    NAMED(vrNoCurrencySymbol), NAMED(vrFixedCurrencySymbol), NAMED(vrFloatingCurrencySymbol),
    NAMED(vrShortDayOfWeek), NAMED(vrLongDayOfWeek), NAMED(vrNoDayOfWeek), NAMED(vrLeadingDayOfWeek),
    NAMED(vrTrailingDayOfWeek), NAMED(vrDayOfWeekNotEnclosed), NAMED(vrDayOfWeekInParentheses),
    NAMED(vrDayOfWeekInFWParentheses), NAMED(vrDayOfWeekInSquareBrackets),
    NAMED(vrDayOfWeekInFWSquareBrackets), NAMED(vrShortEra), NAMED(vrLongEra), NAMED(vrNoEra),
    NAMED(vrGregorianCalendar), NAMED(vrGregorianEnglishCalendar), NAMED(vrJapaneseCalendar),
    NAMED(vrUninterpretedText), NAMED(vrRTFText), NAMED(vrHTMLText), NAMED(vrRegular), NAMED(vrBold),
    NAMED(vrItalic), NAMED(vrBoldItalic), NAMED(DefaultAttribute), NAMED(CurrentFieldValue),
    NAMED(GridRowColumnValue),
};
#undef NAMED
constexpr Name<F> kVantrelFunctions[] = {
    {"Date", F::CDate}, {"Time", F::CTime}, {"DateTime", F::CDateTime}, {"Previous", F::Previous},
    {"Next", F::Next},
};
constexpr Name<F> kBasicFunctions[] = {
    {"Array", F::MakeArray}, {"PreviousValue", F::Previous}, {"NextValue", F::Next},
};
// clang-format on

// The Vantrel syntax also knows these constants without their prefix.
constexpr std::string_view kConstantPrefix = "vr";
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
    for (const auto& [text, id] : kFunctions)
      for (const auto& [first, last] : kUnprefixed)
        if (id >= first && id <= last) visit(text + kConstantPrefix.size(), id);
  }
}

// No word has two meanings in one syntax.
using Vocabulary = std::unordered_map<std::string, std::variant<N, bool, F>>;

Vocabulary vocabularyOf(FLSyntax syntax) {
  Vocabulary words;
  forEachWord(syntax, [&](const char* text, auto meaning) { words.emplace(lowerText(text), meaning); });
  return words;
}

template <class Meaning>
std::optional<Meaning> lookUp(std::string_view word, FLSyntax syntax) {
  static const Vocabulary vantrel = vocabularyOf(FLSyntax::Vantrel), basic = vocabularyOf(FLSyntax::Basic);
  const Vocabulary& words = syntax == FLSyntax::Basic ? basic : vantrel;
  const auto found = words.find(lowerText(word));
  if (found == words.end() || !std::holds_alternative<Meaning>(found->second)) return {};
  return std::get<Meaning>(found->second);
}

}  // namespace

std::optional<FLNodeKind> FLLookupKeyword(std::string_view word, FLSyntax syntax) {
  return lookUp<N>(word, syntax);
}

std::optional<bool> FLLookupBoolean(std::string_view word) {
  return lookUp<bool>(word, FLSyntax::Vantrel);
}

std::optional<FLFunctionRef> FLLookupFunction(std::string_view word, FLSyntax syntax) {
  if (const auto id = lookUp<F>(word, syntax)) return FLFunctionRef{*id};
  if (const auto index = FLUserFunctionLibraries::FindFunction(word))
    return FLFunctionRef{F::UserFunction, *index};
  return {};
}

const char* FLFunctionNameFromId(FLFunctionId id) {
  for (const auto& name : kFunctions)
    if (name.meaning == id) return name.text;
  return nullptr;
}

std::string FLFormulaObject::BuildKeywordList(FLSyntax syntax) {
  std::string list;
  forEachWord(syntax, [&](const char* text, auto) { list.append(text).push_back(' '); });
  if (syntax == FLSyntax::Basic) list += " formula";
  return list;
}

}  // namespace vr
