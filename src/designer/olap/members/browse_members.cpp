// The dialog that shows the members of a cube's dimension, and lets the user take their names over.
#include "database/definition/database_definition.h"
#include "designer/common/browse_field.h"
#include "designer/fields/tree_ids.h"
#include "designer/olap/members/find_in_tree.h"
#include "designer/olap/members/member_views.h"
#include "designer/selection/condition_controls.h"
#include "dialogs/olap-members.h"
#include "framework/dialogs/dialog.h"
#include "framework/dialogs/private_messages.h"
#include "olap/outline/olap_database.h"
#include "report/fields/database_field.h"

namespace vr {
namespace {

// Lists the members of one dimension in a tree. A chosen name goes to the parent window as a
// message, so the dialog itself returns no choice; the manner decides whether choosing is possible
// and whether it ends the dialog.
class VBrowsingOLAPMember : public QMDialog {
 public:
  VBrowsingOLAPMember(CWnd* parent, CubeMembers& cube, RDOLAPDatabaseFieldDefinition& dimension,
                      std::string aliasTable, MemberBrowsing manner)
      : QMDialog(kTemplate, parent),
        dimension_(dimension),
        aliasTable_(std::move(aliasTable)),
        manner_(manner),
        filler_(cube) {}

 private:
  using enum browseMembersDialog::Id;
  static constexpr uint16_t kTree = kFieldTreeId;  // It lies over kTreePlace.

  bool OnInitDialog() override {
    tree_.Create(kMemberTreeStyle, {}, this, kTree);
    PlaceOver(kTreePlace, tree_);
    FillTree();
    return QMDialog::OnInitDialog();
  }
  void FillTree() {
    RDOLAPDatabaseFieldDefinition* const dimensions[] = {&dimension_};
    // A failure is reported, but the dialog still opens with whatever the tree holds.
    if (auto e = filler_.ShowView(tree_, MemberView::Members, dimensions, {}, aliasTable_))
      QMReportError(e, this);
    tree_.Expand(tree_.GetRootItem(), true);
  }
  void UpdateControls() override {
    show(kChoose, manner_ != MemberBrowsing::Look);
    enable(kChoose, tree_.GetSelectedItem());
  }
  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      case command(kChoose):
      case QM_TREE_DOUBLE_CLICK: ChooseSelected(); return 0;
      case QM_TREE_SEL_CHANGED: UpdateControls(); return 0;
      case command(kFind): FindInTree(this, tree_, AtEndOfTree::AskFirst); return 0;
    }
    return QMDialog::OnMessage(m);
  }

  // The values of the field are what the tree shows.
  void ChooseSelected() {
    const HTREEITEM selected = tree_.GetSelectedItem();
    // The hidden button does not stop a double click, which arrives here as well, so Look is
    // tested again.
    if (manner_ == MemberBrowsing::Look || !selected) return;
    const std::string text = tree_.GetItemText(selected);
    // The message carries the address of a local string. SendMessage returns after the parent has
    // handled it, so the parent must copy the text if it wants to keep it; a posted message would
    // find the string gone.
    if (CWnd* parent = GetParent()) parent->SendMessage(VM_VALUE_CHOSEN, 0, intptr_t(&text));
    // In the other choosing manner the dialog stays open for further names.
    if (manner_ == MemberBrowsing::ChooseOne) OnOK();
  }

  RDOLAPDatabaseFieldDefinition& dimension_;
  const std::string aliasTable_;
  const MemberBrowsing manner_;
  // Must stand before tree_, which is built with it and, being destroyed first, never outlives it.
  OLAPMemberTreeFiller filler_;
  VSimpleTree tree_{filler_};
};

}  // namespace

ErrorCode browseMembers(CWnd* parent, RDOLAPDatabaseFieldDefinition& dimension, MemberBrowsing manner) {
  // Holds the field until the modal dialog has ended.
  const FieldReference held(nullptr, &dimension, CountedAs::Hold);
  CubeMembers cube;
  // The cube and the alias table are fetched first, so a failure there reaches the caller as a
  // code and no dialog appears.
  if (auto e = cube.Open(dimension)) return e;
  std::string aliasTable;
  if (auto e = OLAPDatabase::GetAliasTable(dimension.GetDatabaseDefinition()->GetOpenedDatabase(),
                                           dimension.GetFieldHandle(), aliasTable))
    return e;
  // How the dialog was closed is not passed on: 0 also comes back when nothing was chosen.
  VBrowsingOLAPMember(parent, cube, dimension, std::move(aliasTable), manner).DoModal();
  return 0;
}

}  // namespace vr
