/*
 * Shows the drivers a database uses and those it could get, and records the user's wish on OK. The
 * choices are gathered once, when the dialog is constructed. The target list is filled from the
 * offers in their order, and OnOK uses the selected row as an index into them, so both must stay
 * in step.
 */
#include "designer/database/options/convert_driver.h"

#include "database/access/driver_change.h"
#include "dialogs/convert-database-driver.h"
#include "framework/dialogs/dialog.h"
#include "platform/window/controls.h"

namespace vr {
namespace {

class VConvertDriverDialog : public QMDialog {
 public:
  VConvertDriverDialog(CWnd* parent, DBOpenedDatabase& database)
      : QMDialog(kTemplate, parent), database_(database), choices_(DBDefListDriverChoices(database)) {}

 private:
  using enum convertDriverDialog::Id;

  bool OnInitDialog() override {
    setText(kFrom, choices_.usedNames + choices_.usedTypes);
    auto& targets = control<CComboBox>(kTo);
    for (const DBDriverChoices::Offer& offer : choices_.offers)
      targets.AddString(offer.name + offer.typeName);
    // With -1 the list starts without a selection.
    targets.SetCurSel(choices_.selected ? int(*choices_.selected) : -1);
    setChecked(kConvert, choices_.requested);
    // The lists are open at first, whatever the box shows. From its first click on they follow it.
    if (database_.HasDocument()) enable({kConvert, kFromLabel, kToLabel, kFrom, kTo}, false);
    return QMDialog::OnInitDialog();
  }

  intptr_t OnMessage(const Msg& m) override {
    if (m.key() != command(kConvert)) return QMDialog::OnMessage(m);
    enable({kFromLabel, kToLabel, kFrom, kTo}, isChecked(kConvert));
    return 0;
  }

  void OnOK() override {
    const int target = selectedRow(kTo);
    // Without a selected row the name is empty. The state of the box is passed separately, so a
    // chosen name is handed over even when conversion is not wanted.
    DBOptionsSetNamedValue(database_, isChecked(kConvert),
                           target < 0 ? std::string() : choices_.offers[size_t(target)].name);
    EndDialog(IDOK);
  }

  DBOpenedDatabase& database_;
  const DBDriverChoices choices_;
};

}  // namespace

bool RunConvertDatabaseDriverDialog(CWnd* parent, DBOpenedDatabase& database) {
  return VConvertDriverDialog(parent, database).DoModal() == IDOK;
}

}  // namespace vr
