/*
 * Edits how many of the highest and lowest members of one cube dimension a report shows. ReadTopN
 * finds the setting among a set of fields, TopNEditor lets the user change it, and WriteTopN moves
 * it from the old dimension to the new one in the database. The editor serves both as a page of
 * the report expert, where it changes the expert's settings directly, and as a dialog for an
 * existing report, where a changed setting is submitted as a command.
 */
#include "designer/olap/members/top_n.h"

#include <algorithm>

#include "database/definition/database_definition.h"
#include "designer/olap/members/member_change.h"
#include "designer/sorting/group_sort_expert.h"
#include "dialogs/top-n.h"
#include "framework/app/message.h"
#include "framework/dialogs/dialog.h"
#include "olap/outline/olap_database.h"
#include "platform/window/controls.h"
#include "platform/window/message_box.h"
#include "report/bands/areas.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/database_field.h"
#include "text_ids.h"

namespace vr {
namespace {

// Null for a field that is no dimension of a cube. The driver says which columns are dimensions.
RDOLAPDatabaseFieldDefinition* dimensionIn(const FieldReference& reference) {
  // An empty reference is allowed: the cast of a null pointer gives null.
  auto* column = dynamic_cast<RDOLAPDatabaseFieldDefinition*>(reference.get());
  return column && column->IsColumnPropertySet() ? column : nullptr;
}

// The dimension must have a database definition, which is not checked here.
DBOpenedDatabase& databaseOf(const RDOLAPDatabaseFieldDefinition& dimension) {
  return dimension.GetDatabaseDefinition()->GetOpenedDatabase();
}

// The page and the dialog are this class, each over a base of its own.
template <class Base>
class TopNEditor : public Base {
 protected:
  using enum topMembersPage::Id;

  // Keeps the fields that are dimensions, each once, so a field that stands twice in the report
  // gets one row. The setting belongs to the caller and is changed in place when the data is
  // saved. The list is filled later, in DoDataExchange, since no window exists yet.
  TopNEditor(uint16_t dialog, CWnd* parent, std::span<const FieldReference> fields, OlapTopNSetting& setting)
      : Base(dialog, parent), setting_(setting) {
    for (const FieldReference& field : fields)
      if (RDFieldDefinition* dimension = dimensionIn(field);
          dimension && std::ranges::find(dimensions_, dimension, &FieldReference::get) == dimensions_.end())
        dimensions_.emplace_back(nullptr, dimension, CountedAs::Hold);
  }

  void DoDataExchange(CDataExchange& x) override {
    if (!x.save) {
      // The rows must keep the order of dimensions_, because saving uses the selected row as an
      // index into it.
      for (const FieldReference& dimension : dimensions_) list().AddString(dimension->GetFormulaName());
      const auto chosen = std::ranges::find(dimensions_, setting_.field.get(), &FieldReference::get);
      list().SetCurSel(chosen == dimensions_.end() ? -1 : int(chosen - dimensions_.begin()));
      // The boxes are not stored but follow from the numbers: with 5 and 0, the top box is checked
      // and the bottom one is not.
      this->setChecked(kHasTop, setting_.first != 0);
      this->setChecked(kHasBottom, setting_.second != 0);
    }
    // The numbers are read whether or not their boxes are checked. This works because toggle and
    // forgetCounts put "0" into the field whenever they deal with an unchecked box.
    DDX_Number(x, kTop, setting_.first);
    DDX_Number(x, kBottom, setting_.second);
    // Without a selected row the field becomes null, for which WriteTopN sets nothing, whatever
    // the numbers are.
    if (x.save) setting_.field.Set(isChosen() ? dimensions_[size_t(list().GetCurSel())].get() : nullptr);
  }
  void UpdateControls() override {
    const bool hasTop = this->isChecked(kHasTop), hasBottom = this->isChecked(kHasBottom);
    this->enable({kTop, kTopLabel}, hasTop);
    this->enable({kBottom, kBottomLabel}, hasBottom);
    this->show(kAnd, hasTop && hasBottom);
  }
  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      // The numbers belong to one dimension, so choosing another starts again from none.
      case command(kDimensions, CBN_SELCHANGE): forgetCounts(); return 0;
      case command(kHasTop): toggle(kHasTop, kTop, textId::topDimensionNeeded); return 0;
      case command(kHasBottom): toggle(kHasBottom, kBottom, textId::bottomDimensionNeeded); return 0;
    }
    return Base::OnMessage(m);
  }

 private:
  // Base is a template parameter, so its members are found only through this->, and the member
  // template also needs the word template.
  CComboBox& list() { return this->template control<CComboBox>(kDimensions); }
  bool isChosen() { return list().GetCurSel() >= 0; }

  // Setting a check box from code sends no click, so toggle does not run and the numbers must be
  // reset here too.
  void forgetCounts() {
    for (const uint16_t box : {kHasTop, kHasBottom}) this->setChecked(box, false);
    for (const uint16_t count : {kTop, kBottom}) this->setText(count, "0");
  }
  void toggle(uint16_t box, uint16_t count, uint32_t dimensionNeeded) {
    if (!this->isChecked(box))
      this->setText(count, "0");
    else if (!isChosen())
      applicationMessageBox(resourceText(dimensionNeeded), MB_OK, this);
  }

