#include "designer/experts/subreport/links_page.h"

#include "designer/fields/database_items.h"
#include "designer/fields/report_field_item.h"
#include "designer/fields/table_combo_boxes.h"
#include "framework/app/message.h"
#include "framework/dialogs/private_messages.h"
#include "framework/document/history.h"
#include "report/commands/fields/subreport_links.h"
#include "report/definition/report_definition.h"
#include "report/definition/selection_editor.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/objects/subreport_object.h"
#include "text_ids.h"

namespace vr {

namespace links_page {

// Stands for a parameter that is yet to be made.
struct NewParameterItem : VFieldListItem {
  explicit NewParameterItem(const std::string& mainField)
      : VFieldListItem(Kind::ReportField, "?" + NameOfLinkParameter(mainField)) {}
};

bool canSelectBy(VFieldListItem& item) {
  if (!item.IsReportField()) return true;
  const RDFieldDefinition* field = item.GetField();
  return field && IsSelectionField(*field, !field->IsEvaluatedWhilePrintingRecords());
}

}  // namespace links_page

intptr_t VLinkListBox::OnMessage(const Msg& m) {
  if (m.id == QM_QUERY_DROP) return true;
  if (m.id == QM_DROP) return GetParent()->SendMessage(m.id, m.wParam, m.lParam);
  return QMExtentListBox::OnMessage(m);
}

VSubreportLinksPage::VSubreportLinksPage(Template id, CWnd* parent, RDReportDefinition& container,
                                         EditedSubreportLinks& edited, const RDReportDocument* first)
    : QMDialog(id, parent), container_(container), edited_(edited) {
  const auto found = std::ranges::find(edited.subreports, first);
  if (found != edited.subreports.end()) firstShown_ = int(found - edited.subreports.begin());
  filler_.SetReport(&container.GetFieldManager());
}

bool VSubreportLinksPage::OnInitDialog() {
  links_.SubclassDlgItem(kLinks, *this);
  parameter_.Setup();
  subreportField_.Setup();
  parameter_.onMove = [this](VFieldListItem*, VFieldListItem*) {
    chooseParameter();
    UpdateControls();
  };
  subreportField_.onMove = [this](VFieldListItem*, VFieldListItem*) {
    chooseSubreportField();
  };
  fields_.SubclassDlgItem(kFields, *this);
  if (auto e = filler_.Fill(fields_)) QMReportError(e, this);
  for (const RDReportDocument* subreport : edited_.subreports)
    control<CComboBox>(kSubreports).AddString(subreport->GetReportName());
  control<CComboBox>(kSubreports).SetCurSel(firstShown_);
  const bool focusFree = QMDialog::OnInitDialog();
  showSubreport();
  return focusFree;
}

RDReportDocument& VSubreportLinksPage::subreport() const {
  return *edited_.subreports[size_t(std::max(selectedRow(kSubreports), 0))];
}

VLinkListItem* VSubreportLinksPage::selectedLink() const {
  const int row = links_.GetCurSel();
  return row < 0 ? nullptr : reinterpret_cast<VLinkListItem*>(links_.GetItemData(row));
}

VFieldListItem* VSubreportLinksPage::selectedField() const {
  VFieldListItem* item = fieldItemOf(fields_, fields_.GetSelectedItem());
  return item && item->IsFieldItem() ? item : nullptr;
}

void VSubreportLinksPage::UpdateControls() {
  const VLinkListItem* link = selectedLink();
  enable(kSubreports, edited_.subreports.size() > 1);
  enable(kAdd, selectedField());
  enable(kRemove, link);
  show({kLinkFrame, kParameterLabel, kParameter, kSelectData, kSubreportField}, links_.GetCount() > 0);
  if (!link) return;
  const bool selectsData = link->GetSubreportField() && !link->FeedsUsersParameter();
  enable(kSelectData, !link->FeedsUsersParameter());
  setChecked(kSelectData, selectsData);
  enable(kSubreportField, selectsData);
}

intptr_t VSubreportLinksPage::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kSubreports, CBN_SELCHANGE): showSubreport(); return 0;
    case command(kLinks, LBN_SELCHANGE): showLink(); return 0;
    case command(kAdd):
    case QM_TREE_DOUBLE_CLICK: addSelectedField(); return 0;
    case QM_DROP: addDropped(*reinterpret_cast<const QMPtrArray<VFieldListItem>*>(m.lParam)); return 0;
    case command(kRemove): removeLink(); return 0;
    case command(kParameter, CBN_SELCHANGE): chooseParameter(); return 0;
    case command(kSubreportField, CBN_SELCHANGE): chooseSubreportField(); return 0;
    case command(kSelectData): selectData(isChecked(kSelectData)); return 0;
  }
  return QMDialog::OnMessage(m);
}

