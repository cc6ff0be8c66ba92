/*
 * Lets the user pick the generation columns of one dimension by which the report is grouped, and
 * then brings the report's groups in line. askForGroupFields sorts the fields, runs the dialog on
 * them and, after OK, adds the missing groups, deletes those of dropped fields and puts the rest
 * in order. The two lists run in opposite directions: the group at place 0 is the outermost, while
 * the list of fields begins with the innermost. The dialog works on its own list rows and writes
 * to the caller's vector in TransferData, so the groups are not touched while it is open.
 */
#include "designer/olap/pages/group_fields_dialog.h"

#include <algorithm>
#include <functional>
#include <ranges>

#include "designer/controls/dialog_with_help.h"
#include "designer/fields/bitmap_list_box.h"
#include "designer/fields/report_field_item.h"
#include "dialogs/olap-expert.h"
#include "framework/app/message.h"
#include "framework/dialogs/control_object.h"
#include "framework/dialogs/private_messages.h"
#include "olap/cubes/cube_fields.h"
#include "report/definition/report_definition.h"
#include "text_ids.h"

namespace vr {
namespace {

class VOLAPGroupFieldsDialog : public DialogWithHelp {
 public:
  VOLAPGroupFieldsDialog(CWnd* parent, RDFieldManager& fields, RDOlapDimensionFieldDefinition& dimension,
                         std::vector<RDFieldDefinition*>& chosen)
      : DialogWithHelp(parent, kTemplate), report_(fields), dimension_(dimension), chosen_(chosen) {
    fields_.canDrag = true;
  }

 private:
  using enum groupFieldsDialog::Id;

  void SetupDialog() override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  bool TransferData(bool save) override;

  // The generation whose members a column names; 0 for all other columns.
  int16_t generationOf(std::string_view column) const;
  ErrorCode listFields(FieldItems&) const;
  void add(int place);  // the selected field; behind the last group at -1
  void addAll();
  // Moves the selected group before the one that stands at this place now.
  void moveTo(int place) { groups_.MoveItem(groups_.GetCurSel(), place); }
  void drop(const VFieldDrag&);

