// The dialogs that put a report's groups into another order, and that choose one to change or to delete. They
// change nothing: the caller submits the command.
#pragma once
#include "designer/sorting/group_list.h"
#include "dialogs/groups.h"
#include "framework/base/array.h"
#include "framework/dialogs/dialog.h"

namespace vr {

class RDAreaPair;
class RDGroupAreaPair;

// What the dialogs for groups have in common.
class GroupChoiceDialog : public QMDialog {
 public:
  void FillGroups(const QMOwnerArray<RDAreaPair>&);  // takes the groups among them

 protected:
  using QMDialog::QMDialog;
  using enum changeGroupDialog::Id;

  bool OnInitDialog() override;
  RDGroupAreaPair* groupAt(int row) const;  // null: there is no such row

  GroupListBox list_;

 private:
  std::vector<RDGroupAreaPair*> groups_;
};

// DoModal answers IDOK, IDCANCEL, or kOptions when the user wants to change the chosen group.
class ChangeGroupDialog : public GroupChoiceDialog {
 public:
  using enum changeGroupDialog::Id;
  explicit ChangeGroupDialog(CWnd* parent) : GroupChoiceDialog(kTemplate, parent) {}

  const std::vector<RDGroupAreaPair*>& GetOrder() const { return order_; }  // empty after Cancel
  RDGroupAreaPair* GetChosenGroup() const { return chosen_; }               // null without kOptions

 private:
  bool OnInitDialog() override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  void OnOK() override;
  void move(int step);
  void takeOrder();
  void openOptions();

  std::vector<RDGroupAreaPair*> order_;
  RDGroupAreaPair* chosen_ = nullptr;
};

class DeleteGroupDialog : public GroupChoiceDialog {
 public:
  explicit DeleteGroupDialog(CWnd* parent) : GroupChoiceDialog(deleteGroupDialog::kTemplate, parent) {}

  RDGroupAreaPair* GetChosenGroup() const { return chosen_; }  // null after Cancel

 private:
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  void OnOK() override;

  RDGroupAreaPair* chosen_ = nullptr;
};

}  // namespace vr
