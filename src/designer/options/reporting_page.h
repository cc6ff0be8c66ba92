// The page "Reporting": how records are read, and what of older reports is kept.
#pragma once
#include "designer/options/options_page.h"
#include "framework/options/options_store.h"

namespace vr {

class VReportingOptionsPage : public OptionsPage {
 public:
  VReportingOptionsPage();

 private:
  void OnRowChanged(uint16_t control) override;

  SavedDataOptions& savedData_;
};

}  // namespace vr