  RDFieldManager& report_;
  RDOlapDimensionFieldDefinition& dimension_;
  // The caller's vector: SetupDialog reads it, and TransferData overwrites it when saving.
  std::vector<RDFieldDefinition*>& chosen_;
  ControlObject<VBitmapListBox> fields_{this, kFields};
  ControlObject<VOrderListBox> groups_{this, kGroups};
};

// ---- What is shown

void VOLAPGroupFieldsDialog::SetupDialog() {
  DialogWithHelp::SetupDialog();
  SetCaption(QMFormatMessage(textId::dimensionGroupFields, dimension_.GetDimensionName()));
  // A failure is reported, but the dialog still opens, with the groups chosen so far.
  if (auto e = fields_.LoadFromProvider([this](FieldItems& items) { return listFields(items); }))
    QMReportError(e, this);
  fields_.Fill();
  fields_.SetCurSel(0);
  for (RDFieldDefinition* field : chosen_)
    groups_.AddItem(
        std::make_unique<VReportFieldListItem>(FieldDisplayName(*field, /*fullName=*/false), field));
  groups_.SetCurSel(0);
}

int16_t VOLAPGroupFieldsDialog::generationOf(std::string_view column) const {
  int16_t generation = 0;
  bool isLevel = false;
  // Asking about a column that is no generation is normal here, so the error that a failed parse
  // may leave is replaced by the one that was current before.
  const QMErrorInfoPtr earlier = QMGetCurrentError();
  // "Region, Level 1" has the members' names, "Region, Gen 2" their aliases.
  if (!dimension_.ParseGenerationName(column, generation, isLevel) && isLevel) return generation;
  static_cast<void>(QMSetCurrentError(earlier));
  return 0;
}

ErrorCode VOLAPGroupFieldsDialog::listFields(FieldItems& items) const {
  FieldList columns;
  if (auto e = FieldListBuilder(report_, columns).AppendColumnItems(dimension_.GetDimensionName())) return e;
  // Keeps just the columns with members' names. Generation 0 marks the rest, among them the alias
  // columns, which would otherwise offer the same generation twice.
  std::erase_if(columns, [this](const FieldListItem& item) { return !generationOf(item.column.name); });
  addFieldItems(items, report_, columns);
  return 0;
}

void VOLAPGroupFieldsDialog::UpdateControls() {
  const int group = groups_.GetCurSel(), count = groups_.GetCount();
  enable(kAdd, fields_.GetCurSel() >= 0);
  enable(kAddAll, fields_.GetCount() > 0);
  enable(kRemove, group >= 0);
  // OK needs at least one group, so an accepted dialog does not stand for "no grouping".
  enable({kRemoveAll, IDOK}, count > 0);
  // These two conditions keep the places that kUp and kDown pass to moveTo within the list. With
  // three groups, Up works for rows 1 and 2, Down for rows 0 and 1.
  enable(kUp, group > 0);
  enable(kDown, group >= 0 && group + 1 < count);
}

// ---- What the user does

intptr_t VOLAPGroupFieldsDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kAdd):
    case command(kFields, LBN_DBLCLK): add(-1); return 0;
    case command(kAddAll): addAll(); return 0;
    case command(kRemove):
    // RemoveItem hands the item over to the caller. Here nobody keeps it, so it is deleted.
    case command(kGroups, LBN_DBLCLK): groups_.RemoveItem(groups_.GetCurSel()); return 0;
    case command(kRemoveAll): groups_.ResetContent(); return 0;
    case command(kUp): moveTo(groups_.GetCurSel() - 1); return 0;
    // The place is counted before the move: to get row 1 behind row 2 it must go before row 3,
    // hence 2 and not 1. For the last but one row this equals the count, which means behind the
    // last.
    case command(kDown): moveTo(groups_.GetCurSel() + 2); return 0;
    case VM_FIELD_DRAG: {
      const Point at = dragIn(m).current;
      // The list of groups takes drags from both lists, the list of fields only those from the
      // groups, where a drop means removal. The answer must agree with the cases in drop().
      const bool takesIt = groups_.GetWindowRect().contains(at) ||
                           (dragIn(m).source == &groups_ && fields_.GetWindowRect().contains(at));
      return intptr_t(takesIt ? DragAnswer::Drop : DragAnswer::None);
    }
    case VM_FIELD_DROP: drop(dragIn(m)); return 0;
  }
  return DialogWithHelp::OnMessage(m);
}

void VOLAPGroupFieldsDialog::add(int place) {
  // The list of fields keeps its item, so the groups get a copy of their own.
  if (const VFieldListItem* field = fields_.GetItemOfRow(fields_.GetCurSel()))
    groups_.InsertItem(place, field->Clone());
}

// The finest generation comes first, since the last group is the outermost one.
void VOLAPGroupFieldsDialog::addAll() {
  // Appends copies of the fields to the groups already there. Then the whole list is emptied,
  // sorted and filled again, so an order that the user made by hand gives way to that of the
  // generations.
  for (int row = 0; row < fields_.GetCount(); ++row) groups_.AddItem(fields_.GetItemOfRow(row)->Clone());
  std::vector<std::unique_ptr<VFieldListItem>> items;
  while (groups_.GetCount() > 0) items.push_back(groups_.RemoveItem(0));
  // Sorts by falling generation, so 1, 3, 2 becomes 3, 2, 1. Items without a field count as 0 and
  // go to the end; equal ones keep their order.
  std::ranges::stable_sort(items, std::greater(), [this](const auto& item) {
    RDFieldDefinition* field = item->GetField();
    return field ? generationOf(field->GetName()) : int16_t(0);
  });
  for (auto& item : items) groups_.AddItem(std::move(item));
}

