/*
 * Runs the dialogs in which the user picks tables, and adds each pick to a report or to a
 * dictionary. The functions that start a run note its options in adding_, disable the parent and
 * show either the explorer or the other dialogs in turn. Those dialogs call back through OpenFile
 * and OpenTable, which set added_ on success, while the explorer calls a listener that compares
 * table counts. added_ is cleared when a run starts and is the answer when it ends.
 */
#include "designer/fields/add_tables.h"

#include "database/access/tables/choose_tables.h"
#include "database/definition/database_definition.h"
#include "designer/database/choosers/database_file.h"
#include "designer/database/choosers/server_tables.h"
#include "designer/database/explorer/window/run_explorer.h"
#include "designer/fields/dictionary_tables.h"
#include "designer/olap/expert/log_on_dialog.h"
#include "framework/app/message.h"
#include "framework/options/options_store.h"
#include "platform/window/application.h"
#include "platform/window/window.h"

namespace vr {
namespace {

// Keeps a window disabled for as long as this object lives, also when a function returns early.
// Afterwards the window is enabled, whatever it was before. Null is allowed and does nothing.
class DisabledWindow {
 public:
  explicit DisabledWindow(CWnd* window) : window_(window) {
    if (window_) window_->EnableWindow(false);
  }
  ~DisabledWindow() {
    if (window_) window_->EnableWindow();
  }
  DisabledWindow(const DisabledWindow&) = delete;

