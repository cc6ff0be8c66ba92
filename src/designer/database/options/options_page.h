// The page "Database" of the user's default settings: what the explorer lists, and how databases are read.
#pragma once
#include "designer/options/options_page.h"
#include "framework/options/database_options.h"

namespace vr {

class VDatabaseOptionsPage : public OptionsPage {
 public:
  VDatabaseOptionsPage();

  void SaveOptions() override;  // Also says whether the orders of tables and fields have changed.

 private:
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  void OnRowChanged(uint16_t control) override;

  DatabaseOptionsGroup& options_;
};

}  // namespace vr
