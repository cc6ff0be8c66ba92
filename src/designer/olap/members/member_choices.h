// The members that a user has chosen of a cube's dimension, and what is chosen by each.
#pragma once
#include <optional>

#include "designer/fields/report_field_item.h"
#include "designer/olap/members/cube_members.h"
#include "platform/window/window.h"
#include "report/needs/olap_member_api.h"

namespace vr {

// How lists show it: "Germany(Children)".
std::string TextOfChoice(const OlapMember&);

// A row for a dimension or for members of it, in a tree or a list. Its text is the name; lists show the
// choice, trees the member's label. The column counts as used while the row lives.
class OLAPMemberItem : public VReportFieldListItem {
 public:
  OLAPMemberItem(RDOLAPDatabaseFieldDefinition& dimension, OlapMember member, std::string aliasTable = {});

  std::unique_ptr<VFieldListItem> Clone() const override;
  std::string GetDisplayText(bool) override { return TextOfChoice(member); }
  RDOLAPDatabaseFieldDefinition* GetDimension();  // null when it has gone

  OlapMember member;
  std::string aliasTable;  // by which the tree labels this member and those below it; empty for none
};

// ---- The relation of a member
// Shows the menu of relations. What the user chooses comes to the owner as a command.
void ShowRelationMenu(Point onScreen, CWnd& owner);
std::optional<uint16_t> RelationOfCommand(uint16_t command);  // a code below olapCode::FirstOtherCode

// ---- Time series, which run up to a member: "Y-T-D(March)"
// Makes "Y-T-D(Latest)" of a series without a member.
OlapMember RunToLatest(OlapMember series);
// Asks for the member, one of the leaves of the time dimension. True: the choice names it now.
bool ChooseSeriesEnd(CWnd* parent, const CubeMembers&, const RDOLAPDatabaseFieldDefinition& timeDimension,
                     bool offersLatest, OlapMember& series);
// The dialog for it. `end` is the offered member that is selected at first, and then the chosen one.
bool RunMemberArgumentDialog(CWnd* parent, const std::string& series, const std::vector<std::string>& members,
                             bool offersLatest, std::string& end);

}  // namespace vr
