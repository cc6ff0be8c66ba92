// What dialogs offer for the groups of a report, a chart or a grid.
#pragma once
#include <string>
#include <vector>

#include "platform/window/data_exchange.h"
#include "report/objects/group_options.h"

namespace vr {

inline constexpr ChoiceOf<VRSortDirection> kGroupOrders[] = {{20964, vrAscendingOrder},
                                                             {20965, vrDescendingOrder},
                                                             {20966, vrSpecifiedOrder},
                                                             {20967, vrOriginalOrder}};
// An order for a cube's dimension in a cross-tab, besides those above.
inline constexpr auto kCubeOutlineOrder = VRSortDirection(4);
int rowOfGroupOrder(VRSortDirection);

// The texts of the conditions that begin a new group, by their numbers. Empty for the types whose groups end
// with every other value.
std::vector<uint16_t> groupConditionTexts(FieldType);

// Named groups exclude periods, and a boolean's changes need the original order. What the user has chosen
// last holds, but that a period ends the specified order and begins anew with the first one.
struct GroupForming {
  VRSortDirection direction = vrAscendingOrder;
  int32_t condition = 0;
  bool operator==(const GroupForming&) const = default;
};
GroupForming afterChoosingOrder(FieldType, GroupForming);
GroupForming afterChoosingCondition(FieldType, GroupForming);

// The group of the records with one value of the field. The literal is what FLValue::ToFormulaText writes; an
// empty one makes a group of any value. Without a name, the group has the literal's.
RDValueRange namedGroupOf(const RDFieldDefinition&, std::string_view literal, std::string name);

}  // namespace vr
