/*
 * Ties each RangeKind to the way it is written in a formula and decides which kinds a field is
 * offered. OperatorOf looks a kind up in the table kAll, and the writing of conditions follows
 * that row. OperatorsFor picks a list by the field's value type, drops the entries that do not
 * suit the use, and pairs the rest with text ids counted from the start of the list.
 */
#include "report/definition/selection_operators.h"

#include <algorithm>

#include "formula/parse/names.h"
#include "report/fields/database_field.h"
#include "text_ids.h"

namespace vr {
namespace selection_operators {

using enum RangeKind;

static constexpr SelectionOperator kAll[] = {
    {Formula, "", Operands::Text},
    {Any, " = ", Operands::None},  // the field itself
    {Equal, " = "},
    {NotEqual, " <> "},
    {Less, " < "},
    {Greater, " > "},
    {LessOrEqual, " <= "},
    {GreaterOrEqual, " >= "},
    {Between, " in ", Operands::Two},
    {NotBetween, " in ", Operands::Two, true},
    {OneOf, " in ", Operands::List},
    {NotOneOf, " in ", Operands::List, true},
    {InPeriod, " in ", Operands::Period},
    {NotInPeriod, " in ", Operands::Period, true},
    {True, "", Operands::None},
    {False, "", Operands::None, true},
    {Like, " like ", Operands::Patterns},
    {NotLike, " like ", Operands::Patterns, true},
    {StartsWith, " startswith ", Operands::Patterns},
    {NotStartsWith, " startswith ", Operands::Patterns, true},
    {Attribute, " uda ", Operands::Patterns},
    {NotAttribute, " uda ", Operands::Patterns, true},
};

// The texts of a list have consecutive ids.
static constexpr RangeKind kForBooleans[] = {Any, True, False, Formula};
static constexpr RangeKind kForDates[] = {Any,        Equal,       NotEqual,    OneOf,          NotOneOf,
                                          Less,       LessOrEqual, Greater,     GreaterOrEqual, Between,
                                          NotBetween, InPeriod,    NotInPeriod, Formula};
static constexpr RangeKind kForTexts[] = {
    Any,     Equal,      NotEqual,   OneOf,         NotOneOf, Less,    LessOrEqual, Greater,   GreaterOrEqual,
    Between, NotBetween, StartsWith, NotStartsWith, Like,     NotLike, Formula,     Attribute, NotAttribute};
static constexpr RangeKind kForNumbers[] = {Any,        Equal,       NotEqual, OneOf,          NotOneOf,
                                            Less,       LessOrEqual, Greater,  GreaterOrEqual, Between,
                                            NotBetween, Formula};

struct OperatorList {
  std::span<const RangeKind> kinds;
  // Belongs to kinds[0]; the text of kinds[i] has the id firstText + i. An entry that is added,
  // dropped or moved in a list therefore needs the same change among the text ids, or every later
  // label is off.
  uint32_t firstText;
};
static OperatorList listFor(FieldType type) {
  switch (type) {
    case FieldType::Boolean: return {kForBooleans, textId::booleanOperators};
    case FieldType::Date:
    case FieldType::DateTime: return {kForDates, textId::dateOperators};
    case FieldType::String: return {kForTexts, textId::stringOperators};
    // Time has no case of its own, so it gets the operators of numbers.
    default: return {kForNumbers, textId::numberOperators};
  }
}

// Members of a cube have attributes.
static bool hasAttributes(const RDFieldDefinition& field) {
  // Fields that are no database fields fail the cast and count as having none. The info is looked
  // at only if GetColumn answers false, its sign of success.
  auto* column = dynamic_cast<const RDDatabaseFieldDefinition*>(&field);
  DBColumnInfo info;
  return column && !column->GetColumn(info) && info.olap == DBColumnInfo::CubeGeneration;
}

}  // namespace selection_operators

const SelectionOperator& OperatorOf(RangeKind kind) {
  using selection_operators::kAll;
  // Kinds without a row, such as InIntervals or IsNull, fall back to kAll[0], so the Formula row
  // has to stay first.
  const auto found = std::ranges::find(kAll, kind, &SelectionOperator::kind);
  return found == std::end(kAll) ? kAll[0] : *found;
}

std::vector<OfferedOperator> OperatorsFor(const RDFieldDefinition& field, bool forSelection) {
  const selection_operators::OperatorList list = selection_operators::listFor(field.GetValueType());
  const bool withAttributes = forSelection && selection_operators::hasAttributes(field);
  std::vector<OfferedOperator> offered;
  for (uint32_t i = 0; i < list.kinds.size(); ++i) {
    const RangeKind kind = list.kinds[i];  // From Attribute on, the lists have only those of cubes.
    // The id counts skipped entries too. A text field outside a cube gets positions 0 to 15 for a
    // selection, ending with Formula, and 0 to 14 for a named group.
    if (kind == RangeKind::Formula ? forSelection : kind < RangeKind::Attribute || withAttributes)
      offered.push_back({kind, list.firstText + i});
  }
  return offered;
}

std::span<const char* const> SelectionPeriods() {
  // Built on the first call and kept, so the span stays valid. The loop takes in every id from the
  // first period to the last.
  static const auto names = [] {
    std::vector<const char*> all;
    for (auto id = uint16_t(FLFunctionId::WeekToDateFromSun); id <= uint16_t(FLFunctionId::LastYearYTD); ++id)
      all.push_back(FLFunctionNameFromId(FLFunctionId(id)));
    return all;
  }();
  return names;
}

}  // namespace vr
