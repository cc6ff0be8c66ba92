/*
 * Lets the user swap the cube of an OLAP grid and enters the choice in the report. The dialog
 * works on its own copy of the present cube's texts and on a connection; logging on replaces both,
 * and the combo box supplies the cube's name. The report is touched only after OK, when
 * askForOlapCube calls AddCube on the closed dialog.
 */
#include "designer/olap/change_cube_dialog.h"

#include "designer/controls/dialog_with_help.h"
#include "designer/olap/cube_log_on.h"
#include "dialogs/olap-cube.h"

namespace vr {
namespace {

class VOLAPChangeCubeDialog : public DialogWithHelp {
 public:
  // Without a connection, the dialog shows the present cube alone.
  VOLAPChangeCubeDialog(CWnd* parent, RDOlapCubeInfo* present) : DialogWithHelp(parent, kTemplate) {
    if (!present) return;
    texts_ = present->GetTexts();
    static_cast<void>(present->Connect(connection_));
  }
  RDOlapCubeInfo* AddCube(RDReportDefinition& report) const {
    return AddCubeFromTexts(report, texts_, connection_);
  }

 private:
  using enum changeCubeDialog::Id;

  void SetupDialog() override {
    DialogWithHelp::SetupDialog();
    if (!texts_.cubeName.empty()) fillCubes();
  }
  void DoDataExchange(CDataExchange& x) override {
    DialogWithHelp::DoDataExchange(x);
    if (x.save) return;
    setText(kType, texts_.databaseType);
    setText(kDatabase, texts_.databaseName);
  }
  void UpdateControls() override {
    // Kept in texts_ because AddCube runs after DoModal has returned and reads the name from
    // there.
    texts_.cubeName = text(kCube);
    enable(IDOK, !texts_.cubeName.empty());
  }
  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      case command(kLogOn): logOn(); return 0;
    }
    return DialogWithHelp::OnMessage(m);
  }

  void fillCubes() {
    if (auto e = FillCubeComboBox(control<CComboBox>(kCube), connection_.get(), texts_.cubeName))
      QMReportError(e, this);
  }
  void logOn() {
    // A local connection, so that a failed or cancelled log-on leaves the one in use as it was.
    ComPtr<IOlapConnection> connection;
    if (auto e = LogOnToOLAPDatabase(this, OlapLogOnMode::Ask, texts_, connection)) {
      QMReportUnlessCancelled(e, this);
      return;
    }
    connection_ = std::move(connection);
    // The old name belongs to the old database; an empty one makes fillCubes select the first
    // cube.
    texts_.cubeName.clear();
    fillCubes();
    UpdateData(false);
  }

  OlapCubeTexts texts_;
  ComPtr<IOlapConnection> connection_;
};

}  // namespace

RDOlapCubeInfo* askForOlapCube(CWnd* parent, RDReportDefinition& report, RDOlapCubeInfo* present) {
  VOLAPChangeCubeDialog dialog(parent, present);
  return dialog.DoModal() == IDOK ? dialog.AddCube(report) : nullptr;
}

}  // namespace vr
