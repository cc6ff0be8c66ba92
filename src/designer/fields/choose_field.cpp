/*
 * Runs a modal dialog over a tree of fields and hands back the one that was confirmed. The listing
 * and the filter are set in the constructor, before the tree is filled at start-up. The selection
 * decides which buttons work, and chosen_ is set only in OnOK, so cancelling gives an empty
 * reference.
 */
#include "designer/fields/choose_field.h"

#include "designer/common/browse_field.h"
#include "designer/common/field_values.h"
#include "dialogs/choose-field.h"
#include "framework/dialogs/dialog.h"
#include "framework/dialogs/private_messages.h"

namespace vr {
namespace {

class ChooseFieldDialog : public QMDialog {
 public:
  ChooseFieldDialog(CWnd* parent, RDFieldManager& fields, const FieldQuestion& question)
      : QMDialog(kTemplate, parent), filler_(question.listing, question.options) {
    filler_.SetReport(&fields);
    filler_.SetFilter(question.offers);
  }
  FieldReference TakeChosen() { return std::move(chosen_); }

 private:
  using enum chooseFieldDialog::Id;

  bool OnInitDialog() override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  void OnOK() override;

  // Null: the user has selected nothing, or a table.
  RDFieldDefinition* selectedField() const;

  VFieldTreeFiller filler_;
  // The tree is constructed with filler_, which must therefore be declared before it.
  VSimpleTree tree_{filler_};
  FieldReference chosen_;
};

bool ChooseFieldDialog::OnInitDialog() {
  tree_.SubclassDlgItem(kFields, *this);
  // A failure is reported, but the dialog still opens.
  if (auto e = filler_.Fill(tree_)) QMReportError(e, this);
  return QMDialog::OnInitDialog();
}

RDFieldDefinition* ChooseFieldDialog::selectedField() const {
  auto* item = reinterpret_cast<VFieldListItem*>(tree_.GetItemData(tree_.GetSelectedItem()));
  // GetField may make the report's field, as VDBFieldItem does, so merely selecting a column can
  // be enough to create its definition.
  return item && item->IsFieldItem() ? item->GetField() : nullptr;
}

void ChooseFieldDialog::UpdateControls() {
  const RDFieldDefinition* field = selectedField();
  enable(IDOK, field);
  enable(kBrowse, field && CanBrowseField(*field));
}

intptr_t ChooseFieldDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case QM_TREE_DOUBLE_CLICK:
      // A double click does not go through the OK button, which may be disabled, so it needs its
      // own test.
      if (selectedField()) OnOK();
      return 0;
    case command(kBrowse):
      if (RDFieldDefinition* field = selectedField()) BrowseFieldData(this, *field);
      return 0;
  }
  return QMDialog::OnMessage(m);
}

void ChooseFieldDialog::OnOK() {
  chosen_.Set(selectedField());
  QMDialog::OnOK();
}

}  // namespace

FieldReference ChooseField(CWnd* parent, RDFieldManager& fields, const FieldQuestion& question) {
  ChooseFieldDialog dialog(parent, fields, question);
  dialog.DoModal();
  return dialog.TakeChosen();
}

}  // namespace vr
