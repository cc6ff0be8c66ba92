// The page "New Report": where reports go by mail, and whether opened reports read their subreports anew.
#pragma once
#include "designer/options/options_page.h"
#include "framework/options/options_store.h"

namespace vr {

class VNewReportOptionsPage : public OptionsPage {
 public:
  VNewReportOptionsPage();

  void SaveOptions() override;  // With another report directory, exports begin there too.

 private:
  struct Destination {
    std::string name, library;
    int32_t type;
  };
  static std::vector<Destination> findDestinations();

  bool OnInitDialog() override;
  intptr_t OnMessage(const Msg&) override;
  void chooseDestination();

  ExportOptionsGroup& exports_;
  std::vector<Destination> destinations_;  // the rows of the list
};

}  // namespace vr
