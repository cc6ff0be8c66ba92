// The part of the page "Fields" that is about the members of dimensions, and about formulas.
#include "designer/dragging/field_drag_list_box.h"
#include "designer/experts/pages/group_changes.h"
#include "designer/formula/editor.h"
#include "designer/formula/new_formula.h"
#include "designer/olap/members/fields_page.h"
#include "designer/olap/members/member_functions.h"
#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "report/commands/fields/formula_commands.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"
#include "text_ids.h"

namespace vr {

// Selects the row under the pointer before the page is told, because the page works on the
// selected member. A click beside the rows leaves the selection as it was.
intptr_t VMemberListBox::OnMessage(const Msg& m) {
  if (m.id != WM_RBUTTONDOWN) return CListBox::OnMessage(m);
  if (const int row = ListBoxItemFromPoint(*this, m.point()); row >= 0) SetCurSel(row);
  const Point onScreen = ClientToScreen(m.point());
  // The message carries the address of a local point. SendMessage returns only after the page has
  // handled it, so the point still exists then.
  return GetParent()->SendMessage(DM_RIGHT_CLICK, handle(), intptr_t(&onScreen));
}

// ---- Members

OlapMember* VFieldMemberPage::selectedMember() const {
  // A row's number is also its index in the choice's vector, so each change of the vector needs a
  // new listMembers. The pointer leads into that vector and must not be kept while members are
  // added.
  const int row = members_.GetCurSel();
  return row < 0 || !selectedField() ? nullptr : &selectedField()->choice->members[size_t(row)];
}

// Refills the list in the order of the vector. The row to select is limited to the last one: 5 of
// 3 rows gives 2, and an empty list gives -1, which selects nothing.
void VFieldMemberPage::listMembers(int selected) {
  members_.ResetContent();
  if (!selectedField() || !listsMembers()) return;
  for (const OlapMember& member : selectedField()->choice->members) members_.AddString(TextOfChoice(member));
  members_.SetCurSel(std::min(selected, members_.GetCount() - 1));
}

// A series without an end could not be read.
void VFieldMemberPage::addMember(OLAPMemberItem& offer, int place) {
  RDOLAPDatabaseFieldDefinition* dimension = offer.GetDimension();
  if (!dimension) return;
  OlapMember member = offer.member;
  if (member.code == olapCode::TimeSeries) {
    // The end of the series is settled before anything is inserted, so a cancelled dialog leaves
    // the chosen fields as they were.
    if (cube_.HasLatest())
      member = RunToLatest(std::move(member));
    else if (!ChooseSeriesEnd(this, cube_.GetCube(), *dimension, /*offersLatest=*/false, member))
      return;
  }
  // A dimension has one row for all its members. If it is chosen already, the member joins that
  // row, and the place, the alias table and the heading are left alone.
  int row = findRow(*dimension);
  if (row < 0) {
    row = place;
    insert(std::make_unique<OLAPReportFieldItem>(*dimension), row).choice->aliasTable = offer.aliasTable;
    if (member.code == olapCode::Generation || member.code == olapCode::Level)
      dimension->SetColumnHeading(member.name);
  }
  chosen(row).choice->members.push_back(std::move(member));
  // The row has to be selected first, since listMembers shows the members of the selected field.
  select(row);
  listMembers(members_.GetCount() - 1);
}

void VFieldMemberPage::changeMember(Point onScreen) {
  OlapMember* member = selectedMember();
  if (!member) return;
  // The codes below are relations, such as the children of a member.
  if (member->code < olapCode::FirstOtherCode) return ShowRelationMenu(onScreen, *this);
  RDOLAPDatabaseFieldDefinition* time = cube_.GetTimeDimension();
  // The series is changed in place, and only if the user confirms; the list then shows its new
  // text.
  if (member->code == olapCode::TimeSeries && time &&
      ChooseSeriesEnd(this, cube_.GetCube(), *time, cube_.HasLatest(), *member))
    listMembers(members_.GetCurSel());
}

void VFieldMemberPage::relate(uint16_t relation) {
  OlapMember* member = selectedMember();
  if (!member) return;
  // The name stays the same. TextOfChoice makes the new text from the code, so "Germany" becomes
  // "Germany(Children)".
  member->code = relation;
  listMembers(members_.GetCurSel());
}

void VFieldMemberPage::chooseAliasTable() {
  OLAPReportFieldItem* item = selectedField();
  if (!item || !item->GetField()) return;
  auto& tables = control<CComboBox>(kAliasTable);
  if (tables.GetCurSel() < 0) tables.SetCurSel(0);
  std::string& aliasTable = item->choice->aliasTable;
  // An empty text stands for no alias table. It is stored before the test below, so the choice
  // holds even when the tree needs no new labels.
  aliasTable = isChecked(kUseAlias) ? tables.GetLBText(tables.GetCurSel()) : "";
  // Only the members view labels its nodes by an alias table; the other views show plain names.
  if (!offersCube_ || view_ != CubeOffer::Members) return;
  if (auto e = cube_.Relabel(tree_, *item->GetField(), aliasTable)) QMReportError(e, this);
}

// ---- Formulas

RDFormulaFieldDefinition* VFieldMemberPage::selectedFormula() const {
  VFieldListItem* item = offered();
  return item && item->IsReportField() ? dynamic_cast<RDFormulaFieldDefinition*>(item->GetField()) : nullptr;
}

void VFieldMemberPage::makeFormula() {
  if (MakeNamedFormula(this, fields_)) showFormulas();
}

void VFieldMemberPage::editFormula() {
  RDFormulaFieldDefinition* formula = selectedFormula();
  if (!formula) return;
  EditNamedFormula(this, *formula);
  showFormulas();
}

void VFieldMemberPage::deleteFormula() {
  const RDFormulaFieldDefinition* formula = selectedFormula();
  if (!formula) return;
  UpdateData(true);  // What has left the list is held no longer.
  // The second test finds a formula that stands in the list of this page.
  if (formula->IsUsedOrHeld() || findRow(*formula) >= 0) {
    QMMessageBox(this, resourceText(textId::formulaInUse), resourceText(textId::deleteFormulaCaption), MB_OK);
    return;
  }
  RDReportDocument& document = *settings_.document;
  if (auto e = document.SubmitCommand(std::make_unique<DeleteFormulaCommand>(document, formula->GetName())))
    QMReportError(e, this);
  showFormulas();
}

void VFieldMemberPage::generateFormulas() {
  std::vector<DimensionOffer> dimensions;
  // Dimensions that are chosen on the page are selected in the dialog at first.
  for (const OlapColumnReference& dimension : cube_.GetDimensions())
    dimensions.push_back({dimension.get(), findRow(*dimension) >= 0});
  if (RunMemberFunctionDialog(this, *settings_.document, dimensions)) showFormulas();
}

// The editor may have renamed any formula, made others and removed some, and a number may be a text now.
void VFieldMemberPage::showFormulas() {
  FollowFields(settings_);
  showOffer();
  const int selected = list_.GetCurrentIndex();
  // Goes from the last row to the first, so that a removal does not shift the rows still to be
  // checked.
  for (int row = countChosen(); row-- > 0;) {
    RDFieldDefinition* field = chosen(row).GetField();
    // A row whose text still fits its field is kept. One whose field has gone is removed for good,
    // and any other is made anew at the same place.
    if (field && FieldDisplayName(*field, true) == chosen(row).GetText()) continue;
    list_.RemoveItem(chosen(row));
    if (field) insert(std::make_unique<OLAPReportFieldItem>(*field), row);
  }
  // The list may be shorter now: with row 4 selected and 3 rows left, row 2 is selected, and -1 if
  // none is left.
  select(std::min(selected, countChosen() - 1));
}

}  // namespace vr
