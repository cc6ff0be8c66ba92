// The page "Database" of the user's default settings: what the explorer lists, and how databases are read.
//
//   VDatabaseOptionsPage page;
//   page.LoadOptions();
//   sheet.AddPage(page);
//   if (sheet.DoModal() == IDOK) page.SaveOptions();
#pragma once
#include "framework/dialogs/property_sheet.h"
#include "framework/options/database_options.h"

namespace vr {

class VDatabaseOptionsPage : public QMPropertyPage {
 public:
  VDatabaseOptionsPage() : QMPropertyPage(kTemplate) {}

  void LoadOptions();  // from the options in force
  void SaveOptions();  // back to them; also says whether the orders of tables and fields have changed

 private:
  enum : uint16_t {
    kTemplate = 16387,
    kUseIndexes = 16432,
    kTablesLike = 16464,
    kOwnersLike = 16465,
    kGroupOnServer = 17273
  };

  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  DatabaseOptionsGroup options_;
};

}  // namespace vr
