// Which cube the grid shows. Only for a new grid can the user choose it.
#include <filesystem>

#include "designer/olap/cube_log_on.h"
#include "designer/olap/expert/expert_page.h"
#include "designer/olap/pages/import_grid_format.h"
#include "dialogs/olap-cube.h"
#include "platform/window/controls.h"
#include "platform/window/wait_cursor.h"
#include "report/definition/report_definition.h"

namespace vr {
namespace {

// The expert's page for the cube. Its state is texts_ and connection_: RefreshPage fills them from
// the grid's cube or from the start data, logOn replaces them, and ApplyPage hands them to the
// report. A new grid gets its cube there, while one that exists is only connected.
class VOLAPCubePage : public VOLAPExpertPage {
 public:
  VOLAPCubePage(CWnd* expert, OLAPGridExpertData& data) : VOLAPExpertPage(kTemplate, expert, data) {}
  ErrorCode RefreshPage() override;

 private:
  using enum cubePage::Id;

  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  ErrorCode ApplyPage() override;
  bool IsReady() const override { return connection_ && !texts_.cubeName.empty(); }

  void showTexts();
  void report(ErrorCode);
  ErrorCode logOn(OlapLogOnMode);
  ErrorCode fillCubes();
  ErrorCode importLayout(const OlapExpertStart&);

  OlapCubeTexts texts_;
  ComPtr<IOlapConnection> connection_;
};

// A cube that cannot be reached leaves the page open, so that the user can choose another.
ErrorCode VOLAPCubePage::RefreshPage() {
  const CWaitCursor wait;
  if (RDOlapCubeInfo* cube = data().GetCube()) {
    texts_ = cube->GetTexts();
    showTexts();
    const ErrorCode failure = cube->Connect(connection_);
    report(failure ? failure : fillCubes());
  } else if (const OlapExpertStart start = data().TakeStart(); !start.connectionString.empty()) {
    texts_.databaseName = start.databaseName;
    texts_.databaseType = start.databaseType;
    // The driver's path is not set here, since logOn finds it either way: the component's own
    // library, or that of the type the user picks.
    texts_.connectionString = start.connectionString;
    report(logOn(OlapLogOnMode::Stored));
    // After a successful logOn the name is that of the first cube. An empty name means that the
    // log-on or the listing failed, so there is no cube to lay out.
    if (!start.layoutFile.empty() && !texts_.cubeName.empty() && CanImportOLAPGridFormat())
      report(importLayout(start));
  }
  UpdateControls();
  return 0;
}

void VOLAPCubePage::showTexts() {
  setText(kType, texts_.databaseType);
  setText(kDatabase, texts_.databaseName);
}

void VOLAPCubePage::UpdateControls() {
  show(kLogOn, data().IsNewGrid());
}

intptr_t VOLAPCubePage::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kLogOn): report(logOn(OlapLogOnMode::Ask)); return 0;
    case command(kCube, CBN_SELCHANGE): texts_.cubeName = text(kCube); return 0;
  }
  return VOLAPExpertPage::OnMessage(m);
}

void VOLAPCubePage::report(ErrorCode failure) {
  QMReportUnlessCancelled(failure, this);
}

ErrorCode VOLAPCubePage::logOn(OlapLogOnMode mode) {
  ComPtr<IOlapConnection> opened;
  // Until this succeeds texts_ and connection_ stay as they were, so a cancelled log-on changes
  // nothing on the page.
  if (auto e = LogOnToOLAPDatabase(this, mode, texts_, opened)) return e;
  connection_ = std::move(opened);
  texts_.cubeName.clear();
  showTexts();
  // A failure is held back until the wizard has been told, because the old connection is gone even
  // if the new cubes cannot be listed.
  const ErrorCode failure = fillCubes();
  SendWizardCommand(GetParent(), /*enableFinish=*/false);  // Another cube has no rows and columns yet.
  return failure;
}

// A grid that exists keeps its cube.
ErrorCode VOLAPCubePage::fillCubes() {
  const ErrorCode failure = FillCubeComboBox(
      control<CComboBox>(kCube), data().IsNewGrid() ? connection_.get() : nullptr, texts_.cubeName);
  // Read back because the list may have made the choice itself: after logOn the name passed in is
  // empty, and the first cube gets selected.
  texts_.cubeName = text(kCube);
  return failure;
}

ErrorCode VOLAPCubePage::importLayout(const OlapExpertStart& start) {
  // Puts the cube into the expert's data before the layout is imported into the same data.
  if (auto e = ApplyPage()) return e;
  std::string path = start.layoutFile;
  if (auto e = ImportOLAPGridFormat(this, data(), path)) return e;
  std::error_code failure;  // A file that cannot be deleted does no harm.
  // Reached only after a successful import; a failed one keeps the file.
  if (start.deletesFile) std::filesystem::remove(path, failure);
  // Posted, not sent, so that RefreshPage can end before the expert acts on it.
  if (start.finishes) GetParent()->PostMessage(OLAP_EXPERT_FINISH);
  return 0;
}

ErrorCode VOLAPCubePage::ApplyPage() {
  if (!data().IsNewGrid()) return data().GetCube()->Connect(connection_);
  RDOlapCubeInfo* chosen =
      texts_.cubeName.empty() ? nullptr : AddCubeFromTexts(data().report(), texts_, connection_);
  return chosen ? data().SetCube(*chosen) : 0;
}

}  // namespace

VWizardPageDialog* makeOlapCubePage(CWnd* expert, OLAPGridExpertData& data) {
  return new VOLAPCubePage(expert, data);
}

}  // namespace vr
