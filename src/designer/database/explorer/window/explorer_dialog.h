// The explorer's dialog: the tree of data sources, and buttons beside it. Its task says what it is for:
// adding tables to a report, choosing one source, or logging on and off.
//
//   VDataExplorerDialog explorer(owner, {.chooseOnly = true});
//   explorer.DoModal();  // However it is closed, what was chosen or added counts.
//   explorer.GetSession().GetChoice()
#pragma once
#include "designer/controls/dialog_with_help.h"
#include "designer/database/explorer/window/explorer_tree.h"
#include "dialogs/data-explorer.h"
#include "framework/dialogs/dialog_items.h"

namespace vr {

class VDataExplorerDialog : public DialogWithHelp {
 public:
  VDataExplorerDialog(CWnd* parent, const DataExplorerTask&);
  DataExplorerSession& GetSession() const { return *scope_; }

 private:
  using enum dataExplorer::Id;

  bool logsOn() const { return scope_->GetTask().mode == DataExplorerTask::Mode::LogOn; }
  bool onlyChooses() const { return scope_->GetTask().chooseOnly && !logsOn(); }

  void SetupDialog() override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  void moveAside();
  void editOptions();

  const DataExplorerScope scope_;
  VDataExplorerTree tree_{this, kTree, *scope_};
};

}  // namespace vr