void VOLAPGroupFieldsDialog::drop(const VFieldDrag& drag) {
  const bool onGroups = groups_.GetWindowRect().contains(drag.current);
  // The place is -1 outside the groups and may also be negative where no row lies under the
  // pointer. add() takes -1 as "behind the last", whereas a move needs the count for that.
  const int place = onGroups ? ListBoxItemFromPoint(groups_, groups_.ScreenToClient(drag.current)) : -1;
  if (drag.source == &fields_) {
    if (onGroups) add(place);
  } else if (onGroups) {
    // Moves the selected row, not one named by the drag, so the dragged row has to be the selected
    // one.
    moveTo(place < 0 ? groups_.GetCount() : place);
  } else if (fields_.GetWindowRect().contains(drag.current)) {
    groups_.RemoveItem(groups_.GetCurSel());
  }
}

bool VOLAPGroupFieldsDialog::TransferData(bool save) {
  // If the base class refuses, the caller's vector keeps its content. Loading needs no work here
  // because SetupDialog has filled the lists.
  if (!DialogWithHelp::TransferData(save)) return false;
  if (!save) return true;
  chosen_.clear();
  for (int row = 0; row < groups_.GetCount(); ++row)
    if (RDFieldDefinition* field = groups_.GetItem(row)->GetField()) chosen_.push_back(field);
  return true;
}

// The last field's group becomes the outermost. Those of other fields stay where they are.
void orderGroups(QMOwnerArray<GroupWizardInfo>& groups, const std::vector<RDFieldDefinition*>& fields) {
  // Needs a group for each of the fields, since neither of the searching loops below looks for the
  // end of the list. askForGroupFields inserts the missing groups first.
  const auto fieldOf = [&](int32_t place) {
    return groups[place]->options.GetConditionField();
  };
  int32_t place = 0;
  // Walks the places held by groups of these fields and fills them from the outside in. With
  // groups X, A, B and fields A, B, the first such place is 1; B is found at 2 and swapped with A,
  // which gives X, B, A.
  for (const RDFieldDefinition* field : fields | std::views::reverse) {
    while (!std::ranges::count(fields, fieldOf(place))) ++place;
    int32_t from = place;
    while (fieldOf(from) != field) ++from;
    if (from > place) {
      // The higher place is emptied first and filled last. That way neither removal shifts the
      // other place, and both groups land exactly where the other one stood.
      std::unique_ptr<GroupWizardInfo> inner = groups.RemoveAt(from), outer = groups.RemoveAt(place);
      groups.InsertAt(At{place}, std::move(inner));
      groups.InsertAt(At{from}, std::move(outer));
    }
    ++place;
  }
}

}  // namespace

bool askForGroupFields(CWnd* parent, OLAPGridExpertData& data, RDOlapDimensionFieldDefinition& dimension,
                       std::vector<RDFieldDefinition*>& fields) {
  QMOwnerArray<GroupWizardInfo>& groups = data.settings().groups;
  // Gives the group's place, or -1 if the field has none, as the last decrement still happens when
  // the search runs out.
  const auto findGroup = [&](const RDFieldDefinition* field) {
    int32_t place = groups.GetSize();
    while (place-- > 0 && groups[place]->options.GetConditionField() != field) {
    }
    return place;
  };
  // The list begins with the innermost group. The user may have moved the groups elsewhere.
  std::ranges::stable_sort(fields, std::greater(), findGroup);
  // The dialog overwrites the vector, so this copy is what tells later which fields were dropped.
  const std::vector<RDFieldDefinition*> before = fields;
  if (VOLAPGroupFieldsDialog(parent, data.report().GetFieldManager(), dimension, fields).DoModal() != IDOK)
    return false;
  // New groups go to the front one after the other, so that of the last new field ends up
  // outermost among them.
  for (RDFieldDefinition* field : fields)
    if (findGroup(field) < 0)
      groups.InsertAt(At{0}, std::make_unique<GroupWizardInfo>(RDGroupOptions(field)));
  // Looks just at fields that were chosen before, which spares the groups of other dimensions and
  // those made elsewhere.
  for (const RDFieldDefinition* field : before)
    if (const int32_t place = findGroup(field); place >= 0 && !std::ranges::count(fields, field))
      groups.DeleteAt(place);
  orderGroups(groups, fields);
  return true;
}

}  // namespace vr
