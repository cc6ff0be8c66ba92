// The members of a cube's dimension, as a tree from which the user chooses.
#pragma once
#include <string>

#include "olap/cubes/cube_fields.h"
#include "olap/cubes/dimension_selection.h"

namespace vr {

class CWnd;

// Asks for one member. `member` is the unique name of the one that is selected at first, and then of the
// chosen one. Only the members of `offered` can be chosen; null: all. False: the user cancelled.
bool askForMember(CWnd* parent, RDOlapDimensionFieldDefinition&, std::string& member,
                  const RDOlapDimensionSelection* offered, bool useAliases);

// How members that were chosen by a relation, such as all children of one, are kept: as that relation, or
// each by itself.
enum class KeptMembers { ByRelation, Singly };
// Asks which members the selection has. False: the user cancelled, and nothing has changed.
bool askForMembers(CWnd* parent, RDOlapDimensionFieldDefinition&, RDOlapDimensionSelection&, bool useAliases,
                   KeptMembers = KeptMembers::ByRelation);

}  // namespace vr
