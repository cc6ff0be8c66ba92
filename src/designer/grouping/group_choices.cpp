/*
 * Keeps the order and the condition of a group in agreement, and supplies the texts and formulas
 * for such choices. The two functions for choices take the pair with the new value already in it,
 * and return it with the other value set back if the two clash. Nothing is stored between calls,
 * so callers must keep the result.
 */
#include "designer/grouping/group_choices.h"

#include <numeric>

#include "report/definition/selection_text.h"
#include "report/fields/field_definition.h"
#include "text_ids.h"

namespace vr {

int rowOfGroupOrder(VRSortDirection direction) {
  // An order that is not in the table gives the table's size, 4.
  return int(std::ranges::find(kGroupOrders, direction, &ChoiceOf<VRSortDirection>::value) - kGroupOrders);
}

std::vector<uint16_t> groupConditionTexts(FieldType type) {
  const auto run = [](uint32_t first, size_t count) {
    std::vector<uint16_t> texts(count);
    std::iota(texts.begin(), texts.end(), uint16_t(first));
    return texts;
  };
  switch (type) {
    case FieldType::Boolean: return run(textId::booleanConditions, 7);
    case FieldType::Date: return run(textId::dateConditions, 8);
    case FieldType::Time: return run(textId::timeConditions, 4);
    case FieldType::DateTime: return run(textId::dateConditions, 12);  // The times' texts follow the dates'.
    default: return {};
  }
}

GroupForming afterChoosingOrder(FieldType type, GroupForming chosen) {
  // A condition that needs the original order is excluded by any other order; the rest only by the
  // specified one.
  const bool excludes = ConditionNeedsOriginalOrder(type, chosen.condition)
                            ? chosen.direction != vrOriginalOrder
                            : chosen.direction == vrSpecifiedOrder;
  if (excludes) chosen.condition = 0;
  return chosen;
}

GroupForming afterChoosingCondition(FieldType type, GroupForming chosen) {
  if (ConditionNeedsOriginalOrder(type, chosen.condition)) return {vrOriginalOrder, chosen.condition};
  // A period such as condition 2 ends a specified order and gives ascending with condition 0;
  // choosing condition 0 leaves that order alone.
  return chosen.condition && chosen.direction == vrSpecifiedOrder ? GroupForming{} : chosen;
}

RDValueRange namedGroupOf(const RDFieldDefinition& field, std::string_view literal, std::string name) {
  const std::string reference = field.GetFormulaReference();
  // An empty literal compares the field with itself.
  const std::string value = literal.empty()                            ? reference
                            : IsStringOrMemoType(field.GetValueType()) ? StringLiteral(literal)
                                                                       : std::string(literal);
  return {name.empty() ? std::string(literal) : std::move(name), reference + " = " + value};
}

}  // namespace vr
