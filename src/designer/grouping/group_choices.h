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

// The texts of the conditions that begin a new group, such as "for each week"; the place in the list is the
// condition's number. Empty for types where each new value begins a group.
std::vector<uint16_t> groupConditionTexts(FieldType);

// The order of the groups, and the number of the condition that begins a new one. Some pairs exclude each
// other: named groups have no periods, and conditions on the changes of a boolean need the original order.
// Then what the user has chosen last holds, and the other one is set back. But a period that is chosen for
// named groups only ends those: the groups begin anew, in ascending order and with the first period.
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
