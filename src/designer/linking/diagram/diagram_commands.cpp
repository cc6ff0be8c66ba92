// What the user does in the diagram by buttons, menus and keys.
#include <algorithm>

#include "database/definition/database_definition.h"
#include "designer/common/browse_field.h"
#include "designer/fields/add_tables.h"
#include "designer/linking/diagram/link_diagram.h"
#include "designer/linking/dialogs/choose_tables.h"
#include "designer/linking/dialogs/link_options.h"
#include "designer/linking/dialogs/locate_table.h"
#include "designer/linking/dialogs/table_description.h"
#include "designer/linking/index_service.h"
#include "framework/options/options_store.h"
#include "report/definition/report_definition.h"

namespace vr {

// When the user adds more tables at once, none gets a box: the prompt tells him to choose among them.
constexpr size_t kMostAddedBoxes = 3;

// Looks the number up in a table of member functions and runs the one it finds. False tells the
// caller that the command is not in the table and that nothing was done.
bool VLinkDiagramWnd::onCommand(uint16_t command) {
  using D = VLinkDiagramWnd;
  static constexpr struct {
    uint16_t command;
    void (D::*run)();
  } kCommands[] = {
      {kDeletePair, &D::DeleteSelectedPair},
      {kEditOptions, &D::EditLinkOptions},
      {kRemoveLink, &D::RemoveSelectedLink},
      {kReverseLink, &D::ReverseSelectedLink},
      {kChooseTables, &D::ChooseTables},
      {kLocate, &D::LocateTable},
      {kRearrange, &D::Rearrange},
      {kSmartLink, &D::SmartLinkAll},
      {kAddTable, &D::AddTable},
      {kAddTableSecondMode, &D::AddTableSecondMode},
      {kClearLinks, &D::ClearAllLinks},
  };
  // The struct of the table has no name, so the type for the projection is taken from the first
  // element.
  const auto found =
      std::ranges::find(kCommands, command, &std::remove_cvref_t<decltype(*kCommands)>::command);
  if (found == std::end(kCommands)) return false;
  (this->*found->run)();
  return true;
}

// ---- From the report and back

void VLinkDiagramWnd::ReloadDiagram() {
  // The selected pair points to boxes of links_, and the windows in boxes_ refer to them too. Both
  // are let go before links_ loads anew.
  ClearSelection();
  prompt_.Show(false);
  boxes_.clear();
  const bool needsTables = links_.ReloadDiagram();
  showAll();
  prompt_.Show(needsTables);
}

ErrorCode VLinkDiagramWnd::Save() {
  ClearSelection();
  // A failure ends the call here: no places are remembered and onChange_ is not called, but the
  // selection is already gone.
  if (auto e = links_.ApplyLinks()) return e;
  links_.RememberPlaces();
  onChange_();
  return 0;
}

// ---- Tables

void VLinkDiagramWnd::ChooseTables() {
  prompt_.Show(false);
  ClearSelection();
  if (const auto chosen = askForLinkTables(host_, report_, links_)) {
    links_.RemoveBoxes(chosen->removed);
    showBoxes();
    for (DBTableItemBase* table : chosen->added) links_.AddBox(*table);
    if (chosen->smartLink) links_.SmartLinkAll(LinkSet::OtherWay::Offer);
    showAll();
    // The user may have removed every box, and back() needs at least one.
    if (HasBoxes()) LocateBox(*links_.GetBoxes().back(), /*flash=*/false);
  }
  prompt_.Show(!HasBoxes());
}

void VLinkDiagramWnd::addTables(bool fromFiles) {
  prompt_.Show(false);
  ClearSelection();
  // What the controller added is found by comparing the tables before and after it ran. If the
  // user adds none, the difference is empty and the diagram keeps its boxes.
  LinkContext::Tables before = links_.CollectTables(LinkSet::AllTables);
  VAddTableController controller(&report_.GetDatabaseDefinition());
  const TableAdding adding{.single = true, .repeat = true};
  fromFiles ? controller.AddFromFiles(&host_, adding) : controller.AddFromServers(&host_, adding);

  LinkContext::Tables added = links_.CollectTables(LinkSet::AllTables);
  std::erase_if(added, [&](const DBTableItemBase* table) { return std::ranges::count(before, table) > 0; });
  // Three new tables get a box each. With four the call ends here, and the prompt shows even if
  // the diagram has other boxes.
  if (added.size() > kMostAddedBoxes) return prompt_.Show(true);
  for (DBTableItemBase* table : added) links_.AddBox(*table);
  if (!added.empty()) {
    if (GetDatabaseOptions().AutoSmartLinkWhenEnterGL) links_.SmartLinkAll(LinkSet::OtherWay::Offer);
    showAll();
    LocateBox(*links_.GetBoxes().back(), /*flash=*/false);
  }
  // The prompt was hidden at the start, so it must come back if the diagram is still empty.
  prompt_.Show(!HasBoxes());
}

void VLinkDiagramWnd::AddTable() {
  addTables(/*fromFiles=*/true);
}

void VLinkDiagramWnd::AddTableSecondMode() {
  addTables(/*fromFiles=*/false);
}

void VLinkDiagramWnd::LocateTable() {
  if (LinkBox* box = askForLinkBox(host_, links_)) LocateBox(*box, /*flash=*/true);
}

void VLinkDiagramWnd::Rearrange() {
  scroller_->ScrollTo(0, 0);
  links_.Rearrange();
  showAll();
}

// The row is marked only while the dialog runs. A box without a table or a window is left alone,
// before the selection is touched.
void VLinkDiagramWnd::ShowTableDescription(LinkBox& box, int row) {
  DBTableItemBase* table = box.GetTable();
  VLinkTableBox* window = FindWindow(&box);
  if (!table || !window) return;
  ClearSelection();
  SetFocus();
  window->SelectRow(row);
  VLinkDiagramIndexService indexes(links_, &box);
  RunTableDescriptionDialog(&host_, report_, *table, &indexes, row);
  window->ClearRowSelection();
  window->ShowIndexFields({});  // The dialog may have added or deleted indexes.
  onChange_();
}

void VLinkDiagramWnd::BrowseField(LinkBox& box, int row) {
  VLinkTableBox* window = FindWindow(&box);
  // A row without an item has nothing to browse, and the selection then stays.
  if (!window || !window->ItemAt(row)) return;
  ClearSelection();
  SetFocus();
  window->SelectRow(row);
  BrowseFieldDataFromList(&host_, window->ItemAt(row));
  window->ClearRowSelection();
}

void VLinkDiagramWnd::AddIndexToBox(LinkBox& box) {
  VLinkTableBox* window = FindWindow(&box);
  // The window is checked first, so without one no index is added.
  if (window && links_.AddIndex(box, &host_)) window->ShowIndexFields({});
}

// ---- Links

void VLinkDiagramWnd::LinkDroppedField(const VFieldListItem& field, LinkBox& to, uint16_t toRow) {
  // A drop brings only the field, so each window is asked for it. The first that has it is the
  // start of the link; if none has it, nothing happens.
  for (const auto& window : boxes_) {
    const auto fromRow = window->FindRow(field);
    if (!fromRow) continue;
    const FieldPair pair{&window->GetLinkBox(), *fromRow, &to, toRow};
    const bool isLinked = links_.AddLinkPair(pair, LinkSet::Messages::Show);
    onChange_();
    if (isLinked) {
      SetFocus();
      SelectPair(pair);
      blink();
    } else {
      // No link was made, so neither end keeps a marked row.
      for (const LinkBox* box : {pair.from, pair.to}) FindWindow(box)->ClearRowSelection();
    }
    return;
  }
}

void VLinkDiagramWnd::SmartLinkAll() {
  ClearSelection();
  links_.SmartLinkAnew();
  showAll();
}

void VLinkDiagramWnd::ClearAllLinks() {
  // On false the diagram and its selection stay as they are.
  if (!links_.ClearAllLinks()) return;
  ClearSelection();
  showAll();
}

void VLinkDiagramWnd::EditLinkOptions() {
  const BoxLink* link = selectedLink();
  if (!link) return;
  const auto edited = askForLinkOptions(host_, links_, *link);
  if (!edited) return;
  links_.SetLinkOptions(*edited);
  highlight(true);  // The link may use another index now, whose fields are marked.
  Invalidate();
  onChange_();
}

// Runs a change on the selected pair with the selection cleared. If the change returns false, the
// pair is selected again; after true nothing is selected. onChange_ is called in both cases.
void VLinkDiagramWnd::changeSelected(const std::function<bool(const FieldPair&)>& change) {
  if (!selected_) return;
  // A copy, because ClearSelection comes before the pair is used.
  const FieldPair pair = *selected_;
  ClearSelection();
  if (!change(pair)) SelectPair(pair);
  Invalidate();
  onChange_();
}

void VLinkDiagramWnd::DeleteSelectedPair() {
  changeSelected([this](const FieldPair& pair) { return links_.RemovePairChecked(pair); });
}

void VLinkDiagramWnd::RemoveSelectedLink() {
  // Only the two boxes are passed, not the rows: this concerns the link between them, not the one
  // pair.
  changeSelected([this](const FieldPair& pair) { return links_.RemoveLink(*pair.from, *pair.to); });
}

void VLinkDiagramWnd::ReverseSelectedLink() {
  changeSelected([this](const FieldPair& pair) {
    return links_.ReverseLink(*pair.from, *pair.to, LinkSet::Messages::Show);
  });
}

void VLinkDiagramWnd::DescribeFromTable() {
  // The reference is to the box itself, not to selected_, so it holds when ShowTableDescription
  // clears the selection. The dialog opens at row 0, not at the row of the pair.
  if (selected_) ShowTableDescription(*selected_->from, 0);
}

void VLinkDiagramWnd::DescribeToTable() {
  if (selected_) ShowTableDescription(*selected_->to, 0);
}

}  // namespace vr
