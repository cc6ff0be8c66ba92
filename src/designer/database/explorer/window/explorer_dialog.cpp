/*
 * Runs the explorer's modal window: the task in the scope decides whether it chooses, adds and
 * removes, or logs on and off, and the buttons are passed on to the tree. The scope is made before
 * the tree, which works on the scope's session. Texts, selection mode and position are set first,
 * and the tree is filled last. After that UpdateControls asks the tree which buttons apply to its
 * selection.
 */
#include "designer/database/explorer/window/explorer_dialog.h"

#include <algorithm>

#include "designer/database/options/options_page.h"
#include "framework/app/message.h"
#include "framework/options/options_store.h"
#include "platform/window/application.h"
#include "text_ids.h"

namespace vr {
namespace {

// What a node opens lies over the explorer.
DataExplorerTask ownedBy(CWnd& dialog, DataExplorerTask task) {
  task.owner = &dialog;
  return task;
}

// The place after one of two steps: `onward`, or `back` where that would lead out of the screen.
int movedAside(int from, int extent, int screen, int onward, int back) {
  // On a screen 1024 wide, a window 600 wide at 100 goes onward by 300 to 400, since 1000 still
  // fits. At 212 it would end at 1112, so it goes back by 200 to 12.
  return from + extent + onward <= screen ? from + onward : std::max(0, from - back);
}

}  // namespace

VDataExplorerDialog::VDataExplorerDialog(CWnd* parent, const DataExplorerTask& task)
    : DialogWithHelp(parent, kTemplate), scope_(ownedBy(*this, task)) {
  scope_->ResetSelection();
  if (onlyChooses())
    tree_.onChosen = [this] {
      EndDialog(IDOK);
    };
}

void VDataExplorerDialog::SetupDialog() {
  DialogWithHelp::SetupDialog();
  if (onlyChooses()) {
    setText(kAdd, resourceText(textId::setButton));
    setText(kInstructions, resourceText(textId::setInstructions));
    show(kRemove, false);
  } else {
    tree_.EnableMultiSelect();
  }
  // Here onlyChooses() is false even when the task has chooseOnly set, so several servers can be
  // selected and the Remove button stays visible for logging off.
  if (logsOn()) {
    setText(kAdd, resourceText(textId::logOnButton));
    setText(kRemove, resourceText(textId::logOffButton));
    setText(kInstructions, resourceText(textId::logOnInstructions));
  }
  if (scope_->GetTask().listener) moveAside();
  tree_.Fill();
}

// The window that lists the added tables stays in sight.
void VDataExplorerDialog::moveAside() {
  CenterWindow();
  const Rect place = GetWindowRect();
  // movedAside answers places, so the present corner is subtracted to get the distance to move.
  MoveWindow(
      place.moved(Point{movedAside(place.left, place.width(), GetSystemMetrics(SM_CXSCREEN), 300, 200),
                        movedAside(place.top, place.height(), GetSystemMetrics(SM_CYSCREEN), 150, 100)} -
                  place.topLeft()));
}

void VDataExplorerDialog::UpdateControls() {
  enable(kAdd, tree_.CanAdd());
  enable(kRemove, tree_.CanRemove());
  enable(kAddToFavorites, tree_.CanKeep());
  enable(kDeleteFavorite, tree_.IsFavoriteSelected());
}

intptr_t VDataExplorerDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kAdd):
      tree_.AddSelected();
      tree_.SetFocus();
      return 0;
    case command(kRemove):
      tree_.RemoveSelected();
      tree_.SetFocus();
      return 0;
    case command(kAddToFavorites): tree_.AddSelectedToFavorites(); return 0;
    case command(kDeleteFavorite):
      tree_.DeleteCurrentFavorite();
      tree_.SetFocus();
      return 0;
    case command(kOptions): editOptions(); return 0;
    case command(kClose): EndDialog(IDOK); return 0;
  }
  return DialogWithHelp::OnMessage(m);
}

void VDataExplorerDialog::editOptions() {
  QMPropertySheet sheet(textId::defaultSettings, this);
  VDatabaseOptionsPage page;
  page.LoadOptions();
  sheet.AddPage(page);
  if (sheet.DoModal() != IDOK) return;
  page.SaveOptions();
  // Items take their text from the mode when they are inserted, so those already in the tree are
  // not rewritten here.
  tree_.displayMode = uint16_t(GetDatabaseOptions().DisplayDBFieldBy);
}

}  // namespace vr
