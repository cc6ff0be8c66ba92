/*
 * Lets the user arrange the records of a group as a tree, in which a parent ID field names the
 * record above. The dialog shows one group at a time: shown_ says whose settings the controls
 * hold, and DoDataExchange moves them to or from that group's entry. Changing rows therefore saves
 * the old group before shown_ moves on. The entries are copies of the groups' settings, and only
 * after OK are they compared with the report and submitted as one composite command.
 */
#include "designer/sorting/hierarchy_dialog.h"

#include "designer/common/measurement.h"
#include "designer/fields/field_combo_box.h"
#include "dialogs/groups.h"
#include "framework/app/message.h"
#include "framework/dialogs/dialog.h"
#include "framework/draw/draw_context.h"
#include "platform/window/message_box.h"
#include "report/bands/areas.h"
#include "report/commands/command_groups.h"
#include "report/commands/groups/group_commands.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_definition.h"
#include "text_ids.h"

namespace vr {
namespace {

// What the user makes of a group. Its own field is the one that identifies a record in the tree.
struct HierarchicalGroupOptions {
  explicit HierarchicalGroupOptions(const RDGroupAreaPair& pair)
      : group(pair), options(pair.GetGroupOptions()), indent(pair.groupIndent) {}

  RDFieldDefinition* GetInstanceField() const { return options.GetConditionField(); }
  std::string GetInstanceFieldName() const {
    return GetInstanceField() ? FieldDisplayName(*GetInstanceField(), false) : "";
  }

  // The report's own group, which stays as it is during editing; the command is built against it.
  const RDGroupAreaPair& group;
  RDGroupOptions options;
  int32_t indent;  // twips, of each level
};
using HierarchicalGroups = QMOwnerArray<HierarchicalGroupOptions>;

class HierarchicalGroupDialog : public QMDialog {
 public:
  HierarchicalGroupDialog(CWnd* parent, HierarchicalGroups& groups)
      : QMDialog(kTemplate, parent), groups_(groups) {}

  // Lists the fields that can name a parent. Without any, no parent can be chosen.
  ErrorCode ListFields(RDFieldManager&);

 private:
  using enum hierarchyDialog::Id;

  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  bool ValidateChanges(uintptr_t) override;

  void exchangeGroup(CDataExchange&, HierarchicalGroupOptions&);
  void fillParents(const HierarchicalGroupOptions*);
  bool isOffered(int32_t item, const HierarchicalGroupOptions&) const;
  void dropPrompt();
  void changeGroup();
  void showGroup(int row);

  HierarchicalGroups& groups_;
  // The parent list's rows hold the addresses of these items. Being declared before parentId_,
  // they are destroyed after it.
  FieldItems fields_;
  QMExtentListBox list_;
  FieldComboBox parentId_{this, kParentId};
  int shown_ = -1;  // the row of the group that the controls show
};

ErrorCode HierarchicalGroupDialog::ListFields(RDFieldManager& fields) {
  FieldList list;
  if (auto e = FieldListBuilder(fields, list, {.restrict = true}).BuildFieldListWithDatabase()) return e;
  addFieldItems(fields_, fields, list);
  return 0;
}

bool HierarchicalGroupDialog::OnInitDialog() {
  list_.SubclassDlgItem(kGroups, *this);
  parentId_.Setup();
  parentId_.onMove = [this](VFieldListItem*, VFieldListItem*) {
    dropPrompt();
  };
  for (const auto& group : groups_) list_.AddString(group->GetInstanceFieldName());
  list_.SetCurSel(0);
  // DoDataExchange goes by shown_, so it is set before the base class takes over. Without groups
  // the list has no selection, and shown_ stays -1.
  shown_ = list_.GetCurSel();
  return QMDialog::OnInitDialog();
}

void HierarchicalGroupDialog::UpdateControls() {
  enable({kInstanceIdLabel, kParentIdLabel, kParentId, kIndentLabel, kIndent, kIndentUnit},
         shown_ >= 0 && isChecked(kHierarchical));
}

intptr_t HierarchicalGroupDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kGroups, LBN_SELCHANGE): changeGroup(); return 0;
    case command(kParentId, CBN_SELCHANGE):
    case command(kParentId, CBN_DROPDOWN): dropPrompt(); return 0;
  }
  return QMDialog::OnMessage(m);
}

// ---- The groups

void HierarchicalGroupDialog::showGroup(int row) {
  list_.SetCurSel(row);
  // This must precede UpdateData, which would otherwise fill the controls from the previous group.
  shown_ = row;
  UpdateData(false);
}

// While a value is refused, the group that it belongs to stays selected, as it does after a click below all.
void HierarchicalGroupDialog::changeGroup() {
  const int row = list_.GetCurSel();
  // During this UpdateData shown_ still names the old group, so the values go to the group they
  // were entered for.
  if (row >= 0 && UpdateData(true)) return showGroup(row);
  list_.SetCurSel(shown_);
}

bool HierarchicalGroupDialog::ValidateChanges(uintptr_t) {
  // Each group is checked, not just the one on show. The first that is hierarchical but has no
  // parent field is brought up, so that the user sees which one the message means.
  for (int32_t row = 0; row < groups_.GetSize(); ++row) {
    const RDGroupOptions& options = groups_[row]->options;
    if (!options.hierarchical || options.GetParentIdField()) continue;
    showGroup(row);
    QMMessageBoxFmt(this, textId::invalidHierarchicalSettings, textId::parentIdFieldMissing,
                    MB_OK | MB_ICONEXCLAMATION);
    return false;
  }
  return true;
}

// ---- The settings of one

void HierarchicalGroupDialog::DoDataExchange(CDataExchange& x) {
  DDX_MeasurementUnit(x, kIndentUnit);
  if (shown_ >= 0) return exchangeGroup(x, *groups_[shown_]);
  if (!x.save) fillParents(nullptr);
}