  OlapTopNSetting& setting_;
  std::vector<FieldReference> dimensions_;  // by the rows of the list
};

// The editor as a page of the expert. It adds a button that opens the sorting of groups, which is
// of use only if some group has summaries.
class VEssbaseTopNDialog : public TopNEditor<VWizardPageDialog> {
 public:
  VEssbaseTopNDialog(CWnd* expert, ReportExpertInfo& settings)
      : TopNEditor(kTemplate, expert, settings.fields, settings.olapTopN), settings_(settings) {}

 private:
  using enum topMembersPage::Id;

  void UpdateControls() override {
    TopNEditor::UpdateControls();
    enable(kGroupSort, std::ranges::any_of(settings_.groups,
                                           [](const auto& group) { return !group->summaries.IsEmpty(); }));
  }
  intptr_t OnMessage(const Msg& m) override {
    if (m.key() != command(kGroupSort)) return TopNEditor::OnMessage(m);
    RunTopNSortDialog(this, settings_.groups);
    return 0;
  }

  ReportExpertInfo& settings_;
};

// The editor as a dialog of its own. The base class finds its controls by the ids of
// topMembersPage, so the template of this dialog must use the same ids for them.
class VEssbaseTopNDialog2 : public TopNEditor<QMDialog> {
 public:
  VEssbaseTopNDialog2(CWnd* parent, std::span<const FieldReference> fields, OlapTopNSetting& setting)
      : TopNEditor(kTemplate, parent, fields, setting) {}

 private:
  using enum topMembersDialog::Id;
};

// Looks through the sections of the details for field objects and passes over those without a
// definition. A field may appear more than once in the result; the editor sorts that out.
std::vector<FieldReference> fieldsOfDetails(const RDReportDefinition& report) {
  std::vector<FieldReference> fields;
  for (const auto& section : report.GetDetailArea()->GetHeaderArea().GetSections())
    for (const auto& object : section->GetObjects())
      if (object->IsFieldObject() && object->GetFieldDefinition())
        fields.emplace_back(nullptr, object->GetFieldDefinition(), CountedAs::Hold);
  return fields;
}

}  // namespace

// With fields A (0 and 0) and B (5 and 0), A is passed over and the result is B with 5 and 0. If
// no field has numbers, the field of the result stays empty.
OlapTopNSetting ReadTopN(std::span<const FieldReference> fields) {
  OlapTopNSetting setting;
  for (const FieldReference& field : fields) {
    RDOLAPDatabaseFieldDefinition* dimension = dimensionIn(field);
    OLAPDatabase::TopN counts;
    // Any code but 0 from GetOptions is a failure. Such a field is skipped without a message, as
    // if it had no setting.
    if (!dimension || OLAPDatabase::GetOptions(databaseOf(*dimension), dimension->GetFieldHandle(), counts))
      continue;
    if (counts.top == 0 && counts.bottom == 0) continue;
    setting.field.Set(dimension);
    setting.first = counts.top;
    setting.second = counts.bottom;
    break;
  }
  return setting;
}

// The old setting is removed first. When both settings name the same dimension, the reverse order
// would wipe out the new numbers. If the removal fails, nothing new is set; if there is no new
// dimension, the removal is all that happens.
ErrorCode WriteTopN(const OlapTopNSetting& before, const OlapTopNSetting& now) {
  if (const auto* dimension = dimensionIn(before.field))
    if (auto e = OLAPDatabase::ResetOptions(databaseOf(*dimension), dimension->GetFieldHandle())) return e;
  const auto* dimension = dimensionIn(now.field);
  return dimension ? OLAPDatabase::SetOptions(databaseOf(*dimension), dimension->GetFieldHandle(),
                                              {.top = now.first, .bottom = now.second})
                   : 0;
}

bool RunTopNDialog(CWnd* parent, RDReportDocument& report) {
  const std::vector<FieldReference> fields = fieldsOfDetails(*report.GetReportDefinition());
  // The fields are held by the vector above, so the dimensions that both settings refer to last
  // through the dialog and the command.
  const OlapTopNSetting before = ReadTopN(fields);
  OlapTopNSetting now = ReadTopN(fields);  // read again, since a setting cannot be copied
  if (VEssbaseTopNDialog2(parent, fields, now).DoModal() != IDOK) return false;
  // Compares the dimension by identity and both numbers, so that confirming without a change
  // submits no command.
  if (now.field.get() == before.field.get() && now.first == before.first && now.second == before.second)
    return false;
  const ErrorCode failure = report.SubmitCommand(
      std::make_unique<ChangeMembersCommand>(report, [&] { return WriteTopN(before, now); }));
  if (failure) QMReportError(failure, parent);
  return !failure;
}

VWizardPageDialog* makeExpertTopNPage(CWnd* expert, ReportExpertInfo& settings) {
  return new VEssbaseTopNDialog(expert, settings);
}

}  // namespace vr
