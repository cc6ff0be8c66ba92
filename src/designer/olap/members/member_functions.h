// "Autogenerate...", which makes formulas that tell something about the members of a cube's dimensions.
#pragma once
#include <span>

namespace vr {

class CWnd;
class RDOLAPDatabaseFieldDefinition;
class RDReportDocument;

struct DimensionOffer {
  RDOLAPDatabaseFieldDefinition* dimension;  // used or held by the caller
  bool isSelected = false;                   // at first
};

// Asks which formulas each dimension gets. Those that the report has by their names get their texts anew, by
// one step that can be undone. False: the user cancelled, or it failed and the user was told.
bool RunMemberFunctionDialog(CWnd* parent, RDReportDocument&, std::span<const DimensionOffer>);

}  // namespace vr
