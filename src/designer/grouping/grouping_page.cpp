/*
 * Runs a page by passing each event to its blocks in the order they were added: all of them are
 * set up and updated, but a command ends at the first block that takes it.
 */
#include "designer/grouping/grouping_page.h"

#include "designer/grouping/grouping_sheet.h"

namespace vr {

bool GroupingPage::IsComplete() const {
  return std::ranges::all_of(blocks_, [](auto& block) { return block->IsComplete(); });
}

bool GroupingPage::OnInitDialog() {
  const bool focusFree = QMPropertyPage::OnInitDialog();
  for (auto& block : blocks_) block->Setup();
  return focusFree;
}

void GroupingPage::UpdateControls() {
  for (auto& block : blocks_) block->UpdateControls();
  sheet_.Update();
}

intptr_t GroupingPage::OnMessage(const Msg& m) {
  for (auto& block : blocks_)
    if (block->OnCommand(m.key())) return 0;
  return QMPropertyPage::OnMessage(m);
}

}  // namespace vr