// ---- What is shown

void VSubreportLinksPage::showSubreport() {
  links_.ResetContent();
  for (auto& item : edited_.items)
    if (&item->GetSubreportDocument() == &subreport())
      links_.SetItemData(links_.AddString(item->GetText()), reinterpret_cast<uintptr_t>(item.get()));
  links_.SetCurSel(links_.GetCount() ? 0 : -1);
  showLink();
}

void VSubreportLinksPage::showLink() {
  const VLinkListItem* link = selectedLink();
  setText(kLinkFrame, link ? QMFormatMessage(textId::fieldLinkOf, link->GetText()).value_or("") : "");
  parameter_.ResetContent();
  subreportField_.ResetContent();
  if (!link) return;
  listParameters(*link);
  listSubreportFields(*link);
}

// Each parameter is fed by one field. One that is made for the link stands first, unless its name is there
// already.
void VSubreportLinksPage::listParameters(const VLinkListItem& link) {
  newParameter_.DeleteAll();
  parameters_.DeleteAll();
  RDFieldManager& fields = subreport().GetReportDefinition()->GetFieldManager();
  FieldList list;
  FieldListBuilder(fields, list).AppendParameterFieldItems();
  std::erase_if(list, [&](const FieldListItem& row) {
    return !AreLinkCompatibleTypes(row.field->GetValueType(), link.GetMainField()->GetValueType()) ||
           std::ranges::any_of(edited_.items, [&](auto& other) {
             return other.get() != &link && other->GetParameterField() == row.field;
           });
  });
  addFieldItems(parameters_, fields, list);
  RDFieldDefinition* shown = link.GetParameterField();
  if (!shown || link.FeedsUsersParameter()) {
    auto made = std::make_unique<links_page::NewParameterItem>(link.GetText());
    const auto named = std::ranges::find(
        list, made->GetText(), [](const FieldListItem& row) { return row.field->GetFormulaName(); });
    if (named == list.end())
      newParameter_.Add(std::move(made));
    else if (!shown)
      shown = named->field;
  }
  parameter_.FillFields(FieldComboBox::Offer::AllFields, parameters_, &newParameter_);
  parameter_.SelectField(shown);
}

void VSubreportLinksPage::listSubreportFields(const VLinkListItem& link) {
  subreportFields_.DeleteAll();
  RDFieldManager& fields = subreport().GetReportDefinition()->GetFieldManager();
  FieldList list;
  if (auto e = FieldListBuilder(fields, list, {.noRunningTotals = true}).BuildFieldListWithDatabase()) {
    QMReportError(e, this);
    return;
  }
  addFieldItems(subreportFields_, fields, list);
  const FieldType type = link.GetMainField()->GetValueType();
  for (int32_t i = subreportFields_.GetSize(); i--;) {
    VFieldListItem& item = *subreportFields_[i];
    if (item.IsFieldItem() &&
        (!AreLinkCompatibleTypes(item.GetValueType(), type) || !links_page::canSelectBy(item)))
      subreportFields_.DeleteAt(i);
  }
  subreportField_.FillFields(FieldComboBox::Offer::AllFields, subreportFields_);
  showSubreportField(link);
}

void VSubreportLinksPage::showSubreportField(const VLinkListItem& link) {
  RDFieldDefinition* shown = link.GetSubreportField();
  VFieldListItem* proposed = shown || link.FeedsUsersParameter() ? nullptr : proposedField(link);
  subreportField_.SelectField(proposed ? proposed->GetField() : shown);
}

// ---- What the user does

