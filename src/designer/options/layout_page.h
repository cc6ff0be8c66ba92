// The page "Layout": what the design window shows, and what comes with new objects and designers.
#pragma once
#include <atomic>

#include "designer/options/options_page.h"
#include "framework/options/options_store.h"

namespace vr {

class VLayoutOptionsPage : public OptionsPage {
 public:
  VLayoutOptionsPage();

  // Set when a design host asks whether new reports get a viewer (ReportDesign::getDesignerStartOptions). In
  // other hosts the choice is disabled.
  static inline std::atomic<bool> hostAddsViewers = false;

 private:
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  void exchangeGridSize(CDataExchange&);

  NewReportOptions& view_;
};

}  // namespace vr
