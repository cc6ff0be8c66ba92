#include "designer/olap/members/fields_page.h"

#include "database/definition/database_definition.h"
#include "database/definition/observers.h"
#include "designer/common/browse_field.h"
#include "designer/formula/editor.h"
#include "designer/formula/new_formula.h"
#include "platform/window/pointer.h"
#include "platform/window/style.h"
#include "report/definition/report_definition.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"

namespace vr {

VFieldMemberPage::VFieldMemberPage(CWnd* expert, ReportExpertInfo& settings)
    : VWizardPageDialog(kPage, expert),
      settings_(settings),
      fields_(settings.GetReportDefinition().GetFieldManager()) {
  columns_.SetReport(&fields_);
}

VWizardPageDialog* makeExpertFieldsPage(CWnd* expert, ReportExpertInfo& settings) {
  return new VFieldMemberPage(expert, settings);
}

// ---- What is shown

bool VFieldMemberPage::OnInitDialog() {
  constexpr uint32_t kStyle = WS_CHILD | WS_VISIBLE | WS_BORDER | WS_TABSTOP | TVS_HASBUTTONS | TVS_HASLINES |
                              TVS_LINESATROOT | TVS_SHOWSELALWAYS;
  list_.Setup();
  if (tree_.Create(kStyle, {}, this, kTree, /*multiSelect=*/true)) PlaceOver(kAllAvailable, tree_);
  PlaceOver(kAllChosen, list_);
  LoadFields();
  select(chosen_.IsEmpty() ? -1 : 0);
  return VWizardPageDialog::OnInitDialog();
}

ErrorCode VFieldMemberPage::FillRoot(VSimpleTree& tree) {
  return columns_.Fill(tree);
}
ErrorCode VFieldMemberPage::FillChildren(VSimpleTree& tree, HTREEITEM node) {
  return columns_.ExpandItem(tree, node);
}

QMPtrArray<VFieldListItem> VFieldMemberPage::selectedOffers() const {
  return selectedFieldItems(tree_, [](const VFieldListItem& item) { return item.IsFieldItem(); });
}

void VFieldMemberPage::UpdateControls() {
  const int row = list_.GetCurrentIndex(), count = list_.GetCount();
  const bool hasField = selectedField() && selectedField()->GetField();
  VFieldListItem* item = offered();
  show({kAvailable, kView, kMembers, kMembersLabel, kUseAlias, kAliasTable, kOfDatabase, kOfCube}, false);
  enable(kAdd, !selectedOffers().IsEmpty());
  enable(kBrowse, item && item->IsFieldItem());
  enable(kRemove, row >= 0);
  enable(kRemoveAll, count > 0);
  enable(kUp, row > 0);
  enable(kDown, row >= 0 && row < count - 1);
  enable({kHeading, kHeadingLabel}, hasField);
  SendToParent(EXPERT_MSG_ENABLE_FINISH, settings_.IsPageComplete(ReportExpertInfo::Fields, count > 0));
  SendToParent(EXPERT_MSG_ENABLE_NEXT, count > 0);
}

// ---- The settings

void VFieldMemberPage::DoDataExchange(CDataExchange& x) {
  if (x.save) SaveFields();
}

void VFieldMemberPage::LoadFields() {
  for (size_t i = 0; i < settings_.fields.size(); ++i) {
    RDFieldDefinition* field = settings_.fields[i].get();
    if (!field) continue;
    OLAPReportFieldItem& item = insert(std::make_unique<OLAPReportFieldItem>(*field), -1);
    if (i < settings_.aliasTables.size()) item.aliasTable = settings_.aliasTables[i];
  }
}

void VFieldMemberPage::SaveFields() {
  settings_.fields.clear();
  settings_.aliasTables.clear();
  for (int32_t row = 0; row < chosen_.GetSize(); ++row) {
    auto& item = static_cast<OLAPReportFieldItem&>(*chosen_[row]);
    if (!item.GetField()) continue;
    settings_.AddField(*item.GetField());
    settings_.aliasTables.push_back(item.aliasTable);
  }
}

// ---- The chosen fields

OLAPReportFieldItem* VFieldMemberPage::selectedField() const {
  const int row = list_.GetCurrentIndex();
  return row < 0 ? nullptr : static_cast<OLAPReportFieldItem*>(chosen_[row]);
}

OLAPReportFieldItem& VFieldMemberPage::insert(std::unique_ptr<OLAPReportFieldItem> item, int place) {
  OLAPReportFieldItem& inserted = *item;
  list_.InsertItem(std::move(item), place);
  return inserted;
}

void VFieldMemberPage::select(int row) {
  list_.SelectEntry(row);
  OLAPReportFieldItem* item = selectedField();
  RDFieldDefinition* field = item ? item->GetField() : nullptr;
  setText(kHeading, field ? field->GetColumnHeading() : "");
}

// ---- What the user does

intptr_t VFieldMemberPage::OnMessage(const Msg& m) {
  constexpr uint32_t kRestTimer = 1, kRestMilliseconds = 1000;
  switch (m.key()) {
    case QM_TREE_DOUBLE_CLICK:
    case command(kAdd): addSelected(); return 0;
    case command(kAddAll): addAll(); return 0;
    case command(kRemove): remove(); return 0;
    case command(kRemoveAll): removeAll(); return 0;
    case command(kUp): move(-1); return 0;
    case command(kDown): move(1); return 0;
    case command(kChosen, LBN_SELCHANGE): select(list_.GetCurrentIndex()); return 0;
    case command(kHeading, EN_CHANGE):
      if (OLAPReportFieldItem* item = selectedField(); item && item->GetField())
        item->GetField()->SetColumnHeading(text(kHeading));
      return 0;
    case command(kBrowse): BrowseFieldDataFromList(this, offered()); return 0;
    case command(kFormula): editFormula(); return 0;
  }
  switch (m.id) {
    case DM_ITEM_DROPPED: add(droppedItem(m)); return 0;
    case DM_ITEMS_DROPPED:
      for (VFieldListItem* item : droppedItems(m)) add(*item);
      return 0;
    case DM_ITEM_MOVED: add(droppedItem(m)); return 0;
    case DM_ACTIVITY:
      BalloonHelpWnd::Dismiss(balloon_);
      SetTimer(kRestTimer, kRestMilliseconds);
      return 0;
    case WM_TIMER:
      KillTimer(kRestTimer);
      showDescription(tree_);
      return 0;
    case DM_IDLE: showDescription(list_); return 0;
  }
  return VWizardPageDialog::OnMessage(m);
}

// Behind the selected row. What was in the list already keeps what belongs to it.
void VFieldMemberPage::add(VFieldListItem& item) {
  const auto* moved = dynamic_cast<OLAPReportFieldItem*>(&item);
  RDFieldDefinition* field = item.GetField();
  if (!field) return;
  const int place = list_.GetCurrentIndex() + 1;
  insert(moved ? std::make_unique<OLAPReportFieldItem>(*moved) : std::make_unique<OLAPReportFieldItem>(*field),
         place);
  select(place);
}

void VFieldMemberPage::addSelected() {
  const bool isSingle = tree_.GetSelectedCount() == 1;
  const QMPtrArray<VFieldListItem> items = selectedOffers();
  for (VFieldListItem* item : items) add(*item);
  if (isSingle && !items.IsEmpty()) tree_.SelectNextItem(tree_.GetSelectedItem());
}

// All columns take the place of what was chosen, also those of tables that nobody has opened.
void VFieldMemberPage::addAll() {
  QMPtrArray<VFieldListItem> items;
  for (HTREEITEM node = tree_.GetRootItem(); node; node = nextItemInDepth(tree_, node)) {
    if (tree_.NeedsChildren(node))
      if (auto e = FillChildren(tree_, node)) {
        QMReportError(e, this);
        return;
      }
    if (VFieldListItem* item = fieldItemOf(tree_, node); item && item->IsDatabaseField()) items.Add(item);
  }
  removeAll();
  for (VFieldListItem* item : items) add(*item);
}

void VFieldMemberPage::remove() {
  const int row = list_.GetCurrentIndex();
  if (row < 0) return;
  list_.RemoveItem(*chosen_[row]);
  select(std::min(std::max(row - 1, 0), list_.GetCount() - 1));
}

void VFieldMemberPage::removeAll() {
  list_.ResetEntries();
  chosen_.DeleteAll();
  select(-1);
}

void VFieldMemberPage::move(int by) {
  const int row = list_.GetCurrentIndex(), to = row + by;
  if (row < 0 || to < 0 || to >= list_.GetCount()) return;
  list_.InsertItem(list_.RemoveItem(*chosen_[row]), to);
  select(to);
}

// ---- Formulas

// The selected one, or else a new one.
void VFieldMemberPage::editFormula() {
  VFieldListItem* item = offered();
  auto* formula = item && item->IsReportField() ? dynamic_cast<RDFormulaFieldDefinition*>(item->GetField())
                                                : nullptr;
  if (formula)
    EditNamedFormula(this, *formula);
  else if (!MakeNamedFormula(this, fields_))
    return;
  showFormulas();
}

// The editor may have renamed any formula, made others and removed some.
void VFieldMemberPage::showFormulas() {
  if (auto e = columns_.FillTree(tree_, false)) QMReportError(e, this);
  const int row = list_.GetCurrentIndex();
  FieldItems former = std::exchange(chosen_, {});
  list_.ResetEntries();
  for (const auto& item : former)
    if (RDFieldDefinition* field = item->GetField())
      insert(std::make_unique<OLAPReportFieldItem>(*field), -1);
  select(std::min(row, list_.GetCount() - 1));
}

// ---- Balloon help

std::string VFieldMemberPage::descriptionOf(VFieldListItem& item) const {
  const auto* column = item.IsTable() ? nullptr : dynamic_cast<RDDatabaseFieldDefinition*>(item.GetField());
  const std::string table = item.IsTable() ? item.GetCaption() : column ? column->GetTableAlias() : "";
  for (const auto& one : settings_.GetReportDefinition().GetDatabaseDefinition().CollectTables())
    if (one->GetTableText() == table) return one->GetDescription();
  return {};
}

// For the selected row, while the mouse rests on it.
void VFieldMemberPage::showDescription(const CWnd& under) {
  if (balloon_ || !IsWindowVisible()) return;
  const Point mouse = under.ScreenToClient(GetCursorPos());
  Rect place;
  VFieldListItem* item = nullptr;
  if (&under == &tree_) {
    if (tree_.GetItemRect(tree_.GetSelectedItem(), place, true)) item = offered();
  } else if (const int row = list_.GetCurrentIndex(); row >= 0) {
    place = list_.GetItemRect(row);
    item = chosen_[row];
  }
  if (!item || !place.contains(mouse)) return;
  if (const std::string text = descriptionOf(*item); !text.empty())
    balloon_ = BalloonHelpWnd::Show(*this, text);
}

}  // namespace vr