void HierarchicalGroupDialog::exchangeGroup(CDataExchange& x, HierarchicalGroupOptions& group) {
  RDGroupOptions& options = group.options;
  // The check box is exchanged first, because the rest depends on it when saving.
  DDX_Check(x, kHierarchical, options.hierarchical);
  if (!x.save) {
    setText(kInstanceId, group.GetInstanceFieldName());
    fillParents(&group);
  } else if (!options.hierarchical) {
    // A group that is no longer hierarchical keeps no traces of the tree, and the indent is not
    // checked, since its control is disabled.
    options.SetInstanceIdField(nullptr);
    options.SetParentIdField(nullptr);
    group.indent = 0;
    return;
  }

  // Four inches, which is 4 * 1440 = 5760 twips.
  constexpr int32_t kWidestIndent = 4 * kTwipsPerInch;
  // A group that is not hierarchical shows an indent of 0, whatever it has stored.
  int32_t indent = x.save || options.hierarchical ? group.indent : 0;
  DDX_Measurement(x, kIndent, indent);
  DDV_MeasurementRange(x, indent, 0, kWidestIndent);
  if (!x.save) return;
  group.indent = std::min(indent, kWidestIndent);
  // The group's own field identifies the record; the user chooses only the parent field.
  options.SetInstanceIdField(group.GetInstanceField());
  // A parent that the list does not offer stays until the user chooses another.
  if (VFieldListItem* item = parentId_.GetSelectedItem()) options.SetParentIdField(item->GetField());
}

// ---- The fields that can name a parent

bool HierarchicalGroupDialog::isOffered(int32_t i, const HierarchicalGroupOptions& group) const {
  using enum VFieldListItem::Kind;
  VFieldListItem& item = *fields_[i];
  switch (item.GetKind()) {
    case Blank: {  // It separates the report's fields from the tables, if there are any of the former.
      const VFieldListItem* last = parentId_.GetItem(parentId_.GetCount() - 1);
      return last && last->GetKind() != ReportFieldsHeading;
    }
    // The heading appears only if a report field follows it in the full list, even if that field
    // is then rejected by its type.
    case ReportFieldsHeading: return i + 1 < fields_.GetSize() && fields_[i + 1]->IsReportField();
    case Table: return true;
    case DatabaseField:
    case ReportField:
      // A parent ID is compared with the IDs of other records, so its type must match. The field
      // itself is left out, as each record would be its own parent. The caller makes sure that the
      // group has a field.
      return item.GetValueType() == group.GetInstanceField()->GetValueType() &&
             !item.StandsFor(*group.GetInstanceField());
    default: return false;
  }
}

// The first row asks for a choice, until there is one.
void HierarchicalGroupDialog::fillParents(const HierarchicalGroupOptions* group) {
  parentId_.ResetContent();
  // The rows must be added in the order of fields_, because isOffered looks at the last row to
  // decide about a blank one. A group without a field gets no rows here.
  for (int32_t i = 0; group && group->GetInstanceField() && i < fields_.GetSize(); ++i)
    if (isOffered(i, *group))
      parentId_.SetItemData(parentId_.AddString(fields_[i]->GetCaption()),
                            reinterpret_cast<uintptr_t>(fields_[i]));
  const RDFieldDefinition* chosen = group ? group->options.GetParentIdField() : nullptr;
  const int row = chosen ? parentId_.FindField(*chosen) : -1;
  // The prompt is inserted without item data, which is how dropPrompt tells it from a field. It
  // also appears when the stored parent is not among the rows offered.
  if (row < 0)
    parentId_.InsertString(0, resourceText(group ? textId::selectField : textId::selectInstanceIdField));
  // This marks the parent found, or the prompt in row 0 when row is -1.
  parentId_.SetCurSel(std::max(row, 0));
  parentId_.RecalcExtent();
}

void HierarchicalGroupDialog::dropPrompt() {
  // Only the prompt has no item, so a second call deletes nothing more.
  if (parentId_.GetCount() > 0 && !parentId_.GetItem(0)) parentId_.DeleteString(0);
  parentId_.NormalizeSelection(/*forward=*/true);
}

}  // namespace

ErrorCode ChangeReportHierarchicalOptions(CWnd* parent, RDReportDocument& document) {
  RDReportDefinition& report = *document.GetReportDefinition();
  HierarchicalGroups groups;
  for (uint16_t n = 0; const RDGroupAreaPair* group = report.GetGroupAreaPair(n); ++n)
    groups.Add(std::make_unique<HierarchicalGroupOptions>(*group));

  HierarchicalGroupDialog dialog(parent, groups);
  // A failure is reported, but the dialog still opens, so that other settings can be changed.
  if (auto e = dialog.ListFields(report.GetFieldManager())) QMReportError(e, parent);
  if (dialog.DoModal() != IDOK) return 0;

  auto change = std::make_unique<QMCompositeCommand>(document, textId::changeHierarchicalOptions);
  for (const auto& edited : groups) {
    const RDGroupAreaPair& group = edited->group;
    // The options and the indent come from the dialog, the other two settings from the group
    // itself. A group for which nothing differs adds no command.
    auto one = std::make_unique<ChangeGroupCommand>(
        document, group,
        ChangeGroupCommand::Change{edited->options, group.repeatGroupHeader, group.keepGroupTogether,
                                   edited->indent});
    if (one->ChangesValue()) change->Add(std::move(one));
  }
  // If no group has changed, nothing is submitted and the answer is 0, as after Cancel.
  return change->IsEmpty() ? ErrorCode(0) : document.ConfirmAndSubmitCommand(std::move(change));
}

}  // namespace vr