 private:
  CWnd* const window_;
};

Rect movedTo(const Rect& rect, Point place) {
  return {place.x, place.y, place.x + rect.width(), place.y + rect.height()};
}

constexpr float kNoFraction = 0.01f;  // Fractions below this count as 0.

// One coordinate of a window of this length, which opened at `opened`.
int32_t placeOf(int32_t begin, int32_t end, float fraction, int32_t length, int32_t opened, int32_t screen) {
  // For a window from 100 to 500 and a dialog of length 300, fraction 2 gives 100 + 200 = 300, and
  // -4 gives 500 - 100 - 300 = 100. A fraction of 0 yields no usable quotient, but then neither
  // branch below converts it.
  const float part = float(end - begin) / fraction;
  if (fraction < -kNoFraction) return std::max(int32_t(float(end) + part - float(length)), 0);
  // Each branch guards the edge towards which it pushes the dialog: the one above keeps it from
  // going below 0, this one from passing the far end of the screen.
  if (fraction > kNoFraction) return std::min(int32_t(float(begin) + part), screen - length);
  return opened;
}

}  // namespace

// ---- The dialogs

bool VAddTableController::AddFromFiles(CWnd* parent, TableAdding adding) {
  if (!HasTarget()) return false;
  // The dialogs read these options through GetSingleAdd and GetRepeat, so they are set before the
  // run.
  adding_ = adding;
  return RunTableDialogs(parent, ChooseDatabaseFile, RunChooseSQLTableDialog);
}

bool VAddTableController::AddFromServers(CWnd* parent, TableAdding adding) {
  if (!HasTarget()) return false;
  adding_ = adding;
  return RunTableDialogs(parent, RunChooseSQLTableDialog, ChooseDatabaseFile);
}

bool VAddTableController::AddByDefaultType(CWnd* parent, bool single) {
  // `repeat` stays as the last call left it, and is false at first.
  const TableAdding adding{single, adding_.repeat};
  // 1: tables on servers
  return GetNewReportOptions().DefaultDataType == 1 ? AddFromServers(parent, adding)
                                                    : AddFromFiles(parent, adding);
}

bool VAddTableController::AddOLAPCubes(CWnd* parent, TableAdding adding) {
  if (!HasTarget()) return false;
  adding_ = adding;
  RunDialogs(parent, {RunOLAPLogOnDialog});
  // The parent is enabled again by now, since RunDialogs has returned; a disabled window could not
  // take the focus.
  if (parent) parent->SetFocus();
  return added_;
}

bool VAddTableController::RunTableDialogs(CWnd* parent, Dialog first, Dialog second) {
  // The explorer adds tables only to reports.
  if (report_ && !DataExplorerScope::IsTaken())
    RunExplorer(parent);
  else
    RunDialogs(parent, {first, second});
  return added_;
}

void VAddTableController::RunExplorer(CWnd* parent) {
  struct Listener final : DataExplorerListener {
    explicit Listener(VAddTableController& tables) : tables(tables) {}
    void OnTablesChanged(DBOpenedDatabase&) override {
      const uint16_t before = std::exchange(count, tables.report_->GetTableCount());
      // Once set, this stays. From 2 tables, adding one makes 3 and sets it; removing that one
      // brings the count back to 2, but the answer is still true.
      tables.added_ = tables.added_ || count > before;
      tables.OnTableOpened();
    }
    VAddTableController& tables;
    uint16_t count = tables.report_->GetTableCount();
  } listener(*this);
  const DisabledWindow disabled(parent);
  added_ = false;
  const ErrorCode failure = RunDataExplorerForReport(parent, report_->GetOpenedDatabase(), &listener);
  QMReportUnlessCancelled(failure, parent);
}

// The dialogs alternate: with two of them, rounds 0 and 2 show the first and round 1 the second.
// What an earlier round added still counts when a later one fails.
void VAddTableController::RunDialogs(CWnd* parent, std::vector<Dialog> inTurn) {
  const DisabledWindow disabled(parent);
  added_ = false;
  bool goOn = true;
  for (size_t round = 0; goOn; ++round) {
    if (!CanAdd()) return MessageBeep();
    // A dialog must ask for the next round each time; one that leaves this alone ends the loop.
    // Without `repeat` there is one round at most.
    goOn = false;
    const ErrorCode failure = inTurn[round % inTurn.size()](parent, *this, goOn);
    if (failure && failure != error::userCancelled) return QMReportError(failure, parent);
    goOn = goOn && adding_.repeat;
  }
}

// ---- What they ask for

void VAddTableController::OnTableOpened() const {
  if (onTableOpened) onTableOpened();
}

// This is stricter than HasTarget: a dictionary may have a view that can take no tables. It is
// asked before each round.
bool VAddTableController::CanAdd() const {
  return report_ || (view_ && canAddTablesTo(*catalog_, *view_));
}

bool VAddTableController::OpenFile(const std::string& path) {
  if (!HasTarget()) return false;
  // The report comes before the dictionary if both are set. AddTableAtLocation is passed on as the
  // error that the user has seen already, if it returns tableNotOpened.
  const bool opened =
      report_ ? AddToReport(report_->AddTableAtLocation({.location = path}), path, error::tableNotOpened)
              : AddToDictionary({.path = path});
  if (!opened) return false;
  // Cancelling counts as opened, so the directory is set then too.
  SetReportDirectory(path);
  return true;
}

bool VAddTableController::OpenTable(const std::string& location, TableKind kind, DBSessionHandle session) {
  if (!HasTarget()) return false;
  // A dictionary is given the path and the session, but not the kind.
  if (!report_) return AddToDictionary({.path = location, .session = session});
  return AddToReport(report_->AddTable({.session = session, .location = location, .kind = kind}), location);
}

// Cancelling is no failure, and adds nothing. The user has been told of the failure `shownBefore` already.
bool VAddTableController::AddToReport(ErrorCode result, const std::string& name, ErrorCode shownBefore) {
  // The listener is told before the result is looked at, so it hears of failures as well.
  OnTableOpened();
  added_ = added_ || !result;
  if (!result || result == error::userCancelled) return true;
  // Without `shownBefore`, which is then 0, every failure is shown, as a result of 0 has returned
  // above.
  if (result != shownBefore) showErrorCode(result, {name});
  return false;
}

// Reached without a report only, when the constructor has set catalog and view together. Unlike
// AddToReport, it calls the listener after success alone.
bool VAddTableController::AddToDictionary(const DBDataFileRequest& request) {
  if (!addTablesFromFile(nullptr, *catalog_, *view_, request)) return false;
  OnTableOpened();
  added_ = true;
  return true;
}

// ---- Places

void VPlacedAddTableController::PlaceWindow(CWnd& dialog) const {
  const Rect beside = beside_.GetWindowRect(), opened = dialog.GetWindowRect();
  const Point place{
      placeOf(beside.left, beside.right, across_, opened.width(), opened.left, GetSystemMetrics(SM_CXSCREEN)),
      placeOf(beside.top, beside.bottom, down_, opened.height(), opened.top, GetSystemMetrics(SM_CYSCREEN))};
  if (place != opened.topLeft()) dialog.MoveWindow(movedTo(opened, place));
}

void VPlacedAddTableController::RestorePosition() const {
  // The window keeps its present size. savedPosition is not cleared, so each dialog that closes
  // brings the window back there.
  if (savedPosition) beside_.MoveWindow(movedTo(beside_.GetWindowRect(), *savedPosition));
}

}  // namespace vr
