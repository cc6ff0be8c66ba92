/*
 * Shows the members of one dimension as a tree and lets the user pick one member or mark several.
 * Both questions share one dialog class, and whether it holds a selection decides which is asked:
 * that sets the caption, the buttons, the condition for OK and what is written back. The tree is
 * attached to its control first, then filled, then given the caller's present choice. CanClose
 * writes the answer straight into the caller's object, so the callers of DoModal need only its
 * result.
 */
#include "designer/olap/expert/dimension_dialog.h"

#include "designer/controls/dialog_with_help.h"
#include "designer/olap/expert/member_tree.h"
#include "dialogs/olap-members.h"
#include "framework/app/message.h"
#include "framework/dialogs/control_object.h"
#include "framework/dialogs/private_messages.h"
#include "platform/window/wait_cursor.h"
#include "text_ids.h"

namespace vr {
namespace {

// Without a selection, it asks for one member; else it edits the selection.
class VOlapDimensionDialog : public DialogWithHelp {
 public:
  VOlapDimensionDialog(CWnd* parent, RDOlapDimensionFieldDefinition& dimension, std::string& member,
                       const RDOlapDimensionSelection* offered, bool useAliases)
      : DialogWithHelp(parent, kTemplate),
        dimension_(dimension),
        member_(&member),
        offered_(offered),
        tree_(VOlapDimensionTreeCtrl::Use::SelectOne, useAliases) {}
  VOlapDimensionDialog(CWnd* parent, RDOlapDimensionFieldDefinition& dimension,
                       RDOlapDimensionSelection& selection, bool useAliases, KeptMembers kept)
      : DialogWithHelp(parent, kTemplate),
        dimension_(dimension),
        selection_(&selection),
        kept_(kept),
        tree_(VOlapDimensionTreeCtrl::Use::MarkSeveral, useAliases) {}

 private:
  using enum dimensionDialog::Id;

  bool OnInitDialog() override {
    // Must come before the base call below, during which SetupDialog fills the tree.
    tree_.SubclassDlgItem(kTree, *this);
    SetCaption(QMFormatMessage(selection_ ? textId::selectMembersOf : textId::selectMemberOf,
                               dimension_.GetDimensionName()));
    // These buttons change marks, which are not used when a single member is asked for.
    if (!selection_)
      for (const uint16_t button : {kClear, kAll, kChildren, kDescendants}) show(button, false);
    const bool focusFree = DialogWithHelp::OnInitDialog();  // False: SetupDialog has set the focus.
    // True lets Windows choose the control that gets the focus, which is wanted only if the tree
    // has no row to take it.
    return focusFree && tree_.GetNodes().empty();
  }
  void SetupDialog() override {
    DialogWithHelp::SetupDialog();
    const CWaitCursor wait;
    if (auto e = tree_.AddDimension(dimension_, offered_)) {
      QMReportError(e, this);
    } else if (selection_) {
      tree_.ReadSelection(*selection_);
    } else {
      tree_.SelectMember(*member_);
    }
    // ReadSelection may leave no row in focus, and the buttons for children and descendants depend
    // on that row. When one member is asked for, no row is put forward here, so that the choice
    // stays with the user.
    if (!tree_.GetFocusNode() && selection_) tree_.SetFocusIndex(0);
    tree_.SetFocus();
    focusSet_ = true;
    UpdateControls();
  }
  void UpdateControls() override {
    enable(IDOK, selection_ ? tree_.HasMarks() : !tree_.GetSelectedUniqueName().empty());
    enable({kChildren, kDescendants}, tree_.CanFocusOpen());
  }
  intptr_t OnMessage(const Msg& m) override {
    using Tree = VOlapDimensionTreeCtrl;
    switch (m.key()) {
      case command(kClear): run(&Tree::ClearMarks); return 0;
      case command(kAll): run(&Tree::MarkAll); return 0;
      case command(kChildren): run(&Tree::MarkWithChildren); return 0;
      case command(kDescendants): run(&Tree::MarkWithDescendants); return 0;
      case VM_TREE_CLICK: UpdateControls(); return 0;
    }
    return DialogWithHelp::OnMessage(m);
  }
  void run(void (VOlapDimensionTreeCtrl::*change)()) {
    (tree_.*change)();
    // The click moved the focus to the button; the tree gets it back for the keyboard.
    tree_.SetFocus();
    UpdateControls();
  }

  bool CanClose() override {
    if (!selection_) {
      *member_ = tree_.GetSelectedUniqueName();
      // An empty name means that no member is selected, which is not accepted as an answer.
      return !member_->empty();
    }
    const ErrorCode e = kept_ == KeptMembers::Singly ? tree_.WriteSelectionExpanded(*selection_)
                                                     : tree_.WriteSelection(*selection_);
    // A selection that cannot be written is reported and refused, so that the user can change it.
    if (e) QMReportError(e, this);
    return !e;
  }

  RDOlapDimensionFieldDefinition& dimension_;
  // Exactly one of member_ and selection_ is set, depending on the constructor. Both point to
  // objects of the caller, which must outlive the dialog.
  std::string* const member_ = nullptr;
  const RDOlapDimensionSelection* const offered_ = nullptr;
  RDOlapDimensionSelection* const selection_ = nullptr;
  const KeptMembers kept_ = KeptMembers::ByRelation;
  VOlapDimensionTreeCtrl tree_;
};

}  // namespace

bool askForMember(CWnd* parent, RDOlapDimensionFieldDefinition& dimension, std::string& member,
                  const RDOlapDimensionSelection* offered, bool useAliases) {
  return VOlapDimensionDialog(parent, dimension, member, offered, useAliases).DoModal() == IDOK;
}

bool askForMembers(CWnd* parent, RDOlapDimensionFieldDefinition& dimension,
                   RDOlapDimensionSelection& selection, bool useAliases, KeptMembers kept) {
  return VOlapDimensionDialog(parent, dimension, selection, useAliases, kept).DoModal() == IDOK;
}

}  // namespace vr