// One with the same name, if possible in a table of the same name, or else the first of those that are
// listed.
VFieldListItem* VSubreportLinksPage::proposedField(const VLinkListItem& link) const {
  VFieldListItem *first = nullptr, *sameColumn = nullptr;
  for (auto& item : subreportFields_) {
    if (!item->IsFieldItem()) continue;
    if (!first) first = item.get();
    const auto* column = dynamic_cast<const VDBFieldItem*>(item.get());
    if (column ? column->GetColumn().name != link.GetMainField()->GetShortName()
               : item->GetText() != link.GetText())
      continue;
    if (!sameColumn) sameColumn = item.get();
    if (const RDFieldDefinition* field = item->GetField(); field && field->GetFormulaName() == link.GetText())
      return item.get();
  }
  return sameColumn ? sameColumn : first;
}

void VSubreportLinksPage::addLink(VFieldListItem* item) {
  RDFieldDefinition* field = item && item->IsFieldItem() ? item->GetField() : nullptr;
  if (!field) return;
  const bool isLinked = std::ranges::any_of(edited_.items, [&](auto& link) {
    return &link->GetSubreportDocument() == &subreport() && link->GetMainField() == field;
  });
  if (isLinked) return;
  VLinkListItem& added = *edited_.items.emplace_back(std::make_unique<VLinkListItem>(subreport(), *field));
  const int row = links_.AddString(added.GetText());
  links_.SetItemData(row, reinterpret_cast<uintptr_t>(&added));
  links_.SetCurSel(row);
  showLink();
  selectData(true);
}

void VSubreportLinksPage::addDropped(const QMPtrArray<VFieldListItem>& items) {
  const int before = links_.GetCount();
  for (VFieldListItem* item : items) addLink(item);
  if (links_.GetCount() <= before) return;
  links_.SetCurSel(before);
  showLink();
}

void VSubreportLinksPage::addSelectedField() {
  const HTREEITEM node = fields_.GetSelectedItem();
  if (!selectedField()) return;
  addLink(selectedField());
  if (const HTREEITEM next = fields_.GetNextVisibleItem(node)) fields_.SelectItem(next);
}

void VSubreportLinksPage::removeLink() {
  const int row = links_.GetCurSel();
  const VLinkListItem* removed = selectedLink();
  if (!removed) return;
  links_.DeleteString(row);
  links_.SetCurSel(std::min(row, links_.GetCount() - 1));
  std::erase_if(edited_.items, [&](auto& link) { return link.get() == removed; });
  showLink();
}

// Nothing is selected by a user's own parameter.
void VSubreportLinksPage::chooseParameter() {
  VLinkListItem* link = selectedLink();
  VFieldListItem* chosen = parameter_.GetSelectedItem();
  if (!link) return;
  link->SetParameterField(
      dynamic_cast<RDPromptingVarFieldDefinition*>(chosen ? chosen->GetField() : nullptr));
  if (link->FeedsUsersParameter()) link->SetSubreportField(nullptr);
  if (!link->GetSubreportField()) showSubreportField(*link);
}

void VSubreportLinksPage::chooseSubreportField() {
  VFieldListItem* chosen = subreportField_.GetSelectedItem();
  if (VLinkListItem* link = selectedLink()) link->SetSubreportField(chosen ? chosen->GetField() : nullptr);
}

void VSubreportLinksPage::selectData(bool on) {
  if (on)
    chooseSubreportField();
  else if (VLinkListItem* link = selectedLink())
    link->SetSubreportField(nullptr);
}

// ---- The dialog

std::unique_ptr<QMCommand> RunSubreportLinksDialog(CWnd* parent, RDReportDefinition& container,
                                                   const RDSubreportObject* first) {
  EditedSubreportLinks edited;
  for (const RDSubreportObject* object : container.GetSubreportObjects())
    if (RDReportDocument* subreport = object->GetSubreportDocument()) {
      edited.subreports.push_back(subreport);
      BuildLinkItemsFromSubreport(*object, edited.items);
    }
  if (edited.subreports.empty()) return nullptr;
  const auto answer = VSubreportLinksPage(VSubreportLinksPage::kDialog, parent, container, edited,
                                          first ? first->GetSubreportDocument() : nullptr)
                          .DoModal();
  if (answer != IDOK) return nullptr;
  return MakeSubreportLinksCommand(*container.GetDocument(), container.GetSubreportObjects(),
                                   std::move(edited.items));
}

}  // namespace vr
