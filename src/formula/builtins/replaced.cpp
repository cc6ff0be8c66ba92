// The functions that never run: their checks put a literal, a field or a node of its own in place of the
// call.
#include "formula/builtins/builtin.h"
#include "formula/compile/arguments.h"
#include "formula/compile/summaries.h"
#include "model/enums.h"

namespace vr {
namespace {

using check::Arguments;
using Id = FLFunctionId;
using N = FLNodeKind;
using Type = FLValueType;

// ---- Literals

bool becomes(FLNodePtr& call, FLRunValue value) {
  // Changes the node in place, so the pointer that the tree holds to it stays valid. The answer is
  // always true, so that this can close a chain of checks joined by &&.
  call->SetLiteral(std::move(value));
  return true;
}

// Takes the plain amount and leaves the scaling to FLValueScale. Values that are already in
// hundredths, as in pi below, must not pass through here, or they would be scaled twice.
FLRunValue number(double amount) {
  return FLRunValue::Number(FLValueScale(amount));
}

// The value comes from the row's number, where allRows puts it. If there are arguments, the &&
// stops before the call is touched.
bool constant(FLFormulaCompiler& compiler, const FLBuiltin& function, FLNodePtr& call) {
  return Arguments(compiler, *call).none() && becomes(call, number(double(function.number)));
}

// Has a check of its own because a row's number is an int64_t, which would cut the value down to
// 3. The number in its row is 0 and is not read.
bool pi(FLFormulaCompiler& compiler, const FLBuiltin&, FLNodePtr& call) {
  // A number counts hundredths.
  return Arguments(compiler, *call).none() && becomes(call, FLRunValue::Number(314.159265358979));
}

// With three arguments the name of any colour mixes one.
bool colour(FLFormulaCompiler& compiler, const FLBuiltin& function, FLNodePtr& call) {
  // Any count but three goes on to constant, which accepts no arguments at all. So vrRed alone is
  // a literal, while vrRed with one or two arguments fails there.
  if (FLCountList(call->right.get()) != 3) return constant(compiler, function, call);
  // From here on the node is a call of Color, and it is checked against Color's row instead of
  // this one. vrRed(10, 20, 30) thus means the same as Color(10, 20, 30), and the value of red
  // plays no part. The name has to be changed before the check, so that the check sees the
  // function whose row it is given.
  call->left->data = FLFunctionRef{Id::Color};
  return check::signature(compiler, *FLFindBuiltin(Id::Color), call);
}

bool evaluationTime(FLFormulaCompiler& compiler, const FLBuiltin& function, FLNodePtr& call) {
  if (!Arguments(compiler, *call).none()) return false;
  // The row's number is the FLEvaluationTime, cast back. The compiler keeps the time, and when it
  // refuses this one, the compilation fails with a conflict that points at the call.
  if (!compiler.SetEvaluationTime(FLEvaluationTime(function.number)))
    return compiler.Fail(error::evaluationTimeConflict, call.get());
  return becomes(call, number(0));  // The call only sets the time. As a value it is 0.
}

// ---- The moment of printing

bool printMoment(FLFormulaCompiler& compiler, const FLBuiltin& function, FLNodePtr& call) {
  // The moment is read from the host while the formula is compiled, and is then fixed in the
  // literal. Running the same compiled formula later gives the same moment again, which is why
  // these rows carry kClock.
  if (!Arguments(compiler, *call).none()) return false;
  FLFormulaInterface& host = compiler.host();
  // One check serves all five functions, and the row's result type tells them apart. CurrentDate
  // and Today share a type and so give the same value.
  switch (function.result) {
    case Type::Date: return becomes(call, FLRunValue::Date(host.GetPrintDate()));
    case Type::Time: return becomes(call, FLRunValue::Time(host.GetPrintTime()));
    case Type::DateTime:
      return becomes(call, FLRunValue::DateTime({host.GetPrintDate(), host.GetPrintTime()}));
    // Timer, whose type is Number, ends up here: it gets the same count that CurrentTime wraps as
    // a time, as a plain number. A row with another result type would land here too.
    default: return becomes(call, number(host.GetPrintTime()));
  }
}

// Replaces the name of a date range by a literal range of two dates, worked out from the print
// date. As with printMoment, the range stays as it was when the formula was compiled.
bool dateRange(FLFormulaCompiler& compiler, const FLBuiltin& function, FLNodePtr& call) {
  constexpr int32_t kEarliestDay = 0;  // where the ranges begin that have all earlier dates
  if (!Arguments(compiler, *call).none()) return false;
  int32_t first = 0, last = 0;
  // The range is looked up by the function's id, so the row's number is not used. Both ends are
  // filled in by the call.
  namedDateRange(int(function.id)).range(compiler.host().GetPrintDate(), first, last);
  // Day 0 is let through as a first day because it marks an open beginning, not a real date to be
  // tested. The last day has no such exception. So a range from 0 to the print date needs only its
  // end to be in range.
  if ((first != kEarliestDay && !FLIsDateInRange(first)) || !FLIsDateInRange(last))
    return compiler.Fail(error::dateRangeYearOutOfRange, call.get());
  return becomes(call, FLRunValue::Range(FLRunValue::Date(first), FLRunValue::Date(last)));
}

// ---- Nodes of their own, whose kind is the row's number

bool becomesNode(FLParseNode& call, const FLBuiltin& function) {
  // The row's number must be an FLNodeKind here, since it is cast without a check. Other rows keep
  // colours, constants or field types in the same member, so only checks meant for such rows may
  // call this.
  call.kind = N(function.number);
  // Previous and Next have the type of their field: for a string field the node is a string. This
  // reads the argument, so the callers must have made sure that there is one.
  call.type = function.result == kFLTypeOfFirstArgument ? call.right->type : function.result;
  // Only the left side, which named the function, is dropped. The argument stays on the right,
  // where the new node kind finds it.
  call.left = nullptr;
  return true;
}

bool takesOneField(FLFormulaCompiler& compiler, FLParseNode& call) {
  // The count comes first: only with exactly one argument is the right side that argument itself,
  // and not null. The error for a wrong argument points at the argument, not at the whole call.
  return Arguments(compiler, call).count(1, 1) &&
         (call.right->is(N::Field) || compiler.Fail(error::fieldRequired, call.right.get()));
}

// Refuses fields that are evaluated while records are printed, as these have no previous or next
// value to offer. The node must already be known to be a field, so takesOneField has to run before
// this.
bool hasNeighbours(FLFormulaCompiler& compiler, const FLParseNode& field) {
  return !field.field().IsEvaluatedWhilePrintingRecords() ||
         compiler.Fail(error::noPreviousOrNextValue, &field);
}

// Asks only for a field, of whatever type, since the result is a Number by its row and does not
// depend on what the field holds.
bool evaluateAfter(FLFormulaCompiler& compiler, const FLBuiltin& function, FLNodePtr& call) {
  return takesOneField(compiler, *call) && becomesNode(*call, function);
}

bool neighbour(FLFormulaCompiler& compiler, const FLBuiltin& function, FLNodePtr& call) {
  // The field must be scalar because the call takes over its type. Each check relies on those
  // before it, and becomesNode comes last, so that a call which fails is left as it was.
  return takesOneField(compiler, *call) && check::kScalarField(compiler, *call->right) &&
         hasNeighbours(compiler, *call->right) && becomesNode(*call, function);
}

bool neighbourIsNull(FLFormulaCompiler& compiler, const FLBuiltin& function, FLNodePtr& call) {
  // No scalar check is needed, as the result is a Boolean whatever the field holds. The print time
  // is required only once the field has passed, so an unsuitable argument is reported first.
  return takesOneField(compiler, *call) && hasNeighbours(compiler, *call->right) &&
         compiler.RequirePrintTime(*call) && becomesNode(*call, function);
}

// Memos and blobs are fetched only for printing.
bool isNull(FLFormulaCompiler& compiler, const FLBuiltin& function, FLNodePtr& call) {
  if (!takesOneField(compiler, *call)) return false;
  // Reading the field is possible only after takesOneField has passed. For other types nothing is
  // asked of the evaluation time, so they can be tested for null earlier too.
  if (FLIsMemoOrBlob(call->right->field().GetValueType()) && !compiler.RequirePrintTime(*call)) return false;
  return becomesNode(*call, function);
}

bool ofAlert(FLFormulaCompiler& compiler, const FLBuiltin& function, FLNodePtr& call) {
  if (!Arguments(compiler, *call).oneName()) return false;
  // A reference to the tree's own pointer, so that the assignment below puts the alert in the
  // place of its name.
  FLNodePtr& name = call->right;
  FLAlert* alert = compiler.host().FindAlert(name->value().text());
  if (!alert) return compiler.Fail(error::unknownAlertName, name.get());
  // Selection formulas may ask about alerts without the print time being required. In all other
  // kinds of formula it is, and the call fails if the compiler cannot grant it.
  const bool selects = compiler.IsKind(FLFormulaKind::RecordSelection) ||
                       compiler.IsKind(FLFormulaKind::SupplementarySelection);
  if (!selects && !compiler.RequirePrintTime(*call)) return false;
  // The alert is looked up once, here, and later steps find its node instead of a text. It keeps
  // the start and end of the name, so messages can still point at the right place. Both are read
  // before the assignment lets the old node go.
  name = FLParseNode::CreateAlert(*alert, name->start, name->end);
  return becomesNode(*call, function);
}

// ---- Fields

template <size_t least, size_t most>
bool namesField(FLFormulaCompiler& compiler, const FLBuiltin&, FLNodePtr& call) {
  // The bounds are template arguments, so that each instantiation fits the check pointer of a row:
  // 1 and 2 for GroupName, 0 and 0 for the special fields. The row's own number and kind of field
  // are not read here.
  return Arguments(compiler, *call).count(least, most) && FLReplaceCallByField(compiler, call);
}

// A call with this number of fields, and at most `more` arguments that name groups.
template <const check::Requirement& field, size_t fields = 1, size_t more = 2>
bool summary(FLFormulaCompiler& compiler, const FLBuiltin&, FLNodePtr& call) {
  // The count must come first, since the loop reads the leading arguments by index. Those after
  // the fields are only counted here, and left to FLReplaceCallByField. With two fields and the
  // usual two more, Correlation takes from 2 to 4 arguments.
  const Arguments arguments(compiler, *call);
  if (!arguments.count(fields, fields + more)) return false;
  for (size_t i = 0; i < fields; ++i)
    if (!check::RequireField(compiler, arguments[i], field)) return false;
  return FLReplaceCallByField(compiler, call);
}

// Like summary, but with a rank in front, so the field is the second argument and up to two more
// may follow. The rank check is given the function's id, as one template serves percentiles as
// well as the Nth functions.
template <const check::Requirement& field>
bool rankedSummary(FLFormulaCompiler& compiler, const FLBuiltin& function, FLNodePtr& call) {
  const Arguments arguments(compiler, *call);
  return arguments.count(2, 4) && check::RequireRank(compiler, arguments[0], function.id) &&
         check::RequireField(compiler, arguments[1], field) && FLReplaceCallByField(compiler, call);
}

// ---- The rows

using Check = decltype(FLBuiltin::check);

// Ties a check to the kind of field that the call turns into, so that a row names both in one word
// and cannot pair, say, the check of a ranked summary with a plain one.
struct FieldCheck {
  Check check;
  FLFieldCall field;
};
// One argument is required, and a second may follow.
constexpr FieldCheck groupName{namesField<1, 2>, FLFieldCall::GroupName};
constexpr FieldCheck specialField{namesField<0, 0>, FLFieldCall::SpecialVar};
// Takes one to three arguments: the field, and up to two more. Numeric and scalar variants differ
// only in what they ask of the field, so Median refuses a string field that Mode accepts.
constexpr FieldCheck ofNumericField{summary<check::kNumericField>, FLFieldCall::Summary};
constexpr FieldCheck ofAnyField{summary<check::kScalarField>, FLFieldCall::Summary};
constexpr FieldCheck ofTwoFields{summary<check::kNumericField, 2>, FLFieldCall::SummaryOfTwo};
constexpr FieldCheck rankedNumber{rankedSummary<check::kNumericField>, FLFieldCall::RankedSummary};
constexpr FieldCheck rankedValue{rankedSummary<check::kScalarField>, FLFieldCall::RankedSummary};
// Shares accept up to four arguments after the field, so one to five in all, where the other
// summaries accept two.
constexpr FieldCheck shareOfNumericField{summary<check::kNumericField, 1, 4>, FLFieldCall::Percentage};
constexpr FieldCheck shareOfAnyField{summary<check::kScalarField, 1, 4>, FLFieldCall::Percentage};

// Takes any enum or integer as the number. Widening to 64 bits keeps unsigned values whole:
// 0xFFFFFFFF of vrNoColor stays 4294967295 and does not become -1.
constexpr FLBuiltin row(Id id, Check check, auto number, Type result = Type::None,
                        bool FLProperties::*sets = nullptr) {
  return {.id = id, .result = result, .check = check, .sets = sets, .number = int64_t(number)};
}

// Sets no result type, since the call gives way to a field. The number is the kind of summary or
// special field.
constexpr FLBuiltin row(Id id, const FieldCheck& field, auto number) {
  return {.id = id, .check = field.check, .number = int64_t(number), .field = field.field};
}

// Pointers to members, with which a row names the property that its function concerns. Rows
// without one keep nullptr.
constexpr auto kNeighbours = &FLProperties::UsesPreviousOrNext, kClock = &FLProperties::UsesCurrentDateTime;

// clang-format off
constexpr FLBuiltin kReplacedFunctions[] = {
    row(Id::BeforeReadingRecords,   evaluationTime,  FLEvaluationTime::BeforeReadingRecords),
    row(Id::WhileReadingRecords,    evaluationTime,  FLEvaluationTime::WhileReadingRecords),
    row(Id::WhilePrintingRecords,   evaluationTime,  FLEvaluationTime::WhilePrintingRecords),
    row(Id::EvaluateAfter,          evaluateAfter,   N::EvaluateAfter,    Type::Number),
    row(Id::Previous,               neighbour,       N::PreviousValue,    kFLTypeOfFirstArgument, kNeighbours),
    row(Id::Next,                   neighbour,       N::NextValue,        kFLTypeOfFirstArgument, kNeighbours),
    row(Id::PreviousIsNull,         neighbourIsNull, N::PreviousIsNull,   Type::Boolean, kNeighbours),
    row(Id::NextIsNull,             neighbourIsNull, N::NextIsNull,       Type::Boolean, kNeighbours),
    row(Id::IsNull,                 isNull,          N::IsNull,           Type::Boolean),
    row(Id::IsAlertEnabled,         ofAlert,         N::IsAlertEnabled,   Type::Boolean),
    row(Id::IsAlertTriggered,       ofAlert,         N::IsAlertTriggered, Type::Boolean),
    row(Id::AlertMessage,           ofAlert,         N::AlertMessage,     Type::String),

    row(Id::vrPi,                   pi,          0),
    row(Id::Timer,                  printMoment, 0, Type::Number,   kClock),
    row(Id::CurrentTime,            printMoment, 0, Type::Time,     kClock),
    row(Id::CurrentDate,            printMoment, 0, Type::Date,     kClock),
    row(Id::Today,                  printMoment, 0, Type::Date,     kClock),
    row(Id::CurrentDateTime,        printMoment, 0, Type::DateTime, kClock),

    row(Id::Correlation,            ofTwoFields,         vrSTDCorrelation),
    row(Id::Covariance,             ofTwoFields,         vrSTDCovariance),
    row(Id::WeightedAverage,        ofTwoFields,         vrSTDWeightedAvg),
    row(Id::Median,                 ofNumericField,      vrSTDMedian),
    row(Id::Mode,                   ofAnyField,          vrSTDMode),
    row(Id::PthPercentile,          rankedNumber,        vrSTDPercentile),
    row(Id::NthLargest,             rankedValue,         vrSTDNthLargest),
    row(Id::NthSmallest,            rankedValue,         vrSTDNthSmallest),
    row(Id::NthMostFrequent,        rankedValue,         vrSTDNthMostFrequent),
    row(Id::PercentOfSum,           shareOfNumericField, vrSTSum),
    row(Id::PercentOfAverage,       shareOfNumericField, vrSTAverage),
    row(Id::PercentOfMaximum,       shareOfNumericField, vrSTMaximum),
    row(Id::PercentOfMinimum,       shareOfNumericField, vrSTMinimum),
    row(Id::PercentOfCount,         shareOfAnyField,     vrSTCount),
    row(Id::PercentOfDistinctCount, shareOfAnyField,     vrSTDistinctCount),

    row(Id::GroupName,              groupName,    0),
    row(Id::PrintDate,              specialField, vrSVTPrintDate),
    row(Id::PrintTime,              specialField, vrSVTPrintTime),
    row(Id::ModificationDate,       specialField, vrSVTModificationDate),
    row(Id::ModificationTime,       specialField, vrSVTModificationTime),
    row(Id::DataDate,               specialField, vrSVTDataDate),
    row(Id::DataTime,               specialField, vrSVTDataTime),
    row(Id::PageNumber,             specialField, vrSVTPageNumber),
    row(Id::TotalPageCount,         specialField, vrSVTTotalPageCount),
    row(Id::RecordNumber,           specialField, vrSVTRecordNumber),
    row(Id::GroupNumber,            specialField, vrSVTGroupNumber),
    row(Id::ReportTitle,            specialField, vrSVTReportTitle),
    row(Id::ReportComments,         specialField, vrSVTReportComments),
    row(Id::RecordSelection,        specialField, vrSVTRecordSelection),
    row(Id::GroupSelection,         specialField, vrSVTGroupSelection),
    row(Id::Filename,               specialField, vrSVTFilename),
    row(Id::FileAuthor,             specialField, vrSVTFileAuthor),
    row(Id::FileCreationDate,       specialField, vrSVTFileCreationDate),
    row(Id::PageNofM,               specialField, vrSVTPageNofM),
};

// The value is unsigned so that vrNoColor, with all 32 bits set, fits as well as the colours of
// three bytes.
struct Constant {
  Id id;
  uint32_t value;
};

// Red is the lowest byte, then come green and blue.
constexpr Constant kColours[] = {
    {Id::vrBlack, 0x000000},  {Id::vrMaroon, 0x000080},  {Id::vrGreen, 0x008000}, {Id::vrOlive, 0x008080},
    {Id::vrNavy, 0x800000},   {Id::vrPurple, 0x800080},  {Id::vrTeal, 0x808000},  {Id::vrGray, 0x808080},
    {Id::vrSilver, 0xC0C0C0}, {Id::vrRed, 0x0000FF},     {Id::vrLime, 0x00FF00},  {Id::vrYellow, 0x00FFFF},
    {Id::vrBlue, 0xFF0000},   {Id::vrFuchsia, 0xFF00FF}, {Id::vrAqua, 0xFFFF00},  {Id::vrWhite, 0xFFFFFF},
    {Id::vrNoColor, 0xFFFFFFFF},
};

// Stored formulas rely on these, also where the object model has another number for the same name.
constexpr Constant kConstants[] = {
    // Weeks
    {Id::vrUseSystem, 0}, {Id::vrSunday, 1}, {Id::vrMonday, 2}, {Id::vrTuesday, 3}, {Id::vrWednesday, 4},
    {Id::vrThursday, 5}, {Id::vrFriday, 6}, {Id::vrSaturday, 7},
    {Id::vrFirstJan1, 1}, {Id::vrFirstFourDays, 2}, {Id::vrFirstFullWeek, 3},
    // Objects and texts
    {Id::vrDefaultHorAligned, 0}, {Id::vrLeftAligned, 1}, {Id::vrCenteredHorizontally, 2},
    {Id::vrRightAligned, 3}, {Id::vrJustified, 4},
    {Id::vrDefaultVerAligned, 6}, {Id::vrTopAligned, 6}, {Id::vrCenteredVertically, 7},
    {Id::vrBottomAligned, 8},
    {Id::vrNoLine, 0}, {Id::vrSingleLine, 1}, {Id::vrDoubleLine, 2}, {Id::vrDashedLine, 3},
    {Id::vrDottedLine, 4},
    {Id::vrUninterpretedText, 0}, {Id::vrRTFText, 1}, {Id::vrHTMLText, 2},
    {Id::vrRegular, 0}, {Id::vrBold, 1}, {Id::vrItalic, 2}, {Id::vrBoldItalic, 3},
    // Dates
    {Id::vrDateThenTime, 0}, {Id::vrTimeThenDate, 1}, {Id::vrDateOnly, 2}, {Id::vrTimeOnly, 3},
    {Id::vrYearMonthDay, 0}, {Id::vrDayMonthYear, 1}, {Id::vrMonthDayYear, 2},
    {Id::vrWindowsLong, 0}, {Id::vrWindowsShort, 1}, {Id::vrCustom, 2},
    {Id::vrShortYear, 0}, {Id::vrLongYear, 1}, {Id::vrNoYear, 2},
    {Id::vrNumericMonth, 0}, {Id::vrLeadingZeroMonth, 1}, {Id::vrShortMonth, 2}, {Id::vrLongMonth, 3},
    {Id::vrNoMonth, 4},
    {Id::vrNumericDay, 0}, {Id::vrLeadingZeroDay, 1}, {Id::vrNoDay, 2},
    {Id::vrShortLeadingDay, 0}, {Id::vrLongLeadingDay, 1}, {Id::vrNoLeadingDay, 2},
    {Id::vrShortDayOfWeek, 0}, {Id::vrLongDayOfWeek, 1}, {Id::vrNoDayOfWeek, 2},
    {Id::vrLeadingDayOfWeek, 0}, {Id::vrTrailingDayOfWeek, 1},
    {Id::vrDayOfWeekNotEnclosed, 0}, {Id::vrDayOfWeekInParentheses, 1}, {Id::vrDayOfWeekInFWParentheses, 2},
    {Id::vrDayOfWeekInSquareBrackets, 3}, {Id::vrDayOfWeekInFWSquareBrackets, 4},
    {Id::vrShortEra, 0}, {Id::vrLongEra, 1}, {Id::vrNoEra, 2},
    {Id::vrGregorianCalendar, 1}, {Id::vrGregorianEnglishCalendar, 2}, {Id::vrJapaneseCalendar, 3},
    // Times
    {Id::vrTwelveHour, 0}, {Id::vrTwentyFourHour, 1},
    {Id::vrAMPMBefore, 0}, {Id::vrAMPMAfter, 1},
    {Id::vrLeadingZeroHour, 0}, {Id::vrNumericHour, 1}, {Id::vrNoHour, 2},
    {Id::vrLeadingZeroMinute, 0}, {Id::vrNumericMinute, 1}, {Id::vrNoMinute, 2},
    {Id::vrLeadingZeroSecond, 0}, {Id::vrNumericSecond, 1}, {Id::vrNoSecond, 2},
    // Booleans and amounts
    {Id::vrTrueOrFalse, 0}, {Id::vrTOrF, 1}, {Id::vrYesOrNo, 2}, {Id::vrYOrN, 3}, {Id::vrOneOrZero, 4},
    {Id::vrNoNegativeSign, 0}, {Id::vrLeadingMinus, 1}, {Id::vrTrailingMinus, 2}, {Id::vrBracketedNegatives, 3},
    {Id::vrLeadingCurrencyOutsideNegative, 0}, {Id::vrLeadingCurrencyInsideNegative, 1},
    {Id::vrTrailingCurrencyOutsideNegative, 2}, {Id::vrTrailingCurrencyInsideNegative, 3},
    {Id::vrNoCurrencySymbol, 0}, {Id::vrFixedCurrencySymbol, 1}, {Id::vrFloatingCurrencySymbol, 2},
};
// clang-format on

std::vector<FLBuiltin> allRows() {
  // The table known at compile time comes first, and the rows that can be derived from shorter
  // lists are added to it.
  std::vector<FLBuiltin> rows(std::begin(kReplacedFunctions), std::end(kReplacedFunctions));
  // Colours and constants have rows of the same form. They are kept in two lists because only
  // colours accept three arguments, through the check named here.
  for (const auto [id, value] : kColours) rows.push_back(row(id, colour, value));
  for (const auto [id, value] : kConstants) rows.push_back(row(id, constant, value));
  // Relies on the ids of the date ranges following one another without gaps from kFirstDateRange
  // on. An id put between them would get a row of this kind, and the last range would lose its
  // own.
  for (int i = 0; i < kDateRanges; ++i)
    rows.push_back(row(Id(kFirstDateRange + i), dateRange, 0, Type::DateRange, kClock));
  return rows;
}

}  // namespace

std::span<const FLBuiltin> FLReplacedFunctions() {
  // Built at the first call and kept until the program ends. The span points into this vector, so
  // it must stay static and must not grow once it has been handed out.
  static const std::vector<FLBuiltin> rows = allRows();
  return rows;
}

}  // namespace vr
