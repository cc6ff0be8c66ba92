// Lets the user add tables to a report, or to a dictionary.
//
//   VPlacedAddTableController tables_{database, *this, -3.5f, 2};  // its dialogs open beside this window
//   if (tables_.AddFromFiles({.repeat = true})) fillTables();
//
// The dialogs call the controller: when they open and close, and for each table that the user picks.
#pragma once
#include <functional>
#include <optional>

#include "database/access/registry/session_handle.h"
#include "database/drivers/driver_api.h"
#include "framework/base/error.h"
#include "platform/base/types.h"

namespace vr {

class CWnd;
class DBDatabaseDefinition;
class DictStoredCatalog;
class DictView;
struct DBDataFileRequest;

struct TableAdding {
  bool single = false;  // A dialog closes after the first table.
  bool repeat = false;  // When a dialog ends, the user can go on with another source.
};

class VAddTableController {
 public:
  // The tables go to this report; without one, nothing is added.
  explicit VAddTableController(DBDatabaseDefinition* report) : report_(report) {}
  VAddTableController(DictStoredCatalog& catalog, DictView& view) : catalog_(&catalog), view_(&view) {}
  virtual ~VAddTableController() = default;
  void SetTarget(DBDatabaseDefinition* report) { report_ = report; }

  // A table has come or gone, or could not be opened. The dialog is still open.
  std::function<void()> onTableOpened;

  // All answer whether something was added. The parent is disabled meanwhile. What a dialog can't do is
  // shown. Reports get their tables from the explorer. While that serves another window, and for
  // dictionaries, the other dialogs take turns.
  bool AddFromFiles(CWnd* parent, TableAdding);
  bool AddFromServers(CWnd* parent, TableAdding);
  bool AddOLAPCubes(CWnd* parent, TableAdding);  // Only tests call it.
  bool AddByDefaultType(CWnd* parent, bool single);  // begins with what the user's options name

  // ---- For the dialogs
  bool GetSingleAdd() const { return adding_.single; }
  bool GetRepeat() const { return adding_.repeat; }
  virtual bool CanAdd() const;
  virtual void OnDialogOpened(CWnd& dialog) {}
  virtual void OnDialogClosing() {}
  // False: it could not be opened, and the user has been told.
  bool OpenFile(const std::string& path);
  bool OpenTable(const std::string& location, TableKind, DBSessionHandle);

 private:
  // Sets `goOn` when the user asks for another source.
  using Dialog = ErrorCode (*)(CWnd* parent, VAddTableController&, bool& goOn);

  bool HasTarget() const { return report_ || view_; }
  void OnTableOpened() const;
  bool RunTableDialogs(CWnd* parent, Dialog first, Dialog second);
  void RunExplorer(CWnd* parent);
  void RunDialogs(CWnd* parent, std::vector<Dialog> inTurn);
  bool AddToReport(ErrorCode, const std::string& name, ErrorCode shownBefore = {});
  bool AddToDictionary(const DBDataFileRequest&);

  DBDatabaseDefinition* report_ = nullptr;
  DictStoredCatalog* catalog_ = nullptr;
  DictView* view_ = nullptr;
  TableAdding adding_;
  bool added_ = false;
};

// A controller that opens its dialogs beside a window, which is their parent.
class VPlacedAddTableController : public VAddTableController {
 public:
  // A fraction f places a dialog at 1/f of the window's size: from its left or upper edge, or, when it is
  // negative, with its own right or lower edge from that of the window. 0 leaves it where it opens.
  VPlacedAddTableController(DBDatabaseDefinition* report, CWnd& beside, float across, float down)
      : VAddTableController(report), beside_(beside), across_(across), down_(down) {}
  VPlacedAddTableController(DictStoredCatalog& catalog, DictView& view, CWnd& beside, float across,
                            float down)
      : VAddTableController(catalog, view), beside_(beside), across_(across), down_(down) {}

  using VAddTableController::AddByDefaultType;
  using VAddTableController::AddFromFiles;
  using VAddTableController::AddFromServers;
  using VAddTableController::AddOLAPCubes;
  bool AddFromFiles(TableAdding adding) { return AddFromFiles(&beside_, adding); }
  bool AddFromServers(TableAdding adding) { return AddFromServers(&beside_, adding); }
  bool AddOLAPCubes(TableAdding adding) { return AddOLAPCubes(&beside_, adding); }
  bool AddByDefaultType(bool single) { return AddByDefaultType(&beside_, single); }

  void PlaceWindow(CWnd&) const;
  std::optional<Point> savedPosition;  // where the window returns to when a dialog closes
  void RestorePosition() const;

  void OnDialogOpened(CWnd& dialog) override { PlaceWindow(dialog); }
  void OnDialogClosing() override { RestorePosition(); }

 private:
  CWnd& beside_;
  const float across_, down_;
};

}  // namespace vr
